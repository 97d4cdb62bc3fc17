// Creates types from the catalogue next to a family file. Each line contains the name of a type and some of its values;
// the others are those of the family.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Loading/FamilyLoad.h"
#include "Loading/FamilyLoadFailures.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/FileUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

namespace {

// ---- Size tables required by types ---------------------------------------------------------------------------------

// The parameters that contain the table name of a lookup in some formula.
kvo::Set<ElementId> collectSizeLookupTableParams(const FamilyParams& params) {
    // A set, since several formulas may use the same parameter. Only a parameter as the first
    // argument of a lookup counts; a name given in another way has no parameter to adjust.
    kvo::Set<ElementId> ids;
    for (ElementId id : params.listFamParams(true, true)) {
        const Expression* formula = params.getExpression(id);
        if (!formula)
            continue;
        FormulaSizeLookupTableVisitor visitor;
        visitor.visit(*formula);
        for (const FunctionExpression* lookup : visitor.getLookups())
            if (const auto* table = asKindOf<const ParameterExpression>(lookup->getSubexpression(0)))
                ids.insert(table->getParamId());
    }
    return ids;
}

// The name may come from an untrusted source, so only plain file names are accessed on disk.
bool importSizeTableIfNeeded(Family* family, const AString& name) {
    ADocument* doc = family->getDocument();
    const auto* tables = FamilySizeTableManager::getFamilySizeTableManager(doc, family->getId());
    // A table that the family already has wins over a file, so nothing is read from disk.
    if (tables && tables->hasSizeTable(name))
        return true;
    if (!FileUtil::isPlainName(name))
        return false;
    // The conduit folder comes first. The first folder that has the file decides: if that import
    // fails, the second folder isn't tried.
    for (const AString& folder : {getOptions().m_conduitSizeFolder, getOptions().m_lookupTableFolder}) {
        const AString path = folder + "\\" + name + ".csv";
        // With an empty folder setting, the name "pipes" would give "\pipes.csv", a path at the
        // root of the current drive.
        if (folder.isEmpty() || !FileUtil::fileExists(path))
            continue;
        // Created only once a file is found, so a fruitless search doesn't leave an empty manager.
        // `tables` may still be null here, which is why the manager is fetched again below.
        if (!tables)
            FamilySizeTableManager::createFamilySizeTableManager(doc, family->getId());
        FamilySizeTableErrorInfo error;
        return FamilySizeTableManager::getFamilySizeTableManagerForWrite(doc, family->getId())
            ->importSizeTable(doc, path, &error);
    }
    return false;
}

// Lets a catalogue give a table by its file name, while formulas look it up without the suffix.
// Parameters that aren't used as table names are left alone, even if their text ends in ".csv".
void stripCsvAndImportSizeTables(Family* family, FamilyParams* params) {
    constexpr int kSuffixLength = 4;
    for (ElementId id : collectSizeLookupTableParams(*params)) {
        ParamStorage value;
        if (params->getParam(family->getDocument(), id, &value) != Err_Success ||
            value.getStorageType() != StorageTypeEnum::STU_STRING) {
            A_WARN("bad expression");
            continue;
        }
        const AString text = value.getStr();
        // Case is folded only for this test. "Pipes.CSV" has 9 characters, so the first 5 are kept
        // and the name is "Pipes".
        if (!text.foldCase().ends_with(".csv"))
            continue;
        const AString name = text.substr(0, text.size() - kSuffixLength);
        // The result isn't used: the parameter loses its suffix whether or not a table was
        // imported.
        importSizeTableIfNeeded(family, name);
        params->setParam(id, name);
    }
}

// ---- Values --------------------------------------------------------------------------------------------------------

AString withoutBlanksAtColon(AString name) {
    // "Door : Small" and "Door:Small" become equal. Blanks elsewhere still count.
    name.replaceAll(" : ", ":");
    return name;
}

// Types of nested families are given by their displayed name.
bool scanFamilyType(const ADocument* doc, const Family* family, const ParamDefFamType& definition, const AString& text,
                    ParamStorage* value, AString* error) {
    kvo::Set<ElementId> candidates;
    ParamDefFamType::addPossibleValues(doc, family, definition.getCategoryId(), &candidates, true);
    // The first match is taken. If there is none, a colon in the text selects the error:
    // "Panel:Small" is reported as an unknown type, "Panel" as an incomplete name.
    for (ElementId id : candidates) {
        AString shown;
        if (!definition.getValueText(doc, id, &shown))
            A_WARN("Failed to get text");
        else if (withoutBlanksAtColon(shown) == withoutBlanksAtColon(text)) {
            *value = ParamStorage(id);
            return true;
        }
    }
    *error = text.contains(":") ? AString::formatRes({"String_Family_NoSuchFamType", 6110}, text, family->getName())
                                : AString::formatRes({"String_Family_IncompleteFamTypeNameSpec", 6109}, text);
    return false;
}

// What the header says about one column. Test m_definition to see whether the column is used, not
// m_paramId, which may be set for a rejected column too.
struct Column {
    ElementId m_paramId;
    const ParamDef* m_definition = nullptr;  // null: the column is ignored
    // The header gives no parameter type, so a floating-point cell is stored as it stands, without
    // conversion of units.
    bool m_isPlainNumber = false;
    AString m_unit;  // unit of cells without one; empty: the document's
};

// Turns the lines of a catalogue into rows of a type table. Call readHeader before makeTypes, or
// there are no columns and the rows get only the family's values. A problem is posted to the host
// and costs one value, column or type; the rest is still read. The data is held by reference and
// must outlive the object.
class Catalog {
public:
    // The family must have default parameters, as they are dereferenced and copied here.
    Catalog(ADocument* host, const FileOpenFamilyData& data, Family* family)
        : m_host(host), m_data(data), m_family(family), m_defaults(*family->getDefaultParams()) {}

