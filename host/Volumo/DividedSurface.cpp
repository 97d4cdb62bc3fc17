/*
 * Divides a planar face of a host element into tiles and keeps a panel on each tile that should
 * have one. The setters store a value and touch the cell step, whose regen lays the grid on the
 * face and makes the tiles with FaceDivider. finishOrGetParents compares tiles with panels and
 * schedules fillWithPanels, which deletes, retypes and creates panels until both agree. Tiles and
 * panels are linked only by the tile's tag, which comes from its place in the pattern, so the grid
 * has to keep its position on the face when the host moves or changes.
 */
#include "Volumo/DividedSurface.h"

#include "Formex/CurveLoop.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/FamilyContent/RigidBodyFit.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Volumo/FaceDivider.h"

#include <algorithm>
#include <cmath>
#include <map>

A_CLASS_DEF(DividedSurface, Element, A_CREATE)
A_FIELDS(DividedSurface, 1, A_F(m_face), A_F(m_patternId), A_F(m_tileSize), A_F(m_borderMode), A_F(m_isMirrored),
         A_F(m_isTurnedOver), A_F(m_panelTypeId), A_F(m_showComponents), A_F(m_panelIds), A_F(m_grid), A_F(m_sides),
         A_F(m_place), A_OBSOLETE("m_corners"))
A_CLASS_DEF(DividedSurfaceCellGStep, GeomStep, A_CREATE)
A_FIELDS(DividedSurfaceCellGStep, 1, A_F(m_tiles), A_F(m_shape))
A_RECORD_DEF(DividedSurfaceTile)
A_FIELDS(DividedSurfaceTile, 1, A_F(m_isPartial), A_F(m_area), A_F(m_loops), A_F(m_nodes))

namespace {

// The history entries of the surface's geometry.
struct GridHistory {
    // Panels are stored by tags that are obtained with these entries, so a place must yield the
    // same entry at each regeneration.
    enum Enum : int {
        Tile = 301,       // followed by its place in the pattern
        TileCurve = 302,  // followed by the tile, the loop and the index in the loop
        Node = 303,       // followed by its place in the grid
    };
};

}  // namespace

// ---- The surface ---------------------------------------------------------------------------------------------------

DividedSurface::DividedSurface() = default;
DividedSurface::~DividedSurface() = default;

DividedSurface::DividedSurface(ADocument* doc) : Element(doc) {
    setCategoryId(OST_DividedSurface);
    getGeomStepsForWrite().addGStep(new DividedSurfaceCellGStep(this));
}

DividedSurface* DividedSurface::create(ADocument* doc, const GeomRef& face, ElementId patternId, double tileSize) {
    Owner<DividedSurface> surface(new DividedSurface(doc));
    // Assigned before the checks, because getFace and getTilePattern read the fields. The surface
    // isn't in the document yet, so a refusal simply discards it.
    surface->m_face = face;
    surface->m_patternId = patternId;
    const Face* divided = surface->getFace();
    if (!divided || face.getNextRef() || !divided->isPlanar() || !surface->getTilePattern() ||
        !surface->isSizeFit(tileSize))
        return nullptr;
    surface->m_tileSize = tileSize;
    doc->addElement(surface.get());
    return surface.release();
}

// Returns the host's own face, or a transformed copy if the host's geometry is placed elsewhere.
// The next call replaces that copy, so the pointer must not be kept across calls.
const Face* DividedSurface::getFace() const {
    Trf placement;
    bool isPlaced = false;
    const Element* host = getDocument()->getElement(getHostId());
    const auto* face = host ? asKindOf<Face>(getGNodeFromGeomRef(host, m_face, &placement, &isPlaced)) : nullptr;
    if (!face || !isPlaced)
        return face;
    m_oFace = face->copy();
    return m_oFace->transformIsolatedFace(placement) == Err_Success ? m_oFace.get() : nullptr;
}

Err DividedSurface::getPlaneForPoint(const XYZ& point, Plane* plane) const {
    if (!getFace())
        return Err_Failure;
    *plane = Plane(getFrame(point));
    return Err_Success;
}

