// Compares copies of linked components with their originals by position, phases and type, one rule
// for each. A rule holds an accepted state, which counts as agreed, and a stored state, the one
// last accepted or reported, so that the same difference isn't reported as new at each check. A
// check reads the present state through WatchedInstance, then either accepts it or stores it and
// reports the rule as broken. The user can accept the present state or, for the position, have the
// copy moved. FixtureCopyWatchHelper adds the rules to a watch and freezes free copies when the
// watching ends.
#define A_SOURCE "Elem\\FixtureCopyWatch"
#include "Copying/FixtureWatchRules.h"

#include "Copying/FamilyCopyingEnumerations.h"
#include "Copying/FixturePlacement.h"
#include "Copying/WatchedInstance.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Kernova/Instances/TvlLinkSymbol.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "TovelDB/Links/CopyWatchUtil.h"
#include "TovelDB/Links/WatchElem.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_CLASS_DEF(MaintainFixturePositionRule, WatchRule, A_CREATE)
A_FIELDS(MaintainFixturePositionRule, 5, A_F(m_storedBasePos), A_F(m_storedChildPos), A_F(m_origBasePos),
         A_F(m_origChildPos), A_F(m_acceptedTurns), A_F(m_storedTurns), A_F(m_needsUpgradeFixturePositions),
         A_UPGRADER(4, [](MaintainFixturePositionRule& rule, const ClassUpgradeContext&) {
             // Converting the positions takes both instances, so only a flag is set here. The
             // first check that finds them does the conversion.
             rule.m_needsUpgradeFixturePositions = true;
         }))
A_CLASS_DEF(MaintainFixturePhaseRule, WatchRule, A_CREATE)
A_FIELDS(MaintainFixturePhaseRule, 6, A_F(m_baseCreatedPhaseId), A_F(m_storedBaseCreatedPhaseId),
         A_F(m_baseDemolishedPhaseId), A_F(m_storedBaseDemolishedPhaseId), A_F(m_childCreatedPhaseId),
         A_F(m_storedChildCreatedPhaseId), A_F(m_childDemolishedPhaseId), A_F(m_storedChildDemolishedPhaseId),
         A_F(m_error), A_UPGRADER(5, [](MaintainFixturePhaseRule& rule, const ClassUpgradeContext&) {
             // With the stored phases equal to the accepted ones, the next difference from the
             // accepted state also differs from the stored state and is reported as new.
             rule.storePhases(rule.getAccepted());
         }))
A_CLASS_DEF(MaintainFixtureTypeRule, WatchRule, A_CREATE)
A_FIELDS(MaintainFixtureTypeRule, 6, A_F(m_baseTypeId), A_F(m_storedBaseTypeId), A_F(m_childTypeId),
         A_F(m_storedChildTypeId), A_UPGRADER(5, [](MaintainFixtureTypeRule& rule, const ClassUpgradeContext&) {
             // As for the phases, the stored types start out as the accepted ones, so that a later
             // change counts as new.
             rule.m_storedBaseTypeId = rule.m_baseTypeId;
             rule.m_storedChildTypeId = rule.m_childTypeId;
         }))

