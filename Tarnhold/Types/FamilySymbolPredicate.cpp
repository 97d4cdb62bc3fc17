/*
 * Decides which family types fit a category, and collects them from a document. The base predicate
 * tests a single type through its family, and getAllSymbols runs that test over candidates from
 * element tracking, or leaves the search to SymbolPredicate when the category isn't tracked. The
 * derived predicates first apply the base test and then ask another module, for corner mullions or
 * for the types that building systems allow. FamilySymbol uses the plain predicate to tell whether
 * another type is similar to it. Merging lets one predicate stand for several requests.
 */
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
#include "TovelDB/Search/ElementTracking.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamilySymbolPredicateBase, SymbolPredicate, A_KIND_ONLY)
A_CLASS_DEF(FamilySymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)
A_CLASS_DEF(NonCornerMullionSymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)
A_CLASS_DEF(HylFamilySymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)

// ---- Types of families in a category -------------------------------------------------------------------------------

bool FamilySymbolPredicateBase::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    // The family id is read through the record of the type. A type whose family can't be found is
    // rejected.
    const auto* family = doc->getElementAs<FamilyBase>(RestrictedSymbolAccess::getSymbolFamilyId(type));
    return family && !family->isInPlace() &&  // in-place types only have a single component
           symbolMatchesFamCategory(doc, m_categoryId, type, m_ignoreAdaptive) &&
           (!m_onlyCurveDriven || family->isCrvDriven());
}

void FamilySymbolPredicateBase::getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const {
    // Without a set to fill there is nothing to do. FamilySymbolPredicate relies on this, as it
    // sends a null set here.
    if (!types)
        return;
    const auto* tracking = asKindOf<ElementTracking>(AppInfo::getAppInfo(&doc, AppInfoType::ElementTracking));
    if (!tracking || !tracking->trackingElementType(m_categoryId, ElemOrSymbol::Symbol)) {
        SymbolPredicate::getAllSymbols(doc, types);
        return;
    }
    // Candidates go into a set of their own, so types that the caller already has in the result
    // are neither tested nor removed.
    kvo::Set<ElementId> ofCategory;
    tracking->getOpenedElemsOfType(m_categoryId, ElemOrSymbol::Symbol, &ofCategory);
    // Doors and windows can serve as panels but are tracked under their own categories, so they
    // join the candidates. The predicate below still decides on each of them.
    if (m_categoryId == OST_CurtainWallPanels)
        for (ElementId other : {OST_Windows, OST_Doors})
            tracking->getOpenedElemsOfType(other, ElemOrSymbol::Symbol, &ofCategory);
    // Slaves are dropped before the test. The call is virtual, so a derived predicate that
    // inherits this method applies its own restriction too.
    for (ElementId id : ofCategory)
        if (const ElemRecAccess type(&doc, id); !type.isSlaveSymbol() && (*this)(type, &doc))
            types->insert(id);
}

bool FamilySymbolPredicateBase::mergeImpl(const SymbolPredicate& other) {
    const auto* same = asKindOf<FamilySymbolPredicateBase>(&other);
    return same && same->m_categoryId == m_categoryId;
}

// Building systems assign categories to their types by different rules.
void FamilySymbolPredicate::getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const {
    kvo::Set<ElementId> ofSystems;
    DLLAccess_Ductory::getInstance().getMEPCategories(&ofSystems);
    // For a category of building systems the tracked lists are bypassed, and SymbolPredicate does
    // the search instead.
    if (types && ofSystems.contains(getCategoryId()))
        SymbolPredicate::getAllSymbols(doc, types);
    else
        FamilySymbolPredicateBase::getAllSymbols(doc, types);
}

Owner<SymbolPredicate> FamilySymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new FamilySymbolPredicate(getCategoryId(), false, shouldIgnoreAdaptiveComponents()));
}

// Doors and windows can also be panels of curtain walls. Panels for tiles have the same category, but don't fit a grid.
bool FamilySymbol::isSimilarTypeImpl(const ElemRecAccess& other) const {
    // A door type used as a panel is compared under the panel category, a plain door under its
    // own. The last test requires both types to be panels or neither, so a plain door never
    // matches a door panel, although both may have the door category.
    const bool isInGrid = isSymbolCurtainWallPanel(this);
    const ElementId category = isInGrid ? OST_CurtainWallPanels : getCategoryId();
    return category.isValid() && FamilySymbolPredicate(category, false, false)(other, getDocument()) &&
           isSymbolCurtainWallPanel(asKindOf<FamilySymbol>(other.getElement())) == isInGrid;
}

// ---- Restrictions by other modules ---------------------------------------------------------------------------------

bool NonCornerMullionSymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    // An element that isn't a FamilySymbol is rejected, so the other module gets only a valid type
    // that has passed the base test.
    const auto* element = asKindOf<FamilySymbol>(type.getElement());
    return element && FamilySymbolPredicateBase::operator()(type, doc) &&
           !DLLAccess_Mullara::getInstance().isCornerMullionType(element);
}

Owner<SymbolPredicate> NonCornerMullionSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new NonCornerMullionSymbolPredicate(*this));
}

bool HylFamilySymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    return FamilySymbolPredicateBase::operator()(type, doc) &&
           DLLAccess_Ductory::getInstance().isTypeAllowed(type.getElement(), m_instanceIds);
}

Owner<SymbolPredicate> HylFamilySymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new HylFamilySymbolPredicate(*this));
}

bool HylFamilySymbolPredicate::mergeImpl(const SymbolPredicate& other) {
    // Requires the derived class, since a plain predicate for the same category has no instances
    // to add. On false this predicate is unchanged.
    const auto* same = asKindOf<HylFamilySymbolPredicate>(&other);
    if (!same || same->getCategoryId() != getCategoryId())
        return false;
    // Merging {1, 2} with {2, 3} gives {1, 2, 2, 3}: repeated ids are kept, and later calls pass
    // the whole list to isTypeAllowed.
    m_instanceIds.append(same->m_instanceIds.begin(), same->m_instanceIds.end());
    return true;
}
