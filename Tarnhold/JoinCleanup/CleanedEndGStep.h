// What the two steps that clean up an end of a member have in common, ConcreteJoinGStep and AdjustEndGStep: a member
// has at most one of each class for an end, and the step records whom the end was joined to.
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

    // ---- Records. Two are the same when they name the same end of the same element.
    const Arr<Record>& getGeomJoined() const { return self().m_geomJoined; }
    int countGeomJoined() const { return getGeomJoined().size(); }
    bool hasGeomJoined(const EndInfo& info) const { return findLast(info) >= 0; }
    bool hasIdAsGeomJoined(ElementId id) const;
    int addToGeomJoined(const EndInfo& info);  // does nothing when it is there; returns how many there are
    // One by its place, all with a negative one; the last one that is the same, or that is of the element. False: none
    // was.
    bool rmvGeomJoined(int index);
    bool rmvGeomJoined(const EndInfo& info) { return rmvFound(findLast(info)); }
    bool rmvGeomJoined(ElementId id);
    // All that are named, or every one for null. True when an element went that still exists.
    bool rmvGeomJoinedArr(const Arr<EndInfo>* infos);
    // These two touch nothing: the end stays joined to the same.
    bool substGeomJoined(int index, const EndInfo& info);
    void flipSides(ElementId id);

    // ---- Elements that take the place of others
    // The element gets the steps of the one that it replaces, in place of its own.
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
    // All that meet the end now, in their order, before it is cleaned up. False: nobody does, or the step is to go.
    bool findWhoMeets(const FamilyInstance* inst, bool isCarried, Arr<Record>* joined);

    // ---- For after the regeneration, which must not change what it works on
    void addRemoveStepCallback(const ControlledDocAccess& doc) const;
    void addRemovedEndInfosCallback(const ControlledDocAccess& doc, Arr<EndInfo>* removed) const;  // takes them over

private:
    Step& self() { return static_cast<Step&>(*this); }
    const Step& self() const { return static_cast<const Step&>(*this); }
    Arr<Record>& recordsForWrite();
    int findLast(const EndInfo& info) const;
    bool rmvFound(int index) { return index >= 0 && rmvGeomJoined(index); }
};