namespace {

// The point on the host is mapped through the link before subtracting, so the offset is a vector
// in this document, like the copy's position.
XYZ getOffsetToFace(const WatchedInstance& now) {
    return now.link.mapPoint(getPointOnHost(*now.original)) - now.getOriginalPosition();
}

const RegisterFailureDefinition kFailure =
    defineFailure(CopyMonitorFailures::CannotMoveHostedFixtureViaCopyMonitor, FailureSeverity::Warning,
                  {"String_Family_CannotMoveHostedFixtureViaCopyMonitor", 6368});

// Moves the copy to follow its original, at the accepted distance.
class WatchRuleModifyFixturePosition : public WatchRuleAction {
public:
    AString getActionName(const MonitorRelationshipCell& cell) const override {
        const WatchElem* watch = getWatch(cell);
        return watch ? AString::formatRes({"String_Family_ModifyWatchingFixture", 6367}, getName(*watch)) : AString();
    }
    Err execute(ADocument* doc, const MonitorRelationshipCell& cell, WatchRule* writable) const override {
        const EarlierCalls::Whole call(doc);
        const WatchElem* watch = getWatch(cell);
        const WatchedInstance now = watch ? WatchedInstance(*watch) : WatchedInstance();
        if (!now)
            return Err_Failure;
        auto* rule = asKindOf<MaintainFixturePositionRule>(writable);
        if (!rule)
            return A_WARNED(Err_Failure, "Wrong Rule");
        const PointOnFaceDriver* driver = now.copy->getPointOnFaceDriver();
        // Such a copy has neither a free driver nor a level to be moved by. The user gets a
        // warning that shows the copy, and the rule keeps its state, so the difference isn't taken
        // as settled.
        if (!(driver && driver->isFree()) && !now.copy->getAssocLevelId().isValid()) {
            Owner<FailureMessage> message(
                new FailureMessage(CopyMonitorFailures::CannotMoveHostedFixtureViaCopyMonitor));
            message->setMessageString(getName(*watch));
            message->setRefsToShow(now.copy->getId());
            doc->postError(std::move(message));
            return Err_Success;
        }
        FixtureTurn due;
        const FamilySymbol& type = *now.copy->getMasterFamilySymbol();
        // Uses the copy's own type, as its family may be placed differently from the original's,
        // such as on a face instead of in a wall.
        if (const Err err = getCopiedFixtureTurn(*now.original, type, now.link, &due))
            return err;
        const XYZ toFace = getOffsetToFace(now);
        XYZ offset = toFace;
        // The accepted distance is measured from the face, not from the original's position. If
        // the copy was accepted 0.6 from the original with the face at 0.1, the distance is 0.5;
        // once the face is at 0.2, the copy goes to 0.7. getTurn reads the copy's present
        // orientation, so this must precede moveTo.
        if (!isFlippedOver(now, due))
            offset = offset + getTurn(*now.copy, due).mapVector(rule->getAcceptedOffset(toFace));
        if (const Err err = moveTo(now.getOriginalPosition() + offset, due, doc, now.copy))
            return err;
        // flipX and flipY toggle, so each is called only where the present state differs from the
        // due one.
        if (now.copy->flippedX() != due.isFlippedX)
            now.copy->flipX();
        if (now.copy->flippedY() != due.isFlippedY)
            now.copy->flipY();
        // acceptTurn below reads the copy's transform, which must reflect the move and the flips
        // by then. Errors up to here return before the rule is changed, so a failed move leaves
        // the accepted state as it was.
        if (const Err err = doc->regenerate(RegenerateOptions("WatchRuleModifyFixturePosition::execute")))
            return err;
        cell.preTouchElement();
        rule->acceptTurn(now);
        // Sets the stored positions as well as the accepted ones, so the finished move becomes the
        // new starting point for checks.
        rule->recomputeRule(now.getOriginalPosition(), now.getOriginalPosition() + offset);
        return Err_Success;
    }

private:
    static AString getName(const WatchElem& watch) {
        AString name;
        getShortStatusPromptElemName(&name, watch.getWatchingElement(), true);
        return name;
    }
    // Then it is on the other side, for which no distance was accepted.
    static bool isFlippedOver(const WatchedInstance& now, const FixtureTurn& due) {
        // A differing Y flip always counts. A differing X flip counts only if the link isn't
        // mirrored.
        return now.copy->flippedY() != due.isFlippedY ||
               (now.link.det() > 0.0 && now.copy->flippedX() != due.isFlippedX);
    }
    static Err moveTo(const XYZ& point, const FixtureTurn& due, ADocument* doc, FamilyInstance* copy) {
        // A copy with a driver gets a new free one that contains both the point and the
        // orientation, so no separate rotation or move is needed.
        if (copy->getPointOnFaceDriver()) {
            Owner<PointOnFaceDriver> there = makeFreeDriver(doc, point, due, false);
            return copy->setPointOnFaceDriver(there);
        }
        XYZ own;
        copy->getRefDir(&own, true);
        // Measured before the direction is set, so the move ends at `point` only as long as
        // setRefDir leaves the origin in place.
        const XYZ way = point - copy->getComputedInstOrigin();
        if (!vecAlmostEqual(own, due.direction))
            copy->setRefDir(due.direction, true);
        return copy->move(way.data(), nullptr);
    }
    // The accepted offset is rotated with the copy.
    static Trf getTurn(const FamilyInstance& copy, const FixtureTurn& due) {
        // On a driver, the frame's Z and X are matched with the due normal and direction.
        // Otherwise Z stays up, and the copy turns only about the vertical: from X (1, 0, 0) to
        // (0, 1, 0), an accepted offset of (0.5, 0, 0) becomes (0, 0.5, 0).
        Trf turn;
        if (const PointOnFaceDriver* driver = copy.getPointOnFaceDriver()) {
            Trf before;
            driver->getData(copy.getDocument(), nullptr, nullptr, &before);
            Trf::findRigidBodyTrf({}, before.getZ(), before.getX(), {}, due.normal, due.direction, &turn);
        } else {
            XYZ before;
            copy.getRefDir(&before, true);
            Trf::findRigidBodyTrf({}, {0, 0, 1}, before, {}, {0, 0, 1}, due.direction, &turn);
        }
        return turn;
    }
};

// Takes pointers so that the rules' own fields are reset in place. Invalid ids are skipped before
// the closure is asked, and deleted ones become invalid.
template <class T>
void setIfDeleted(const kvo::Closure1<ElementId, bool>& isDeleted, std::initializer_list<T*> ids) {
    for (T* id : ids)
        if (id->isValid() && isDeleted(*id))
            *id = T();
}

// Skips invalid ids, so callers can pass fields that may be unset, such as the phase of a
// demolition that never happened.
void addValid(kvo::Set<ElementId>* ids, std::initializer_list<ElementId> more) {
    for (const ElementId id : more)
        if (id.isValid())
            ids->insert(id);
}

}  // namespace

