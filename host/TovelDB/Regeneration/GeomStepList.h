// The geometry steps of one element, in six lists that run one after the other.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/AtomType.h"

class Element;
class GeomStep;
class RegenStep;

class GeomStepList {
    A_RECORD(GeomStepList)
public:
    static constexpr int kNumLists = 6;

    GeomStepList();
    ~GeomStepList();

    // ---- Changing: each addition and removal touches the atom of the step ----------------------------------------
    int addGStep(GeomStep* step);  // takes over; returns the id
    int addGStep(Owner<GeomStep> step);
    bool removeGStep(int stepId);  // false when there is no such step
    // When the regeneration is done: a step may take away itself, or one that is still to run.
    void removeGeomStepDeferred(int stepId);
    bool removeGStepByIdx(int list, int index);
    Owner<GeomStep> nukeGStep(int stepId);          // takes it out without touching anything
    bool replaceGStep(int stepId, GeomStep* step);  // the new one takes over the id and the place
    void swapGSteps(int list, int index, int otherIndex);
    // Two lists that were exchanged get back this step's object, but not its fields.
    static void exchangeObjects(GeomStepList& a, GeomStepList& b, int stepId);

    // ---- Finding ------------------------------------------------------------------------------------------------
    const GeomStep* findGStep(int stepId) const;
    GeomStep* findGStepForWrite(int stepId);
    bool findGStepIdxAndList(int stepId, int* index, int* list) const;
    int findGStepType(int stepId) const;  // 0 when there is no such step
    // In the order in which they run.
    const OwnerArr<GeomStep>& getGList(int list) const;
    bool isEmpty() const;

    // Ids of the first and last step that makes solids (lists 2 and up); -1 when there is none.
    int firstBRepGStep() const;
    int lastBRepGStep() const;
    int lastBRepGStepFromType(int list) const;  // the last one in this list or an earlier one
    bool hasBRepGSteps() const { return firstBRepGStep() != -1; }
    int getIdCounter() const { return m_idCounter; }

    // Stands for the element's solids after the list has run.
    static Atom snapshotAtom(ElementId element, int list) { return Atom(AtomType::GeometrySnapshot, element, list); }
    // One regeneration step for each geometry step. The array takes them over.
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const;

    void setElement(Element* element);

private:
    OwnerArr<GeomStep>& list(int number);

    Element* m_pElement = nullptr;
    int m_idCounter = 0;  // ids are never given out twice
    OwnerArr<GeomStep> m_gLists[kNumLists];
};

// Walks all geometry steps of an element, in the order in which they run.
class GeomStepListIter {
public:
    explicit GeomStepListIter(const GeomStepList& list, int number = 1, int index = 0);  // starts at that place
    bool isDone() const { return m_list > GeomStepList::kNumLists; }
    void increment();
    const GeomStep* getGStep() const;
    int getListNumber() const { return m_list; }
    int getIndex() const { return m_index; }

private:
    void skipEmptyLists();
    const GeomStepList& m_steps;
    int m_list;
    int m_index;
};
