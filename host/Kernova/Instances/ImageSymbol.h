// The type of a placed image, and the holder of the image data. They refer to each other. Images are not supported;
// they only come from older documents.
#pragma once

#include "TovelDB/Document/ElementType.h"

class ImageSymbol : public ElementType {
    A_CLASS(ImageSymbol)
public:
    using ElementType::ElementType;
    ElementId getImageHolderId() const { return m_holderId; }

protected:
    ImageSymbol() = default;

private:
    ElementId m_holderId;
};

class ImageHolder : public Element {
    A_CLASS(ImageHolder)
public:
    ImageHolder(ADocument* doc, ElementId symbolId) : Element(doc), m_symbolId(symbolId) {}
    ElementId getImageSymbolId() const { return m_symbolId; }

protected:
    ImageHolder() = default;

private:
    ElementId m_symbolId;
};
