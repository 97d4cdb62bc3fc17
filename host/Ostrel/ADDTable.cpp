#include "Ostrel/ADDTable.h"

#include <algorithm>

ADDTable::ADDTable(int version, std::initializer_list<Item> items) : m_version(version) {
    for (const Item& item : items) {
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
    for (const ADDEntry& entry : m_entries)
        if (entry.type->needsSettling())
            m_toSettle.push_back(&entry);
    std::stable_sort(m_upgraders.begin(), m_upgraders.end(),
                     [](const ADDUpgrader& a, const ADDUpgrader& b) { return a.version < b.version; });
}

const std::vector<const ADDEntry*>& ADDTable::getEntriesHolding(const FieldType* type) const {
    const unsigned generation = ARuntimeClass::getGeneration();
    for (const auto& known : m_holding)
        if (known->type == type && known->generation == generation)
            return known->entries;
    std::erase_if(m_holding, [&](const auto& known) { return known->generation != generation; });
    // All entries until the answer is known, so that a class which may hold itself ends the search.
    Holding& holding = *m_holding.emplace_back(std::make_unique<Holding>(Holding{type, generation, {}}));
    for (const ADDEntry& entry : m_entries)
        holding.entries.push_back(&entry);
    if (type)
        std::erase_if(holding.entries, [&](const ADDEntry* entry) {
            return !entry->type->isSameAs(*type) && !entry->type->mayHold(*type);
        });
    return holding.entries;
}