Trf DividedSurface::getFrame(const XYZ& point) const {
    // Y is derived from Z and X instead of being taken from the grid, so the frame is right-handed
    // even if the grid is mirrored.
    return Trf(m_grid.getX(), vecCross(m_grid.getZ(), m_grid.getX()), m_grid.getZ(), point);
}

const TilePatternType* DividedSurface::getTilePattern() const {
    return getDocument()->getElementAs<TilePatternType>(m_patternId);
}

template <class T>
void DividedSurface::store(T* field, const T& value) {
    if (*field == value)
        return;
    preTouch();
    *field = value;
    for (const GeomStep* step : getGeomSteps().getGList(GStepType::NonSolid))
        step->markMyAtomTouched();
}

// The size must not be so small that there are too many tiles.
bool DividedSurface::isSizeFit(double size) const {
    const Face* face = getFace();
    // Estimates the number of tiles as the area divided by the square of the size: a face of 100
    // with size 0.5 counts as 400, which must not exceed kMaxTiles. Without a face, only the size
    // itself is checked.
    return DoubleValidation::isLength_(size) && size > 1e-3 &&
           (!face || face->getArea() <= size * size * FaceDivider::kMaxTiles);
}

Err DividedSurface::setTileSize(double size) {
    if (!isSizeFit(size))
        return Err_InvalidInput;
    store(&m_tileSize, size);
    return Err_Success;
}

Err DividedSurface::setTilePatternId(ElementId patternId) {
    if (!getDocument()->getElementAs<TilePatternType>(patternId))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(getDocument());
    store(&m_patternId, patternId);
    // Has to follow the change of pattern, whose nodes fitsTiles counts. Going from four nodes to
    // three drops a panel type with four points, and its panels are removed later.
    return fitsTiles(m_panelTypeId) ? Err_Success : setPanelTypeId(ElementId());
}

void DividedSurface::setBorderTileMode(BorderTileMode::Enum mode) { store(&m_borderMode, mode); }

namespace {

// Flips the panels with the surface.
void flipPanels(const DividedSurface* surface) {
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        for (const auto& [tile, panelId] : surface->getPanels())
            module->syncTilePatternInstanceFlip(surface->getDocument(), panelId);
}

}  // namespace

void DividedSurface::setFlipped(int direction, bool flipped) {
    // store ignores an equal value too, but without this return the panels would still be
    // scheduled for flipping.
    if (isFlipped(direction) == flipped)
        return;
    store(direction ? &m_isTurnedOver : &m_isMirrored, flipped);
    callBeforeNextCall<flipPanels>(*this);
}

void DividedSurface::setShouldDisplayComponents(bool show) {
    if (show == m_showComponents)
        return;
    preTouch();
    // Only the display changes, so the step is not touched, as store would do.
    m_showComponents = show;
    markAtomTouched(AtomType::Appearance);
}

// ---- Panels --------------------------------------------------------------------------------------------------------

ElementId DividedSurface::getFamilyOfType(ElementId typeId) const {
    return RestrictedSymbolAccess::getSymbolFamilyId(ElemRecAccess(getDocument(), typeId));
}

bool DividedSurface::fitsTiles(ElementId typeId) const {
    const auto* family = getDocument()->getElementAs<FamilyBase>(getFamilyOfType(typeId));
    int numPoints = 0, numHandles = 0;
    // Each node of a tile takes one placement point, so the numbers must be equal: a pattern with
    // four nodes needs a family with four points. A family with shape handle points is ruled out.
    return isLoadedFamilyAdaptiveComponent(family, nullptr, nullptr) &&
           getNumberOfPlacementPoints(family, &numPoints) == Err_Success &&
           getNumberOfShapeHandlePoints(family, &numHandles) == Err_Success && numHandles == 0 &&
           numPoints == getTilePattern()->getNodes().size();
}

bool DividedSurface::isValidTypeImpl(const ElemRecAccess& candidate) const { return fitsTiles(candidate.id()); }

