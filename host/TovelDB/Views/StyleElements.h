// All style elements, including those that materials and line weights refer to, which only have a name.
#pragma once

#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"

// The appearance of a material in renderings.
class AppearanceAssetElem : public NamedStyleElem {
    A_CLASS(AppearanceAssetElem)
public:
    AppearanceAssetElem(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    AppearanceAssetElem() = default;
};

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

// The pen widths of the line weights.
class PenWidthTableElem : public UniqueElement {
    A_CLASS(PenWidthTableElem)
public:
    explicit PenWidthTableElem(ADocument* doc) : UniqueElement(doc) {}
    int getUniqueElementKey() const override { return UniqueElementKind::PenWidths; }

protected:
    PenWidthTableElem() = default;
};
