// The atoms that the clean-up of an end depends on: the position of the member, and the elements that meet it, in their
// state before they are joined themselves.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/PairBaseGStep.h"
#include "Wallix/VWall.h"

namespace {

// Null also for an instance without a curve driver, in which case the steps below list no parents.
const FamilyInstance* getMember(const GeomStep& step) {
    const auto* inst = asKindOf<FamilyInstance>(step.getElement());
    return inst && inst->getCurveDriver() ? inst : nullptr;
}

// Phases decide whether two elements exist at the same time, so a change of either one can alter
// which elements are joined.
void addPhases(ElementId id, Arr<Atom>* parents) {
    parents->push_back(Atom(AtomType::Param, id, PHASE_CREATED));
    parents->push_back(Atom(AtomType::Param, id, PHASE_DEMOLISHED));
}

bool isWallOrInstance(const Element* element) { return asKindOf<VWall>(element) || asKindOf<FamilyInstance>(element); }

// The element's geometry before joins. An instance may not have its own solids yet.
void addSolids(const Element& element, Arr<Atom>* parents) {
    parents->push_back(GeomStepList::snapshotAtom(element.getId(), GStepType::Element));
    PairBaseGStep::addParentsOfSolids(&element, parents);
}

// Elements that are only recorded don't exist at the same time as the member, until their phase or design option
// changes.
void addParentsOfJoined(const GeomStep& step, EndInfoListRef joined, const Arr<EndInfo>& removed, bool onlyCleanedMove,
                        Arr<Atom>* parents) {
    const ElementId self = step.getElement()->getId();
    parents->push_back(Atom(AtomType::InstanceTransform, self));
    addPhases(self, parents);
    // Recorded elements contribute only their phases here. Their solids are listed by
    // addSolidsOfRemoved, among the order-only parents.
    for (const EndInfo& info : removed)
        addPhases(info.getElementId(), parents);
    for (int i = 0; i < joined.size(); ++i) {
        const Element* other = step.getOtherElement(joined[i].getElementId());
        // An entry of another kind contributes nothing, but the remaining entries are still
        // listed.
        if (!isWallOrInstance(other)) {
            A_WARN("A joined element is not a wall nor faminst.");
            continue;
        }
        const ElementId id = other->getId();
        // The merged list can contain the member itself, whose phases are already listed above.
        if (id != self)
            addPhases(id, parents);
        addSolids(*other, parents);
        // ConcreteJoinGStep passes true and so depends on the position of an instance only if the
        // joins of that instance are cleaned up. AdjustEndGStep passes false and depends on the
        // position of each joined instance.
        if (asKindOf<FamilyInstance>(other) &&
            (!onlyCleanedMove || StructJoinCleanup::shouldHaveJoinGeometryCleaned(other)))
            parents->push_back(Atom(AtomType::InstanceTransform, id));
        parents->push_back(Atom(AtomType::TypeInUse, id));
    }
}

// Elements that are only recorded may come back.
void addSolidsOfRemoved(const GeomStep& step, const Arr<EndInfo>& removed, Arr<Atom>* parents) {
    // Unlike in addParentsOfJoined, an element of another kind is left out without a warning.
    for (int i = removed.size() - 1; i >= 0; --i)
        if (const Element* other = step.getOtherElement(removed[i].getElementId()); isWallOrInstance(other))
            addSolids(*other, parents);
}

}  // namespace

void ConcreteJoinGStep::getParents(Arr<Atom>* parents) const {
    const FamilyInstance* inst = getMember(*this);
    if (!inst)
        return;
    const Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, m_end, {});
    Arr<EndInfo> merged, removed;
    // The last argument, forParents, skips the test of whether recorded elements still reach the
    // end. One that has moved away isn't dropped for that reason, so it can remain a parent and
    // its return is noticed.
    mergeEndInfosWithGeomJoined(inst, &current, m_end, &merged, &removed, true);
    addParentsOfJoined(*this, merged, removed, true, parents);
}

void ConcreteJoinGStep::getOrderOnlyParents(Arr<Atom>* parents) const {
    const FamilyInstance* inst = getMember(*this);
    if (!inst || !inst->getFamInstCurveDriver())
        return;
    // This repeats the merge of getParents with the same arguments, so `removed` holds the
    // elements whose phases are listed there.
    const Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, m_end, {});
    Arr<EndInfo> merged, removed;
    mergeEndInfosWithGeomJoined(inst, &current, m_end, &merged, &removed, true);
    addSolidsOfRemoved(*this, removed, parents);
    // The merge measures a justified member at its insertion curve instead of its driver's curve,
    // so the step needs that curve to be up to date.
    if (GeomPosUtil::isGeomJustificationEnabledForElement(inst))
        parents->push_back(Atom(AtomType::InsertionCurve, inst->getId()));
}

// Callers must first check that getMember isn't null, because the instance is used here without a
// test.
void AdjustEndGStep::getJoinedNow(Arr<OffsetEndInfo>* merged, Arr<EndInfo>* removed) const {
    const FamilyInstance* inst = getMember(*this);
    const Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, m_end, {});
    mergeEndInfosWithGeomJoined(inst, &current, m_end, merged, removed, true);
    if (hasColumnOrFootingJoined())
        processNonCDGeomJoinEndInfos(getDocument(), *merged);
}

void AdjustEndGStep::getParents(Arr<Atom>* parents) const {
    if (!getMember(*this))
        return;
    Arr<OffsetEndInfo> merged;
    Arr<EndInfo> removed;
    getJoinedNow(&merged, &removed);
    addParentsOfJoined(*this, merged, removed, false, parents);
}

void AdjustEndGStep::getOrderOnlyParents(Arr<Atom>* parents) const {
    const FamilyInstance* inst = getMember(*this);
    if (!inst || !inst->getFamInstCurveDriver())
        return;
    Arr<OffsetEndInfo> merged;
    Arr<EndInfo> removed;
    getJoinedNow(&merged, &removed);
    // The snapshots of joined elements are listed here as well as in getParents, whereas
    // ConcreteJoinGStep lists only the solids of removed elements in this method.
    for (const OffsetEndInfo& info : merged)
        if (const Element* other = getOtherElement(info.getElementId()); isWallOrInstance(other))
            parents->push_back(GeomStepList::snapshotAtom(other->getId(), GStepType::Element));
        else
            A_WARN("A joined element is not a wall nor faminst.");
    addSolidsOfRemoved(*this, removed, parents);
}
