// A vertical grid line of a project. Columns on it move with it. A copy gets the next letter or number.
#pragma once
#include "Kernova/Datums/DatumPlane.h"

class Grid : public DatumPlane {
    A_CLASS(Grid)
public:
    Grid() = default;
    Grid(ADocument* doc, const XYZ& from, const XYZ& to, const AString& name);

    // Grids drawn as one chain share an element that names it; -1 for a single grid.
    ElementId getGridChainId() const { return m_chainId; }
    void setGridChainId(ElementId chain);

    // Element
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;

private:
    ElementId m_chainId;
};
