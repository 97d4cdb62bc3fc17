// Joins between slanted columns and other members. A beam holds the end of a column above or below it, unless the beam
// itself ends at the column. Other columns are followed if they lead.
#define A_SOURCE "Elem\\StructColumnCurveDriver"
#include "CurveDrivers/ColumnSteps.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingSteps.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "FramingEnds/FramingEndSteps.h"
#include "FramingEnds/UnjoinStructElement.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/CutStructureWithPlaneGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>

using AttachmentType = FamInstStructuralAttachment::AttachmentType;

namespace {

// Another family instance that meets the column at an end, in the order of the join.
struct Neighbor {
    // Not null in the results of findNeighbors.
    const FamilyInstance* member;
    int end;  // 0 and 1: its own end; 2 and 3: a point along it

    bool isBeam() const { return member->getStructType() == StructuralType::Beam; }
    ElementId getId() const { return member->getId(); }
};
// Keeps the order of the join, which runsPast depends on. Elements that aren't family instances,
// such as walls, and the column itself are left out. `isMidJoin` is passed on to the driver, which
// sets it.
std::vector<Neighbor> findNeighbors(const CurveDriver& driver, const Element* column, int end, bool* isMidJoin) {
    Arr<EndInfo> joined;
    driver.getElemsAtControlJoin(end, &joined, isMidJoin);
    std::vector<Neighbor> neighbors;
    const ADocument* doc = column->getDocument();
    for (const EndInfo& info : joined)
        if (const auto* member = doc ? doc->getElementAs<FamilyInstance>(info.getElementId()) : nullptr;
            member && member != column)
            neighbors.push_back({member, info.getEnd()});
    return neighbors;
}

// Looks at the references stored for the beam's ends, which is a separate question from
// isAttachedAtEndTo. runsPast asks both.
bool refersTo(const FamInstCurveDriver& beam, ElementId id) {
    for (int end = 0; end < 2; ++end)
        if (const Pick* pick = beam.getEndRef(end); pick && !pick->isNull() && pick->getElemId() == id)
            return true;
    return false;
}

// A beam that continues past the column carries it, unless the beam ends at the column, or at a beam listed after it.
bool runsPast(const std::vector<Neighbor>& neighbors, size_t index, const FamilyInstance& column) {
    const FamInstCurveDriver* beam = neighbors[index].member->getFamInstCurveDriver();
    if (!beam || beam->isAttachedAtEndTo(0, column.getId()) || beam->isAttachedAtEndTo(1, column.getId()) ||
        refersTo(*beam, column.getId()))
        return false;
    // Only later neighbors count. If B1 refers to B2, then in the order B1, B2 the beam B1 doesn't
    // carry the column, but in the order B2, B1 nothing after B1 rules it out.
    return std::none_of(neighbors.begin() + index + 1, neighbors.end(),
                        [&](const Neighbor& later) { return later.isBeam() && refersTo(*beam, later.getId()); });
}

}  // namespace

// The larger horizontal size of the family's box: 1 by 2 gives 2. It is 0 if the element isn't a
// family instance or has no box.
double StructColumnCurveDriver::getWidth(const Element* element) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    Outline box;
    return column && !FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(column, &box, nullptr)
               ? std::max(box.getSize().x, box.getSize().y)
               : 0.0;
}

// Finds the first beam, in the order of the join, that holds this end. Detaching, deletion and
// regeneration all decide by this result. The outputs are written only on success, so callers that
// pass a new id can read an invalid one as "no beam".
bool StructColumnCurveDriver::isDrivenByBeam(const FamilyInstance* column, int end, ElementId* beam,
                                             int* beamEnd) const {
    if (!column || !isEnd(end) || !A_ASSERT(column->getCurveDriver() == this) || !isJoinedAtEnd(end))
        return false;
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    bool isMidJoin = false;
    const std::vector<Neighbor> neighbors = findNeighbors(*this, column, end, &isMidJoin);
    // A column that is primary at its end leads there and isn't held by a beam, except at a join
    // along a member.
    if (!isMidJoin && structure.isPrimaryAtEnd(column, end, false))
        return false;
    for (size_t i = 0; i < neighbors.size(); ++i) {
        const Neighbor& other = neighbors[i];
        const bool isAlong = !isEnd(other.end);
        // A beam that meets the column with its own end must be primary there, and one that is met
        // along its length must run past the column. At a mid join only the second kind counts.
        if (!other.isBeam() || (isMidJoin && !isAlong) ||
            !(isAlong ? runsPast(neighbors, i, *column) : structure.isPrimaryAtEnd(other.member, other.end, true)))
            continue;
        if (beam)
            *beam = other.getId();
        if (beamEnd)
            *beamEnd = other.end;
        return true;
    }
    return false;
}

