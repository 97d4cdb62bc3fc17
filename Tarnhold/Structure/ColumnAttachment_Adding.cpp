// Attaches and detaches columns, including the cuts between column and target.
#define A_SOURCE "Elem\\ColumnAttachment"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/IsOneOf.h"
#include "Structure/ColumnAttachment.h"
#include "Structure/ColumnAttachmentSteps.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/CutStructureWithPlaneGStep.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"

#include <cmath>

namespace DebugModes {
// When on, isValidTarget_ no longer accepts an element for its foundation category, and
// addColumnAttachment_ leaves the target's own attachment data alone.
DebugMode DisableColumnAttachmentAllowToFoundations("DisableColumnAttachmentAllowToFoundations", 5,
                                                    "Disallow column top/bottom attachement to foundations");
}

// ---- What may be attached to what ----------------------------------------------------------------------------------

bool ColumnAttachment::isValidBaseOrTop_(int baseOrTop) {
    return baseOrTop == FamInstBaseOrTop::Base || baseOrTop == FamInstBaseOrTop::Top;
}

bool ColumnAttachment::isValidColumn_(const FamilyInstance* instance) {
    // Levels are required because the attachment moves an end by writing its offset from a level.
    return hasLevelRefs(instance, true) && isOneOf(instance->getCategoryId(), {OST_StructuralColumns, OST_Columns});
}

bool ColumnAttachment::isValidTarget_(const FamilyInstance* column, const Element* target) {
    // For a beam or brace the answer depends on whether the column is curve-driven, so it can't be
    // given without a column. For other targets a null column is treated as not curve-driven.
    if (!column && target && target->getCategoryId() == OST_StructuralFraming)
        throw ArgumentNullException(
            FunctionId(
                A_SOURCE, __LINE__,
                "bool __cdecl ColumnAttachment::isValidTarget_(const class FamilyInstance *,const class Element *)"),
            "Must specify the column if the target is a beam or brace");
    return isValidTarget_(column && column->isCurveDrivenColumn(), target);
}

// The first test that applies decides. Hosts are accepted by class, and family instances in the
// roof or floor category are treated like them. What is left at the end must be a reference plane
// that isn't vertical.
bool ColumnAttachment::isValidTarget_(bool columnIsCurveDriven, const Element* target) {
    if (!target)
        return false;
    if (asKindOf<const RoofBase>(target) || asKindOf<const CeilingAndFloor>(target) ||
        asKindOf<const HostInfill>(target))
        return true;
    const ElementId category = target->getCategoryId();
    if (asKindOf<const FamilyInstance>(target) && isOneOf(category, {OST_Roofs, OST_Floors}))
        return true;
    if (category == OST_StructuralFraming)
        return !columnIsCurveDriven;  // leaning columns are joined to beams instead
    // With the debug mode on, a foundation falls through to the plane test and is refused there,
    // unless it was already accepted by class above.
    if (category == OST_StructuralFoundation && !DebugModes::DisableColumnAttachmentAllowToFoundations)
        return true;
    Plane plane;
    const auto* datum = asKindOf<const RefPlane>(target);
    if (!datum || datum->getDatumPlane(&plane, nullptr, nullptr) != Err_Success)
        return false;
    // The z of the unit normal is the sine of the plane's angle to the vertical: 0 for a vertical
    // plane, 0.5 for one 30 degrees off it, 1 for a horizontal one. A nearly vertical plane gives
    // a column no usable height to end at. The sign is dropped because the normal may point up or
    // down, and a normal that can't be made unit length is refused.
    XYZ normal = plane.getNorm();
    return vecUnit(&normal) == Err_Success && std::fabs(normal.z) > kTenthOfDegree;
}

// ---- Attachments of a column ---------------------------------------------------------------------------------------

