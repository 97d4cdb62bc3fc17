// Size tables are comma-separated files. The first row contains column headers in the form "Name [kind unit]", the
// first column the names of the rows.
#include "TovelDB/Parameters/FamilySizeTableManager.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/CsvText.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"

#include <cmath>
#include <limits>
#include <vector>

A_RECORD_DEF(FamilySizeTable)
A_FIELDS(FamilySizeTable, 0, A_F(m_name), A_F(m_columns), A_F(m_unitTypes), A_F(m_rowNames), A_F(m_cells))
A_CLASS_DEF(FamilySizeTableManager, Cell, A_CREATE)
A_FIELDS(FamilySizeTableManager, 0, A_F(m_tables))

namespace {

struct Column {
    AString m_name;
    int m_unitType = UnitType::Number;
    bool m_hasUnit = false;
    bool m_isReadable = true;
    AString m_unit;  // empty: the document's unit
};

Column readHeader(const AString& header) {
    Column column;
    int paramType = 0;
    column.m_isReadable =
        parseColumnHeader(header, &column.m_name, &paramType, &column.m_unitType, &column.m_unit, false) == Err_Success;
    column.m_hasUnit = paramType != ParamType::None;
    return column;
}

// Reads a cell and converts it to stored units.
bool readCell(const Column& column, const AUnits& units, const AString& text, double* value) {
    if (!column.m_isReadable)
        return false;
    if (!column.m_hasUnit)
        return text.toDouble(value);
    return units.scan(column.m_unitType, text + " " + column.m_unit, value) ||
           units.scan(column.m_unitType, text, value);
}

}  // namespace

// ---- Finding ---------------------------------------------------------------------------------------------------

const ARuntimeClass* FamilySizeTableManager::getUniqueCellClassVirtual() const { return s_GetARunTimeClass(); }

const FamilySizeTableManager* FamilySizeTableManager::getFamilySizeTableManager(const ADocument* doc,
                                                                                ElementId familyId) {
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
    char separator = ',';
    const Arr<Arr<AString>> rows = readCsv(text, &separator);
    if (rows.empty() || rows[0].size() < 2) {
        info.m_message = path + " doesn't contain a table";
        return false;
    }
    FamilySizeTable table;
    table.m_name = FileUtil::Split(path).name;
    auto reportBad = [&](int row, int column, const char* what) {
        if (info.m_numBadCells++ > 0)
            return;
        info.m_row = row + 1;
        info.m_column = column + 1;
        info.m_message =
            AString::format("%s: row %d, column %d holds %s", path.c_str(), info.m_row, info.m_column, what);
    };
    std::vector<Column> columns(1);
    for (int column = 1; column < rows[0].size(); ++column) {
        columns.push_back(readHeader(rows[0][column]));
        table.m_columns.append(columns.back().m_name);
        table.m_unitTypes.append(columns.back().m_unitType);
        if (!columns.back().m_isReadable)
            reportBad(0, column, "an unknown kind or unit");
    }
    const AUnits& units = *getAUnits(doc);
    for (int row = 1; row < rows.size(); ++row) {
        table.m_rowNames.append(rows[row][0]);
        for (int column = 1; column < rows[0].size(); ++column) {
            double value = std::numeric_limits<double>::quiet_NaN();
            const AString cell = column < rows[row].size() ? rows[row][column].trimmed() : AString();
            if (!readCell(columns[column], units, withDecimalPoint(cell, separator), &value) &&
                columns[column].m_isReadable)
                reportBad(row, column, "no number");
            table.m_cells.append(value);
        }
    }
    removeSizeTable(table.m_name);
    preTouchElement();
    m_tables.append(table);
    if (FamilyBase* family = asKindOf<FamilyBase>(getElement_()))
        family->recalcFormulas(nullptr, nullptr, true);  // updates formulas that use the table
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
        while (key < keys.size() && std::fabs(table->getCell(row, key) - keys[key]) <= kVecTolerance)
            ++key;
        if (key < keys.size())
            continue;
        if (!std::isnan(table->getCell(row, column)))
            *value = table->getCell(row, column);
        return Err_Success;
    }
    return Err_Success;
}

// ---- Checking a formula ----------------------------------------------------------------------------------------

Err FamilySizeTableManager::checkLookups(const FamilyBase& family, const Expression& formula) {
    FormulaSizeLookupTableVisitor visitor;
    visitor.visit(formula);
    const auto* manager = family.getCells().getUniqueCell<FamilySizeTableManager>();
    const FamilyFormulaParseHelper helper(family.getDocument(), *family.getDefaultParams());
    for (const FunctionExpression* lookup : visitor.getLookups()) {
        const auto* name = asKindOf<const StringConstantExpression>(lookup->getSubexpression(0));
        const auto* columnName = asKindOf<const StringConstantExpression>(lookup->getSubexpression(1));
        if (!name)
            continue;
        const FamilySizeTable* table = manager ? manager->findSizeTable(name->getValue()) : nullptr;
        if (!table)
            return Err_LookupTableFailed;
        // Columns without a unit may contain stored values of any unit.
        auto fits = [&](int column, const Expression* argument) {
            FormulaUnits units;
            return column < 0 || column >= table->m_unitTypes.size() ||
                   table->m_unitTypes[column] == UnitType::Number ||
                   (computeFormulaUnits(helper, *argument, &units) &&
                    units.isSameDimension(getFormulaUnitsOfUnitType(table->m_unitTypes[column])));
        };
        const int column = columnName ? table->findColumn(columnName->getValue()) : -1;
        if (columnName && column < 0)
            return Err_NotFound;
        if (!fits(column, lookup->getSubexpression(2)))
            return Err_InvalidInput;
        for (int i = 3; i < lookup->getNumSubexpressions(); ++i)
            if (!fits(i - 3, lookup->getSubexpression(i)))
                return Err_InvalidInput;
    }
    return Err_Success;
}
