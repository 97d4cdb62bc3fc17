// A loaded family has its types both as elements and as rows of its type table, which is used when the family is saved.
// This file updates the rows from the elements before saving.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Loading/FamilySaving.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

namespace {

AString getTypeName(const FamilySymbol& type) {
    AString name;
    return type.getName(&name);
}

void copySymbolParamsToTypeRow(const ADocument* doc, const FamilySymbol& type, const Arr<ElementId>& categoryParams,
                               FamilyParams* row) {
    // The type's own parameters replace whatever the row held, so old values don't survive. The
    // loop then only fills gaps with category parameters and never overrides a value of the type.
    row->assign(type.getParams());
    for (ElementId id : categoryParams) {
        if (row->lookup(id))
            continue;
        const ParamDef* definition = getParamDef(doc, id);
        if (!definition) {
            A_WARN("Stale paramId");
            continue;
        }
        ParamStorage value(definition->getStorageType());
        const Err result = getParamValue(&type, definition, &value);
        // A type without a value for a category parameter is a normal case and just gets no entry
        // in the row. Other errors are reported below.
        const bool hasNone = result == Err_NotFound || result == Err_NoValue;
        if (hasNone || (result == Err_Success && id == UNIFORMAT_CODE && value.getStr().isEmpty()))
            continue;
        if (result != Err_Success || row->addParam(doc, id, value, 0) != Err_Success)
            A_WARN("getParam() or addParam() failed");
    }
}

void renameLoneTypeNamedAsFamily(FamilyTypeTable* table, const AString& familyName) {
    // A single row "Door" in the family "Door" gets the default type name, but with the rows
    // "Door" and "Wide" both names stay. The size test also keeps row 0 from being read in an
    // empty table.
    if (table->size() == 1 && (*table)[0].m_name == familyName)
        table->rename(0, StdMessage(ResourceId("IDS_DEFAULT_FAM_TYPE_NAME", 38741)).getText());
}

// A type whose values are written to another type's row.
struct Substitute {
    const FamilySymbol* slave = nullptr;
    const FamilySymbol* master = nullptr;

    // Both pointers are set together or not at all. With an id that is invalid, or that isn't a
    // slave with a master, valuesOf() returns its argument unchanged.
    Substitute(const ADocument* doc, ElementId dumpTypeId) {
        if (!dumpTypeId.isValid())
            return;
        const auto* type = doc->getElementAs<FamilySymbol>(dumpTypeId);
        if (!type)
            A_WARN("Bad dumpSymId");
        else if (type->isASlave() && type->getMasterSymbol() && type->getMasterSymbol() != type) {
            slave = type;
            master = type->getMasterSymbol();
        }
    }
    // The caller takes the row's name from the master and only the values from here, so the
    // slave's name never gets into the table.
    const FamilySymbol& valuesOf(const FamilySymbol& type) const { return slave && master == &type ? *slave : type; }
};

}  // namespace

TypeTableForCopying::TypeTableForCopying(Family* family)
    : m_quiet(family->getDocument()->getTransactions().isOpen()
                  ? nullptr
                  : std::make_unique<ADocument::LoadingScope>(family->getDocument())),
      m_ownTypes(family, *family->getDefaultParams()) {}

// Rows are matched to types by name. A matching row is refilled in place, a type with a new name
// gets a new row, and rows without a type are removed.
void rebuildTypeTableFromSymbols(const ADocument* doc, Family* family, ElementId dumpTypeId) {
    const Substitute substitute(doc, dumpTypeId);
    Arr<const FamilySymbol*> types;
    getAllMasterFamSyms(doc, family, nullptr, &types);
    FamilyTypeTable& table = *family->getFamilyTypeTableForWrite();
    if (table.isEmpty() && types.empty())
        return;
    // A lone type named like its family needs no row, since its values can be the family's
    // defaults. With a dumpTypeId the rows are built anyway, because only the loop below applies
    // the substitute.
    if (table.isEmpty() && types.size() == 1 && getTypeName(*types[0]) == family->getName() && !dumpTypeId.isValid()) {
        family->getDefaultParamsForWrite()->assign(types[0]->getParams());
        return;
    }

    const Arr<ElementId> categoryParams = getCategoryParamsForFamily(family, 2);
    // Rows from this index on are appended below and always belong to a type, so the removal loop
    // starts just before it.
    const int numBefore = table.size();
    kvo::Set<int> kept;
    for (const FamilySymbol* type : types) {
        int row = -1;
        if (table.exists(getTypeName(*type), &row)) {
            kept.insert(row);
        } else {
            table.appendOne(FamilyTypePair(getTypeName(*type), FamilyParams()));
            row = table.size() - 1;
        }
        copySymbolParamsToTypeRow(doc, substitute.valuesOf(*type), categoryParams, &table[row].m_params);
    }
    int current = table.getIndex();
    // Going backwards keeps the indices of the rows still to be checked valid. `current` follows
    // its row: with rows 0 to 3, current 2 and rows 1 and 3 to remove, removing 3 changes nothing
    // and removing 1 makes it 1. If the current row itself goes, row 0 becomes current.
    for (int row = numBefore - 1; row >= 0; --row) {
        if (kept.count(row))
            continue;
        table.remove(row);
        if (row == current)
            current = 0;
        else if (row < current)
            --current;
    }
    if (!table.isEmpty()) {
        // A negative index becomes 0, so that there is a current row to take the family's default
        // values from.
        table.setIndex(std::max(current, 0));
        family->getDefaultParamsForWrite()->assign(table[table.getIndex()].m_params);
    }
    renameLoneTypeNamedAsFamily(&table, family->getName());
}
