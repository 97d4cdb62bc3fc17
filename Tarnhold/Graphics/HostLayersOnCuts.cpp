// Along each side that coincides with a wall face, the cut shows a band for each shell layer, with the thickness of
// that layer. The area between the bands is the core of the wall.
#define A_SOURCE "Elem\\FamInstCut"
#include "Graphics/HostLayersOnCuts.h"

#include "Formex/FaceTools.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FillPatterns.h"
#include "Wallix/GeomJoinData.h"
#include "Wallix/ShellInfo.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <vector>

// An element that isn't an instance, or an instance with its own geometry, gets the identity, as
// its faces are already in model coordinates.
Trf getTrfOfCutFaces(const Element& element) {
    const auto* instance = asKindOf<Instance>(&element);
    return instance && !instanceHasOwnGeometry(instance) ? instance->getTrf() : Trf();
}

Owner<FillPatternPlacerBase> createCutPatternPlacer(const HostObj& host, const Element& element) {
    Owner<FillPatternPlacerBase> placer = host.createCutPatternPlacer_();
    // The host's placer works in model coordinates, while the cut faces may be in type
    // coordinates, so the inverse brings the pattern to the faces.
    if (placer)
        placer->transform(getTrfOfCutFaces(element).invert());
    return placer;
}

namespace {

DebugModes::DebugMode s_layersOfInPlaceWalls(
    "InPlaceWallCompoundStructure", DebugModeCategory::Behavior,
    "Show the layers of walls drawn in place in cuts, once their types have any.");

// Stands for one edge of the cut that lies against a wall, so a side face that meets the cut along
// two edges is listed twice. isWith ignores the face itself: entries with the same wall and side
// form a group whose bands are offset together.
struct LayeredSideFace {
    const Face* sideFace;  // adjacent to an edge of the cut
    const VWall* wall;
    ShellLayerType::Enum side;

    bool isWith(const LayeredSideFace& other) const { return wall == other.wall && side == other.side; }
};

// Gathers the layer faces of all contours in one join. Within a contour, the bands of each wall
// side are split off first and the core gets what remains. The join's compound structure has to be
// set before a face is inserted, because the layer is passed as an index into it.
class CutInLayers {
public:
    CutInLayers(const Element& column, const DBView* view, const Face& face, ElementId material)
        : m_column(column),
          m_view(view),
          m_face(face),
          m_material(material),
          m_join(column.getDocument(), !view->getGraphicOverrides().isFillHidden(OST_Walls, GStyleType::Cut)) {
        getShellInfo(&column, &m_shells);
        // Without its shell entry a side face counts as an ordinary one, so walls that are hidden
        // in the view leave no bands.
        std::erase_if(m_shells, [&](const auto& shell) {
            return !view->isElementVisible(column.getDocument()->getElement(shell.second.m_hostId));
        });
    }

    Err collectLayeredSideFaces(const Face& face, std::vector<LayeredSideFace>* sides) const;
    // Fills a single contour of the face.
    Err fill(const Face& contour);
    OwnerArr<Face> releaseFaces() { return m_join.releaseFaces(); }
    bool isCore(const Face& layer) const { return layer.getTag() == m_coreTag; }

private:
    Err getLayers(const VWall& wall, CompoundStructure* layers) const;
    Err addBands(const std::vector<LayeredSideFace>& group, OffsetBoundaryBySideFaceHelper* offsetter,
                 Owner<Face>* rest);
    Err addCore(const LayeredSideFace& side, Owner<Face> rest);
    Err insert(Owner<Face> face, int layer, const VWall& wall);

