// Keeps the records of what a member's end is joined to, and compares them with what meets there
// now. The records live in the derived step as m_geomJoined and are reached through self(), while
// edits go through recordsForWrite, which touches the element first. During regeneration,
// findJoinedElements queries the joint, merges the result with the records and returns the merged
// list. Removing the step or outdated records is postponed, because the step is still in use at
// that time. The other methods keep the records valid when elements are deleted, replaced or
// flipped.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/CleanedEndGStep.h"

#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/JoinRegeneration.h"
#include "JoinCleanup/RemoveJoinedEnds.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/CurveDriverSubstitution.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

#include <algorithm>

namespace {

// Defined outside the template, so one setting governs both kinds of step.
DebugModes::DebugMode s_constancy("UseSnapshotConstancyForConcreteJoins", DebugModeCategory::Behavior,
                                  "Use snapshot constancy checking for concrete joins (both AdjustEndGStep and "
                                  "ConcreteJoinStep).");

// The text must contain exactly one %s, which receives the class name of the step.
template <class Step>
AString named(const char* text) {
    return AString::format(text, Step::s_GetARunTimeClass()->getName());
}

// When the record of a column is removed, the records of members on that column are removed, too.
void removeChildren(Arr<EndInfo>*, const EndInfo&) {}
// Does something only for a parent whose end is negative, which is how a column is recorded. It
// runs backwards so that a removal doesn't shift records still to be visited. The overload for
// plain EndInfo records does nothing, so rmvGeomJoined can call it for both record types.
void removeChildren(Arr<OffsetEndInfo>* records, const EndInfo& parent) {
    for (int i = records->size() - 1; parent.getEnd() < 0 && i >= 0; --i)
        if ((*records)[i].getParentId() == parent.getElementId())
            records->removeAt(i);
}

void replaceEndInfo(EndInfo* record, const EndInfo& info) { *record = info; }
void replaceEndInfo(OffsetEndInfo* record, const EndInfo& info) { record->setEndInfo(info); }

}  // namespace

// ---- Records -------------------------------------------------------------------------------------------------------

template <class Step, class Record>
Arr<Record>& CleanedEndGStep<Step, Record>::recordsForWrite() {
    if (Element* element = getElement())
        element->preTouch();
    return self().m_geomJoined;
}

// Searches from the back and returns -1 if no record is equal. Callers must not pass that -1 to
// rmvGeomJoined, where a negative index means all records.
template <class Step, class Record>
int CleanedEndGStep<Step, Record>::findLast(const EndInfo& info) const {
    int i = countGeomJoined() - 1;
    while (i >= 0 && !(endInfoOf(getGeomJoined()[i]) == info))
        --i;
    return i;
}

// Compares the element only, so a record for any end or side of it counts.
template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::hasIdAsGeomJoined(ElementId id) const {
    return std::any_of(getGeomJoined().begin(), getGeomJoined().end(),
                       [&](const Record& record) { return endInfoOf(record).getElementId() == id; });
}

template <class Step, class Record>
int CleanedEndGStep<Step, Record>::addToGeomJoined(const EndInfo& info) {
    if (!hasGeomJoined(info)) {
        markMyAtomTouched();
        // The record is made from the element and its end alone, without the flag in info.
        recordsForWrite().push_back(Record(EndInfo(info.getElementId(), info.getEnd())));
    }
    return countGeomJoined();
}

template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::rmvGeomJoined(int index) {
    // Treating a negative index as 0 lets one test cover both cases: an index past the end, and
    // clearing a list that is already empty. Neither touches the step.
    if (std::max(index, 0) >= countGeomJoined())
        return false;
    markMyAtomTouched();
    Arr<Record>& records = recordsForWrite();
    if (index < 0) {
        records.clear();
        return true;
    }
    // Copied before the removal, because removeChildren still needs its end and element id
    // afterwards. Removing a column can therefore shorten the list by more than one, and loops
    // over the records must read the count again.
    const EndInfo removed = endInfoOf(records[index]);
    records.removeAt(index);
    removeChildren(&records, removed);
    return true;
}

