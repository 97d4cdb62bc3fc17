// Draws the layers of hosts that a view cuts.
#include "Formex/FaceTools.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Geometry.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Wallix/CutLayers.h"
#include "Wallix/GeomJoinData.h"
#include "Wallix/HostDivision.h"
#include "Wallix/HostInView.h"
#include "Wallix/PairBaseGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>

// Without a compound structure both outputs stay as they were, so callers must initialise them, as
// Hatching does with an invalid id and 0.
void findPatternOfCut(const HostObj& host, const DBView& view, ElementId* pattern, int* color) {
    const ADocument* doc = host.getDocument();
    const CompoundStructure* structure = host.getCompoundStructure_();
    if (!structure)
        return;
    // If the coarse pattern id doesn't lead to a FillPatternElement, the search goes on with the
    // core layers, even where layers aren't shown.
    if (!host.shouldShowCompoundHostStructure_(&view) &&
        doc->getElementAs<FillPatternElement>(structure->getCoarseScaleFillPatternId_())) {
        *pattern = structure->getCoarseScaleFillPatternId_();
        *color = structure->getCoarseScaleFillColor_();
        return;
    }
    // The order of the layers decides: the first core layer for which getCutPatternIdAndColor
    // succeeds wins, and layers outside the core are passed over.
    for (const CompoundLayer& layer : structure->getLayers())
        if (layer.m_isCore && getCutPatternIdAndColor(doc, layer.m_materialId, pattern, color))
            return;
}

namespace {

// Gathered before anything is copied, so that showHost can return the shared graphics if there is
// nothing to add.
struct Hatching {
    ElementId pattern;
    int color = 0;
    bool hasLayers = false;  // coarse views don't show layers separately

    Hatching(const HostObj& host, const DBView& view) {
        findPatternOfCut(host, view, &pattern, &color);
        const CompoundStructure* structure = host.getCompoundStructure_();
        hasLayers = structure && structure->getLayers().size() > 1 && host.shouldShowCompoundHostStructure_(&view);
    }
    bool isAny() const { return pattern.isValid() || hasLayers; }
};

void hatchCuts(const HostObj& host, const Hatching& hatching, Geometry* solid) {
    const ADocument* doc = host.getDocument();
    const Owner<FillPatternPlacerBase> placer = host.createCutPatternPlacer_();
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        Face* face = solid->getFace(i);
        if (!CutFaceTags::contains(face->getTag()))
            continue;
        // The pattern id may be invalid here, namely if only layers or a HostDivision made
        // showHost copy the graphics.
        applyFillPattern(face, doc, hatching.pattern, hatching.color, OST_WallsCutPattern, placer.get());
        if (!hatching.hasLayers)
            continue;
        // A new collection for each cut face keeps releaseFaces from merging parts of different
        // faces.
        GeomJoinData layers(doc, true);
        layers.setCompoundStructure(*host.getCompoundStructure_());
        OwnerArr<Face> parts = divideIntoLayers(host, *face);
        // The position in `parts` is used as the layer's index, so divideIntoLayers must keep the
        // order of the type's layers. insertFace refuses a null entry, which leaves that layer out
        // without stopping the others.
        for (int layer = 0; layer < parts.size(); ++layer)
            layers.insertFace(parts.release(layer), layer, placer.get());
        OwnerArr<Face> shown = layers.releaseFaces();
        for (int part = 0; part < shown.size(); ++part)
            face->acquireOneFaceRegion(shown.release(part));
    }
}

// The visible part of the host in the view. Graphics are shared and only copied if something is added.
SharedConst<GRep> showHost(const Element& element, const DBView& view) {
    // The cast relies on kHosts, which registers this function for the class HostObj.
    const auto& host = static_cast<const HostObj&>(element);
    // `shown` may refer to the object that `inView` owns, so `inView` has to outlive its uses
    // below.
    const Owner<Element> inView = makeHostInView(host, view);
    const Element& shown = inView ? *inView : element;
    bool isVisible = true;
    const SharedConst<GRep> cut = getGraphicsCutByView(&shown, &view, &isVisible);
    // Without cut graphics, a visible host keeps its ordinary shared graphics, while an invisible
    // one returns the null pointer.
    if (!cut)
        return isVisible ? shown.getSharedGRep() : cut;
    const Hatching hatching(host, view);
    if (!cut->getGeometry() || !(hatching.isAny() || HostDivision::isAny(host)))
        return cut;
    Owner<GRep> finished = copyGraphics(cut);
    // Divisions come first because hatchCuts then works on the faces that they leave.
    HostDivision::apply(host, finished->getGeometry());
    hatchCuts(host, hatching, finished->getGeometry());
    return SharedConst<GRep>(finished.release());
}
const ElementDrawer kHosts(HostObj::s_GetARunTimeClass(), showHost);

}  // namespace

Owner<FillPatternPlacerBase> HostObj::createCutPatternPlacer_() const { return nullptr; }

bool HostObj::shouldShowCompoundHostStructure_(const DBView* view) const {
    return view && getCompoundStructure_() && view->getViewDetailLevel(getCategoryId()) != ViewDetailLevel::Coarse;
}

// ---- Patterns ------------------------------------------------------------------------------------------------------

namespace {

// Patterns run along the wall from its start. In cross-sections, they run upwards.
class WallPatternPlacer : public FillPatternPlacerBase {
public:
    WallPatternPlacer(const XYZ& start, const XYZ& along) : m_start(start), m_along(along) {}

