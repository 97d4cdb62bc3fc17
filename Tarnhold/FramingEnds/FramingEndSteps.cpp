// Regeneration steps that keep the ends of structural members attached to their neighbours and cut
// them back there. Each executeOrGetParents has two modes: given a list, it appends the atoms the
// step depends on and returns; given null, it does the work, mostly through the member's curve
// driver. The attachment record held by that driver is shared state: UpdateStructEndAttachmentType
// refreshes it, the two Keep steps depend on that refresh when they move an end, and
// CheckStructEndsAttachedStep runs after it. Set-backs, end references and wall joins have steps
// of their own. An input read in one mode must be declared in the other, or results go stale.
#define A_SOURCE "Elem\\StructFamRegenSteps"
#include "FramingEnds/FramingEndSteps.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "FramingEnds/EndReferences.h"
#include "FramingEnds/UnjoinStructElement.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/JoinFailures.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Pictal/GFilterTestData.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/InsertionCurveSteps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

// The parameter's integer goes into the index slot, the same layout that the StructSetBackStep
// constructor uses. An atom built here for a set-back parameter therefore names the step that
// computes that set-back.
Atom paramAtom(ElementId element, ElementId param) { return Atom(AtomType::Param, element, param.getInt()); }

const ADocument& docOf(const FamilyInstance& member) { return *member.getDocument(); }
// Callers test the result for null, because a neighbour can be another kind of element, such as a
// wall.
const FamilyInstance* getInstance(const FamilyInstance& member, ElementId id) {
    return docOf(member).getElementAs<FamilyInstance>(id);
}

// The index need not be a curve end: CheckStructWallJoinStep passes the ids it gets from
// getControlJoinIds, while the other callers pass 0 or 1.
Arr<EndInfo> getJoined(const CurveDriver& driver, int end) {
    Arr<EndInfo> joined;
    driver.getElemsAtControlJoin(end, &joined);
    return joined;
}
// Logical joins come from a different query than the control joins of getJoined, so code that
// needs the full neighbourhood of an end merges both. Callers compare an entry with the member
// before they add its curve or set-back, so it does no harm if the member itself is listed.
Arr<EndInfo> getJoint(const FamilyInstance& member, int end) {
    Arr<EndInfo> joint;
    FamInstUtil::getLogicalEndJoins(&member, end, &joint, true);
    return joint;
}

// Looks at the family of the master type. A member whose type or family is missing counts as not
// concrete, and so takes the branches that consider primary neighbours and neighbour solids.
bool isConcrete(const FamilyInstance& member) {
    const FamilySymbol* type = member.getMasterFamilySymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return family && family->getStructMaterialType() == StructuralMaterialType::Concrete;
}

// An end without a pick and an end with a null pick both give a default ElementId, so callers have
// a single case to handle.
ElementId getReferencedByEnd(const FamInstCurveDriver& driver, int end) {
    const Pick* pick = driver.getEndRef(end);
    return pick && !pick->isNull() ? pick->getElemId() : ElementId();
}

// The geometry of a family type. For in-place families, its state before the instance takes it over.
Atom getTypeGeometryAtom(const FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    return family && family->isInPlace() ? GeomStepList::snapshotAtom(type.getId(), 5)
                                         : Atom(AtomType::Finish, type.getId());
}

}  // namespace

// ---- Set-backs -----------------------------------------------------------------------------------------------------

StructSetBackStep::StructSetBackStep(ElementId member, int end)
    : RegenStep(AtomType::Param, member,
                ElementId(end == 0 ? INSTANCE_STRUCT_SETBACK0_PARAM : INSTANCE_STRUCT_SETBACK1_PARAM).getInt()) {}

// The step stores no end of its own; it reads it back from the parameter id in its atom. The
// constructor maps 0 to the SETBACK0 parameter and any other end to SETBACK1, so end 1 comes back
// as 1.
int StructSetBackStep::getEnd() const {
    return getAtom().getOtherData() == ElementId(INSTANCE_STRUCT_SETBACK0_PARAM).getInt() ? 0 : 1;
}

namespace {

// The atoms that a set-back is computed from.
class SetBackParents {
public:
    // Appends to the caller's list without clearing it. The driver may be null here, so the
    // methods that use m_driver test it first; m_member must have a curve driver, which addJoined
    // dereferences.
    SetBackParents(const FamilyInstance& member, int end, Arr<Atom>* parents)
        : m_member(member),
          m_id(member.getId()),
          m_end(end),
          m_driver(member.getFamInstCurveDriver()),
          m_isJustified(GeomPosUtil::isGeomJustificationEnabledForElement(&member)),
          m_parents(parents) {}

