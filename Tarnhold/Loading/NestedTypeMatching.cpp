// Pairs the given types with types of the same full name nested in a winning family, and collects
// those that have no suitable partner. Either side may consist of actual types or of references
// into a separate document; a small wrapper hides the difference. The winner's contents are
// indexed by name first, then each value is looked up, and a pair is accepted only if both
// families are of one kind. Results are added to the caller's containers, which aren't cleared.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/NestedTypeMatching.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "Types/FamilySymbol.h"

namespace {

// A type, or the host's reference to a type in the family's separate document.
struct NestedType {
    const FamilySymbol* m_type = nullptr;
    const NestedFamilyTypeReference* m_reference = nullptr;

    explicit NestedType(const Element* element)
        : m_type(asKindOf<const FamilySymbol>(element)),
          m_reference(asKindOf<const NestedFamilyTypeReference>(element)) {
        // A slave counts as no type at all, so the wrapper tests false and the callers skip it.
        if (m_type && m_type->isASlave())
            m_type = nullptr;
    }
    // Must be checked before the other methods are called, since they dereference m_reference
    // whenever m_type is null.
    explicit operator bool() const { return m_type || m_reference; }

    AString getFullName() const {
        // A reference to type 900 in family Door yields 900:Door. This has to follow the layout of
        // the type's own full name, or references and types would never match.
        return m_type ? m_type->getFullName() : m_reference->getSymName() + ":" + m_reference->getFamName();
    }
    // Null, with a warning, if the information is missing in a damaged document.
    const FamilyBase* getFamily() const {
        if (m_type)
            return m_type->getSymbolFamilyBase();
        const ADocument* doc = m_reference->getDocument();
        const auto* holder = doc->getElementAs<FamilyBase>(m_reference->getFamilyId());
        const FamilyDocument* record = holder ? holder->getFamilyDocument() : nullptr;
        if (!record)
            return A_WARNED(nullptr, holder ? "Family has no FamilyDocument" : "m_pNFSRE is not in a Family");
        const ADocument* contentDoc = ContentDocAccessorConst(doc, record->getGUID()).getContentDoc();
        // Leads from the reference's id in this document to the actual type in the separate one.
        const ForeignElemRef* typeRef = kvo::find(record->getBig2SmallMap(), m_reference->getId());
        const auto* type = contentDoc && typeRef ? contentDoc->getElementAs<FamilySymbol>(typeRef->id()) : nullptr;
        if (!type)
            A_WARN(!contentDoc ? "No content document" : typeRef ? "should not happen" : "NFSRE not in map");
        return type ? type->getSymbolFamilyBase() : nullptr;
    }
};

// An equal name isn't enough for a pair: a 2D family and a model family may share one.
bool areOfOneKind(const FamilyBase& a, const FamilyBase& b) {
    return a.getFamilyCategoryId() == b.getFamilyCategoryId() && a.is2d() == b.is2d() && a.isModel() == b.isModel() &&
           a.isProfile() == b.isProfile() && a.isCrvDriven() == b.isCrvDriven();
}

}  // namespace

void matchNestedFamilyTypes(const ADocument* doc, const kvo::Set<ElementId>& values, const FamilyBase* winner,
                            kvo::Map<ElementId, ElementId>* winnerToValue, kvo::Set<ElementId>* unmatched) {
    if (values.empty())
        return;
    kvo::Map<AString, ElementId> byName;
    // Slaves and elements other than types are passed over. If two entries have the same full
    // name, the later one replaces the earlier.
    for (const auto& [id, index] : winner->getContents())
        if (const NestedType type(winner->getDocument()->getElement(id)); type) {
            const AString name = type.getFullName();
            if (name.isEmpty())
                A_WARN("Nameless master symbol");
            else
                byName[name] = id;
        }
    for (ElementId id : values) {
        const NestedType value(doc->getElement(id));
        if (!value) {
            // Such a value ends up in neither result.
            A_WARN("Missing symbol");
            continue;
        }
        const ElementId* like = kvo::find(byName, value.getFullName());
        const FamilyBase* winnerFamily =
            like ? NestedType(winner->getDocument()->getElement(*like)).getFamily() : nullptr;
        // The value's family is looked up only if the winner's was found, which spares a needless
        // search.
        const FamilyBase* family = winnerFamily ? value.getFamily() : nullptr;
        // A match whose family is missing on the winner's side goes into neither result. Values
        // with no match, with no family of their own or of another kind are unmatched. If two
        // values match the same type, the first one keeps it.
        if (like && !winnerFamily)
            A_WARN("Missing nested family");
        else if (family && areOfOneKind(*family, *winnerFamily))
            winnerToValue->emplace(*like, id);
        else
            unmatched->insert(id);
    }
}