// The original's phases are ids of the linked document. Wrapping them as ForeignElemRef keeps them
// apart from the copy's ids, which belong to this one.
static MaintainFixturePhaseRule::Phases getPhases(const WatchedInstance& now) {
    return {ForeignElemRef(now.original->getCreatedPhaseId()), ForeignElemRef(now.original->getDemolishedPhaseId()),
            now.copy->getCreatedPhaseId(), now.copy->getDemolishedPhaseId()};
}

// `original` is looked up only if the element is a family instance and the pick can be resolved
// through the link. The const_cast is there because the move action changes the copy through this
// pointer.
WatchedInstance::WatchedInstance(const Element* element, const Pick& pick)
    : copy(asKindOf<FamilyInstance>(const_cast<Element*>(element))) {
    const Element* found = nullptr;
    if (copy && !getElementAndTrfForCopyWatch(copy->getDocument(), pick, &found, &link, &linked))
        original = asKindOf<FamilyInstance>(found);
}

// ---- Position ----------------------------------------------------------------------------------------------------

MaintainFixturePositionRule::MaintainFixturePositionRule(const Element* copy, const Pick* original, bool* isSetUp) {
    // If either instance is missing, nothing is accepted, and addRule drops the rule because
    // isSetUp is false.
    const WatchedInstance now(copy, *original);
    *isSetUp = bool(now);
    if (now)
        accept(now);
}

void MaintainFixturePositionRule::accept(const WatchedInstance& now) {
    recomputeRule(now.getOriginalPosition(), now.getCopyPosition());
    acceptTurn(now);
}

// Replaces only the accepted turns. The positions are set separately, as the move action records
// its target instead of reading the copy's position.
void MaintainFixturePositionRule::acceptTurn(const WatchedInstance& now) { m_acceptedTurns = getTurns(now); }

void MaintainFixturePositionRule::recomputeRule(const XYZ& original, const XYZ& copy) {
    m_origBasePos = m_storedBasePos = original;
    m_origChildPos = m_storedChildPos = copy;
}

// In a mirrored link, the copy is flipped instead of mirrored.
Arr<Trf> MaintainFixturePositionRule::getTurns(const WatchedInstance& now) {
    // Returns three entries in a fixed order: the due orientation, the copy's own, and the offset
    // to the face. The flips are packed into the origins as 0 or 1, so a flip in X alone gives (1,
    // 0, 0) and isEqual compares it along with the axes. In a mirrored link, Y is negated and the
    // X flip inverted so that the first two entries can be equal.
    const bool isMirrored = now.link.det() < 0.0;
    const Trf due = now.link * now.original->getTrf(), own = now.copy->getTrf();
    const XYZ dueFlips(now.original->flippedX() != isMirrored, now.original->flippedY(), 0.0),
        ownFlips(now.copy->flippedX(), now.copy->flippedY(), 0.0);
    return {Trf(due.getX(), (isMirrored ? -1.0 : 1.0) * due.getY(), due.getZ(), dueFlips),
            Trf(own.getX(), own.getY(), own.getZ(), ownFlips), Trf::translation(getOffsetToFace(now))};
}

