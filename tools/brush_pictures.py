#!/usr/bin/env python3
"""Draws the pictures of the brushes' dabs and grains into assets/, or those whose names hold one of the given words.

Needs python3-numpy and python3-pil.

All are grey: white is paint. Sides are powers of two. Dabs have an empty border of two pixels; a dab's y axis is the
way that an oriented brush moves. What repeats holds only fine, even grain. Whatever the eye could find again lies in a
picture as wide as the sheet: an .xml beside it has "coversSheet".
"""
import sys
from pathlib import Path

import numpy as np
from PIL import Image

ASSETS = Path(__file__).resolve().parent.parent / 'assets'
rng = np.random.default_rng(7)


def save(name, picture):
    if sys.argv[1:] and not any(word in name for word in sys.argv[1:]):
        return
    path = ASSETS / name
    path.parent.mkdir(exist_ok=True)
    Image.fromarray((np.clip(picture, 0, 1) * 255 + .5).astype(np.uint8), 'L').save(path, optimize=True)


def noise(n, low, high, fall=0.):
    """Repeating noise of low to high waves a tile, evenly spread over 0..1; with `fall` the long waves dominate."""
    f = np.fft.fftfreq(n) * n
    waves = np.hypot(*np.meshgrid(f, f))
    spectrum = np.fft.fft2(rng.standard_normal((n, n))) * ((waves >= low) & (waves <= high)) / np.maximum(waves, 1)**fall
    z = np.fft.ifft2(spectrum).real
    return (np.argsort(np.argsort(z.ravel())) / (z.size - 1)).reshape(n, n)


def ramp(x, low, high):
    x = np.clip((x - low) / (high - low), 0, 1)
    return x * x * (3 - 2 * x)


N = 256
y, x = np.mgrid[0:N, 0:N]
u, v = (x - N / 2 + .5) / (N / 2 - 2), (y - N / 2 + .5) / (N / 2 - 2)
r = np.hypot(u, v)
inside = ramp(-r, -1, -.97)


def hairs(places, sizes, strengths):
    """Soft round hair tips; where they touch, the stronger one counts."""
    picture = np.zeros((N, N))
    for (px, py), size, strength in zip(places, sizes, strengths):
        picture = np.maximum(picture, strength * ramp(-np.hypot(u - px, v - py), -size, -.35 * size))
    return picture * inside


def in_disc(count, spread=.5, radius=.92):
    a, d = rng.random(count) * 2 * np.pi, rng.random(count)**spread * radius
    return np.stack([d * np.cos(a), d * np.sin(a)], 1)


# The end of a stick: crumbly, with an uneven rim.
for k in range(3):
    rim = r + .22 * (noise(N, 2, 9, .8) - .5)
    body = ramp(-rim, -.9, -.7)
    save(f'brushes/chalk{k}.mipmap0.png', body * ramp(noise(N, 8, 46, .5) + .25 * (1 - r), .38, .75) * inside)

# A stick on its side: one long edge.
edge = ramp(-np.abs(v) * (1 + .5 * (noise(N, 2, 24, .6) - .5)), -.3, -.17) * ramp(-np.abs(u), -.97, -.9)
save('brushes/side.mipmap0.png', edge * (.35 + .65 * ramp(noise(N, 6, 50, .5), .25, .7)))

# Round brush, pressed open: hairs stand closer in the middle and bear more there.
places = in_disc(170, .62)
centre = 1 - np.hypot(*places.T)
save('brushes/round.mipmap0.png', hairs(places, rng.uniform(.035, .085, 170), rng.uniform(.25, .75, 170) + .35 * centre))

# Worn bristles: few, in tufts.
tufts = in_disc(16, .5, .8)
places = np.clip(np.repeat(tufts, 5, 0) + rng.normal(0, .06, (80, 2)), -.9, .9)
save('brushes/bristle.mipmap0.png', hairs(places, rng.uniform(.02, .055, 80), rng.uniform(.35, 1, 80)))

