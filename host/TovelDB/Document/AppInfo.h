// Application information: data that belongs to the document as a whole rather than to an element, one object per type
// number. It is saved, takes part in undo, and is notified of all changes to elements.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"

#include <functional>
#include <map>

class ADocument;
class Element;

class AppInfo : public AObject, public ReferenceableClass {
    A_CLASS(AppInfo)
public:
    AppInfo() = default;
    explicit AppInfo(ADocument* doc) : m_pADoc(doc) {}
    ~AppInfo() override;

    virtual int getInfoType() const = 0;
    // Merges the information of another document whose elements are added to this one.
    virtual void mergeIntoSelf(const kvo::Set<ElementId>&, const AppInfo*, const kvo::Set<ElementId>&) {}
    // False: undo keeps no copy and calls rebuildAppInfoAfterUndo instead. Either set may be null.
    virtual bool copyAppInfoForUndo() const { return true; }
    virtual void rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* /*back*/, const kvo::Set<ElementId>* /*gone*/) {}
    virtual Err onElementDeletion(const Arr<ElementId>&, ADocument*) { return Err_Success; }
    virtual Err onElementAddition(ElementId, ADocument*) { return Err_Success; }
    virtual Err onElementReplaced(ElementId, ADocument*) { return Err_Success; }
    virtual Err onElementSetTransient(ElementId, ADocument*) { return Err_Success; }
    // Also called for added and deleted elements. Called once per element until its list of changes is taken (see
    // ChangedElements).
    virtual void onElementChanged(ElementId) {}
    virtual void makeConsistent(ADocument*) {}

    static const AppInfo* getAppInfo(const ADocument* doc, int infoType);
    static AppInfo* getAppInfoFW(ADocument* doc, int infoType);
    static bool isAppInfoTypeAccessible(const ADocument* doc, int infoType, bool forWrite);
    // Created on first use; null if the document can't have this information.
    template <class Info>
    static Info* getOrCreate(ADocument* doc, int infoType) {
        if (!isAppInfoTypeAccessible(doc, infoType, true))
            return nullptr;
        if (!getAppInfo(doc, infoType))
            addAppInfo(doc, new Info(doc));
        return asKindOf<Info>(getAppInfoFW(doc, infoType));
    }
    // The document takes ownership; existing information of the same type is replaced.
    static void addAppInfo(ADocument* doc, AppInfo* info);
    // Call this before each change so that it can be undone.
    void preTouchAppInfo();

    ADocument* getADocument() const { return m_pADoc; }
    void setADocument(ADocument* doc) { m_pADoc = doc; }
    AObject* getDocumentObject_() const override { return reinterpret_cast<AObject*>(m_pADoc); }  // its first base

private:
    ADocument* m_pADoc = nullptr;
};

// Registers information that can be computed from the elements, so that it is created on first use.
class RegisterAppInfo {
public:
    using Make = AppInfo* (*)(ADocument* doc);
    RegisterAppInfo(int infoType, Make make);
    ~RegisterAppInfo();
    RegisterAppInfo(const RegisterAppInfo&) = delete;
    RegisterAppInfo& operator=(const RegisterAppInfo&) = delete;

private:
    int m_infoType;
};

// Application information that also decides whether new elements join the document's owner family.
class FilteredAppInfo : public AppInfo {
    A_CLASS(FilteredAppInfo)
public:
    using AppInfo::AppInfo;
    // True if the element must not be added to the family.
    virtual bool filterElement(Element*, ADocument*) const { return false; }
    virtual bool dbgIsThisADimension(const Element*) const { return false; }
};

// All application information of a document.
class AppInfoManager {
public:
    explicit AppInfoManager(ADocument* doc) : m_doc(doc) {}
    ~AppInfoManager();

    AppInfo* get(int infoType) const;
    void add(Owner<AppInfo> info);
    const std::map<int, Owner<AppInfo>>& getAll() const { return m_infos; }

    void onElementAddition(ElementId id);
    void onElementDeletion(const Arr<ElementId>& ids);
    void onElementReplaced(ElementId id);
    void onElementSetTransient(ElementId id);
    void onElementChanged(ElementId id);
    void makeAllAppInfosConsistent();
    // While suspended, the information isn't notified of elements; the caller must make it consistent afterwards.
    bool setSuspendElemModifiers(bool suspend);

    // --- Undo. The listener is called before each change and keeps the result of copyForUndo: a copy, or null if the
    // information rebuilds itself or doesn't exist yet.
    void setChangeListener(std::function<void(int infoType)> listener) { m_aboutToChange = std::move(listener); }
    void aboutToChange(int infoType) const;
    Owner<AppInfo> copyForUndo(int infoType) const;
    // Swaps the stored state with the image. The object keeps its address if both sides have one.
    void swapWithImage(int infoType, Owner<AppInfo>& image);
    void rebuildAfterUndo(const kvo::Set<ElementId>& back, const kvo::Set<ElementId>& gone);

private:
    ADocument* m_doc;
    std::map<int, Owner<AppInfo>> m_infos;
    std::function<void(int)> m_aboutToChange;
    bool m_isSuspended = false;
};
