"""A sailing boat under the moon: pastel on dark paper."""
import math

import numpy as np
from shapely.geometry import Point

from hand import CRAYON, Sheet, area, corners, curve, mixed

CHALK, SOFT = 'pastel.02', 'pastel.03'
SEA = 500
MOON = np.array([660, 210])
BOAT = np.array([404, 560])


def chalk(s, preset, color, size, points, force=0.6):
    s.take(preset, color, size=size)
    s.stroke(curve(points, step=6), force)


def sky(s):
    """Strokes that run round the moon, and are lighter near it."""
    for _ in range(330):
        x, y = s.random.uniform(-40, 1064), s.random.uniform(-20, SEA - 6)
        away, turn = math.hypot(*(MOON - [x, y])), math.atan2(y - MOON[1], x - MOON[0])
        if away < 70:
            continue
        half = s.random.uniform(15, 45) * (0.5 + away / 420) / away
        angles = turn + half * np.linspace(-1, 1, 6)
        arc = MOON + away * np.c_[np.cos(angles), np.sin(angles)]
        light = max(0, 1 - away / 430) * 0.95 + s.random.uniform(-0.1, 0.1)
        if max(point[1] for point in arc) < SEA - 4:
            color = mixed(['2f4478', '3f5c96', '5d7fb4', '93a9cc', 'e0d3b8'], light)
            chalk(s, SOFT, color, s.random.uniform(0.05, 0.2), arc, s.random.uniform(0.35, 0.7))
    for radius in (34, 26, 18, 10, 4):
        chalk(s, CHALK, 'f8ecc8', 0.12, np.array(Point(*MOON).buffer(radius).exterior.coords), 0.9)
    chalk(s, SOFT, 'e4cf9e', 0.08, MOON + [(-14, -10), (-4, -4), (-12, 6)], 0.5)
    chalk(s, SOFT, 'e4cf9e', 0.06, MOON + [(8, 8), (16, 2)], 0.5)
    for _ in range(70):
        x, y = s.random.uniform(10, 1014), s.random.uniform(10, SEA - 110)
        if math.hypot(*(MOON - [x, y])) > 150:
            s.take(CRAYON, 'fdf6df', size=s.random.uniform(0, 0.08))
            s.stroke([(x, y), (x + 0.8, y + 0.6)], 0.9)


def sea(s):
    for _ in range(380):
        x, y = s.random.uniform(-40, 1064), SEA + s.random.random() ** 1.2 * 275
        width = s.random.uniform(20, 90) * (0.5 + (y - SEA) / 180)
        beside = abs(x + width / 2 - MOON[0]) / (46 + (y - SEA) * 0.62)  # the moon's path
        color = mixed(['f7e6b8', 'c9c6b4', '6f8db8', '3a5a92', '2a4274'], beside * 0.36 + s.random.uniform(-0.06, 0.1))
        chalk(s, SOFT if beside > 1.2 else CHALK, color, s.random.uniform(0.03, 0.1) + (y - SEA) / 3000,
              [(x, y), (x + width / 2, s.random.gauss(y, 1.5)), (x + width, y)], s.random.uniform(0.4, 0.8))


def boat(s):
    x, y = BOAT
    for sail, light, dark in (([(4, -236), (8, -30), (104, -34), (70, -120)], 'f6efe0', 'c9c7d6'),
                              ([(-6, -212), (-10, -32), (-84, -36), (-48, -110)], 'e9ddd0', 'a9adc8')):
        shape = corners(BOAT + sail)
        s.within(shape)
        left, top, right, bottom = shape.bounds
        for t in np.linspace(0, 1, 40):
            at = top + (bottom - top) * t
            chalk(s, CHALK, mixed([light, dark], s.random.uniform(0, 0.55) * (0.3 + t)), 0.14,
                  [(left - 10, at + 8), ((left + right) / 2, at), (right + 10, at - 8)], 0.8)
    s.within(area(BOAT + [(-104, -18), (-60, -12), (60, -12), (124, -24), (96, 14), (40, 24), (-50, 23), (-86, 10)]))
    for i in range(14):
        plank = BOAT + [(-120, 4 * i - 26), (0, 4 * i - 24), (130, 4 * i - 28)]
        chalk(s, CHALK, mixed(['d0553c', '8a2f35'], i / 13), 0.14, plank, 0.85)
    s.within(None)
    s.take(CHALK, '8a6a52')
    s.line([(x, y - 250), (x - 1, y - 120), (x - 1, y - 14)], 0.9, (0.1, 0.1), 0.2)
    chalk(s, CHALK, 'e9d9b0', 0, BOAT + [(-100, -17), (0, -11), (118, -23)])
    for i in range(16):
        half, y = (90 - 4 * i) * s.random.uniform(0.6, 1), 30 + 8 * i
        color = '7a3038' if i < 4 else s.random.choice(['e8ddd2', 'b9bcd0', 'b5534a'])
        chalk(s, SOFT, color, 0.06, BOAT + [(s.random.gauss(-half, 8), y), (0, y + 1), (half * 0.8, y)], 0.55)


def paint(scale):
    s = Sheet(scale, seed=51, paper='canvas', color='26304f')
    for part in (sky, sea, boat):
        part(s)
    return s
