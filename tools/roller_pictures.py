#!/usr/bin/env python3
"""Draws the patterns of the paint rollers into assets/rollers/. Needs python3-numpy and python3-pil.

Each repeats without a seam, and is what a roller prints as well as the picture on its tile. A "motif" is grey: white
takes paint. A "couleur" has colours of its own on a clear ground.
"""
from pathlib import Path

import numpy as np
from PIL import Image

FOLDER = Path(__file__).resolve().parent.parent / 'assets/rollers'
N, OVER = 256, 3
M = N * OVER
rng = np.random.default_rng(11)
y, x = np.mgrid[0:M, 0:M] / M

RED, ROSE, YELLOW, GREEN, LEAF, BLUE, SKY, BROWN = (
    (214, 52, 52), (244, 142, 150), (246, 196, 70), (62, 122, 74), (122, 170, 92), (60, 104, 172), (150, 196, 226), (122, 84, 58))


def wobble(strength=.006):
    """Cut by hand: no line is quite straight."""
    f = np.fft.fftfreq(M) * M
    r = np.hypot(*np.meshgrid(f, f))
    z = np.fft.ifft2(np.fft.fft2(rng.standard_normal((M, M))) * ((r > 0) & (r < 9)) / np.maximum(r, 1)).real
    return z / np.abs(z).max() * strength


x, y = x + wobble(), y + wobble()


def around(cx, cy, angle=0., size=1.):
    """Coordinates with (cx, cy) in their middle, y up, on a sheet whose edges meet."""
    u, v = ((x - cx + .5) % 1 - .5) / size, -((y - cy + .5) % 1 - .5) / size
    return u * np.cos(angle) + v * np.sin(angle), v * np.cos(angle) - u * np.sin(angle)


def disc(u, v, radius):
    return np.hypot(u, v) < radius


def flower(u, v, petals=5, radius=1.):
    r, a = np.hypot(u, v), np.arctan2(u, v)
    return (r < radius * (.62 + .38 * np.abs(np.cos(a * petals / 2)))) & (r > .26 * radius)


def heart(u, v):
    v = v + .12
    return (u**2 + (v * 1.12 - .68 * np.sqrt(np.abs(u)))**2) < .62


def places(count, shift=.5):
    """A grid of count x count places, one of them in the middle; every other row is moved aside."""
    return [(.5 + (i + shift * (j % 2)) / count, .5 + j / count) for j in range(count) for i in range(count)]


def anywhere(shape, where):
    return np.any([shape(*place) for place in where], 0)


def small(a):
    return a.reshape(N, OVER, N, OVER, -1).mean((1, 3))


def motif(name, shape):
    Image.fromarray((small(shape.astype(float))[..., 0] * 255 + .5).astype('u1'), 'L').save(FOLDER / f'{name}.png', optimize=True)


def couleur(name, *layers, repeats=1):
    """Each layer: a colour and where it lies. Tiles show some pictures far below their middle, which need repeats."""
    picture = np.zeros((M, M, 4))
    for color, shape in layers:
        picture[shape] = (*color, 255)
    picture[..., :3] *= picture[..., 3:] / 255
    picture = small(picture)
    picture[..., :3] *= 255 / np.maximum(picture[..., 3:], 1)
    picture = np.tile(picture, (repeats, 1, 1))
    Image.fromarray((np.clip(picture, 0, 255) + .5).astype('u1'), 'RGBA').quantize(64).save(FOLDER / f'{name}.png', optimize=True)


FOLDER.mkdir(exist_ok=True)
two, three, four = places(2), places(3, 0), places(4)

motif('01.Fleur.motif.01.rotation', anywhere(lambda a, b: flower(*around(a, b, a * 9, .19)) | disc(*around(a, b), .03), two)
      | anywhere(lambda a, b: disc(*around(a + .25, b), .022), two))
motif('02.Rond.One.motif.rotation', anywhere(lambda a, b: disc(*around(a, b), .085), four))
motif('03.Rond Motif.rotation', anywhere(lambda a, b: np.sin(np.hypot(*around(a, b)) * 2 * np.pi / .075) * disc(*around(a, b), .225) > 0, two))

stones = np.sort([np.hypot(*around(a + rng.uniform(-.05, .05), b + rng.uniform(-.05, .05))) for a, b in places(5)], 0)
motif('04.Pierre.alt.motif.rotation', stones[1] - stones[0] > .022)
motif('05.Rond.perce.motif.rotation', anywhere(lambda a, b: disc(*around(a, b), .105) & ~disc(*around(a, b), .048), four))

couleur('06.Coeur.couleur.01', *[(RED if i % 3 else ROSE, heart(*around(a, b, .3 * (-1)**i, .135))) for i, (a, b) in enumerate(places(3, 0))])
motif('07.Coeur.motif.rotation.02', anywhere(lambda a, b: heart(*around(a, b, 0, .1)), four))


