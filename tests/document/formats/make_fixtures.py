#!/usr/bin/env python3
"""Writes the hand-made files beside it: what no program at hand writes, and files with one fault each."""
import os
import struct
import zlib

os.chdir(os.path.dirname(os.path.abspath(__file__)))


def section(data):
    return struct.pack(">I", len(data)) + data


def header(width=4, height=2, depth=8, mode=3, version=1, channels=3, palette=b"", resources=b""):
    return (b"8BPS" + struct.pack(">H6xHIIHH", version, channels, height, width, depth, mode) + section(palette) +
            section(resources))


def layer(channels, box=(0, 0, 2, 4), blend=b"norm", extra=b"", opacity=255, mask=b"", ranges=b""):
    record = struct.pack(">4iH", *box, len(channels))
    for number, data in enumerate(channels):
        record += struct.pack(">hI", number, len(data))
    record += b"8BIM" + blend + bytes([opacity, 0, 0, 0])
    record += section(section(mask) + section(ranges) + b"\1a\0\0" + extra)
    return record, b"".join(channels)


MERGED = [0, 36, 72, 108, 144, 180, 216, 252], [255, 200, 150, 100, 80, 60, 40, 0], [9, 9, 9, 9, 99, 99, 99, 99]


def document(layers, count=None, merged=b"".join(map(bytes, MERGED)), **head):
    info = struct.pack(">h", count or len(layers)) + b"".join(r for r, _ in layers) + b"".join(d for _, d in layers)
    return header(**head) + section(section(info)) + b"\0\0" + merged


raw = b"\0\0" + bytes(range(8))
predicted = b"\0\3" + zlib.compress(bytes([10, 10, 10, 10, 250, 10, 246, 0]))
plain = layer([raw] * 3)
shadow = b"\0\0\0\1" + b"8BIMdsdw" + section(bytes(38) + b"\1" + bytes(12))
effect = layer([raw] * 3, extra=b"8BIMlfx2" + section(b"\0enabbool\1"))
blank, real = (b"8BIM" + struct.pack(">Hxx", 1057) + section(struct.pack(">I?x", 1, there)) for there in (False, True))
soft_mask = struct.pack(">4i", 0, 0, 2, 4) + b"\0\x10\2" + struct.pack(">d", 5)
crossing_outlines = bytes(8) + struct.pack(">3H20x", 0, 0, 3) * 40
end_of_group = layer([], box=(0, 0, 0, 0), extra=b"8BIMlsct" + section(struct.pack(">I", 3)))
faint_group = layer([], box=(0, 0, 0, 0), blend=b"pass", opacity=128, extra=b"8BIMlsct" + section(struct.pack(">I", 1)))
artboard = layer([], box=(0, 0, 0, 0), extra=b"8BIMlsct" + section(struct.pack(">I", 1)) + b"8BIMartb" + section(b""))
colors = b"\0\0RGB " + struct.pack(">3f", 1, 0, float("nan")) + b"\0\0"
inks = b"\0\0CMYK" + struct.pack(">4f", 0, 1, 1, 0) + b"\0\0"
blocks = [b"\xc0\1" + section(b"group"), b"\0\1" + section(b"\0\0LAB " + bytes(14)), b"\0\1" + section(inks),
          b"\0\1" + section(colors)]

files = {
    "zip-with-prediction.psd": document([layer([predicted] * 3)]),
    "mixed-and-cut-off.ase": b"ASEF\0\1\0\0\xff\xff\xff\xff" + b"".join(blocks) + b"\0\1\xff\xff\xff\xff",
    "bad/empty.psd": b"",
    "bad/cut-off.psd": document([plain])[:110],
    "bad/pixel-bomb.psd": header(32768, 32768) + section(b"") + b"\0\1",
    "merged/layer-bomb.psd": document([layer([raw] * 3, box=(0, 0, 200000, 200000))]),
    "bad/many-large-layers.psd": document([layer([], box=(0, 0, 0, 0))] * 40, width=6000, height=6000),
    "bad/many-large-outlines.psd": document([layer([raw] * 3, extra=b"8BIMvmsk" + section(crossing_outlines))],
                                            width=6000, height=6000),
    "bad/more-layers-than-there-are.psd": document([plain], count=500),
    "bad/box-inside-out.psd": document([layer([raw] * 3, box=(2, 4, 0, 0))]),
    "bad/channel-missing.psd": document([layer([raw] * 2)]),
    "bad/run-past-the-row.psd": document([layer([b"\0\1\0\2\0\2\x81\7\x81\7"] * 3)]),
    "bad/row-length-lies.psd": document([layer([b"\0\1\x7f\x43\0\2\xfd\7\xfd\7"] * 3)]),
    "bad/zip-ends-early.psd": document([layer([b"\0\2" + zlib.compress(bytes(5))] * 3)]),
    "bad/merged-run-past-the-row.psd": header(2, 2) + section(b"") + b"\0\1" + b"\0\2" * 6 + b"\x81\7" * 6,
    "bad/effect-without-merged-picture.psd": document([effect], resources=blank),
    "merged/adjustment.psd": document([plain, layer([], box=(0, 0, 0, 0), extra=b"8BIMnvrt" + section(b""))]),
    "merged/effect.psd": document([effect], resources=real),
    "merged/old-effect.psd": document([layer([raw] * 3, extra=b"8BIMlrFX" + section(shadow))]),
    "merged/knockout.psd": document([layer([raw] * 3, extra=b"8BIMknko" + section(b"\1\0\0\0"))]),
    "merged/blending-range.psd": document([layer([raw] * 3, ranges=b"\0\x40\xff\xff" + b"\0\0\xff\xff")]),
    "merged/soft-mask.psd": document([layer([raw] * 3, mask=soft_mask)]),
    "merged/path-beside-two-masks.psd": document([layer([raw] * 3, mask=bytes(36),
                                                        extra=b"8BIMvmsk" + section(bytes(34)))]),
    "merged/faint-group-that-multiplies.psd": document([plain, end_of_group, plain, layer([raw] * 3, blend=b"mul "),
                                                        faint_group]),
    "merged/artboard.psd": document([end_of_group, plain, artboard]),
    "merged/subtracting-layer.psd": document([layer([raw] * 3, blend=b"fsub")]),
    "merged/too-many-layers.psd": document([], count=1000),
    "merged/sixteen-bits.psd": document([], depth=16, merged=b"".join(struct.pack(">H", 257 * value)
                                                                      for channel in MERGED for value in channel)),
    "merged/palette.psd": document([], mode=2, channels=1, merged=bytes(range(8)),
                                   palette=b"".join(bytes(channel) + bytes(248) for channel in MERGED)),
    "merged/inks.psd": document([], mode=4, channels=4, merged=b"".join(map(bytes, MERGED)) + b"\xff" * 8),
    "merged/half-transparent.psd": document([effect], count=-1, channels=4, merged=b"".join(
        bytes((255 + value) // 2 for value in channel) for channel in MERGED) + b"\x80" * 8),
}
for folder in "bad", "merged":
    os.makedirs(folder, exist_ok=True)
for name, content in files.items():
    with open(name, "wb") as file:
        file.write(content)
