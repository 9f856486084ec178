"""A stroke of each tool that the welcome shows, on a clear ground: 60 points long, 100 apart."""
import math

from hand import Sheet, curve

TOOLS = [('pencil', 'pencil.01', '2f2d33', 0.22), ('marker', 'marker.01', 'f5c026', 0.1),
         ('watercolor', 'watercolor.01', 'ee7a30', 0.04), ('pastel', 'pastel.02', '4f8f46', 0.1), ('ink', 'ink.01', '2b5f95', 0.12)]


def paint(scale):
    s = Sheet(scale, seed=3)
    s.on('strokes')
    for i, (_, preset, color, size) in enumerate(TOOLS):
        s.take(preset, color, size=size)
        wave = [(100 * i + 20 + 7.5 * k, 50 + 5 * math.sin(k * 0.8 + 2.6)) for k in range(9)]
        s.stroke(curve(wave), lambda t: 0.25 + 0.65 * math.sin(math.pi * t) ** 0.7, pace=0.7)
        s.dry()
    return s
