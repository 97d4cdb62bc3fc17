/*
 * Turns solids, curves and texts of elements into flat shapes on the projection plane of a view,
 * in the order of painting. `begin` must come first for an element, as it sets the pens, layer and
 * surface that the paint methods use. These build one shape at a time in `m_shape` and `m_place`.
 * The model is filed in `m_shapes`, `m_places` and `m_looksOfCuts`, which share an index, details
 * and annotations in `m_inFront`. `takeShapes` comes last and moves everything out: uncut shapes,
 * cuts, what hangs above the cut plane, details, annotations.
 */
#include "Inkwell/Painter.h"

#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/Geometry.h"
#include "Inkwell/CommonEdges.h"
#include "Inkwell/SeenSide.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GText.h"
#include "Selvo/CutFaceTags.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <utility>

namespace {

// Puts lines slightly in front of the faces that contain them.
constexpr double kLineLead = 1e-3;
// An error of about 1 mm for a wall with a radius of 3 m.
constexpr double kChordAngle = std::numbers::pi / 60;

bool isOfPlan(const DBView& view) { return asKindOf<DBViewPlan>(&view); }

// Furniture and similar elements are never cut; the view has already selected those close enough. Elements beyond the
// cut plane are also shown whole, except below the cut of a ceiling plan, where they would hide the lamps.
bool isShownWhole(const DBView& view, const Element& element) {
    const auto* plan = asKindOf<DBViewPlan>(&view);
    const auto* type = plan ? element.getDocument()->getElementAs<ElementType>(element.getTypeId()) : nullptr;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family)
        return false;
    const int condition = plan->getViewCondition(&element);
    return plan->getViewType() == ViewType::CeilingPlan
               ? !family->isCuttable() && condition == PlanViewCondition::Cut
               : !family->isCuttable() || condition == PlanViewCondition::BelowOrAbove;
}

// Ceiling plans look up from the cut plane, so they don't show the swing of doors that end below it.
bool endsBelowCeilingPlan(const DBView& view, const Element& element) {
    Outline box;
    // The view type is tested first, because the cast needs a plan. An element without a box
    // doesn't count as below.
    return view.getViewType() == ViewType::CeilingPlan && !element.isElementViewSpecific() && element.getBBox(&box) &&
           box.getMax().z < static_cast<const DBViewPlan&>(view).getCutPlaneElev_() + kVecTolerance;
}

// In plans of services, ducts and lamps are drawn over everything that is cut. High windows stay in their walls.
bool isAboveCutPlane(const DBView& view, const Element& element) {
    const auto* plan = asKindOf<DBViewPlan>(&view);
    Outline box;
    return plan && plan->getViewType() == ViewType::FloorPlan && plan->isOfServices() &&
           !isOneOf(element.getCategoryId(), {OST_Windows, OST_Casework, OST_GenericModel}) && element.getBBox(&box) &&
           box.getMin().z > plan->getCutPlaneElev_();
}

// Components have their own edges, even where they are in the same plane as their host, such as a sill on masonry.
bool isComponent(const Element& element) {
    const auto* type = element.getDocument()->getElementAs<ElementType>(element.getTypeId());
    return type && type->getSymbolFamilyBase();
}

// Cylinders are left out because `setCylinder` has a formula for them; the rest go through
// `paintBent`.
bool isBent(const Face& face) { return !face.isPlanar() && !asKindOf<Cylinder>(face.getSurface()); }

// Tests the middle of the common edge, where both normals must agree so that the surface runs on
// smoothly. `face` itself must be bent, which the caller ensures.
bool continues(const Face& face, const Face& other, const Edge& edge) {
    XYZ middle;
    edge.evalxyz(0.5, &middle);
    return isBent(other) && face.getRenderStyleId() == other.getRenderStyleId() &&
           vecAlmostEqual(face.getNormal(middle), other.getNormal(middle), 1e-3);
}

// Levels appear as marks in sections.
bool isAnnotation(const CategoryInfo& category) {
    return category.m_type == CategoryType::Annotation || category.m_id == OST_Levels;
}

}  // namespace

Painter::Painter(const DBView& view) : m_view(view) {
    view.getProjectionPlane(&m_origin, &m_right, &m_up, &m_towardsEye);
    // In the same measure as the distances of shapes: from the projection plane along
    // `m_towardsEye`, so larger means closer. In other views, or without a cutter, `m_cut` keeps
    // its initial value.
    if (const Owner<GenericCutterBase> cutter = isOfPlan(view) ? view.getConstCutter() : nullptr)
        m_cut = vecDot(cutter->getPlanes()[0].getOrigin() - m_origin, m_towardsEye);
}

UV Painter::project(const XYZ& point) const {
    return UV(vecDot(point - m_origin, m_right), vecDot(point - m_origin, m_up));
}

// ---- Elements and styles -------------------------------------------------------------------------------------------

