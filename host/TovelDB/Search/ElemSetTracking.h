// Keeps track of all elements of a kind, so that they can be found without a search.
#pragma once

#include "TovelDB/Document/AppInfo.h"

class ElemSetTracking : public AppInfo {
    A_CLASS(ElemSetTracking)
public:
    using AppInfo::AppInfo;
    const kvo::Set<ElementId>& getElemIdSet() const;

    // Can be rebuilt from the elements, so undo doesn't keep a copy.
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
    bool m_isComplete = false;  // false after it was read from a file
};
