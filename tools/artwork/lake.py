"""A lake in the evening: graded washes one behind the other, and the light left free."""
import numpy as np
from shapely.geometry import Point, Polygon
from shapely.ops import unary_union

from hand import GLAZE, PEN, Sheet, area, corners, curve, places, swelling

SHORE = 470
SUN = Point(622, 236).buffer(27)
RIDGES = [  # their foot, their height, their peaks as shares of width and height, and their colours from the top down
    (400, 190, '0,.5 .1,.62 .2,.9 .27,.66 .38,.4 .5,.2 .62,.3 .72,.7 .8,1 .88,.68 1,.5', '9fb0cf cfc6d2 ecd6c8'),
    (440, 150, '0,.9 .08,.7 .2,.35 .33,.62 .42,.4 .56,.12 .68,.3 .8,.42 .92,.8 1,.96', '6d8cb3 9fb0c6 d3cdd0'),
    (464, 104, '0,.7 .12,.9 .26,.5 .4,.16 .55,.05 .7,.3 .84,.55 1,.5', '3f6688 6f93a8 b4bfc6')]
NEAR, NEARER = '4b7a66 24483f', '3a6a5c 1d3d3a'
PINES = [(-16, 662, 250, NEAR), (262, 684, 150, NEARER), (196, 672, 236, NEAR), (24, 660, 340, NEARER),
         (148, 672, 320, NEAR), (84, 668, 420, NEARER), (1046, 622, 250, NEAR), (944, 616, 190, NEAR),
         (1000, 624, 310, NEARER), (752, 646, 74, NEAR), (776, 644, 52, NEARER)]


def mountain(s, foot, height, peaks):
    """Between its peaks the line breaks as rock does."""
    points, size = [(-30 + 1084 * x, foot - height * y) for x, y in places(peaks)], height * 0.1
    for _ in range(6):
        broken = points[:1]
        for a, b in zip(points, points[1:]):
            x, y = (a[0] + b[0]) / 2, (a[1] + b[1]) / 2
            broken += [(x + s.random.gauss(0, size * 0.2), y + s.random.gauss(0, size)), b]
        points, size = broken, size / 2
    return Polygon([*points, (1054, SHORE + 4), (-30, SHORE + 4)]).buffer(0)


def sky(s):
    s.within(corners('-30,-30 1054,-30 1054,470 -30,470').difference(SUN))
    s.graded(-10, 440, ['6f9fc8', '9dbcd6', 'cfcfd8', 'f4cdb4', 'fad5a0', 'fbe2b8'])
    s.touch('94b4d2', 200, '-60,30 200,60 420,10', '700,20 860,60 1090,20', force=0.5)
    s.touch('ee9f7c', 80, '100,236 330,222 470,244', '730,206 900,226 1050,206', force=0.55)
    s.dry()
    s.within(None)
    s.wash(SUN.buffer(0.3), 'ffe9a8 ffd98a', 50, rough=0.4)
    hills = [mountain(s, *ridge[:3]) for ridge in RIDGES]
    for i, hill in enumerate(hills):
        seen = hill.difference(unary_union(hills[i + 1:]).buffer(-0.6))
        top, colors = seen.bounds[1], RIDGES[i][3]
        left = [(s.random.uniform(0, 200), top + 30), (s.random.uniform(250, 400), top + 50)]
        right = [(s.random.uniform(700, 800), top + 30), (1000, top + 40)]
        s.wash(seen, colors, 50, 0, [(colors[:6], 60, left, right)], rough=0.3)


def water(s):
    glints = []
    for i in range(34):  # the sun's path grows wider as it comes nearer
        x, y, half = s.random.gauss(622, 26 + 2.2 * i), SHORE + 8 + 7.6 * i, s.random.uniform(12, 54)
        glints.append(area([(x - half, y), (x, y - 1.6), (x + half, y), (x, y + 1.4)]))
    light = unary_union(glints)
    s.within(corners('-30,470 1054,470 1054,800 -30,800').difference(light))
    s.graded(480, 800, ['7f9db2', 'c2bcc0', 'efcfae', 'd5c6c2', '93b0c8', '6d97ba'])
    for _ in range(9):
        y = SHORE + 12 + s.random.random() ** 1.3 * 270
        x, width = s.random.uniform(-60, 760), s.random.uniform(160, 420)
        s.take(GLAZE, s.random.choice(['a5bace', 'b4bfd0', '9bb4cc']), width=3.6 + (y - SHORE) / 27)
        s.stroke(curve([(x, y), (x + width / 2, y + s.random.gauss(0, 1)), (x + width, y)]), swelling(0.3, 0.06), pace=3)
    s.dry()
    s.within(None)
    s.wash(light, 'fff0c4 ffe0a0', 60, rough=0)


