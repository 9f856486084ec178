"""Reads a PSD file with psd-tools: prints a line for each layer, and writes its pixels and the merged ones as PNG."""
import sys

from psd_tools import PSDImage

path = sys.argv[1]
document = PSDImage.open(path)
for number, layer in enumerate(document):
    print(layer.name.strip(), layer.opacity, layer.visible, layer.blend_mode.name, sep=",")
    layer.topil().save(f"{path}.{number}.png")
document.topil().save(f"{path}.merged.png")
