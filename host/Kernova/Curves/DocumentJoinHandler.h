// Knows where the driven curves and the structural members of a document lie, so that joining asks only what is near.
// It is notified of every element that changes, and looks at those when somebody asks.
#pragma once

#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/AppInfo.h"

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
    // An upright plane, such as that of a grid line. Some of them only stand near it.
    void findAcross(const Plane& plane, kvo::Set<ElementId>* ids);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override {
        m_places.onElementChanged(id);
        m_toJoin.add(id);
    }

private:
    static constexpr int kInfoType = 1002;

    friend class AppInfo;
    DocumentJoinHandler() = default;
    explicit DocumentJoinHandler(ADocument* doc);

    ElementPlaces m_places{getPlace};
    ChangedElements m_toJoin;
};