void Painter::begin(const Element& element) {
    const CategoryTableInterface& categories = *m_view.getDocument()->getStyleSettings()->getCategoryTable();
    const CategoryInfo* category = categories.getCategoryInfo(element.getCategoryId());
    m_element = &element;
    m_elementStyleId = categories.getGStyleId(element.getCategoryId(), GStyleType::Projection);
    m_isWhole = isShownWhole(m_view, element);
    m_isComponent = isComponent(element);
    if (isAboveCutPlane(m_view, element))
        m_hanging.insert(element.getId());
    const PatternHelper* patterns = element.getPatternHelper();
    const ElementId continued = patterns ? patterns->getContinuedElementId() : ElementId();
    // Faces with the same surface number can merge in `findPlane` and `findRound`, so an element
    // that continues the pattern of another one shares its number.
    m_surface = (continued.isValid() ? continued : element.getId()).getInt();
    m_hasLines = !m_isComponent || !endsBelowCeilingPlan(m_view, element);
    const bool isOfView = element.isElementViewSpecific();
    const bool isNote = category ? isAnnotation(*category) : isOfView;  // texts have no category
    // Shapes of the model can hide each other; those of the other two layers are drawn over it.
    m_layer = isNote ? Layer::Annotations : isOfView ? Layer::Details : Layer::Model;
    m_pens = &findPens(m_elementStyleId);
}

// An invalid style means that of the element. The pens change even if the result is false, which
// tells the caller that the category is hidden.
bool Painter::setStyle(ElementId styleId) {
    m_pens = &findPens(styleId.isValid() ? styleId : m_elementStyleId);
    return !m_pens->isHidden;
}

const Painter::Pens& Painter::findPens(ElementId styleId) {
    // `m_pens` and the keys of `m_looks` hold addresses of these entries, so the container must
    // not move them when it grows.
    const auto [known, isNew] = m_pensOfStyles.try_emplace(styleId);
    const ADocument* doc = m_view.getDocument();
    const auto* seen = isNew ? doc->getElementAs<GStyleElem>(styleId) : nullptr;
    // Also null for a style seen before. An id that is no style gets default pens, which are
    // remembered like the others.
    if (!seen)
        return known->second;
    const CategoryTableInterface& categories = *doc->getStyleSettings()->getCategoryTable();
    const ElementId categoryId = seen->getStyledCategoryId();
    const CategoryInfo* category = categories.getCategoryInfo(categoryId);
    const auto* cut = doc->getElementAs<GStyleElem>(categories.getGStyleId(categoryId, GStyleType::Cut));
    const auto getPen = [](const GStyleElem& style) {
        return ViewPicture::Pen{style.getLineWeight(), unsigned(style.getColor())};
    };
    Pens& pens = known->second;
    pens.seen = getPen(*seen);
    pens.cut = getPen(cut ? *cut : *seen);
    pens.isHidden = m_view.isCategoryHidden(categoryId);
    pens.isAnnotation = category && isAnnotation(*category);
    pens.categoryId = categoryId;
    for (const ElementId id : {categoryId, category ? category->m_parentId : ElementId()})
        pens.isFillHidden = pens.isFillHidden || m_view.getGraphicOverrides().isFillHidden(id, GStyleType::Cut);
    return pens;
}

// ---- Solids, curves and texts --------------------------------------------------------------------------------------

void Painter::paint(const Geometry& solid, const Trf& trf, bool isPiece) {
    // Passed on as `solid` of the faces below, since those of one solid don't pierce each other.
    ++m_numSolids;
    m_bent.clear();
    if (m_isComponent)
        m_surface = -m_numSolids;  // its parts have separate edges
    for (int i = 0; i < solid.getNumFaces(); ++i) {
        const Face* face = solid.getFace(i);
        const bool isCut = CutFaceTags::contains(face->getTag());
        // Cut faces are traced in any case. Flat ones are skipped if they face away, cylinders are
        // traced and then reduced to the side that is seen, and other round faces are traced only
        // if `paintBent` fails.
        if (!isCut && (face->isPlanar() ? facesAway(*face, trf) : isBent(*face) && paintBent(*face, trf, isPiece)))
            continue;
        start(isCut ? ViewPicture::Kind::Cut : ViewPicture::Kind::Face);
        trace(*face, trf);
        finish(*face, trf, isPiece);
    }
}

void Painter::finish(const Face& face, const Trf& trf, bool isPiece) {
    // Remembered before the kind changes: a face of a piece can become a cut below, but its
    // regions aren't painted as layers.
    const bool isCut = m_shape.kind == ViewPicture::Kind::Cut;
    // A face of a piece counts as cut if no point of it is below the cut plane.
    if (isPiece && m_farthest > m_cut - 1e-6)
        m_shape.kind = ViewPicture::Kind::Cut;
    // Drops what is entirely between the cut plane and the viewer, and faces seen from the side,
    // which have no area on paper.
    if ((!isPiece && !m_isWhole && m_farthest > m_cut + 1e-6) || getArea(m_shape.outlines) <= kVecTolerance)
        return;
    // Must come before the look, which depends on the pattern.
    fill(face, trf);
    m_look = m_shape.kind == ViewPicture::Kind::Cut  ? findLook(face)
             : face.isPlanar() && face.getNumLoops() ? findPlane(face, trf)
                                                     : findRound(face);
    if (isCut && face.getNumRegions())
        paintLayers(face, trf);
    end();
}

