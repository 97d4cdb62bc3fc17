// All elements of style, and those that materials and line weights refer to, known by name only.
#pragma once

#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"

// How a material looks when it is rendered.
class AppearanceAssetElem : public NamedStyleElem {
    A_CLASS(AppearanceAssetElem)
public:
    AppearanceAssetElem(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    AppearanceAssetElem() = default;
};

// The physical and thermal properties of a material.
class PropertySetElement : public NamedStyleElem {
    A_CLASS(PropertySetElement)
public:
    PropertySetElement(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    PropertySetElement() = default;
};

class StructuralPropertySetElement : public NamedStyleElem {
    A_CLASS(StructuralPropertySetElement)
public:
    StructuralPropertySetElement(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    StructuralPropertySetElement() = default;
};

// The widths that line weights stand for.
class PenWidthTableElem : public UniqueElement {
    A_CLASS(PenWidthTableElem)
public:
    explicit PenWidthTableElem(ADocument* doc) : UniqueElement(doc) {}
    int getUniqueElementKey() const override { return UniqueElementKind::PenWidths; }

protected:
    PenWidthTableElem() = default;
};