// What remains is the copy's distance from the face at the time of acceptance. With fewer than
// three accepted turns, the offset passed in takes the place of the one that wasn't saved.
XYZ MaintainFixturePositionRule::getAcceptedOffset(const XYZ& offsetToFace) const {
    return m_origChildPos - m_origBasePos -
           (m_acceptedTurns.size() < 3 ? offsetToFace : m_acceptedTurns[2].getOrigin());
}

// Older documents don't contain the offset to the face.
static bool areSame(const Arr<Trf>& now, const Arr<Trf>& before) {
    // Compares as many entries as `before` has, so `now` must be at least as long. Two saved turns
    // are compared by orientation alone, and an empty list never matches, which makes a rule
    // without saved turns depend on the other tests.
    return !before.empty() && std::equal(before.begin(), before.end(), now.begin(),
                                         [](const Trf& one, const Trf& other) { return one.isEqual(other, 1e-6); });
}

// Older documents stored family origins instead of component positions.
void MaintainFixturePositionRule::upgradeAfterLinkLoading(const WatchedInstance& now) {
    const auto rebase = [&](const FamilyInstance& instance, const XYZ& position, XYZ* stored, XYZ* accepted) {
        XYZ origin;
        instance.getInstanceOrigin(&origin, true);
        // If both kinds of origin coincide, the saved values need no conversion.
        if (vecAlmostEqual(origin, instance.getComputedInstOrigin()))
            return;
        if (getCurrentStatus() == WatchRuleStatus::Holds)
            *stored = position;
        *accepted = position;
    };
    rebase(*now.original, now.getOriginalPosition(), &m_storedBasePos, &m_origBasePos);
    rebase(*now.copy, now.getCopyPosition(), &m_storedChildPos, &m_origChildPos);
    m_needsUpgradeFixturePositions = false;
}

Err MaintainFixturePositionRule::checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                                                   WatchRuleStatus::Enum* status) {
    const WatchElem* watch = getWatch(cell);
    if (!watch)
        return Err_Failure;
    const WatchedInstance now(*watch);
    // Has to come before the comparisons, which would otherwise measure present positions against
    // saved family origins.
    if (now && m_needsUpgradeFixturePositions)
        upgradeAfterLinkLoading(now);
    const XYZ original = now ? now.getOriginalPosition() : XYZ(), copy = now ? now.getCopyPosition() : XYZ();
    const Arr<Trf> turns = now ? getTurns(now) : Arr<Trf>();
    // The place is right if the copy is exactly on the original or if neither has left its
    // accepted position. Equal distance isn't enough: if both move by 1 from an accepted distance
    // of 0.5, the rule no longer holds.
    const bool isPlaceRight =
        vecDist(original, copy) <= kVecTolerance ||
        (vecDist(original, m_origBasePos) <= kVecTolerance && vecDist(copy, m_origChildPos) <= kVecTolerance);
    // Without a saved offset to the face, there is nothing to compare, and the face counts as
    // unchanged.
    const bool isFaceSame = !now || m_acceptedTurns.size() < 3 || turns[2].isEqual(m_acceptedTurns[2], 1e-6);
    // The orientation is right if it is as accepted, or if the copy now matches the original and
    // the face hasn't shifted. `turns` is empty without both instances, so !now must be tested
    // before turns[0] is read.
    if (!now ||
        (isPlaceRight && (areSame(turns, m_acceptedTurns) || (isFaceSame && turns[0].isEqual(turns[1], 1e-6))))) {
        *status = WatchRuleStatus::Holds;
        // A matching state becomes the accepted one. If an instance can't be found, for instance
        // through its link, the rule holds but keeps its accepted state for later checks.
        if (now)
            accept(now);
        return Err_Success;
    }
    *message = {"String_Family_FixturePosChanged", 6323};
    // This difference is already stored, so the status stays as it is and only the message is
    // supplied.
    if (vecAlmostEqual(m_storedBasePos, original) && vecAlmostEqual(m_storedChildPos, copy) &&
        areSame(turns, m_storedTurns))
        return Err_Success;
    *status = WatchRuleStatus::Broken;
    // Remembers the difference as reported while leaving the accepted state alone, which the move
    // action needs for its distance.
    m_storedBasePos = original;
    m_storedChildPos = copy;
    m_storedTurns = turns;
    return Err_Failure;
}

