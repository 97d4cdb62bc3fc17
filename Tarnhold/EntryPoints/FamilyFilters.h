// Filters for FilteredElementCollector by family, type and structural use, and a predicate that selects types by
// category and a parameter value of their family.
//
//     FilteredElementCollector(doc).wherePasses(ElementStructuralTypeFilter(StructuralType::Beam)).getIds();
#pragma once

#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Search/ElementFilter.h"
#include "TovelDB/Search/SymbolPredicate.h"

// The forward declaration is enough, as this header uses the document just as a pointer.
class ADocument;

// Accepts the types of a family.
class FamilySymbolFilter : public ElementQuickFilter {
    A_CLASS(FamilySymbolFilter)
public:
    explicit FamilySymbolFilter(ElementId familyId);
    ElementId getFamilyId() const { return m_familyId; }
    // Goes through the checking constructor again. The stored ID has already passed that check, so
    // it passes here too.
    ElementFilter* clone_() const override { return new FamilySymbolFilter(m_familyId); }

protected:
    bool filterElementImpl_(const ElementRecord& record) const override;

private:
    ElementId m_familyId;
};

// Accepts the components of a type.
class FamilyInstanceFilter : public ElementSlowFilter {
    A_CLASS(FamilyInstanceFilter)
public:
    FamilyInstanceFilter(const ADocument* document, ElementId familySymbolId);
    ElementId getFamilySymbolId() const { return m_typeId; }
    // Uses the private constructor, because the public one needs a document and the filter does
    // not keep one.
    ElementFilter* clone_() const override { return new FamilyInstanceFilter(m_typeId); }

protected:
    bool quickPrefilterImpl_(const ElementRecord& record) const override;
    bool filterElementImpl_(const Element* element) const override;

private:
    // Does no checks itself. The public constructor adds them after delegating here, and clone_()
    // passes an ID that is already stored.
    explicit FamilyInstanceFilter(ElementId typeId) : ElementSlowFilter(false, true), m_typeId(typeId) {}

    ElementId m_typeId;
};

// Accepts elements by the structural type determined for their record, whatever their class.
class ElementStructuralTypeFilter : public ElementQuickFilter {
    A_CLASS(ElementStructuralTypeFilter)
public:
    explicit ElementStructuralTypeFilter(StructuralType::Enum structuralType, bool inverted = false);
    StructuralType::Enum getStructuralType() const { return m_type; }
    // The inverted flag has to be copied along with the value; otherwise the clone of an inverted
    // filter would accept the opposite elements.
    ElementFilter* clone_() const override { return new ElementStructuralTypeFilter(m_type, isInverted()); }

protected:
    bool filterElementImpl_(const ElementRecord& record) const override;

private:
    StructuralType::Enum m_type;
};

// Accepts instances by their structural usage. It is a slow filter, as the usage is read from the
// instance and not from its record.
class StructuralInstanceUsageFilter : public TypedElementSlowFilter {
    A_CLASS(StructuralInstanceUsageFilter)
public:
    explicit StructuralInstanceUsageFilter(StructuralInstanceUsage::Enum structuralUsage, bool inverted = false);
    StructuralInstanceUsage::Enum getStructuralUsage() const { return m_usage; }
    ElementFilter* clone_() const override { return new StructuralInstanceUsageFilter(m_usage, isInverted()); }

protected:
    bool filterElementImpl_(const Element* element) const override;

private:
    StructuralInstanceUsage::Enum m_usage;
};

// Accepts instances by structural material, which the instance itself supplies; the type is not
// consulted here.
class StructuralMaterialTypeFilter : public TypedElementSlowFilter {
    A_CLASS(StructuralMaterialTypeFilter)
public:
    explicit StructuralMaterialTypeFilter(StructuralMaterialType::Enum structuralMaterialType, bool inverted = false);
    StructuralMaterialType::Enum getStructuralMaterialType() const { return m_material; }
    // Passes both pieces of state on, so a clone answers like its source.
    ElementFilter* clone_() const override { return new StructuralMaterialTypeFilter(m_material, isInverted()); }

protected:
    bool filterElementImpl_(const Element* element) const override;

private:
    StructuralMaterialType::Enum m_material;
};

// Accepts the types of a category whose family has the given value; if the parameter is null, all types of the
// category.
class CategoryAndParamValueSymbolPredicate : public SymbolPredicate {
    A_CLASS(CategoryAndParamValueSymbolPredicate)
public:
    // Leaves the parameter ID at its default, so such a predicate tests nothing but the category,
    // against a default ID.
    CategoryAndParamValueSymbolPredicate() = default;
    CategoryAndParamValueSymbolPredicate(ElementId categoryId, ElementId paramId, int value)
        : m_categoryId(categoryId), m_paramId(paramId), m_value(value) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    // The caller owns the copy, which shares no state with this object.
    Owner<SymbolPredicate> copy() const override;

protected:
    bool mergeImpl(const SymbolPredicate& other) override;  // only merges with an equal predicate

private:
    ElementId m_categoryId;
    // Names a parameter of the family, not of the type. A default ID switches the value test off.
    ElementId m_paramId;
    // Has a meaning just when m_paramId is set, but it still counts when two predicates are
    // compared for merging.
    int m_value = 0;
};
