/*
 * Builds the field table of a class and finds the entries that may hold a given type. The
 * constructors fill the lists, and prepare derives the rest from them. Search results are cached
 * in a linked list that threads read and extend without a lock; its nodes live until the table is
 * destroyed, so returned references stay valid until then.
 */
#include "Ostrel/ADDTable.h"

#include <algorithm>
#include <utility>

ADDTable::ADDTable(int version, std::initializer_list<Item> items) : m_version(version) {
    for (const Item& item : items) {
        // An Item has exactly one pointer set, so the last case needs no test.
        if (item.entry)
            m_entries.push_back(*item.entry);
        else if (item.upgrader)
            m_upgraders.push_back(*item.upgrader);
        else if (item.detached)
            m_detached.push_back(*item.detached);
        else
            m_obsolete.push_back(*item.obsolete);
    }
    prepare();
}

ADDTable::ADDTable(std::size_t, const ADDEntry* entries, int count, int version, const std::vector<ADetached>& detached,
                   const std::vector<ADDUpgrader>& upgraders)
    : m_version(version), m_entries(entries, entries + count), m_upgraders(upgraders), m_detached(detached) {
    prepare();
}

void ADDTable::prepare() {
    // Keeps pointers into m_entries, so that vector must not grow afterwards.
    for (const ADDEntry& entry : m_entries)
        if (entry.type->needsSettling())
            m_toSettle.push_back(&entry);
    // Stable, so upgraders with the same version keep the order in which they were listed.
    std::stable_sort(m_upgraders.begin(), m_upgraders.end(),
                     [](const ADDUpgrader& a, const ADDUpgrader& b) { return a.version < b.version; });
}

ADDTable::~ADDTable() {
    for (const Holding* holding = m_holding; holding;)
        delete std::exchange(holding, holding->next);
}

const ADDTable::Holding* ADDTable::findHolding(const FieldType* type, unsigned generation) const {
    const Holding* known = m_holding.load(std::memory_order_acquire);
    while (known && (known->type != type || known->generation != generation))
        known = known->next;
    return known;
}

namespace {
// The tables that this thread is currently searching, innermost first.
thread_local const struct Search* s_innermostSearch = nullptr;
struct Search {
    const ADDTable* table;
    const std::vector<const ADDEntry*>* entries;
    const Search* outer = std::exchange(s_innermostSearch, this);
    ~Search() { s_innermostSearch = outer; }
};
}  // namespace

const std::vector<const ADDEntry*>& ADDTable::getEntriesHolding(const FieldType* type) const {
    // Read before the search, so if classes are registered meanwhile, the result counts as
    // outdated.
    const unsigned generation = ARuntimeClass::getGeneration();
    if (const Holding* known = findHolding(type, generation))
        return known->entries;
    // During the search, returns all entries. This ends the recursion for classes that can contain themselves.
    for (const Search* search = s_innermostSearch; search; search = search->outer)
        if (search->table == this)
            return *search->entries;
    std::vector<const ADDEntry*> all;
    for (const ADDEntry& entry : m_entries)
        all.push_back(&entry);
    // Filters a copy, because nested searches of this table return `all`, which must stay
    // complete.
    auto holding = std::make_unique<Holding>(Holding{type, generation, all, nullptr});
    if (type) {
        const Search search{this, &all};
        std::erase_if(holding->entries, [&](const ADDEntry* entry) {
            return !entry->type->isSameAs(*type) && !entry->type->mayHold(*type);
        });
    }
    holding->next = m_holding.load(std::memory_order_relaxed);
    // A failed exchange loads the new head into holding->next, so the body is empty. Two threads
    // may add the same result; findHolding takes the first match.
    while (!m_holding.compare_exchange_weak(holding->next, holding.get(), std::memory_order_release,
                                            std::memory_order_relaxed)) {
    }
    return holding.release()->entries;
}
