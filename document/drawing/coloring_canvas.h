#pragma once
// A colouring page on the canvas: from its files onto the layers, and back.

#include "document/drawing/quillora_document.h"

Ref<QuilloraDocument> newColoring(const ColoringPage& page,
                                  const ColoringPage::Layers& layers);              // none: it is told why
void showColoring(QuilloraDocument& document, const ColoringPage::Layers& layers);  // the current one
void saveColoring(const Ref<QuilloraDocument>& document, const std::function<void(bool)>& done);
