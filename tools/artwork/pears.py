"""Two pears and an apple in pencil: the same hatching, pressed harder where less light falls."""
import math

import numpy as np

from hand import PENCIL, Sheet, places

TABLE = 470
FRUITS = [  # from the hindmost one on: middle, foot, height, half widths at heights as shares of it, lean, stalk
    (386, 612, 250, '0,.16 .06,.4 .16,.475 .3,.5 .44,.44 .56,.33 .68,.235 .8,.2 .92,.165 .985,.09 1,.01', -6, (14, -44)),
    (792, 628, 150, '0,.22 .05,.44 .18,.6 .38,.67 .6,.65 .8,.55 .92,.4 .98,.24 1,.14', 3, (10, -34)),
    (610, 640, 286, '0,.14 .05,.36 .14,.46 .28,.49 .42,.43 .54,.315 .68,.22 .82,.185 .93,.15 .985,.085 1,.01', 5, (-16, -52))]
LIGHT, GLEAM = np.array([-0.55, -0.62, 0.56]), np.array([-0.42, -0.5, 0.757])
HEIGHTS = np.linspace(0, 1, 200)


class Fruit:
    def __init__(self, middle, foot, height, profile, lean, stalk):
        self.middle, self.foot, self.height, self.stalk = middle, foot, height, stalk
        self.lean = math.tan(math.radians(lean))
        shares = places(profile)
        raw = np.interp(HEIGHTS, shares[:, 0], shares[:, 1])
        self.half = np.convolve(np.pad(raw, 7, 'edge'), np.ones(15) / 15, 'valid')

    def axis(self, y):
        return self.middle + self.lean * (self.foot - y)

    def shade(self, x, y):
        """Where it is, and how dark."""
        up = (self.foot - y) / self.height
        half = np.maximum(np.interp(up, HEIGHTS, self.half, left=0, right=0) * self.height, 0.001)
        across = (x - self.axis(y)) / half
        inside = (np.abs(across) < 1) & (up > 0) & (up < 1)
        slope = np.interp(up, HEIGHTS, np.gradient(self.half, HEIGHTS))
        normal = np.stack([across, slope, np.sqrt(np.clip(1 - across ** 2, 0, 1))], -1)
        normal /= np.linalg.norm(normal, axis=-1, keepdims=True)
        lit = normal @ (LIGHT / np.linalg.norm(LIGHT))
        dark = np.clip(0.7 - 0.72 * lit, 0.02, 0.95)
        dark -= 0.16 * np.clip((-lit - 0.15) / 0.6, 0, 1) * (across > 0)  # light comes back from the table
        return inside, dark * (1 - np.clip((normal @ GLEAM - 0.965) / 0.03, 0, 1))

    def edge(self, side):
        t = np.linspace(0, 1, 60)
        y = self.foot - t * self.height
        return np.c_[self.axis(y) + side * np.interp(t, HEIGHTS, self.half) * self.height, y]


def tones(fruits):
    """How dark each point of the sheet is, and which fruit is seen there."""
    y, x = np.mgrid[0:768, 0:1024].astype(float)
    wall = 0.2 + 0.1 * np.clip((y - 180) / 300, 0, 1) * np.clip((x - 250) / 600, 0, 1)
    dark = np.where(y > TABLE, 0.1 + 0.1 * (y - TABLE) / (768 - TABLE), wall)
    for fruit in fruits:  # their shadows on the table
        for right, down, wide, high, deep in ((0.42, -4, 0.62, 0.13, 0.86), (0.08, 1, 0.36, 0.06, 1)):
            away = ((x - fruit.middle - right * fruit.height) / wide) ** 2 + ((y - fruit.foot - down) / high) ** 2
            dark = np.maximum(dark, deep * np.clip(1.25 - away / fruit.height ** 2, 0, 1) ** 0.8)
    seen = np.full(dark.shape, -1)
    for i, fruit in enumerate(fruits):
        inside, shade = fruit.shade(x, y)
        dark, seen = np.where(inside, shade, dark), np.where(inside, i, seen)
    return dark, seen


def hatch(s, dark, angle, gap, least, gain, size, color='4a484e'):
    """Lines at an angle wherever it is darker than `least`; the hand sets down anew after a while."""
    s.take(PENCIL, color, size=size)
    way = np.array([math.cos(math.radians(angle)), math.sin(math.radians(angle))])
    across, row = np.array([-way[1], way[0]]), -640
    while row < 640:
        steps = np.arange(-640, 640, 4.0)
        p = [512, 395] + across * (row + 1.2 * np.sin(steps * 0.03 + row))[:, None] + way * steps[:, None]
        x, y = p.T
        inner = np.minimum.reduce([(x - 90) / 90, (934 - x) / 90, (y - 90) / 70, (700 - y) / 60]).clip(0, 1)
        column, line = x.astype(int).clip(0, 1023), y.astype(int).clip(0, 767)
        force = (dark[line, column] - least) * gain * inner
        start, length = 0, s.random.randint(26, 60)
        for i, pressed in enumerate(force):
            if pressed > 0.03 and i - start < length:
                continue
            if i - start > 2:
                ends = np.minimum(np.arange(i - start) + 1, np.arange(i - start)[::-1] + 1) / 3
                s.stroke(p[start:i], np.minimum(force[start:i], 0.95) * np.minimum(1, ends))
            start, length = i + 1, s.random.randint(26, 60)
        row += gap * s.random.uniform(0.7, 1.3)


def outline(s, fruits, seen):
    s.take(PENCIL, '35333a', size=0.08)
    for i, fruit in enumerate(fruits):
        for side, force in ((-1, 0.45), (1, 0.75)):
            edge = [point for point in fruit.edge(side)[1:58:3] if seen[int(point[1]), int(point[0])] <= i]
            for again in range(2):
                s.line(np.add(edge, [1.3 * side * again, 0]), force * (1 - 0.4 * again), (0.2, 0.3), 0.6)
        x, y = fruit.axis(fruit.foot - fruit.height), fruit.foot - fruit.height
        right, up = fruit.stalk
        for beside in (-1, 0, 1):
            stalk = [(x + beside, y + 8), (x + right * 0.3 + beside, y + up / 2), (x + right + beside, y + up)]
            s.line(stalk, 0.8, (0.1, 0.1), 0.3)


def paint(scale):
    s, fruits = Sheet(scale, seed=41, paper='smallgrain', color='fbf8f1'), [Fruit(*fruit) for fruit in FRUITS]
    dark, seen = tones(fruits)
    hatch(s, dark, -52, 4.6, 0.05, 0.95, 0.1)
    hatch(s, dark, -38, 4.2, 0.24, 1.05, 0.1)
    hatch(s, dark, 18, 4.6, 0.42, 1.15, 0.1)
    hatch(s, dark, -64, 3.6, 0.56, 1.35, 0.16, '35333a')
    outline(s, fruits, seen)
    return s
