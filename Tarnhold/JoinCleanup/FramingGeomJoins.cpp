// The geometry joins of beams and braces with elements that share no end with them. They are recorded in the steps that
// clean up the ends.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/JoinCuts.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <algorithm>

namespace {

using KeptByEnd = kvo::Map<int, Arr<ElementId>>;
using NamedByEnd = kvo::Map<EndInfo, kvo::Set<EndInfo>>;

bool isCleanedFraming(const Element* element) {
    return element && element->getCategoryId() == OST_StructuralFraming && asKindOf<FamilyInstance>(element) &&
           StructJoinCleanup::shouldHaveJoinGeometryCleaned(element);
}

// The id alone decides whether the other element is recorded already, so a second record for its
// other end isn't added. A null step gives false, which covers ends where no step exists.
template <class Step>
bool addRecord(Step* step, const EndInfo& other) {
    return step && !step->hasIdAsGeomJoined(other.getElementId()) &&
           step->countGeomJoined() < step->addToGeomJoined(other);
}

}  // namespace

// ---- Adding --------------------------------------------------------------------------------------------------------

bool FamInstCurveDriver::addGeomJoinedImpl(Element* element, int end, ElementId other, int otherEnd, bool joinGeometry,
                                           bool skip, NamedByEnd* removed) const {
    auto* inst = asKindOf<FamilyInstance>(element);
    if (skip || !isCleanedFraming(inst))
        return false;
    Element* target = inst->getDocument()->getElement(other);
    if (!StructJoinCleanup::shouldHaveJoinGeometryCleaned(target) || !mayShareSolid(inst, target) ||
        !mayRelyOn(inst, target))
        return false;
    const EndInfo info(other, otherEnd);
    // `removed` has the form that removeGeomJoinedImpl fills when it only names records. A match
    // is taken off that list and reported as a change, without touching a step or a cut. Both the
    // id and the end of the other element must agree.
    if (removed)
        if (const auto found = removed->find(EndInfo(inst->getId(), end));
            found != removed->end() && found->second.erase(info))
            return true;  // it only had to be removed

    bool isChanged = false;
    // An end that already has an AdjustEndGStep keeps using it, so its records aren't split over
    // two classes of steps. The step is added before the record, which needs one to go into; for
    // an `end` that isn't a real end no step is added, and just an existing one can take the
    // record.
    if (usesLegacyStructJoinCleanup(inst) || AdjustEndGStep::getAdjustEndGStep(inst, end)) {
        isChanged = isEnd(end) && AdjustEndGStep::addAdjustEndGStep(inst, end, false);
        isChanged |= addRecord(AdjustEndGStep::getAdjustEndGStepForWrite(inst, end), info);
    } else {
        isChanged = isEnd(end) && ConcreteJoinGStep::addConcreteJoinGStep(inst, end);
        isChanged |= addRecord(ConcreteJoinGStep::getConcreteJoinGStepForWrite(inst, end), info);
    }
    // A cut in either direction is left as it is. The test for intersection is needed only if
    // nothing was recorded, for example when the record existed but the cut didn't.
    if (joinGeometry && !areCut(inst, target) && (isChanged || mayElementsIntersect(inst, target)))
        isChanged |= addCut(inst, target);
    return isChanged;
}

// ---- Reading -------------------------------------------------------------------------------------------------------

bool FamInstCurveDriver::getGeomJoinsAtEndImpl(const Element* element, int end, Arr<EndInfo>* joined) const {
    joined->clear();
    // Records of this class come first; those of a ConcreteJoinGStep are used only if it yields
    // none. The copy drops the offsets.
    if (const AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStep(element, end))
        *joined = EndInfoListRef(step->getGeomJoined()).copy();
    if (const ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStep(element, end); step && joined->empty())
        *joined = step->getGeomJoined();
    return !joined->empty();
}

// Finds what is joined by record alone. The elements at the control join are merged with the
// records of the step, then taken out again: if A and B meet at the end and the merge gives A, B
// and C, the result is C.
bool FamInstCurveDriver::getGeomJoinedToAtEnd(const Element* element, int end, Arr<EndInfo>* joined) const {
    joined->clear();
    const auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst)
        return false;
    const Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, end, {});
    Arr<EndInfo> merged;
    if (StructJoinCleanup::hasLegacyConcreteJoinGStep(inst, end)) {
        Arr<OffsetEndInfo> withOffsets;
        AdjustEndGStep::mergeEndInfosWithGeomJoined(inst, &current, end, &withOffsets, nullptr, false);
        merged = EndInfoListRef(withOffsets).copy();
    } else {
        ConcreteJoinGStep::mergeEndInfosWithGeomJoined(inst, &current, end, &merged, nullptr, false);
    }
    std::copy_if(merged.begin(), merged.end(), std::back_inserter(*joined),
                 [&](const EndInfo& info) { return !current.contains(info); });
    return !joined->empty();
}