Err DividedSurface::setPanelTypeId(ElementId typeId) {
    if (typeId == m_panelTypeId)
        return Err_Success;
    // An invalid id is accepted and means no panels: getTilesToFill then returns nothing, and
    // fillWithPanels deletes those that exist.
    if (typeId.isValid() && !fitsTiles(typeId))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(getDocument());
    const ElementId former = m_panelTypeId;
    preTouch();
    m_panelTypeId = typeId;
    markAtomTouched(AtomType::Finish);
    // Panels that were given a type of their own are left alone; only those that still have the
    // former type follow.
    for (const auto& [tile, panelId] : m_panelIds)
        if (Element* panel = getDocument()->getElement(panelId);
            typeId.isValid() && panel && panel->getTypeId() == former)
            panel->changeTypeIdInternal(typeId, nullptr, false);
    return Err_Success;
}

void DividedSurface::setPanel(int tileTag, ElementId panelId) {
    preTouch();
    m_panelIds[tileTag] = panelId;
}

// Tiles that should have a panel, in ascending order.
Arr<int> DividedSurface::getTilesToFill() const {
    Arr<int> tags;
    // There is nothing to fill before the first regeneration or without a panel type. The mode
    // Empty leaves out the tiles that are cut by the border.
    const DividedSurfaceCellGStep* cells = DividedSurfaceCellGStep::getCellGStep(this, nullptr);
    if (cells && m_panelTypeId.isValid())
        for (int tag : cells->getTileTags())
            if (m_borderMode != BorderTileMode::Empty || !cells->isPartialBorderTile(tag, nullptr))
                tags.push_back(tag);
    return tags;
}

// Panels may have different types. Finds one that no longer fits, because its tile is now clipped differently.
Element* DividedSurface::findMisfit() const {
    for (const auto& [tile, panelId] : m_panelIds) {
        Element* panel = getDocument()->getElement(panelId);
        // A panel of the surface's own type is no misfit, even if that type no longer fits.
        // fillWithPanels relies on this to end its loop.
        if (panel && panel->getTypeId() != m_panelTypeId &&
            !panel->isValidType(ElemRecAccess(getDocument(), panel->getTypeId())))
            return panel;
    }
    return nullptr;
}

// The type's family may have been reloaded with different points. In that case existing panels are kept, but no others
// are created.
bool DividedSurface::needsPanels() const {
    const Arr<int> tiles = getTilesToFill();
    // Only surplus panels count here. fillWithPanels would not create missing ones, so counting
    // them would schedule the work again and again.
    if (!fitsTiles(m_panelTypeId))
        return std::any_of(m_panelIds.begin(), m_panelIds.end(), [&](const auto& panel) {
            return !std::binary_search(tiles.begin(), tiles.end(), panel.first);
        });
    // Both sequences ascend by tag, so they can be compared in pairs. Tiles 1, 2, 3 and panels 1,
    // 3 differ, and tile 2 gets a panel.
    return findMisfit() || !std::equal(tiles.begin(), tiles.end(), m_panelIds.begin(), m_panelIds.end(),
                                       [](int tile, const auto& panel) { return tile == panel.first; });
}

Err DividedSurface::fillWithPanels() {
    ADocument* doc = getDocument();
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    const Arr<int> tiles = getTilesToFill();
    const kvo::Set<int> wanted(tiles.begin(), tiles.end());
    Arr<ElementId> lost;
    // Collected first, because deleting a panel erases its entry from m_panelIds in
    // updateForDeletion, which would disturb this loop.
    for (const auto& [tile, panelId] : m_panelIds)
        if (!wanted.count(tile))
            lost.push_back(panelId);
    if (!lost.empty())
        doc->deleteElementsAndChildren(lost);
    if (!fitsTiles(m_panelTypeId))
        return Err_Success;
    // Each change must really produce the wanted type, or findMisfit would return the same panel
    // again without end.
    while (Element* misfit = findMisfit())
        if (misfit->changeTypeIdInternal(m_panelTypeId, nullptr, false) != Err_Success ||
            misfit->getTypeId() != m_panelTypeId)
            return Err_Failure;
    for (int tile : tiles)
        if (module && !m_panelIds.count(tile)) {
            ElementId panelId;
            module->createTilePatternInstance(doc, getId(), tile, m_panelTypeId, &panelId);
            if (!panelId.isValid())
                return Err_Failure;
        }
    return Err_Success;
}

