// The results of all operations on all kinds of elements, one character each. tests/matrix/expected.txt holds the table
// that every change is compared with; tools/matrix --renew writes it.
#pragma once

#include "Play.h"

#include <iosfwd>

class Table {
public:
    static Table readExpected();
    void writeExpected() const;

    void set(const std::string& kind, const std::string& way, Result result) { m_cells[{kind, way}] = result; }
    // Returns Result::Unknown for a new kind or way.
    Result get(const std::string& kind, const std::string& way) const;
    // Takes over the cells of the other table. Returns a line for each one that differed.
    std::vector<std::string> update(const Table& other);

private:
    friend std::ostream& operator<<(std::ostream& out, const Table& table);

    std::map<std::pair<std::string, std::string>, Result> m_cells;  // by kind and way
};
std::ostream& operator<<(std::ostream& out, const Table& table);
