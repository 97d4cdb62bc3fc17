#include "Loading/CorruptFamilyDeletionPathStopper.h"

#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Parameters/KeyBasedTables.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Views/StyleElements.h"
#include "Types/FamilySymbol.h"

namespace {

// Elements that any family may refer to, because they are common to the whole document.
bool isSharedByKind(const Element& parent) {
    static const ARuntimeClass* const kKinds[] = {
        ElementType::s_GetARunTimeClass(),
        FamilyBase::s_GetARunTimeClass(),
        MaterialElem::s_GetARunTimeClass(),
        AppearanceAssetElem::s_GetARunTimeClass(),
        PropertySetElement::s_GetARunTimeClass(),
        StructuralPropertySetElement::s_GetARunTimeClass(),
        LinePatternElement::s_GetARunTimeClass(),
        PenWidthTableElem::s_GetARunTimeClass(),
        FillPatternElement::s_GetARunTimeClass(),
        KeyBasedTreeEntryTable::s_GetARunTimeClass(),
        ParamElemExternal::s_GetARunTimeClass(),
        CategoryElem::s_GetARunTimeClass(),
        GStyleElem::s_GetARunTimeClass(),
        ParamElemFamily::s_GetARunTimeClass(),
        NestedFamilyTypeReference::s_GetARunTimeClass(),
    };
    for (const ARuntimeClass* kind : kKinds)
        if (parent.getRuntimeClass()->isDerivedFrom(kind))
            return true;
    const ElementId category = parent.getCategoryId();
    return category == OST_ElectricalLoadClassifications || category == OST_ElectricalDemandFactorDefinitions ||
           category == OST_ParamElemElectricalLoadClassification;
}

}  // namespace

kvo::Set<ElementId> collectEnclosingFamilyIds(const FamilyBase* family) {
    kvo::Set<ElementId> ids;
    const ADocument* doc = family->getDocument();
    for (const Element* inner = family; inner;) {
        const ElementId id = inner->getFamilyId();
        if (!id.isValid() || id == doc->getOwnerFamilyId() || !ids.insert(id).second)
            break;
        inner = doc->getElement(id);
    }
    return ids;
}

bool CorruptFamilyDeletionPathStopper::isNestedIn(const ADocument& doc, ElementId familyId, ElementId outerId) const {
    kvo::Set<ElementId> seen;
    while (familyId.isValid() && seen.insert(familyId).second) {
        const Element* family = doc.getElement(familyId);
        familyId = family ? family->getFamilyId() : ElementId();
        if (familyId == outerId)
            return true;
    }
    return false;
}

bool CorruptFamilyDeletionPathStopper::isAdmissible(const Element* element, ElementId parentId) {
    const ADocument& doc = *element->getDocument();
    const Element* parent = doc.getElement(parentId);
    if (!parent) {
        FYI::fyiComment(
            AString::format("Element id=%d [%s] reports a non-existent parent id=%d -- no big deal; perhaps "
                            "stale GRep.",
                            element->getId().getInt(), element->getRuntimeClass()->getName(), parentId.getInt()));
        m_missingParents.insert(parentId);
        return false;
    }
    if (m_enclosingFamilies.count(parentId)) {
        m_enclosingFamilyReferrers.insert(element->getId());
        return false;
    }
    const ElementId ownFamily = element->getFamilyId();
    const ElementId parentFamily = parent->getFamilyId();
    if (parentFamily == element->getId() || parentFamily == ownFamily || !ownFamily.isValid() ||
        (parentFamily.isValid() && isNestedIn(doc, parentFamily, ownFamily)))
        return true;
    if (const auto* family = asKindOf<const FamilyBase>(element); family && family->getFamilyDocument())
        return true;
    const auto* type = asKindOf<const FamilySymbol>(parent);
    if (type ? !m_enclosingFamilies.count(type->getSymbolFamilyId()) : isSharedByKind(*parent))
        return true;

    const AString text = "The [" + dbgElementAndMembershipInfoStrForVQTS(element) + "] illegally refers to [" +
                         dbgElementAndMembershipInfoStrForVQTS(parent) + "].";
    dbgOut().printf("CorruptFamilyDeletionPathStopper::DBG_SafeFamSave: %s.\n", text.c_str());
    m_illegalElements.insert(element->getId());
    m_refusedParents.insert(parentId);
    return false;
}
