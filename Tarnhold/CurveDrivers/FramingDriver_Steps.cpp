// The regeneration steps of framing and their dependencies.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingSteps.h"
#include "FramingEnds/FramingEndSteps.h"
#include "FramingEnds/FramingPropagation.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Trussel/DLLAccess_Trussel.h"

#include <algorithm>

// Declares what regeneration computes for a beam or brace, and in which order. getAllAtoms names
// the member's atoms, and getDetermRegenSteps supplies the steps, asking addEndStep how each end
// is positioned. An end that addEndStep leaves open may instead be placed at the intersection with
// its neighbours, and appendEndParamByIntStepParents adds the parents for that case. Truss members
// skip both ways of placing ends. The last two methods report the elements the member refers to
// and its embedded attachment data.
void FamInstCurveDriver::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    const ElementId id = element->getId();
    // The index tells atoms of one type apart: it is the end for joins, the parameter's id for
    // Param, and -1 where the member has a single atom of that type.
    const auto add = [&](int type, int index = -1) { atoms->append(Atom(type, id, index)); };
    for (const int type : {AtomType::CurveSketchPlane, AtomType::RefLevelHeight, AtomType::StructEndsCheck})
        add(type);
    for (const int type : {AtomType::ControlJoin, AtomType::PrimaryBeamJoin})
        for (int end = 0; end < 2; ++end)
            add(type, end);
    for (const ElementId param :
         {INSTANCE_STRUCT_SETBACK0_PARAM, INSTANCE_STRUCT_SETBACK1_PARAM, INSTANCE_STRUCT_INSERTION_PARAM})
        add(AtomType::Param, param.getInt());
    add(AtomType::StructWallJoinCheck);
    for (const ElementId param : {STRUCTURAL_BEAM_START_SUPPORT, STRUCTURAL_BEAM_END_SUPPORT})
        add(AtomType::Param, param.getInt());
    StructCurveDriverBase::getAllAtoms(element, atoms);
}

namespace {

// The elements that an end follows: all that it meets, or the one along which it ends.
Arr<Atom> getFollowedAtoms(const FamInstCurveDriver& driver, const FamilyInstance& inst, int end) {
    Arr<EndInfo> joined;
    Arr<Atom> followed;
    bool isMidJoin = false;
    driver.getElemsAtControlJoin(end, &joined, &isMidJoin);
    // The member itself is left out, as it can't wait for its own curve. At a mid join only the
    // side elements count: with A at the side and B not, the end follows A alone.
    for (const EndInfo& info : joined)
        if (info.getElementId().isValid() && info.getElementId() != inst.getId() && (!isMidJoin || info.isSide()))
            followed.append(Atom(AtomType::Curve, info.getElementId()));
    // Added even if nothing is joined, so the list is never empty and the end still waits for the
    // member's own beam system and truss atoms.
    followed.append(Atom(AtomType::BeamSystemMember, inst.getId()));
    followed.append(Atom(AtomType::TrussMember, inst.getId()));
    return followed;
}

}  // namespace

// Adds the step that keeps the end of a beam in position. False if the position is the intersection with its
// neighbours.
bool FamInstCurveDriver::addEndStep(const FamilyInstance* inst, int end, Arr<RegenStep*>* steps) const {
    const ElementId id = inst->getId();
    // Each path for a brace returns true, so a brace end never reaches the column and carrier
    // cases below and never counts as open.
    if (inst->getStructType() == StructuralType::Brace) {
        // No step is added here, yet the end is reported as handled, which keeps the caller from
        // adding an intersection step for it.
        if (hasMutuallyAttachedBraceAtEnd(inst, end))
            return true;
        if (isStructJoinedAtEnd(inst, end, false))
            steps->append(new KeepStructEndsAttachedStep(id, end, false));
        else
            steps->append(new UpdateStructEndPositionForFreeEnd(id, end));
        return true;
    }
    const bool hasColumns = hasCurveJoinedColumns(inst, end);
    // Tested before the general column case, because the primary beam also has joined columns but
    // must only be ordered after their curves, not kept attached to them.
    if (isPrimaryBeamInColumnJoin(inst, end)) {
        Arr<ElementId> columns;
        getCurveJoinedColumns(inst, end, &columns, nullptr);
        Arr<Atom> parents;
        for (const ElementId column : columns)
            parents.append(Atom(AtomType::Curve, column));
        steps->append(makeOrderStep(Atom(AtomType::PrimaryBeamJoin, id, end), parents).release());
    } else if (hasCarrier(end) || hasColumns) {
        steps->append(new KeepStructEndsAttachedStep(id, end, hasColumns));
        // Braces get this step from getDetermRegenSteps instead, so it isn't added twice for them.
        if (inst->getStructType() == StructuralType::Beam)
            steps->append(new UpdateStructEndAttachmentType(id, end));
    } else if (hasComputedSketchPlane(inst) || isJoinedToBeamInOtherPlane(inst, end)) {
        steps->append(
            makeOrderStep(Atom(AtomType::ControlJoin, id, end), getFollowedAtoms(*this, *inst, end)).release());
    } else {
        // Nothing else fixes this end, so the caller may ask whether the neighbours determine it.
        return false;
    }
    return true;
}

void FamInstCurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    // The steps describe the driver that the instance uses now; for a driver that has been
    // replaced they would be wrong, so none are added.
    if (!A_ASSERT(inst && inst->getCurveDriver() == this))
        return;
    const ElementId id = inst->getId();
    const bool isInTruss = inst->isTrussMember();
    // Both ends of a truss member start as handled. addEndStep isn't called for them, and the list
    // of controls below stays empty.
    bool isHandled[2] = {isInTruss, isInTruss};
    steps->append(new StructInsertionPointStep(id));
    steps->append(new CheckStructEndsAttachedStep(id));
    for (int end = 0; end < 2; ++end) {
        steps->append(new StructSetBackStep(id, end));
        if (inst->getCategoryId() == OST_StructuralFraming)
            steps->append(new CheckStructBeamEndReferenceStep(id, end));
        if (!isInTruss)
            isHandled[end] = addEndStep(inst, end, steps);
    }
    Arr<int> controls;
    if (!isInTruss)
        getControlJoinIds(&controls);
    for (const int control : controls) {
        Arr<ElementId> neighbors;
        // Controls 0 and 1 are the ends, and higher numbers are other joins on the curve. The test
        // for >= 2 must come first, since isHandled has only two entries: control 3 goes straight
        // to isEndDetermByNbrs, while control 0 gets there only if isHandled[0] is false.
        if ((control >= 2 || !isHandled[control]) && isEndDetermByNbrs(inst, control, &neighbors))
            steps->append(new CurveEndParamByIntStep(id, control, neighbors, ElementId(), false));
    }
    // Needed for both ends of a brace, whichever way addEndStep placed them.
    for (int end = 0; !isInTruss && inst->getStructType() == StructuralType::Brace && end < 2; ++end)
        steps->append(new UpdateStructEndAttachmentType(id, end));
    steps->append(new CheckStructWallJoinStep(id));
    if (inst->getStructType() == StructuralType::Beam && hasComputedSketchPlane(inst))
        steps->append(new RefLevelHeightStep(id));
    StructCurveDriverBase::getDetermRegenSteps(element, steps);
}

// ---- Ends at the intersection of neighbours ------------------------------------------------------------------------

namespace {

// Whether the neighbour is placed by a structural host that this member doesn't belong to.
bool isPlacedByForeignHost(const FamilyInstance& inst, const FamilyInstance& neighbor, const Element* host) {
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    // Two members with the same truss as host also qualify, through the second condition, whatever
    // the first one gives.
    return (host && structure.isStructuralHost(host) && !structure.isMemberOfHost(host, inst.getId())) ||
           (inst.isTrussMember() && neighbor.isTrussMember() && inst.getHostId() == neighbor.getHostId());
}

}  // namespace

void FamInstCurveDriver::appendEndParamByIntStepParents(const ControlledConstDocAccess& doc, ElementId elementId,
                                                        int end, const Arr<ElementId>& neighbors,
                                                        Arr<Atom>* parents) const {
    StructCurveDriverBase::appendEndParamByIntStepParents(doc, elementId, end, neighbors, parents);
    parents->append(Atom(AtomType::BeamSystemMember, elementId));
    parents->append(Atom(AtomType::TrussMember, elementId));
    const auto* inst = doc->getElementAs<FamilyInstance>(elementId);
    const FamInstCurveDriver* driver = inst ? inst->getFamInstCurveDriver() : nullptr;
    // Without a driver both entries are invalid ids, so each valid carrier of a neighbour counts
    // as foreign below.
    const std::array<ElementId, 2> own = driver ? driver->getCarriers(end) : std::array<ElementId, 2>();
    for (const ElementId id : neighbors) {
        const auto* neighbor = doc->getElementAs<FamilyInstance>(id);
        const FamInstCurveDriver* theirs = neighbor ? neighbor->getFamInstCurveDriver() : nullptr;
        if (!theirs)
            continue;
        for (int k = 0; k < 2; ++k) {
            const std::array<ElementId, 2> carriers = theirs->getCarriers(k);
            // A neighbour's end matters only if it rests on something that doesn't also carry this
            // end. With own carriers {A, B}, a neighbour's end on {A, C} becomes a parent because
            // of C, but one on A alone doesn't.
            if (std::any_of(carriers.begin(), carriers.end(), [&](ElementId carrier) {
                    return carrier.isValid() && carrier != own[0] && carrier != own[1];
                }))
                parents->append(Atom(AtomType::CurveEnd, id, k));
        }
        const Element* host = doc->getElement(neighbor->getHostId());
        if (!inst || !isPlacedByForeignHost(*inst, *neighbor, host))
            continue;
        // One atom per neighbour is enough, so the search stops at the first end attached to it.
        for (int k = 0; k < 2; ++k)
            if (ElementId beam; isAttachedToBeam(inst, k, &beam) && beam == id) {
                parents->append(Atom(host ? AtomType::BeamSystemMember : AtomType::TrussMember, id));
                break;
            }
    }
}

// ---- Dependencies of the member ------------------------------------------------------------------------------------

void FamInstCurveDriver::addDeletionParents(const Element* element, DeletionParentsArgs* args,
                                            kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                            kvo::Set<ElementId>* referenced) const {
    // Collects only into the referenced set. Callers may pass null for it, and unset ids are
    // dropped here so that the loops needn't check them.
    const auto add = [&](ElementId id) {
        if (referenced && id.isValid())
            referenced->insert(id);
    };
    for (int end = 0; end < 2; ++end) {
        for (const ElementId id : getCarriers(end))
            add(id);
        for (const ElementId id : m_endRefPicks[end].getElementIds())
            add(id);
        add(m_endRefPicks[end].getOwnerDBViewId());
        add(m_endRefTypeId[end]);
    }
    add(m_refLevelId);
    StructCurveDriverBase::addDeletionParents(element, args, parents, dependencies, referenced);
}

void FamInstCurveDriver::visitEmbeddedCells(CellInterfaceVisitor& visitor) const {
    if (!visitor.isStopped())
        visitor.visit(m_attachmentData);
    // Asked again because the visit above can itself stop the visitor.
    if (!visitor.isStopped())
        m_attachmentData.visitEmbeddedCells(visitor);
}