namespace {

// Checked again, since an earlier call may have done the work, or the tiles may have changed since
// this was scheduled.
Err fillIfNeeded(DividedSurface* surface) { return surface->needsPanels() ? surface->fillWithPanels() : Err_Success; }

}  // namespace

// ---- Element -------------------------------------------------------------------------------------------------------

Err DividedSurface::movePick(const double*, const Pick&, Arr<Atom>* atoms) {
    if (!atoms)
        return Err_NotApplicable;
    for (const GeomStep* step : getGeomSteps().getGList(GStepType::NonSolid))
        atoms->push_back(step->getAtom());
    return Err_Success;
}

Err DividedSurface::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    const DividedSurfaceCellGStep* cells = DividedSurfaceCellGStep::getCellGStep(this, nullptr);
    Trf place;
    // Only tags of nodes can be resolved, such as those from getPointGeomRefsFromTile; the tag of
    // a tile or of a curve fails.
    if (!cells || !cells->getNodePlace(ref.getGeomTag(), &place))
        return Err_Failure;
    if (parents)
        parents->push_back(cells->getAtom());
    else if (plane)
        *plane = Plane(place);
    return Err_Success;
}

Err DividedSurface::finishOrGetParents(Arr<Atom>* parents) {
    if (parents && m_panelTypeId.isValid()) {
        parents->push_back(Atom(AtomType::FamilyParamsChanged, getFamilyOfType(m_panelTypeId)));
        parents->push_back(Atom(AtomType::TypeParams, m_panelTypeId));  // a new version is a different family
    }
    if (!parents && needsPanels()) {
        // Panels are only scheduled here. The first filling comes before the next call, whereas
        // changes to existing panels wait for callLater.
        if (m_panelIds.empty())
            callBeforeNextCall<fillIfNeeded>(*this);
        else
            callLater<fillIfNeeded>(*this);
    }
    return Element::finishOrGetParents(parents);
}

namespace {

class SurfacePartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    ElementId getOwnerForOption() const override {
        return static_cast<const DividedSurface*>(getElement())->getHostId();
    }
};

}  // namespace

PartitionHelper* DividedSurface::getPartitionHelper() {
    return makeOnce<SurfacePartitionHelper>(m_oPartitionHelper, this);
}
const PartitionHelper* DividedSurface::getPartitionHelper() const {
    return const_cast<DividedSurface*>(this)->getPartitionHelper();
}

void DividedSurface::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // A separate set, so that the panel type is only removed from what the base class added, and
    // not from what parents held before.
    kvo::Set<ElementId> needed;
    Element::addDeletionParents(args, &needed, dependencies, referenced);
    needed.erase(m_panelTypeId);  // it can exist without panels
    parents->insert(needed.begin(), needed.end());
    parents->insert(getHostId());
    parents->insert(m_patternId);
    // Deleting the panel type or a panel doesn't delete the surface; updateForDeletion drops their
    // ids instead.
    if (referenced) {
        if (m_panelTypeId.isValid())
            referenced->insert(m_panelTypeId);
        for (const auto& [tile, panelId] : m_panelIds)
            referenced->insert(panelId);
    }
}

void DividedSurface::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    preTouch();
    // Host and pattern need no such step, as the surface depends on both for its existence.
    if (isDeleted(m_panelTypeId))
        m_panelTypeId = ElementId();
    if (std::erase_if(m_panelIds, [&](const auto& panel) { return isDeleted(panel.second); }))
        markAtomTouched(AtomType::Finish);  // its tile gets a new panel
    Element::updateForDeletion(args, isDeleted, doc);
}

void DividedSurface::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                     const kvo::Set<ElementId>& copied) const {
    // Panels can have types of their own, which would be lost if the copy were filled with new
    // ones.
    for (const auto& [tile, panelId] : m_panelIds)
        children->insert(panelId);
    Element::addCopyChildren(args, children, copied);
}

namespace {

// A face can only be divided once, so a copy without its own face is deleted.
const RegisterCopyRepair kRepair([](ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies)
        if (const auto* surface = doc->getElementAs<DividedSurface>(id); surface && !copies.count(surface->getHostId()))
            doc->deleteElementDeferred(id);
});

}  // namespace

// ---- The grid ------------------------------------------------------------------------------------------------------