// Draws round faces that continue each other as one, such as both halves of a ball. False if the kernel can't divide
// the face into triangles.
bool Painter::paintBent(const Face& face, const Trf& trf, bool isPiece) {
    // Already drawn as the continuation of another face, so the caller has nothing left to do.
    if (!m_bent.insert(&face).second)
        return true;
    std::vector<Triangle> surface;
    std::vector<const Face*> faces{&face};
    // The list grows while it is walked, hence the index: it collects neighbours of neighbours
    // until no more of them continue the surface.
    for (size_t i = 0; i < faces.size(); ++i) {
        const std::vector<Triangle> triangles = getTriangles(*faces[i]);
        if (triangles.empty()) {
            // Removed again, so that `paint` can come to it on its own and trace its edges
            // instead.
            m_bent.erase(faces[i]);
            continue;
        }
        surface.insert(surface.end(), triangles.begin(), triangles.end());
        Arr<Edge*> edges;
        faces[i]->getEdges(&edges);
        for (const Edge* edge : edges)
            if (const Face* other = edge->getOtherFace(faces[i]);
                other && continues(*faces[i], *other, *edge) && m_bent.insert(other).second)
                faces.push_back(other);
    }
    for (SeenPart& part : getSeenParts(surface, trf.invert().mapVector(m_towardsEye))) {
        start(ViewPicture::Kind::Face);
        // Also takes the extremes of distance from the corners, since the middle of a ball is
        // closer than its outline.
        setBend(part.corners, trf);
        for (std::vector<XYZ>& outline : part.outlines) {
            m_points = std::move(outline);
            endOutline(trf);
        }
        finish(face, trf, isPiece);
    }
    return !surface.empty();
}

void Painter::trace(const Face& face, const Trf& trf) {
    if (face.isPlanar() && face.getNumLoops()) {
        const XYZ point = face.getLoop(0)->getUses()[0].start();
        setPlane(trf.mapPoint(point), trf.mapVector(face.getNormal(point)));
    }
    std::vector<std::vector<XYZ>> outlines;
    for (int loop = 0; loop < face.getNumLoops(); ++loop) {
        m_points.clear();
        for (const EdgeUse& use : face.getLoop(loop)->getUses())
            addCurve(*use.edge->convertToCrv(&face));
        outlines.push_back(std::move(m_points));
    }
    const auto* cylinder = asKindOf<Cylinder>(face.getSurface());
    // What is seen of a cylinder is bounded by its sides as well as its edges, so the outlines are
    // replaced.
    if (cylinder && !outlines.empty() && m_shape.kind != ViewPicture::Kind::Cut) {
        outlines = getSeenSide(face, *cylinder, outlines, trf.invert().mapVector(m_towardsEye));
        setCylinder(face, *cylinder, trf);
    }
    for (std::vector<XYZ>& outline : outlines) {
        m_points = std::move(outline);
        endOutline(trf);
    }
    // With neither a plane nor a bulge, the whole face gets one distance, halfway between its
    // extremes: 3 for points from 2 to 4.
    if (!m_place.isPlane && m_place.bulge == 0.0)
        m_place.at[0] = (m_nearest + m_farthest) / 2;  // the kernel couldn't divide the face
}

// Draws the layers with fine lines first, then the common outline.
void Painter::paintLayers(const Face& cut, const Trf& trf) {
    // `start` resets the shape, place and look for each layer, so those of the whole cut are set
    // aside. The pens are kept too, because layers without a category fall back on them rather
    // than on those of the layer before.
    Shape whole = std::move(m_shape);
    PaintedShape place = std::move(m_place);
    const int look = m_look;
    const Pens* const pens = m_pens;
    for (int i = 0; i < cut.getNumRegions(); ++i) {
        const auto* layer = asKindOf<Face>(cut.getRegion(i));
        if (!layer)
            continue;
        m_pens = &findPensOfLayer(*layer, *pens);
        start(ViewPicture::Kind::Cut);
        // Makes `end` choose the pen for seen edges and gives layers looks of their own in
        // `findLook`.
        m_shape.isLayer = true;
        trace(*layer, trf);
        fill(*layer, trf);
        m_look = findLook(*layer);
        end();
    }
    m_pens = pens;
    m_shape = std::move(whole);
    m_place = std::move(place);
    m_look = look;
    // Only the outline is left, as a fill would cover the layers.
    m_shape.fill = ViewPicture::Fill();
    m_shape.isSeeThrough = true;
}

// Columns show the layers of their wall. The style of a layer's lines identifies its category.
const Painter::Pens& Painter::findPensOfLayer(const Face& layer, const Pens& ofElement) {
    const CategoryTableInterface& categories = *m_view.getDocument()->getStyleSettings()->getCategoryTable();
    const EdgeLoop* loop = layer.getFirstLoop();
    const ElementId style = loop ? loop->getUses()[0].edge->getGStyleId() : ElementId();
    const ElementId category = style.isValid() ? categories.getCategoryOfGStyle(style) : ElementId();
    return category.isValid() ? findPens(categories.getGStyleId(category, GStyleType::Projection)) : ofElement;
}

