/*
 * Keeps one node per atom, grouped by element. An id leads through the outer hash table to its
 * element, and the element's own list or table leads to the node. Both tables use linear probing,
 * so after erasing entries they are rebuilt, not patched. Nodes are constructed in pooled memory
 * and held by raw pointers, so they must be destroyed through RegenNodes. During a run, nodes are
 * also linked as waiters, and elements note which changes could still add one of their own steps;
 * forgetRun() drops that state but keeps the waiting steps.
 */
#include "TovelDB/Regeneration/RegenNodes.h"

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/InternalSteps.h"

#include <algorithm>
#include <array>
#include <bit>
#include <new>

// ---- Nodes -------------------------------------------------------------------------------------------------------

RegenNode::~RegenNode() = default;

// Moves what outlives a run into a fresh node, so any field not listed here falls back to its
// default. Waiter links are dropped without unlinking the neighbours, which works because
// RegenNodes::forgetRun() resets all nodes together.
void RegenNode::forgetRun() {
    RegenNode left(atom, *element);
    left.step = std::move(step);
    left.isAmbiguous = isAmbiguous;
    left.order = order;
    left.since = since;
    left.isTouched = isTouched;
    left.runsInAnyCase = runsInAnyCase;
    left.wasCutLeft = isCutLeft;
    left.parents = std::move(parents);
    left.numParents = numParents;
    *this = std::move(left);
}

void RegenNode::setParents(std::span<const Atom> real, std::span<const Atom> ordering) {
    const int number = static_cast<int>(real.size() + ordering.size());
    // The array is reused if the number is unchanged, which is common when a step is queried
    // again.
    if (number != numParents)
        parents = number > 0 ? std::make_unique<Parent[]>(number) : nullptr;
    numParents = number;
    numParentsPassed = 0;
    Parent* next = parents.get();
    for (const Atom& parent : real)
        *next++ = {parent, false};
    for (const Atom& parent : ordering)
        *next++ = {parent, true};
}

bool RegenNode::isOpenedAt(const Atom& parent) const {
    return rare && std::find(rare->openedEdges.begin(), rare->openedEdges.end(), parent) != rare->openedEdges.end();
}

// A node can be in only one waiter list, so it leaves the old one first. It becomes the head of
// the new list; the former head is parked and therefore has a Rare.
void RegenNode::waitFor(RegenNode& other, const Parent& as) {
    stopWaiting();
    waitsFor = &other;
    isParked = true;
    Rare& own = getRare();
    own.waitsAs = as;
    own.nextWaiter = std::exchange(other.firstWaiter, this);
    if (own.nextWaiter)
        own.nextWaiter->rare->previousWaiter = this;
}

// Unlinks the node in constant time. Without a previous waiter it is the head, so the awaited
// node's firstWaiter must change; that is why waitsFor is cleared last.
void RegenNode::stopWaiting() {
    if (!isParked)
        return;
    isParked = false;
    (rare->previousWaiter ? rare->previousWaiter->rare->nextWaiter : waitsFor->firstWaiter) = rare->nextWaiter;
    if (rare->nextWaiter)
        rare->nextWaiter->rare->previousWaiter = rare->previousWaiter;
    waitsFor = rare->nextWaiter = rare->previousWaiter = nullptr;
}

// ---- The nodes of an element ---------------------------------------------------------------------------------------

void NodesOfElement::add(RegenNode* node) {
    if (m_places.empty())
        m_places.reserve(8);
    m_places.push_back({node->atom.getType(), node->atom.getOtherData(), node});
    if (m_places.size() <= kMaxWithoutTable)
        return;
    // The 49th node creates a table of bit_ceil(147) = 256 slots; the 129th is the first to exceed
    // half of it, giving 512. The node is already in m_places, so makeTable() includes it.
    if (2 * m_places.size() > m_slots.size())
        makeTable();
    else
        putIntoSlot(node);
}

void NodesOfElement::makeTable() {
    m_slots.assign(m_places.size() > kMaxWithoutTable ? std::bit_ceil(3 * m_places.size()) : 0, nullptr);
    if (!m_slots.empty())
        visit([this](RegenNode& node) { putIntoSlot(&node); });
}

// Places eight consecutive atoms of one type next to each other, because they are often looked up in sequence.
size_t NodesOfElement::getFirstSlot(const Atom& atom) const {
    // The unsigned casts keep negative values from being sign-extended. Other data 16 to 23 all
    // give index / 8 = 2 and so get successive slots. The result may exceed the table size;
    // callers mask it.
    const size_t index = static_cast<unsigned>(atom.getOtherData()), kind = static_cast<unsigned>(atom.getType());
    const size_t mixed = (index / 8 ^ kind << 32) * 0x9E3779B97F4A7C15ull;
    return (mixed >> 32) + index % 8;
}

