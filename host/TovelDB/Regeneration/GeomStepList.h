// The geometry steps of an element, in six lists that run one after the other.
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

    // ---- Changing: adding or removing a step touches its atom ----------------------------------------------------
    int addGStep(GeomStep* step);  // takes ownership; returns the id
    int addGStep(Owner<GeomStep> step);
    bool removeGStep(int stepId);  // false if it doesn't exist
    // Removes a step after the regeneration, so that steps can remove themselves or others that haven't run yet.
    void removeGeomStepDeferred(int stepId);
    bool removeGStepByIdx(int list, int index);
    Owner<GeomStep> nukeGStep(int stepId);          // removes it without touching its atom
    bool replaceGStep(int stepId, GeomStep* step);  // the new step gets the id and position of the old one
    void swapGSteps(int list, int index, int otherIndex);
    // After two lists were swapped, swaps back the object of this step, but not its fields.
    static void exchangeObjects(GeomStepList& a, GeomStepList& b, int stepId);

    // ---- Finding ------------------------------------------------------------------------------------------------
    const GeomStep* findGStep(int stepId) const;
    GeomStep* findGStepForWrite(int stepId);
    bool findGStepIdxAndList(int stepId, int* index, int* list) const;
    int findGStepType(int stepId) const;  // 0 if it doesn't exist
    // The steps in the order in which they run.
    const OwnerArr<GeomStep>& getGList(int list) const;
    bool isEmpty() const;

    // The first and last step that creates solids (lists 2 and up); -1 if there is none.
    int firstBRepGStep() const;
    int lastBRepGStep() const;
    int lastBRepGStepFromType(int list) const;  // the last one in this list or earlier
    bool hasBRepGSteps() const { return firstBRepGStep() != -1; }
    int getIdCounter() const { return m_idCounter; }

    // Represents the element's solids after the list has run.
    static Atom snapshotAtom(ElementId element, int list) { return Atom(AtomType::GeometrySnapshot, element, list); }
    // Creates one regeneration step per geometry step. The caller takes ownership.
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const;

    void setElement(Element* element);

private:
    OwnerArr<GeomStep>& list(int number);

    Element* m_pElement = nullptr;
    int m_idCounter = 0;  // ids are never reused
    OwnerArr<GeomStep> m_gLists[kNumLists];
};

// Iterates over all geometry steps of an element in the order in which they run.
class GeomStepListIter {
public:
    explicit GeomStepListIter(const GeomStepList& list, int number = 1, int index = 0);  // starts at the given position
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