namespace {

// Returns the first attachment for which `matches` is true, or null. Cells with the same sort key
// form one range, so the column's other cells aren't visited. A callback that returns false for
// each attachment turns this into a loop over them, which several callers below use. The range is
// read once, so `matches` must not add or remove cells of the column. The column must not be null.
template <class Matches>
const ColumnAttachment* findAttachment(const FamilyInstance* column, Matches matches) {
    const CellList& cells = column->getCells();
    int begin = 0, end = 0;
    cells.getBeginAndEnd(ColumnAttachment::getCellSortKeyStatic(), &begin, &end);
    for (int i = begin; i < end; ++i)
        if (const auto* attachment = asKindOf<const ColumnAttachment>(cells.getCellByIndex(i)))
            if (matches(*attachment))
                return attachment;
    return nullptr;
}

}  // namespace

const ColumnAttachment* ColumnAttachment::getColumnAttachment_(const FamilyInstance* column, int baseOrTop) {
    return findAttachment(column, [&](const ColumnAttachment& one) { return one.m_baseOrTop == baseOrTop; });
}
// If both ends have the same target, this finds the one that comes first in the cell order. Code
// that must reach both has to go by end, as removeColumnAttachment_ does.
const ColumnAttachment* ColumnAttachment::getColumnAttachment_(const FamilyInstance* column, ElementId targetId) {
    return findAttachment(column, [&](const ColumnAttachment& one) { return one.m_targetId == targetId; });
}

bool ColumnAttachment::isNotAttachedAt_(const FamilyInstance* column, int baseOrTop) {
    return !getColumnAttachment(column, baseOrTop);
}
// The target must not be null.
bool ColumnAttachment::isNotAttachedTo_(const FamilyInstance* column, const Element* target) {
    return !getColumnAttachment(column, target->getId());
}

void ColumnAttachment::addTargetIds(const FamilyInstance* column, kvo::Set<ElementId>* ids) {
    // The comma expression inserts the id and then yields false, so the search goes on to the
    // other end. A target shared by both ends is in the set once.
    findAttachment(column, [&](const ColumnAttachment& one) { return ids->insert(one.m_targetId), false; });
}

void ColumnAttachment::addGoodSymbolStepParents(const FamilyInstance* column, Arr<Atom>* parents) {
    // Also yields false to visit both ends. With these atoms as parents, the choice of type waits
    // until the ends have been measured.
    findAttachment(column, [&](const ColumnAttachment& one) { return parents->append(one.getAtom()), false; });
}

bool ColumnAttachment::suppressColumnJoinCut(const Element* first, const Element* second) {
    if (!first || !second)
        return false;
    const auto isColumn = [](const Element* element) {
        return isOneOf(element->getCategoryId(), {OST_StructuralColumns, OST_Columns});
    };
    // The two elements may come in either order. Swapping puts a column first if there is one; the
    // test below covers the case where neither is. Only the local pointers change.
    if (!isColumn(first))
        std::swap(first, second);
    const auto* column = isColumn(first) ? asKindOf<const FamilyInstance>(first) : nullptr;
    const ColumnAttachment* attachment = column ? getColumnAttachment_(column, second->getId()) : nullptr;
    // A dormant end missed its target when last measured, so there is nothing to cut there. With
    // other justifications than Minimum, an end that meets its target may be cut.
    return attachment &&
           (attachment->m_dormant || attachment->m_justification == ColumnAttachmentJustification::Minimum);
}

// ---- Attaching -----------------------------------------------------------------------------------------------------