bool StructColumnCurveDriver::isStructJoinedAtEnd(const FamilyInstance* column, int end, bool structRefsOnly) const {
    // A beam that holds the end counts as a structural join whatever `structRefsOnly` says.
    return isDrivenByBeam(column, end) || StructCurveDriverBase::isStructJoinedAtEnd(column, end, structRefsOnly);
}

// Only walls determine the end directly; other members do so through the column's steps.
bool StructColumnCurveDriver::isEndDetermByNbrsImpl(const Element* column, int end, const EndInfo& neighbor) const {
    const ADocument* doc = column ? column->getDocument() : nullptr;
    return doc && doc->getElementAs<VWall>(neighbor.getElementId()) &&
           StructCurveDriverBase::isEndDetermByNbrsImpl(column, end, neighbor);
}

// ---- Detaching -----------------------------------------------------------------------------------------------------

void StructColumnCurveDriver::clearAttachmentData(FamilyInstance* column, int end) {
    m_attachmentData.setLevelReference(column, end, ElementId(), false);
    m_attachmentData.setAttachmentDistance(column, end, 0.0, false);
    // With -1 neither end of a beam is referenced, so getFollowedAtoms finds no matching end for
    // an attachment by distance.
    m_attachmentData.setEndOfReferencedElement(column, end, -1, false, false);
}

// Removes the cuts that beams make in the column, except those by `keep` and, for a single end, by
// the beam that holds the other end. An `end` of -1 stands for the whole column and spares only
// `keep`; an invalid `keep` spares nothing.
Err StructColumnCurveDriver::detachCutSteps(FamilyInstance* column, int end, ElementId keep) const {
    if (!column || end < -1 || end > 1)
        return Err_InvalidInput;
    ElementId otherBeam;
    // Cuts belong to the column and not to one of its ends, so without this the change at one end
    // would also remove the cut at the other.
    if (isEnd(end))
        isDrivenByBeam(column, 1 - end, &otherBeam);
    const ADocument* doc = column->getDocument();
    // The ids are collected first, so that no step is removed while the steps are being walked.
    Arr<ElementId> cutters;
    for (const CutStructureWithPlaneGStep* step : CutStructureWithPlaneGStep::getAllCutStructureWithPlaneGSteps(column))
        if (const ElementId id = step->getWithId(); id.isValid() && id != keep && id != otherBeam)
            if (const auto* beam = doc ? doc->getElementAs<FamilyInstance>(id) : nullptr;
                beam && beam->getStructType() == StructuralType::Beam)
                cutters.append(id);
    for (const ElementId id : cutters) {
        CutStructureWithPlaneGStep::removeCutStructureWithPlaneGStep(column, id, false);
        column->markAtomTouched(AtomType::InstanceTransform);
    }
    return Err_Success;
}

Err StructColumnCurveDriver::detachFromJoinedElems(FamilyInstance* column, int end, bool thisEndOnly, bool regenerate) {
    // The cuts go first. If that fails, the joins aren't touched.
    const Err err = detachCutSteps(column, end, ElementId());
    return err ? err : StructCurveDriverBase::detachFromJoinedElems(column, end, thisEndOnly, regenerate);
}

bool StructColumnCurveDriver::removeGeomJoinedImpl(Element* column, int end, const EndInfo* joined,
                                                   kvo::Map<int, Arr<ElementId>>* kept, bool onlyUnattached,
                                                   kvo::Map<EndInfo, kvo::Set<EndInfo>>* named) const {
    // If the element isn't a family instance, detachCutSteps reports invalid input, and the result
    // is false without a call to the base class.
    return !detachCutSteps(asKindOf<FamilyInstance>(column), end, ElementId()) &&
           StructCurveDriverBase::removeGeomJoinedImpl(column, end, joined, kept, onlyUnattached, named);
}