bool FamInstCurveDriver::hasGeomJoinedRef(const Element* element, KeptByEnd* ignored) const {
    // An id in `ignored` is skipped just at the end it is listed for, so the same element still
    // counts at the other end. Without `ignored`, no id is skipped.
    const auto hasOther = [&](int end, ElementId id) { return !ignored || !(*ignored)[end].contains(id); };
    for (int end = 0; asKindOf<FamilyInstance>(element) && end < 2; ++end) {
        if (const AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStep(element, end))
            for (const OffsetEndInfo& record : step->getGeomJoined())
                if (hasOther(end, record.getElementId()) && !isAttachedAtEndTo(end, record.getElementId()))
                    return true;
        if (const ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStep(element, end))
            for (const EndInfo& record : step->getGeomJoined())
                if (hasOther(end, record.getElementId()))
                    return true;
    }
    return false;
}

// ---- Removing ------------------------------------------------------------------------------------------------------

namespace {

// Removes records from the steps of one class, or only lists them.
template <class Step, class Record>
class RecordRemoval {
public:
    RecordRemoval(FamilyInstance* inst, const EndInfo* joined, KeptByEnd* kept, bool onlyUnattached, NamedByEnd* named)
        : m_inst(inst), m_joined(joined), m_kept(kept), m_onlyUnattached(onlyUnattached), m_named(named) {}

    bool run(int end) {
        // Ids are gathered first, so that the list of steps isn't being walked while steps are
        // opened for writing and lose records. An `end` of -1 takes the steps of all ends.
        Arr<int> ids;
        if (m_inst->hasGeomSteps())
            for (const GeomStep* step : m_inst->getGeomSteps().getGList(GStepType::Join))
                if (const auto* found = asKindOf<Step>(step); found && (end == -1 || found->getEnd() == end))
                    ids.push_back(step->getId());
        bool isRemoved = false;
        for (int i = ids.size() - 1; i >= 0; --i)
            isRemoved |= removeFrom(*static_cast<Step*>(m_inst->getGeomStepsForWrite().findGStepForWrite(ids[i])));
        return isRemoved;
    }

private:
    bool removeFrom(Step& step) {
        Arr<EndInfo> chosen;
        // A given `m_joined` bypasses the choice, so `m_kept` and `m_onlyUnattached` have no
        // effect then. Otherwise `m_kept` is used up even if the records are only named, since the
        // choice is made before that.
        const bool isAll = !m_joined && choose(step, &chosen);
        if (m_joined)
            chosen = {*m_joined};
        if (m_named)
            return name(step, chosen);
        // A null list stands for all records of the step. If everything was kept, nothing is
        // chosen and the step isn't asked to remove anything.
        return m_joined ? step.rmvGeomJoined(*m_joined)
                        : (isAll || !chosen.empty()) && step.rmvGeomJoinedArr(isAll ? nullptr : &chosen);
    }

    // True if all records of the step were chosen.
    bool choose(const Step& step, Arr<EndInfo>* chosen) {
        Arr<Record> records;
        step.copyGeomJoinedFromStep(&records, m_onlyUnattached);
        // With `m_onlyUnattached` the copy can be shorter than the list in the step. If 2 of 3
        // records were copied, those 2 must be passed on by name, or the third would go as well.
        bool isAll = records.size() == step.countGeomJoined();
        // An id that matches is taken out of `m_kept`, so what remains there afterwards had no
        // match among the copied records. For A, B and C with B kept, C and A are chosen and the
        // result is false.
        for (int i = records.size() - 1; i >= 0; --i)
            if (m_kept && (*m_kept)[step.getEnd()].remove(endInfoOf(records[i]).getElementId()))
                isAll = false;
            else
                chosen->push_back(endInfoOf(records[i]));
        return isAll && !chosen->empty();
    }

    // Checks the step for each record because `m_joined` comes from the caller and may not be in
    // it. The key uses the end of the step, as the end passed to run() can be -1.
    bool name(const Step& step, const Arr<EndInfo>& chosen) {
        bool isNamed = false;
        for (const EndInfo& info : chosen)
            if (step.hasGeomJoined(info)) {
                (*m_named)[EndInfo(m_inst->getId(), step.getEnd())].insert(info);
                isNamed = true;
            }
        return isNamed;
    }

    FamilyInstance* m_inst;
    // Null if the records are to be chosen from the step.
    const EndInfo* m_joined;
    KeptByEnd* m_kept;
    bool m_onlyUnattached;
    // If set, records are collected here and stay in the steps.
    NamedByEnd* m_named;
};

}  // namespace

bool FamInstCurveDriver::removeGeomJoinedImpl(Element* element, int end, const EndInfo* joined, KeptByEnd* kept,
                                              bool onlyUnattached, NamedByEnd* named) const {
    auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst)
        return false;
    // The first result is stored and the second class runs before the `||`, so that a removal in
    // one doesn't skip the other. With `named`, the result tells whether a record was named.
    const bool isRemoved =
        RecordRemoval<AdjustEndGStep, OffsetEndInfo>(inst, joined, kept, onlyUnattached, named).run(end);
    return RecordRemoval<ConcreteJoinGStep, EndInfo>(inst, joined, kept, onlyUnattached, named).run(end) || isRemoved;
}