void MaintainFixturePositionRule::addAllApplicableActions(const MonitorRelationshipCell&,
                                                          OwnerArr<WatchRuleAction>& actions) const {
    // A rule that holds needs no action. Otherwise the user can either accept the present state or
    // move the copy.
    if (getCurrentStatus() == WatchRuleStatus::Holds)
        return;
    actions.append(Owner<WatchRuleAction>(new AcceptCurrentState<MaintainFixturePositionRule>));
    actions.append(Owner<WatchRuleAction>(new WatchRuleModifyFixturePosition));
}

// ---- Phases ------------------------------------------------------------------------------------------------------

MaintainFixturePhaseRule::MaintainFixturePhaseRule(const Element* copy, const Pick* original, bool* isSetUp) {
    const WatchedInstance now(copy, *original);
    *isSetUp = bool(now);
    if (now)
        accept(now);
}

MaintainFixturePhaseRule::Phases MaintainFixturePhaseRule::getAccepted() const {
    return {m_baseCreatedPhaseId, m_baseDemolishedPhaseId, m_childCreatedPhaseId, m_childDemolishedPhaseId};
}
MaintainFixturePhaseRule::Phases MaintainFixturePhaseRule::getStored() const {
    return {m_storedBaseCreatedPhaseId, m_storedBaseDemolishedPhaseId, m_storedChildCreatedPhaseId,
            m_storedChildDemolishedPhaseId};
}

// Leaves the accepted phases alone, so reporting a difference doesn't also accept it.
void MaintainFixturePhaseRule::storePhases(const Phases& phases) {
    m_storedBaseCreatedPhaseId = phases.originalCreated;
    m_storedBaseDemolishedPhaseId = phases.originalDemolished;
    m_storedChildCreatedPhaseId = phases.copyCreated;
    m_storedChildDemolishedPhaseId = phases.copyDemolished;
}

void MaintainFixturePhaseRule::accept(const WatchedInstance& now) { recomputeRule(getPhases(now)); }

void MaintainFixturePhaseRule::recomputeRule(const Phases& phases) {
    storePhases(phases);
    m_baseCreatedPhaseId = phases.originalCreated;
    m_baseDemolishedPhaseId = phases.originalDemolished;
    m_childCreatedPhaseId = phases.copyCreated;
    m_childDemolishedPhaseId = phases.copyDemolished;
}

static ResourceId getPhaseMessage(int error) {
    switch (error) {
        case MaintainFixturePhaseError::CreatedDiffers:
            return {"String_Family_FixturePhaseCreatedChanged", 6356};
        case MaintainFixturePhaseError::DemolishedDiffers:
            return {"String_Family_FixturePhaseDemolishedChanged", 6357};
        // Both phases differ, which the general message below covers. Unknown values get the same
        // message, but with a warning.
        case MaintainFixturePhaseError::BothDiffer:
            break;
        default:
            A_WARN("MaintainFixturePhaseRule reports a violation without having any violation type");
    }
    return {"String_Family_FixturePhaseChanged", 6325};
}

