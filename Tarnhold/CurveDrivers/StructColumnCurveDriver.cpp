// Drives a column by a line and keeps a plane for each end, from which the geometry and the frame
// of the instance are derived. Edits of the line pass through one common function, which keeps the
// section from turning in plan and marks the ends that have moved. The frame, the end planes and
// the line are separate: moving the line here does not set the planes. Other methods supply the
// computed sketch plane, the controls for dragging, and the references by which ends are found
// again. Ends are numbered 0 for the base and 1 for the top.
#define A_SOURCE "Elem\\StructColumnCurveDriver"
#include "CurveDrivers/StructColumnCurveDriver.h"

#include "CurveDrivers/FamilyCurveRef.h"
#include "Formex/GeomTable.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/AfterMoves.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FindViews.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <numbers>

namespace {

// Reads a field that is no longer kept. An end that was not offset vertically is given the
// alignment to the location line; for the others nothing has to be set.
struct OldFields {
    bool m_geomOffsetVertically[2] = {true, true};

    static void useLocationLine(StructColumnCurveDriver& driver, const bool (&isVertical)[2],
                                const ClassUpgradeContext&) {
        for (const auto end : {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top})
            if (!isVertical[end])
                driver.attachmentDataPtrFW()->initEndGeometryAlignment(end, SCEndGeometryAlignment::LocationLine);
    }
};

}  // namespace

A_CLASS_DEF(StructColumnCurveDriver, StructCurveDriverBase, A_CREATE)
A_FIELDS(StructColumnCurveDriver, 6, A_F(m_endPlanes), A_F(m_attachmentData), A_F(m_refLevelOffsets),
         A_F(m_orientationAngle), A_F(m_refLevels), A_F(m_type), A_F(m_tagBottomDragCtrl), A_F(m_tagTopDragCtrl),
         A_F(m_version), A_RETIRED(OldFields, m_geomOffsetVertically, OldFields::useLocationLine))

namespace {

// Takes the line and the levels from a column that has no curve yet. It may fail after writing
// part of the options, but the column itself is only read.
bool readLiveColumn(const FamilyInstance& column, StructColumnCurveDriverCreationOptions* options, XYZ (&ends)[2]) {
    const FamilySymbol* type = column.getComputedSymbol();
    XYZ low, high, origin;
    if (!type || !type->getBBox(&low, &high))
        return false;
    // The position in plan comes from the instance, the heights from the box of its computed type.
    column.getInstanceOrigin(&origin, true);
    ends[0] = XYZ(origin.x, origin.y, low.z);  // types between two levels already have the final height
    ends[1] = XYZ(origin.x, origin.y, high.z);
    constexpr ElementId params[] = {FAMILY_BASE_LEVEL_PARAM, FAMILY_TOP_LEVEL_PARAM};
    for (int end = 0; end < 2; ++end) {
        const Owner<ParameterValue> level = column.getParameterValue(params[end]);
        if (!level || !level->isElementId())
            return false;
        options->refLevelIds[end] = level->asElementId();
        options->refOffsets[end] = column.getRefLevelOffset(end);
    }
    return true;
}

}  // namespace

