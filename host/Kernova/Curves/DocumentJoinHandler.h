// Keeps a spatial index of the driving curves and structural members of a document, so that joining only checks nearby
// elements. It is notified of every change and updates itself on the next query.
#pragma once

#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/AppInfo.h"

class DocumentJoinHandler : public AppInfo {
    A_CLASS(DocumentJoinHandler)
public:
    static DocumentJoinHandler* get(ADocument* doc);  // created on first request

    // Joins the given elements, or all that changed since the last call, with whatever they meet: first curves with
    // curves, then framing with nearby columns, beams and foundations. Finally, the structural solids are cleaned up.
    Err forceAutojoin(const Arr<ElementId>* elements = nullptr);

    // The box of the driving curve including its width. For columns (architectural ones, too) and foundations without a
    // curve, the box of the solid. Empty for other elements.
    static Outline getPlace(const Element& element);
    // The box of the element's solid, or its place if it has no solid yet.
    static Outline getBox(const Element& element);

    // Whether a join with the second element would not cause circular references.
    bool canFirstReferenceSecondAtJoin(ElementId, ElementId) const { return true; }

    void findAll(kvo::Set<ElementId>* ids);
    void findNear(const Outline& place, kvo::Set<ElementId>* ids);
    // For a vertical plane, such as that of a grid line. May also return elements that are only near it.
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
