#pragma once
// Two layers as one that looks as they did.

namespace engine {

class Layer;
class LayerStack;

// Layers of one mode that adds up are laid over each other (see MergedMode). Of others the picture is kept: where they
// change the colours below, the merged paint has these colours in it.
void DrawMerged(const LayerStack& layers, int upper, int lower, const Layer& merged);

}  // namespace engine
