/*
 * Stores a document's application information by type number, creates it on demand and passes
 * element events on to it. Lookups go through AppInfo to the document's AppInfoManager; if nothing
 * is stored, a maker registered for that type builds the object. Changes are announced through
 * aboutToChange before they happen, which marks the type as unsaved and lets the listener take a
 * copy for undo. Undo then swaps such copies with the stored state, while information that isn't
 * copied is rebuilt from the sets of elements.
 */
#include "TovelDB/Document/AppInfo.h"

#include "Ostrel/ADDTable.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentFileState.h"

#include <utility>

#define A_SOURCE "TovelDB\\AppInfo"

A_CLASS_DEF(AppInfo, AObject, A_ABSTRACT)
A_FIELDS(AppInfo, 1)
A_CLASS_DEF(FilteredAppInfo, AppInfo, A_ABSTRACT)
A_FIELDS(FilteredAppInfo, 1)

AppInfo::~AppInfo() = default;

namespace {

std::map<int, RegisterAppInfo::Make>& makers() {
    // Created on first use, so that static RegisterAppInfo objects in other source files can
    // register in any order. Never deleted, so that their destructors can still erase entries at
    // exit.
    static auto* all = new std::map<int, RegisterAppInfo::Make>;
    return *all;
}

}  // namespace

// A second registration of a type replaces the first, and destroying either one removes the entry.
RegisterAppInfo::RegisterAppInfo(int infoType, Make make) : m_infoType(infoType) { makers()[infoType] = make; }
RegisterAppInfo::~RegisterAppInfo() { makers().erase(m_infoType); }

const AppInfo* AppInfo::getAppInfo(const ADocument* doc, int infoType) {
    return getAppInfoFW(const_cast<ADocument*>(doc), infoType);
}

AppInfo* AppInfo::getAppInfoFW(ADocument* doc, int infoType) {
    AppInfo* info = doc ? doc->getAppInfos()->get(infoType) : nullptr;
    if (!doc || info)
        return info;
    const auto maker = makers().find(infoType);
    if (maker == makers().end())
        return nullptr;
    // Stored before makeConsistent, so that a nested request for the same type finds this object
    // instead of making another.
    addAppInfo(doc, info = maker->second(doc));
    info->makeConsistent(doc);
    return info;
}

bool AppInfo::isAppInfoTypeAccessible(const ADocument* doc, int, bool) { return doc != nullptr; }

void AppInfo::addAppInfo(ADocument* doc, AppInfo* info) {
    Owner<AppInfo> owned(info);
    if (A_ASSERT(doc && info))
        doc->getAppInfos()->add(std::move(owned));
}

void AppInfo::preTouchAppInfo() {
    // Only the object that the manager stores reports changes. A detached copy, or one not yet
    // added, is modified without notice.
    if (m_pADoc && m_pADoc->getAppInfos()->get(getInfoType()) == this)
        m_pADoc->getAppInfos()->aboutToChange(getInfoType());
}

// --- The manager

AppInfoManager::~AppInfoManager() {
    for (auto& [type, info] : m_infos)
        if (info)
            info->breakLinks_();
}

AppInfo* AppInfoManager::get(int infoType) const {
    auto found = m_infos.find(infoType);
    return found == m_infos.end() ? nullptr : found->second.get();
}

void AppInfoManager::add(Owner<AppInfo> info) {
    const int infoType = info->getInfoType();
    // The listener has to run while m_infos is unchanged, because copyForUndo reads the old state
    // from there.
    if (info->copyAppInfoForUndo() || get(infoType))
        aboutToChange(infoType);
    else  // kept on undo, because creating it on demand isn't a change
        m_doc->getFileState()->unsavedAppInfos.insert(infoType);
    info->setADocument(m_doc);
    // The assignment below destroys the replaced object, so its links are broken first.
    if (AppInfo* replaced = get(infoType))
        replaced->breakLinks_();
    m_infos[infoType] = std::move(info);
}

void AppInfoManager::onElementAddition(ElementId id) {
    if (!m_isSuspended)
        for (auto& [type, info] : m_infos)
            info->onElementAddition(id, m_doc);
}

void AppInfoManager::onElementDeletion(const Arr<ElementId>& ids) {
    if (!m_isSuspended)
        for (auto& [type, info] : m_infos)
            info->onElementDeletion(ids, m_doc);
}

void AppInfoManager::onElementReplaced(ElementId id) {
    for (auto& [type, info] : m_infos)
        info->onElementReplaced(id, m_doc);
}

void AppInfoManager::onElementSetTransient(ElementId id) {
    if (!m_isSuspended)
        for (auto& [type, info] : m_infos)
            info->onElementSetTransient(id, m_doc);
}

void AppInfoManager::onElementChanged(ElementId id) {
    for (auto& [type, info] : m_infos)
        info->onElementChanged(id);
}

void AppInfoManager::makeAllAppInfosConsistent() {
    for (auto& [type, info] : m_infos)
        info->makeConsistent(m_doc);
}

// Returns the previous state, so that nested callers can restore it.
bool AppInfoManager::setSuspendElemModifiers(bool suspend) { return std::exchange(m_isSuspended, suspend); }

void AppInfoManager::aboutToChange(int infoType) const {
    m_doc->getFileState()->unsavedAppInfos.insert(infoType);
    if (m_aboutToChange)
        m_aboutToChange(infoType);
}

Owner<AppInfo> AppInfoManager::copyForUndo(int infoType) const {
    const AppInfo* info = get(infoType);
    return Owner<AppInfo>(info && info->copyAppInfoForUndo() ? copyObject(*info) : nullptr);
}

void AppInfoManager::swapWithImage(int infoType, Owner<AppInfo>& image) {
    m_doc->getFileState()->unsavedAppInfos.insert(infoType);
    AppInfo* info = get(infoType);
    if (info && !info->copyAppInfoForUndo())
        return;  // rebuilt by rebuildAfterUndo instead
    if (info && image) {
        // Exchanges contents only, so pointers to the stored object stay valid. A second swap with
        // the same image reverses the first.
        swapFields(*info, *image);
        return;
    }
    Owner<AppInfo> restored = std::move(image);
    if (info) {
        // Undoing a creation arrives here with an empty image: the object moves into the image,
        // and a later swap brings it back. The entry is erased because the notification loops
        // dereference every entry without a null check.
        image = std::move(m_infos[infoType]);
        m_infos.erase(infoType);
    }
    if (restored) {
        restored->setADocument(m_doc);
        m_infos[infoType] = std::move(restored);
    }
}

void AppInfoManager::rebuildAfterUndo(const kvo::Set<ElementId>& back, const kvo::Set<ElementId>& gone) {
    for (auto& [type, info] : m_infos)
        if (!info->copyAppInfoForUndo())
            info->rebuildAppInfoAfterUndo(&back, &gone);
}