namespace {

// Rows are horizontal on vertical faces; on horizontal ones they follow the longest side.
XYZ findDirection(const std::vector<XYZ>& outline, const XYZ& normal) {
    // Perpendicular to the vertical and to the normal, so it is level and lies in the face: the
    // normal (1, 0, 0) gives (0, 1, 0). On a horizontal face the product is null, and the longest
    // side decides.
    XYZ level = vecCross(XYZ(0, 0, 1), normal);
    if (vecLength(level) > 1e-6)
        return level.unit();
    XYZ longest;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const XYZ side = outline[(i + 1) % outline.size()] - outline[i];
        // The margin lets the first of equally long sides win, so that rounding can't turn the
        // grid of a square.
        if (vecLength(side) > vecLength(longest) + 1e-6)
            longest = side;
    }
    // The sense of a side depends on the order of the outline, so it is reversed if it points to
    // negative X, or to negative Y when X is zero: (-4, 0, 0) becomes (1, 0, 0).
    const bool isBackwards = longest.x < -1e-6 || (std::abs(longest.x) <= 1e-6 && longest.y < 0);
    return (isBackwards ? -longest : longest).unit();
}

Trf makeGrid(const std::vector<XYZ>& outline, const XYZ& x, const XYZ& normal) {
    const XYZ y = vecCross(normal, x);
    double u = 1e30, v = 1e30;
    for (const XYZ& corner : outline) {
        // Puts the origin at the lowest coordinates along both axes. Corners (2, 1), (6, 1), (6,
        // 4) and (2, 4) with X along the first side give u = 2 and v = 1.
        u = std::min(u, vecDot(corner, x));
        v = std::min(v, vecDot(corner, y));
    }
    return Trf(x, y, normal, u * x + v * y + vecDot(outline[0], normal) * normal);
}

// Finds a rigid transform between two sets of points.
bool findMove(const Arr<XYZ>& from, const std::vector<XYZ>& to, Trf* move) {
    // Points are matched by index, which works because both lists are sorted by the tags of the
    // sides.
    if (from.size() != static_cast<int>(to.size()))
        return false;
    Arr<Trf> before, now;
    for (int i = 0; i < from.size(); ++i) {
        before.push_back(Trf::translation(from[i]));
        now.push_back(Trf::translation(to[i]));
    }
    if (computeFlexGeomRigidBodyTrf(before, now, false, move) != Err_Success)
        return false;
    // The fit may be a mere approximation, so each point is checked. If a rectangle was stretched
    // from 4 to 5, no rigid transform passes.
    for (int i = 0; i < from.size(); ++i)
        if (!vecAlmostEqual(move->mapPoint(from[i]), to[i], 1e-6))
            return false;
    return true;
}

}  // namespace

