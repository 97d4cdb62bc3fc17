// Anything that keeps its distance from nearby elements: instances and drawn curves.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class CurveElem;
class Element;
class FamilyInstance;

class FamilyInstanceCurveElemOffsetHelper {
public:
    explicit FamilyInstanceCurveElemOffsetHelper(Element* element);
    Element* ptr() const;  // null for other elements
    bool isSlantedColumn() const;
    bool getUseOffsetPos() const;
    void setUseOffsetPos(bool use);
    void clearOffsetPos();
    void updateOffsetPos(ADocument* doc);
    bool getMoveWithGrids(bool top) const;  // for one end of a leaning column
    void setMoveWithGrids(bool top, bool moves);

    // Updates the nearby elements, and the distances to them.
    static void updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids);

private:
    FamilyInstance* m_instance;
    CurveElem* m_curve;
};