template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::rmvGeomJoined(ElementId id) {
    int i = countGeomJoined() - 1;
    while (i >= 0 && endInfoOf(getGeomJoined()[i]).getElementId() != id)
        --i;
    // rmvFound rejects the -1 of a failed search. Passing it straight to rmvGeomJoined would clear
    // the whole list.
    return rmvFound(i);
}

template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::rmvGeomJoinedArr(const Arr<EndInfo>* infos) {
    if (!asKindOf<FamilyInstance>(getElement()))
        return false;
    // A separate copy is needed because the records change while the loop runs.
    Arr<EndInfo> removed;
    if (infos)
        removed = *infos;
    else
        for (const Record& record : getGeomJoined())
            removed.push_back(endInfoOf(record));
    bool isRemoved = false;
    // The removal stands first in the condition, so it happens even if the other element no longer
    // exists. Such a record just doesn't count towards the result, and neither does one that has
    // already gone along with its column.
    for (int i = removed.size() - 1; i >= 0; --i)
        isRemoved |= rmvGeomJoined(removed[i]) && getOtherElement(removed[i].getElementId());
    if (!infos)
        rmvGeomJoined(-1);
    return isRemoved;
}

// An index out of range changes nothing and returns false. The number and order of the records
// stay the same, which flipSides relies on while it loops.
template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::substGeomJoined(int index, const EndInfo& info) {
    if (index < 0 || index >= countGeomJoined())
        return false;
    replaceEndInfo(&recordsForWrite()[index], info);
    return true;
}

template <class Step, class Record>
void CleanedEndGStep<Step, Record>::flipSides(ElementId id) {
    // Only side records are switched. A record for an end of the same element stays as it is, and
    // the flag is carried over to the new record.
    for (int i = 0; i < countGeomJoined(); ++i)
        if (const EndInfo info = endInfoOf(getGeomJoined()[i]); info.getElementId() == id && info.isSide())
            substGeomJoined(i, EndInfo(id, getOtherSide(info.getEnd()), info.getFlag()));
}

// ---- Replaced elements ---------------------------------------------------------------------------------------------

template <class Step, class Record>
const Step* CleanedEndGStep<Step, Record>::findAtEnd(const Element* element, int end) {
    // Returns the first match, or null for a missing element or one without steps. Steps of the
    // other class at the same end are passed over by the cast.
    if (element && element->hasGeomSteps())
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
            if (const auto* found = asKindOf<Step>(step); found && found->m_end == end)
                return found;
    return nullptr;
}

template <class Step, class Record>
void CleanedEndGStep<Step, Record>::preserveDataOnReplaceHelper(Element* element, const Element* replaced) {
    // Gathers the steps into an array of its own, so that removing or adding steps below doesn't
    // disturb the list being walked.
    const auto find = [](const Element* from) {
        Arr<const Step*> steps;
        if (from->hasGeomSteps())
            for (const GeomStep* step : from->getGeomSteps().getGList(GStepType::Join))
                if (const auto* found = asKindOf<Step>(step))
                    steps.push_back(found);
        std::reverse(steps.begin(), steps.end());
        return steps;
    };
    // The element's own steps go first. Otherwise it could end up with two steps of one class at
    // the same end.
    for (const Step* step : find(element)) {
        element->preTouch();
        element->getGeomStepsForWrite().removeGStep(step->getId());
    }
    for (const Step* step : find(replaced))
        step->addCopyTo(element);
}

