// A planar face divided into tiles, each with a panel. The tags of tiles and nodes depend on their place in the grid,
// so panels are kept when the face grows. Tiles are clipped at the border, with curves that belong to the surface.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class Face;
class FaceDivider;
class GNode;
class Plane;
class TilePatternType;
struct DividedTile;

struct BorderTileMode {
    enum Enum : int {
        Empty = 0,    // no panels on clipped tiles
        Partial = 1,  // panels are fitted or trimmed
        Overhang = 2  // panels extend beyond the edge
    };
};

class DividedSurface : public Element {
    A_CLASS(DividedSurface)
public:
    ~DividedSurface() override;

    // Null unless the reference is to a planar face and the size is valid.
    static DividedSurface* create(ADocument* doc, const GeomRef& face, ElementId patternId, double tileSize);

    ElementId getHostId() const { return m_face.getElementId(); }
    const Face* getFace() const;  // in model coordinates; null if it no longer exists
    Err getPlaneForPoint(const XYZ& point, Plane* plane) const;

    ElementId getTilePatternId() const { return m_patternId; }
    const TilePatternType* getTilePattern() const;
    // Err_InvalidInput, without changes, if it isn't a pattern. Panels that don't fit the new tiles are deleted.
    Err setTilePatternId(ElementId patternId);
    Err setTileSize(double size);
    BorderTileMode::Enum getBorderTileMode() const { return m_borderMode; }
    void setBorderTileMode(BorderTileMode::Enum mode);
    // 0: the pattern is mirrored, 1: the panels are flipped.
    bool isFlipped(int direction) const { return direction ? m_isTurnedOver : m_isMirrored; }
    void setFlipped(int direction, bool flipped);

    // The type of the panels; -1 for no panels.
    ElementId getPanelTypeId() const { return m_panelTypeId; }
    // Err_InvalidInput, without changes, unless it has as many points as a tile has nodes.
    Err setPanelTypeId(ElementId typeId);
    bool shouldDisplayComponents() const { return m_showComponents; }
    void setShouldDisplayComponents(bool show);

    // By tile. After each regeneration, missing panels are created, and those of missing tiles are deleted.
    const kvo::Map<int, ElementId>& getPanels() const { return m_panelIds; }
    void setPanel(int tileTag, ElementId panelId);
    bool needsPanels() const;
    Err fillWithPanels();

    // Element
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;  // it stays on its face
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;  // at a node
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;

protected:
    // The type of the element is that of its panels, so that a family parameter can control it.
    ElementId getTypeId_() const override { return m_panelTypeId; }
    Err changeTypeIdImpl(ElementId newTypeId, ElementId*, bool) override { return setPanelTypeId(newTypeId); }
    bool isValidTypeImpl(const ElemRecAccess& candidate) const override;

private:
    friend class DividedSurfaceCellGStep;
    DividedSurface();
    explicit DividedSurface(ADocument* doc);
    template <class T>
    void store(T* field, const T& value);  // also divides the face again
    bool isSizeFit(double size) const;
    ElementId getFamilyOfType(ElementId typeId) const;
    bool fitsTiles(ElementId typeId) const;
    Arr<int> getTilesToFill() const;
    Element* findMisfit() const;
    Trf getFrame(const XYZ& point) const;        // along the cells
    void layGrid(const Face& face, bool isNew);  // the grid follows a face that was moved or mirrored

    GeomRef m_face;
    ElementId m_patternId;
    double m_tileSize = 1.0;
    BorderTileMode::Enum m_borderMode = BorderTileMode::Partial;
    bool m_isMirrored = false;
    bool m_isTurnedOver = false;
    ElementId m_panelTypeId;
    bool m_showComponents = true;
    kvo::Map<int, ElementId> m_panelIds;
    Trf m_grid;        // X and Y along the cells, Z out of the face; left-handed if the face was mirrored
    Arr<XYZ> m_sides;  // midpoints of the face's sides when the grid was created
    Arr<Trf> m_place;  // position of the face as given by its host; empty if the host doesn't support this
    mutable Owner<Face> m_oFace;
};

class DividedSurfaceTile {
    A_RECORD(DividedSurfaceTile)
private:
    friend class DividedSurfaceCellGStep;
    friend struct DividedSurfaceCellUtils;
    bool m_isPartial = false;
    double m_area = 0.0;
    Arr<Arr<int>> m_loops;
    Arr<int> m_nodes;
};

// Divides the face, and contains the resulting tiles.
class DividedSurfaceCellGStep : public GeomStep {
    A_CLASS(DividedSurfaceCellGStep)
public:
    explicit DividedSurfaceCellGStep(Element* surface) : GeomStep(surface) {}

    static const DividedSurfaceCellGStep* getCellGStep(const DividedSurface* surface,
                                                       int* stepId);  // null before the first run

    Arr<int> getTileTags() const;
    // Whether the tile is clipped by the face. `loops`, which may be null, receives the tags of the curves round the
    // remaining area. They have the order of the nodes, and start at the first remaining one.
    bool isPartialBorderTile(int tileTag, Arr<Arr<int>>* loops) const;
    double getTileArea(int tileTag) const;

    bool getNodePlace(int nodeTag, Trf* place) const;

    int getGStepType() const override { return GStepType::NonSolid; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

private:
    friend struct DividedSurfaceCellUtils;
    DividedSurfaceCellGStep() = default;
    Owner<GNode> addTile(const FaceDivider& divider, const DividedTile& tile);

    kvo::Map<int, DividedSurfaceTile> m_tiles;  // by tag
    Arr<double> m_shape;                        // input data, for detecting changes
};

struct DividedSurfaceCellUtils {
    // References to the nodes of a tile, in the order of its pattern, including those beyond the border.
    static Err getPointGeomRefsFromTile(const DividedSurface* surface, int tileTag, Arr<GeomRef>* refs);
};
