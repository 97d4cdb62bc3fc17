// A planar face divided into tiles, each of which holds a panel. Tiles and nodes have their tags from their place in the
// grid, so that panels stay when the face grows. At the border tiles are cut off, and their curves belong to the surface.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class Face;
class Plane;
class TilePatternType;

struct BorderTileMode {
    enum Enum : int {
        Empty = 0,    // no panel where the face cuts a tile off
        Partial = 1,  // panels are fitted or cut
        Overhang = 2  // panels stand over the edge
    };
};

class DividedSurface : public Element {
    A_CLASS(DividedSurface)
public:
    ~DividedSurface() override;

    // Null unless the reference is a planar face and the size a length.
    static DividedSurface* create(ADocument* doc, const GeomRef& face, ElementId patternId, double tileSize);

    ElementId getHostId() const { return m_face.getElementId(); }
    const GeomRef& getFaceRef() const { return m_face; }
    const Face* getFace() const;  // in the model's coordinates; null when it is gone
    Err getPlaneForPoint(const XYZ& point, Plane* plane) const;

    ElementId getTilePatternId() const { return m_patternId; }
    const TilePatternType* getTilePattern() const;
    double getTileSize() const { return m_tileSize; }
    Err setTileSize(double size);
    BorderTileMode::Enum getBorderTileMode() const { return m_borderMode; }
    void setBorderTileMode(BorderTileMode::Enum mode);
    bool isFlipped(int direction) const { return m_flipped[direction]; }  // 0: the pattern is mirrored, 1: the panels are turned over
    void setFlipped(int direction, bool flipped);

    // The type of its panels; with -1 it has none.
    ElementId getPanelTypeId() const { return m_panelTypeId; }
    void setPanelTypeId(ElementId typeId);
    bool shouldDisplayComponents() const { return m_showComponents; }
    void setShouldDisplayComponents(bool show);

    // By tile; the panels know their tile themselves.
    void getPanels(kvo::Map<int, ElementId>* panels) const;

private:
    DividedSurface();
    explicit DividedSurface(ADocument* doc);

    GeomRef m_face;
    ElementId m_patternId;
    double m_tileSize = 1.0;
    BorderTileMode::Enum m_borderMode = BorderTileMode::Partial;
    bool m_flipped[2] = {false, false};
    ElementId m_panelTypeId;
    bool m_showComponents = true;
    mutable Owner<Face> m_oFace;
};

// Divides the face, and answers for the tiles.
class DividedSurfaceCellGStep : public GeomStep {
    A_CLASS(DividedSurfaceCellGStep)
public:
    explicit DividedSurfaceCellGStep(Element* surface) : GeomStep(surface) {}

    static const DividedSurfaceCellGStep* getCellGStep(const DividedSurface* surface, int* stepId);  // null before it ran

    Arr<int> getTileTags() const;
    // Whether the face cuts the tile off. The loops, which may be null, get the tags of the curves that bound what is left:
    // each runs as the nodes do, and begins at the first of them that is left.
    bool isPartialBorderTile(int tileTag, Arr<Arr<int>>* loops) const;
    double getTileArea(int tileTag) const;

    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

private:
    struct Tile {
        A_RECORD(Tile)
    public:
        bool isPartial = false;
        double area = 0.0;
        Arr<Arr<int>> loops;
        Arr<int> nodes;
    };
    friend struct DividedSurfaceCellUtils;
    DividedSurfaceCellGStep() = default;

    kvo::Map<int, Tile> m_tiles;  // by tag
};

struct DividedSurfaceCellUtils {
    // The nodes of a tile, in the order of its pattern, also those beyond the border. References to points.
    static Err getPointGeomRefsFromTile(const DividedSurface* surface, int tileTag, Arr<GeomRef>* refs);
};