    // The order of the calls matters. addReferenced, addJoined and addForBeam collect the
    // neighbours that addWalls reads, and addForBeam needs the columns found by addJoined.
    // addReferencedByEnd must see the complete set to know what is already covered, and addPhases
    // comes last because it puts the member itself into that set.
    void addAll() {
        add(AtomType::EndReference, m_id, m_end);
        // Both curve ends are inputs of either set-back, unlike the end reference, which is taken
        // for this end alone.
        add(AtomType::CurveEnd, m_id, 0);
        add(AtomType::CurveEnd, m_id, 1);
        add(AtomType::TypeInUse, m_id);
        addReferenced();
        addJoined();
        for (const ElementId param : {STRUCTURAL_BEAM_START_SUPPORT, STRUCTURAL_BEAM_END_SUPPORT})
            addParam(m_id, param);
        // Members that are neither brace nor beam, or that have no framing driver, get just the
        // common atoms.
        if (m_driver && m_member.getStructType() == StructuralType::Brace)
            addForBrace();
        else if (m_driver && m_member.getStructType() == StructuralType::Beam)
            addForBeam();
        addPosition();
        addWalls();
        addReferencedByEnd();
        addPhases();
    }

private:
    void add(int type, ElementId element, int index = -1) { m_parents->append(Atom(type, element, index)); }
    void addParam(ElementId element, ElementId param) { m_parents->append(paramAtom(element, param)); }
    // Justification counts only when it is enabled on both sides. A null neighbour is accepted, so
    // callers can pass the result of getInstance directly.
    void addJustification(const FamilyInstance* other) {
        if (m_isJustified && other && GeomPosUtil::isGeomJustificationEnabledForElement(other))
            ComputeInsertionCurveRegenStep::getJustificationParamsAtoms(other->getId(), m_parents);
    }

    // A new version of its family may be wider.
    void addTypeOf(const FamilyInstance* other) {
        // An instance with its own geometry does not take its shape from the type, so no type atom
        // is added for it. A null neighbour gives a null type and is skipped in the same way.
        if (const FamilySymbol* type = other && !instanceHasOwnGeometry(other) ? other->getComputedSymbol() : nullptr)
            m_parents->append(getTypeGeometryAtom(*type));
    }

    // An end has two carrier slots, and an unused one holds an invalid id. A carrier that is not a
    // family instance still gets the parameter and type atoms; only the justification and type
    // geometry calls drop out for it.
    void addReferenced() {
        for (const ElementId ref : m_member.getCarriers(m_end)) {
            if (!ref.isValid())
                continue;
            addParam(ref, INSTANCE_STRUCT_INSERTION_PARAM);
            for (const int type : {AtomType::TypeInUse, AtomType::SettledTypeAndTransform, AtomType::JoinWidth})
                add(type, ref);
            addJustification(getInstance(m_member, ref));
            addTypeOf(getInstance(m_member, ref));
            m_neighbors.insert(ref);
        }
    }
    void addJoined() {
        for (const EndInfo& info : getJoined(*m_member.getCurveDriver(), m_end)) {
            const FamilyInstance* other = getInstance(m_member, info.getElementId());
            if (other == &m_member)
                continue;
            // Recorded before the null test so that walls, which are not family instances, reach
            // addWalls and addPhases.
            m_neighbors.insert(info.getElementId());
            if (!other)
                continue;
            // Curve-driven columns are kept apart because a beam that meets one also depends on
            // the column's curve and on its own, which addForBeam adds later.
            if (other->isCurveDrivenColumn())
                m_columns.insert(other->getId());
            add(AtomType::TypeInUse, other->getId());
            addParam(other->getId(), INSTANCE_STRUCT_INSERTION_PARAM);
            addJustification(other);
            addTypeOf(other);
        }
    }

    // Neighbours of the same kind may rotate about the joint.
    void addCurveOfTwin(const FamilyInstance* other) {
        // The member itself is skipped because its own curve is an input only where a column is
        // involved; addForBrace and addForBeam decide that separately.
        if (!other || other == &m_member || other->getStructType() != m_member.getStructType())
            return;
        add(AtomType::Curve, other->getId());
        add(AtomType::InsertionCurve, other->getId());  // its section follows this curve
    }
    void addForBrace() {
        // The flag makes the brace's own curve a parent once, however many columns carry it: with
        // columns in both carrier slots, two column curves and one own curve are added.
        bool followsColumn = false;
        for (const ElementId carrier : m_member.getCarriers(m_end))
            if (const FamilyInstance* ref = getInstance(m_member, carrier); ref && ref->isCurveDrivenColumn()) {
                add(AtomType::Curve, ref->getId());
                followsColumn = true;
            }
        if (followsColumn)
            add(AtomType::Curve, m_id);
        for (const EndInfo& info : getJoint(m_member, m_end))
            addCurveOfTwin(getInstance(m_member, info.getElementId()));
    }
    // For beams the set-back also depends on how the joint is made up. The join and set-back type
    // atoms of a neighbour use the neighbour's end from EndInfo, not m_end: if end 0 of this beam
    // meets end 1 of another, the atoms are (this, 0) and (other, 1).
    void addForBeam() {
        for (const ElementId column : m_columns)
            add(AtomType::Curve, column);
        add(AtomType::StructEndJoins, m_id, m_end);
        add(AtomType::StructEndSetBackType, m_id, m_end);
        for (const EndInfo& info : getJoint(m_member, m_end)) {
            add(AtomType::StructEndJoins, info.getElementId(), info.getEnd());
            add(AtomType::StructEndSetBackType, info.getElementId(), info.getEnd());
            const FamilyInstance* other = getInstance(m_member, info.getElementId());
            addJustification(other);
            addCurveOfTwin(other);
            // Elements found only through the logical joint have to enter the set as well, or
            // addWalls and addPhases would miss them.
            m_neighbors.insert(info.getElementId());
        }
        if (!m_columns.empty())
            add(AtomType::Curve, m_id);
        // The column is an output of the call, so its validity is tested only after the attachment
        // test has succeeded.
        if (ElementId column; m_driver->isAttachedToColumn(&m_member, m_end, &column) && column.isValid())
            add(AtomType::RefDirection, column);
        add(AtomType::CurveControl, m_id, m_end);
    }

