// The elements behind categories, styles, materials and patterns. Line weights and colours are kept, not interpreted.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Element.h"
#include "TovelDB/UniqueElement.h"

// An element with a name of its own and no geometry.
class NamedStyleElem : public Element {
    A_CLASS(NamedStyleElem)
public:
    using Element::getName;
    // Returns a reference to the member itself, so copy it if it has to outlive the element.
    const AString& getName() const { return m_name; }
    // The declarations of getName here would hide the inherited overloads, hence the using
    // declaration above.
    const AString& getName(AString* name) const override;
    void setName(const AString& name);

protected:
    // Both constructors are protected, so outside code can't create a style element that is
    // nothing but a name; it has to use a subclass.
    NamedStyleElem() = default;
    NamedStyleElem(ADocument* doc, const AString& name) : Element(doc), m_name(name) {}

private:
    AString m_name;
};

// A subcategory. The family that brought it owns it.
class CategoryElem : public NamedStyleElem {
    A_CLASS(CategoryElem)
public:
    // The parent has no setter, so this interface offers no way to move a subcategory below
    // another category.
    CategoryElem(ADocument* doc, const AString& name, ElementId parentCategoryId);
    ElementId getParentCategoryId() const { return m_parentCategoryId; }

    // Unlike GStyleElem and MaterialElem, this class doesn't override updateForDeletion as well.
    // The parent category is the only id that it holds itself.
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    CategoryElem() = default;

private:
    ElementId m_parentCategoryId;
};

// How the lines of a category are drawn: seen (projection) or cut.
class GStyleElem : public NamedStyleElem {
    A_CLASS(GStyleElem)
public:
    // Category and style type identify a style; CategoryTableInterface::getGStyleId looks it up by
    // the same pair. Neither has a setter. A cuttable category has two styles, which differ in
    // styleType.
    GStyleElem(ADocument* doc, ElementId styledCategoryId, int styleType);
    ElementId getStyledCategoryId() const { return m_styledCategoryId; }
    int getStyleType() const { return m_styleType; }  // GStyleType
    ElementId getMaterialId() const { return m_materialId; }
    void setMaterialId(ElementId id);
    ElementId getLinePatternId() const { return m_linePatternId; }
    void setLinePatternId(ElementId id);
    int getColor() const { return m_color; }
    void setColor(int color);
    int getLineWeight() const { return m_lineWeight; }
    void setLineWeight(int weight);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    // Gets a predicate instead of a list of ids, so that each reference held here can be tested by
    // itself.
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    GStyleElem() = default;

private:
    ElementId m_styledCategoryId;
    // This initial value serves objects made by the default constructor; the public one is given
    // the type.
    int m_styleType = 1;
    // A default ElementId is -1, which stands for no element. Code that follows this id or the
    // line pattern's has to expect that.
    ElementId m_materialId;
    ElementId m_linePatternId;
    int m_color = 0;
    // A number that stands for a width, not a width itself; see PenWidthTableElem.
    int m_lineWeight = 1;
};

// A material with a colour and up to two fill patterns, one for surfaces and one for cuts. The
// patterns are elements of their own that are referred to by id, so a material can outlive them.
class MaterialElem : public NamedStyleElem {
    A_CLASS(MaterialElem)
public:
    // Takes only the name: a new material has colour 0 and no patterns until the setters are
    // called.
    MaterialElem(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}
    int getColor() const { return m_color; }
    void setColor(int color);
    ElementId getSurfacePatternId() const { return m_surfacePatternId; }
    void setSurfacePatternId(ElementId id);
    ElementId getCutPatternId() const { return m_cutPatternId; }
    void setCutPatternId(ElementId id);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    // Needed for the same reason as in GStyleElem: the ids held here may belong to elements that
    // are being deleted.
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    MaterialElem() = default;

private:
    int m_color = 0;
    // Like the cut pattern, -1 until it is set, so a material without patterns is a normal case.
    ElementId m_surfacePatternId;
    ElementId m_cutPatternId;
};

// Adds no data to the name, not even the dashes, so two line patterns differ here by name and id
// alone. Styles refer to them by id.
class LinePatternElement : public NamedStyleElem {
    A_CLASS(LinePatternElement)
public:
    LinePatternElement(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    LinePatternElement() = default;
};

// Keeps two facts about a fill pattern, but not its lines. Both are given to the constructor and
// have no setters.
class FillPatternElement : public NamedStyleElem {
    A_CLASS(FillPatternElement)
public:
    // Callers that leave out the last argument get a pattern that keeps its size on paper: with
    // (doc, name, true), isSolidFill() is true and isModelPattern() is false.
    FillPatternElement(ADocument* doc, const AString& name, bool isSolid, bool isModelPattern = false)
        : NamedStyleElem(doc, name), m_isSolid(isSolid), m_isModelPattern(isModelPattern) {}
    bool isSolidFill() const { return m_isSolid; }
    bool isModelPattern() const { return m_isModelPattern; }  // grows with the model, not with the paper

protected:
    FillPatternElement() = default;

private:
    bool m_isSolid = false;
    bool m_isModelPattern = false;
};

// ---- What materials refer to, by name only ---------------------------------------------------------------------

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

// Holds the same as PropertySetElement, just a name, but doesn't derive from it. A cast to
// PropertySetElement therefore fails, and code that wants both has to ask for both classes.
class StructuralPropertySetElement : public NamedStyleElem {
    A_CLASS(StructuralPropertySetElement)
public:
    StructuralPropertySetElement(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    StructuralPropertySetElement() = default;
};

// The widths that line weights stand for.
class PenWidthTableElem : public UniqueElement {
    // Derives from UniqueElement and not from NamedStyleElem, so it is identified by its key
    // instead of a name.
    A_CLASS(PenWidthTableElem)
public:
    explicit PenWidthTableElem(ADocument* doc) : UniqueElement(doc) {}
    // UniqueElementsTracking holds one id per kind, so no other class may return the same key.
    int getUniqueElementKey() const override { return UniqueElementKind::PenWidths; }

protected:
    PenWidthTableElem() = default;
};
