/*
 * Provides elements whose step values are hashes of the values of their parents, so a step that
 * regeneration forgets leaves a number that no longer fits. The parents are stored as plain
 * numbers and serve both to order the steps and to compute them. After step 1, an element may also
 * disturb the regeneration according to its habit, for example by making elements, writing to
 * others or running a trial. A log shared by all elements records what was added, touched, run and
 * changed, and `getStale` finds values that don't match their parents.
 */
#include "RandomSteps.h"

#include "Ostrel/ObjectText.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <gtest/gtest.h>

#include <optional>
#include <stdexcept>

A_CLASS_DEF(RandomElement, Element, A_CREATE)
A_FIELDS(RandomElement, 1, A_F(m_habit), A_F(m_inputs), A_F(m_values), A_F(m_parents), A_F(m_made), A_F(m_types),
         A_F(m_key), A_F(m_finish), A_F(m_hasFinish), A_F(m_registry), A_F(m_chosen))

class RandomStep : public RegenStep {
public:
    RandomStep(ElementId element, int step) : RegenStep(RandomElement::Step, element, step) {}
    // Serves two purposes: with `parents` it only lists what the step depends on, and with null it
    // runs the step.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        // The element is looked up by id on each call, since it may have been deleted after the
        // step was created.
        auto* element = doc->getElementAs<RandomElement>(getElementId());
        if (!element) {
            ADD_FAILURE() << "asked without its element: " << getAtom().asString().c_str();
            return Err_Success;
        }
        const int step = getAtom().getOtherData();
        if (!parents)
            return element->run(step);
        for (const Atom& parent : element->getParentsOf(step))
            parents->append(parent);
        return Err_Success;
    }
};

namespace {

// The result depends on the order of the arguments, so swapping two parents changes a value.
// Unsigned arithmetic lets the products wrap without undefined behaviour.
unsigned mix(unsigned a, unsigned b) {
    a ^= b + 0x9e3779b9u + (a << 6) + (a >> 2);
    a *= 0x85ebca6bu;
    return a ^ a >> 13;
}

}  // namespace

std::vector<std::pair<RandomElement::Event, Atom>>& RandomElement::events() {
    static std::vector<std::pair<Event, Atom>> s_events;
    return s_events;
}

// Keeps one text per element, so comparing two maps reveals added and missing elements as well as
// altered ones.
std::map<ElementId, std::string> textsOf(const ADocument& doc) {
    std::map<ElementId, std::string> texts;
    for (ElementId id : doc.getAllElementIds())
        texts[id] = ObjectWriter().write(*doc.getElement(id));
    return texts;
}

// ---- Drawing and changing ----------------------------------------------------------------------------------------

ElementId RandomElement::add(ADocument* doc, RandomElement* element, ElementId id) {
    events().emplace_back(Event::New, Atom(0, id));
    return doc->addElement_impl(element, id);
}

// Each parent becomes three numbers in a row: type, element id and other data. Even an empty list
// creates the entry, and that entry is what makes the step exist. A second call for the same step
// appends to it.
void RandomElement::addStep(int step, const std::vector<Atom>& parents) {
    Arr<int>& stored = m_parents[step];
    for (const Atom& parent : parents) {
        stored.append(parent.getType());
        stored.append(parent.getElementId().getInt());
        stored.append(parent.getOtherData());
    }
}

// `preTouch` must precede the write and `touch` must follow it. An equal value is touched as well;
// `writeInput` is the way to avoid that.
void RandomElement::setInput(int input, int value) {
    preTouch();
    m_inputs[input] = value;
    touch(AtomType::Param, input);
}

void RandomElement::touch(int atomType, int index) const {
    events().emplace_back(Event::Touch, Atom(atomType, getId(), index));
    markAtomTouched(atomType, index);
}

std::vector<ElementId> RandomElement::getMade() const {
    std::vector<ElementId> made;
    for (const auto& [key, id] : m_made)
        made.push_back(id);
    return made;
}

// ---- Values of the steps -----------------------------------------------------------------------------------------

