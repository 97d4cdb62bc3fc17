// Formatted text.
#pragma once

#include "Pictal/GText.h"

// Adds no data to its base, only a class of its own and deep copies that keep it.
class GRichText : public GTextNode {
    A_CLASS(GRichText)
public:
    GRichText() = default;
    GRichText(const AString& text, double size, double viewScale) : GTextNode(text, size, viewScale) {}

protected:
    GNode* deepCopy_() const override { return new GRichText(*this); }
};
