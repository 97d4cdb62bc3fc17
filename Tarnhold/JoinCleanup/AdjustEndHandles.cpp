// Keeps the controls with which a user shifts the faces that cut off a framing member's ends.
// mergeHandles gives every stored control a tag, addShapeHandlesToGRep puts that tag on the drawn
// node, and moveHandleIfApplicable finds the control by it and turns the drag into a new offset
// for the joined element. An invalid m_refId marks a free slot in the stored list. After a move, a
// separate pass drops the record of a column or footing that an end has lost.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/AdjustEndHandles.h"

#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/AdjustEndTarget.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GControl.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// ---- Storing the controls ------------------------------------------------------------------------------------------

void AdjustEndGStep::mergeHandles(FamilyInstance* inst, Arr<ShapeHandleForEndAdjust>& newHandles) {
    if (newHandles.empty())
        return;
    // Leaves m_tag alone, so a control that is updated or reused keeps the tag by which a pick
    // finds it.
    const auto take = [](ShapeHandleForEndAdjust* handle, const ShapeHandleForEndAdjust& from) {
        handle->m_vPoint = from.m_vPoint;
        handle->m_dirVec = from.m_dirVec;
        handle->m_refId = from.m_refId;
    };
    for (ShapeHandleForEndAdjust& handle : m_shapeHandles) {
        bool isStillThere = false;
        for (ShapeHandleForEndAdjust& made : newHandles)
            if (handle.m_refId.isValid() && made.m_refId == handle.m_refId) {
                take(&handle, made);
                // The cleared id marks the new control as used, so the loop below doesn't store it
                // a second time.
                made.m_refId = ElementId();
                isStillThere = true;
                break;
            }
        // The slot stays in the list with its tag and can be filled again below. With stored
        // controls for 7 and 9 and new ones for 9 and 12, 9 is updated and 12 takes over the slot
        // of 7.
        if (!isStillThere)
            handle.m_refId = ElementId();
    }
    for (const ShapeHandleForEndAdjust& made : newHandles) {
        if (!made.m_refId.isValid())
            continue;
        ShapeHandleForEndAdjust* free =
            std::find_if(m_shapeHandles.begin(), m_shapeHandles.end(),
                         [](const ShapeHandleForEndAdjust& handle) { return !handle.m_refId.isValid(); });
        if (free == m_shapeHandles.end()) {
            free = &m_shapeHandles.emplace_back();
            free->m_tag = inst->getGeomTableForWrite().reserveId();
        }
        take(free, made);
    }
}

void AdjustEndGStep::addShapeHandlesToGRep() {
    constexpr int noCommand = -2, shownAtSelection = 2;
    Element* element = getElement();
    GRep* graphics = element ? element->getGRepForWrite() : nullptr;
    if (!graphics)
        return;
    const ElementId style =
        getDocument()->getStyleSettings()->getCategoryTable()->getGStyleId(OST_IOSFlipControl, GStyleType::Projection);
    for (const ShapeHandleForEndAdjust& handle : m_shapeHandles) {
        if (!handle.m_refId.isValid())
            continue;
        Owner<GNode> control(new GFlipControl(handle.m_vPoint, handle.m_dirVec, style, noCommand));
        control->setTag(handle.m_tag);
        control->setDisplayCode(shownAtSelection);
        graphics->attachSubNode(std::move(control));
    }
}

// ---- Moving the controls -------------------------------------------------------------------------------------------

void moveHandleIfApplicable(FamilyInstance* inst, const double* move, const Pick& pick, bool* isHandle,
                            Arr<Atom>* atoms) {
    if (!inst->getCurveDriver() || inst->getCategoryId() != OST_StructuralFraming) {
        A_WARN("Incorrect element invoked with moveHandleIfApplicable");
        return;
    }
    *isHandle = false;
    GeomRef ref;
    if (pick.isElement() || !inst->convertPickToGeomRef(pick, &ref))
        return;
    for (int end = 0; end < 2; ++end) {
        AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(inst, end);
        if (!step)
            continue;
        const Arr<ShapeHandleForEndAdjust>& handles = step->getShapeHandles();
        const ShapeHandleForEndAdjust* handle =
            std::find_if(handles.begin(), handles.end(),
                         [&](const ShapeHandleForEndAdjust& one) { return one.m_tag == ref.getGeomTag(); });
        if (handle == handles.end())
            continue;
        *isHandle = true;
        if (atoms) {
            atoms->append(step->getAtom());
            return;
        }
        const Element* joined = inst->getDocument()->getElement(handle->m_refId);
        XYZ direction = handle->m_dirVec;
        // vecUnit returns true if the vector can't be normalised. The pick still counts as a
        // control then, but nothing moves.
        if (!joined || vecUnit(&direction))
            return;
        // Movement across the control's direction is ignored: a drag of (3, 4, 0) on a control
        // that points along (1, 0, 0) gives 3.
        const double way = vecDot(direction, XYZ(move)), halfWidth = getHalfJoinWidth(joined);
        // The stored offset is clamped before the movement is added, because the cut uses the
        // clamped value too. Otherwise a value beyond the limit would swallow part of the drag.
        for (int i = 0; i < step->countGeomJoined(); ++i)
            if (step->getGeomJoined()[i].getElementId() == joined->getId())
                step->setGeomJoinedOffset(
                    i, clampJoinOffset(clampJoinOffset(step->getGeomJoinedOffset(i), halfWidth) + way, halfWidth));
        return;
    }
}

// There may also be a footing.
static bool isOnColumn(const FamilyInstance& inst, int end) {
    const ADocument* doc = inst.getDocument();
    const std::array<ElementId, 2> carriers = inst.getCarriers(end);
    return std::any_of(carriers.begin(), carriers.end(), [&](ElementId id) {
        const auto* carrier = doc->getElementAs<FamilyInstance>(id);
        return carrier && carrier->getCategoryId() == OST_StructuralColumns;
    });
}

void removeDetachedFootingJoins(FamilyInstance* inst) {
    for (int end = 0; end < 2; ++end) {
        AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(inst, end);
        if (!step || !step->hasColumnOrFootingJoined() || isOnColumn(*inst, end))
            continue;
        int index = -1;
        const FamilyInstance* carrier = step->getNonCDGeomJoiner(&index);
        if (!carrier)
            continue;
        XYZ low, high;
        const bool isFooting = carrier->getCategoryId() == OST_StructuralFoundation;
        // A footing keeps its record while the end, mapped into the footing's own coordinates, is
        // within kJoinReach of its symbol's box, or if there is no box to test. A recorded column
        // gets here only when no column carries the end any more, so it is removed without a test.
        if (isFooting &&
            (!carrier->getComputedSymbol() || !carrier->getComputedSymbol()->getBBox(&low, &high) ||
             Outline(low, high).contains(
                 carrier->getTrf().invert().mapPoint(inst->getCurveDriver()->getCurve()->getEnd(end)), kJoinReach)))
            continue;
        inst->preTouch();
        step->rmvGeomJoined(index);
        // A step without records has nothing left to cut the end at. `step` must not be used after
        // this.
        if (step->countGeomJoined() == 0)
            inst->getGeomStepsForWrite().removeGStep(step->getId());
    }
}