    void addPosition() {
        // The member's own justification and extension parameters matter only when its insertion
        // curve is not simply the geometry curve; otherwise they are left out, and changing them
        // does not rerun the step through this path.
        if (m_isJustified && m_driver && GeomPosUtil::getInsertionCurve(m_driver) != m_driver->getGeomCurve()) {
            ComputeInsertionCurveRegenStep::getJustificationParamsAtoms(m_id, m_parents);
            ComputeInsertionCurveRegenStep::getExtensionParamsAtoms(m_id, m_parents, true, true);
        }
        if (GeomPosUtil::isLocationCurveOffsettingEnabledForElement(&m_member))
            add(AtomType::LocationCurve, m_id);
    }
    // Expects m_neighbors to be filled. Neighbours that are not walls are passed over here, since
    // the earlier methods have added their atoms.
    void addWalls() {
        for (const ElementId neighbor : m_neighbors)
            if (docOf(m_member).getElementAs<VWall>(neighbor)) {
                for (const int type : {AtomType::TypeInUse, AtomType::Curve, AtomType::JoinWidth})
                    add(type, neighbor);
                addParam(neighbor, WALL_USER_HEIGHT_PARAM);  // the wall may now be entirely below the member
            }
    }
    void addPhases() {  // only elements that exist at the same time cut the end back
        // The member's own phases count as much as those of the neighbours. With three neighbours
        // the loop covers four elements and adds eight atoms, two phases for each.
        m_neighbors.insert(m_id);
        for (const ElementId neighbor : m_neighbors)
            for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
                addParam(neighbor, phase);
    }
    // Handles an end reference to an element that is neither carrier nor joined. For a neighbour
    // the earlier methods have supplied the atoms, so it returns early. The bend direction is an
    // input only when the member is not concrete, while both extensions are added in either case.
    void addReferencedByEnd() {
        const ElementId referenced = m_driver ? getReferencedByEnd(*m_driver, m_end) : ElementId();
        if (!referenced.isValid() || m_neighbors.contains(referenced))
            return;
        if (!isConcrete(m_member))
            addParam(referenced, STRUCTURAL_BEND_DIR_ANGLE);
        addParam(referenced, START_EXTENSION);
        addParam(referenced, END_EXTENSION);
    }

    const FamilyInstance& m_member;
    ElementId m_id;
    int m_end;
    const FamInstCurveDriver* m_driver;
    bool m_isJustified;
    Arr<Atom>* m_parents;
    // Sets, because one element can be carrier, joined and part of the logical joint at once, and
    // its wall and phase atoms should be added a single time.
    kvo::Set<ElementId> m_neighbors, m_columns;
};

}  // namespace

// The test for a curve driver protects SetBackParents, which dereferences it. A member whose
// driver is not a framing driver still lists parents but does nothing on execution, because the
// write accessor's result is tested too.
Err StructSetBackStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!member || !member->getCurveDriver())
        return Err_Success;
    if (parents)
        SetBackParents(*member, getEnd(), parents).addAll();
    else if (FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite())
        driver->resetSetback(member, getEnd());
    return Err_Success;
}

namespace {

// The end is cut off at the neighbour's solid, except at a shared mitre.
bool dependsOnNeighborSolid(const FamilyInstance& member, const FamInstCurveDriver& driver, int end) {
    // The flags are filled by checkMiterAtJoin and read after it in the same left-to-right chain.
    // The result is false for a concrete member, or when the end is not on a wall, the mitre check
    // returns zero and both flags are set. A non-zero return counts as dependent, which leaves the
    // extra ordering in place.
    bool isMiter = false, isInvolved = false;
    XYZ points[2];
    if (isConcrete(member))
        return false;
    return driver.isAttachedToWall(&member, end, nullptr) ||
           FamInstCurveDriver::checkMiterAtJoin(&member, end, &isMiter, points, &isInvolved) || !isMiter || !isInvolved;
}

}  // namespace

