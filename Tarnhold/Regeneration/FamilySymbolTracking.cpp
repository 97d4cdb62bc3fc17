// The regeneration depth is only ever increased. The rollback at the end of each type's sub-transaction restores it.
#define A_SOURCE "Elem\\FamilySymbolTracking"
#include "Regeneration/FamilySymbolTracking.h"

#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamilySymbolTracking, AppInfo, A_CREATE)
A_FIELDS(FamilySymbolTracking, 1, A_F(m_familySymbolIds), A_F(m_familySymbolRegenDepth))

namespace {
constexpr const char* kLeftOver = "FamilySymbolTracking contains element Ids outside of FamSymRegen";
}

FamilySymbolTracking* FamilySymbolTracking::getOrCreate(ADocument* doc) {
    return AppInfo::getOrCreate<FamilySymbolTracking>(doc, AppInfoType::FamilySymbolTracking);
}

void FamilySymbolTracking::startTracking() {
    if (m_familySymbolRegenDepth < 1 && !m_familySymbolIds.empty()) {
        dbgWarn(__LINE__, A_SOURCE, kLeftOver, "", "", 10);
        clearTrackedIds();
    }
    preTouchAppInfo();
    ++m_familySymbolRegenDepth;
}

void FamilySymbolTracking::clearTrackedIds() {
    if (m_familySymbolIds.empty())
        return;
    preTouchAppInfo();
    m_familySymbolIds.clear();
}

bool FamilySymbolTracking::hasNoIdsOutsideRegen() const {
    if (m_familySymbolRegenDepth >= 1 || m_familySymbolIds.empty())
        return true;
    A_WARN(kLeftOver);
    return false;
}

Err FamilySymbolTracking::onElementAddition(ElementId id, ADocument* doc) {
    if (m_familySymbolRegenDepth < 1 || !A_ASSERT(doc))
        return Err_Success;
    const FamilySymbol* type = asKindOf<FamilySymbol>(doc->getElement(id));
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (type && !family)
        A_WARN("FamSym w/o a Family");
    if (family && family->isShared() && !family->famMayBeStretchable()) {
        preTouchAppInfo();
        m_familySymbolIds.insert(id);
    }
    return Err_Success;
}

Err FamilySymbolTracking::onElementSetTransient(ElementId id, ADocument* doc) {
    if (m_familySymbolRegenDepth < 1 || !A_ASSERT(doc))
        return Err_Success;
    const FamilySymbol* type = asKindOf<FamilySymbol>(doc->getElement(id));
    return type && !type->isTransient() ? onElementAddition(id, doc) : Err_Success;
}

Err FamilySymbolTracking::onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) {
    if (m_familySymbolRegenDepth < 1 || !A_ASSERT(doc))
        return Err_Success;
    bool preTouched = false;
    for (ElementId id : ids) {
        if (!m_familySymbolIds.contains(id))
            continue;
        if (!preTouched)
            preTouchAppInfo();
        preTouched = true;
        m_familySymbolIds.erase(id);
    }
    return Err_Success;
}
