#!/usr/bin/env python3
"""Draws the pictures of the brushes' dabs and grains into assets/. Needs python3-numpy and python3-pil.

All are grey: white is paint. Sides are powers of two. Dabs have an empty border of two pixels; a dab's y axis is the
way that an oriented brush moves.
"""
from pathlib import Path

import numpy as np
from PIL import Image

ASSETS = Path(__file__).resolve().parent.parent / 'assets'
rng = np.random.default_rng(7)


def save(name, picture):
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

# How thickly wet paint lies, and what breaks up its dark rims.
save('grains/wash.grain.png', .3 + .7 * (.75 * noise(512, 1, 14, 1.5) + .25 * noise(512, 30, 150, .6)))
save('grains/cloud.noise.png', noise(512, 2, 60, 1.2))
save('grains/charcoal.grain.png', noise(512, 35, 130, .2))