// Applies only the changes that concern this end of this instance. Without a step at that end
// nothing happens.
template <class Step, class Record>
void CleanedEndGStep<Step, Record>::updateForSubstitution(FamilyInstance* inst, const Arr<Substitution>& substitutions,
                                                          int end) {
    Step* step = const_cast<Step*>(findAtEnd(inst, end));
    for (const Substitution& change : substitutions) {
        if (!step || change.elementId != inst->getId() || change.end != end)
            continue;
        int replaced = 0;
        while (replaced < step->countGeomJoined() &&
               endInfoOf(step->getGeomJoined()[replaced]).getElementId() != change.oldId)
            ++replaced;
        step->substGeomJoined(replaced, EndInfo(change.newId, change.newEnd));
        // The new element may have been recorded before, so its other records are dropped. With
        // records A, B, C and B replaced by C, the list becomes A, C, C and then A, C. The count
        // is tested again because removing a column can take further records with it.
        for (int i = step->countGeomJoined() - 1; i >= 0; --i)
            if (i != replaced && i < step->countGeomJoined() &&
                endInfoOf(step->getGeomJoined()[i]).getElementId() == change.newId)
                step->rmvGeomJoined(i);
    }
}

// ---- GeomStep ------------------------------------------------------------------------------------------------------

template <class Step, class Record>
void CleanedEndGStep<Step, Record>::dump(ADumpContext& out) const {
    GeomStep::dump(out);
    out.printf("(end=%d)", getEnd());
    if (countGeomJoined() == 0)
        return;
    out.printf("(joins=");
    for (const Record& record : getGeomJoined())
        out.printf(" (%d, %d)", endInfoOf(record).getElementId().getInt(), endInfoOf(record).getEnd());
    out.printf(")");
}

// The joined elements are reported as referenced only. The set of parents isn't filled, and a null
// set of references is accepted.
template <class Step, class Record>
void CleanedEndGStep<Step, Record>::addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                            kvo::Set<ElementId>* referenced) const {
    if (referenced)
        for (const Record& record : getGeomJoined())
            referenced->insert(endInfoOf(record).getElementId());
}

template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::updateForDeletionGStep(UpdateForDeletionArgs*,
                                                           const kvo::Closure1<ElementId, bool>& isDeleted,
                                                           ADocument*) {
    // The index advances only if nothing was removed, because the next record then moves into the
    // current place.
    for (int i = 0; i < countGeomJoined();)
        if (!isDeleted(endInfoOf(getGeomJoined()[i]).getElementId()) || !rmvGeomJoined(i))
            ++i;
    return false;
}

// With the debug mode off, the base class decides. Otherwise a caller that passes second gets true
// there without any look at the geometry, and one that passes only first learns whether the change
// is remote from the geometry.
template <class Step, class Record>
Err CleanedEndGStep<Step, Record>::checkSnapshotConstancyForGeomStep(const RegenStep* step, bool* first,
                                                                     bool* second) const {
    if (first)
        *first = false;
    if (!s_constancy)
        return GeomStep::checkSnapshotConstancyForGeomStep(step, first, second);
    if (second) {
        *second = true;
        return Err_Success;
    }
    bool isRemote = false;
    if (snapshotChangeIsRemoteFromGeom(step, &isRemote))
        return Err_Failure;
    if (isRemote && first)
        *first = true;
    return Err_Success;
}

// The list is emptied first, so an element without a GRep succeeds with no geometry. Otherwise the
// solids are those that pass the join cleanup filter.
template <class Step, class Record>
Err CleanedEndGStep<Step, Record>::getGeomForSnapshotConstancyCheck(Arr<const GBRep*>* geometries) const {
    if (!geometries) {
        A_WARN_SEVERITY(5, named<Step>("Invalid input for %s::getGeomForSnapshotConstancyCheck."));
        return Err_InvalidInput;
    }
    geometries->clear();
    const Element* element = getElement();
    if (!element)
        return A_WARNED(Err_Failure, named<Step>("%s has no element."));
    if (!element->getGRep())
        return Err_Success;
    GFilterTestData filter;
    if (getGeomParsingFilter(filter))
        return Err_Failure;
    Arr<const Geometry*> solids;
    parseForGeometry(element->getGRep(), filter, &solids, nullptr);
    geometries->append(solids.begin(), solids.end());
    return Err_Success;
}

template <class Step, class Record>
Err CleanedEndGStep<Step, Record>::getGeomParsingFilter(GFilterTestData& filter) const {
    filter = getJoinCleanupFilter();
    return Err_Success;
}

// ---- Before cleaning up an end -------------------------------------------------------------------------------------

