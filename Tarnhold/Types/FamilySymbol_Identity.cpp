// The identity of a type: its name, its family and everything derived from it, and whether it is active.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Instances/InstanceKinds.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// ---- Name and family -------------------------------------------------------------------------------------------

const AString& FamilySymbol::getName(AString* name) const {
    // A slave goes by the name of its master. The qualified call runs the base class version
    // directly and doesn't enter this override again.
    const FamilySymbol* master = getMasterSymbol();
    return master && master != this ? master->ElementType::getName(name) : ElementType::getName(name);
}

AString FamilySymbol::getFamilyName() const {
    // A type without a family gives a warning and an empty name, so callers can go on.
    if (const Family* family = getSymbolFamily())
        return family->getName();
    A_WARN("FamilySymbol::getFamilyName: no family");
    return AString();
}

// Looks the family up by id on each call and keeps no pointer, so a change of m_familyId takes
// effect at once. Null without a document or if the family isn't found; the methods below that use
// the family handle this case.
Family* FamilySymbol::getSymbolFamily() {
    ADocument* doc = getDocument();
    return doc ? doc->getElementAs<Family>(m_familyId) : nullptr;
}
FamilyBase* FamilySymbol::getSymbolFamilyBase() { return getSymbolFamily(); }
const FamilyBase* FamilySymbol::getSymbolFamilyBase() const { return getSymbolFamily(); }
void FamilySymbol::setFamily(ElementId familyId) {
    // The id must be stored first: getCategoryId in the next line goes through it and would
    // otherwise give the category of the former family.
    store(&FamilySymbol::m_familyId, familyId);
    addCategoryParams(getCategoryId());  // a new version of the family may have another category
    if (ADocument* doc = getDocument())
        doc->getRegenDependencyIndex().markFollowersChanged(getId());
}

// The document comes from the family of the master and not from the type's own getDocument. It is
// null if the master or its family can't be found.
ADocument* FamilySymbol::getADocument() const {
    const FamilySymbol* master = this ? getMasterSymbol() : nullptr;
    const Family* family = master ? master->getSymbolFamily() : nullptr;
    return family ? family->getDocument() : nullptr;
}

// The category belongs to the family. The fallback keeps a type without one usable, and makes
// tests such as isColumn and isTitleblock false for it.
ElementId FamilySymbol::getCategoryId() const {
    const Family* family = getSymbolFamily();
    return family ? family->getFamilyCategoryId() : OST_GenericModel;
}

// The 0 for a type without a family can't be told apart from a family that answers 0.
int FamilySymbol::behaviorType() const {
    const Family* family = getSymbolFamily();
    return family ? family->behaviorType() : 0;
}

FamHost::FamilyHosts FamilySymbol::getFamilyHostType(int variant) const {
    const Family* family = getSymbolFamily();
    // Without a family the result is -1 cast to the enumeration, so a switch over host types needs
    // to cope with that value.
    return family ? family->getHostType(variant) : static_cast<FamHost::FamilyHosts>(-1);
}

// ---- Kinds of types --------------------------------------------------------------------------------------------

bool FamilySymbol::isColumn() const {
    const ElementId category = getCategoryId();
    return category == OST_Columns || category == OST_StructuralColumns;
}
bool FamilySymbol::isTitleblock() const { return getCategoryId() == OST_TitleBlocks; }

// Not the plain opposite of a model type: without a family both are false.
bool FamilySymbol::isForDrafting() const {
    const Family* family = getSymbolFamily();
    return family && !family->isModel();
}
bool FamilySymbol::isStandAlone() const {
    const Family* family = getSymbolFamily();
    return family && family->isStandAlone();
}
bool FamilySymbol::isInplaceFamSym() const {
    const Family* family = getSymbolFamily();
    return family && family->isInPlace();
}
bool FamilySymbol::isImmobile() const { return isSymbolCurtainWallPanel(this); }

