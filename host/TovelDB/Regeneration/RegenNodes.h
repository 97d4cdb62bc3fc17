// The state of a document's atoms while they wait for a regeneration and during it. The table is shared by the
// repository, which adds to it, and the regeneration engine, which processes it.
//
// Atoms are mostly looked up from others of the same element. So nodes are grouped by element, each refers to its
// element, and only elements are looked up in the table.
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
class DeferredFollowers;
class PropagatedAtoms;
struct ElementInRun;

// The most frequently used fields come first: a large regeneration visits its nodes several times, and they don't stay
// in the processor's cache.
struct alignas(64) RegenNode {
    using Time = int;  // event count since the regeneration started; 0 means never

    RegenNode(const Atom& atom, ElementInRun& element) : atom(atom), element(&element) {}
    ~RegenNode();
    RegenNode(RegenNode&&) = default;
    RegenNode& operator=(RegenNode&&) = default;
    void forgetRun();

    Atom atom;
    ElementInRun* element;
    Owner<RegenStep> step;  // the waiting step; null if there is none

    // ---- During a regeneration ----------------------------------------------------------------------------------
    Time touchedAt = 0;
    Time changedAt = 0;  // as seen by followers: it was touched, or its step did something
    Time ranAt = 0;      // when its step finished or was skipped
    signed char handledInPass = 0;
    signed char ranInPass = 0;
    bool isQueued : 1 = false;        // waiting to be handled
    bool isOwn : 1 = false;           // the waiting step is the element's own, from its last query
    bool isListed : 1 = false;        // among the changes of this pass
    bool isHeld : 1 = false;          // excluded by a test or postponed to the next pass; other steps don't wait for it
    bool isCutLeft : 1 = false;       // held, because the solid will be cut in a later regeneration
    bool isStuck : 1 = false;         // in a ring that couldn't be opened
    bool followsFinish : 1 = false;   // the element's finish doesn't wait for the step
    bool isRegenerating : 1 = false;  // touched, waiting or changed
    bool isNewlyMarked : 1 = false;   // not yet in the set of regenerating atoms
    // According to its last query, the element has its own step on this atom; the second flag means that the step
    // follows the finish.
    bool hasOwnStep : 1 = false;
    bool ownFollowsFinish : 1 = false;
    bool hasFollowers : 1 = false;     // added steps; see Rare
    bool isParked : 1 = false;         // waiting for another step
    bool isAmbiguous : 1 = false;      // copied from the waiting step
    bool sparesFollowers : 1 = false;  // some followers weren't added, because they had already seen the change

    // ---- Also kept between regenerations ------------------------------------------------------------------------
    bool isTouched = false;      // by something other than its own step
    bool runsInAnyCase = false;  // the step runs even if no parent has changed
    bool wasCutLeft = false;     // the last regeneration has left this step to a later one
    int numParents = 0;
    long order = 0;  // in which the step was added
    long since = 0;  // the transaction in which it was touched or its step was added

    // ---- During a regeneration ----------------------------------------------------------------------------------
    Owner<RegenStep> finished;  // the step that ran last; kept until the regeneration ends

    struct Parent {
        Atom atom;
        bool ordersOnly = false;
    };
    int numParentsPassed = 0;           // the parents before this one aren't waiting
    std::unique_ptr<Parent[]> parents;  // of the waiting step, from its last query
    std::span<const Parent> getParents() const { return {parents.get(), static_cast<size_t>(numParents)}; }
    void setParents(std::span<const Atom> real, std::span<const Atom> ordering = {});

    RegenNode* waitsFor = nullptr;
    RegenNode* firstWaiter = nullptr;  // of the steps waiting for this one
    struct Rare {
        Parent waitsAs;                   // why it waits for waitsFor
        RegenNode* nextWaiter = nullptr;  // waiting for the same node
        RegenNode* previousWaiter = nullptr;
        std::vector<Atom> openedEdges;      // parents that it no longer waits for, to open a ring
        std::vector<RegenNode*> followers;  // added steps that list the atom as parent
    };
    std::unique_ptr<Rare> rare;  // created on first use; always exists while waiting
    Rare& getRare() { return rare ? *rare : *(rare = std::make_unique<Rare>()); }
    void waitFor(RegenNode& other, const Parent& as);
    void stopWaiting();

    bool hasStep() const { return static_cast<bool>(step); }
    // Whether other steps must wait for this one.
    bool isAwaited() const { return hasStep() && !isHeld; }
    // Whether the step no longer waits for this parent, because a ring was opened there.
    bool isOpenedAt(const Atom& parent) const;
    void setStep(Owner<RegenStep> newStep) {
        step = std::move(newStep);
        isAmbiguous = step->isAmbiguous();
        wasCutLeft = false;
    }