namespace {

void post(ADocument* doc, const FailureDefinitionId& id, const Element& column, const Element& target) {
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setRefsToShow({column.getId(), target.getId()});
    doc->postError(std::move(message));
}

// A family instance needs its own copy of the geometry before a cut can be applied to it, so this
// is called before the cut step is added. Other elements, such as sketched floors, are left as
// they are.
void makeCuttable(Element* element) {
    if (asKindOf<FamilyInstance>(element))
        addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(element, false);
}

// The style decides which element is cut, and the step is kept on that element. Hence the steps
// may end up on either side, and removeColumnAttachment has to look on both.
void addCuts(ADocument* doc, FamilyInstance* column, Element* target, bool isAtTop,
             ColumnAttachmentCutStyle::Enum style) {
    const bool isPlane = asKindOf<RefPlane>(target);
    if (style == ColumnAttachmentCutStyle::CutColumn) {
        makeCuttable(column);
        // A plane has no solid to subtract, so it needs a step that cuts by plane; a leaning
        // column at a beam is handled the same way. Otherwise the target itself cuts the column. A
        // column attached at its top lies below the target, hence Lower, and one attached at its
        // base lies above it, hence Upper.
        if (isPlane || (column->isCurveDrivenColumn() && target->getCategoryId() == OST_StructuralFraming))
            CutStructureWithPlaneGStep::addCutStructureWithPlaneGStep(column, target->getId(), true, isAtTop);
        else
            CutPairGStep::addCutPairStep(column, target, isAtTop ? CutPairGStep::Lower : CutPairGStep::Upper);
    } else if (isPlane) {
        // A reference plane can't be cut, so the user gets a warning instead. The caller still
        // attaches the column.
        post(doc, ColumnAttachmentFailures::CannotCutRefPlane, *column, *target);
    } else {
        makeCuttable(target);
        CutPairGStep::addCutPairStep(target, column);
    }
    // Applies to both cut styles, after the cut was added. If both elements are instances whose
    // joins get cleaned, they are also paired for cleaning, and the user is told that they were
    // joined.
    if (isPlane || !asKindOf<FamilyInstance>(target) || !StructJoinCleanup::shouldHaveJoinGeometryCleaned(column) ||
        !StructJoinCleanup::shouldHaveJoinGeometryCleaned(target))
        return;
    CleanPairGStep::addCleanPair(target, column);
    post(doc, ColumnAttachmentFailures::JoinedInsteadOfCut, *column, *target);
}

}  // namespace

void ColumnAttachment::addColumnAttachment_(ADocument* doc, FamilyInstance* column, Element* target, int baseOrTop,
                                            ColumnAttachmentCutStyle::Enum cutStyle,
                                            ColumnAttachmentJustification::Enum justification, double attachOffset) {
    // Tested before anything is changed. The reason is posted by the called method, so the caller
    // learns of the refusal from that message and not from a return value.
    if (refuseBeamThatRestsOn(column, target))
        return;
    const auto* instance = asKindOf<const FamilyInstance>(target);
    FamInstUserData* data = instance ? instance->getFamInstUserData() : nullptr;
    // The target may already hold an attachment to this column in its own data. That one is
    // dropped first, so that the two elements don't end up following each other.
    if (data && !DebugModes::DisableColumnAttachmentAllowToFoundations)
        data->checkAndDropAttachement(column->getId(), {static_cast<FamilyInstance*>(target), data});
    // With the style None neither cuts nor cleaning pairs are added, and addCuts posts no
    // warnings.
    if (cutStyle != ColumnAttachmentCutStyle::None)
        addCuts(doc, column, target, baseOrTop == FamInstBaseOrTop::Top, cutStyle);

    // The constructor records the placement but doesn't move the end. Touching the atom makes the
    // regeneration step do that, and the step looks the attachment up on the column, so the cell
    // has to be added first.
    auto* attachment = new ColumnAttachment(column, target->getId(), baseOrTop, cutStyle, justification, attachOffset);
    column->addCell(attachment);
    attachment->markMyAtomTouched();
    DLLAccess_Trussel::getInstance().notifyColumnAttached(column);
}