void NodesOfElement::putIntoSlot(RegenNode* node) {
    size_t at = getFirstSlot(node->atom);
    while (m_slots[at & (m_slots.size() - 1)])
        ++at;
    m_slots[at & (m_slots.size() - 1)] = node;
}

// Ends at the atom or at a free slot, which exists because at most half of the slots are used.
RegenNode* NodesOfElement::findInTable(const Atom& atom) const {
    for (size_t at = getFirstSlot(atom);; ++at) {
        RegenNode* node = m_slots[at & (m_slots.size() - 1)];
        if (!node || node->atom == atom)
            return node;
    }
}

// ---- Elements ----------------------------------------------------------------------------------------------------

ElementInRun::ElementInRun(ElementId id) : id(id) {}
// Defined here because the header only forward-declares ElementSteps, which must be complete to be
// deleted.
ElementInRun::~ElementInRun() = default;

void ElementInRun::forgetRun() {
    isInRun = isUpdatedBefore = isRegenerated = hasJoined = false;
    steps.reset();
    refreshedAt = changedAt = 0;
    propagates = false;
    propagatesTo.clear();
    itsClass = nullptr;
    namings = nullptr;
    namedAt = 0;
    needsAllAtoms = true;
    waiting.clear();
    idleSteps = 0;
}

void ElementInRun::setSteps(std::unique_ptr<ElementSteps> newSteps) {
    steps = std::move(newSteps);
    idleSteps = 0;
    bool isAnyWaiting = false;
    nodes.visit([&](RegenNode& node) {
        noteOwnStep(node);
        isAnyWaiting |= node.hasStep() && node.hasOwnStep;
    });
    // If none of the element's own steps is waiting, there is nothing to filter out, and the
    // parents needn't be listed.
    if (isAnyWaiting)
        findIdleSteps();  // while the data is still in the cache
    else if (steps)
        idleSteps = kAllIdle;
}

void ElementInRun::noteOwnStep(RegenNode& node) const {
    const ElementSteps::Own* own = steps ? steps->find(node.atom) : nullptr;
    node.hasOwnStep = own != nullptr;
    node.ownFollowsFinish = own && own->followsFinish;
}

// Uses bits 1 to 63 and leaves bit 0 as the mark for "determined". Types 5 and 68 share bit 6;
// such a collision only costs a needless lookup.
static unsigned long getBit(int atomType) { return 2ul << static_cast<unsigned>(atomType) % 63; }

void ElementInRun::findIdleSteps() {
    // Not 0, which would mean undetermined, even if no step is idle.
    idleSteps = 1;
    for (const ElementSteps::Own& own : steps->getSteps()) {
        const RegenNode* node = nodes.find(own.atom);
        if (node && node->hasStep())
            continue;
        if (own.atom.getType() == AtomType::Finish) {
            idleSteps = kAllIdle;  // the finish depends on everything
            return;
        }
        for (const Atom& parent : steps->getParents(own)) {
            idleSteps |= getBit(parent.getType());
            // A changed GeomStep also reaches the followers of later snapshots in
            // collectFollowers(), so its bit must be set too.
            if (parent.getType() == AtomType::GeometrySnapshot)
                idleSteps |= getBit(AtomType::GeomStep);
        }
    }
}

// Needs `steps` to be set. The bit test is only a quick filter: findIdleSteps() sets every bit if
// the finish isn't waiting, so the early return doesn't lose it.
void ElementInRun::collectFollowers(const ADocument& doc, const RegenNode& changed, std::vector<Atom>* followers) {
    const Atom& atom = changed.atom;
    if (idleSteps == 0)
        findIdleSteps();
    if (!(idleSteps & getBit(atom.getType())))
        return;
    steps->collectFollowers(atom, followers);
    if (atom.getType() == AtomType::GeomStep)
        for (const Atom& snapshot : getSnapshotsAfter(doc, atom))
            steps->collectFollowers(snapshot, followers);
    // The finish implicitly depends on the element's other atoms, except those whose steps follow
    // it; adding it for these would form a ring.
    const Atom finish(AtomType::Finish, id);
    if (atom != finish && !changed.followsFinish && !changed.ownFollowsFinish && steps->find(finish))
        followers->push_back(finish);
}

// ---- Memory ------------------------------------------------------------------------------------------------------

static_assert(sizeof(RegenNode) == 128);