// All checks are made before the column is changed, so a null result leaves it as it was. The
// returned driver has been handed to the column and must not be deleted by the caller.
StructColumnCurveDriver* StructColumnCurveDriver::create(FamilyInstance* column,
                                                         StructColumnCurveDriverCreationOptions& options) {
    // A new column gets a tiny line around its origin, twice the tolerance long, because a line
    // needs two different ends to have a direction.
    constexpr XYZ up(0, 0, 1), halfLength(0, 0, kVecTolerance);
    if (!column || !options.refDir.isUnit())
        return nullptr;
    XYZ ends[2] = {options.origin - halfLength, options.origin + halfLength};
    if (options.createFromLive && !readLiveColumn(*column, &options, ends))
        return nullptr;
    double angle = options.createFromLive ? vecAngle(column->getTrf().getX(), {1, 0, 0}, up)
                                          : vecAngle(options.refDir, options.basisForRefDir, up);
    // Brings large angles down to at most half a turn: 3/2 pi becomes -1/2 pi. The tolerance keeps
    // an angle of just pi from jumping to -pi.
    while (angle - std::numbers::pi > kVecTolerance)
        angle -= 2 * std::numbers::pi;

    Owner<GCurve> axis(new GLine(ends[0], ends[1]));
    auto* driver = new StructColumnCurveDriver(options.columnType);
    // The driver must belong to the column before the curve, the rotation and the levels are set
    // through it.
    column->addOrClearStructColumnCurveDriver(driver);
    driver->setCurve(column, std::move(axis), false, true);
    driver->setRotation(column, angle, false);
    // Only an existing column has levels and offsets to carry over; a new one keeps the defaults
    // of the driver.
    for (int end = 0; options.createFromLive && end < 2; ++end) {
        driver->setRefLevelId(column, end, options.refLevelIds[end]);
        driver->setStoredRefLevelOffset(column, end, options.refOffsets[end]);
    }
    column->clearFamilyRefs();
    column->addRef(new FamilyCurveRef(ElementId()));
    // A failure here is only reported; the driver is complete and is returned all the same.
    if (DLLAccess_Trussel::getInstance().addColumnEndCell(column))
        A_WARN("Slanted column end geometry cell not added on slanted column creation");
    return driver;
}

void StructColumnCurveDriver::setColumnType(FamilyInstance* column, SlantedOrVericalColumnType::Enum type) {
    column->preTouch();
    m_type = type;
    column->markAtomTouched(AtomType::Param, SLANTED_COLUMN_TYPE_PARAM);
}

// The lean from the vertical: 0 for an upright axis, a quarter of pi for the direction (1, 0, 1).
// It is also 0 if the curve is not a line.
double StructColumnCurveDriver::getOrientationAngle() const {
    const auto* axis = asKindOf<const GLine>(getCurve());
    return axis ? vecAngle({0, 0, 1}, axis->getDirection()) : 0.0;
}

void StructColumnCurveDriver::visitEmbeddedCells(CellInterfaceVisitor& visitor) const {
    if (!visitor.isStopped())
        visitor.visit(m_attachmentData);
    // Asked again, because the first visit may have stopped the visitor.
    if (!visitor.isStopped())
        m_attachmentData.visitEmbeddedCells(visitor);
}

// ---- The frame -----------------------------------------------------------------------------------------------------

Err StructColumnCurveDriver::computeTrfFromLine(const FamilyInstance* column, Trf* trf, Arr<Atom>* parents) const {
    // The frame is derived from the end planes, so it must be computed after both of them. A
    // vertical column has further parents, one for the whole and one for each end.
    if (parents) {
        const ElementId id = column->getId();
        parents->append(Atom(AtomType::ColumnEndPlane, id, 0));
        parents->append(Atom(AtomType::ColumnEndPlane, id, 1));
        if (isVerticalColumn()) {
            parents->append(Atom(AtomType::VerticalColumn, id));
            parents->append(Atom(AtomType::VerticalColumnEnd, id, 0));
            parents->append(Atom(AtomType::VerticalColumnEnd, id, 1));
        }
    }
    return StructCurveDriverBase::computeTrfFromLine(column, trf, parents);
}

Err StructColumnCurveDriver::setCurveDriverTrfVecs(const FamilyInstance* column, const XYZ* x, const XYZ* y,
                                                   const XYZ* z, Trf& trf) const {
    XYZ origin = m_endPlanes[0].getOrigin();
    // Drivers of version 0 place the origin at the start of the unshifted centre curve; later ones
    // use the origin of the base plane.
    if (m_version == 0) {
        Owner<GCurve> axis;
        if (getCenterCurve(column, axis, VCurveShiftDir::None, HCurveShiftDir::None) || !axis)
            return A_WARNED(Err_Failure, "Can't get shifted curve");
        origin = axis->getEnd(0);
    }
    // The order is a rotation of the three axes, so a right-handed frame stays right-handed. A
    // null vector leaves that axis of the transform as it was.
    const XYZ* axes[] = {y, z, x};  // the length of a member corresponds to the height of a column
    for (int i = 0; i < 3; ++i)
        if (axes[i])
            trf.setVec(i, *axes[i]);
    trf.setOrigin(origin);
    return Err_Success;
}