// The normal at one corner is enough for a flat face. Faces seen exactly from the side count as
// facing away; those without loops don't, and go on to `trace`.
bool Painter::facesAway(const Face& face, const Trf& trf) const {  // only for flat faces
    return face.getNumLoops() &&
           vecDot(trf.mapVector(face.getNormal(face.getLoop(0)->getUses()[0].start())), m_towardsEye) < 1e-6;
}

void Painter::fill(const Face& face, const Trf& trf) {
    const bool isCut = m_shape.kind == ViewPicture::Kind::Cut;
    const PatternHelper* patterns = isCut ? nullptr : m_element->getPatternHelper();
    GFilling filling = face.getFilling() ? *face.getFilling() : GFilling();
    m_shape.isSeeThrough = isCut && face.hasFlag(kSeeThroughCut);
    // The order matters: overrides of the view come first, and `fillComponent` is a fallback for
    // components that have no pattern yet.
    if (isCut && !applyCutOverrides(&filling) && m_isComponent && !filling.getPatternId().isValid())
        fillComponent(face, &filling);
    if (patterns)
        patterns->computeFillingForFace(face, &filling);
    // Hidden fills find no pattern here, because `applyCutOverrides` has cleared the filling and
    // set the white fill directly in the shape.
    const auto* pattern = m_view.getDocument()->getElementAs<FillPatternElement>(filling.getPatternId());
    if (!pattern || m_shape.isSeeThrough)
        return;
    m_shape.isSeeThrough = m_layer != Layer::Model && !pattern->isSolidFill();  // drawn over the model as a hatching
    m_shape.fill.patternId = pattern->getId();
    m_shape.fill.color = unsigned(filling.getColor());
    m_shape.fill.isSolid = pattern->isSolidFill();
    m_shape.fill.growsWithModel = pattern->isModelPattern();
    m_shape.fill.lines = pattern->getLines();
    if (patterns && patterns->getGridCell(face, &m_shape.fill.cell))
        m_shape.fill.growsWithModel = true;
    if (m_shape.fill.growsWithModel && !pattern->isSolidFill())
        placePattern(face, filling, trf);
}

// Plan graphics of types also get the cut pattern of their material. A column that is flush with its wall is
// transparent, so that the wall is visible, unless the view hides the wall. A projecting column has its own opening in
// the wall.
void Painter::fillComponent(const Face& face, GFilling* filling) {
    const PatternHelper* patterns = m_element->getPatternHelper();
    const kvo::Set<ElementId> walls = patterns ? patterns->getSubstituteFaceOwners() : kvo::Set<ElementId>();
    const auto isSeen = [this](ElementId id) { return m_view.isElementVisible(m_view.getDocument()->getElement(id)); };
    ElementId pattern;
    int color = 0;
    // One visible wall is enough. Without a pattern helper there are no walls and no material, and
    // the filling stays as it is.
    if (m_pens->categoryId != OST_Walls && std::any_of(walls.begin(), walls.end(), isSeen))
        m_shape.isSeeThrough = true;
    else if (patterns && getCutPatternIdAndColor(m_view.getDocument(), patterns->getSubstitutedFaceMaterial(face),
                                                 &pattern, &color))
        filling->placeFaceHatching(nullptr, nullptr, 1.0, false, nullptr, pattern, unsigned(color), true);
}

// Overrides of the view take precedence over the material. A column in a wall uses those of the wall, unless there are
// some for columns. If the fill is hidden, the cut is white.
bool Painter::applyCutOverrides(GFilling* filling) {
    constexpr unsigned white = 0xFFFFFF;
    if (m_pens->isFillHidden) {
        *filling = GFilling();
        m_shape.fill.isSolid = true;
        m_shape.fill.color = white;
        return true;
    }
    ElementId pattern, material;
    int color = 0;
    // The category of the element is asked first, that of its pens second; they can differ for a
    // column drawn with the pens of its wall.
    if (!getCutPatternOverrides(&m_view, m_element->getCategoryId(), &pattern, &color, &material) &&
        !getCutPatternOverrides(&m_view, m_pens->categoryId, &pattern, &color, &material))
        return false;
    filling->placeFaceHatching(filling->getOrigin(), filling->getDirection(), 1.0, false, nullptr, pattern,
                               unsigned(color), true);
    return true;
}

