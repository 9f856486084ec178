"""A robin on a lemon branch: pencil and ink over watercolour, in three layers."""
import math

import numpy as np
from shapely.geometry import Point, Polygon

from hand import CRAYON, INK, PAGE, PEN, PENCIL, WASH, Sheet, area, corners, curve, mixed, places, swelling

BODY = area('388,222 396,192 424,167 460,160 498,170 528,196 552,230 582,270 616,316 646,362 662,398 640,422 604,442 '
            '560,460 508,464 456,448 414,414 384,368 368,320 366,280 376,248')
TAIL = area('634,352 668,386 708,428 744,470 755,490 742,500 716,488 680,462 640,430 612,404')
WING = area('512,280 538,264 572,278 606,310 640,350 672,394 706,440 676,434 640,424 598,412 558,398 526,374 508,338')
BREAST = area('388,222 396,199 412,188 432,193 454,208 472,238 488,274 497,312 492,352 476,384 448,408 414,408 384,372 '
              '364,320 362,278 374,250').intersection(BODY)
BACK = area('402,192 424,165 460,158 500,168 530,196 554,230 584,270 618,316 648,362 664,398 620,380 560,330 520,290 '
            '500,280 484,262 470,234 452,207 432,192 412,187')
BEAK = area('391,220 380,224 364,232 355,237 367,239 380,240 390,240')
BIRD = BODY.union(TAIL)

BRANCH = '176,574 262,536 352,512 450,497 540,490 632,472 722,434 800,378 842,338'
TWIGS = ['352,512 372,540 380,572', '262,536 252,500 228,470', '632,472 676,500 694,534', '722,434 770,446 806,470',
         '760,410 768,366 752,326', '262,536 274,560 270,590']
YOUNG, GREEN, DEEP, OLIVE = 'a8c246', '5f9a3e', '1d6a4c', '8a9a34'
LEAVES = [  # where each begins, its length, width and angle, and its light and dark half
    (752, 326, 96, 42, -118, YOUNG, GREEN), (768, 372, 78, 32, -20, GREEN, DEEP), (842, 338, 92, 38, -58, YOUNG, GREEN),
    (838, 344, 84, 34, 14, GREEN, DEEP), (806, 470, 90, 38, 30, YOUNG, OLIVE), (694, 534, 96, 40, 22, GREEN, DEEP),
    (650, 500, 74, 32, 130, YOUNG, GREEN), (228, 470, 98, 42, -112, YOUNG, GREEN), (226, 472, 92, 38, 186, GREEN, DEEP),
    (176, 574, 84, 34, 170, YOUNG, OLIVE), (300, 524, 92, 38, 122, GREEN, DEEP), (380, 572, 92, 38, 28, YOUNG, GREEN),
    (420, 500, 70, 30, 60, GREEN, DEEP)]
LEMONS = [(392, 622, 40, 82), (262, 640, 44, 98), (700, 588, 44, 76)]  # middle, radius, angle
LEMON = places('-1.24,0 -1.1,-.2 -.8,-.6 -.2,-.86 .45,-.78 .92,-.42 1.15,-.16 1.34,-.08 1.36,.1 1.12,.22 .8,.58 .2,.86 '
               '-.4,.8 -.9,.5 -1.14,.18')


def turned(points, x, y, angle, size=1.0):
    a = math.radians(angle)
    return np.array(points, float) * size @ [[math.cos(a), math.sin(a)], [-math.sin(a), math.cos(a)]] + [x, y]


class Leaf:
    def __init__(self, x, y, length, width, angle):
        t = np.linspace(0, 1, 21)
        half, bend = np.sin(np.pi * t ** 0.78) ** 0.95 * width / 2, np.sin(np.pi * t) * 0.12 * length
        self.top, self.vein, self.low = (turned(np.c_[t * length, bend + side * half], x, y, angle) for side in (-1, 0, 1))
        self.whole = Polygon(np.vstack([self.top, self.low[::-1]])).buffer(0)
        self.shaded = Polygon(np.vstack([self.low, self.vein[::-1]])).buffer(-0.5)