    void readHeader(bool silent) {
        // One column per header cell, so that a cell and its column share an index. Column 0 holds
        // the type names and keeps its null definition.
        m_columns.resize(m_data.getHeaderValues().size());
        for (int i = 1; i < m_columns.size(); ++i)
            m_columns[i] = readColumn(i, silent);
    }
    void makeTypes(FamilyTypeTable* types) const {
        for (const Arr<AString>& cells : m_data.getDataValues()) {
            const AString name = cells.empty() ? AString() : cells[0].trimmed();
            if (name.isEmpty())
                continue;  // a type needs a name
            // Covers types that were in the table before as well as earlier lines. Of two lines
            // named "Small", the first is kept.
            if (types->exists(name)) {
                post(FamilyLoadFailures::DuplicateTypeName, m_family->getName() + " : " + name);
                continue;
            }
            // Starts with the family's values, so a cell that is absent, ignored or unreadable
            // needs no further handling.
            FamilyTypePair row(name, m_defaults);
            // Lines may be shorter or longer than the header. With 5 columns and 3 cells, cells 1
            // and 2 are read; cells beyond the last column are ignored.
            for (int i = 1; i < std::min(cells.size(), m_columns.size()); ++i)
                if (m_columns[i].m_definition)
                    setValue(m_columns[i], cells[i], &row);
            // Must come before the formulas are updated, because their lookups need the table and
            // its name without the suffix.
            stripCsvAndImportSizeTables(m_family, &row.m_params);
            // Formulas come first, since they can change the lengths tested next. The trial
            // regeneration runs only for a row that lost a length. A row that fails either step
            // isn't added.
            if (row.m_params.updateParamsForFormulas(m_host, ElementId(), m_family->getId(), nullptr) != Err_Success)
                post(FamilyFailures::FormulasFailedForType, row.m_name);
            else if (losesLength(row.m_params) && !tryFamilySymbol(m_host, m_family, row))
                post(FamilyLoadFailures::ImpossibleSize, row.m_name);
            else
                types->appendOne(row);
        }
    }

private:
    bool losesLength(const FamilyParams& params) const;
    Column readColumn(int index, bool silent) const;
    void setValue(const Column& column, const AString& cell, FamilyTypePair* row) const;
    bool scan(const Column& column, const AString& cell, ParamStorage* value, AString* error) const;

    template <class... Texts>
    void post(const FailureDefinitionId& id, const Texts&... texts) const {
        Owner<FailureMessage> failure(new FailureMessage(id));
        failure->setMessageStrings(texts...);
        m_host->postFailure(std::move(failure));
    }

