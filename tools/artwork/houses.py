"""Houses on a canal: quick pen lines over washes that don't always meet them."""
import math

import numpy as np
from shapely.affinity import translate
from shapely.geometry import Polygon, box
from shapely.ops import unary_union

from hand import GLAZE, INK, WASH, Sheet, area, corners, curve, mixed, places, swelling

QUAY = 508
HOUSES = [  # width, height, gable, light and dark colour
    (104, 286, 'stepped', 'd98a5c', 'c0623f'), (92, 340, 'necked', 'f3d9a4', 'dfae6c'),
    (116, 250, 'bell', '8fa9a8', '5f8288'), (96, 318, 'pointed', 'cf5f4a', 'a93f38'),
    (108, 272, 'stepped', 'e9c69a', 'd09a6a'), (94, 352, 'necked', '7b8fa6', '536a86'),
    (112, 258, 'bell', 'e08e78', 'c4644f'), (96, 300, 'pointed', 'c9c08c', '9f9a62')]
GABLES = {  # the left half of each, from the corner of the house
    'stepped': '0,58 10,58 10,42 22,42 22,24 35,24 35,6', 'necked': '0,66 8,58 22,50 25,16 30,10',
    'bell': '0,52 12,46 20,26 30,8', 'pointed': '0,56'}
TIPS = {'necked': -6, 'bell': -4, 'pointed': 0}
HULL = '380,566 400,576 470,578 540,574 562,560 550,588 520,596 430,598 396,590'
CABIN = '420,576 424,556 480,554 486,577'


class House:
    def __init__(self, left, width, height, gable, light, dark):
        self.left, self.width, self.top, self.light, self.dark = left, width, QUAY - height, light, dark
        half = places(GABLES[gable])
        tip = [(width / 2, TIPS[gable])] if gable in TIPS else []
        self.roof = np.vstack([half, *([tip] if tip else []), half[::-1] * [-1, 1] + [width, 0]]) + [left, self.top]
        self.wall = Polygon([*self.roof, (left + width, QUAY), (left, QUAY)]).buffer(0)
        self.openings = list(self.place_openings(height))  # x, y, width, height and kind

    def place_openings(self, height):
        columns = 3 if self.width > 100 else 2
        pitch = (self.width - 20) / columns
        wide = pitch - 9
        for row in range(int((height - 110) / 56)):
            for column in range(columns):
                yield self.left + 13 + column * pitch, self.top + 72 + row * 54, wide, 36 - 2 * row, 'window'
        yield self.left + self.width / 2 - wide * 0.45, self.top + 34, wide * 0.9, 22, 'hatch'
        yield self.left + 12 + (columns - 1) * pitch, QUAY - 50, wide + 1, 50, 'door'
        for column in range(columns - 1):
            yield self.left + 12 + column * pitch, QUAY - 46, wide, 30, 'window'


def row():
    left = 96
    for house in HOUSES:
        yield House(left, *house)
        left += house[0] + 1


def sky(s, town):
    s.within(corners('-40,-40 1064,-40 1064,508 -40,508').difference(town.buffer(1.6)))
    s.take(WASH, 'a9d0e4', width=96)
    for stroke in ('110,250 260,150 420,130', '160,120 380,90 640,110', '420,190 640,150 900,210',
                   '700,100 860,130 930,260', '90,330 130,250', '900,320 960,250'):
        s.stroke(curve(stroke), 0.75)
    s.touch('c9c4de', 90, '620,190 720,170', preset=WASH)
    s.dry()
    s.touch('76b0d4', 130, '180,150 330,110 460,120', '700,120 860,170', force=0.7)
    s.dry()


def walls(s, houses):
    for house in houses:
        x, width = house.left, house.width
        wall = translate(house.wall.buffer(-1.2), *s.wobble(1.2))
        s.wash(wall, f'{house.light} {house.light} {house.dark}', width * 0.8, 0,
               [(house.dark, width * 0.6, [(x + width * 0.3, QUAY - 30), (x + width * 0.8, QUAY - 50)]),
                (house.light, width * 0.5, [(x + width * 0.3, house.top + 90), (x + width * 0.6, house.top + 120)])],
               rim=house.dark, rough=0.8)
    openings = [opening for house in houses for opening in house.openings]
    s.lift(unary_union([box(x, y, x + width, y + height) for x, y, width, height, _ in openings]).buffer(1.4))
    for x, y, width, height, kind in openings:
        doors, panes = ['2f5d50', '7a2f2f', '2f4a72', '4a3a34'], ['4f6d86', '5f7f95', '3f5872']
        s.within(box(x + 0.6, y + 0.6, x + width - 0.6, y + height - 0.6))
        s.take(WASH, s.random.choice(doors if kind == 'door' else panes), width=width * 1.1)
        s.stroke([(x + width / 2, y - 4), (x + width / 2, y + height + 4)], 0.9, pace=2)
        if kind == 'window':  # it is darker above, where the room is
            s.take(WASH, '2f4560', width=width / 2)
            s.stroke([(x + width * 0.1, y), (x + width * 0.9, y + 3)], 0.8, pace=1)
        s.dry()
    s.within(None)