// Aligns the rows of a pattern horizontally on walls and roofs, unless the face defines a direction.
void Painter::placePattern(const Face& face, const GFilling& filling, const Trf& trf) {
    Trf grid;
    if (!face.isPlanar() || PatternHelper::getPatternTrf(face, filling, &grid) != Err_Success)
        return;
    grid = trf * grid;
    // `level` is the horizontal direction within the face. For a wall with the normal (0, -1, 0)
    // it is (1, 0, 0), and `across` becomes (0, 0, 1): rows run along x and are stacked upwards.
    XYZ along = grid.getX(), across = grid.getY(), level = vecCross({0.0, 0.0, 1.0}, grid.getZ());
    // `vecUnit` fails for horizontal faces, where the cross product is zero; they keep the axes of
    // the grid.
    if (!filling.getDirection() && vecUnit(&level) == Err_Success) {
        along = level;
        across = vecCross(grid.getZ(), level);
    }
    m_shape.fill.origin = project(grid.getOrigin());
    // Both directions are shortened by the projection, so on a slanted roof the rows move closer
    // together.
    m_shape.fill.along = UV(vecDot(along, m_right), vecDot(along, m_up));
    m_shape.fill.across = UV(vecDot(across, m_right), vecDot(across, m_up));
}

void Painter::paint(const GCurve& curve, const Trf& trf) {
    if (!m_hasLines)
        return;
    start(ViewPicture::Kind::Line);
    m_points.clear();
    addCurve(curve);
    endOutline(trf);
    end();
}

// Texts have the same size at every scale. They are never mirrored, and omitted if seen from the side.
void Painter::paint(const GTextNode& text, const Trf& trf) {
    XYZ along = trf.mapVector(text.getBaseVec()), upward = trf.mapVector(text.getUpVec());
    if (!m_hasLines || text.getText().isEmpty() || vecUnit(&along) != Err_Success || vecUnit(&upward) != Err_Success)
        return;
    // 1 if the text faces the viewer, -1 if it is seen from behind and about 0 from the side. The
    // limit of 0.5 is a tilt of 60 degrees.
    const double side = vecDot(vecCross(along, upward), vecCross(m_right, m_up));  // ceiling plans are mirrored
    if (std::fabs(side) < 0.5)
        return;
    start(ViewPicture::Kind::Text);
    m_shape.pen = m_pens->seen;
    m_shape.text = text.getText();
    m_shape.isCentred = text.isCentred();
    m_shape.letterSize = text.getSize() / m_view.getViewScale_();
    double width = 0.0, height = 0.0;
    GTextNode::measure(text.getText(), m_shape.letterSize, &width, &height);
    XYZ corner = trf.mapPoint(text.getCoord());
    // Seen from behind, the text would run backwards, so it starts at its other end and runs the
    // other way, within the same box.
    if (side < 0.0) {
        corner = corner + width * along;
        along = -along;
    }
    // Half a turn about the middle of the box. With a width of 4 and a height of 1, a text at (0,
    // 0) that runs to the left with its top down moves to (-4, 1) and covers the same area.
    if (text.isKeptReadable() && isUpsideDown(along)) {
        corner = corner + width * along - height * upward;
        along = -along;
        upward = -upward;
    }
    const XYZ low = corner - height * upward;
    m_shape.outlines = {{project(corner), project(corner + width * along), project(low + width * along), project(low)}};
    // Bypasses `end`: texts are drawn in front with the annotations, whatever their layer.
    m_inFront[1].push_back(std::move(m_shape));
}

// Vertical texts are read from the right.
bool Painter::isUpsideDown(const XYZ& along) const {
    const double rightward = vecDot(along, m_right);
    // A vertical text may lean slightly to the left by rounding, hence the tolerance; it is upside
    // down if it runs downwards.
    return rightward < -kVecTolerance || (rightward <= kVecTolerance && vecDot(along, m_up) < 0.0);
}

// ---- A single shape ------------------------------------------------------------------------------------------------

void Painter::start(ViewPicture::Kind kind) {
    m_shape = Shape();
    m_shape.elementId = m_element->getId();
    m_shape.kind = kind;
    m_look = -1;
    m_place = PaintedShape();
    m_place.isLine = kind == ViewPicture::Kind::Line;
    m_place.isOnTop = m_isComponent;
    m_place.solid = m_numSolids;
    // Reversed extremes, so that the first point replaces both.
    m_nearest = -1e30;
    m_farthest = 1e30;
}

void Painter::setPlane(const XYZ& point, const XYZ& normal) {
    const double towardsEye = vecDot(normal, m_towardsEye);
    // A plane seen from its edge has no single distance at a point on paper, and the divisions
    // below would fail.
    m_place.isPlane = std::fabs(towardsEye) > 1e-6;
    if (!m_place.isPlane)
        return;
    // Solves normal * (p - point) = 0 for the distance of p at (u, v). If the normal is (0, -0.6,
    // 0.8) along right, up and towards the eye, at[2] is 0.6 / 0.8 = 0.75: the plane comes closer
    // by 0.75 for each unit upwards.
    m_place.at[0] = vecDot(normal, point - m_origin) / towardsEye;
    m_place.at[1] = -vecDot(normal, m_right) / towardsEye;
    m_place.at[2] = -vecDot(normal, m_up) / towardsEye;
}