std::vector<Atom> RandomElement::getParentsOf(int step) const {
    std::vector<Atom> parents;
    const Arr<int>* stored = kvo::find(m_parents, step);
    for (int i = 0; stored && i < stored->size(); i += 3) {
        // `kChosenType` isn't a real index. It is replaced by step 1 of the element chosen at the
        // moment of asking, or by nothing if none is chosen, so the parents of a step can change
        // during a regeneration.
        if ((*stored)[i + 2] != kChosenType)
            parents.push_back({(*stored)[i], ElementId((*stored)[i + 1]), (*stored)[i + 2]});
        else if (m_chosen.isValid())
            parents.push_back({Step, m_chosen, 1});
    }
    return parents;
}

int RandomElement::read(const Atom& atom) const {
    const auto* element = getDocument()->getElementAs<RandomElement>(atom.getElementId());
    // A missing element or value counts as 0, so deleting a parent changes the results that depend
    // on it instead of stopping them.
    if (!element)
        return 0;
    if (atom.getType() == AtomType::Finish)
        return element->m_finish;
    const int* value = kvo::find(atom.getType() == Step ? element->m_values : element->m_inputs, atom.getOtherData());
    return value ? *value : 0;
}

int RandomElement::compute(int step) const {
    // The step number and the key go in first, so that steps with equal parents still get
    // different values.
    unsigned value = mix(17u * step + 3, m_key);
    for (const Atom& parent : getParentsOf(step))
        value = mix(value, read(parent));
    // Keeping 16 bits makes the value 0 to 65535, so the remainders taken in `run` are never
    // negative.
    return static_cast<int>(value & 0xffff);
}

int RandomElement::computeFinish() const {
    unsigned value = 5;
    for (const kvo::Map<int, int>* numbers : {&m_values, &m_inputs})
        for (const auto& [index, number] : *numbers)
            value = mix(value, number);
    return static_cast<int>(value & 0xffff);
}

// Computes each step again from the values its parents have now. An empty result means that every
// value fits; otherwise it names the steps that don't.
std::string RandomElement::getStale() const {
    std::string stale;
    for (const auto& [step, parents] : m_parents) {
        const int* value = kvo::find(m_values, step);
        if (!value || *value != compute(step))
            stale += " " + std::string(Atom(Step, getId(), step).asString().c_str());
    }
    if (m_hasFinish && m_finish != computeFinish())
        stale += " " + std::string(Atom(AtomType::Finish, getId()).asString().c_str());
    return stale;
}

// ---- Running -----------------------------------------------------------------------------------------------------

void RandomElement::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    for (const auto& [step, parents] : m_parents)
        steps->append(new RandomStep(getId(), step));
    if (m_hasFinish)
        Element::getDetermRegenSteps(steps);
}

void RandomElement::getAllAtoms(Arr<Atom>* atoms) const {
    for (const auto& [step, parents] : m_parents)
        atoms->append({Step, getId(), step});
    for (const auto& [input, value] : m_inputs)
        atoms->append({AtomType::Param, getId(), input});
    Element::getAllAtoms(atoms);
}

// With `parents` the base class alone answers. With null the finish is computed first and written
// only if it differs, but its Change event is logged after every run.
Err RandomElement::finishOrGetParents(Arr<Atom>* parents) {
    if (!parents && m_hasFinish) {
        const Atom finish(AtomType::Finish, getId());
        events().emplace_back(Event::Run, finish);
        if (const int value = computeFinish(); value != m_finish) {
            preTouch();
            m_finish = value;
        }
        events().emplace_back(Event::Change, finish);
    }
    return Element::finishOrGetParents(parents);
}