Err StructColumnCurveDriver::getDirCurveBegDir(const FamilyInstance* column, XYZOut direction) const {
    // Follows the end planes rather than the line. If their origins coincide there is no
    // direction, and the base class decides.
    XYZ along = m_endPlanes[1].getOrigin() - m_endPlanes[0].getOrigin();
    if (vecUnit(&along))
        return StructCurveDriverBase::getDirCurveBegDir(column, direction);
    direction = along;
    return Err_Success;
}

Err StructColumnCurveDriver::getComputedSketchPlaneParams(const FamilyInstance* column, XYZOut origin,
                                                          XYZOut normal) const {
    if (!column)
        return Err_InvalidInput;
    if (!getCurve())
        return Err_Failure;
    // Both outputs are optional and are tested before they are written.
    if (origin)
        origin = getCurve()->getEnd(0);
    if (!normal)
        return Err_Success;
    const XYZ* direction = getDirVec();
    XYZ along = direction ? *direction : XYZ();
    if (vecUnit(&along))
        return A_WARNED(Err_Failure, "No meaningful dir vec");
    // An upright axis has no horizontal part from which a normal could be derived, so a fixed one
    // is used.
    if (vecIsNull2d(along)) {
        normal = XYZ(0, 1, 0);
        return Err_Success;
    }
    // This normal is at right angles to the axis, lies in the vertical plane through it and points
    // upwards. The direction (0.6, 0, 0.8) gives (-0.48, 0, 0.36), which becomes (-0.8, 0, 0.6) at
    // unit length.
    normal = XYZ(-along.z * along.x, -along.z * along.y, along.x * along.x + along.y * along.y).unit();
    return Err_Success;
}

// ---- The planes at the ends ----------------------------------------------------------------------------------------

Err StructColumnCurveDriver::setEndPlane(FamilyInstance* column, int end, const XYZ& origin, const XYZ& normal) {
    if (!isEnd(end))
        return A_WARNED(Err_Failure, "Inappropriate input for setEndPlane");
    // The same plane again is not a change, and the column is not touched. Otherwise preTouch must
    // come before the write.
    if (vecAlmostEqual(origin, m_endPlanes[end].getOrigin()) && vecAlmostEqual(normal, m_endPlanes[end].getNorm()))
        return Err_Success;
    column->preTouch();
    return m_endPlanes[end].setArbitraryPlane(normal, origin);
}

Err StructColumnCurveDriver::getEndPlaneNorm(int end, XYZ* normal) const {
    if (!isEnd(end) || !normal)
        return A_WARNED(Err_Failure, "Inappropriate input for getEndPlaneNorm");
    *normal = m_endPlanes[end].getNorm();
    return Err_Success;
}

Err StructColumnCurveDriver::getEndPlaneOrigin(int end, XYZ* origin) const {
    if (!isEnd(end) || !origin)
        return A_WARNED(Err_Failure, "Inappropriate input for getEndPlaneOrigin");
    *origin = m_endPlanes[end].getOrigin();
    return Err_Success;
}

// These are the origins of the end planes, not the ends of the line. The second is read only if
// the first succeeded.
Err StructColumnCurveDriver::getGeometryEnds(XYZ (&ends)[2]) const {
    const Err err = getEndPlaneOrigin(0, &ends[0]);
    return err ? err : getEndPlaneOrigin(1, &ends[1]);
}

// ---- Changes of the line -------------------------------------------------------------------------------------------

StructColumnCurveDriver::SectionFrame StructColumnCurveDriver::getSectionFrame() const {
    XYZ ends[2];
    if (getEnds(&ends[0], &ends[1]) || vecIsNull2d(ends[1] - ends[0]))
        return {true, 0.5 * M_PI};
    return {false, std::atan2(ends[0].y - ends[1].y, ends[0].x - ends[1].x)};
}