void Painter::setCylinder(const Face& face, const Cylinder& surface, const Trf& trf) {
    const XYZ axis = trf.mapVector(surface.getAxis()), center = trf.mapPoint(surface.getCenter());
    XYZ sideways = vecCross(axis, m_towardsEye);
    // Seen along its axis, the side of a cylinder shrinks to its edge and has no front.
    if (vecUnit(&sideways) != Err_Success)
        return;
    const XYZ front = vecCross(sideways, axis), onFace = face.getLoop(0)->getUses()[0].start();
    setPlane(center, front);
    // `setPlane` reports here whether the plane through the axis has a distance; the flag is
    // cleared again because the face is round.
    if (!std::exchange(m_place.isPlane, false))
        return;
    const XYZ outwards = trf.mapPoint(onFace) - center;
    const bool isInside = vecDot(trf.mapVector(face.getNormal(onFace)), outwards - vecDot(outwards, axis) * axis) < 0.0;
    // Its edges are chords, and lines on it must not be behind it.
    const double radius = surface.getRadius() * std::cos(kChordAngle / 2);
    // Converts the radius into a distance along the line of sight: if the axis is tilted so that
    // the product is 0.5, a radius of 1 bulges by 2.
    m_place.bulge = (isInside ? -radius : radius) / vecDot(front, m_towardsEye);
    m_place.across[0] = vecDot(m_origin - center, sideways) / surface.getRadius();
    m_place.across[1] = vecDot(m_right, sideways) / surface.getRadius();
    m_place.across[2] = vecDot(m_up, sideways) / surface.getRadius();
}

// Other round faces are only approximated, which is enough to find what hides them.
void Painter::setBend(const std::vector<XYZ>& points, const Trf& trf) {
    std::vector<XYZ> onPaper;  // with their distance
    XYZ middle;
    for (const XYZ& point : points) {
        const XYZ moved = trf.mapPoint(point) - m_origin;
        onPaper.emplace_back(vecDot(moved, m_right), vecDot(moved, m_up), vecDot(moved, m_towardsEye));
        middle = middle + 1.0 / double(points.size()) * onPaper.back();
        m_nearest = std::max(m_nearest, onPaper.back().z);
        m_farthest = std::min(m_farthest, onPaper.back().z);
    }
    // One row for each point; the least squares fit finds the six factors of a quadratic surface.
    Matrix terms(int(points.size()), 6);
    Arr<double> distances, factors;
    for (int i = 0; i < terms.numRows(); ++i) {
        // Counting from the middle keeps the powers small, which makes the equations better
        // conditioned.
        const double u = onPaper[i].x - middle.x, v = onPaper[i].y - middle.y;
        std::ranges::copy(std::initializer_list<double>{1.0, u, v, u * u, u * v, v * v}, terms[i]);
        distances.append(onPaper[i].z);
    }
    if (solveNormalEqs(terms, distances, &factors) != Err_Success)
        return;
    m_place.middle = UV(middle.x, middle.y);
    std::copy_n(factors.begin(), 3, m_place.at);
    // `bend` counts from the middle, but `at` from the origin of the paper. Factors of 5 and 2
    // with a middle at u = 3 give 5 - 2 * 3 = -1, and at u = 3 the distance is 5 again.
    m_place.at[0] -= m_place.at[1] * middle.x + m_place.at[2] * middle.y;
    std::copy_n(factors.begin() + 3, 3, m_place.bend);
}

void Painter::addCurve(const GCurve& curve) {
    Arr<XYZ> points;
    TessellationTols fine;
    fine.maxAngle = kChordAngle;
    if (!curve.isBounded() || tessellateCurve(curve, fine, &points))
        return;
    for (const XYZ& point : points)
        if (m_points.empty() || vecDist(m_points.back(), point) > kVecTolerance)
            m_points.push_back(point);
}

void Painter::endOutline(const Trf& trf) {
    std::vector<UV> outline;
    for (const XYZ& point : m_points) {
        const XYZ moved = trf.mapPoint(point);
        const double distance = vecDot(moved - m_origin, m_towardsEye) + (m_place.isLine ? kLineLead : 0.0);
        m_nearest = std::max(m_nearest, distance);
        m_farthest = std::min(m_farthest, distance);
        outline.push_back(project(moved));
        // `getLeads` reads these by the index of the point, so they must stay in step with the
        // outline.
        if (m_place.isLine)
            m_place.alongLine.push_back(distance);
    }
    if (outline.size() > 1)
        m_shape.outlines.push_back(std::move(outline));
}

void Painter::end() {
    if (m_shape.outlines.empty())
        return;
    m_shape.pen = m_shape.kind == ViewPicture::Kind::Cut && !m_shape.isLayer ? m_pens->cut : m_pens->seen;
    if (m_pens->isAnnotation || m_layer != Layer::Model) {
        // Index 0 holds details, 1 annotations. A model element drawn with an annotation style
        // goes there too.
        m_inFront[m_pens->isAnnotation || m_layer == Layer::Annotations].push_back(std::move(m_shape));
        return;
    }
    m_place.farthest = m_farthest;
    m_place.nearest = m_nearest;
    // Looks of uncut faces are included despite the name, so that the three lists keep a common
    // index.
    m_looksOfCuts.push_back(m_look);
    m_shapes.push_back(std::move(m_shape));
    m_places.push_back(std::move(m_place));
}