void StructColumnCurveDriver::updateAfterJoinChange(Element* element, int end) {
    auto* column = asKindOf<FamilyInstance>(element);
    if (isEnd(end)) {
        if (!column) {
            A_WARN("Input Element has to be FamilyInstance (Column)");
            return;
        }
        ElementId beam;
        // The attachment settings describe the relation to the beam that holds the end, so they
        // are reset once there is none.
        if (!isDrivenByBeam(column, end, &beam))
            clearAttachmentData(column, end);
        // If no beam holds the end, `beam` is invalid here, and the cuts of all beams go except
        // that of the other end's beam.
        detachCutSteps(column, end, beam);
    }
    StructCurveDriverBase::updateAfterJoinChange(element, end);
    // A column held at both ends can't keep its angle.
    if (column && m_type == SlantedOrVericalColumnType::CT_AngleDriven &&
        !SlantedColumnUtil::isColumnStyleAcceptable(column, m_type))
        setColumnType(column, SlantedOrVericalColumnType::CT_EndPointDriven);
}

void StructColumnCurveDriver::addDeletionParents(const Element* column, DeletionParentsArgs* args,
                                                 kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                                 kvo::Set<ElementId>* referenced) const {
    StructCurveDriverBase::addDeletionParents(column, args, parents, dependencies, referenced);
    // Only the level of the base takes the column with it when deleted. The top's level isn't
    // added here.
    if (parents && m_refLevels[0].isValid())
        parents->insert(m_refLevels[0]);
}

bool StructColumnCurveDriver::updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                                                const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    auto* column = asKindOf<FamilyInstance>(element);
    A_ASSERT(column && column->getCurveDriver() == this);
    for (int end = 0; column && end < 2; ++end) {
        ElementId beam;
        if (isDrivenByBeam(column, end, &beam)) {
            // While the beam that holds the end survives, the deletion of other members there
            // doesn't matter.
            if (!isDeleted(beam))
                continue;
            clearAttachmentData(column, end);
            detachCutSteps(column, end, beam);
            // Makes the step for the attachment type of this end run again without the beam.
            column->markAtomTouched(AtomType::StructEndAttachmentType, end);
            continue;
        }
        Arr<EndInfo> joined;
        getElemsAtControlJoin(end, &joined);
        // Without a beam, the loss of any joined element is enough to recompute the end and reset
        // its attachment.
        if (std::any_of(joined.begin(), joined.end(), [&](const EndInfo& other) {
                return other.getElementId().isValid() && isDeleted(other.getElementId());
            })) {
            column->markAtomTouched(AtomType::CurveEnd, end);
            clearAttachmentData(column, end);
        }
    }
    return StructCurveDriverBase::updateForDeletion(element, args, isDeleted, doc);
}

// ---- Checking the joined ends --------------------------------------------------------------------------------------

namespace {

// The order matters: checkForAttachedStructElems takes the maximum to find the worst case.
enum class Fit { Stays, SlidAlong, Lost };  // in order of severity

// Compares the end with where the joined member would put it. Stays means that nothing has to
// change, SlidAlong that the members still touch but at another place, and Lost that they no
// longer meet.
Fit checkJoin(const FamilyInstance& column, int end, const EndInfo& joined, bool isFirst) {
    const auto* other = column.getDocument()->getElementAs<FamilyInstance>(joined.getElementId());
    const bool isBeam = other && other->getStructType() == StructuralType::Beam;
    // Members that are neither beams nor columns with a line, such as walls, aren't judged here.
    if (!other || other == &column || (!isBeam && !other->isCurveDrivenColumn()))
        return Fit::Stays;
    XYZ move;
    const bool isLost = computeColumnEndMove(&column, end, other, &move, isFirst && isBeam) != Err_Success;
    // Even if the end needn't move, the place of the join may have changed.
    if (!isLost && vecLength(move) <= kVecTolerance)
        return isEndAtJoinPosition(&column, end, other->getId(), joined.getEnd()) ? Fit::Stays : Fit::SlidAlong;
    // Only a beam that meets the column with its own end can have slid along the column. For
    // others a needed move means that the join is lost.
    if (isLost || !isBeam || !isEnd(joined.getEnd()))
        return Fit::Lost;
    // Starts above zero, so that the join counts as lost if closestPoint doesn't set it.
    double distance = 1.0;
    const XYZ beamEnd = other->getCurveDriver()->getCurve()->getEnd(joined.getEnd());
    // For a column from height 0 to 10, a beam end on the line at height 9 has distance 0 and has
    // slid along; one that is 0.5 off to the side is lost.
    column.getCurveDriver()->getCurve()->closestPoint(beamEnd, nullptr, nullptr, false, &distance);
    return almostEqual(distance, 0.0) ? Fit::SlidAlong : Fit::Lost;
}

}  // namespace