void DividedSurface::layGrid(const Face& face, bool isNew) {
    std::vector<XYZ> corners;
    std::map<int, XYZ> middles;  // midpoints of the sides by tag; tags are permanent
    for (const EdgeUse& use : face.getFirstLoop()->getUses()) {
        corners.push_back(use.start());
        if (const Owner<GCurve> side = use.edge->convertToCrv(&face))
            middles[use.edge->getTag()] = side->getPoint(0.5);
    }
    std::vector<XYZ> sides;
    for (const auto& [tag, middle] : middles)
        sides.push_back(middle);
    const XYZ normal = face.getNormal(corners[0]);
    Plane own;
    const Element* host = getDocument()->getElement(getHostId());
    Arr<Trf> place;
    if (host && host->getPlaneFromGeomRef(m_face, &own, nullptr) == Err_Success)
        place.push_back(own.getFrame());
    Trf move;
    // Only the first grid is placed by the outline. Later ones are derived from the previous grid,
    // so that the tiles keep their tags and the panels stay on them.
    if (isNew) {
        m_grid = makeGrid(corners, findDirection(corners, normal), normal);
    } else if (findMove(m_sides, sides, &move) && vecsAreParallel(move.mapVector(m_grid.getZ()), normal)) {
        m_grid = move * m_grid;
        if (vecDot(m_grid.getZ(), normal) < 0) {
            // Only mirroring reverses the sides without flipping the face. The tiles keep their tags, in the opposite
            // direction.
            m_grid.setVec(2, normal);
            // regen compares this flag with the sign of the determinant. False with a positive one
            // gave false before; true with a negative one gives false now, so the division stays
            // the same. The flag is set directly, as store would touch the step that is running.
            m_isMirrored = !m_isMirrored;
            callBeforeNextCall<flipPanels>(*this);
        }
    } else {
        // The shape has changed. Nodes keep their position on the host, as far as they are on the face.
        if (!m_place.empty() && !place.empty() && (m_place[0].det() < 0) == (place[0].det() < 0))
            m_grid = place[0] * m_place[0].invert() * m_grid;
        // The former X is projected into the face to keep the direction of the rows: with the
        // normal (0, 0, 1), (0.8, 0, 0.6) becomes (1, 0, 0). If it was parallel to the normal,
        // nothing is left of it and a new direction is found.
        XYZ x = m_grid.getX() - vecDot(m_grid.getX(), normal) * normal;
        if (vecUnit(&x) != Err_Success)
            x = findDirection(corners, normal);
        const XYZ origin = m_grid.getOrigin() + vecDot(corners[0] - m_grid.getOrigin(), normal) * normal;
        // A mirrored grid stays mirrored, or m_isMirrored would no longer match it.
        m_grid = Trf(x, (m_grid.det() < 0 ? -1 : 1) * vecCross(normal, x), normal, origin);
    }
    // Both are kept for the next regeneration, to recognise a move and to follow the host's plane.
    m_sides = Arr<XYZ>(sides.begin(), sides.end());
    m_place = place;
}

// ---- The step ------------------------------------------------------------------------------------------------------

const DividedSurfaceCellGStep* DividedSurfaceCellGStep::getCellGStep(const DividedSurface* surface, int* stepId) {
    // A step with an empty m_shape has not been regenerated yet, so it counts as missing.
    for (const GeomStep* step : surface->getGeomSteps().getGList(GStepType::NonSolid))
        if (const auto* cells = asKindOf<DividedSurfaceCellGStep>(step); cells && !cells->m_shape.empty()) {
            if (stepId)
                *stepId = cells->getId();
            return cells;
        }
    return nullptr;
}

Arr<int> DividedSurfaceCellGStep::getTileTags() const {
    Arr<int> tags;
    for (const auto& [tag, tile] : m_tiles)
        tags.push_back(tag);
    return tags;
}

bool DividedSurfaceCellGStep::isPartialBorderTile(int tileTag, Arr<Arr<int>>* loops) const {
    const DividedSurfaceTile* tile = kvo::find(m_tiles, tileTag);
    if (!tile || !tile->m_isPartial)
        return false;
    if (loops)
        *loops = tile->m_loops;
    return true;
}

double DividedSurfaceCellGStep::getTileArea(int tileTag) const {
    const DividedSurfaceTile* tile = kvo::find(m_tiles, tileTag);
    return tile ? tile->m_area : 0.0;
}

bool DividedSurfaceCellGStep::getNodePlace(int nodeTag, Trf* place) const {
    CurveHist history;
    if (!getCurveHistForIdAndType(nodeTag, GridHistory::Node, &history))
        return false;
    // The entry holds the node's grid coordinates, which are converted with the current size and
    // grid: node (3, 2) with size 1.5 lies at (4.5, 3) in the grid.
    const auto* surface = static_cast<const DividedSurface*>(getElement());
    const double size = surface->m_tileSize;
    *place = surface->getFrame(surface->m_grid.mapPoint({history[1] * size, history[2] * size, 0}));
    return true;
}

void DividedSurfaceCellGStep::getParents(Arr<Atom>* parents) const {
    // The surface's own values aren't listed, because store touches this step when they change.
    parents->push_back(Atom(AtomType::Finish, static_cast<const DividedSurface*>(getElement())->getHostId()));
}