Err ColumnAttachment::createASimilarAttachment(ADocument* doc, FamilyInstance* column, Element* target,
                                               const ColumnAttachment* model) {
    if (!isValidColumn_(column))
        return A_WARNED(Err_InvalidInput, "Refusing to attach a non-column");
    // Remove the old attachment, which may be `model` itself, only once the new one is sure to be accepted.
    const ColumnAttachment* toTarget = target ? getColumnAttachment_(column, target->getId()) : nullptr;
    // The column may already be attached to this target at the end that is being replaced, but not
    // at the other one. If `model` is at the top and the column's base is attached to the same
    // floor, the call is refused; if its top is, that attachment is replaced.
    if (!target || !isValidTarget_(column, target) || (toTarget && toTarget->m_baseOrTop != model->m_baseOrTop))
        return Err_InvalidInput;
    // Copied before the removal, because `model` can't be read afterwards if it was the attachment
    // removed.
    const int end = model->m_baseOrTop;
    const ColumnAttachmentCutStyle::Enum cutStyle = model->m_cutStyle;
    const ColumnAttachmentJustification::Enum justification = model->m_justification;
    const double offset = model->m_attachOffset;
    // The old attachment has to go first, or the end would have two. The checks are done by now,
    // so the internal version is enough to attach.
    removeColumnAttachment(column, end);
    addColumnAttachment_(doc, column, target, end, cutStyle, justification, offset);
    return Err_Success;
}

// A copied column cuts its target if the original does.
static void cutTargetsOfCopies(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies)
        if (auto* column = doc->getElementAs<FamilyInstance>(id))
            findAttachment(column, [&](const ColumnAttachment& one) {
                // With CutTarget the cut step is on the target, so copying the column alone
                // doesn't bring it along. A target that can't be found is skipped, and so is a
                // reference plane, which was not cut in the first place.
                Element* target = one.getTarget();
                if (target && one.getCutStyle() == ColumnAttachmentCutStyle::CutTarget && !asKindOf<RefPlane>(target))
                    CutPairGStep::addCutPairStep(target, column);
                // Goes on to the attachment at the other end.
                return false;
            });
}
static const RegisterCopyRepair kCutTargetsOfCopies(cutTargetsOfCopies);

// ---- Detaching -----------------------------------------------------------------------------------------------------

void ColumnAttachment::removeColumnAttachment_(FamilyInstance* column, int baseOrTop) {
    if (const ColumnAttachment* attachment = getColumnAttachment(column, baseOrTop))
        removeColumnAttachment(attachment);
}

void ColumnAttachment::removeColumnAttachment_(FamilyInstance* column, ElementId targetId) {
    // Goes by end and searches anew each time, because a removal changes the column's cells and
    // both ends may have this target.
    for (const int end : {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top})
        if (const ColumnAttachment* attachment = getColumnAttachment(column, end);
            attachment && attachment->m_targetId == targetId)
            removeColumnAttachment(attachment);
}

// In older documents, both ends of a column may be attached to the same target. Keep the cuts as long as one of them
// is.
void ColumnAttachment::removeColumnAttachment(const ColumnAttachment* attachment) {
    FamilyInstance* column = attachment->getColumn();
    const ElementId targetId = attachment->m_targetId;
    // Done before the cell is removed, since touchFollowers finds the column through the
    // attachment.
    attachment->touchFollowers();
    // Suppose both ends are attached to the same floor and are detached in turn. For the base, the
    // top is found and the cuts stay; for the top, no other attachment is left and the cuts go.
    // Comparing addresses keeps the attachment from finding itself.
    const bool otherEndHolds = findAttachment(
        column, [&](const ColumnAttachment& one) { return &one != attachment && one.m_targetId == targetId; });
    if (!otherEndHolds) {
        // The kinds of step are all tried, without regard to the cut style, because which of them
        // were added also depended on the target and the column. First come the steps on the
        // column, which need just the target's id and can be removed even if the target is gone.
        CutPairGStep::removeCutPairStep(column, targetId);
        CutStructureWithPlaneGStep::removeCutStructureWithPlaneGStep(column, targetId);
        CleanPairGStep::removeCleanPairStep(column, targetId);
        // Steps kept on the target can be removed only while it exists.
        if (Element* target = attachment->getTarget()) {
            CutPairGStep::removeCutPairStep(target, column->getId());
            CleanPairGStep::removeCleanPairStep(target, column->getId());
        }
    }
    // Comes last, because the attachment must not be used once the column has dropped it.
    column->removeCell(attachment);
}
