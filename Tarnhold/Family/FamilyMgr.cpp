// The registry of loaded families is implemented by the host. This file contains its stored class, the rule that keeps
// new elements out of the family being edited, and access to the registry.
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

struct LoadedFamilyIds {  // the registry in older documents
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

// The host registers pasted families, too, even if the document has never loaded one.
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

// Checks by name, because some of these classes belong to other modules.
static bool isAnyOf(const Element* element, std::span<const char* const> classNames) {
    return std::ranges::any_of(classNames, [&](const char* name) {
        const ARuntimeClass* kind = ARuntimeClass::findClassByPersistentName(name);
        return kind && element->isKindOf(kind);
    });
}

// Elements that components can't display belong to the building, even while an in-place family is edited.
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
        return true;  // created from the content
    if (isAnyOf(element, kOfBuildings) || (owner->isInPlace() && asKindOf<const HostObj>(element)))
        return true;  // the family gets its own copies of walls and floors as hosts
    if (DLLAccess_Tarnhold::getInstance()->isElementAllowedInFamily(element, doc))
        return true;
    if (DLLAccess_Gathra::getInstance().isGroupElement(element))
        return false;
    return FilteredAppInfo::filterElement(element, doc);
}

bool FamilyMgr::dbgIsThisADimension(const Element* element) const { return asKindOf<Dimension>(element) != nullptr; }

// ---- Elements allowed in a family ------------------------------------------------------------------------------

namespace {

// Elements of the document as a whole, which families share.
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
        return true;  // belongs to the view
    return DLLAccess_Ductory::getInstance().isElementAllowedInFamily(element);
}

bool DLLAccess_TarnholdImpl::shouldAddToOwnerFamilyDuringPaste(const Element* element, const ADocument* doc) {
    return FamilyMgrBase::shouldAddToOwnerFamilyDuringPaste(element, doc);
}

// ---- Surrogates ------------------------------------------------------------------------------------------------

namespace {

// Removes the ids of deleted surrogates.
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

// The manager's records treat a family and its surrogate alike, so they don't need to be changed.
void DLLAccess_TarnholdImpl::fixFamilySurrogateIds(ADocument* doc) {
    clearDeadSurrogateIds(doc);
    if (doc->getOwnerFamilyBase())
        return;  // a project that loads the file doesn't know surrogates, and would miss shared parts
    for (ElemIter iter(*doc); !iter.isDone(); iter.increment())
        PartitionHelper::createSurrogateIfNecessary(iter.getElement(), doc);
}
