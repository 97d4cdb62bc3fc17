// Converts columns between two levels into slanted columns along a line, and back. Their ends keep their heights above
// their levels.
#define A_SOURCE "Elem\\StructColumnCurveDriver"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Formex/Geometry.h"
#include "Formex/PlaneTools.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GLine.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Trussel/DLLAccess_Trussel.h"

#include <cmath>

namespace {

// While this is on, a column that becomes vertical keeps its curve driver, and
// convertSlantedColumnToVertical skips the removal of joins and the rebuilding of level
// references.
DebugModes::DebugMode s_verticalColumns("EnableCurveDrivenVerticalColumns", DebugModeCategory::Behavior,
                                        "Add Curve Driver to vertical columns (column type parameter = CT_Vertical).");

// Null if the column isn't in a document or the id isn't that of a level. Callers use this as the
// test for a usable level.
const Level* findLevel(const FamilyInstance* column, ElementId id) {
    const ADocument* doc = column->getDocument();
    return doc ? doc->getElementAs<Level>(id) : nullptr;
}

// A vertical column moves with the grids as a whole, a slanted one end by end.
void passOnMovesWithGrids(FamilyInstance* column) {
    // Both ends get the one setting of the vertical column. takeMovesWithGrids combines them
    // again, so converting there and back keeps it.
    const IntegerParameterValue moves(column->useOffsetPos());
    if (column->setParameterValue(INSTANCE_MOVE_BASE_WITH_GRIDS, &moves))
        A_WARN_SEVERITY(5, "Unable to convert Move with Grids into Move Base with Grids");
    if (column->setParameterValue(INSTANCE_MOVE_TOP_WITH_GRIDS, &moves))
        A_WARN_SEVERITY(5, "Unable to convert Move with Grids into Move Top with Grids");
}
// Beams refer to a vertical column, but are joined to a slanted one as curves.
void joinBeamsToLine(FamilyInstance* column) {
    ADocument* doc = column->getDocument();
    Arr<EndInfo> ends;
    FamInstCurveDriver::getStructJoinChildren(doc, column, ends);
    Arr<ElementId> beams;
    for (const EndInfo& info : ends)
        if (auto* beam = doc->getElementAs<FamilyInstance>(info.getElementId());
            beam->getStructType() == StructuralType::Beam && beam->getStructRef(info.getEnd()) == column->getId()) {
            // An invalid id clears the reference to the column, so that the beam is held by the
            // join to the line alone.
            beam->addStructRef(ElementId(), info.getEnd());
            beams.append(info.getElementId());
        }
    // Joining waits until the references of all the beams are cleared, and is done in one call.
    if (!beams.empty())
        autoJoin(doc, false, beams);
}

// Needs the column's driver and its joins, so it must run before they are removed. A beam that
// only passes the column isn't included, and one attached with both ends appears twice.
Arr<EndInfo> findBeamsOnLine(const FamilyInstance& column) {
    Arr<EndInfo> ends;
    kvo::Set<ElementId> joined;
    column.getCurveDriver()->addJoinedElemIds(&joined);
    for (const ElementId id : joined)
        if (const auto* beam = column.getDocument()->getElementAs<FamilyInstance>(id);
            beam && beam->getStructType() == StructuralType::Beam)
            for (const int end : {0, 1})
                if (beam->getCurveDriver()->isAttachedAtEndTo(end, column.getId()))
                    ends.append(EndInfo(id, end));
    return ends;
}

// A named function, because callLater takes it as a template argument.
void join(FamilyInstance* beam) { autoJoin(beam->getDocument(), false, {beam->getId()}); }

// Moves the beams to the vertical column and joins them to it.
void joinBeamsToUprightColumn(ADocument* doc, const Arr<EndInfo>& ends, const XYZ& base) {
    for (const EndInfo& info : ends) {
        auto* beam = doc->getElementAs<FamilyInstance>(info.getElementId());
        // The end moves sideways onto the column's axis and keeps its height: with a base of (4,
        // 0, 0), an end at (4.2, 0, 10) goes to (4, 0, 10).
        const XYZ at = beam->getCurveDriver()->getCurve()->getEnd(info.getEnd());
        CDUtil::setLineEnd(beam, info.getEnd(), {base.x, base.y, at.z});
        // The join is put off, so it doesn't run while other ends have yet to be moved.
        callLater<join>(*beam);
    }
}
void takeMovesWithGrids(FamilyInstance* column) {
    const Owner<ParameterValue> top = column->getParameterValue(INSTANCE_MOVE_TOP_WITH_GRIDS);
    const Owner<ParameterValue> base = column->getParameterValue(INSTANCE_MOVE_BASE_WITH_GRIDS);
    // One end that moves with the grids is enough for the whole column: top 1 and base 0 give
    // true. If either value is missing or isn't an integer, the column's setting stays as it is.
    if (top && top->isInteger() && base && base->isInteger())
        column->setUseOffsetPos(top->asInteger() || base->asInteger());
    for (const ElementId param : {INSTANCE_MOVE_TOP_WITH_GRIDS, INSTANCE_MOVE_BASE_WITH_GRIDS})
        column->getIntParamsForWrite().removeParam(param);
}

}  // namespace