// Adds what has to be finished before the set-back is computed, as opposed to the inputs listed by
// SetBackParents: the last geometry step of the master type, the insertion curve, the set-backs of
// primary neighbours and, in some cases, the solid of the referenced element.
void StructSetBackStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!member)
        return;
    if (const FamilySymbol* master = member->getMasterFamilySymbol())
        parents->append(master->getLastGStepAtom());
    if (GeomPosUtil::isGeomJustificationEnabledForElement(member))
        parents->append(Atom(AtomType::InsertionCurve, member->getId()));
    const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
    if (!driver)
        return;
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const int end = getEnd();
    const std::array<ElementId, 2> carriers = member->getCarriers(end);
    kvo::Set<ElementId> neighbors(carriers.begin(), carriers.end());
    // A member that is not primary at the joint waits for the set-backs of those that are. A
    // primary member has isLed false and adds no such edge, so the two do not wait for each other.
    // For example, a secondary beam that meets end 1 of a primary one waits for the primary's
    // SETBACK1 parameter.
    const bool isLed = !isConcrete(*member) && !structure.isPrimaryAtEnd(member, end, true);
    for (const EndInfo& info : getJoint(*member, end)) {
        // Collected for every joint entry, even when isLed is false, because the test after the
        // loop needs the full set.
        neighbors.insert(info.getElementId());
        const FamilyInstance* other = getInstance(*member, info.getElementId());
        if (isLed && other && other != member && structure.isPrimaryAtEnd(other, info.getEnd(), true))
            parents->append(paramAtom(
                other->getId(), info.getEnd() == 0 ? INSTANCE_STRUCT_SETBACK0_PARAM : INSTANCE_STRUCT_SETBACK1_PARAM));
    }
    const ElementId referenced = getReferencedByEnd(*driver, end);
    // The finished solid is awaited only for a referenced element outside the joint, and only if
    // the end is really cut by that solid. This is a wait for the whole element, so it is kept to
    // the cases that need it.
    if (referenced.isValid() && !neighbors.contains(referenced) && dependsOnNeighborSolid(*member, *driver, end))
        parents->append(Atom(AtomType::Finish, referenced));
}

// ---- Ends that stay attached ---------------------------------------------------------------------------------------

namespace {

// The position and the solids of the elements that an end is attached to.
void addAttachedStructEndParents(const FamilyInstance& member, int end, Arr<Atom>* parents) {
    // May be null. The carrier loop works without it, and the tests for joined columns and
    // referenced braces come after the null check.
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    bool hasRef = false;
    for (const ElementId ref : member.getCarriers(end)) {
        // Set before the instance test on purpose: a carrier of another kind, such as a wall,
        // still counts as a reference and so rules out the fallback to joined columns below.
        hasRef = hasRef || ref.isValid();
        const FamilyInstance* other = getInstance(member, ref);
        if (!other)
            continue;
        parents->append(Atom(AtomType::SettledTypeAndTransform, ref));
        // A value of -1 means that the instance has no solid-building step, so there is no
        // snapshot to wait for.
        if (other->getGeomSteps().lastBRepGStep() != -1)
            parents->append(GeomStepList::snapshotAtom(ref, 4));
        const FamilySymbol* type = instanceHasOwnGeometry(other) ? nullptr : other->getComputedSymbol();
        if (type && type->getSymbolFamily() && type->getSymbolFamily()->isInPlace())
            parents->append(Atom(AtomType::SettledTypeAndTransform, type->getId()));
        if (type)
            parents->append(getTypeGeometryAtom(*type));
    }
    if (!driver)
        return;
    // A beam without any carrier takes its position from the columns joined to its curve. Only the
    // first column is used, even if several are found.
    if (member.getStructType() == StructuralType::Beam && !hasRef) {
        Arr<ElementId> columns;
        driver->getCurveJoinedColumns(&member, end, &columns, nullptr);
        if (!columns.empty()) {
            parents->append(Atom(AtomType::SettledTypeAndTransform, columns[0]));
            parents->append(GeomStepList::snapshotAtom(columns[0], 4));
        }
    }
    Arr<ElementId> referenced;
    // A zero return means that the list was filled. Only other braces are taken from it, by their
    // curves; the brace itself is excluded so that it does not depend on its own curve.
    if (member.getStructType() == StructuralType::Brace && !driver->getReferencedElements(end, referenced))
        for (const ElementId id : referenced)
            if (const FamilyInstance* other = getInstance(member, id);
                other && other != &member && other->getStructType() == StructuralType::Brace)
                parents->append(Atom(AtomType::Curve, id));
}

// The beam system or truss that places the member, if any.
void addHostPlacementAtom(const FamilyInstance& member, Arr<Atom>* parents) {
    // The joist test comes first, so a member that passes both tests is listed under the beam
    // system alone.
    if (member.isJoistSystemBeam())
        parents->append(Atom(AtomType::BeamSystemMember, member.getId()));
    else if (member.isTrussMember())
        parents->append(Atom(AtomType::TrussMember, member.getId()));
}

// Inputs common to both Keep steps. The StructEndAttachmentType atom is the one that
// UpdateStructEndAttachmentType produces, so the record is brought up to date before the end is
// moved by it.
void addKeepEndsAttachedParents(const FamilyInstance& member, int end, Arr<Atom>* parents) {
    addHostPlacementAtom(member, parents);
    // A member that computes its sketch plane itself does not wait for the associated one.
    if (member.shouldHaveAssocSketchPlane() && !member.hasComputedSketchPlane())
        parents->append(SketchPlane::atom_(member.getAssocSketchPlaneId()));
    parents->append(Atom(AtomType::StructEndAttachment, member.getId(), end));
    parents->append(Atom(AtomType::StructEndAttachmentType, member.getId(), end));
}

// The mover's atoms can overlap with the two fixed ones, so a set removes duplicates. The step's
// own atom is erased because a step that waits for itself would form a cycle, and the member's
// curve is kept out of the list as well.
void addKeepEndsAttachedOrderOnlyParents(const FamilyInstance& member, const Atom& own, Arr<Atom>* parents) {
    kvo::Set<Atom> atoms{Atom(AtomType::CurveSketchPlane, member.getId()),
                         Atom(AtomType::RefLevelHeight, member.getId())};
    if (const MoveHelper* mover = member.getMoveHelper())
        for (const Atom& atom : mover->getAllMoveAtoms())
            atoms.insert(atom);
    atoms.erase(own);
    atoms.erase(Atom(AtomType::Curve, member.getId()));
    for (const Atom& atom : atoms)
        parents->append(atom);
    addHostPlacementAtom(member, parents);
}

}  // namespace

