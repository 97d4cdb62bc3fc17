// Families of panels for the tiles of a pattern. Their points are on the nodes of a grid and connected by lines.
#pragma once

#include "Kernova/Datums/PointElement.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/TilePatternType.h"

class ControlledConstDocAccess;
class FamilyBase;

// A grid of rectangular cells in the XY plane. Its nodes carry points.
class TilePatternGrid : public Element {
    A_CLASS(TilePatternGrid)
public:
    // Null if a cell size isn't positive.
    static TilePatternGrid* addToFamilyDocument(ADocument* doc, double cellWidth, double cellHeight, int numU,
                                                int numV);
    // The nodes of the pattern's tile, in order; empty if there is no such pattern.
    static Arr<TilePatternType::Node> getGridPositionsFromTilePatternId(const ControlledConstDocAccess& doc,
                                                                        ElementId patternId);

    void setNumDivisions(int numU, int numV);
    XYZ getNode(int u, int v) const { return {u * m_cellWidth, v * m_cellHeight, 0.0}; }

    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;

private:
    TilePatternGrid() = default;
    explicit TilePatternGrid(ADocument* doc) : Element(doc) {}

    double m_cellWidth = 1.0;
    double m_cellHeight = 1.0;
    int m_numU = 1;
    int m_numV = 1;
};

// Points can't be moved away from their node.
class PointOnTilePatternGrid : public PointElementReference {
    A_CLASS(PointOnTilePatternGrid)
public:
    PointOnTilePatternGrid(ElementId gridId, int u, int v) : m_gridId(gridId), m_u(u), m_v(v) {}

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override { refs->push_back(GeomRef(m_gridId)); }

private:
    PointOnTilePatternGrid() = default;

    ElementId m_gridId;
    int m_u = 0;
    int m_v = 0;
};

// Marks a line between two points of a tile pattern family.
class SkeletonCurveData : public UserElemCurveData {
    A_CLASS(SkeletonCurveData)
public:
    SkeletonCurveData() = default;
};

// A cell of the document's owner family. The points are listed in its adaptive cell.
class TilePatternOwnerFamCell : public Cell {
    A_CLASS(TilePatternOwnerFamCell)
public:
    ElementId getTilePatternId() const { return m_patternId; }
    void setTilePatternId(ElementId id) { m_patternId = id; }
    ElementId getGridId() const { return m_gridId; }
    void setGridId(ElementId id) { m_gridId = id; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    friend TilePatternOwnerFamCell* createTilePatternOwnerFamCell(FamilyBase*, const Arr<ElementId>&, ElementId);
    TilePatternOwnerFamCell() = default;

    ElementId m_patternId;
    ElementId m_gridId;
};

// A cell of a loaded family. Stores the type of its pattern in the project.
class TilePatternLoadedFamCell : public Cell {
    A_CLASS(TilePatternLoadedFamCell)
public:
    explicit TilePatternLoadedFamCell(ElementId patternId) : m_patternId(patternId) {}
    ElementId getTilePatternId() const { return m_patternId; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    TilePatternLoadedFamCell() = default;

    ElementId m_patternId;
};

// Also makes the points adaptive, in the given order.
TilePatternOwnerFamCell* createTilePatternOwnerFamCell(FamilyBase* family, const Arr<ElementId>& pointIds,
                                                       ElementId patternId);
const TilePatternOwnerFamCell* getTilePatternOwnerFamCell(const FamilyBase* family);  // null for other families
TilePatternOwnerFamCell* getTilePatternOwnerFamCellFW(FamilyBase* family);
inline bool hasTilePatternOwnerFamCell(const FamilyBase* family) { return getTilePatternOwnerFamCell(family); }
const TilePatternLoadedFamCell* getTilePatternLoadedFamCell(const FamilyBase* family);
inline bool hasTilePatternLoadedFamCell(const FamilyBase* family) { return getTilePatternLoadedFamCell(family); }