// Components have separate edges, except columns that look like the wall they are in. For these, the core is the last
// layer.
int Painter::findLook(const Face& cut) {
    if (m_isComponent && m_pens->categoryId != OST_Walls)
        return -1;
    ElementId pattern = m_shape.fill.patternId;
    const GFace* core = m_isComponent && cut.getNumRegions() ? cut.getRegion(cut.getNumRegions() - 1) : nullptr;
    if (core && core->getFilling() && !pattern.isValid())
        pattern = core->getFilling()->getPatternId();
    const ElementId look = pattern.isValid() ? pattern : m_element->getTypeId();
    // A new key gets the next number, so the fourth look is 3. Pens are part of the key, so
    // different styles don't merge, and layers stay apart from whole cuts.
    return look.isValid() ? m_looks.try_emplace({m_pens, look, m_shape.isLayer}, int(m_looks.size())).first->second
                          : -1;
}

// A circle consists of two arcs; there is no visible edge where their faces meet.
int Painter::findRound(const Face& face) {
    const auto* own = asKindOf<Cylinder>(face.getSurface());
    if (!own)
        return -1;
    std::vector<std::pair<const Cylinder*, int>>& rounds = m_rounds[m_surface];
    // The centres may lie anywhere on the common axis; the cross product measures how far one is
    // from the axis of the other.
    for (const auto& [other, look] : rounds)
        if (almostEqual(own->getRadius(), other->getRadius()) && vecsAreParallel(own->getAxis(), other->getAxis()) &&
            vecLength(vecCross(own->getCenter() - other->getCenter(), own->getAxis())) < kVecTolerance)
            return look;
    // Keeps a pointer to the surface, so the geometry must stay alive as long as elements are
    // being painted.
    rounds.emplace_back(own, addLook());
    return rounds.back().second;
}

// Faces in the same plane that look the same get no edge between them, for instance the sill of a widened opening, or
// masonry that fills an opening in a wall.
int Painter::findPlane(const Face& face, const Trf& trf) {
    const XYZ inSolid = face.getLoop(0)->getUses()[0].start();
    const XYZ point = trf.mapPoint(inSolid), normal = trf.mapVector(face.getNormal(inSolid));
    const PlaneSeen plane{normal, face.getRenderStyleId(), m_shape.fill.patternId, m_shape.fill.color, 0};
    // The same for all points of the plane: with a normal of (0, 1, 0), both (5, 2, 0) and (9, 2,
    // 3) give 2. Rounding is covered by searching from one tolerance below to one above.
    const double distance = vecDot(normal, point);
    for (auto known = m_planes.lower_bound({m_surface, distance - kVecTolerance});
         known != m_planes.end() && known->first <= std::pair(m_surface, distance + kVecTolerance); ++known)
        if (known->second.looksLike(plane))
            return known->second.look;
    const int look = addLook();
    m_planes.emplace(std::pair(m_surface, distance), plane)->second.look = look;
    return look;
}

int Painter::addLook() {
    // Uses up a number in `m_looks`, so that no cut can get it later. The null pens keep the key
    // apart from those of `findLook`.
    const int look = int(m_looks.size());
    m_looks.try_emplace({nullptr, ElementId(look), false}, look);
    return look;
}

// ---- Hidden parts --------------------------------------------------------------------------------------------------

// The direction across a straight wall, on paper.
UV Painter::getAcross(const Element& wall) const {
    const CurveDriver* driver = wall.getCurveDriver();
    const GLine* line = driver ? asKindOf<GLine>(driver->getCurve()) : nullptr;
    const XYZ across = line ? vecCross(line->getDirection(), XYZ(0, 0, 1)) : XYZ();
    return UV(vecDot(across, m_right), vecDot(across, m_up));
}

// Merges the cuts of walls of the same type where they touch.
void Painter::joinCuts() {
    std::vector<AreaOnPaper> cuts;
    std::vector<size_t> indices;
    std::vector<int> counts(m_looks.size());
    for (const int look : m_looksOfCuts)
        if (look >= 0)
            ++counts[look];
    // A look that occurs once has nothing to join with, and -1 never joins.
    for (size_t i = 0; i < m_looksOfCuts.size(); ++i)
        if (m_looksOfCuts[i] >= 0 && counts[m_looksOfCuts[i]] > 1) {
            const ElementId owner = m_shapes[i].elementId;
            // Points into `m_shapes`, so nothing may be added or moved there until the edges are
            // known.
            cuts.push_back({&m_shapes[i].outlines, m_looksOfCuts[i], owner.getInt(),
                            getAcross(*m_view.getDocument()->getElement(owner))});
            indices.push_back(i);
        }
    const std::vector<OuterEdges> edges = getOuterEdges(cuts);
    for (size_t i = 0; i < cuts.size(); ++i) {
        if (!edges[i].areShared)
            continue;
        // From here on, `edges` takes the place of the outline, which still bounds the fill.
        m_shapes[indices[i]].isOutlined = false;
        m_shapes[indices[i]].edges = edges[i].lines;
    }
}