bool FamilySymbol::isMaintainElectricalAnnotationOrientation() const {
    const Family* family = getSymbolFamily();
    return family && family->isMaintainElectricalAnnotationOrientation();
}
bool FamilySymbol::grepHasImproperTags() const {
    const Family* family = getSymbolFamily();
    if (!family)
        return false;
    // Only warns; the answer below is given whatever the outcome.
    family->dbgWarnIfNotLoadedFamily();
    return family->hasImproperTags();
}

// ---- References ------------------------------------------------------------------------------------------------

FamilyRef* FamilySymbol::getFamilyRef(int index) const {
    // An index outside the array gives null, the same answer as an empty entry.
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}

// Takes ownership of the reference and destroys the one held at this index before.
void FamilySymbol::setFamilyRef(int index, FamilyRef* ref) {
    preTouch();
    m_refs.ownerAt(index).reset(ref);
}

// The caller changes the array through the pointer, unseen by the type, so preTouch has to run
// before the pointer is handed out.
OwnerArr<FamilyRef>* FamilySymbol::getRefsForWrite() {
    preTouch();
    return &m_refs;
}

void FamilySymbol::clearFamilyRefs() {
    // An empty array is left alone, so the call doesn't touch a type that has nothing to clear.
    if (!m_refs.empty())
        getRefsForWrite()->clear();
}

// ---- Results of the regeneration -------------------------------------------------------------------------------

void FamilySymbol::clearComputedData() {
    preTouch();
    m_subInstData.clear();
}

// The recorded items, their ids and the id map belong together, so they are dropped together.
void FamilySymbol::clearReplayItems() {
    m_oReplayItems.reset();
    m_replayIds.clear();
    m_replayIdMap.clear();
}

// Exchanges contents instead of copying them: afterwards the caller holds the former items and map
// of the type. Calling it again with the same arguments restores both.
void FamilySymbol::swapReplayItems(Owner<UndoItemList>* items, kvo::Map<ElementId, ElementId>* idMap) {
    std::swap(m_oReplayItems, *items);
    std::swap(m_replayIdMap, *idMap);
}

Family* FamilySymbol::getSymbolFamilyForAPI() {
    static constexpr EntryPoint ep{"gensrc\\FamilySymbol.gen",
                                   "class Family *__cdecl FamilySymbol::getSymbolFamilyForAPI(void)"};
    return ep.translate([&] { return getSymbolFamily(); });
}

// ---- Activation ------------------------------------------------------------------------------------------------

void FamilySymbol::setActive(bool active, ADocument* doc) {
    // Setting the present state again does nothing, so it isn't recorded as a user's change.
    if (m_active == active)
        return;
    // Has to be a named object: it stays in effect until the end of the function and so covers the
    // store below. A temporary would end before it.
    const UserChangeSetter byUser(doc, 1);
    store(&FamilySymbol::m_active, active);
}

void FamilySymbol::activateForAPI() {
    static constexpr EntryPoint ep{"gensrc\\FamilySymbol.gen", "void __cdecl FamilySymbol::activateForAPI(void)"};
    // A type that is already active isn't marked as touched again.
    if (m_active)
        return;
    // The state is set before the type is marked, so whatever reacts to the mark finds it active.
    ep.translate([&] {
        setActive(true, getADocument());
        markTouchedAfterParamChange();
    });
}

// Other elements search for these types themselves.
bool FamilySymbol::canDeactivate() const {
    constexpr ElementId kFoundByOthers[] = {OST_StairsRailingBaluster, OST_RailingTermination, OST_ProfileFamilies};
    // One true condition is enough to keep the type active. A type without a family passes the
    // family tests and has the generic model category, so it may be deactivated unless it is a
    // slave, its family is inaccessible to users or the debug switch is on.
    return !DebugModes::FamSymDontDeactivateUnusedMasters && !isASlave() && !isInplaceFamSym() &&
           !isInUserInaccessibleFamily() && !isForDrafting() && !isOneOf(getCategoryId(), kFoundByOthers);
}
