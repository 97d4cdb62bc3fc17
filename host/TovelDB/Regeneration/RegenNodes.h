// What is known of the atoms of a document while they wait for a regeneration and during it. One table serves the
// repository, which adds to it, and the regeneration, which works it off.
//
// Most atoms are looked for by others of their element. So the nodes of an element are kept together, each knows its
// element, and only elements are looked for in the table.
#pragma once

#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <cstddef>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

class ADocument;
class ElementPropagationFilter;
class ElementSteps;
class LateFollowers;
class PassedOnAtoms;
struct ElementInRun;

// The fields that all look at come first: a large regeneration goes over its nodes several times, and by then they have
// left the processor's cache.
struct alignas(64) RegenNode {
    using Time = int;  // events since the regeneration began; 0 means never

    RegenNode(const Atom& atom, ElementInRun& element) : atom(atom), element(&element) {}
    ~RegenNode();
    RegenNode(RegenNode&&) = default;
    RegenNode& operator=(RegenNode&&) = default;
    void forgetRun();

    Atom atom;
    ElementInRun* element;
    Owner<RegenStep> step;  // the step that waits; null when none does

    // ---- During a regeneration ----------------------------------------------------------------------------------
    Time touchedAt = 0;
    Time changedAt = 0;  // as its followers see it: touched, or its step did something
    Time ranAt = 0;      // its step ended or was skipped
    signed char handledInPass = 0;
    signed char ranInPass = 0;
    bool isQueued : 1 = false;        // its turn to be handled comes
    bool isOwn : 1 = false;           // the waiting step is the element's own, as the element made it last
    bool isListed : 1 = false;        // among the changes of this pass
    bool isHeld : 1 = false;          // a test leaves the step out, or it waits for the next pass; nobody waits for it
    bool isStuck : 1 = false;         // the step is part of a ring that could not be opened
    bool followsFinish : 1 = false;   // the finish of the element does not wait for the step
    bool isRegenerating : 1 = false;  // touched, waiting or changed
    bool isNewlyMarked : 1 = false;   // the set of regenerating atoms does not know of that yet
    // The element has a step on the atom, as it was asked last, and that one follows the finish.
    bool hasOwnStep : 1 = false;
    bool ownFollowsFinish : 1 = false;
    bool hasFollowers : 1 = false;     // steps added by hand; see Rare
    bool isParked : 1 = false;         // it waits for another one
    bool isAmbiguous : 1 = false;      // so is the waiting step
    bool sparesFollowers : 1 = false;  // some did not join, since they had seen the change

    // ---- Between regenerations too ------------------------------------------------------------------------------
    bool isTouched = false;      // by something else than its own step
    bool runsInAnyCase = false;  // the step needs no changed parent
    int numParents = 0;
    long order = 0;  // of adding the step
    long since = 0;  // the transaction in which it began to wait or was touched

    // ---- During a regeneration ----------------------------------------------------------------------------------
    Owner<RegenStep> finished;  // the step that ran last; it lives until the regeneration ends

    struct Parent {
        Atom atom;
        bool ordersOnly = false;
    };
    int numParentsPassed = 0;           // those before it do not wait
    std::unique_ptr<Parent[]> parents;  // of the waiting step, as it last said
    std::span<const Parent> getParents() const { return {parents.get(), static_cast<size_t>(numParents)}; }
    void setParents(std::span<const Atom> real, std::span<const Atom> ordering = {});

    RegenNode* waitsFor = nullptr;
    RegenNode* firstWaiter = nullptr;  // of the steps that wait for this one
    struct Rare {
        Parent waitsAs;                   // the parent behind waitsFor
        RegenNode* nextWaiter = nullptr;  // for the same one
        RegenNode* previousWaiter = nullptr;
        std::vector<Atom> openedEdges;      // parents no longer waited for, to open a ring
        std::vector<RegenNode*> followers;  // steps added by hand that name the atom as parent
    };
    std::unique_ptr<Rare> rare;  // made on first request; those that wait have one
    Rare& getRare() { return rare ? *rare : *(rare = std::make_unique<Rare>()); }
    void waitFor(RegenNode& other, const Parent& as);
    void stopWaiting();

    bool hasStep() const { return static_cast<bool>(step); }
    // Whether others wait for the step.
    bool isAwaited() const { return hasStep() && !isHeld; }
    // Whether a ring was opened there, so that the step no longer waits for the parent.
    bool isOpenedAt(const Atom& parent) const;
    void setStep(Owner<RegenStep> newStep) {
        step = std::move(newStep);
        isAmbiguous = step->isAmbiguous();
    }

    // Nodes are worked off by the kinds of their atoms, so that in a large document the next one and its element lie
    // far away. The processor fetches them while it is busy with those before them.
    static void fetchAhead(const RegenNode* later, const RegenNode* sooner) {
        __builtin_prefetch(later);
        __builtin_prefetch(sooner->element);
    }
};

// What is known of a class of elements during a regeneration; each may be null.
struct ClassInRun {
    const ElementPropagationFilter* filter;
    const PassedOnAtoms* passedOn;
    const LateFollowers* late;
};

