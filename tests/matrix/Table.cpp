/*
 * Keeps one result for each pair of kind and way, and carries them to and from the text file at
 * EXPECTED_TABLE. A result is stored as a single character, and its column stands for the way at
 * that position in the numbered list above the rows. Reading and writing must therefore agree on
 * this layout.
 */
#include "Table.h"

#include <fstream>
#include <iomanip>
#include <set>

// A file that can't be opened yields no lines, and so an empty table.
Table Table::readExpected() {
    Table table;
    std::ifstream in(EXPECTED_TABLE);
    std::vector<std::string> ways;
    for (std::string line; std::getline(in, line);) {
        if (std::isdigit(line[0])) {
            ways.push_back(line.substr(line.find(' ') + 1));
        } else if (line.size() > ways.size()) {
            // The results are the last characters of the line, one per way. With 3 ways, "pipe"
            // padded to 29 and a space make a line of 33, so first is 30 and the trimmed name
            // "pipe".
            const size_t first = line.size() - ways.size();
            const std::string kind = line.substr(0, line.find_last_not_of(' ', first - 1) + 1);
            for (size_t i = 0; i < ways.size(); ++i)
                table.set(kind, ways[i], static_cast<Result>(line[first + i]));
        }
    }
    return table;
}

void Table::writeExpected() const { std::ofstream(EXPECTED_TABLE) << *this; }

Result Table::get(const std::string& kind, const std::string& way) const {
    const auto found = m_cells.find({kind, way});
    return found == m_cells.end() ? Result::Unknown : found->second;
}

// Merges other into this table and describes each cell that differs. Cells that other lacks stay
// as they are.
std::vector<std::string> Table::update(const Table& other) {
    std::vector<std::string> changes;
    for (const auto& [names, result] : other.m_cells) {
        const Result before = get(names.first, names.second);
        if (before != result)
            changes.push_back(names.first + " | " + names.second + " | was " + static_cast<char>(before) + ", is " +
                              static_cast<char>(result));
        m_cells[names] = result;
    }
    return changes;
}

// Writes a numbered list of the ways, then a row for each kind. Leaves out those without results.
std::ostream& operator<<(std::ostream& out, const Table& table) {
    std::set<std::string> kinds, names;
    for (const auto& [cell, result] : table.m_cells)
        if (result != Result::Unknown) {
            kinds.insert(cell.first);
            names.insert(cell.second);
        }
    std::vector<std::string> ways;
    // The order of getWays sets the columns, as the set is sorted by name.
    for (const Way& way : getWays())
        if (names.count(way.name)) {
            ways.push_back(way.name);
            out << ways.size() << " " << way.name << "\n";
        }
    for (const Kind& kind : getKinds()) {
        if (!kinds.count(kind.name))
            continue;
        // A name longer than 29 isn't cut; its results just start further right, which
        // readExpected allows for by counting from the end.
        out << std::left << std::setw(29) << kind.name << " ";
        for (const std::string& way : ways)
            out << static_cast<char>(table.get(kind.name, way));
        out << "\n";
    }
    return out;
}