    // Nodes are processed by atom type, so in a large document the next node and its element are usually not in the
    // cache. This prefetches them while earlier ones are processed.
    static void fetchAhead(const RegenNode* later, const RegenNode* sooner) {
        __builtin_prefetch(later);
        __builtin_prefetch(sooner->element);
    }
};

// Properties of an element class during a regeneration. Each may be null.
struct ClassInRun {
    const ElementPropagationFilter* filter;
    const PropagatedAtoms* passedOn;
    const DeferredFollowers* late;
};

// The nodes of an element, in the order of adding. Uses a hash table if there are more than a few.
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
    std::vector<RegenNode*> m_slots;  // null: free; a power of two, at most half used, or empty for a few nodes
};

// The nodes of an element and, during a regeneration, its common state. Again, the most frequently used fields come
// first.
struct alignas(64) ElementInRun {
    ElementId id;
    bool isInRun : 1 = false;    // it was queried, or one of its atoms joined
    bool hasJoined : 1 = false;  // one of its atoms is in the run; otherwise it was only queried because it changed
    bool isUpdatedBefore : 1 = false;  // preRegenUpdate was called
    bool isRegenerated : 1 = false;    // one of its steps has run
    bool needsAllAtoms : 1 = true;     // the PropagatedAtoms of its class don't apply to it
    bool propagates : 1 = false;       // other elements are offered its atoms, too
    const ClassInRun* itsClass = nullptr;
    const RegenDependencyIndex::Namings* namings = nullptr;
    // In a new element, almost all steps are already waiting, and changes can only add the remaining ones. Each bit
    // stands for atom types that these depend on, or did before they were added; 0 if not determined yet.
    unsigned long idleSteps = 0;
    NodesOfElement nodes;
    unsigned namedAt = 0;           // version of the index for `namings`
    RegenNode::Time changedAt = 0;  // the last change to any atom that the finish depends on

    std::unique_ptr<ElementSteps> steps;  // null if the element doesn't exist
    long refreshedAt = 0;                 // value of DocTransactions::changeCount() at the last query
    std::vector<ElementId> propagatesTo;
    std::vector<RegenNode*> waiting;  // steps that must run before the finish; may include completed ones

    explicit ElementInRun(ElementId id);
    ~ElementInRun();
    ElementInRun(const ElementInRun&) = delete;
    ElementInRun& operator=(const ElementInRun&) = delete;
    void forgetRun();

    void setSteps(std::unique_ptr<ElementSteps> newSteps);
    void noteOwnStep(RegenNode& node) const;
    // Collects the element's own steps that depend on the changed atom. May omit steps that are already waiting.
    void collectFollowers(const ADocument& doc, const RegenNode& changed, std::vector<Atom>* followers);
    void onStepTaken() { idleSteps = kAllIdle; }

private:
    static constexpr unsigned long kAllIdle = ~0ul;
    void findIdleSteps();
};

class RegenNodes {
public:
    // All nodes have the same size, so their memory can be reused.
    class Memory;

    // A table that temporarily replaces another one shares its memory.
    explicit RegenNodes(const RegenNodes* replaced = nullptr);
    ~RegenNodes();
    RegenNodes(const RegenNodes&) = delete;
    RegenNodes& operator=(const RegenNodes&) = delete;

    bool isEmpty() const { return m_numNodes == 0; }
    size_t size() const { return m_numNodes; }
    kvo::Set<ElementId> getRegenerated() const;

    ElementInRun* findElement(ElementId id) const;
    ElementInRun& getElement(ElementId id);  // created if necessary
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
    void forgetRun();  // resets everything under "during a regeneration"

private:
    struct Slot {
        int id;
        ElementInRun* element;  // null: free
    };
    // Places eight consecutive ids next to each other.
    size_t getFirstSlot(int id) const {
        return ((static_cast<unsigned>(id) >> 3) * 0x9E3779B97F4A7C15ull >> m_shift) + (id & 7);
    }
    void putIntoSlot(ElementInRun& element);
    void makeSlots();
    void destroy(RegenNode* node);

    std::shared_ptr<Memory> m_memory;
    std::vector<std::unique_ptr<ElementInRun>> m_elements;  // in the order of adding
    std::vector<Slot> m_slots;                              // the size is a power of two, at most half used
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
        // Erasing a node also destroys its last step.
        element->nodes.visit([](const RegenNode& node) { __builtin_prefetch(node.finished.get()); });
        element->nodes.eraseIf(goes);
        return element->nodes.isEmpty();
    };
    if (std::erase_if(m_elements, isLeftEmpty) > 0)
        makeSlots();
}