template <class Step, class Record>
bool CleanedEndGStep<Step, Record>::findJoinedElements(const FamilyInstance* inst, bool isCarried,
                                                       Arr<Record>* joined) {
    constexpr bool isConcrete = std::is_same_v<Step, ConcreteJoinGStep>;
    const int end = getEnd();
    ADocument* doc = getDocument();
    // This only writes a comment to the journal. The checks below decide whether the step goes on.
    if (!isCarried && !inst->getCurveDriver()->isJoinedAtControl(end))
        FYI::fyiComment(
            AString::format(isConcrete ? "StructJoinCleanup: ConcreteJoinGStep for unjoined struct elem (%d, %d)."
                                       : "LegacyStructJoinCleanup: AdjustEndGStep for unjoined struct elem (%d, %d).",
                            inst->getId().getInt(), end),
            false, false, 2);
    if (!StructJoinCleanup::shouldHaveJoinGeometryCleaned(inst) ||
        (isConcrete && !needsConcreteJoinCleanupAtEnd(inst, end))) {
        addRemoveStepCallback(doc);
        return false;
    }
    // The first query applies the strict height rules, and hasDropped tells whether it left out
    // any elements. If nobody else meets the end, the step is removed only in that case. A carried
    // end skips this test, since its elements needn't meet at the control.
    bool hasDropped = false;
    const Arr<EndInfo> meeting = getFilteredElemsAtControlJoin(
        inst, end,
        {.atOneHeight = isConcrete, .overlappingInHeight = !isConcrete, .coexisting = true, .cleanedUp = true},
        &hasDropped);
    if (!isCarried && (meeting.empty() || (meeting.size() == 1 && meeting[0].getElementId() == inst->getId()))) {
        if (hasDropped)
            addRemoveStepCallback(doc);
        return false;
    }

    refreshSideJoinCodes(inst, end, &self().m_geomJoined);
    // This query is wider than the first, as it no longer filters by height. The merge then yields
    // the joined list for the caller and collects in removed the records to be dropped.
    Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, end, {.cleanedUp = true}), removed;
    if (isConcrete)
        refreshSideJoinCodes(inst, end, &current);
    Step::mergeEndInfosWithGeomJoined(inst, &current, end, joined, &removed, false);
    // The dropped records are handed on for removal after execution, so they are still in the step
    // while this regeneration goes on.
    addRemovedEndInfosCallback(doc, &removed);
    pruneSideJoinedElems(inst, end, isConcrete, joined);
    if (isCarried)
        self().processNonCDGeomJoinEndInfos(doc, *joined);
    return true;
}

// ---- Changes made after regeneration -------------------------------------------------------------------------------

template <class Step, class Record>
void CleanedEndGStep<Step, Record>::addRemoveStepCallback(const ControlledDocAccess&) const {
    // A deferred removal is needed because the step being removed is the one that is running.
    getElement()->getGeomStepsForWrite().removeGeomStepDeferred(getId());
}

template <class Step, class Record>
void CleanedEndGStep<Step, Record>::addRemovedEndInfosCallback(const ControlledDocAccess& doc,
                                                               Arr<EndInfo>* removed) const {
    // Nothing is posted for an empty list. Otherwise the resolution class that fits the step is
    // chosen at compile time and wrapped, so that it runs as a callback after execution.
    if (!removed || removed->empty())
        return;
    using Resolution = std::conditional_t<std::is_same_v<Step, AdjustEndGStep>, RemoveEndsFromAdjustEndGStep,
                                          RemoveEndsFromConcreteJoinGStep>;
    Owner<FailureResolution> resolution(new Resolution(doc, getElement()->getId(), getId(), removed));
    doc->postAfterExecutionCallback(new FailureResolutionAEWrapper(std::move(resolution)), nullptr);
}

// The members are defined in this source file, so the template links only for the combinations
// listed here. A further step class needs its own line.
template class CleanedEndGStep<AdjustEndGStep, OffsetEndInfo>;
template class CleanedEndGStep<ConcreteJoinGStep, EndInfo>;