KeepStructEndsAttachedStep::KeepStructEndsAttachedStep(ElementId member, int end, bool canBeRemoved)
    : RegenStep(AtomType::CurveEndPoint, member, end) {
    setCanBeRemoved(canBeRemoved);
}

Err KeepStructEndsAttachedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    const int end = getAtom().getOtherData();
    if (!member)
        return Err_Success;
    if (parents) {
        addAttachedStructEndParents(*member, end, parents);
        addKeepEndsAttachedParents(*member, end, parents);
        return Err_Success;
    }
    // Starts as true and is cleared by the driver when it changes something. A member without a
    // framing driver leaves it true, so the step reports that it did nothing.
    bool nothingDone = true;
    // The flag is true in normal use and false when a journal older than 1.611 is being played,
    // which keeps the two cases apart in the driver.
    if (FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite())
        driver->regenForAttachedStructElem(member, end, !JournalData::filePlayingIsOlderThan("1.611"), &nothingDone,
                                           nullptr);
    if (nothingDone)
        setStepDidNothing();
    return Err_Success;
}

void KeepStructEndsAttachedStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    if (const auto* member = doc->getElementAs<FamilyInstance>(getElementId()))
        addKeepEndsAttachedOrderOnlyParents(*member, getAtom(), parents);
    RegenStep::getOrderOnlyParents(doc, parents);
}

// Called when the attachments form a loop. The error flag selects the message, and the offered way
// out is to detach this end; UnjoinStructElement takes the end as a bool, so end 0 becomes false
// and end 1 becomes true.
Owner<FailureMessage> KeepStructEndsAttachedStep::getFailureMessageForCircularChain(const ControlledConstDocAccess&,
                                                                                    const kvo::Set<ElementId>&,
                                                                                    bool error) const {
    Owner<FailureMessage> message(new FailureMessage(error ? JoinElementsFailures::CannotJoinElementsStructuralError
                                                           : JoinElementsFailures::CannotJoinElementsStructural));
    message->setFailingElement(getElementId());
    message->addResolution(FailureResolutionType::Detach,
                           new UnjoinStructElement(getElementId(), getAtom().getOtherData() != 0));
    return message;
}

// Uses the same atom as KeepStructEndsAttachedStep, CurveEndPoint of the member and end, so
// whatever depends on the end point need not know which of the two steps produces it. The columns
// serve both as declared parents and as the argument on execution, which keeps the two consistent.
KeepPrimaryBeamEndsAttachedStep::KeepPrimaryBeamEndsAttachedStep(ElementId member, int end,
                                                                 const Arr<ElementId>& columns)
    : RegenStep(AtomType::CurveEndPoint, member, end), m_columns(columns) {}

Err KeepPrimaryBeamEndsAttachedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    FamInstCurveDriver* driver = member ? member->getFamInstCurveDriverForWrite() : nullptr;
    const int end = getAtom().getOtherData();
    // Returning here leaves the step without a did-nothing mark, unlike
    // KeepStructEndsAttachedStep, which sets it when there is no driver.
    if (!driver)
        return Err_Success;
    if (!parents) {
        bool nothingDone = true;
        driver->regenForAttachedStructElem(member, end, false, &nothingDone, &m_columns);
        if (nothingDone)
            setStepDidNothing();
        return Err_Success;
    }
    addKeepEndsAttachedParents(*member, end, parents);
    const bool isPrimary = driver->isPrimaryBeamInColumnJoin(member, end);
    for (const ElementId id : m_columns) {
        const FamilyInstance* column = getInstance(*member, id);
        if (!column)
            continue;
        // A primary beam at a curve-driven column needs only the column's curve and its two ends.
        // Skipping the rest of the loop body keeps the column's transform and solids out of the
        // parents, so the beam does not wait for them.
        if (isPrimary && column->isCurveDrivenColumn()) {
            parents->append(Atom(AtomType::Curve, id));
            parents->append(Atom(AtomType::CurveEnd, id, 0));
            parents->append(Atom(AtomType::CurveEnd, id, 1));
            continue;
        }
        parents->append(Atom(AtomType::SettledTypeAndTransform, id));
        // The first solid-building step is enough for a column with its own geometry; later steps
        // of the column are not awaited. A column that shares its type's geometry depends on the
        // type instead.
        if (instanceHasOwnGeometry(column))
            parents->append(Atom(AtomType::GeomStep, id, column->getGeomSteps().firstBRepGStep()));
        else if (const FamilySymbol* type = column->getComputedSymbol())
            parents->append(getTypeGeometryAtom(*type));
    }
    return Err_Success;
}

