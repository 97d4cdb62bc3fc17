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
    std::stable_sort(m_upgraders.begin(), m_upgraders.end(),
                     [](const ADDUpgrader& a, const ADDUpgrader& b) { return a.version < b.version; });
}