    ADocument* m_host;
    const FileOpenFamilyData& m_data;
    Family* m_family;
    // A copy, so each row starts with the same values, and losesLength compares with them.
    const FamilyParams m_defaults;
    Arr<Column> m_columns;
};

// 0 is valid for an offset but not for a width, which only the family can decide.
bool Catalog::losesLength(const FamilyParams& params) const {
    // Looks for a length that is positive in the family but not in the row. A default of 900 with
    // 0 in the row counts; a default of 0 with 0 or -50 doesn't, as it may be an offset. Ignored
    // columns have no definition and drop out.
    return std::ranges::any_of(m_columns, [&](const Column& column) {
        const auto* length = asKindOf<const ParamDefValue>(column.m_definition);
        ParamStorage usual, value;
        return length && length->getUnitType() == UnitType::Length && !m_defaults.getParam_(column.m_paramId, &usual) &&
               !params.getParam_(column.m_paramId, &value) && usual.getDbl() > 0 && value.getDbl() <= 0;
    });
}

Column Catalog::readColumn(int index, bool silent) const {
    Column column;
    AString name;
    int paramType = 0, unitType = 0;
    const AString& header = m_data.getHeaderValues()[index];
    const bool isReadable = !parseColumnHeader(header, &name, &paramType, &unitType, &column.m_unit, false);
    // Looked up before isReadable is tested, so a header with an unknown name is reported as such,
    // even if it is unreadable too.
    if (!m_defaults.lookup(m_host, name, &column.m_paramId)) {
        post(FamilyLoadFailures::UnknownParameter, name);
        return column;
    }
    const ParamDef* definition = getParamDef(m_host, column.m_paramId);
    const auto* number = asKindOf<const ParamDefValue>(definition);
    // A parameter that isn't a ParamDefValue is treated as a plain number here, but isOtherUnit
    // then stays false anyway.
    const FormulaUnits own = getFormulaUnitsOfUnitType(number ? number->getUnitType() : UnitType::Number),
                       given = getFormulaUnitsOfUnitType(unitType);
    // Only a header that names a unit can conflict. Angles are compared separately, so that the
    // check doesn't depend on isSameDimension to tell an angle from a plain number.
    const bool isOtherUnit =
        !column.m_unit.isEmpty() && number && !(own.isSameDimension(given) && own.m_isAngle == given.m_isAngle);
    if (!isReadable || isOtherUnit) {  // for example, 900 mm must not be read as 900 ft
        post(FamilyLoadFailures::UnreadableColumn, header);
        return column;
    }
    column.m_definition = definition;
    column.m_isPlainNumber = paramType == 0;
    // Unlike the cases above, this mismatch is just reported, and the column stays in use.
    if (column.m_isPlainNumber && number && number->getUnitType() != unitType)
        getUIIFunInst_reportTypeGridNoMatch(silent)(AString::formatRes({"String_Family_TypeGridNoMatchInfo", 6063},
                                                                       AString::fromInt(1), AString::fromInt(index)));
    return column;
}

// The column must have a definition; makeTypes skips the others. If the cell can't be read, the
// row keeps the family's value. Blanks around a text value are kept, as they may be part of it.
void Catalog::setValue(const Column& column, const AString& cell, FamilyTypePair* row) const {
    const StorageTypeEnum::Enum storage = column.m_definition->getStorageType();
    ParamStorage value(storage);
    AString error;
    // People write blanks after commas.
    if (scan(column, storage == StorageTypeEnum::STU_STRING ? cell : cell.trimmed(), &value, &error))
        row->m_params.setParam(column.m_paramId, value);
    else
        post(FamilyLoadFailures::UnreadableValue, row->m_name, column.m_definition->getName(), error);
}

bool Catalog::scan(const Column& column, const AString& cell, ParamStorage* value, AString* error) const {
    if (const auto* familyType = asKindOf<const ParamDefFamType>(column.m_definition))
        return scanFamilyType(m_host, m_family, *familyType, cell, value, error);
    const StorageTypeEnum::Enum storage = column.m_definition->getStorageType();
    const bool isDouble = storage == StorageTypeEnum::STU_DOUBLE;
    const AString text = isDouble || storage == StorageTypeEnum::STU_INT ? m_data.getNumber(cell) : cell;
    // Bypasses the document's units: "12.5" is stored as 12.5 whatever the document displays.
    if (column.m_isPlainNumber && isDouble) {
        double number = 0;
        if (text.toDouble(&number))
            *value = ParamStorage(number);
        else
            *error = AString::formatRes({"IDS_PARAM_BAD_VALUE", 60209}, text);
        // Relies on `error` being empty on entry, which setValue ensures with a new string for
        // each cell.
        return error->isEmpty();
    }
    AString typed = text;  // catalogues use a decimal point, whatever the document displays
    // With a decimal comma in the document, "2.5" becomes "2,5", which scanString can then read.
    if (isDouble)
        typed.replaceAll(".", std::string(1, getAUnits(m_host)->getDecimalSymbol()));
    const auto read = [&](const AString& number) {
        return column.m_definition->scanString(m_host, number, value, error, FormatOptions());
    };
    // The header's unit is tried first: "900" under a mm header is read as "900 mm". A cell with
    // its own unit, such as "3 ft", is expected to fail as "3 ft mm" and is then read as it
    // stands. The first attempt may leave text in `error`, so the returned value decides.
    return (isDouble && !column.m_unit.isEmpty() && read(typed + " " + column.m_unit)) || read(typed);
}

}  // namespace

void makeTypeTableFromCatalog(ADocument* host, const FileOpenFamilyData& data, bool silent, Family* family,
                              FamilyTypeTable* types) {
    // Depends on the header alone, so the family is marked even if no line yields a type.
    if (!data.getHeaderValues().empty())
        family->setHasTypesFromCatalog(true);
    Catalog catalog(host, data, family);
    catalog.readHeader(silent);
    catalog.makeTypes(types);
}
