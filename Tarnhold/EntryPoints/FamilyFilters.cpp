/*
 * Selects family types and family instances for collectors and type searches, one candidate at a
 * time. Each filter's public constructor checks its argument through a static entry point, and the
 * stored value is later compared in filterElementImpl_. Quick filters are handed an ElementRecord,
 * slow filters the Element itself. Where a filter can be inverted, the flag goes straight to the
 * base class, so the comparisons below state just the plain condition. The symbol predicate works
 * apart from the filters: it can be copied, and merged with an equal one.
 */
#include "EntryPoints/FamilyFilters.h"

#include "Instances/FamilyInstance.h"
#include "Instances/InstanceCategories.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamilySymbolFilter, ElementQuickFilter, A_KIND_ONLY)
A_CLASS_DEF(FamilyInstanceFilter, ElementSlowFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementStructuralTypeFilter, ElementQuickFilter, A_KIND_ONLY)
A_CLASS_DEF(StructuralInstanceUsageFilter, TypedElementSlowFilter, A_KIND_ONLY)
A_CLASS_DEF(StructuralMaterialTypeFilter, TypedElementSlowFilter, A_KIND_ONLY)
A_CLASS_DEF(CategoryAndParamValueSymbolPredicate, SymbolPredicate, A_KIND_ONLY)

#define A_ENTRY(file, signature) \
    static constexpr EntryPoint ep { "gensrc\\" file ".gen", signature }

// ---- Types and components ------------------------------------------------------------------------------------------

FamilySymbolFilter::FamilySymbolFilter(ElementId familyId) : m_familyId(familyId) {
    // The member is set before the check runs. A default-constructed ID is refused because it
    // names no family.
    A_ENTRY("FamilySymbolFilter", "__cdecl FamilySymbolFilter::FamilySymbolFilter(class ElementId)");
    ep.check<ArgumentException>(__LINE__, familyId != ElementId(), "familyId", "The familyId is invalid.");
}

// An element that is not a type gives null in the cast and is rejected before the IDs are
// compared.
bool FamilySymbolFilter::filterElementImpl_(const ElementRecord& record) const {
    const auto* type = asKindOf<const FamilySymbol>(record.getElement());
    return type && type->getSymbolFamilyId() == m_familyId;
}

// Delegates to the private constructor, which stores the type ID. The document serves the checks
// below and is not kept, so a filter holds no pointer to it.
FamilyInstanceFilter::FamilyInstanceFilter(const ADocument* document, ElementId familySymbolId)
    : FamilyInstanceFilter(familySymbolId) {
    A_ENTRY("FamilyInstanceFilter",
            "__cdecl FamilyInstanceFilter::FamilyInstanceFilter(const class ADocument *,class ElementId)");
    // Has to come first, since the next check calls a method on the document.
    ep.notNull(__LINE__, document, "document");
    // The ID must resolve to a FamilySymbol in this document. This is tested once, at
    // construction; the filter keeps the bare ID afterwards.
    ep.check<ArgumentException>(__LINE__, document->getElementAs<FamilySymbol>(familySymbolId), "familySymbolId",
                                "The familySymbolId does not represent a valid FamilySymbol record in the document.");
}

// Decides by class from the record alone. The type ID has to be read from the instance and is left
// to filterElementImpl_.
bool FamilyInstanceFilter::quickPrefilterImpl_(const ElementRecord& record) const {
    return record.isOfType(FamilyInstance::s_GetARunTimeClass());
}

bool FamilyInstanceFilter::filterElementImpl_(const Element* element) const {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance && instance->getTypeId() == m_typeId;
}

// ---- Structure -----------------------------------------------------------------------------------------------------

ElementStructuralTypeFilter::ElementStructuralTypeFilter(StructuralType::Enum structuralType, bool inverted)
    : ElementQuickFilter(inverted), m_type(structuralType) {
    A_ENTRY("ElementStructuralTypeFilter",
            "__cdecl ElementStructuralTypeFilter::ElementStructuralTypeFilter(enum StructuralType::Enum,bool)");
    ep.named(__LINE__, structuralType, "structuralType");
}

// There is no class test here, unlike in the other filters: getStructuralTypeOfRecord() alone
// determines the value that is compared.
bool ElementStructuralTypeFilter::filterElementImpl_(const ElementRecord& record) const {
    return getStructuralTypeOfRecord(ElemRecAccess(record.getElement())) == m_type;
}

StructuralInstanceUsageFilter::StructuralInstanceUsageFilter(StructuralInstanceUsage::Enum structuralUsage,
                                                             bool inverted)
    : TypedElementSlowFilter(inverted, FamilyInstance::s_GetARunTimeClass()), m_usage(structuralUsage) {
    A_ENTRY("StructuralInstanceUsageFilter",
            "__cdecl StructuralInstanceUsageFilter::StructuralInstanceUsageFilter(enum "
            "StructuralInstanceUsage::Enum,bool)");
    ep.named(__LINE__, structuralUsage, "structuralUsage");
}

// Gives the uninverted answer. The base class knows the inverted flag, so negating the result here
// as well would apply it twice.
bool StructuralInstanceUsageFilter::filterElementImpl_(const Element* element) const {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance && instance->getStructUsage() == m_usage;
}

StructuralMaterialTypeFilter::StructuralMaterialTypeFilter(StructuralMaterialType::Enum structuralMaterialType,
                                                           bool inverted)
    : TypedElementSlowFilter(inverted, FamilyInstance::s_GetARunTimeClass()), m_material(structuralMaterialType) {
    A_ENTRY(
        "StructuralMaterialTypeFilter",
        "__cdecl StructuralMaterialTypeFilter::StructuralMaterialTypeFilter(enum StructuralMaterialType::Enum,bool)");
    ep.named(__LINE__, structuralMaterialType, "structuralMaterialType");
}

bool StructuralMaterialTypeFilter::filterElementImpl_(const Element* element) const {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance && instance->structMaterial() == m_material;
}

// ---- Types by a parameter value of their family --------------------------------------------------------------------

bool CategoryAndParamValueSymbolPredicate::operator()(const ElemRecAccess& record,
                                                      const ControlledConstDocAccess&) const {
    // Slaves and types of other categories drop out before the family is fetched, so the parameter
    // is read just for types that can still match.
    const auto* type = asKindOf<const FamilySymbol>(record.getElement());
    const FamilyBase* family =
        type && !type->isASlave() && type->getCategoryId() == m_categoryId ? type->getSymbolFamilyBase() : nullptr;
    // One return serves two cases: without a family the pointer is null and gives false; with a
    // family but no parameter ID it gives true, and m_value is not looked at.
    if (!family || m_paramId == ElementId())
        return family;
    const Owner<ParameterValue> value = family->getParameterValue(m_paramId);
    // A missing value or one that is not an integer is refused explicitly, so it cannot pass as 0
    // when m_value is 0. With m_value 1, an integer 1 passes and an integer 2 does not.
    return value && value->isInteger() && value->asInteger() == m_value;
}

Owner<SymbolPredicate> CategoryAndParamValueSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new CategoryAndParamValueSymbolPredicate(m_categoryId, m_paramId, m_value));
}

// An equal predicate selects the same types, so nothing has to change here to cover both. If one
// of the three fields differs the result is false, because a single set of fields cannot express
// two conditions.
bool CategoryAndParamValueSymbolPredicate::mergeImpl(const SymbolPredicate& other) {
    const auto* same = asKindOf<const CategoryAndParamValueSymbolPredicate>(&other);
    return same && same->m_categoryId == m_categoryId && same->m_paramId == m_paramId && same->m_value == m_value;
}