def canal(s, houses):
    right = houses[-1].left + houses[-1].width
    stones = Polygon([(70, QUAY), (right + 26, QUAY), (right + 22, QUAY + 22), (74, QUAY + 24)])
    s.wash(stones, 'd8c7ae b59f88', 20, rim='8f7b68', rough=0.8)
    s.within(Polygon([(-40, QUAY + 25), (1064, QUAY + 23), (1064, 800), (-40, 800)]))
    for stroke in ('96,556 400,560 904,552', '130,590 420,600 864,584', '200,628 450,640 794,622',
                   '330,660 520,668 664,658'):
        s.take(WASH, s.random.choice(['a3cbdc', '97c3d6']), width=69)
        s.stroke(curve(stroke), 0.85)
    for house in houses:
        x = house.left + house.width / 2
        s.take(WASH, mixed([house.light, '97c3d6'], 0.65), width=house.width * 0.8)
        s.stroke(curve([(x, 556), s.wobble(3, x, 590), s.wobble(4, x, 618)]), lambda t: 0.8 - 0.4 * t)
    s.dry()
    for _ in range(16):
        x, y, width = s.random.uniform(150, 680), s.random.uniform(548, 664), s.random.uniform(60, 190)
        s.take(GLAZE, s.random.choice(['8fb8cc', '7fabc2', 'a5c4d2']), width=7)
        s.stroke([(x, y), (x + width / 2, y + 1.5), (x + width, y)], swelling(0.5), pace=2)
    s.dry()
    s.within(None)
    s.lift(area(HULL))
    s.wash(area(HULL), 'c8503c 8f2f2c', 18, rim='6b2524', rough=0.4)
    s.wash(corners(CABIN), 'f4ead6 d9cbb4', 14, rim='a89a86', rough=0.4)


def pen(s, points, force):
    """Straight lines that run on a little at their ends, so that corners cross."""
    for a, b in zip(points, points[1:]):
        a, b = np.array(a, float), np.array(b, float)
        beyond = (b - a) / (math.hypot(*(b - a)) or 1) * s.random.uniform(0.5, 3)
        s.line([a - beyond, s.wobble(0.7, *(a + b) / 2), b + beyond], force, (0.05, 0.08), 0.3)


def frame(s, x, y, width, height, force):
    pen(s, [(x, y), (x + width, y), (x + width, y + height), (x, y + height), (x, y)], force)


def draw(s, houses):
    s.take('ink.03', INK, size=0.03)
    for house in houses:
        left, right = house.left, house.left + house.width
        pen(s, house.roof, 0.7)
        pen(s, [house.roof[0], (left, QUAY)], 0.65)
        pen(s, [house.roof[-1], (right, QUAY)], 0.5)
        pen(s, [house.roof[0] + [3, 5], house.roof[-1] + [-3, 5]], 0.4)
        for x, y, width, height, kind in house.openings:
            frame(s, x, y, width, height, 0.45)
            if kind == 'window':
                pen(s, [(x + width / 2, y), (x + width / 2, y + height)], 0.3)
                pen(s, [(x, y + height * 0.42), (x + width, y + height * 0.42)], 0.3)
                pen(s, [(x - 2, y + height + 2.5), (x + width + 2, y + height + 2.5)], 0.5)
            if kind == 'door':
                frame(s, x + width * 0.2, y + 8, width * 0.6, 16, 0.3)
    pen(s, [(62, QUAY), (right + 34, QUAY)], 0.7)
    pen(s, [(70, QUAY + 24), (right + 26, QUAY + 22)], 0.6)
    for i in range(27):
        x = s.random.gauss(80 + 32 * i, 5)
        pen(s, [(x, QUAY + 2), (s.random.gauss(x, 2), QUAY + 21)], 0.25)
    hull = places(HULL)
    s.line(hull[:5], 0.7)
    s.line(np.vstack([hull[4:], hull[:1]]), 0.6)
    pen(s, places(CABIN), 0.5)
    frame(s, 432, 561, 12, 9, 0.4)
    for _ in range(22):
        x, y, width = s.random.uniform(180, 760), s.random.uniform(548, 660), s.random.uniform(14, 50)
        s.line([(x, y), (x + width * 0.3, y - 1.5), (x + width * 0.7, y + 1.5), (x + width, y)], 0.32)
    for gull in ((300, 150), (326, 140), (700, 96), (722, 104), (742, 92)):
        s.line(np.add(places('0,0 6,-5 10,0 15,-5 21,-1'), gull), 0.5, (0.2, 0.2), 0.1)


def paint(scale):
    s, houses = Sheet(scale, seed=31), list(row())
    sky(s, unary_union([house.wall for house in houses]))
    for part in (walls, canal, draw):
        part(s, houses)
    return s