// The nodes of one element, in the order in which they came. Beyond a few a walk would take longer than a table.
class NodesOfElement {
public:
    bool isEmpty() const { return m_places.empty(); }
    RegenNode* find(const Atom& atom) const {
        if (!m_slots.empty())
            return findInTable(atom);
        for (const Place& place : m_places)
            if (place.type == atom.getType() && place.index == atom.getOtherData() && place.node->atom == atom)
                return place.node;
        return nullptr;
    }
    template <class Visit>
    void visit(Visit&& visit) const {
        for (const Place& place : m_places)
            visit(*place.node);
    }
    void add(RegenNode* node);
    template <class Test>
    void eraseIf(Test&& isGoing) {
        if (std::erase_if(m_places, [&](const Place& place) { return isGoing(place.node); }) > 0)
            makeTable();
    }

private:
    static constexpr size_t kMaxWithoutTable = 48;
    struct Place {
        int type, index;
        RegenNode* node;
    };
    RegenNode* findInTable(const Atom& atom) const;
    size_t getFirstSlot(const Atom& atom) const;
    void putIntoSlot(RegenNode* node);
    void makeTable();

    std::vector<Place> m_places;
    std::vector<RegenNode*> m_slots;  // null: free; a power of two, at most half of them taken. Empty for a few nodes
};

// The nodes of one element, and during a regeneration what is known of the element as a whole. Here too comes first
// what all look at.
struct alignas(64) ElementInRun {
    ElementId id;
    bool isInRun : 1 = false;          // it was asked, or an atom of it joined
    bool hasJoined : 1 = false;        // an atom of it is in the run; else it was asked because it changed
    bool isUpdatedBefore : 1 = false;  // the regeneration told it that it begins
    bool isRegenerated : 1 = false;    // a step of it has run
    bool isAskedForAll : 1 = true;     // what its class says about passed on atoms does not hold for it
    bool propagates : 1 = false;       // to elements that are offered its atoms too
    const ClassInRun* itsClass = nullptr;
    const RegenDependencyIndex::Namings* namings = nullptr;
    // Of a new element nearly all own steps wait, and a change can only bring in the others. A bit for the types of the
    // atoms that those others follow, or followed before they were brought in; 0 when they were not looked for.
    unsigned long idleSteps = 0;
    NodesOfElement nodes;
    unsigned namedAt = 0;           // the version of the namings
    RegenNode::Time changedAt = 0;  // of any atom that the finish follows

    std::unique_ptr<ElementSteps> steps;  // null when there is no such element
    long askedAt = 0;                     // as DocTransactions::changeCount() tells it
    std::vector<ElementId> propagatesTo;
    std::vector<RegenNode*> waiting;  // steps before the finish, also some that are done

    explicit ElementInRun(ElementId id);
    ~ElementInRun();
    ElementInRun(const ElementInRun&) = delete;
    ElementInRun& operator=(const ElementInRun&) = delete;
    void forgetRun();

    void setSteps(std::unique_ptr<ElementSteps> newSteps);
    void noteOwnStep(RegenNode& node) const;
    // The element's own steps that an atom of it brings in. Those that wait already may be missing.
    void collectFollowers(const ADocument& doc, const RegenNode& changed, std::vector<Atom>* followers);
    void onStepTaken() { idleSteps = kAllIdle; }

private:
    static constexpr unsigned long kAllIdle = ~0ul;
    void lookForIdleSteps();
};

class RegenNodes {
public:
    // All nodes have one size, so their memory is used again as it comes.
    class Memory;

    // One that stands in for another uses its memory too.
    explicit RegenNodes(const RegenNodes* replaced = nullptr);
    ~RegenNodes();
    RegenNodes(const RegenNodes&) = delete;
    RegenNodes& operator=(const RegenNodes&) = delete;

    bool isEmpty() const { return m_numNodes == 0; }
    size_t size() const { return m_numNodes; }
    kvo::Set<ElementId> getRegenerated() const;

    ElementInRun* findElement(ElementId id) const;
    ElementInRun& getElement(ElementId id);  // made when there is none
    RegenNode* find(const Atom& atom) const {
        const ElementInRun* element = findElement(atom.getElementId());
        return element ? element->nodes.find(atom) : nullptr;
    }
    RegenNode& get(const Atom& atom) { return get(getElement(atom.getElementId()), atom); }
    RegenNode& get(ElementInRun& element, const Atom& atom);

    template <class Visit>
    void visit(Visit&& visit) const {
        for (size_t i = 0; i < m_elements.size(); ++i)
            m_elements[i]->nodes.visit(visit);
    }
    void erase(RegenNode& node);
    template <class Test>
    void eraseIf(Test&& isDone);
    void clear();
    void forgetRun();  // what is under "during a regeneration"

private:
    struct Slot {
        int id;
        ElementInRun* element;  // null: free
    };
    // Eight ids that follow each other lie side by side.
    size_t getFirstSlot(int id) const {
        return ((static_cast<unsigned>(id) >> 3) * 0x9E3779B97F4A7C15ull >> m_shift) + (id & 7);
    }
    void putIntoSlot(ElementInRun& element);
    void makeSlots();
    void destroy(RegenNode* node);

    std::shared_ptr<Memory> m_memory;
    std::vector<std::unique_ptr<ElementInRun>> m_elements;  // in the order in which they came
    std::vector<Slot> m_slots;                              // a power of two, at most half of them taken
    int m_shift = 0;
    size_t m_numNodes = 0;
};

template <class Test>
void RegenNodes::eraseIf(Test&& isDone) {
    const auto goes = [&](RegenNode* node) {
        const bool isGoing = isDone(*node);
        if (isGoing)
            destroy(node);
        return isGoing;
    };
    const auto isLeftEmpty = [&](const std::unique_ptr<ElementInRun>& element) {
        // The last step of each goes with it.
        element->nodes.visit([](const RegenNode& node) { __builtin_prefetch(node.finished.get()); });
        element->nodes.eraseIf(goes);
        return element->nodes.isEmpty();
    };
    if (std::erase_if(m_elements, isLeftEmpty) > 0)
        makeSlots();
}