void KeepPrimaryBeamEndsAttachedStep::getOrderOnlyParents(const ControlledConstDocAccess& doc,
                                                          Arr<Atom>* parents) const {
    if (const auto* member = doc->getElementAs<FamilyInstance>(getElementId()))
        addKeepEndsAttachedOrderOnlyParents(*member, getAtom(), parents);
    RegenStep::getOrderOnlyParents(doc, parents);
}

// ---- Faces that cut off an end -------------------------------------------------------------------------------------

CheckStructBeamEndReferenceStep::CheckStructBeamEndReferenceStep(ElementId member, int end)
    : RegenStep(AtomType::EndReference, member, end) {}

namespace {

// Tags come in traversal order: by solid, then by face index within the solid. Solids that are not
// Geometry contribute none. With two solids of 6 and 4 faces the result has 10 tags, those of the
// first solid in front.
Arr<int> getFaceTags(const FamilySymbol& type) {
    constexpr int viewType3d = 4;
    Arr<int> tags;
    const GFilterTestData view(viewType3d, nullptr, nullptr, false, 3);
    Arr<const GBRep*> solids;
    GRepAccessSetter::parseForGeometries(&type, &solids, &view);
    for (const GBRep* solid : solids)
        if (const auto* geometry = asKindOf<const Geometry>(solid))
            for (int i = 0; i < geometry->getNumFaces(); ++i)
                tags.append(geometry->getFace(i)->getTag());
    return tags;
}

// Whether every face of the new type is also a face of the old one.
bool hasSameFaces(const FamilySymbol& old, const FamilySymbol& type) {
    const Arr<int> before = getFaceTags(old), now = getFaceTags(type);
    // The size test must come first: std::equal reads as many elements from the second range as
    // the first one holds, and would run past the end of a shorter list.
    return now.size() <= before.size() && std::equal(now.begin(), now.end(), before.begin());
}

}  // namespace

// Compares the type that the end reference was recorded with to the type now in use. If the
// reference can survive the change, the record moves on to the new type; if not, an error is
// posted and the record stays as it was.
Err CheckStructBeamEndReferenceStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    FamInstCurveDriver* driver = member ? member->getFamInstCurveDriverForWrite() : nullptr;
    const int end = getAtom().getOtherData();
    if (!driver)
        return Err_Success;
    const ElementId referenced = getReferencedByEnd(*driver, end);
    if (parents) {
        if (!referenced.isValid())
            return Err_Success;
        for (const ElementId id : {member->getId(), referenced})
            parents->append(Atom(AtomType::TypeInUse, id));
        const std::array<ElementId, 2> carriers = member->getCarriers(end);
        kvo::Set<ElementId> neighbors(carriers.begin(), carriers.end());
        for (const EndInfo& info : getJoint(*member, end))
            neighbors.insert(info.getElementId());
        for (const EndInfo& info : getJoined(*driver, end))
            neighbors.insert(info.getElementId());
        // For a carrier or joined element the two type atoms are enough. Only an element outside
        // the joint adds its insertion, transform and bend direction, in the same way as
        // SetBackParents treats it separately.
        if (neighbors.contains(referenced))
            return Err_Success;
        parents->append(paramAtom(referenced, INSTANCE_STRUCT_INSERTION_PARAM));
        parents->append(Atom(AtomType::SettledTypeAndTransform, referenced));
        parents->append(paramAtom(referenced, STRUCTURAL_BEND_DIR_ANGLE));
        return Err_Success;
    }
    const Element* element = doc->getElement(referenced);
    // A wall's type is recorded without comparing faces, so a change of wall type does not
    // invalidate the reference.
    if (const auto* wall = asKindOf<const VWall>(element)) {
        driver->setEndRefTypeId(end, wall->getTypeId());
        return Err_Success;
    }
    const auto* other = asKindOf<const FamilyInstance>(element);
    const auto* recorded = doc->getElementAs<FamilySymbol>(driver->getEndRefTypeId(end));
    // Without a recorded type there is nothing to compare with, and the reference is left alone.
    if (!other || !recorded) {
        setStepDidNothing();
        return Err_Success;
    }
    const FamilySymbol* type = other->getMasterFamilySymbol();
    // Another family cannot keep the reference, and neither can a concrete member. The concrete
    // test stands before the same-type shortcut, so such a member gets the error even if the type
    // has not changed.
    if ((type && recorded->getSymbolFamily() != type->getSymbolFamily()) || isConcrete(*member))
        return postEndReferenceError(member, referenced, end, false);
    if (!type || type == recorded) {
        setStepDidNothing();
        return Err_Success;
    }
    if (!hasSameFaces(*recorded, *type))
        return postEndReferenceError(member, referenced, end, false);
    // Each accepted type becomes the basis of the next comparison: after a change from A to B, a
    // later change to C is checked against B.
    driver->setEndRefTypeId(end, type->getId());
    return Err_Success;
}

// ---- The attachment record -----------------------------------------------------------------------------------------

UpdateStructEndAttachmentType::UpdateStructEndAttachmentType(ElementId member, int end)
    : RegenStep(AtomType::StructEndAttachmentType, member, end), m_end(end) {}

// False without a framing driver, so after a true result callers may dereference
// getFamInstCurveDriver() without testing it.
static bool isFreeEndOfBrace(const FamilyInstance& member, int end) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    return driver && member.getStructType() == StructuralType::Brace &&
           !driver->isStructJoinedAtEnd(&member, end, false);
}

