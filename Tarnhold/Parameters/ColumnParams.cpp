// Parameters specific to columns: slanted or vertical, and how their ends meet the elements they are attached to.
#include "CurveDrivers/SlantedColumnUtil.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Parameters/InstanceParam.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

using Param = InstanceParam;
using Value = InstanceParam::Value;
using End = FamInstBaseOrTop;

// ---- Vertical or slanted -----------------------------------------------------------------------------------------

bool canLean(const FamilyInstance& column) {
    // The family may be missing, which rules the column out. An in-place family is accepted only
    // if the column is already driven by a curve.
    const Family* family = column.getFamInstFamily();
    return FamilyInstance::getStructTypeFromSymbol_(column.getMasterFamilySymbol(), &column) ==
               StructuralType::Column &&
           !column.isDummy() && family && (!family->isInPlace() || column.isCurveDrivenColumn());
}

// writeType picks between these two: the first when a change to vertical is refused, the second
// when a change to a slanted type is refused.
constexpr FailureDefinitionId kStillLeans{"6C1F0A52-93B7-4E0D-8A64-D15B7E29C3F8"},
    kHeldAtBothEnds{"E2947D1B-50C6-4F3A-B7D8-09A6F41C85E3"};
const RegisterFailureDefinition kRefusals[] = {
    defineFailure(kStillLeans, FailureSeverity::Error, {"String_Family_ColumnStillLeans"}),
    defineFailure(kHeldAtBothEnds, FailureSeverity::Error, {"String_Family_ColumnHeldAtBothEnds"})};

Value readType(const FamilyInstance& column) {
    const StructColumnCurveDriver* driver = column.getStructColumnCurveDriver();
    // A column without a curve driver reads as 0. Only 1 and 2 are passed on, so a driver that
    // reports 3, for example, also reads as 0.
    const int type = driver ? driver->getColumnType() : 0;
    return Param::give(type == 1 || type == 2 ? type : 0);
}
Err writeType(FamilyInstance* column, const ParameterValue& value) {
    using Type = SlantedOrVericalColumnType;
    const auto type = static_cast<Type::Enum>(value.asInteger());
    if (!canLean(*column))
        return Err_NotApplicable;
    // Asked before anything is converted, so a refused style leaves the column as it was. The user
    // gets a posted failure, and the caller gets an error code.
    if (!SlantedColumnUtil::isColumnStyleAcceptable(column, type)) {
        const bool isUpright = type == Type::CT_Vertical;
        column->getDocument()->postFailure(Owner<FailureMessage>(
            new FailureMessage(isUpright ? kStillLeans : kHeldAtBothEnds, kvo::Set<ElementId>{column->getId()})));
        return Err_Failure;
    }
    // Every style other than vertical takes the same conversion, which is not told which slanted
    // style is wanted. An error ends the change before the style is stored.
    if (const Err err = type == Type::CT_Vertical ? StructColumnCurveDriver::convertSlantedColumnToVertical(column)
                                                  : StructColumnCurveDriver::convertVerticalColumnToSlanted(column))
        return err;
    // The driver is fetched only now, because the conversion may have changed whether the column
    // has one. If it has, the exact style is recorded in it. If not, there is nowhere to record it
    // and the change still counts as done.
    if (StructColumnCurveDriver* driver = column->getStructColumnCurveDriverForWrite())
        driver->setColumnType(column, type);
    return Err_Success;
}

// ---- The ends ----------------------------------------------------------------------------------------------------

template <End::Enum E>
bool isHeldByBeam(const FamilyInstance& column) {
    const StructColumnCurveDriver* driver = column.getStructColumnCurveDriver();
    return driver && driver->isDrivenByBeam(&column, E);
}
template <End::Enum E>
bool isHeld(const FamilyInstance& column) {
    const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(&column, E);
    // If there is an attachment, it alone decides, and a beam is considered only without one. A
    // dormant attachment still counts for an ordinary column but not for a curve-driven one.
    // Example: a curve-driven column with a dormant attachment at its top is not held there, even
    // if a beam drives that end, so isCutFreely lists its cut style and extension.
    return attachment ? !column.isCurveDrivenColumn() || !attachment->isDormant() : isHeldByBeam<E>(column);
}
template <End::Enum E>
bool isTreated(const FamilyInstance& column) {
    // Both conditions are needed: a dormant attachment on a curve-driven column makes isHeld false
    // although a beam may drive the end.
    return isHeld<E>(column) && isHeldByBeam<E>(column);
}
template <End::Enum E>
bool isCutFreely(const FamilyInstance& column) {
    return column.isCurveDrivenColumn() && !isHeld<E>(column);
}

