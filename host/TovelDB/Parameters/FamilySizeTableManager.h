// The size tables used by a family's formulas. They are imported from comma-separated files and stored with the family.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/CellInterface.h"

class ADocument;
class Expression;
class FamilyBase;

// A table of numbers with named and typed columns. Invalid cells contain NaN, so no key matches them.
struct FamilySizeTable {
    A_RECORD(FamilySizeTable)
public:
    AString m_name;
    Arr<AString> m_columns;  // without the first one, which contains the row names
    Arr<int> m_unitTypes;
    Arr<AString> m_rowNames;
    Arr<double> m_cells;  // row by row

    int getNumRows() const { return m_rowNames.size(); }
    double getCell(int row, int column) const { return m_cells[row * m_columns.size() + column]; }
    int findColumn(const AString& name) const;
};

struct FamilySizeTableErrorInfo {
    AString m_message;  // names the file, or the row and column of the first invalid cell
    int m_row = -1;
    int m_column = -1;
    int m_numBadCells = 0;
};

class FamilySizeTableManager : public Cell {
    A_CLASS(FamilySizeTableManager)
public:
    static const FamilySizeTableManager* getFamilySizeTableManager(const ADocument* doc, ElementId familyId);
    static FamilySizeTableManager* getFamilySizeTableManagerForWrite(ADocument* doc, ElementId familyId);
    static bool createFamilySizeTableManager(ADocument* doc, ElementId familyId);

    bool hasSizeTable(const AString& name) const { return findSizeTable(name) != nullptr; }
    const FamilySizeTable* findSizeTable(const AString& name) const;
    bool removeSizeTable(const AString& name);
    // Imports a table and names it after the file. Tables with invalid cells are imported, too, and `error` describes
    // the first one. False if the file can't be read.
    bool importSizeTable(ADocument* doc, const AString& path, FamilySizeTableErrorInfo* error);

    // The column's value in the first row whose leading cells match the keys, or else the default value.
    // Err_LookupTableFailed if the table doesn't exist.
    Err lookUp(const AString& table, const AString& column, double defaultValue, const Arr<double>& keys,
               double* value) const;

    // Checks the look-ups in a formula that name their table directly: Err_LookupTableFailed if the table is missing,
    // Err_NotFound if a column is missing, Err_InvalidInput if the units of its columns don't match the keys or the
    // default value.
    static Err checkLookups(const FamilyBase& family, const Expression& formula);

    const ARuntimeClass* getUniqueCellClassVirtual() const override;

private:
    Arr<FamilySizeTable> m_tables;
};