// Wraps an edit of the line. The ends, the frame and the rotation are recorded first, then `edit`
// runs, and the differences decide what has to be corrected or marked. `edit` must call the base
// class, as the overrides here would come back to this function. If it fails, nothing more is
// done.
template <class Edit>
Err StructColumnCurveDriver::editLine(Element* column, bool touch, bool turnsSection, Edit edit) {
    const EarlierCalls::Whole call(touch ? column->getDocument() : nullptr);
    XYZ before[2], after[2];
    const bool hadLine = !getEnds(&before[0], &before[1]);
    const SectionFrame former = getSectionFrame();
    const double rotation = getRotation();
    if (const Err err = edit())
        return err;
    // Otherwise the section would turn with the slant. A column that becomes slanted or vertical always keeps it.
    const SectionFrame frame = getSectionFrame();
    auto* inst = asKindOf<FamilyInstance>(column);
    // Reduces the change to at most half a turn either way. If the top moves from (3, 0) to (0, 3)
    // over a base at (0, 0), the frame goes from pi to -pi / 2; the change of -3/2 pi is reduced
    // to pi / 2 and added to the rotation.
    const double change = std::remainder(frame.angle - former.angle, 2 * M_PI);
    if (inst && hadLine && (!turnsSection || frame.isUpright != former.isUpright) && std::abs(change) > kVecTolerance &&
        getRotation() == rotation)
        if (const Err err = setRotation(inst, rotation + change, false))
            return err;
    bool hasMoved = false;
    if (touch && hadLine && !getEnds(&after[0], &after[1]))
        for (int end = 0; end < 2; ++end)
            if (!vecAlmostEqual(before[end], after[end])) {
                column->markAtomTouched(AtomType::ColumnEndMoved, end);
                hasMoved = true;
            }
    const ADocument* doc = column->getDocument();
    // Not done during regeneration, and only for columns that use offset positions.
    if (hasMoved && inst && inst->useOffsetPos() && doc && !doc->getRegenStepRepository()->isRegenerating())
        measureAfterMoves(inst);  // other grids may be closer now
    return Err_Success;
}

Err StructColumnCurveDriver::setLineEnds(Element* column, const XYZ& start, const XYZ& end, bool touch) {
    return editLine(column, touch, false,
                    [&] { return StructCurveDriverBase::setLineEnds(column, start, end, touch); });
}
Err StructColumnCurveDriver::setLineEnd(Element* column, int end, const XYZ& point, bool touch) {
    return editLine(column, touch, false, [&] { return StructCurveDriverBase::setLineEnd(column, end, point, touch); });
}
Err StructColumnCurveDriver::setCurveEndParam(Element* column, int end, double param, bool touch) {
    return editLine(column, touch, false,
                    [&] { return StructCurveDriverBase::setCurveEndParam(column, end, param, touch); });
}
Err StructColumnCurveDriver::setCurveEndParams(Element* column, double start, double end, bool touch) {
    return editLine(column, touch, false,
                    [&] { return StructCurveDriverBase::setCurveEndParams(column, start, end, touch); });
}
Err StructColumnCurveDriver::changeLineVec(Element* column, const XYZ& vector, bool touch) {
    return editLine(column, touch, false, [&] { return StructCurveDriverBase::changeLineVec(column, vector, touch); });
}
// A transform may turn the line and the section together, so a change of direction in plan is not
// taken back here, unless the column becomes slanted or vertical by it.
Err StructColumnCurveDriver::transformCurve(Element* column, const Trf& trf, bool touch) {
    return editLine(column, touch, true, [&] { return StructCurveDriverBase::transformCurve(column, trf, touch); });
}

// Both ends count as moved here, without a comparison of their positions.
void StructColumnCurveDriver::touchWholeCurveAtoms(Element* column) const {
    StructCurveDriverBase::touchWholeCurveAtoms(column);
    column->markAtomTouched(AtomType::ColumnEndMoved, 0);
    column->markAtomTouched(AtomType::ColumnEndMoved, 1);
}

// ---- Dragging ------------------------------------------------------------------------------------------------------

void StructColumnCurveDriver::reserveTagsIfNecessary(FamilyInstance* column) {
    // A tag of -1 has not been reserved yet. Existing tags are kept, so further calls change
    // nothing and references to the tags stay valid.
    for (int* tag : {&m_tagBottomDragCtrl, &m_tagTopDragCtrl}) {
        if (*tag != -1)
            continue;
        column->preTouch();
        *tag = column->getGeomTableForWrite().reserveId();
    }
}

int StructColumnCurveDriver::findDraggedEnd(int tag) const {
    // -1 is ruled out first; otherwise it would match a tag that has not been reserved and be
    // taken for an end.
    return tag == -1 ? -1 : tag == m_tagBottomDragCtrl ? 0 : tag == m_tagTopDragCtrl ? 1 : -1;
}

