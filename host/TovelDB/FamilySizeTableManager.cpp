// A size table file is comma-separated text. Its first row holds the column headers, "Name [kind unit]"; the first column
// holds the names of the rows.
#define A_SOURCE "Family\\FamilySizeTableManager"
#include "TovelDB/FamilySizeTableManager.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/FileUtil.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AUnits.h"
#include "TovelDB/CsvText.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/ParamTypeSpec.h"

#include <cmath>
#include <limits>
#include <vector>

// m_cells holds the values row by row, one for each entry of m_columns. The column of row names
// isn't among them.
A_RECORD_DEF(FamilySizeTable)
A_FIELDS(FamilySizeTable, 0, A_F(m_name), A_F(m_columns), A_F(m_unitTypes), A_F(m_rowNames), A_F(m_cells))
A_CLASS_DEF(FamilySizeTableManager, Cell, A_CREATE)
A_FIELDS(FamilySizeTableManager, 0, A_F(m_tables))

namespace {

// The factor from a column's numbers to stored units.
double getColumnFactor(const AString& header, const ADocument* doc, AString* name, int* unitType) {
    int paramType = 0;
    double factor = 1.0;
    int symbolType = -1;
    parseColumnHeader(header, name, &paramType, unitType, nullptr, false);
    const std::string text = header.c_str();
    const size_t open = text.rfind('[');
    // A header without a kind or a bracket describes plain numbers, which are stored unscaled.
    if (paramType == ParamType::None || open == std::string::npos)
        return 1.0;
    const size_t blank = text.find(' ', open);
    const size_t close = text.rfind(']');
    // The unit is the text between the first blank after the last "[" and the last "]". In "Width
    // [length mm]" these are at 13 and 16, which gives " mm", trimmed to "mm". A header with a
    // kind but no known unit falls back to the display units of the document.
    if (blank != std::string::npos && blank < close &&
        findUnitSymbol(AString(text.substr(blank, close - blank)).trimmed(), &factor, &symbolType))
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
    // An existing manager is kept with its tables, and the result is true in that case too.
    if (!getFamilySizeTableManager(doc, familyId))
        family->addCell(new FamilySizeTableManager);
    return true;
}

// The index counts from the first column after the row names, as in m_columns and getCell.
int FamilySizeTable::findColumn(const AString& name) const {
    for (int i = 0; i < m_columns.size(); ++i)
        if (m_columns[i] == name)
            return i;
    return -1;
}

// The pointer refers into m_tables, so don't keep it across an import or a removal.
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
        // Touches the element only once a table is found, so a failed removal leaves it unchanged.
        preTouchElement();
        m_tables.removeAt(i);
        return true;
    }
    return false;
}

// ---- Reading a file --------------------------------------------------------------------------------------------

bool FamilySizeTableManager::importSizeTable(ADocument* doc, const AString& path, FamilySizeTableErrorInfo* error) {
    FamilySizeTableErrorInfo ignored;
    // Lets the code below fill in the details without checking whether the caller wants them.
    FamilySizeTableErrorInfo& info = error ? *error : ignored;
    std::string text;
    if (FileUtil::fileToString(path, &text, &info.m_message) != Err_Success)
        return false;
    const Arr<Arr<AString>> rows = readCsv(text);
    // The header row needs the column of row names and at least one more.
    if (rows.empty() || rows[0].size() < 2) {
        info.m_message = path + " holds no table";
        return false;
    }
    FamilySizeTable table;
    // The table is named after the file, so importing a file of the same name again replaces the
    // table.
    table.m_name = FileUtil::Split(path).name;
    std::vector<double> factors;
    for (int column = 1; column < rows[0].size(); ++column) {
        AString name;
        int unitType = UnitType::Number;
        // Column 0 holds the row names and has no factor, so the factor of file column 1 is at
        // index 0.
        factors.push_back(getColumnFactor(rows[0][column], doc, &name, &unitType));
        table.m_columns.append(name);
        table.m_unitTypes.append(unitType);
    }
    for (int row = 1; row < rows.size(); ++row) {
        table.m_rowNames.append(rows[row][0]);
        for (int column = 1; column < rows[0].size(); ++column) {
            double value = std::numeric_limits<double>::quiet_NaN();
            const bool isThere = column < rows[row].size();
            if (isThere && rows[row][column].trimmed().toDouble(&value)) {
                table.m_cells.append(value * factors[column - 1]);
                continue;
            }
            // A cell that is absent or not a number still takes its place, since leaving it out
            // would shift all the cells after it. NaN marks it for lookUp.
            table.m_cells.append(std::numeric_limits<double>::quiet_NaN());
            // Counts all bad cells but describes just the first. The import still succeeds, so
            // callers have to look at the count, which isn't reset here: pass a fresh error
            // object.
            if (info.m_numBadCells++ > 0)
                continue;
            // Positions count from 1 and include the header row and the name column, as seen in
            // the file. The first value of the first data row is row 2, column 2.
            info.m_row = row + 1;
            info.m_column = column + 1;
            info.m_message = AString::format("%s: row %d, column %d holds no number", path.c_str(), info.m_row, info.m_column);
        }
    }
    // The old table goes only after the file has been read completely, so a failed import leaves
    // it in place.
    removeSizeTable(table.m_name);
    // Needed in addition to the call in removeSizeTable, which touches nothing if there was no
    // table of that name.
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
    // An unknown table is the only error. An unknown column, too many keys or no matching row give
    // the default value and success.
    if (!table)
        return Err_LookupTableFailed;
    if (column < 0 || keys.size() > table->m_columns.size())
        return Err_Success;
    // The keys are compared with the leading columns in order: keys {0.5, 2} match the first row
    // with 0.5 in column 0 and 2 in column 1. Without keys the first row matches at once.
    for (int row = 0; row < table->getNumRows(); ++row) {
        int key = 0;
        // The tolerance is absolute and applies to stored units, so that rounding in the
        // conversion doesn't prevent a match. A NaN cell fails the comparison, so a row with a bad
        // key cell can't match it.
        while (key < keys.size() && std::fabs(table->getCell(row, key) - keys[key]) <= 1e-9)
            ++key;
        if (key < keys.size())
            continue;
        // A match with a bad value cell keeps the default, and the search ends there without
        // trying later rows.
        if (!std::isnan(table->getCell(row, column)))
            *value = table->getCell(row, column);
        return Err_Success;
    }
    return Err_Success;
}