Err MaintainFixturePhaseRule::checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                                                WatchRuleStatus::Enum* status) {
    const WatchElem* watch = getWatch(cell);
    if (!watch)
        return Err_Failure;
    const WatchedInstance now(*watch);
    // Without both instances there is nothing to compare. The rule holds, and its phases stay
    // untouched.
    if (!now) {
        *status = WatchRuleStatus::Holds;
        return Err_Success;
    }
    const Phases phases = getPhases(now), accepted = getAccepted();
    const auto* link = watch->getDocument()->getElementAs<TvlLinkInstance>(watch->getWatchedPick().getElemId());
    const TvlLinkSymbol* type = link ? link->getTvlLinkSymbol() : nullptr;
    // Phases of two documents have different ids, so the copy's phase is first translated by the
    // link's type into the linked document. Without that type, no phase counts as the same.
    const auto isSame = [type](ElementId own, ForeignElemRef other) {
        return type && type->getEquivalentPhaseInOtherDoc(own) == other.id();
    };
    const bool isCreatedSame = isSame(phases.copyCreated, phases.originalCreated),
               isDemolishedSame = isSame(phases.copyDemolished, phases.originalDemolished);
    // Holds if nothing changed since the last acceptance or if both phases correspond to the
    // original's. Accepting them here makes later checks start from the new phases.
    if (type && (phases == accepted || (isCreatedSame && isDemolishedSame))) {
        *status = WatchRuleStatus::Holds;
        recomputeRule(phases);
        return Err_Success;
    }
    // The same difference was stored before. m_error is kept in the rule so that its message can
    // be given again without working out the cause.
    if (phases == getStored()) {
        *message = getPhaseMessage(m_error);
        return Err_Success;
    }
    const bool hasCreatedChanged =
                   phases.originalCreated != accepted.originalCreated || phases.copyCreated != accepted.copyCreated,
               hasDemolishedChanged = phases.originalDemolished != accepted.originalDemolished ||
                                      phases.copyDemolished != accepted.copyDemolished;
    // A phase is named only if it changed since acceptance and doesn't correspond to the
    // original's, so a difference accepted earlier isn't blamed for a new one. The two values are
    // added, and getPhaseMessage relies on BothDiffer being their sum.
    m_error = (hasCreatedChanged && !isCreatedSame ? MaintainFixturePhaseError::CreatedDiffers : 0) +
              (hasDemolishedChanged && !isDemolishedSame ? MaintainFixturePhaseError::DemolishedDiffers : 0);
    storePhases(phases);
    *message = getPhaseMessage(m_error);
    *status = WatchRuleStatus::Broken;
    return Err_Failure;
}

void MaintainFixturePhaseRule::addAllApplicableActions(const MonitorRelationshipCell&,
                                                       OwnerArr<WatchRuleAction>& actions) const {
    if (getCurrentStatus() != WatchRuleStatus::Holds)
        actions.append(Owner<WatchRuleAction>(new AcceptCurrentState<MaintainFixturePhaseRule>));
}
// Only the copy's phases are reported, because the original's ids belong to the linked document
// and mean nothing among the elements of this one.
void MaintainFixturePhaseRule::addReferenced(kvo::Set<ElementId>* ids) const {
    addValid(ids, {m_childCreatedPhaseId, m_childDemolishedPhaseId, m_storedChildCreatedPhaseId,
                   m_storedChildDemolishedPhaseId});
}
// Leaves out the original's phases as well: the closure is asked about ids of this document, where
// an equal number could be a different element.
void MaintainFixturePhaseRule::forgetDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) {
    setIfDeleted(isDeleted, {&m_childCreatedPhaseId, &m_childDemolishedPhaseId, &m_storedChildCreatedPhaseId,
                             &m_storedChildDemolishedPhaseId});
}

// ---- Type --------------------------------------------------------------------------------------------------------

MaintainFixtureTypeRule::MaintainFixtureTypeRule(const Element* copy, const Pick* original, bool* isSetUp) {
    const WatchedInstance now(copy, *original);
    *isSetUp = bool(now);
    if (now)
        accept(now);
}

void MaintainFixtureTypeRule::accept(const WatchedInstance& now) {
    recomputeRule(now.getOriginalType(), now.copy->getTypeId());
}

// Setting both pairs at once ends any reported difference, since present, stored and accepted
// types are then equal.
void MaintainFixtureTypeRule::recomputeRule(ForeignElemRef original, ElementId copy) {
    m_baseTypeId = m_storedBaseTypeId = original;
    m_childTypeId = m_storedChildTypeId = copy;
}