Err UpdateStructEndAttachmentType::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!A_ASSERT(member))
        return Err_Success;
    if (parents) {
        parents->append(Atom(AtomType::CurveControl, member->getId(), m_end));
        // On a wall, and at a free end, the position is measured from the level.
        const StructCurveDriverBase* driver = member->getStructCurveDriverBase();
        if (member->isCurveDrivenColumn() || isFreeEndOfBrace(*member, m_end) ||
            (driver && driver->isAttachedToWall(member, m_end, nullptr)))
            parents->append(Atom(AtomType::Curve, member->getId()));
        return Err_Success;
    }
    if (isFreeEndOfBrace(*member, m_end)) {  // first let the end follow a level that has moved
        const ElementId level = member->getFamInstCurveDriver()->attachmentData().getStoredLevelReference(m_end);
        // Measuring now would store the end's old place relative to the moved level. Say an end is
        // kept 2 above a level at 10 that rises to 13: an update would store -1 and leave the end
        // at 12, whereas the untouched record of 2 lets it go to 15.
        if (level.isValid() && getRegeneratingAtoms().count(Atom(AtomType::DatumPlane, level))) {
            setStepDidNothing();
            return Err_Success;
        }
    }
    StructCurveDriverBase* driver = member->getStructCurveDriverBaseForWrite();
    if (!A_ASSERT(driver))
        return Err_Success;
    // The post of a pasted beam was moved to its storey first. Keep the record: it defines the beam's position on the
    // post.
    if (member->getStructType() == StructuralType::Beam && driver->isAttachedToColumn(member, m_end, nullptr) &&
        driver->attachmentDataPtr()->getAttachmentType(m_end) ==
            FamInstStructuralAttachment::AttachmentType::Distance &&
        getRegeneratingAtoms().count(Atom(AtomType::InstancePasted, member->getId()))) {
        setStepDidNothing();
        return Err_Success;
    }
    // An error from the driver becomes the result of the step.
    return driver->updateDistanceRatioInformation(member, m_end);
}

namespace {

// Whether the end's position along its support differs from the attachment record.
bool isPlaceOutdated(const FamilyInstance& brace, int end) {
    // Requires a framing driver, which CheckStructEndsAttachedStep tests before the call gets
    // here.
    const FamInstStructuralAttachment& record = brace.getFamInstCurveDriver()->attachmentData();
    double distance = 0.0, ratio = 0.0;
    int refEnd = record.getEndOfReferencedElement(end);
    // An end without a reference, or one whose distance cannot be calculated, counts as up to
    // date, so its record is not overwritten with the initial zeros.
    if (!brace.getStructRef(end).isValid() ||
        StructCurveDriverBase::calcAttachmentDistance(&brace, end, ElementId(), distance, ratio, refEnd, true, true))
        return false;
    // Compares the quantity that the record is kept in. A stored ratio of 0.25 against a
    // calculated 0.30 differs by 0.05 and is outdated; a difference of 1e-9 is rounding and stays
    // below the tolerance.
    const bool isRatio = record.getAttachmentType(end) == FamInstStructuralAttachment::AttachmentType::Ratio;
    const double moved =
        isRatio ? ratio - record.getAttachmentRatio(end) : distance - record.getAttachmentDistance(end);
    return std::abs(moved) > 1e-6;
}

// A brace that was moved along its beam keeps its new position.
void updateStoredPositions(FamilyInstance* brace) {
    // If the check sets isAway, neither end is updated, so the record still describes the
    // attachment. Write access is requested only for an end that is outdated, which leaves an
    // unmoved brace untouched.
    bool isAway = false;
    brace->getFamInstCurveDriver()->checkForAttachedStructElems(brace, true, &isAway);
    for (int end = 0; !isAway && end < 2; ++end)
        if (isPlaceOutdated(*brace, end))
            brace->getFamInstCurveDriverForWrite()->updateDistanceRatioInformation(brace, end);
}

}  // namespace

CheckStructEndsAttachedStep::CheckStructEndsAttachedStep(ElementId member)
    : RegenStep(AtomType::StructEndsCheck, member) {}

Err CheckStructEndsAttachedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    const StructCurveDriverBase* driver = member ? member->getStructCurveDriverBase() : nullptr;
    if (!driver)
        return Err_Success;
    if (!parents) {
        driver->checkForAttachedStructElems(member, false, nullptr);
        // The stored positions are adjusted after the check, and only for braces. The element is
        // fetched again because the update needs a non-const pointer.
        if (member->getStructType() == StructuralType::Brace && member->getFamInstCurveDriver())
            updateStoredPositions(doc->getElementAs<FamilyInstance>(getElementId()));
        return Err_Success;
    }
    parents->append(Atom(AtomType::Curve, member->getId()));
    addHostPlacementAtom(*member, parents);
    // For members outside a truss the attached elements matter just for the order, which
    // getOrderOnlyParents covers. A truss member with a framing driver also lists them as inputs,
    // including the placement of other truss members that carry it.
    if (!member->isTrussMember() || !member->getFamInstCurveDriver())
        return Err_Success;
    for (int end = 0; end < 2; ++end) {
        for (const ElementId carrier : member->getCarriers(end))
            if (const FamilyInstance* ref = getInstance(*member, carrier); ref && ref->isTrussMember())
                parents->append(Atom(AtomType::TrussMember, ref->getId()));
        addAttachedStructEndParents(*member, end, parents);
    }
    return Err_Success;
}

void CheckStructEndsAttachedStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    const StructCurveDriverBase* driver = member ? member->getStructCurveDriverBase() : nullptr;
    if (!driver)
        return;
    const ElementId id = member->getId();
    if (const FamInstCurveDriver* framing = member->getFamInstCurveDriver()) {
        // Goes through all four reference slots, and waits for the finished geometry of those that
        // hold a family instance.
        for (int slot = 0; slot < 4; ++slot)
            if (getInstance(*member, framing->getStructRef(slot)))
                parents->append(Atom(AtomType::Finish, framing->getStructRef(slot)));
        Arr<ElementId> columns;
        // The type test sits in the loop condition, so for anything but a beam the body is never
        // entered and no columns are awaited.
        for (int end = 0; member->getStructType() == StructuralType::Beam && end < 2; ++end)
            framing->getCurveJoinedColumns(member, end, &columns, nullptr);
        for (const ElementId column : columns)
            parents->append(Atom(AtomType::InstanceTransform, column));
        // A truss member is checked after its host's own end check.
        if (member->isTrussMember())
            parents->append(Atom(AtomType::StructEndsCheck, member->getHostId()));
    } else {
        for (int end = 0; end < 2; ++end)
            for (const EndInfo& info : getJoined(*driver, end)) {
                const Element* other = doc->getElement(info.getElementId());
                const auto* beam = asKindOf<const FamilyInstance>(other);
                const FamInstCurveDriver* theirs = beam ? beam->getFamInstCurveDriver() : nullptr;
                // Waits for joined elements to be placed, except for those whose end reference
                // points back at this member. Such a beam follows this member, and waiting for it
                // could close a cycle.
                if (other && other != member && other->getCurveDriver() &&
                    !(theirs && (getReferencedByEnd(*theirs, 0) == id || getReferencedByEnd(*theirs, 1) == id)))
                    parents->append(Atom(AtomType::InstanceTransform, info.getElementId()));
            }
    }
    parents->append(Atom(AtomType::CurveSketchPlane, id));
    parents->append(Atom(AtomType::RefLevelHeight, id));
    // Both attachment records have to be current before the check, because isPlaceOutdated
    // compares the calculated position with them.
    parents->append(Atom(AtomType::StructEndAttachmentType, id, 0));
    parents->append(Atom(AtomType::StructEndAttachmentType, id, 1));
}

// ---- Non-bearing walls ---------------------------------------------------------------------------------------------

CheckStructWallJoinStep::CheckStructWallJoinStep(ElementId member) : RegenStep(AtomType::StructWallJoinCheck, member) {}

Err CheckStructWallJoinStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    const StructCurveDriverBase* driver = member ? member->getStructCurveDriverBase() : nullptr;
    if (!A_ASSERT(member) || !A_ASSERT(driver))
        return Err_Success;
    // The control is kept with the wall because the unjoin offered later has to name the place of
    // the join, not just the wall.
    struct JoinedWall {
        const VWall* wall;
        int control;
    };
    // Gathered in both modes, so the walls declared as parents are the same ones that are examined
    // on execution. A wall joined at two controls appears twice.
    std::vector<JoinedWall> walls;
    Arr<int> controls;
    driver->getControlJoinIds(&controls);
    for (const int control : controls)
        for (const EndInfo& info : getJoined(*driver, control))
            if (const auto* wall = doc->getElementAs<VWall>(info.getElementId()))
                walls.push_back({wall, control});
    if (parents) {
        // Making a wall bearing or non-bearing reruns the step, and so do changes to the member's
        // controls, added below.
        for (const JoinedWall& joined : walls)
            parents->append(paramAtom(joined.wall->getId(), WALL_STRUCTURAL_SIGNIFICANT));
        Arr<int> params;
        driver->getControlParamIds(&params);
        for (const int param : params)
            parents->append(Atom(AtomType::CurveControl, member->getId(), param));
        return Err_Success;
    }
    // Old warnings of this member go first, and those that still apply are posted again in the
    // loop. A wall that has become structural or is no longer joined thus loses its warning.
    doc->getDocWarnings()->clearWarnings(StructWallJoinWarningPredicate(member->getId()));
    for (const JoinedWall& joined : walls) {
        if (joined.wall->isStructural_(false))
            continue;
        StructWallJoinWarning warning(member->getId(), joined.wall->getId(), 0);
        // The unjoin is handed over to run after execution instead of changing the join while the
        // loop still works on it. It carries the member and the control, so two joins to one wall
        // give two separate callbacks.
        doc->postAfterExecutionCallback(
            new FailureResolutionAEWrapper(new SilentUnjoin(EndInfo(member->getId(), joined.control))),
            warning.createBasicFailureMessage(doc, false));
        // The first failure ends the loop; the remaining walls then get neither callback nor
        // warning in this run.
        if (const Err err = warning.updateWarning(doc, true))
            return err;
    }
    return Err_Success;
}