bool StructColumnCurveDriver::areCurveDrivenVerticalColumnsEnabled() { return s_verticalColumns; }

Err StructColumnCurveDriver::convertVerticalColumnToSlanted(FamilyInstance* column) {
    if (!column)
        return Err_InvalidInput;
    // The column's type has the final height, and its line is at the current position.
    const EarlierCalls::Whole call(column->getDocument());
    // A column that already has a driver keeps its line, and one without a computed symbol gets
    // none. Both still go through the steps below.
    if (!column->getStructColumnCurveDriver() && column->getStructType() == StructuralType::Column &&
        column->getComputedSymbol()) {
        StructColumnCurveDriverCreationOptions options;
        options.createFromLive = true;
        if (!create(column, options))
            return Err_Failure;
    }
    DLLAccess_Trussel::getInstance().onColumnConverted(column, -1);
    passOnMovesWithGrids(column);
    // The line may not have been created above, and beams can only be joined to an existing one.
    if (column->getDocument() && column->isCurveDrivenColumn())
        joinBeamsToLine(column);
    return Err_Success;
}

// Removes the joins first. If that fails, the column stays unchanged.
Err StructColumnCurveDriver::convertSlantedColumnToVertical(FamilyInstance* column) {
    if (!column || column->getStructType() != StructuralType::Column)
        return Err_Failure;
    const EarlierCalls::Whole call(column->getDocument());
    const bool keepsDriver = areCurveDrivenVerticalColumnsEnabled();
    StructColumnCurveDriver* driver = column->getStructColumnCurveDriverForWrite();
    if (!keepsDriver && !driver)
        return Err_Failure;
    // The beams must be noted before the loop below detaches them, because they are found through
    // these joins.
    const Arr<EndInfo> beams = !keepsDriver && column->getDocument() ? findBeamsOnLine(*column) : Arr<EndInfo>();
    for (int end = 0; !keepsDriver && end < 2; ++end)
        if (const Err err = driver->detachFromJoinedElems(column, end, false, false))
            return err;

    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    structure.onColumnConverted(column, 0);
    structure.onColumnConverted(column, 1);
    takeMovesWithGrids(column);
    if (keepsDriver)
        return Err_Success;

    // The start, the rotation and the offsets must be read before the driver is cleared further
    // down.
    const XYZ base = driver->getStart();
    // The rotation becomes a horizontal direction by turning the x axis about the vertical: 0
    // gives (1, 0, 0), half a turn (-1, 0, 0).
    const XYZ direction = rotatePtAboutAxis({1, 0, 0}, XYZ(), {0, 0, 1}, driver->getRotation());
    Owner<FamilyRef> levels[2];
    // The offsets are measured on the line as it is now, not taken from the stored values. This is
    // what keeps the heights of the ends.
    for (int end = 0; end < 2; ++end)
        levels[end] = Owner<FamilyRef>(
            new FamilyLevelRef(driver->getRefLevelId(end), driver->getRefLevelOffset(column, end), ElementId()));
    column->clearFamilyRefs();
    // The base's level is added first, then the top's. The column takes over both references.
    for (Owner<FamilyRef>& level : levels)
        column->addRef(level.release());
    column->setRefDir(direction, true);
    column->addOrClearStructColumnCurveDriver(nullptr);
    column->markAtomTouched(AtomType::Param, SLANTED_COLUMN_TYPE_PARAM);
    column->setInstanceOrigin(base, !column->isWorkPlaneBasedInst());
    // Comes after the driver is gone, so that the beams meet the vertical column and not its
    // former line.
    joinBeamsToUprightColumn(column->getDocument(), beams, base);
    if (structure.removeColumnTrimCell(column))
        A_WARN("Unable to clean up geometry trimming cell when converting column to vertical");
    for (const int end :
         {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top})  // only slanted columns can be tangent to their target
        if (ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(column, end);
            attachment && attachment->getJustification() == ColumnAttachmentJustification::Tangent)
            attachment->setJustification(ColumnAttachmentJustification::Maximum);
    // The conversion counts as done only if no curve driver is left.
    return column->getCurveDriver() ? Err_Failure : Err_Success;
}

