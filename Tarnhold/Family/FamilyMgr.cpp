// The registry of loaded families itself is the host's; here are its class in the file, the rule which new elements
// stay out of a family that is being edited, and the way to the registry.
#include "Family/FamilyMgr.h"

#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Families/FamilySurrogate.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/SketchPlaneInfo.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <span>

namespace {

struct LoadedFamilyIds {  // the registry of older documents
    Arr<ElementId> m_loadedFamilyIds;
};

void takeLoadedFamilyIds(FamilyMgr& manager, Arr<ElementId>& ids, const ClassUpgradeContext&) {
    manager.setLoadedFamilyIds(ids);
}

void removeDuplicateFamilies(FamilyMgr& manager, const ClassUpgradeContext&) {
    Arr<ElementId> ids;
    kvo::Set<ElementId> seen;
    for (int i = 0; i < manager.getNumLoadedFamilies(); ++i)
        if (seen.insert(manager.getLoadedFamilyId(i)).second)
            ids.append(manager.getLoadedFamilyId(i));
    if (ids.size() != manager.getNumLoadedFamilies())
        manager.setLoadedFamilyIds(ids);
}

}  // namespace

A_CLASS_DEF(FamilyMgr, FamilyMgrBase, A_CREATE)
A_FIELDS(FamilyMgr, 7, A_UPGRADER(4, removeDuplicateFamilies),
         A_RETIRED(LoadedFamilyIds, m_loadedFamilyIds, takeLoadedFamilyIds))

// The host enters the families that are pasted, also in a document that has never loaded one.
static const RegisterAppInfo kMaker(AppInfoType::FamilyManager,
                                    [](ADocument* doc) -> AppInfo* { return new FamilyMgr(doc); });

// ---- Access ----------------------------------------------------------------------------------------------------

const FamilyMgr* getFamilyMgr(const ADocument* doc) {
    return asKindOf<FamilyMgr>(AppInfo::getAppInfo(doc, AppInfoType::FamilyManager));
}

FamilyMgr* getFamilyMgrForWrite(ADocument* doc) {
    return asKindOf<FamilyMgr>(AppInfo::getAppInfoFW(doc, AppInfoType::FamilyManager));
}

FamilyMgr* getOrCreateFamilyMgr(ADocument* doc) {
    return AppInfo::getOrCreate<FamilyMgr>(doc, AppInfoType::FamilyManager);
}

// ---- Families --------------------------------------------------------------------------------------------------

Family* FamilyMgr::getLoadedFamilyByName(ADocument* doc, const AString& name) const {
    return asKindOf<Family>(getLoadedFamilyBaseByName(doc, name));
}

Family* FamilyMgr::getLoadedFamily(ADocument* doc, int index) const {
    return asKindOf<Family>(doc->getElement(getLoadedFamilyId(index)));
}

// By name: some of these classes come with other modules.
static bool isAnyOf(const Element* element, std::span<const char* const> classNames) {
    return std::ranges::any_of(classNames, [&](const char* name) {
        const ARuntimeClass* kind = ARuntimeClass::findClassByPersistentName(name);
        return kind && element->isKindOf(kind);
    });
}

// What no component shows belongs to the building, also while one is drawn in it.
constexpr const char* kOfBuildings[] = {
    "DBView",          "DesignOption", "DesignOptionSet", "Grid",     "HostObjAttr",
    "IndependentTag",  "Level",        "ProjectPhase",    "RoomElem", "ScheduleInstance",
    "SectionGraphics", "TextNote",     "Viewport",
};

bool FamilyMgr::filterElement(Element* element, ADocument* doc) const {
    if (!doc->isFamilyOwned())
        return true;
    const Family* owner = getOwnerFamily(doc);
    if (!owner || !(owner->isInPlace() || owner->isAdHoc()))
        return false;
    if (const auto* type = asKindOf<const FamilySymbol>(element); type && type->getSymbolFamilyId() == owner->getId())
        return true;  // it is made from the content
    if (isAnyOf(element, kOfBuildings) || (owner->isInPlace() && asKindOf<const HostObj>(element)))
        return true;  // a family gets copies of walls and floors, for its content to stand on
    if (DLLAccess_Tarnhold::getInstance()->isElementAllowedInFamily(element, doc))
        return true;
    if (DLLAccess_Gathra::getInstance().isGroupElement(element))
        return false;
    return FilteredAppInfo::filterElement(element, doc);
}

bool FamilyMgr::dbgIsThisADimension(const Element* element) const { return asKindOf<Dimension>(element) != nullptr; }

// ---- Which elements a family may hold --------------------------------------------------------------------------

namespace {

// Elements of the document as a whole, which families share with it.
constexpr const char* kAllowedInFamilies[] = {
    "RenderRegion",      "ModelClipBox",         "InGeneratedViewBox", "RefTableElem",
    "CategoryElem",      "GStyleElem",           "FillPatternElement", "LinePatternElement",
    "MaterialElem",      "AppearanceAssetElem",  "PropertySetElement", "StructuralPropertySetElement",
    "ParamElemExternal", "FamilySurrogateBase",  "FontElem",           "PostedWarningElem",
    "ExtentElem",        "SunAndShadowSettings", "SunAnnotationElem",
};

}  // namespace

bool DLLAccess_TarnholdImpl::isElementAllowedInFamily(const Element* element, const ADocument* doc) {
    if (!element)
        return DLLAccess_Ductory::getInstance().isElementAllowedInFamily(element);
    if (isAnyOf(element, kAllowedInFamilies))
        return true;
    const SketchPlaneInfo* planes = asKindOf<SketchPlane>(element) ? getSketchPlaneInfo(doc) : nullptr;
    if (planes && planes->isSketchPlaneAssocWithView(element->getId()))
        return true;  // it belongs to the view
    return DLLAccess_Ductory::getInstance().isElementAllowedInFamily(element);
}

bool DLLAccess_TarnholdImpl::shouldAddToOwnerFamilyDuringPaste(const Element* element, const ADocument* doc) {
    return FamilyMgrBase::shouldAddToOwnerFamilyDuringPaste(element, doc);
}

// ---- Surrogates ------------------------------------------------------------------------------------------------

namespace {

// Ids of surrogates that are gone.
void clearDeadSurrogateIds(ADocument* doc) {
    for (ElemIter iter(*doc, FamilySymbol::s_GetARunTimeClass(), 41); !iter.isDone(); iter.increment()) {
        FamilySymbol* type = static_cast<FamilySymbol*>(iter.getElement());
        if (type->getPartitionSurrogateId().isValid() && !doc->getElement(type->getPartitionSurrogateId()))
            type->setPartitionSurrogateId(ElementId());
    }
    for (ElemIter iter(*doc, Family::s_GetARunTimeClass()); !iter.isDone(); iter.increment()) {
        Family* family = static_cast<Family*>(iter.getElement());
        if (family->getSurrogateId().isValid() && !asKindOf<Surrogate>(doc->getElement(family->getSurrogateId())))
            family->setSurrogateId(ElementId());
    }
}

}  // namespace

// The manager's records resolve a family and its surrogate alike, so they need no change.
void DLLAccess_TarnholdImpl::fixFamilySurrogateIds(ADocument* doc) {
    clearDeadSurrogateIds(doc);
    if (doc->getOwnerFamilyBase())
        return;  // whoever loads a family file knows no surrogates, and would leave shared parts behind
    for (ElemIter iter(*doc); !iter.isDone(); iter.increment())
        PartitionHelper::createSurrogateIfNecessary(iter.getElement(), doc);
}
