// Keeps a watched column and its copy in the same relative plan position, and offers ways to
// settle a difference. The helper decides which column pairs qualify and attaches a rule, whose
// constructor records both positions as accepted. Later checks compare the current positions with
// the recorded ones, ignoring height. When they differ, the user can accept the new state or move
// one column, and a successful move ends by recording the result as accepted.
#define A_SOURCE "Elem\\FamInstCopyWatch"
#include "Copying/ColumnWatchRule.h"

#include "Copying/WatchedInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"

// The Base points belong to the watched column and the Child points to the copy. The orig pair is
// the last accepted state, the stored pair the last one reported as broken; accepting sets both.
A_CLASS_DEF(MaintainFamInstPositionInPlaneRule, WatchRule, A_CREATE)
A_FIELDS(MaintainFamInstPositionInPlaneRule, 1, A_F(m_storedBasePos), A_F(m_storedChildPos), A_F(m_origBasePos),
         A_F(m_origChildPos))

namespace {

// A column's origin doesn't follow vertical changes of its solid.
XYZ getPlace(const FamilyInstance& column) {
    XYZ origin;
    column.getInstanceOrigin(&origin);
    return origin;
}
// Maps the original's origin through the link so that it can be compared with the copy's. Needs a
// valid pair, since the original is dereferenced.
XYZ getWatchedPlace(const WatchedInstance& now) { return now.link.mapPoint(getPlace(*now.original)); }

// Height is dropped before measuring, so (4, 2, 0) and (4, 2, 9) count as the same place.
bool isSameInPlan(const XYZ& a, const XYZ& b) { return vecLength(XYZ(a.x - b.x, a.y - b.y, 0)) <= kVecTolerance; }

// Moves one of the two columns so that the accepted offset is restored. Linked files are never modified.
class WatchRuleResetPointInPlaneFamInst : public WatchRuleAction {
public:
    explicit WatchRuleResetPointInPlaneFamInst(bool movesCopy) : m_bMoveWatching(movesCopy) {}

    AString getActionName(const MonitorRelationshipCell& cell) const override {
        const WatchElem* watch = getWatch(cell);
        const WatchedInstance now = watch ? WatchedInstance(*watch) : WatchedInstance();
        const FamilyInstance* moved = m_bMoveWatching ? now.copy : now.original;
        // With no column to move, the name stays empty; the warning is limited to the case where a
        // watch element exists.
        if (!moved) {
            if (watch)
                A_WARN(m_bMoveWatching ? " WatchRule needs a FamInst" : " WatchRule needs 2 FamInst");
            return AString();
        }
        AString name;
        getShortStatusPromptElemName(&name, moved, true);
        return AString::formatRes(m_bMoveWatching ? ResourceId("String_Family_MoveWatchingAction", 6112)
                                                  : ResourceId("String_Family_MoveWatchedAction", 6113),
                                  name);
    }
    Err execute(ADocument* doc, const MonitorRelationshipCell& cell, WatchRule* writable) const override {
        const WatchElem* watch = getWatch(cell);
        const WatchedInstance now = watch ? WatchedInstance(*watch) : WatchedInstance();
        auto* rule = asKindOf<MaintainFamInstPositionInPlaneRule>(writable);
        if (!rule)
            A_WARN("Wrong Rule");
        // The original may be moved only if it lives in the document being edited.
        if (!now || !rule || (!m_bMoveWatching && now.linked != doc))
            return Err_Failure;
        // With the watched column at x = 10, an accepted offset of 2 and the copy at 15, way is
        // -3: the copy goes to 12, or the original goes the opposite way to 13. Either leaves the
        // offset at 2.
        const XYZ way = getWatchedPlace(now) + rule->getAcceptedOffset() - getPlace(*now.copy), back = -way;
        const Err err = m_bMoveWatching ? now.copy->move(way.data(), nullptr)
                                        : const_cast<FamilyInstance*>(now.original)->move(back.data(), nullptr);
        if (err)
            return err;
        cell.preTouchElement();
        rule->accept(now);  // otherwise the difference would be listed forever
        return Err_Success;
    }

private:
    bool m_bMoveWatching;
};

}  // namespace