Err StructColumnCurveDriver::checkForAttachedStructElems(const Element* element, bool checkOnly, bool* attached) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    if (!A_ASSERT(column && column->getCurveDriver() == this && (!checkOnly || attached)))
        return Err_Success;
    // The elements named in the error: the column and every member whose join doesn't fit.
    kvo::Set<ElementId> shown{column->getId()};
    Fit worst = Fit::Stays;
    int failingEnd = -1;
    for (int end = 0; end < 2; ++end) {
        Arr<EndInfo> joined;
        getElemsAtControlJoin(end, &joined);
        bool fails = false;
        for (int i = 0; i < joined.size(); ++i) {
            const Fit fit = checkJoin(*column, end, joined[i], i == 0);
            if (fit == Fit::Stays)
                continue;
            shown.insert(joined[i].getElementId());
            worst = std::max(worst, fit);
            fails = true;
        }
        // Ends up as -1 for no failure, 0 or 1 for one end, and 2 for both: if end 0 fails it
        // becomes 0, and if end 1 then fails too, 2.
        if (fails)
            failingEnd = failingEnd == -1 ? end : 2;
    }
    // Despite its name, `attached` reports that at least one join no longer fits. Nothing is
    // posted in this mode.
    if (checkOnly)
        *attached = failingEnd != -1;
    ADocument* doc = column->getDocument();
    if (checkOnly || failingEnd == -1 || !doc)
        return Err_Success;
    // One lost join is enough for the error. If members have merely slid along, they are unjoined
    // silently once the execution is over.
    if (worst == Fit::Lost)
        postCannotKeepJoinedError(doc, column->getId(), failingEnd, shown);
    else
        doc->postAfterExecutionCallback(new SilentUnjoinStructElemCB(column->getId(), failingEnd), nullptr);
    return Err_Success;
}

// ---- Regeneration --------------------------------------------------------------------------------------------------

void StructColumnCurveDriver::getAllAtoms(const Element* column, Arr<Atom>* atoms) const {
    const ElementId id = column->getId();
    // An index of -1 means the column as a whole, 0 and 1 its ends.
    const auto add = [&](int type, int index = -1) { atoms->append(Atom(type, id, index)); };
    const auto addEnds = [&](int type) {
        add(type, 0);
        add(type, 1);
    };
    addEnds(AtomType::ControlJoin);
    add(AtomType::ColumnCurveValidity);
    add(AtomType::StructEndsCheck);
    add(AtomType::StructWallJoinCheck);
    addEnds(AtomType::ColumnLevelOffset);
    // These atoms exist only while the column is vertical, so the set depends on the column's
    // type.
    if (isVerticalColumn()) {
        add(AtomType::VerticalColumn);
        addEnds(AtomType::VerticalColumnEnd);
    }
    addEnds(AtomType::StructEndAttachmentType);
    StructCurveDriverBase::getAllAtoms(column, atoms);
}

void StructColumnCurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    if (!column) {
        A_WARN("Non family instance calling column curve driver function");
        return;
    }
    const ElementId id = column->getId();
    // Filled by the first loop and read by the second: walls place an end only if it follows no
    // beam or column.
    bool followsMembers[2] = {};
    steps->append(new StructColumnCurveValidityStep(id));
    steps->append(new CheckStructEndsAttachedStep(id));
    for (int end = 0; end < 2; ++end) {
        steps->append(new StructColumnTrackLevelOffsetStep(id, end));
        steps->append(new UpdateStructEndAttachmentType(id, end));
        steps->append(new StructColumnEndPlaneStep(id, end));
        const Arr<Atom> followed = getFollowedAtoms(column, end);
        followsMembers[end] = !followed.empty();
        // Makes the control join wait for the members that this end follows. propagateStep then
        // reacts to the join and adds the step that moves the end.
        if (followsMembers[end])
            steps->append(makeOrderStep(Atom(AtomType::ControlJoin, id, end), followed).release());
        steps->append(makeAttachmentStep(*column, end).release());
        const bool isAttached =
            end == 0 ? column->bottomIsAttachedAndActive(true) : column->topIsAttachedAndActive(true);
        // An angle-driven end that follows a member can't also hold its height over the level, so
        // it gets no step for the offset. The same goes for an end with an active attachment.
        const bool keepsAngle =
            m_type == SlantedOrVericalColumnType::CT_AngleDriven && followsMembers[end] && !isEndAtSideJoin(end);
        if (!isAttached && !keepsAngle)
            steps->append(new StructColumnMaintainLevelOffsetStep(id, end));
    }
    for (int end = 0; end < 2; ++end) {
        Arr<ElementId> walls;
        int wallEnd = -1;
        // Only the first wall found places the end, and only if the end is really attached to it.
        if (followsMembers[end] || !isEndDetermByNbrs(column, end, &walls) || walls.empty() ||
            !isAttachedAtEndTo(end, walls[0], &wallEnd))
            continue;
        auto* step = new StructCurveEndPointStep(id, end, walls[0], wallEnd, true, false);
        // The end also depends on the wall's whole curve, in addition to what the step names
        // itself.
        step->addParent(Atom(AtomType::Curve, walls[0]));
        steps->append(step);
    }
    steps->append(new CheckStructWallJoinStep(id));
}