template <End::Enum E>
Value readAttached(const FamilyInstance& column) {
    return Param::give(column.isAttached(E, true));
}
template <End::Enum E>
bool mayAdjust(const FamilyInstance& column) {
    // Stricter than the listing, which asks isHeld: a row can be shown for an end and still not be
    // open to change.
    return column.isAttachedAndActive(E, true);
}

template <End::Enum E>
Value readJustification(const FamilyInstance& column) {
    // Only a placeholder. For an end that is not attached, the error code goes to giveUnless in
    // place of a successful read, so -1 is not meant as a justification.
    int justification = -1;
    const Err err = column.isAttached(E, true) ? column.getColAttachJustification(&justification, E) : Err_Failure;
    return Param::giveUnless(err, justification);
}
template <End::Enum E>
Err writeJustification(FamilyInstance* column, const ParameterValue& value) {
    return column->setColAttachJustification(value.asInteger(), E);
}

template <End::Enum E>
Value readOffset(const FamilyInstance& column) {
    double offset = 0.0;
    // Checked first, so that 0.0 is not shown as the offset of an end that has no attachment.
    if (!column.isAttached(E, true))
        return Value();
    const Err err = column.getAttachOffset(&offset, E);
    return Param::giveUnless(err, offset);
}
template <End::Enum E>
Err writeOffset(FamilyInstance* column, const ParameterValue& value) {
    // The value goes on as a double in the form it arrived, and the column's own error code is
    // returned to the caller.
    return column->setAttachOffset(value.asDouble(), E);
}

constexpr Param kKinds[] = {
    {.id = SLANTED_COLUMN_TYPE_PARAM, .isListed = canLean, .read = readType, .write = writeType, .mayChange = canLean},
};

constexpr auto kBase = End::Base, kTop = End::Top;
// Base and top have the same rows, so a change to one end usually belongs in the other too. The
// rows for attachment require isHeld and those for cut style and extension require its opposite,
// so one end never lists both groups. A column that is neither held nor curve-driven lists none of
// them.
constexpr Param kEnds[] = {
    {.id = SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE, .isListed = isTreated<kBase>},
    {.id = COLUMN_BASE_ATTACHED_PARAM, .isListed = isHeld<kBase>, .read = readAttached<kBase>},
    {.id = COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM,
     .isListed = isHeld<kBase>,
     .read = readJustification<kBase>,
     .write = writeJustification<kBase>,
     .mayChange = mayAdjust<kBase>},
    {.id = COLUMN_BASE_ATTACHMENT_OFFSET_PARAM,
     .isListed = isHeld<kBase>,
     .read = readOffset<kBase>,
     .write = writeOffset<kBase>,
     .mayChange = mayAdjust<kBase>},
    {.id = SLANTED_COLUMN_BASE_CUT_STYLE, .isListed = isCutFreely<kBase>},
    {.id = SLANTED_COLUMN_BASE_EXTENSION, .isListed = isCutFreely<kBase>},
    {.id = SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP, .isListed = isTreated<kTop>},
    {.id = COLUMN_TOP_ATTACHED_PARAM, .isListed = isHeld<kTop>, .read = readAttached<kTop>},
    {.id = COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM,
     .isListed = isHeld<kTop>,
     .read = readJustification<kTop>,
     .write = writeJustification<kTop>,
     .mayChange = mayAdjust<kTop>},
    {.id = COLUMN_TOP_ATTACHMENT_OFFSET_PARAM,
     .isListed = isHeld<kTop>,
     .read = readOffset<kTop>,
     .write = writeOffset<kTop>,
     .mayChange = mayAdjust<kTop>},
    {.id = SLANTED_COLUMN_TOP_CUT_STYLE, .isListed = isCutFreely<kTop>},
    {.id = SLANTED_COLUMN_TOP_EXTENSION, .isListed = isCutFreely<kTop>},
};

}  // namespace

// Both arrays have static storage, so the tables can refer to them for the whole run of the
// program. The conditions are evaluated per column, not when the tables are set up.
constinit const InstanceParam::Table InstanceParam::s_ofColumns = kKinds, InstanceParam::s_ofColumnEnds = kEnds;