def tree(a, b, size):
    u, v = around(a, b, 0, size)
    crown = np.hypot(u, (v - .35) / 1.25) < .62
    return [(BROWN, (np.abs(u) < .07) & (v < .1) & (v > -.95)), (LEAF if size < .2 else GREEN, crown),
            (BROWN, (np.abs(np.abs(u) - (.35 - v) * .5 - .02) < .03) & (v < .3) & (v > 0))]


couleur('08.Arbres.simples.couleur', *[layer for a, b, size in ((.5, .24, .22), (.98, .2, .17), (.25, .72, .17), (.78, .7, .22)) for layer in tree(a, b, size)], repeats=2)


def bloom(a, b, size, color):
    u, v = around(a, b, 0, size)
    leaf = np.hypot((np.abs(u) - .28) / .28, (v + .75 - .5 * np.abs(u)) / .12) < 1
    return [(GREEN, ((np.abs(u - .05 * np.sin(4 * v)) < .035) & (v < 0) & (v > -1.3)) | leaf),
            (color, flower(u, v, 6, .52)), (YELLOW if color != YELLOW else BROWN, disc(u, v, .17))]


couleur('09.flowers.couleur.rotation', *[layer for a, b, color in ((.5, .48, ROSE), (.02, .6, YELLOW), (.25, .05, SKY), (.77, .98, RED)) for layer in bloom(a, b, .24, color)], repeats=2)


def candy(a, b, color, turns):
    u, v = around(a, b, a * 7, .125)
    spiral = np.sin(np.arctan2(v, u) * turns + np.hypot(u, v) * 5) > 0
    return [((255, 250, 240), disc(u, v, 1)), (color, disc(u, v, .94) & spiral)]


sweet = (RED, BLUE, GREEN, ROSE)
couleur('10.Bonbon.rond.couleur.rotation.03', *[layer for i, (a, b) in enumerate(places(3, 0)) for layer in candy(a, b, sweet[i % 4], 4)])
couleur('11.Bonbon.rond.couleur.rotation.04', *[layer for i, (a, b) in enumerate(places(3, 0)) for layer in candy(a, b, sweet[(i + 1) % 4], 1)])

couleur('12.Raillure.couleur.02.rotation', *[(color, np.abs((x * 2 - middle + .5) % 1 - .5) < half) for color, middle, half in ((SKY, .15, .12), (YELLOW, .4, .05), (ROSE, .65, .12), (BLUE, .88, .03))])
motif('13.Raillure.motif.rotation.B', (x * 8) % 1 < .5)
u, v = (x + y) * 4 % 1, (x - y) * 4 % 1
motif('14.Carreau.motif.02.rotation', (np.minimum(u, v) > .09) & ~((np.abs(u - .545) < .18) & (np.abs(v - .545) < .18)))


def fan(a, b):
    u, v = around(a, b)
    r = np.hypot(u, v)
    return (r * 16 % 1 < .5) & (r < .25) & (v > 0)


motif('15.Arc.motif', anywhere(fan, [(i / 2 + .25 * (j % 2), j / 4 + .12) for j in range(4) for i in range(2)]))


def octagon(a, b):
    u, v = np.abs(around(a, b))
    edge = np.maximum(np.maximum(u, v), (u + v) / np.sqrt(2))
    return ((edge < .155) & (edge > .115)) | (edge < .055)


motif('16.octav.motif.rotation', anywhere(octagon, places(3, 0)))


def cloud(a, b, size):
    u, v = around(a, b, 0, size)
    puffs = disc(u, v - .1, .42) | disc(u - .45, v + .05, .3) | disc(u + .48, v + .08, .27) | ((np.abs(u) < .5) & (np.abs(v + .1) < .1))
    return puffs & (v > -.2)


sky = ((.5, .4, .24), (.97, .54, .18), (.22, .0, .17), (.75, .9, .24))
couleur('17.Nuages.couleur', *[(SKY, cloud(a + .012, b + .022, size)) for a, b, size in sky], *[((255, 255, 255), cloud(a, b, size)) for a, b, size in sky], repeats=2)

motif('18.damier.motif.rotation', (np.floor(x * 6) + np.floor(y * 6)) % 2 == 0)


def cube(a, b):
    """A hexagon of three rhombs: the top is full, one side is hatched, the other left open."""
    u, v = around(a, b)
    u, v = u * 8, -v * 6
    within = np.abs(v) < 1 - np.abs(u) / 2
    gap = .06
    top = v < -np.abs(u) / 2 - gap
    side = (u < -gap) & (v > u / 2 + gap) & ((v - u / 2) * 5 % 1 < .5)
    return within & (np.abs(u) < 1) & (top | side)


motif('19.damier.3d.motif', anywhere(cube, [(i / 4 + .125 * (j % 2), (j + .5) / 4) for j in range(4) for i in range(4)]))