// The atoms that the end depends on: the beam that drives it, otherwise the columns that it meets.
Arr<Atom> StructColumnCurveDriver::getFollowedAtoms(const FamilyInstance* column, int end) const {
    Arr<Atom> atoms;
    ElementId beam;
    if (isDrivenByBeam(column, end, &beam)) {
        atoms.append(Atom(AtomType::Curve, beam));
        // An attachment by distance is measured from one end of the beam, so only that end counts:
        // with referenced end 1, only the atom of end 1 is added. Other attachment types depend on
        // both ends.
        for (int beamEnd = 0; beamEnd < 2; ++beamEnd)
            if (m_attachmentData.getAttachmentType(end) != AttachmentType::Distance ||
                m_attachmentData.getEndOfReferencedElement(end) == beamEnd)
                atoms.append(Atom(AtomType::CurveEnd, beam, beamEnd));
        atoms.append(Atom(AtomType::StructEndAttachment, column->getId(), end));
        atoms.append(Atom(AtomType::CurveSketchPlane, beam));
        return atoms;
    }
    bool isMidJoin = false;
    // At a mid join only columns that are met along their line count. These are followed through
    // their whole curve, columns met at an end through the movement of that end.
    for (const Neighbor& other : findNeighbors(*this, column, end, &isMidJoin))
        if (other.member->isCurveDrivenColumn() && (!isMidJoin || !isEnd(other.end)))
            atoms.append(isEnd(other.end) ? Atom(AtomType::ColumnEndMoved, other.getId(), other.end)
                                          : Atom(AtomType::Curve, other.getId()));
    if (isMidJoin)
        atoms.append(Atom(AtomType::CurveControl, column->getId(), end));
    return atoms;
}

// ---- Following other columns ---------------------------------------------------------------------------------------

namespace {
// The atoms for movements of the column's own ends.
constexpr int kMoves[] = {AtomType::CurveEndPoint, AtomType::ColumnEndMove, AtomType::ColumnLevelOffset};
}  // namespace

// The column that leads at this end. One joined along its line takes precedence over one joined at its end, and leads
// even if it hasn't moved, because this end may have been moved near it.
ElementId StructColumnCurveDriver::findMovedColumn(const FamilyInstance* column, int end,
                                                   const RegenStepRepository& repository) const {
    const ControlledConstDocAccess doc(column->getDocument());
    ElementId found;
    bool isMidJoin = false;
    for (const Neighbor& other : findNeighbors(*this, column, end, &isMidJoin)) {
        if (!other.member->isCurveDrivenColumn())
            continue;
        // Returns at once, even if a column joined at its end was found before. This gives the
        // join along a line its precedence.
        if (!isEnd(other.end))
            return other.getId();
        if (!found.isValid() &&
            repository.isAtomTouched(Atom(AtomType::ColumnEndMoved, other.getId(), other.end), doc)) {
            found = other.getId();
            // At a mid join the search goes on, because a column joined along its line may still
            // follow in the list.
            if (!isMidJoin)
                return found;
            A_WARN("Move triggered by mid join, but not following mid-join");
        }
    }
    return found;
}

