// The common base of the two steps that clean up an end of a member, ConcreteJoinGStep and AdjustEndGStep. A member has
// at most one step of each class per end. The step records the elements that the end was joined to.
#pragma once

#include "JoinCleanup/JoinRecords.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class ControlledDocAccess;
class FamilyInstance;
class GFilterTestData;
struct Substitution;

template <class Step, class Record>
class CleanedEndGStep : public GeomStep {
public:
    int getEnd() const { return self().m_end; }

    // ---- Records. Two records are equal if they refer to the same end of the same element.
    const Arr<Record>& getGeomJoined() const { return self().m_geomJoined; }
    int countGeomJoined() const { return getGeomJoined().size(); }
    bool hasGeomJoined(const EndInfo& info) const { return findLast(info) >= 0; }
    bool hasIdAsGeomJoined(ElementId id) const;
    int addToGeomJoined(const EndInfo& info);  // ignored if already recorded; returns the number of records
    // Removes the record at an index (all if it is negative), the last equal one, or the last one of an element. False
    // if there was none.
    bool rmvGeomJoined(int index);
    bool rmvGeomJoined(const EndInfo& info) { return rmvFound(findLast(info)); }
    bool rmvGeomJoined(ElementId id);
    // Removes the given records, or all if null. True if any of the removed elements still exists.
    bool rmvGeomJoinedArr(const Arr<EndInfo>* infos);
    // These two don't touch the step, because the end stays joined to the same elements.
    bool substGeomJoined(int index, const EndInfo& info);
    void flipSides(ElementId id);

    // ---- Replaced elements
    // Replaces the steps of the element by those of the element that it replaces.
    static void preserveDataOnReplaceHelper(Element* element, const Element* replaced);
    static void updateForSubstitution(FamilyInstance* inst, const Arr<Substitution>& substitutions, int end);

    // GeomStep
    int getGStepType() const override { return GStepType::Join; }
    void dump(ADumpContext& out) const override;
    void addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                 kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionGStep(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) override;
    Err checkSnapshotConstancyForGeomStep(const RegenStep* step, bool* first, bool* second) const override;
    Err getGeomForSnapshotConstancyCheck(Arr<const GBRep*>* geometries) const override;

protected:
    using GeomStep::GeomStep;
    static const Step* findAtEnd(const Element* element, int end);
    Err getGeomParsingFilter(GFilterTestData& filter) const;
    // Finds all elements that meet at the end now, in order. False if there are none, or if the step must be removed.
    bool findJoinedElements(const FamilyInstance* inst, bool isCarried, Arr<Record>* joined);

    // ---- For changes that must wait until regeneration has finished
    void addRemoveStepCallback(const ControlledDocAccess& doc) const;
    void addRemovedEndInfosCallback(const ControlledDocAccess& doc, Arr<EndInfo>* removed) const;  // takes ownership

private:
    Step& self() { return static_cast<Step&>(*this); }
    const Step& self() const { return static_cast<const Step&>(*this); }
    Arr<Record>& recordsForWrite();
    int findLast(const EndInfo& info) const;
    bool rmvFound(int index) { return index >= 0 && rmvGeomJoined(index); }
};
