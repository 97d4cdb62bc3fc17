// A size table file is comma-separated text. Its first row holds the column headers, "Name [kind unit]"; the first column
// holds the names of the rows.
#define A_SOURCE "Family\\FamilySizeTableManager"
#include "TovelDB/FamilySizeTableManager.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/FileUtil.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AUnits.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/ParamTypeSpec.h"

#include <cmath>
#include <limits>
#include <vector>

A_RECORD_DEF(FamilySizeTable)
A_FIELDS(FamilySizeTable, 0, A_F(m_name), A_F(m_columns), A_F(m_unitTypes), A_F(m_rowNames), A_F(m_cells))
A_CLASS_DEF(FamilySizeTableManager, Cell, A_CREATE)
A_FIELDS(FamilySizeTableManager, 0, A_F(m_tables))

namespace {

using Row = std::vector<std::string>;

// Cells may stand in quotes, with doubled quotes inside.
std::vector<Row> splitCsv(const std::string& text) {
    std::vector<Row> rows;
    Row row;
    std::string cell;
    bool isQuoted = false;
    auto endRow = [&] {
        row.push_back(cell);
        cell.clear();
        if (row.size() > 1 || !row[0].empty())
            rows.push_back(row);
        row.clear();
    };
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (isQuoted) {
            if (c != '"')
                cell += c;
            else if (i + 1 < text.size() && text[i + 1] == '"')
                cell += text[++i];
            else
                isQuoted = false;
        } else if (c == '"') {
            isQuoted = true;
        } else if (c == ',') {
            row.push_back(cell);
            cell.clear();
        } else if (c == '\n') {
            endRow();
        } else if (c != '\r') {
            cell += c;
        }
    }
    if (!cell.empty() || !row.empty())
        endRow();
    return rows;
}

std::string trim(const std::string& text) {
    const size_t begin = text.find_first_not_of(" \t");
    return begin == std::string::npos ? std::string() : text.substr(begin, text.find_last_not_of(" \t") - begin + 1);
}

// The factor from a column's numbers to stored units.
double getColumnFactor(const AString& header, const ADocument* doc, AString* name, int* unitType) {
    int paramType = 0;
    double factor = 1.0;
    int symbolType = -1;
    parseColumnHeader(header, name, &paramType, unitType, nullptr, false);
    const std::string text = header.c_str();
    const size_t open = text.rfind('[');
    if (paramType == ParamType::None || open == std::string::npos)
        return 1.0;
    const size_t blank = text.find(' ', open);
    const size_t close = text.rfind(']');
    if (blank != std::string::npos && blank < close &&
        findUnitSymbol(AString(trim(text.substr(blank, close - blank)).c_str()), &factor, &symbolType))
        return factor;
    return getAUnits(doc)->getDisplayFactor(*unitType);
}

}  // namespace

// ---- Finding ---------------------------------------------------------------------------------------------------

const ARuntimeClass* FamilySizeTableManager::getUniqueCellClassVirtual() const { return s_GetARunTimeClass(); }

const FamilySizeTableManager* FamilySizeTableManager::getFamilySizeTableManager(const ADocument* doc, ElementId familyId) {
    const Element* family = doc ? doc->getElement(familyId) : nullptr;
    return family ? family->getCells().getUniqueCell<FamilySizeTableManager>() : nullptr;
}

FamilySizeTableManager* FamilySizeTableManager::getFamilySizeTableManagerForWrite(ADocument* doc, ElementId familyId) {
    Element* family = doc ? doc->getElement(familyId) : nullptr;
    return family ? family->getCellsForWrite().getUniqueCellFW<FamilySizeTableManager>() : nullptr;
}

bool FamilySizeTableManager::createFamilySizeTableManager(ADocument* doc, ElementId familyId) {
    FamilyBase* family = doc ? doc->getElementAs<FamilyBase>(familyId) : nullptr;
    if (!family)
        return false;
    if (!getFamilySizeTableManager(doc, familyId))
        family->addCell(new FamilySizeTableManager);
    return true;
}

int FamilySizeTable::findColumn(const AString& name) const {
    for (int i = 0; i < m_columns.size(); ++i)
        if (m_columns[i] == name)
            return i;
    return -1;
}

const FamilySizeTable* FamilySizeTableManager::findSizeTable(const AString& name) const {
    for (int i = 0; i < m_tables.size(); ++i)
        if (m_tables[i].m_name == name)
            return &m_tables[i];
    return nullptr;
}

bool FamilySizeTableManager::removeSizeTable(const AString& name) {
    for (int i = 0; i < m_tables.size(); ++i) {
        if (!(m_tables[i].m_name == name))
            continue;
        preTouchElement();
        m_tables.removeAt(i);
        return true;
    }
    return false;
}

// ---- Reading a file --------------------------------------------------------------------------------------------

bool FamilySizeTableManager::importSizeTable(ADocument* doc, const AString& path, FamilySizeTableErrorInfo* error) {
    FamilySizeTableErrorInfo ignored;
    FamilySizeTableErrorInfo& info = error ? *error : ignored;
    std::string text;
    if (FileUtil::fileToString(path, &text, &info.m_message) != Err_Success)
        return false;
    const std::vector<Row> rows = splitCsv(text);
    if (rows.empty() || rows[0].size() < 2) {
        info.m_message = path + " holds no table";
        return false;
    }
    FamilySizeTable table;
    table.m_name = FileUtil::Split(path).name;
    std::vector<double> factors;
    for (size_t column = 1; column < rows[0].size(); ++column) {
        AString name;
        int unitType = UnitType::Number;
        factors.push_back(getColumnFactor(AString(rows[0][column].c_str()), doc, &name, &unitType));
        table.m_columns.append(name);
        table.m_unitTypes.append(unitType);
    }
    for (size_t row = 1; row < rows.size(); ++row) {
        table.m_rowNames.append(AString(rows[row][0].c_str()));
        for (size_t column = 1; column < rows[0].size(); ++column) {
            double value = std::numeric_limits<double>::quiet_NaN();
            const bool isThere = column < rows[row].size();
            if (isThere && AString(trim(rows[row][column]).c_str()).toDouble(&value)) {
                table.m_cells.append(value * factors[column - 1]);
                continue;
            }
            table.m_cells.append(std::numeric_limits<double>::quiet_NaN());
            if (info.m_numBadCells++ > 0)
                continue;
            info.m_row = static_cast<int>(row) + 1;
            info.m_column = static_cast<int>(column) + 1;
            info.m_message = AString::format("%s: row %d, column %d holds no number", path.c_str(), info.m_row, info.m_column);
        }
    }
    removeSizeTable(table.m_name);
    preTouchElement();
    m_tables.append(table);
    return true;
}

// ---- Looking up ------------------------------------------------------------------------------------------------

Err FamilySizeTableManager::lookUp(const AString& tableName, const AString& columnName, double defaultValue,
                                   const Arr<double>& keys, double* value) const {
    const FamilySizeTable* table = findSizeTable(tableName);
    const int column = table ? table->findColumn(columnName) : -1;
    *value = defaultValue;
    if (!table)
        return Err_LookupTableFailed;
    if (column < 0 || keys.size() > table->m_columns.size())
        return Err_Success;
    for (int row = 0; row < table->getNumRows(); ++row) {
        int key = 0;
        while (key < keys.size() && std::fabs(table->getCell(row, key) - keys[key]) <= 1e-9)
            ++key;
        if (key < keys.size())
            continue;
        if (!std::isnan(table->getCell(row, column)))
            *value = table->getCell(row, column);
        return Err_Success;
    }
    return Err_Success;
}
