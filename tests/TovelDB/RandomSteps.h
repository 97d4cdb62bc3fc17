// Elements for random documents full of steps. What a step stores is a pure function of what its parents store: the
// document is right when every stored number is what that function gives, whatever was changed and in whatever order
// the steps ran. Some elements have a habit besides, which does to the document what real steps do while they run.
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
    MakeElements,    // as many as its number says, and deletes those that it no longer needs
    ChooseType,      // one for each number, made when there is none; another step follows the chosen one
    WriteElsewhere,  // an input of the next element
    TouchOwnParent,
    Try,            // what other inputs would give, and takes it back
    KeepFromTrial,  // an element that was made in a trial, sometimes before its steps had run
    PostCallback,   // which writes an input of its own, and throws now and then
    Fail,           // now and then
    // Elements made by those above.
    Made,
    Type,
};

class RandomElement : public Element {
    A_CLASS(RandomElement)
public:
    static constexpr int Step = 1001;       // atom type of the steps; the index tells which
    static constexpr int kChosenType = -2;  // as index of a parent: step 1 of the chosen type

    // What happened in all documents since the list was cleared: runs, changes and touches of atoms, new elements.
    enum class Event { Run, Change, Touch, New };
    static std::vector<std::pair<Event, Atom>>& events();

    explicit RandomElement(ADocument* doc, Habit habit = Habit::None)
        : Element(doc), m_habit(static_cast<int>(habit)) {}

    // ---- Drawing and changing -----------------------------------------------------------------------------------
    // Adds the element under the id that its parents may name already.
    static ElementId add(ADocument* doc, RandomElement* element, ElementId id);
    Habit getHabit() const { return static_cast<Habit>(m_habit); }
    void addStep(int step, const std::vector<Atom>& parents = {});  // or parents of a step that it has
    void clearParents(int step) { m_parents[step] = {}; }
    int getNumSteps() const { return static_cast<int>(m_parents.size()); }
    void setInput(int input, int value);
    void touch(int atomType, int index) const;
    void setFinishes() { m_hasFinish = true; }
    bool hasFinish() const { return m_hasFinish; }
    void setTypes(ElementId registry) { m_registry = registry; }
    ElementId chosen() const { return m_chosen; }
    std::vector<ElementId> getMade() const;

    // ---- Judging ------------------------------------------------------------------------------------------------
    std::vector<Atom> getParentsOf(int step) const;
    std::string getStale() const;  // names the atoms whose numbers are not what they should be

    // ---- As an element ------------------------------------------------------------------------------------------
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
    bool writeInput(RandomElement* element, int input, int value) const;  // unless it is there already
    void makeElements(int wanted);
    void chooseType(int wanted);
    void tryOtherInputs(int value);
    void keepFromTrial(int value);
    void postCallback(int value);

    int m_habit = 0;
    kvo::Map<int, int> m_inputs;
    kvo::Map<int, int> m_values;        // by step
    kvo::Map<int, Arr<int>> m_parents;  // by step: type, element and index of each
    kvo::Map<int, ElementId> m_made;
    kvo::Map<int, ElementId> m_types;  // of a registry, by number
    int m_key = 0;                     // sets apart what one step made
    int m_finish = 0;
    bool m_hasFinish = false;
    ElementId m_registry;
    ElementId m_chosen;
};

// All elements as they would be stored.
std::map<ElementId, std::string> textsOf(const ADocument& doc);