static OutlinesOnPaper getEdges(const ViewPicture::Shape& face) {
    OutlinesOnPaper edges = face.edges;
    if (face.isOutlined)
        for (const std::vector<UV>& outline : face.outlines) {
            edges.push_back(outline);
            // Outlines close implicitly, open lines don't: a triangle becomes a line of four
            // points.
            edges.back().push_back(outline.front());
        }
    return edges;
}

// Returns everything that isn't cut, farthest first: either what is above the cut plane of a plan of services, or the
// rest.
std::vector<ViewPicture::Shape> Painter::takeModel(bool isHanging) {
    std::vector<PaintedShape> places;
    std::vector<int> indices;
    // Cuts are left to `takeShapes` unless they hang. The calls with false and true select
    // different shapes, so none is moved twice.
    for (size_t i = 0; i < m_shapes.size(); ++i)
        if (const bool hangs = m_hanging.count(m_shapes[i].elementId);
            hangs == isHanging && (hangs || m_shapes[i].kind != ViewPicture::Kind::Cut)) {
            places.push_back(std::move(m_places[i]));
            // Set only now, because `m_shapes` could move in memory while it grew.
            places.back().outlines = &m_shapes[i].outlines;
            indices.push_back(int(i));
        }
    const auto getEdgesOf = [&](int place) { return getEdges(m_shapes[indices[place]]); };
    std::vector<Shape> shapes;
    for (PaintedPart& part : arrange(places, getEdgesOf)) {
        if (part.isWhole) {
            shapes.push_back(std::move(m_shapes[indices[part.shape]]));
            continue;
        }
        // A copy, since other parts of the same shape may follow.
        Shape& shape = shapes.emplace_back(m_shapes[indices[part.shape]]);
        shape.outlines = std::move(part.part.outlines);
        shape.edges = std::move(part.part.edges);
        // The border where a face was divided isn't an edge, so parts bring their own edges. For a
        // line, the outline is what gets drawn.
        shape.isOutlined = shape.kind == ViewPicture::Kind::Line;
        shape.isPart = true;
    }
    return shapes;
}

// All cuts are in the same plane, so smaller elements are drawn over larger ones, such as rebar over concrete. The size
// of the whole element counts; otherwise, adding a door could change which of two walls is on top. Outlines without
// fill hide nothing.
std::vector<Painter::CutRank> Painter::rankCuts() const {
    kvo::Map<ElementId, double> sizes;
    std::vector<CutRank> ranks;
    for (const Shape& shape : m_shapes) {
        if (shape.kind != ViewPicture::Kind::Cut || shape.isSeeThrough) {
            ranks.emplace_back();
            continue;
        }
        const auto [size, isNew] = sizes.try_emplace(shape.elementId);
        if (isNew)
            size->second = getSizeOnPaper(*m_view.getDocument()->getElement(shape.elementId));
        // Negative, so that larger ones come first: -12 for a wall precedes -0.02 for a bar. The
        // id keeps the shapes of one element together if sizes are equal.
        ranks.emplace_back(-size->second, shape.elementId, -getArea(shape.outlines));
    }
    return ranks;
}

double Painter::getSizeOnPaper(const Element& element) const {
    Outline box;
    if (!element.getBBox(&box) || box.isEmpty())
        return 0.0;
    Outline onPaper;
    // All eight corners are needed, as the view may be turned against the axes of the box.
    for (int i = 0; i < 8; ++i) {
        const UV corner = project(box.getCorner(i));
        onPaper.addPoint({corner.u, corner.v, 0.0});
    }
    return onPaper.getSize().x * onPaper.getSize().y;
}

std::vector<ViewPicture::Shape> Painter::takeShapes() {
    // Must be first, as it reads the outlines that `takeModel` moves away.
    joinCuts();
    std::vector<Shape> sorted = takeModel(false);
    std::vector<int> cuts;
    for (size_t i = 0; i < m_shapes.size(); ++i)
        if (m_shapes[i].kind == ViewPicture::Kind::Cut && !m_hanging.count(m_shapes[i].elementId))
            cuts.push_back(int(i));
    // The ranks are worked out once, before sorting starts; equal ones keep the order in which
    // they were added.
    std::ranges::stable_sort(cuts, [ranks = rankCuts()](int a, int b) { return ranks[a] < ranks[b]; });
    for (const int i : cuts)
        sorted.push_back(std::move(m_shapes[i]));
    std::ranges::move(takeModel(true), std::back_inserter(sorted));
    for (std::vector<Shape>& shapes : m_inFront) {  // in order of element, with areas below lines
        std::stable_sort(shapes.begin(), shapes.end(), [](const Shape& a, const Shape& b) {
            return std::pair(a.elementId, a.kind) < std::pair(b.elementId, b.kind);
        });
        std::move(shapes.begin(), shapes.end(), std::back_inserter(sorted));
    }
    return sorted;
}