// Hands out places for nodes, first from the free list, then from the blocks. Place 70 is number 6
// in block 1. Blocks never move, so node addresses stay valid. The count covers all tables that
// share the memory.
class RegenNodes::Memory {
public:
    void* take() {
        ++m_numTaken;
        if (m_free)
            return std::exchange(m_free, *static_cast<void**>(m_free));
        if (m_numUsed == m_blocks.size() * kBlockSize)
            m_blocks.push_back(std::make_unique_for_overwrite<Block>());
        const size_t next = m_numUsed++;
        return (*m_blocks[next / kBlockSize])[next % kBlockSize].bytes;
    }
    // When everything has been returned, start again from the beginning, so that nodes are contiguous.
    void recycle(void* place) {
        // The node must already be destroyed, because its first bytes now hold the link to the
        // next free place.
        if (--m_numTaken == 0) {
            m_free = nullptr;
            m_numUsed = 0;
        } else {
            *static_cast<void**>(place) = m_free;
            m_free = place;
        }
    }

private:
    struct Place {
        alignas(RegenNode) std::byte bytes[sizeof(RegenNode)];
    };
    static constexpr size_t kBlockSize = 64;
    using Block = std::array<Place, kBlockSize>;

    std::vector<std::unique_ptr<Block>> m_blocks;
    void* m_free = nullptr;  // each free place points to the next one
    size_t m_numUsed = 0;    // places after these have never been used
    size_t m_numTaken = 0;
};

// ---- The table ---------------------------------------------------------------------------------------------------

RegenNodes::RegenNodes(const RegenNodes* replaced)
    : m_memory(replaced ? replaced->m_memory : std::make_shared<Memory>()) {}
// The elements hold plain pointers to their nodes, so they wouldn't destroy them.
RegenNodes::~RegenNodes() { clear(); }

kvo::Set<ElementId> RegenNodes::getRegenerated() const {
    std::vector<ElementId> ids;
    for (const auto& element : m_elements)
        if (element->isRegenerated)
            ids.push_back(element->id);
    std::sort(ids.begin(), ids.end());
    return {ids.begin(), ids.end()};  // fast, because they are in ascending order
}

ElementInRun* RegenNodes::findElement(ElementId id) const {
    if (m_slots.empty())
        return nullptr;
    for (size_t at = getFirstSlot(id.getInt());; ++at) {
        const Slot& slot = m_slots[at & (m_slots.size() - 1)];
        if (!slot.element || slot.id == id.getInt())
            return slot.element;
    }
}

ElementInRun& RegenNodes::getElement(ElementId id) {
    if (ElementInRun* known = findElement(id))
        return *known;
    ElementInRun& element = *m_elements.emplace_back(std::make_unique<ElementInRun>(id));
    if (2 * m_elements.size() > m_slots.size())
        makeSlots();
    else
        putIntoSlot(element);
    return element;
}

void RegenNodes::makeSlots() {
    // The shift keeps as many top bits of the hash as the size needs: 16 slots use 4 bits. With 9
    // elements the size becomes 32 and the shift 59.
    size_t number = 16;
    m_shift = 60;
    while (number < 3 * m_elements.size()) {
        number *= 2;
        --m_shift;
    }
    m_slots.assign(m_elements.empty() ? 0 : number, Slot{});
    for (const auto& element : m_elements)
        putIntoSlot(*element);
}

void RegenNodes::putIntoSlot(ElementInRun& element) {
    size_t at = getFirstSlot(element.id.getInt());
    while (m_slots[at & (m_slots.size() - 1)].element)
        ++at;
    m_slots[at & (m_slots.size() - 1)] = {element.id.getInt(), &element};
}

RegenNode& RegenNodes::get(ElementInRun& element, const Atom& atom) {
    if (RegenNode* known = element.nodes.find(atom))
        return *known;
    RegenNode* node = new (m_memory->take()) RegenNode(atom, element);
    // setSteps() only marks nodes that exist at that time, so later ones are marked here.
    if (element.steps)
        element.noteOwnStep(*node);
    ++m_numNodes;
    element.nodes.add(node);
    return *node;
}

// Doesn't remove the node from its element's list; the caller must do that.
void RegenNodes::destroy(RegenNode* node) {
    node->~RegenNode();
    m_memory->recycle(node);
    --m_numNodes;
}

// Unlike eraseIf(), keeps the element even if this was its last node, so references to it stay
// valid.
void RegenNodes::erase(RegenNode& node) {
    node.element->nodes.eraseIf([&](const RegenNode* one) { return one == &node; });
    destroy(&node);
}

void RegenNodes::clear() {
    eraseIf([](const RegenNode&) { return true; });
}

void RegenNodes::forgetRun() {
    visit([](RegenNode& node) { node.forgetRun(); });
    for (const auto& element : m_elements)
        element->forgetRun();
}
