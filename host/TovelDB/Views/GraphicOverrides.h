// What a view draws differently from the document's styles: which categories it leaves without their fill.
#pragma once

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class GraphicOverrides {
    A_RECORD(GraphicOverrides)
public:
    // styleType: a GStyleType.
    bool isFillHidden(ElementId categoryId, int styleType) const;
    void setFillHidden(ElementId categoryId, int styleType, bool hidden);

private:
    kvo::Map<ElementId, int> m_hiddenFills;  // a bit for each style type
};
