"""Poppies in a meadow: wet washes, and coloured pencil in the petals."""
import math

import numpy as np
from shapely.geometry import Polygon
from shapely.ops import unary_union

from hand import CRAYON, GLAZE, INK, PAGE, PEN, PENCIL, WASH, Sheet, area, curve, outlines, parts_of

# Middle, radius, how flat it is seen, its tilt, and where its stem comes from.
FLOWERS = [(352, 262, 118, 0.80, -10, 300), (640, 190, 128, 0.74, 8, 620), (812, 372, 92, 0.82, 14, 760),
           (500, 440, 80, 0.70, -6, 470), (158, 418, 78, 0.78, -14, 196), (936, 214, 62, 0.66, 12, 880)]
PETALS = [  # from the front one to the back one: size, from and to which angle, its height; its colours and its dark
    (0.92, -0.04, 22, 158, 0.95, 'ff8a5e f25a36', 'd63420'), (1.02, 0, 118, 232, 1, 'f4603c e03a26', 'b81f1c'),
    (1.0, 0, -52, 64, 1, 'f1553a dc3524', 'b81f1c'), (1.06, 0.06, 196, 344, 1.06, 'ec4f34 d42d22', 'a5181a')]
HORIZON = curve('-30,420 150,408 330,416 520,404 720,412 900,402 1060,414')


class Poppy:
    def __init__(self, s, x, y, radius, flatness, tilt, root):
        self.x, self.y, self.radius, self.root = x, y, radius, root
        self.petals, self.head = [], Polygon()  # of each petal what can be seen
        for size, lower, start, end, height, *colors in PETALS:
            petal = self.petal(s, size * radius, lower * radius, start, end, flatness * height, math.radians(tilt))
            self.petals.append((petal.difference(self.head.buffer(0.5)), *colors))
            self.head = self.head.union(petal)

    def petal(self, s, size, lower, start, end, flatness, tilt):
        beat, points = s.random.uniform(0, 6), [(0, 0)]
        for i in range(17):
            angle = math.radians(start + (end - start) * i / 16)
            reach = 0.8 + 0.2 * math.sin(math.pi * i / 16) ** 0.5
            reach *= 1 + 0.06 * math.sin(beat + 7 * i / 16) + s.random.gauss(0, 0.018)
            points.append((reach * math.cos(angle), reach * math.sin(angle) * flatness))
        turn = [[math.cos(tilt), math.sin(tilt)], [-math.sin(tilt), math.cos(tilt)]]
        return area(np.array(points) * size @ turn + [self.x, self.y + lower])


def meadow(s, flowers):
    free = unary_union([flower.head for flower in flowers]).buffer(-0.5)
    s.within(Polygon([*HORIZON, (1060, -30), (-30, -30)]).difference(free))
    s.graded(-10, 420, ['83b8d8', 'a5cde2', 'cfe4e6', 'f6e6cc', 'f9dcae'])
    s.touch('8abbd9', 170, '-20,20 160,60 330,10', '760,20 1000,80', force=0.55)
    s.touch('f3cdb4', 120, '400,350 620,360', '20,340 120,330', force=0.45)
    s.dry()
    s.within(Polygon([*HORIZON, (1060, 830), (-30, 830)]).difference(free))
    s.graded(420, 800, ['dfe0a0', 'c3d378', '98bd5a', '6fa04c', '558645'])
    s.touch('4f8a4a', 150, '-20,730 200,760 420,730', '640,750 1000,720', force=0.8)
    s.touch('98bf5e', 110, '60,540 260,530', '600,560 780,540 980,556', force=0.5)
    s.dry()
    s.within(PAGE.difference(free))
    s.touch('86a98c', 40, '-20,408 60,400 210,402', '380,404 470,398', '690,404 800,396 1060,402', force=0.9)
    s.touch('6d957f', 26, '-20,410 90,404', '730,406 860,400', force=0.9)
    s.dry()
    for _ in range(120):
        x, height, lean = s.random.uniform(-20, 1040), s.random.uniform(110, 330), s.random.gauss(8, 34)
        s.take(GLAZE, s.random.choice(['7da64a', '5d8f44', '9cba58', '4a7d48']), width=s.random.uniform(4, 9))
        blade = curve([(x, 800), (x + lean * 0.25, 800 - height * 0.55), (x + lean, 800 - height)])
        s.stroke(blade, lambda t: 0.8 * (1 - t) ** 0.8 + 0.04, pace=2)
    s.dry()
    for flower in reversed(flowers):
        x, y = flower.x, flower.y
        s.take(GLAZE, '4f8038', width=9)
        bend = x + (flower.root - x) * 0.35 + 8, y + (790 - y) * 0.45
        s.stroke(curve([(x, y + flower.radius / 2), bend, (flower.root, 800)]), 0.7, pace=2)
        s.dry()
    s.within(None)


def bloom(s, flower):
    x, y, radius = flower.x, flower.y, flower.radius
    heart = np.array([x, y - radius * 0.05])

    def ring(near, far):
        turn, reach = s.random.uniform(0, 2 * math.pi), radius * s.random.uniform(near, far)
        return math.cos(turn), math.sin(turn), reach

    for petal, colors, dark in reversed(flower.petals):
        middle = np.array(petal.centroid.coords[0])
        tip = middle + (middle - [x, y]) * 0.7
        s.wash(petal, colors, radius * 0.9, s.random.uniform(-30, 30),
               [(dark, radius * 0.55, [(x, y), (middle + [x, y]) / 2]),
                ('ffb08a', radius * 0.4, [tip, tip + [radius * 0.2, 4]])],
               rim=dark, rough=0.8)
        s.take(CRAYON, dark, size=0.05)
        edge = max(outlines(petal), key=len)
        for _ in range(9):
            way = edge[s.random.randrange(len(edge))] - [x, y]
            if math.hypot(*way) > radius * 0.45:
                far = s.random.uniform(0.6, 0.9)
                s.line([way * 0.25 + [x, y], way * far * 0.6 + [x + 2, y], way * far + [x, y]], 0.45, (0.1, 0.7))
    s.take(WASH, '3a3440', width=radius * 0.34)
    s.stroke(heart + np.array([(-0.09, 0), (0.09, -0.01), (0, 0.05)]) * radius, 0.8, pace=1)
    s.dry()
    s.take(PEN, INK)
    for _ in range(26):
        across, down, reach = ring(0.24, 0.36)
        s.line([heart + np.array([0.14 * across, 0.1 * down]) * radius, heart + [reach * across, reach * down * 0.72]],
               0.3, (0.1, 0.1), 0)
    s.take('penbrush.01', INK)
    for _ in range(26):
        across, down, reach = ring(0.26, 0.4)
        grain = heart + [reach * across, reach * down * 0.72]
        s.stroke([grain, grain + [0.7, 0.5]])
    s.take(PENCIL, '4a2a2a', size=0.05)
    for petal, *_ in flower.petals:
        for part in parts_of(petal)[:1]:
            edge = np.roll(np.array(part.exterior.coords), s.random.randrange(60), axis=0)
            s.line(edge[:len(edge) // 3:4] + [0.6, 0.8], 0.45, (0.3, 0.5), 0.3)


def paint(scale):
    s = Sheet(scale, seed=23)
    flowers = [Poppy(s, *flower) for flower in FLOWERS]
    meadow(s, flowers)
    for flower in reversed(flowers):
        bloom(s, flower)
    s.dots(500, 330, 360, 22, 'e2452c', (0.8, 3.2))
    return s