    // Directions are mapped as vectors, so that a translation doesn't affect them, and are brought
    // back to unit length in case the transformation scales.
    void transform(const Trf& trf) override {
        m_start = trf.mapPoint(m_start);
        m_along = trf.mapVector(m_along).unit();
        m_up = trf.mapVector(m_up).unit();
    }
    // The wall's start, projected onto the face, becomes the origin of the hatching. If the face
    // isn't a Face or the projection fails, the filling stays as it was.
    Err placePattern(const GFace& face, GFilling* filling) const override {
        const auto* cut = asKindOf<Face>(&face);
        XYZ origin, direction;
        if (!cut || cut->projectPntToSurf(m_start, nullptr, nullptr, &origin))
            return Err_Failure;
        const XYZ normal = cut->getNormal(m_start);
        // The first direction not parallel to the normal wins, less its part along the normal. For
        // a wall along (1, 0, 0), a horizontal cut with the normal (0, 0, 1) gives (1, 0, 0). A
        // cross-section with the normal (1, 0, 0) skips that direction and takes m_up, (0, 0, 1).
        for (const XYZ& along : {m_along, m_up})
            if (vecIsNull(direction) && !vecsAreParallel(along, normal))
                direction = (along - vecDot(along, normal) * normal).unit();
        filling->placeFaceHatching(&origin, &direction, filling->getScale(), false, nullptr, filling->getPatternId(),
                                   filling->getColor(), true);
        return Err_Success;
    }

private:
    XYZ m_start, m_along, m_up{0, 0, 1};
};

}  // namespace

// Only a straight wall has one direction for its whole length; for other curves the result is
// null, as in the base class.
Owner<FillPatternPlacerBase> VWall::createCutPatternPlacer_() const {
    const auto* line = asKindOf<GLine>(getCurve());
    return Owner<FillPatternPlacerBase>(line ? new WallPatternPlacer(line->getEnd(0), line->getDirection()) : nullptr);
}

// ---- Layers --------------------------------------------------------------------------------------------------------

Err GeomJoinData::insertFace(Owner<Face> face, int layer, const FillPatternPlacerBase* placer) {
    // The face is owned here, so an early return destroys it; it joins m_faces only after its
    // pattern has been applied.
    if (!face || layer < 0 || layer >= m_layers.getLayers().size())
        return Err_InvalidInput;
    const CompoundLayer& into = m_layers.getLayers()[layer];
    face->setTag(CompoundStructure::getCutFaceTag(into));
    // Without a material, the face keeps the render style it came with, and the pattern below is
    // looked up by that style.
    if (into.m_materialId.isValid())
        face->setRenderStyleId(into.m_materialId);
    ElementId pattern;
    int color = 0;
    if (m_hasPatterns)
        getCutPatternIdAndColor(m_doc, face->getRenderStyleId(), &pattern, &color);
    if (const Err err = applyFillPattern(face.get(), m_doc, pattern, color, OST_WallsCutPattern, placer))
        return err;
    m_faces.append(std::move(face));
    return Err_Success;
}

// Layers of different walls may have the same tag.
OwnerArr<Face> GeomJoinData::releaseFaces() {
    // Faces with the same tag and render style become one. Of (tag 5, style 7), (5, 8) and (5, 7),
    // the third is merged into the first and two remain. If merging fails, the face stays
    // separate.
    kvo::Map<std::pair<int, ElementId>, Face*> first;
    for (int i = 0; i < m_faces.size(); ++i) {
        Face* face = m_faces[i];
        const auto [known, isNew] = first.insert({{face->getTag(), face->getRenderStyleId()}, face});
        if (!isNew && mergeFaces(known->second, *face) == Err_Success)
            m_faces.release(i);
    }
    // Released slots stay in the array as nulls until here, so that the indices hold during the
    // loop.
    m_faces.removeNulls();
    return std::move(m_faces);
}

// Edges on the outline of the cut get the cut style, and those between layers, inside the cut
// face, the projection style.
void setLayerEdgeGStylesByFunction(const OwnerArr<Face>& layerFaces, const Face& cutFace, const Element& wall) {
    const CategoryTableInterface& styles = *wall.getDocument()->getStyleSettings()->getCategoryTable();
    const ElementId ofCut = styles.getGStyleId(wall.getCategoryId(), GStyleType::Cut),
                    ofView = styles.getGStyleId(wall.getCategoryId(), GStyleType::Projection);
    for (const Face* face : layerFaces) {
        Arr<Edge*> edges;
        face->getEdges(&edges);
        for (Edge* edge : edges) {
            XYZ middle;
            int state = 0;
            // The middle decides, as the ends of an edge between two layers can lie on the outline
            // too.
            edge->evalxyz(0.5, &middle);
            cutFace.pntxyzWithinFace(middle, TessEpsCntrl(), &state);
            edge->setGStyleId(state == PointInFace::OnBoundary ? ofCut : ofView);
        }
    }
}

// Goes from the face's tag to the step that made it. Only a PairBaseGStep is asked for the other
// element; for other steps the id is invalid.
ElementId faceCutByWhichElem(const Element* element, int faceTag) {
    const GeomStep* step = element->getGeomSteps().findGStep(element->getGeomGeneratorIdFromId(faceTag));
    const auto* pair = asKindOf<PairBaseGStep>(step);
    return pair ? pair->getWithId() : ElementId();
}