void StructColumnCurveDriver::updateCurveForVerticalColumns(FamilyInstance* target, const FamilyInstance* source) {
    const StructColumnCurveDriver* from = source ? source->getStructColumnCurveDriver() : nullptr;
    XYZ ends[2];
    // getEnds returns zero on success, so the target changes only if the source's ends could be
    // read.
    if (target && target->isCurveDrivenColumnVertical() && from && !from->getEnds(&ends[0], &ends[1]))
        CDUtil::setLineEnds(target, ends[0], ends[1]);
}

// ---- Levels --------------------------------------------------------------------------------------------------------

void StructColumnCurveDriver::setRefLevelId(FamilyInstance* column, int end, ElementId level) {
    if (!isEnd(end))
        return;
    column->preTouch();
    m_refLevels[end] = level;
    // The column stays where it is and the offset is adapted to the new level: for an end at
    // height 12 and a level at 10, it becomes 2.
    if (findLevel(column, level) && getCurve())
        setStoredRefLevelOffset(column, end, getRefLevelOffset(column, end));
    else if (isVerticalColumn())
        moveEndToStoredOffset(column, end);
}

void StructColumnCurveDriver::setRefLevelId(FamilyInstance* column, int end, const FamilyLevelRef& level) {
    if (!isEnd(end))
        return;
    column->preTouch();
    m_refLevels[end] = level.getRefId();
    setStoredRefLevelOffset(column, end, level.getOffset());
    // Needed because setStoredRefLevelOffset returns early if the offset is the same, although the
    // level may differ. If the end has already been moved, this does nothing.
    moveEndToStoredOffset(column, end);
}

double StructColumnCurveDriver::getRefLevelOffset(const FamilyInstance* column, int end) const {
    if (!isEnd(end))
        return A_WARNED(0.0, "Bad input to getRefLevelOffset");
    const Level* level = findLevel(column, m_refLevels[end]);
    if (!level || !getCurve())
        return A_WARNED(0.0, "Can't find ref level or curve in Slanted Column");
    return getCurve()->getEnd(end).z - level->getElevation();
}

void StructColumnCurveDriver::setStoredRefLevelOffset(FamilyInstance* column, int end, double offset) {
    if (!isEnd(end) || m_refLevelOffsets[end] == offset)
        return;
    column->preTouch();
    m_refLevelOffsets[end] = offset;
    moveEndToStoredOffset(column, end);
}

// The line of a vertical column follows its levels; that of a slanted one only changes when edited.
void StructColumnCurveDriver::moveEndToStoredOffset(FamilyInstance* column, int end) {
    const Level* level = isVerticalColumn() && getCurve() ? findLevel(column, m_refLevels[end]) : nullptr;
    if (!level)
        return;
    const XYZ from = getCurve()->getEnd(end);
    const XYZ to(from.x, from.y, level->getElevation() + m_refLevelOffsets[end]);
    // Skipping a zero move keeps repeated calls from changing the column.
    if (!(to - from).isZero())
        CDUtil::setLineEnd(column, end, to);
}

Err StructColumnCurveDriver::setRefLevelOffset(FamilyInstance* column, int end, double offset, bool isRegenerating) {
    if (!column || !column->isCurveDrivenColumn())
        return A_WARNED(Err_Failure, "Trying to adjust end on something that is not a slanted column");
    if (!isEnd(end))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(column->getDocument());
    const Level* level = findLevel(column, m_refLevels[end]);
    const auto* axis = asKindOf<const GLine>(getCurve());
    if (!level || !axis)
        return Err_Failure;
    XYZ point = axis->getEnd(end);
    const double height = level->getElevation() + offset, rise = height - point.z;
    // A change within tolerance ends here, before any join is removed.
    if (std::fabs(rise) <= kVecTolerance)
        return Err_Success;
    const XYZ along = axis->getEnd(1) - axis->getEnd(0);
    // During regeneration the joins and the stored offset are left alone; only the line is
    // adjusted.
    if (!isRegenerating)
        if (const Err err = detachFromJoinedElems(column, end, true, false))
            return err;
    // An angle-driven column is lengthened along its line. For a line from (0, 0, 0) to (3, 0, 10)
    // and a new top height of 12, the rise is 2 and the top goes to (3.6, 0, 12). Otherwise it
    // goes straight up to (3, 0, 12) and the angle changes. The test of along.z prevents a
    // division by zero.
    if (m_type == SlantedOrVericalColumnType::CT_AngleDriven && std::fabs(along.z) > kVecTolerance)
        point += rise / along.z * along;
    else
        point.z = height;
    CDUtil::setLineEnd(column, end, point);
    // Stored after the line has moved, so that moveEndToStoredOffset finds the end already in
    // place.
    if (!isRegenerating)
        setStoredRefLevelOffset(column, end, offset);
    return Err_Success;
}
