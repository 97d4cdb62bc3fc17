// Knows where the driven curves and the structural members of a document lie, so that joining asks only what is near.
// It is told of every element that changes and looks at those when it is asked.
#pragma once

#include "Kernova/Curves/PlanIndex.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ChangedElements.h"

#include <unordered_map>
#include <unordered_set>

class DocumentJoinHandler : public AppInfo {
    A_CLASS(DocumentJoinHandler)
public:
    static DocumentJoinHandler* get(ADocument* doc);  // made on first request

    // Joins the given elements, or all that changed since this was last done, with what they meet: curves with curves,
    // then framing with the columns, beams and foundations near it. The structure's solids are cleaned up after that.
    Err forceAutojoin(const Arr<ElementId>* elements = nullptr);

    // The box of the driving curve with its width; that of the solid for columns and foundations without a curve,
    // architects' columns too. Empty for others.
    static Outline getPlace(const Element& element);
    // The box of the element's solid; its place when there is none yet.
    static Outline getBox(const Element& element);

    // Whether a join with the second makes no circle of references.
    bool canFirstReferenceSecondAtJoin(ElementId, ElementId) const { return true; }

    void findAll(kvo::Set<ElementId>* ids);
    void findNear(const Outline& place, kvo::Set<ElementId>* ids);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override {
        m_changed.add(id);
        m_toJoin.add(id);
    }

private:
    static constexpr int kInfoType = 1002;

    friend class AppInfo;
    DocumentJoinHandler() = default;
    explicit DocumentJoinHandler(ADocument* doc);
    void update();
    void enter(ElementId id);
    void leave(ElementId id);

    bool m_isComplete = false;  // not when it was read from a file
    ChangedElements m_changed;
    ChangedElements m_toJoin;
    struct Entry {
        Outline place;
        ElementId typeId;
    };
    kvo::Map<ElementId, Entry> m_entries;
    std::unordered_map<int, std::unordered_set<int>> m_idsByType;
    PlanIndex<ElementId> m_index;
};
