// Knows which elements of a document are of some kind, without looking at the others.
#pragma once

#include "TovelDB/Document/AppInfo.h"

class ElemSetTracking : public AppInfo {
    A_CLASS(ElemSetTracking)
public:
    using AppInfo::AppInfo;
    const kvo::Set<ElementId>& getElemIdSet() const;

    // It can be made again from the elements, so undo keeps no copy of it.
    bool copyAppInfoForUndo() const override { return false; }
    void rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) override;
    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementReplaced(ElementId id, ADocument* doc) override { return onElementAddition(id, doc); }
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    void makeConsistent(ADocument* doc) override;

protected:
    virtual bool isTracked(const Element* element) const = 0;

private:
    kvo::Set<ElementId> m_ids;  // not stored
    bool m_isComplete = false;  // not when it was read from a file
};