// Everything is recreated, but nothing is touched if the result is the same.
Err DividedSurfaceCellGStep::regen(Element* element) {
    auto* surface = static_cast<DividedSurface*>(element);
    const Face* face = surface->getFace();
    const TilePatternType* pattern = surface->getTilePattern();
    // Equal places receive equal tags again, so the keys of m_panelIds still match.
    m_tiles.clear();
    const bool isThere = face && face->isPlanar() && face->getFirstLoop() && pattern;
    if (isThere)
        surface->layGrid(*face, m_shape.empty());
    // Whatever determines the tiles has to be in this list, or a change to it would be reported as
    // nothing done. With an outline of four points it holds 5 + 12 + 12 = 29 numbers. It is filled
    // after layGrid, which can change m_isMirrored.
    Arr<double> shape = {surface->m_tileSize, 1.0 * surface->m_patternId.getInt(),
                         static_cast<double>(surface->m_borderMode), 1.0 * surface->m_isMirrored,
                         1.0 * surface->m_isTurnedOver};
    if (isThere) {
        const FaceDivider divider(*face, surface->m_grid, surface->m_tileSize, pattern->getNodes(),
                                  surface->m_isMirrored != (surface->m_grid.det() < 0));
        Owner<GGroup> drawing(new GGroup);
        for (const DividedTile& tile : divider.divide())
            drawing->attachSubNode(addTile(divider, tile));
        element->getOrCreateAndAddBaseGRep()->attachSubNode(std::move(drawing));
        for (int i = 0; i < 12; ++i)
            shape.push_back(surface->m_grid.data()[i]);
        for (const XYZ& point : divider.getOutline())
            for (int i = 0; i < 3; ++i)
                shape.push_back(point.data()[i]);
    }
    setStepDidNothing(std::equal(shape.begin(), shape.end(), m_shape.begin(), m_shape.end(),
                                 [](double a, double b) { return std::abs(a - b) <= kVecTolerance; }));
    m_shape = shape;
    return Err_Success;
}

Owner<GNode> DividedSurfaceCellGStep::addTile(const FaceDivider& divider, const DividedTile& tile) {
    Owner<GGroup> group(new GGroup);
    const int tag =
        updateForCurve(group.get(), CurveHist(GridHistory::Tile, tile.place[0], tile.place[1], tile.place[2]));
    DividedSurfaceTile& entry = m_tiles[tag];
    // Only clipped tiles come with loops; whole ones are drawn from their nodes.
    entry.m_isPartial = !tile.loops.empty();
    entry.m_area = tile.area;
    // Neighbouring tiles name a shared node by the same u and v, so they get the same tag for it.
    for (const auto& [u, v] : tile.nodes)
        entry.m_nodes.push_back(updateForPoint(nullptr, CurveHist(GridHistory::Node, u, v)));
    const auto addCurve = [&](Owner<GCurve> curve, int loop, int index) {
        // The tile's tag is part of the entry, since different tiles have curves with the same
        // loop and index.
        const int id = updateForCurve(curve.get(), CurveHist(GridHistory::TileCurve, tag, loop, index));
        group->attachSubNode(Owner<GNode>(curve.release()));
        return id;
    };
    for (int k = 0; k < tile.nodes.size() && !entry.m_isPartial; ++k)
        addCurve(Owner<GCurve>(new GLine(divider.getPoint(tile.nodes[k]),
                                         divider.getPoint(tile.nodes[(k + 1) % tile.nodes.size()]))),
                 0, k);
    for (int i = 0; i < tile.loops.size(); ++i) {
        Arr<int> loop;
        // Copied, as the loop still belongs to the tile. The size of the list is the index of the
        // curve about to be added.
        for (const GCurve* curve : *tile.loops[i])
            loop.push_back(addCurve(copyObject(curve), i, loop.size()));
        entry.m_loops.push_back(loop);
    }
    return Owner<GNode>(group.release());
}

Err DividedSurfaceCellUtils::getPointGeomRefsFromTile(const DividedSurface* surface, int tileTag, Arr<GeomRef>* refs) {
    const DividedSurfaceCellGStep* cells = DividedSurfaceCellGStep::getCellGStep(surface, nullptr);
    const DividedSurfaceTile* tile = cells ? kvo::find(cells->m_tiles, tileTag) : nullptr;
    if (!tile)
        return Err_Failure;
    // Cleared only after the tile was found, so a failure leaves refs as it was.
    refs->clear();
    for (int node : tile->m_nodes)
        refs->push_back(GeomRef(surface->getId(), node));
    return Err_Success;
}
