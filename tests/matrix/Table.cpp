#include "Table.h"

#include <fstream>
#include <iomanip>

Table Table::readExpected() {
    Table table;
    std::ifstream in(EXPECTED_TABLE);
    std::vector<std::string> ways;
    for (std::string line; std::getline(in, line);) {
        if (std::isdigit(line[0])) {
            ways.push_back(line.substr(line.find(' ') + 1));
        } else if (line.size() > ways.size()) {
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

// Writes a numbered list of the ways, then a row for each kind that has results.
std::ostream& operator<<(std::ostream& out, const Table& table) {
    for (size_t i = 0; i < getWays().size(); ++i)
        out << i + 1 << " " << getWays()[i].name << "\n";
    for (const Kind& kind : getKinds()) {
        std::string row;
        for (const Way& way : getWays())
            row += static_cast<char>(table.get(kind.name, way.name));
        if (row.find_first_not_of(static_cast<char>(Result::Unknown)) != row.npos)
            out << std::left << std::setw(29) << kind.name << " " << row << "\n";
    }
    return out;
}
