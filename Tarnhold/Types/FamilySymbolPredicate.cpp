#include "Types/FamilySymbolPredicate.h"

#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/InstanceKinds.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamilySymbolPredicateBase, SymbolPredicate, A_KIND_ONLY)
A_CLASS_DEF(FamilySymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)
A_CLASS_DEF(NonCornerMullionSymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)
A_CLASS_DEF(HylFamilySymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)

// ---- Families of a category ----------------------------------------------------------------------------------------

bool FamilySymbolPredicateBase::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    const auto* family = doc->getElementAs<FamilyBase>(RestrictedSymbolAccess::getSymbolFamilyId(type));
    return family && symbolMatchesFamCategory(doc, m_categoryId, type, m_ignoreAdaptive) &&
           (!m_onlyCurveDriven || family->isCrvDriven());
}

void FamilySymbolPredicateBase::getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const {
    kvo::Set<ElementId> all;
    SymbolPredicate::getAllSymbols(doc, &all);
    for (ElementId id : all)
        if (!ElemRecAccess(doc.getElement(id)).isSlaveSymbol())
            types->insert(id);
}

bool FamilySymbolPredicateBase::mergeImpl(const SymbolPredicate& other) {
    const auto* same = asKindOf<FamilySymbolPredicateBase>(&other);
    return same && same->m_categoryId == m_categoryId;
}

Owner<SymbolPredicate> FamilySymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new FamilySymbolPredicate(getCategoryId(), false, shouldIgnoreAdaptiveComponents()));
}

// Panels of curtain walls may be doors and windows too.
bool FamilySymbol::isSimilarTypeImpl(const ElemRecAccess& other) const {
    const ElementId category = isSymbolCurtainWallPanel(this) ? OST_CurtainWallPanels : getCategoryId();
    return FamilySymbolPredicate(category, false, false)(other, Element::getADocument());
}

// ---- What other modules have a say in ------------------------------------------------------------------------------

bool NonCornerMullionSymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    const auto* element = asKindOf<FamilySymbol>(type.getElement());
    return element && FamilySymbolPredicateBase::operator()(type, doc) &&
           !DLLAccess_Mullara::getInstance()->isCornerMullionType(element);
}

Owner<SymbolPredicate> NonCornerMullionSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new NonCornerMullionSymbolPredicate(*this));
}

bool HylFamilySymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    return FamilySymbolPredicateBase::operator()(type, doc) &&
           DLLAccess_Ductory::getInstance()->isTypeAllowed(type.getElement(), m_instanceIds);
}

Owner<SymbolPredicate> HylFamilySymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new HylFamilySymbolPredicate(*this));
}

bool HylFamilySymbolPredicate::mergeImpl(const SymbolPredicate& other) {
    const auto* same = asKindOf<HylFamilySymbolPredicate>(&other);
    if (!same || same->getCategoryId() != getCategoryId())
        return false;
    m_instanceIds.append(same->m_instanceIds.begin(), same->m_instanceIds.end());
    return true;
}