def feather(along, across, to_along, to_across, width, blunt):
    """A feather of the wing, placed from its shoulder: along it, and down from its upper edge."""
    shoulder, axis = np.array([524, 272.0]), np.array([0.731, 0.682])
    side = np.array([-axis[1], axis[0]])
    start, end = shoulder + axis * along + side * across, shoulder + axis * to_along + side * to_across
    length = math.hypot(*(end - start))
    way = (end - start) / length
    t = np.linspace(0, 1, 22)[:, None]
    half = width / 2 * np.sin(np.pi * t ** (1 / blunt)) ** 0.6 * (0.45 + 0.55 * t ** 0.5)
    middle, beside = start + t * length * way, half * [-way[1], way[0]]
    return Polygon(np.vstack([middle + beside, (middle - beside)[::-1]])).buffer(0).intersection(WING.buffer(-0.8))


def sky(s):
    s.within(PAGE.difference(BIRD.buffer(1.5)))
    s.take(WASH, 'a6d0e4', width=120)
    for stroke in ('330,300 360,220 460,130', '360,330 420,200 560,130 690,170', '600,190 700,230 760,300',
                   '640,300 720,320 770,330', '330,330 350,350', '570,190 630,250 690,320'):
        s.stroke(curve(stroke, step=8), 0.7)
    s.touch('cdb9da', 110, '660,300 720,270', '620,230 650,240', preset=WASH)
    s.touch('7db4d6', 90, '350,320 350,250 400,180', preset=WASH)
    s.dry()
    s.touch('6fa9cf', 120, '340,300 380,200 470,120', '600,110 700,170 750,240', force=0.7)
    s.touch('f3c6b4', 90, '700,330 760,300')
    s.dry()
    s.within(None)
    s.dots(840, 200, 60, 14, '8fbfd8')
    s.dots(270, 420, 40, 8, '8fbfd8')
    for i, color in enumerate(['ee7a30', 'fbc926', '5f9a3e', '8cc0dc', '9a7a5c']):  # tried on the margin
        x, y = 846 + 29 * i, 684 + 4 * math.sin(2.1 * i)
        s.wash(area(np.add(places('-10,-9 0,-11 10,-8 9,9 0,11 -10,8'), [x, y])), color, 20, rough=1)


def branch(s):
    """What hangs in front is painted first, and the rest round it."""
    taken = BIRD
    for x, y, length, width, angle, light, dark in LEAVES:
        leaf = Leaf(x, y, length, width, angle)
        shape = leaf.whole.difference(taken)
        s.wash(shape, f'{light} {mixed([light, dark], 0.35)}', width * 0.5, angle,
               [(dark, width * 0.4, leaf.vein[:8:3])], rim=dark)
        s.wash(leaf.shaded.difference(taken), dark, width * 0.4, angle)
        taken = taken.union(shape.buffer(0.8))
    for x, y, radius, angle in LEMONS:
        def on_it(text):
            return turned(places(text), x, y, angle, radius)
        shape = area(turned(LEMON, x, y, angle, radius)).difference(taken)
        s.wash(shape, 'ffdf4a fbc926', radius * 0.9, angle,
               [('f2a01c', radius * 0.7, on_it('-.7,.5 0,.62 .7,.4')), ('b9b13a', radius * 0.35, on_it('-1.1,0 -.9,.2'))],
               rim='e79a1a')
        shade = area(on_it('-.95,.42 -.4,.34 .2,.42 .85,.1 1.2,.1 .8,.58 .2,.86 -.4,.8'))
        s.wash(shade.intersection(shape), 'f0a52a', radius * 0.4, angle)
        taken = taken.union(shape.buffer(0.8))
    for points, width in [(BRANCH, 13), *((twig, 5) for twig in TWIGS)]:
        middle = curve(points, step=6)
        t, way = np.linspace(0, 1, len(middle)), np.gradient(middle, axis=0)
        half = width / 2 * (1.05 - 0.6 * t) * (1 + 0.14 * np.sin(41 * t + width))
        beside = np.c_[-way[:, 1], way[:, 0]] * (half / np.hypot(*way.T))[:, None]
        wood = Polygon(np.vstack([middle + beside, (middle - beside)[::-1]])).buffer(0).difference(taken)
        s.wash(wood, 'b08560 7a5a4a', 8, -10, [('453a44', 7, points)], rim='5a4238')
        taken = taken.union(wood)