Err RandomElement::run(int step) {
    const Atom own(Step, getId(), step);
    events().emplace_back(Event::Run, own);
    const int value = compute(step);
    const int* before = kvo::find(m_values, step);
    // Settled before the write, because `before` points at the entry that is about to be
    // overwritten.
    const bool isChanged = !before || *before != value;
    if (isChanged) {
        preTouch();
        m_values[step] = value;
        events().emplace_back(Event::Change, own);
    }
    // Only step 1 has side effects. Its value is already stored by then, even if the habit goes on
    // to fail.
    if (step != 1)
        return Err_Success;

    switch (getHabit()) {
        case Habit::MakeElements:
            // Between 0 and 3 elements. This habit and the next two also run when the value is
            // unchanged, and compare for themselves what has to be done.
            makeElements(value % 4);
            break;
        case Habit::ChooseType:
            chooseType(value % 5);
            break;
        case Habit::WriteElsewhere: {
            auto* next = getDocument()->getElementAs<RandomElement>(ElementId(getId().getInt() + 1));
            if (next && next->getHabit() != Habit::Made && next->getHabit() != Habit::Type)
                writeInput(next, 7, value);
            break;
        }
        case Habit::TouchOwnParent:
            // Touches only after a change. If the touch brings this step round again, its value is
            // the same and the cycle ends.
            if (isChanged)
                touch(AtomType::Param, 1);
            break;
        case Habit::Try:
            if (isChanged)
                tryOtherInputs(value);
            break;
        case Habit::KeepFromTrial:
            if (isChanged)
                keepFromTrial(value);
            break;
        case Habit::PostCallback:
            if (isChanged)
                postCallback(value);
            break;
        case Habit::Fail:
            // Fails only for a new value that is divisible by 3: 9 posts a warning and fails,
            // while 10 succeeds.
            if (!isChanged || value % 3)
                break;
            getDocument()->postFailure(new FailureMessage(GeneralFailures::GenericWarning, {getId()}));
            return Err_Failure;
        default:
            break;
    }
    return Err_Success;
}

// Returns whether it wrote. Skipping equal values keeps repeated runs from touching the input
// again; an input that doesn't exist yet is always written.
bool RandomElement::writeInput(RandomElement* element, int input, int value) const {
    const int* before = kvo::find(element->m_inputs, input);
    if (before && *before == value)
        return false;
    element->setInput(input, value);
    return true;
}

void RandomElement::makeElements(int wanted) {
    ADocument* doc = getDocument();
    // Keys run from 0 without gaps, so surplus elements are taken from the end: with three made
    // and one wanted, keys 2 and 1 go. This also makes the size the next free key below.
    while (!m_made.empty() && m_made.rbegin()->first >= wanted) {
        preTouch();
        if (Element* surplus = doc->getElement(m_made.rbegin()->second))
            surplus->setMoribund(true);
        m_made.erase(std::prev(m_made.end()));
    }
    for (int key = static_cast<int>(m_made.size()); key < wanted; ++key) {
        // The id is reserved before the element is built, because its second step names its own
        // first step as a parent.
        const ElementId id = doc->reserveSequentialIds(1);
        auto* made = new RandomElement(doc, Habit::Made);
        made->m_key = key;
        made->m_hasFinish = key % 2;
        made->addStep(1, {{Step, getId(), 1}});
        made->addStep(2, {{Step, id, 1}, {AtomType::Param, getId(), 1}});
        preTouch();
        m_made[key] = add(doc, made, id);
        if (key % 2)
            addDetermStepsToRegen(made, doc, nullptr);
        doc->getRegenStepRepository()->onElementParentsChanged(getId(), doc);
    }
}

void RandomElement::chooseType(int wanted) {
    ADocument* doc = getDocument();
    // The registry is shared by the elements that choose types: the first to want a number makes
    // the type, and later ones reuse it. `m_registry` must name an existing element.
    auto* registry = doc->getElementAs<RandomElement>(m_registry);
    const ElementId* known = kvo::find(registry->m_types, wanted);
    // An entry can outlive its element, so a type that is no longer valid is made anew under the
    // same number.
    if (!known || !doc->isElementValid(*known)) {
        const ElementId id = doc->reserveSequentialIds(1);
        auto* type = new RandomElement(doc, Habit::Type);
        type->m_key = wanted;
        type->addStep(0, {{AtomType::Param, m_registry, 0}});
        type->addStep(1, {{Step, id, 0}, {Step, m_registry, 1}});
        // The map belongs to the registry, so it is the registry that must be prepared for the
        // write, not this element.
        registry->preTouch();
        registry->m_types[wanted] = add(doc, type, id);
    }
    // Looks the type up again, since `known` may be null or refer to the type just replaced.
    if (const ElementId type = registry->m_types[wanted]; type != m_chosen) {
        preTouch();
        m_chosen = type;
        events().emplace_back(Event::Change, Atom(Step, getId(), 1));
    }
}