Err MaintainFixtureTypeRule::checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                                               WatchRuleStatus::Enum* status) {
    *message = {"String_Family_MaintainFixtureType", 6326};
    const WatchElem* watch = getWatch(cell);
    if (!watch)
        return Err_Failure;
    const WatchedInstance now(*watch);
    const CopyWatchProperties* properties = now ? watch->getCopyWatchProperties() : nullptr;
    const ForeignElemRef original = now ? now.getOriginalType() : ForeignElemRef();
    const ElementId copy = now ? now.copy->getTypeId() : ElementId();
    // The types needn't be equal to hold: it is enough that the copy has the type that the
    // properties assign to the original's type. If the original changes from type A to B and B is
    // mapped to the copy's type, the new pair is accepted. Without properties there is no mapping
    // to break, so the rule holds too.
    if (!now || (original == m_baseTypeId && copy == m_childTypeId) || !properties ||
        properties->getCopyType(original) == copy) {
        *status = WatchRuleStatus::Holds;
        if (now)
            recomputeRule(original, copy);
        return Err_Success;
    }
    *message = {"String_Family_FixtureTypeChanged", 6327};
    // The pair was reported before, so the status isn't set again. Any further change of either
    // type differs from the stored pair and is reported.
    if (original == m_storedBaseTypeId && copy == m_storedChildTypeId)
        return Err_Success;
    m_storedBaseTypeId = original;
    m_storedChildTypeId = copy;
    *status = WatchRuleStatus::Broken;
    return Err_Failure;
}

void MaintainFixtureTypeRule::addAllApplicableActions(const MonitorRelationshipCell&,
                                                      OwnerArr<WatchRuleAction>& actions) const {
    if (getCurrentStatus() != WatchRuleStatus::Holds)
        actions.append(Owner<WatchRuleAction>(new AcceptCurrentState<MaintainFixtureTypeRule>));
}
// As with the phases, the original's types are left out because they are elements of the linked
// document.
void MaintainFixtureTypeRule::addReferenced(kvo::Set<ElementId>* ids) const {
    addValid(ids, {m_childTypeId, m_storedChildTypeId});
}
void MaintainFixtureTypeRule::forgetDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) {
    setIfDeleted(isDeleted, {&m_childTypeId, &m_storedChildTypeId});
}

// ---- Watching elements -------------------------------------------------------------------------------------------

bool FixtureCopyWatchHelper::canWatchPickInternal(const Element* element, const Pick* watched) const {
    // Only an element in a link can be watched by these rules, so a pick within this document is
    // refused.
    if (!element || !watched || !watched->isForeign())
        return false;
    const WatchedInstance now(element, *watched);
    // Both categories are tested, since the copy and the original can be of different ones.
    return now && CopyWatchUtil::isEligibleCategoryForFixtureCopyWatch(now.copy->getCategoryId()) &&
           CopyWatchUtil::isEligibleCategoryForFixtureCopyWatch(now.original->getCategoryId());
}

// The constructor can't return a failure, so it reports through isSetUp whether both instances
// were found. A rule without an accepted state never reaches the watch.
template <class Rule>
static void addRule(const Element* element, const Pick* watched, WatchElem* watch) {
    bool isSetUp = false;
    Owner<WatchRule> rule(new Rule(element, watched, &isSetUp));
    if (isSetUp)
        watch->addWatchRule(std::move(rule));
}

// Succeeds even if no rule could be set up, so callers can't conclude from the result that the
// watch has rules.
Err FixtureCopyWatchHelper::addWatchRulesInternal(const Element* element, const Pick* watched, WatchElem* watch) const {
    addRule<MaintainFixturePositionRule>(element, watched, watch);
    addRule<MaintainFixturePhaseRule>(element, watched, watch);
    addRule<MaintainFixtureTypeRule>(element, watched, watch);
    return Err_Success;
}

// A copy that is no longer watched stays where it is.
void FixtureCopyWatchHelper::updateWatchingElementForWatchRemoval(Element* element, const WatchElem* watch) const {
    auto* copy = asKindOf<FamilyInstance>(element);
    const PointOnFaceDriver* driver = copy ? copy->getPointOnFaceDriver() : nullptr;
    // Only copies on a free driver are concerned. One that has a host or just a level gets no
    // properties here and is left alone.
    const CopyWatchProperties* properties = driver && driver->isFree() ? watch->getCopyWatchProperties() : nullptr;
    // The properties must list this element as the copy of the watched one. An element that was
    // merely watched, without being made as its copy, isn't frozen.
    if (properties && properties->getCopy(getLinkedElement(watch->getWatchedPick())) == copy->getId())
        copy->getPointOnFaceDriverForWrite()->setIsFrozen(true, FrozenReason::NotWatched);
}
