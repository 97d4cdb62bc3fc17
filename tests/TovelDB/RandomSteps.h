// Elements for random documents with many steps. The value stored by a step is a pure function of the values of its
// parents. So a document is correct if every stored value matches this function, whatever was changed and in whatever
// order the steps ran. Some elements also have a habit, which imitates what real steps do while they run.
#pragma once

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"

#include <map>
#include <string>
#include <vector>

enum class Habit {
    None,
    MakeElements,    // creates as many as its value says, and deletes the rest
    ChooseType,      // selects a type by its value, creating it if necessary; another step depends on that type
    WriteElsewhere,  // changes an input of the next element
    TouchOwnParent,
    Try,            // tries other inputs and rolls them back
    KeepFromTrial,  // keeps an element created in a trial, sometimes before its steps have run
    PostCallback,   // posts a callback that changes an input and sometimes throws
    Fail,           // sometimes
    // Elements created by the habits above.
    Made,
    Type,
};

class RandomElement : public Element {
    A_CLASS(RandomElement)
public:
    static constexpr int Step = 1001;       // atom type of the steps; the index identifies the step
    static constexpr int kChosenType = -2;  // as the index of a parent: step 1 of the selected type

    // All runs, changes, touches and new elements in all documents since the list was cleared.
    enum class Event { Run, Change, Touch, New };
    static std::vector<std::pair<Event, Atom>>& events();

    explicit RandomElement(ADocument* doc, Habit habit = Habit::None)
        : Element(doc), m_habit(static_cast<int>(habit)) {}

    // ---- Drawing and changing -----------------------------------------------------------------------------------
    // Adds the element with an id that its parents may already refer to.
    static ElementId add(ADocument* doc, RandomElement* element, ElementId id);
    Habit getHabit() const { return static_cast<Habit>(m_habit); }
    void addStep(int step, const std::vector<Atom>& parents = {});  // or adds parents to an existing step
    void clearParents(int step) { m_parents[step] = {}; }
    int getNumSteps() const { return static_cast<int>(m_parents.size()); }
    void setInput(int input, int value);
    void touch(int atomType, int index) const;
    void setFinishes() { m_hasFinish = true; }
    bool hasFinish() const { return m_hasFinish; }
    void setTypes(ElementId registry) { m_registry = registry; }
    ElementId chosen() const { return m_chosen; }
    std::vector<ElementId> getMade() const;

    // ---- Checks -------------------------------------------------------------------------------------------------
    std::vector<Atom> getParentsOf(int step) const;
    std::string getStale() const;  // lists the atoms with wrong values

    // ---- Element ------------------------------------------------------------------------------------------------
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void getAllAtoms(Arr<Atom>* atoms) const override;

private:
    friend class RandomStep;
    RandomElement() = default;

    Err run(int step);
    int read(const Atom& atom) const;
    int compute(int step) const;
    int computeFinish() const;
    bool writeInput(RandomElement* element, int input, int value) const;  // does nothing if the value is the same
    void makeElements(int wanted);
    void chooseType(int wanted);
    void tryOtherInputs(int value);
    void keepFromTrial(int value);
    void postCallback(int value);

    int m_habit = 0;
    kvo::Map<int, int> m_inputs;
    kvo::Map<int, int> m_values;        // by step
    kvo::Map<int, Arr<int>> m_parents;  // by step: type, element and index of each parent
    kvo::Map<int, ElementId> m_made;
    kvo::Map<int, ElementId> m_types;  // of a registry, by number
    int m_key = 0;                     // distinguishes the elements created by one step
    int m_finish = 0;
    bool m_hasFinish = false;
    ElementId m_registry;
    ElementId m_chosen;
};

// All elements as they would be stored.
std::map<ElementId, std::string> textsOf(const ADocument& doc);