    const Element& m_column;
    const DBView* m_view;
    const Face& m_face;
    const ElementId m_material;  // for layers without a material
    kvo::Map<int, ShellInfo> m_shells;
    GeomJoinData m_join;
    int m_coreTag = -1;
};

Err CutInLayers::collectLayeredSideFaces(const Face& face, std::vector<LayeredSideFace>* sides) const {
    Arr<Edge*> edges;
    face.getEdges(&edges);
    for (const Edge* edge : edges) {
        const Face* beyond = edge->getOtherFace(&face);
        const ShellInfo* shell = beyond ? kvo::find(m_shells, beyond->getTag()) : nullptr;
        // Side faces that come from a cut by another element get no layers, even if their tag has
        // a shell entry.
        if (!shell || faceCutByWhichElem(&m_column, beyond->getTag()).isValid())
            continue;
        const auto* wall = m_column.getDocument()->getElementAs<VWall>(shell->m_hostId);
        if (!wall)
            return Err_Failure;
        if (!wall->getCompoundStructure_())
            return Err_Success;
        // The test for horizontal faces and the search for the wall side both need model
        // coordinates, but the edge may be in type coordinates.
        const Trf toModel = getTrfOfCutFaces(m_column);
        XYZ middle;
        edge->evalxyz(0.5, &middle);
        if (vecsAreParallel(toModel.mapVector(beyond->getNormal(middle)), {0, 0, 1}))
            continue;  // layers don't continue over the top
        const int side = getShellSideAt(*shell, *wall, toModel.mapPoint(middle));
        // Flipping swaps the sides: side 0 is the exterior of a wall that isn't flipped, but the
        // interior of a flipped one, whose other side is then the exterior.
        const bool isExterior = (side == 0) != wall->isFlipped_();
        sides->push_back({beyond, wall, isExterior ? ShellLayerType::Exterior : ShellLayerType::Interior});
    }
    return Err_Success;
}

// Plans show the layers at the cut height, other views those at the bottom.
Err CutInLayers::getLayers(const VWall& wall, CompoundStructure* layers) const {
    const int viewType = m_view->getViewType();
    Err err = Err_Success;
    if (viewType == ViewType::FloorPlan || viewType == ViewType::CeilingPlan) {
        // The height is taken at the centre of the whole cut face, not of the current contour, so
        // all contours see a wall's layers at the same height.
        XYZ point;
        m_face.evaluateAtCenterOfEnvelope(&point);
        err = wall.getSimpleCompoundStructure_(getTrfOfCutFaces(m_column).mapPoint(point).z, layers);
    } else {
        err = wall.getSimpleCompoundStructureAtWallBottom_(layers);
    }
    if (err)
        A_WARN("Column failed to extract simple compound structure from wall");
    return err;
}

Err CutInLayers::fill(const Face& contour) {
    std::vector<LayeredSideFace> sides;
    if (const Err err = collectLayeredSideFaces(contour, &sides))
        return err;
    if (sides.empty())
        return Err_Success;
    // Copied because the loop empties the list, while the core still needs a wall and a side
    // afterwards.
    const LayeredSideFace first = sides.front();
    OffsetBoundaryBySideFaceHelper offsetter(contour);
    Owner<Face> rest = contour.standAloneCopy();
    // Each pass handles the wall side at the front and erases its entries, so the loop ends. With
    // the sides A, B, A the partition gives A, A, B: the bands of A are cut first, and those of B
    // from what A left. The lambda holds a copy of the front entry, since the partition moves the
    // elements.
    while (!sides.empty() && rest) {
        const auto others =
            std::stable_partition(sides.begin(), sides.end(),
                                  [next = sides.front()](const LayeredSideFace& side) { return side.isWith(next); });
        if (const Err err = addBands({sides.begin(), others}, &offsetter, &rest))
            return err;
        sides.erase(sides.begin(), others);
    }
    return rest ? addCore(first, std::move(rest)) : Err_Success;
}

// If there isn't enough room, the current layer fills the remaining area.
Err CutInLayers::addBands(const std::vector<LayeredSideFace>& group, OffsetBoundaryBySideFaceHelper* offsetter,
                          Owner<Face>* rest) {
    const VWall& wall = *group.front().wall;
    CompoundStructure layers;
    if (const Err err = getLayers(wall, &layers))
        return err;
    layers.initByShellLayers(layers, group.front().side);
    m_join.setCompoundStructure(layers);
    // Offsets are measured from the side face, so the widths add up. Layers of 0.04, 0 and 0.1
    // give offsets of 0.04 and 0.14; the empty layer is skipped but keeps its index, so the last
    // one is still inserted as layer 2.
    double width = 0.0;
    for (int i = 0; i < layers.getLayers().size() && *rest; ++i) {
        if (layers.getLayers()[i].m_width <= 0.0)
            continue;
        width += layers.getLayers()[i].m_width;
        for (const LayeredSideFace& side : group)
            if (const Err err = offsetter->setFaceOffset(side.sideFace, width))
                return err;
        Owner<Face> band;
        // A failed split hands over the whole rest. That leaves it empty, which ends this loop and
        // the one in fill, and no core is added.
        if (splitFaceByOffsettingSideFaces(rest, *offsetter, &band) != Err_Success)
            band = std::move(*rest);
        if (const Err err = insert(std::move(band), i, wall))
            return err;
    }
    return Err_Success;
}

Err CutInLayers::addCore(const LayeredSideFace& side, Owner<Face> rest) {
    CompoundStructure layers;
    if (const Err err = getLayers(*side.wall, &layers))
        return err;
    layers.initByFirstBulkLayer(layers, side.side);
    m_join.setCompoundStructure(layers);
    if (layers.getLayers().empty())
        return Err_Success;
    // Remembered so that the core can be told from the bands when the faces are handed over.
    m_coreTag = CompoundStructure::getCutFaceTag(layers.getLayers()[0]);
    return insert(std::move(rest), 0, *side.wall);
}

Err CutInLayers::insert(Owner<Face> face, int layer, const VWall& wall) {
    if (!face->getRenderStyleId().isValid())
        face->setRenderStyleId(m_material);
    // The placer is a temporary that is destroyed at the end of this statement. It may be null if
    // the wall has no pattern.
    const Err err = m_join.insertFace(std::move(face), layer, createCutPatternPlacer(wall, m_column).get());
    if (err)
        A_WARN("Cannot append face to comp structure");
    return err;
}

}  // namespace