// However it is measured, an end is at the end of the line.
Err StructColumnCurveDriver::getUnderlyingRefPlane(const FamilyInstance* column, const SegInPlaneRef& ref,
                                                   const double* normal, const Plane*, Plane* plane,
                                                   Arr<Atom>* parents) const {
    const GeomRef* picked = ref.getDefiningGeomRef();
    // Only geometry of the instance itself can carry these tags; a tag within the symbol belongs
    // to another numbering.
    const int end = picked && !picked->isInSymbol() ? findDraggedEnd(picked->getGeomTag()) : -1;
    if (end < 0 || !getCurve())
        return Err_NotApplicable;
    // The caller may ask for the parents alone, without a plane. If a plane is wanted, its normal
    // must be given.
    if (parents)
        parents->append(Atom(AtomType::CurveEnd, column->getId(), end));
    if (!plane)
        return Err_Success;
    return normal ? plane->setArbitraryPlane(XYZ(normal), getCurve()->getEnd(end)) : Err_Failure;
}

void StructColumnCurveDriver::createControls(const Element* element, ADocument* doc, Arr<ElementId>* created,
                                             ElementId viewId, const GView* view,
                                             RestrictTempElemCreation restriction) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    if (!column || column->getStructType() != StructuralType::Column)
        return;
    // The flags forbid single controls: 2 the one at the base, 4 the one at the top, and 16 both
    // drag controls.
    constexpr unsigned noEnd[] = {2, 4}, noDragging = 16;
    constexpr int dragCommands[] = {49771, 49770};
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const DBView* shownIn = doc->getElementAs<DBView>(viewId);
    const auto finish = [&](Element* control) {
        if (control)
            finishCreatingControl(control, doc, created, viewId);
    };
    // End controls and drag controls exist for slanted columns only. The control of the location
    // line below is also made for other columns.
    for (int end = 0; isSlantedColumn() && end < 2; ++end)
        if (!(restriction.flags & noEnd[end]))
            finish(structure.createEndControl(doc, column->getId(), end));
    for (int end = 0; isSlantedColumn() && !(restriction.flags & noDragging) && end < 2; ++end)
        finish(structure.createDragControl(doc, shownIn, column->getId(), dragCommands[end]));
    if (const FamInstUserData* data = column->getFamInstUserData())
        data->createLocationLineControl(doc, view, column->getId(), viewId, created);
}

Err StructColumnCurveDriver::getAllowedMovePlaneForJoinDragControl(const Element* element, int end, const DBView* view,
                                                                   double* point, double* normal, bool*) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    const auto* axis = asKindOf<const GLine>(getCurve());
    if (!column || column->getCurveDriver() != this || !view || !isEnd(end) || !axis)
        return A_WARNED(Err_InvalidInput, "Bad Args");
    if (point)
        XYZOut{point} = axis->getEnd(end);
    if (!normal)
        return Err_Success;
    // In plan and other views that are not vertical, an end moves in the horizontal plane.
    XYZ across(0, 0, 1);
    // In a vertical view, a slanted column's end moves in the vertical plane through its axis: the
    // direction (0.6, 0, 0.8) gives the normal (0, -1, 0). An upright axis defines no such plane,
    // so the normal is taken from the view instead.
    if (isVerticalModelView(view) &&
        (column->isCurveDrivenColumnVertical() || vecCrossUnit(axis->getDirection(), {0, 0, 1}, &across)))
        view->getViewDirections(nullptr, nullptr, &across);
    XYZOut{normal} = across;
    return Err_Success;
}

Err StructColumnCurveDriver::getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    A_ASSERT(column && column->getCurveDriver() == this);
    if (!column || !isEnd(index))
        return StructCurveDriverBase::getAppropriatePick(element, index, pick);
    Owner<Pick> found(new Pick);
    // The ends 0 and 1 correspond to the predefined references 0 and 2, as in getEndPredefRef.
    // `pick` is replaced only if the conversion succeeds.
    if (!column->convertGeomRefToPick(GeomRef(column->getId(), index == 0 ? 0 : 2, true, -1), found.get()))
        return Err_Failure;
    *pick = std::move(found);
    return Err_Success;
}