def bird(s):
    s.wash(BODY, 'efe7dc e2dcd6', 60, 20,
           [('aeb4c8', 46, '450,456 540,450 630,410'), ('d9c6ac', 40, '560,380 520,420')], rim='b9b0a8')
    s.wash(BREAST, 'f6a04a ee7a30 e8622a', 46, 10,
           [('d23c1c', 50, '368,290 376,340 410,390', '440,320 460,360'), ('f9c064', 26, '430,215 452,240')], rough=0.8)
    back = BACK.intersection(BIRD).difference(WING.buffer(0.8)).difference(BREAST.buffer(-1))
    s.wash(back, 'b59a74 8f7c62', 34, 50,
           [('5e6876', 30, '470,176 520,210 560,262'), ('6b5844', 26, '600,320 640,370')], rim='8d785e')
    s.wash(TAIL.difference(WING.buffer(0.8)).difference(back.buffer(0.8)), '9b7d62 6d5648', 20, 48,
           [('3f3a48', 14, '650,420 740,486')], rim='4d3f3c')
    s.wash(WING, 'c2a27a a5886a', 40, 45, [('8a6c52', 30, '540,290 600,330 660,400')], rim='6d5648')
    taken = Polygon()
    short = [feather(40 + 2 * i, 64 - 17 * i, 92 + 5 * i, 60 - 16 * i, 21, 0.8) for i in range(6)]
    long = [feather(76 + 4 * i, 62 - 13 * i, 166 + 12.5 * i, 47 - 8 * i, 17, 0.62) for i in reversed(range(7))]
    for feathers, colors, rim in ((short, 'cba67e 94745a', '6d5444'), (long, '9c7b60 5e4a48', '44363a')):
        for shape in feathers:  # the short ones lie over the long ones
            s.wash(shape.difference(taken), colors, 10, 43, rim=rim, rough=0.2)
            taken = taken.union(shape.buffer(0.9))
    s.wash(BEAK, '5b5560 3a343c', 10, rim=INK, rough=0.1)


def sketch(s):
    """The first lines, which nobody rubbed out."""
    s.take(PENCIL, '6d6b72', size=0.06)
    for points, force in (
            ('130,600 176,574 262,536 352,512 450,497', 0.4), ('722,434 800,378 842,338 880,292 902,250', 0.4),
            ('902,250 930,236 950,246 938,268 906,268', 0.4), ('880,292 904,304 934,302 912,284 880,290', 0.4),
            ('300,250 340,160 450,96 600,92 720,150', 0.3)):
        for again in range(2):
            s.line([s.wobble(1.6, *point) for point in places(points)], force * (1 - 0.3 * again), wobble=1)


def down(s, color, size, where, count, angle, length, force=0.5):
    """Short strokes of a crayon; `angle` tells how the feathers lie at a place."""
    s.take(CRAYON, color, size=size)
    left, top, right, bottom = where.bounds
    while count:
        x, y = s.random.uniform(left, right), s.random.uniform(top, bottom)
        if not where.contains(Point(x, y)):
            continue
        count -= 1
        turn, reach = math.radians(angle(x) + s.random.gauss(0, 9)), length * s.random.uniform(0.6, 1.3)
        way = np.array([math.cos(turn), math.sin(turn)]) * reach
        s.stroke([(x, y), way / 2 + [x - 1, y], way + [x, y]], swelling(force), pace=1)


def feathers(s):
    face = corners('340,150 500,150 500,240 340,240')
    edge = BREAST.boundary.buffer(7).intersection(BODY.buffer(-6)).difference(face)
    down(s, 'd8572a', 0.12, edge, 90, lambda x: 70 + 0.25 * (x - 430), 15)
    down(s, 'c8461f', 0.1, BREAST.buffer(-6), 110, lambda x: 78 + 0.22 * (x - 430), 15, 0.4)
    belly = BODY.difference(BREAST.buffer(4)).difference(WING.buffer(4))
    belly = belly.intersection(corners('380,330 700,330 700,480 380,480'))
    down(s, '8a90a8', 0.1, belly.buffer(-3), 80, lambda x: 20 + 0.1 * (x - 430), 16, 0.35)
    crown = area('420,176 460,164 500,172 530,200 556,236 600,300 560,310 520,270 480,230 450,196')
    down(s, '5a4636', 0.1, crown.difference(WING.buffer(3)), 90, lambda x: 10 + 0.32 * (x - 420), 13, 0.4)