void RandomElement::tryOtherInputs(int value) {
    static bool s_isTrying = false;
    // The trial regenerates the document and can reach this step again. The nested call returns at
    // once, which prevents endless trials inside trials.
    if (std::exchange(s_isTrying, true))
        return;
    ADocument* doc = getDocument();
    const auto before = textsOf(*doc);
    const auto eventsBefore = events();
    {
        // Declared before the trial and therefore destroyed after it, so the steps come back only
        // when the document has been restored.
        std::optional<RegenStepRepositorySwapper> ownSteps;
        if (value % 2)
            ownSteps.emplace(doc);  // otherwise the trial hides the steps itself
        ADocUndoAndFailureSwapper trial(doc);
        // Changes elements 1 to 5, but only those with a smaller id than this one: element 4
        // changes 1, 2 and 3. The new input is between 20 and 26.
        for (ElementId id(1); id.getInt() < 6 && id < getId(); id = ElementId(id.getInt() + 1)) {
            auto* element = doc->getElementAs<RandomElement>(id);
            if (element && element->getHabit() != Habit::Made && element->getHabit() != Habit::Type)
                element->setInput(0, 20 + value % 7);
        }
        doc->regenerate(RegenerateOptions("trial"));  // may stop early, because some steps fail
    }
    // What ran in the trial isn't part of the real regeneration, so its events are dropped along
    // with its changes.
    events() = eventsBefore;
    EXPECT_TRUE(textsOf(*doc) == before) << "the trial left something behind";
    s_isTrying = false;
}

void RandomElement::keepFromTrial(int value) {
    ADocument* doc = getDocument();
    // Reserved outside the trial, because the id is still needed after the trial has been taken
    // back.
    const ElementId id = doc->reserveSequentialIds(1);
    auto* kept = new RandomElement(doc, Habit::Made);
    {
        RegenStepRepositorySwapper ownSteps(doc);
        ADocUndoAndFailureSwapper trial(doc);
        kept->addStep(1, {{AtomType::Param, getId(), 0}});
        kept->addStep(2, {{Step, id, 1}});
        add(doc, kept, id);
        // Odd values compute the new element's steps inside the trial; even ones leave it with
        // steps that haven't run yet.
        if (value % 2)
            doc->regenerate(RegenerateOptions("trial"));
        // Must happen before the scope ends, or the element would be taken back with the rest of
        // the trial. `makePermanent` then brings it into the restored document.
        kept->makeTransient(doc);
    }
    kept->makePermanent(doc);
    preTouch();
    // Slot 0 holds the latest element kept, so the one before it is retired before its id is
    // overwritten.
    if (const ElementId* previous = kvo::find(m_made, 0))
        if (Element* surplus = doc->getElement(*previous))
            surplus->setMoribund(true);
    m_made[0] = id;
}

void RandomElement::postCallback(int value) {
    struct Write : AfterExecutionCallback {
        // Stores the id and not a pointer, since the element may be gone by the time the callback
        // runs.
        Write(ElementId id, int value) : id(id), value(value) {}
        Err operator()(ADocument* doc) const override {
            auto* element = doc->getElementAs<RandomElement>(id);
            if (element)
                element->writeInput(element, 8, value);
            // Throws after writing, for values divisible by 5, so the write has to be undone and
            // not merely prevented.
            if (value % 5 == 0)
                throw std::runtime_error("what it wrote is taken back");
            return element ? Err_Success : Err_Failure;
        }
        ElementId id;
        int value;
    };
    getDocument()->postAfterExecutionCallback(new Write(getId(), value), nullptr);
}
