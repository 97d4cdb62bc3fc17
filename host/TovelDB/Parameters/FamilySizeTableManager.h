// The tables in which a family's formulas look up sizes. They come from comma-separated files and stay with the family.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/CellInterface.h"

class ADocument;
class Expression;
class FamilyBase;

// A table: columns with names and units, and rows of numbers. A bad cell is no number, and no key finds it.
struct FamilySizeTable {
    A_RECORD(FamilySizeTable)
public:
    AString m_name;
    Arr<AString> m_columns;  // the first one, with the rows' names, is left out
    Arr<int> m_unitTypes;
    Arr<AString> m_rowNames;
    Arr<double> m_cells;  // row by row

    int getNumRows() const { return m_rowNames.size(); }
    double getCell(int row, int column) const { return m_cells[row * m_columns.size() + column]; }
    int findColumn(const AString& name) const;
};

struct FamilySizeTableErrorInfo {
    AString m_message;  // names the file, or the first bad cell's row and column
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
    // Named after the file. A table with bad cells is taken, and the first of them reported; false when the file cannot
    // be read at all.
    bool importSizeTable(ADocument* doc, const AString& path, FamilySizeTableErrorInfo* error);

    // The column's value in the first row whose leading cells equal the keys; else the default. Err_LookupTableFailed
    // without such a table.
    Err lookUp(const AString& table, const AString& column, double defaultValue, const Arr<double>& keys,
               double* value) const;

    // The lookups of a formula that name their table: Err_LookupTableFailed when the family does not have it,
    // Err_NotFound when it lacks the column, Err_InvalidInput when the units of its columns fit neither the keys nor
    // the default value.
    static Err checkLookups(const FamilyBase& family, const Expression& formula);

    const ARuntimeClass* getUniqueCellClassVirtual() const override;

private:
    Arr<FamilySizeTable> m_tables;
};