Err finishCutFaceWithHostLayers(const Element* element, const DBView* view, Face* face, ElementId layerMaterial) {
    if (element->getCategoryId() != OST_Columns)
        return Err_NotApplicable;
    CutInLayers cut(*element, view, *face, layerMaterial);
    // This list only shows whether there is anything to do and supplies the wall for the edge
    // styles. fill collects the sides again for its own contour.
    std::vector<LayeredSideFace> sides;
    if (const Err err = cut.collectLayeredSideFaces(*face, &sides))
        return err;
    if (sides.empty())
        return Err_NotApplicable;
    bool wasSplit = false;
    OwnerArr<Face> contours;
    if (const Err err = splitDisjointContoursIntoSeparateFaces(*face, nullptr, &wasSplit, &contours))
        return err;
    if (!wasSplit)
        if (const Err err = cut.fill(*face))
            return err;
    for (const Face* contour : contours)
        if (const Err err = cut.fill(*contour))
            return err;
    // The regions are attached only after every contour has succeeded, so an error in fill doesn't
    // leave the face with half of its layers.
    OwnerArr<Face> layerFaces = cut.releaseFaces();
    setLayerEdgeGStylesByFunction(layerFaces, *face, *sides.front().wall);
    // Releasing a face leaves an empty slot, so the indexes stay valid and the second pass skips
    // what the first one has handed over.
    for (const bool isCore : {false, true})  // the core comes last
        for (int i = 0; i < layerFaces.size(); ++i)
            if (layerFaces[i] && cut.isCore(*layerFaces[i]) == isCore)
                face->acquireOneFaceRegion(layerFaces.release(i));
    return Err_Success;
}