def ink_bird(s):
    s.take(PEN, INK)
    for points, force, taper in (
            ('376,248 366,280 368,320 384,368 404,402', 0.5, (0.3, 0.3)),
            ('428,428 456,448 508,464 560,460 604,442', 0.6, (0.3, 0.3)),
            ('396,192 424,167 460,160 498,170 528,196', 0.55, (0.3, 0.3)), ('552,230 582,270 608,304', 0.4, (0.3, 0.3)),
            ('508,338 512,280 538,264 572,278 606,310 640,350 672,394 706,440', 0.7, (0.4, 0.1)),
            ('706,440 676,434 640,424 598,412 558,398 526,374 508,338', 0.5, (0.1, 0.5)),
            ('668,386 708,428 744,470 755,490 742,500 716,488 680,462 650,438', 0.6, (0.3, 0.3)),
            ('676,420 712,456 742,488', 0.4, (0.3, 0.3)),
            ('392,219 374,227 354,237', 0.5, (0.1, 0.4)), ('356,237 376,234 393,231', 0.35, (0.3, 0.1)),
            ('356,238 374,241 389,241', 0.35, (0.3, 0.1)),
            ('412,213 422,207 434,211 438,218', 0.4, (0.3, 0.3)), ('414,227 424,231 433,227', 0.3, (0.3, 0.3))):
        s.line(points, force, taper, 0.35)
    s.take('penbrush.01', '1a1518', size=0.02)
    for radius in (7, 5, 3, 1):
        s.stroke(Point(424, 219).buffer(radius).exterior.coords, 0.9, pace=0.8)
    s.take('penbrush.01', 'ffffff')
    s.stroke([(421, 215.6), (422.4, 215.2), (423, 216)], 0.9, pace=0.5)
    for x in (520, 562):
        s.take('ink.04', '7a4a38', size=0.02)
        s.stroke(curve([(x, 458), (x - 5, 474), (x - 2, 489)]), 0.55, pace=1)
        for toe in (-15, -4, 10):
            s.stroke(curve([(x - 2, 487), (x - 2 + toe * 0.6, 487), (x - 2 + toe, 497)]), 0.4, pace=1)
        s.take(PEN, INK)
        s.line([(x + 3, 460), (x - 2, 474), (x + 1, 488)], 0.35)


def ink_branch(s):
    s.take(PEN, INK)
    for x, y, length, width, angle, *_ in LEAVES:
        leaf = Leaf(x, y, length, width, angle)
        s.line(leaf.vein[1:-1], 0.4, (0.1, 0.6))
        s.line(leaf.low[1:-1], 0.55, (0.4, 0.2))
        s.line(leaf.top[6:-1], 0.35, (0.5, 0.2))
        for i in (5, 8, 11, 14):
            for side in (leaf.top, leaf.low):
                s.line([leaf.vein[i], leaf.vein[i] * 0.45 + side[i + 2] * 0.55], 0.2, (0.1, 0.7))
    for x, y, radius, angle in LEMONS:
        edge = turned(LEMON, x, y, angle, radius)
        s.line(edge[5:13], 0.6, (0.3, 0.3))
        s.line(edge[[14, 0, 1, 2, 3]], 0.4, (0.3, 0.3))
        for _ in range(12):
            pore = turned([(s.random.uniform(-0.6, 0.7), s.random.uniform(0.05, 0.6))], x, y, angle, radius)[0]
            s.stroke([pore, pore + [0.7, 0.5]], 0.35)
    bark = curve(BRANCH, step=10)
    half = len(bark) // 2
    s.line(bark[:half] + [0, 6], 0.6)
    s.line(bark[half:] + [0, 4], 0.45)
    s.line(bark[4:len(bark) // 3] - [0, 6], 0.35)
    for twig in TWIGS:
        s.line(places(twig) + [1.8, 0], 0.35)


def paint(scale):
    s = Sheet(scale, seed=5)
    sky(s)
    s.on('colors')
    branch(s)
    bird(s)
    s.on('lines')
    sketch(s)
    feathers(s)
    ink_branch(s)
    ink_bird(s)
    return s