// Makes the step that moves the end after the member it follows. Empty if there is no such member,
// or if the end or the line has been moved in its own right.
Owner<RegenStep> StructColumnCurveDriver::makeFollowingStep(const FamilyInstance* column, int end,
                                                            const RegenStepRepository& repository) const {
    const ElementId id = column->getId();
    const ControlledConstDocAccess doc(column->getDocument());
    // A touched atom that no step computes was changed from outside the regeneration, so it is
    // taken as an edit by the user.
    const auto isMovedByUser = [&](const Atom& atom) {
        return repository.isAtomTouched(atom, doc) && !repository.hasStep(atom);
    };
    // The end's own movement wins. Following a member as well would place the same end twice.
    for (const int type : kMoves)
        if (repository.isAtomTouched(Atom(type, id, end), doc))
            return {};
    if (isMovedByUser(Atom(AtomType::Curve, id)) || isMovedByUser(Atom(AtomType::CurveEnd, id, end)))
        return {};
    ElementId driving;
    // A beam that holds the end comes before any column.
    if (!isDrivenByBeam(column, end, &driving))
        driving = findMovedColumn(column, end, repository);
    if (!driving.isValid())
        return {};
    Owner<RegenStep> step(new StructColumnEndPointStep(id, end, driving, true));
    step->setUserChanged(false);
    return step;
}

// The end has moved: updates the line, the end and everything that follows it.
bool StructColumnCurveDriver::addStepsAfterMove(const FamilyInstance* column, int end, const Atom& atom,
                                                RegenStepRepository* repository) const {
    const ElementId id = column->getId();
    const ControlledDocAccess doc(column->getDocument());
    // The end depends on its own movements, the line on those of both ends.
    Arr<Atom> ofEnd, ofLine;
    for (const int type : kMoves) {
        ofEnd.append(Atom(type, id, end));
        ofLine.append(Atom(type, id, 0));
        ofLine.append(Atom(type, id, 1));
    }
    const Atom line(AtomType::Curve, id);
    // Tells whether the step that computes a movement itself waits for the line, as a parent or
    // just for its order. Making the line wait for that movement would then close a circle. An
    // atom without a step has no parents and gives false.
    const auto followsLine = [&](const Atom& moving) {
        RegenStep* step = repository->getStep(moving);
        Arr<Atom> parents;
        if (step) {
            step->getParents(doc, &parents);
            step->getAllOrderOnlyParents(doc, &parents);
        }
        return parents.contains(line);
    };
    bool added = false;
    const auto add = [&](int type, int index, const Arr<Atom>& parents) {
        // addStep returns zero on success. The call stands before `|| added` so that it is made
        // each time; the other way round, it would be skipped after the first success.
        added = !repository->addStep(makeOrderStep(Atom(type, id, index), parents), doc) || added;
    };
    if (!repository->hasStep(Atom(AtomType::CurveEnd, id, end))) {
        // A new level offset moves the end of an angle-driven column along its line, so the line
        // itself needs no step. An end at a side join is the exception.
        const bool keepsAngle = m_type == SlantedOrVericalColumnType::CT_AngleDriven &&
                                atom.getType() == AtomType::ColumnLevelOffset && !isEndAtSideJoin(end);
        if (!keepsAngle && !repository->isAtomTouched(line, doc) &&
            std::none_of(ofEnd.begin(), ofEnd.end(), followsLine))
            add(AtomType::Curve, -1, ofLine);
        add(AtomType::CurveEnd, end, ofEnd);
    }
    // This is the atom that other columns watch in getFollowedAtoms and findMovedColumn, so a
    // movement passes from column to column.
    if (!repository->hasStep(Atom(AtomType::ColumnEndMoved, id, end)))
        add(AtomType::ColumnEndMoved, end, ofEnd);
    return added;
}

bool StructColumnCurveDriver::propagateStep(const Element* element, const Atom& atom, RegenStepRepository* repository,
                                            bool secondPass, int) const {
    const auto* column = asKindOf<const FamilyInstance>(element);
    // Reacts only in the first pass and only to the column's own atoms.
    if (secondPass || !A_ASSERT(column) || atom.getElementId() != column->getId())
        return false;
    // Atoms of the column as a whole have no end here and are ignored.
    const int end = atom.getOtherData();
    if (!isEnd(end))
        return false;
    // A movement of an end updates what depends on it. A control join, further down, may start
    // such a movement.
    if (isOneOf(atom.getType(), kMoves))
        return addStepsAfterMove(column, end, atom, repository);
    if (atom.getType() != AtomType::ControlJoin)
        return false;
    Owner<RegenStep> step = makeFollowingStep(column, end, *repository);
    // True only if there was a member to follow and the repository accepted the step.
    return step && !repository->addStep(std::move(step), ControlledConstDocAccess(column->getDocument()));
}