MaintainFamInstPositionInPlaneRule::MaintainFamInstPositionInPlaneRule(const Element* copy, const Pick* watched,
                                                                       bool* isSetUp) {
    // If the pair can't be resolved, the positions are not recorded and isSetUp is false, so the
    // caller must test it before using the rule.
    const WatchedInstance now(copy, *watched);
    *isSetUp = bool(now);
    if (now)
        accept(now);
}

void MaintainFamInstPositionInPlaneRule::accept(const WatchedInstance& now) {
    m_origBasePos = m_storedBasePos = getWatchedPlace(now);
    m_origChildPos = m_storedChildPos = getPlace(*now.copy);
}

Err MaintainFamInstPositionInPlaneRule::checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                                                          WatchRuleStatus::Enum* status) {
    const WatchElem* watch = getWatch(cell);
    if (!watch)
        return Err_Failure;
    const WatchedInstance now(*watch);
    const XYZ watched = now ? getWatchedPlace(now) : XYZ(), copy = now ? getPlace(*now.copy) : XYZ();
    // The rule holds if the columns coincide in plan, even at a new spot, or if neither has left
    // its accepted place. Testing now first keeps the placeholder points from being compared.
    if (!now || isSameInPlan(watched, copy) ||
        (isSameInPlan(watched, m_origBasePos) && isSameInPlan(copy, m_origChildPos))) {
        *status = WatchRuleStatus::Holds;
        // Refreshes the accepted points, which also takes in height changes that the plan test
        // ignores.
        if (now)
            accept(now);
        return Err_Success;
    }
    *message = {"String_Family_InstPosPlaneChanged", 6114};
    // This difference was already reported, so status is left as the caller passed it; only a
    // further move in plan reports it again.
    if (isSameInPlan(watched, m_storedBasePos) && isSameInPlan(copy, m_storedChildPos))
        return Err_Success;
    m_storedBasePos = watched;
    m_storedChildPos = copy;
    *status = WatchRuleStatus::Broken;
    return Err_Failure;
}

void MaintainFamInstPositionInPlaneRule::addAllApplicableActions(const MonitorRelationshipCell& cell,
                                                                 OwnerArr<WatchRuleAction>& actions) const {
    const WatchElem* watch = getWatch(cell);
    if (getCurrentStatus() == WatchRuleStatus::Holds || !watch || !WatchedInstance(*watch))
        return;
    actions.append(Owner<WatchRuleAction>(new AcceptCurrentState<MaintainFamInstPositionInPlaneRule>));
    actions.append(Owner<WatchRuleAction>(new WatchRuleResetPointInPlaneFamInst(true)));
    // Moving the original is offered only when the watched pick is not foreign.
    if (!watch->getWatchedPick().isForeign())
        actions.append(Owner<WatchRuleAction>(new WatchRuleResetPointInPlaneFamInst(false)));
}

// ---- Watching elements -------------------------------------------------------------------------------------------

bool FamInstCopyWatchHelper::canWatchPickInternal(const Element* element, const Pick* watched) const {
    const WatchedInstance now = watched ? WatchedInstance(element, *watched) : WatchedInstance();
    // The two sides differ: the copy must be a structural column that isn't curve-driven, while
    // the original may also be of the plain column category.
    if (!now || now.copy->getCategoryId() != OST_StructuralColumns || now.copy->isCurveDrivenColumn())
        return false;
    const ElementId category = now.original->getCategoryId();
    return category == OST_Columns || (category == OST_StructuralColumns && !now.original->isSlantedColumn());
}

Err FamInstCopyWatchHelper::addWatchRulesInternal(const Element* element, const Pick* watched, WatchElem* watch) const {
    bool isSetUp = false;
    Owner<WatchRule> rule(new MaintainFamInstPositionInPlaneRule(element, watched, &isSetUp));
    // A rule that failed to set up is dropped with its owner, and the call still reports success.
    if (isSetUp)
        watch->addWatchRule(std::move(rule));
    return Err_Success;
}