def pine(s, x, foot, height, colors):
    """Bough by bough. What lies behind is taken off first, or it would shine through."""
    thick, top = height * 0.012, foot - height
    boughs = [Polygon([(x - thick, foot), (x + thick, foot), (x + 1, top), (x - 1, top)])]
    count = int(8 + height / 18)
    for i in range(1, count + 1):
        share = i / count
        y, deep = foot - height * (1 - share * 0.93), height * 0.13 * (0.45 + 0.55 * share)
        right, left = (height * 0.25 * share ** 0.9 * s.random.uniform(0.75, 1.15) for _ in range(2))
        tips = [s.random.gauss(0.16 * deep, height * 0.008) for _ in range(2)]
        boughs.append(Polygon([
            (x, y - deep * 1.15), (x + right * 0.5, y - deep * 0.25), (x + right, y + tips[0]),
            (x + right * 0.66, y + deep * 0.02), (x + right * 0.5, y + deep * 0.2), (x + right * 0.22, y + deep * 0.04),
            (x, y + deep * 0.16),
            (x - left * 0.25, y + deep * 0.04), (x - left * 0.5, y + deep * 0.2), (x - left * 0.7, y + deep * 0.02),
            (x - left, y + tips[1]), (x - left * 0.5, y - deep * 0.25)]).buffer(0))
    tree = unary_union(boughs)
    s.lift(tree)
    shade = [(x + height * 0.08, foot - height * 0.5), (x + height * 0.1, foot - height * 0.1)]
    s.wash(tree, colors, height * 0.3, 80, [(colors[-6:], height * 0.22, shade)], rough=0.25)


def shores(s):
    far = []
    for _ in range(60):
        x, height = s.random.choice([s.random.uniform(-20, 300), s.random.uniform(830, 1040)]), s.random.uniform(12, 38)
        far.append(Polygon([(x, SHORE + 5 - height), (x + height * 0.2, SHORE + 5), (x - height * 0.2, SHORE + 5)]))
    s.wash(mountain(s, SHORE + 2, 12, '0,1 .2,.7 .35,.3 .6,.1 .8,.6 1,1'), '4a7080', 20, rough=0.3)
    s.wash(unary_union(far), '54808c 3f6672', 20, 90)
    for land, colors, shade in (
            ('-60,640 60,622 170,640 262,668 330,690 250,712 120,730 -60,760', '6d7a4a 3d5240', '0,700 150,710'),
            ('1080,590 960,584 850,604 770,632 724,652 800,668 930,690 1080,700', '7c8450 42573f', '860,670 1020,680')):
        s.wash(area(places(land)), colors, 60, 0, [('2c4238', 50, shade)], rim='2c3f36', rough=1.6)
    for tree in PINES:
        pine(s, *tree)


def boat(s):
    hull = area('560,560 578,566 640,567 664,558 652,578 630,584 590,584 570,576')
    rower = area('598,567 600,550 605,541 613,540 618,548 619,567').union(Point(609, 532).buffer(5.4))
    rower = rower.union(area('601,529 609,525 618,529 609,531'))
    for shape, colors, rim in ((hull, 'a8573a 6d3328', '4d2420'), (rower, '3d4a66 2c3450', None)):
        s.lift(shape)
        s.wash(shape, colors, 13, rim=rim, rough=0.15)
    s.take(PEN, '5a3c2c')
    s.line('604,552 640,566 676,584', 0.55, (0.1, 0.1), 0.2)
    s.line('676,584 682,588', 0.9, (0.1, 0.1), 0)
    s.take(GLAZE, '7a5a55', width=7)
    for i in range(7):
        y = 590 + 6 * i
        s.stroke([s.wobble(2, 572 + 3 * i, y), (610, y + 1), s.wobble(2, 652 - 4 * i, y)], swelling(0.5), pace=1.5)
    s.dry()


def paint(scale):
    s = Sheet(scale, seed=8)
    for part in (sky, water, shores, boat):
        part(s)
    return s