# Flat brush: a thin row of hairs across the stroke, in clumps.
across = noise(N, 5, 60, .45)[0]
hair = ramp(across, .12, .7) * (.55 + .45 * noise(N, 2, 8, .5)[0])
ends = .2 + .05 * (noise(N, 8, 40, .3)[0] - .5)
ahead = .7 * (np.roll(across, N // 3) - .5)  # no two hairs touch down at once, so strokes begin and end ragged
row = ramp(-np.abs(v - ahead[None]), -ends[None], -.6 * ends[None])
save('brushes/flat.mipmap0.png', hair[None] * row * ramp(-np.abs(u), -.98, -.9))

# The same, dry: gaps between the clumps.
hair = ramp(noise(N, 7, 80, .35)[0], .42, .8) * (.5 + .5 * noise(N, 2, 12, .4)[0])
save('brushes/dry.mipmap0.png', hair[None] * row * ramp(-np.abs(u), -.98, -.88))

# Drops: many fine ones, few large.
count = 60
places, sizes = in_disc(count, .6, .88), np.clip(.008 / rng.random(count)**.75, .012, .08)
drops = np.zeros((N, N))
for (px, py), s in zip(places, sizes):
    drops = np.maximum(drops, ramp(-np.hypot(u - px, v - py), -s - .008, -s + .008))
save('brushes/splat.mipmap0.png', drops * inside)

# A puddle: flat, with a slightly wavy rim.
rim = r + .1 * (noise(N, 2, 6, 1) - .5)
save('brushes/wash.mipmap0.png', ramp(-rim, -.93, -.74) * inside)

# A fingertip: bears on its middle.
save('brushes/finger.mipmap0.png', ramp(-r, -1, -.15))

# How thickly wet paint lies, over a whole sheet, and what breaks up its dark rims.
save('grains/clouds.png', .3 + .7 * np.clip(1.1 * noise(512, 1, 30, 1.55) + .16 * noise(512, 12, 45, 1) - .13, 0, 1))
save('grains/cloud.noise.png', noise(512, 2, 60, 1.2))
save('grains/charcoal.grain.png', noise(512, 35, 130, .2))

# Charcoal: a core that leaves streaks, in a cloud of its own dust.
streaks = .25 + .75 * ramp(noise(N, 4, 26, .5)[0], .15, .85)
core = ramp(-np.hypot(u, 1.3 * v) - .2 * (noise(N, 3, 14, .6) - .5), -.62, -.3) * streaks[None]
dust = .13 * ramp(-r, -1, -.35) * (.3 + noise(N, 10, 60, .3))
save('brushes/charcoal.mipmap0.png', np.maximum(core, dust) * inside)

# Oil pastel: a blunt, greasy end that pushes crumbs aside.
ridges = .55 + .45 * ramp(noise(N, 3, 14, .4)[0], .2, .6)
body = ramp(-r - .16 * (noise(N, 3, 10, .5) - .5), -.8, -.72) * ridges[None]
save('brushes/wax.mipmap0.png', body * inside)

# A palette knife: one straight edge.
save('brushes/knife.mipmap0.png', ramp(-np.abs(v - .3 * u), -.15, -.05) * ramp(-np.abs(u), -.97, -.94))

# A cut reed: a broad point with a slit, which holds less ink.
slit = 1 - .36 * ramp(-np.abs(u - .12), -.11, -.04)
save('brushes/reed.mipmap0.png', ramp(-(np.abs(u)**3 + np.abs(v)**3)**(1 / 3), -.98, -.76) * slit)

# A hake: very many fine hairs, none of which holds much.
hair = ramp(noise(N, 22, 110, .1)[0], .35, .9) * (.55 + .45 * noise(N, 2, 7, .4)[0])
save('brushes/hake.mipmap0.png', hair[None] * row * ramp(-np.abs(u), -.98, -.94))

# A pointed brush that runs dry: its belly is full, its sides split into tufts.
tuft = ramp(noise(N, 5, 22, .2)[0], .5, .62)
belly = np.maximum(tuft[None], ramp(-np.abs(u + .25), -.5, -.3))
save('brushes/split.mipmap0.png', belly * ramp(-np.hypot(u, 2.2 * v), -.98, -.85))

# What a loaded brush leaves when it is set down once: hairs that end each at its own place.
hair = noise(N, 8, 44, .2)[0]
length = np.sqrt(np.clip(1 - (u / .8)**2, 0, 1)) * np.where(v < 0, .35 + .6 * hair[None], .62 + .2 * hair[None])
save('brushes/print.mipmap0.png', ramp(length - np.abs(v), 0, .14) * (.45 + .55 * ramp(hair, .15, .55))[None] * inside)

# Paint that creeps into wet paper, and the pale blooms with dark fringes that water pushes into it.
rim = r + .45 * (noise(N, 2, 7, .8) - .5) + .2 * (noise(N, 8, 30, .6) - .5)
save('brushes/creep.mipmap0.png', ramp(-rim, -.8, -.3) * inside)
water = .8 * noise(512, 3, 22, 1) + .16 * noise(512, 20, 65, .8) + .04 * noise(512, 50, 110)
fringe = np.exp(-((water - .58) / .035)**2) * (.3 + .7 * noise(512, 3, 15))
save('grains/blooms.png', .55 + .25 * ramp(water, .1, .58) + .22 * fringe - .55 * ramp(water, .57, .74))

# Where scraped paint tears open.
save('grains/scrape.grain.png', .7 * noise(512, 3, 16, .7) + .3 * noise(512, 20, 110, .5))

# What a knife leaves when it is set down once.
slab = ramp(-np.abs(v - .3 * u) - .25 * (noise(N, 4, 30, .6)[0][None] - .5) * (v > 0), -.55, -.5)
save('brushes/slab.mipmap0.png', slab * ramp(-np.abs(u), -.8, -.77))

# The square felt of a highlighter.
save('brushes/wedge.mipmap0.png', ramp(-(u**8 + v**8)**(1 / 8), -.99, -.92))
