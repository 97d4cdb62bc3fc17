#define A_SOURCE "Elem\\FamilyUtil"
#include "Authoring/FamilyTypeAPI.h"

#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Transactions/Transaction.h"

namespace {

Family* findEditedFamily(const ADocument* doc) {
    return doc ? doc->getElementAs<Family>(doc->getOwnerFamilyId()) : nullptr;
}

FamilyTypeTable* getTableForWrite(Family* family) {
    return family->getDocument()->preTouchElement(family) ? family->getFamilyTypeTableForWrite() : nullptr;
}

template <class Table, class Row>
Err findCurrentRow(Table& table, Row** row, int* index) {
    *index = table.getIndex();
    if (*index < 0)
        return Err_NotFound;
    *row = &table[*index];
    return Err_Success;
}

template <class Table, class Row>
Err findRow(Table& table, const AString& name, int hint, Row** row) {
    int index = hint;
    if (hint < 0 || hint >= table.size() || table[hint].m_name != name)
        if (int found = -1; table.exists(name, &found))
            index = found;
    if (index < 0 || index >= table.size())
        return Err_NotFound;
    *row = &table[index];
    return Err_Success;
}

// Keeps the changes only if the content can be regenerated with the resulting current type. The current type is
// deselected first, so that the family takes the new values even if the same row is chosen again.
template <class Work>
Err changeCurrentType(Family* family, Work chooseRow) {
    const EarlierCalls::Whole call(family->getDocument());
    Transaction change({A_SOURCE, __LINE__}, family->getDocument(), AString());
    FamilyTypeTable* table = getTableForWrite(family);
    if (!table)
        return Err_Failure;
    const int row = chooseRow(*table);
    table->setIndex(-1);
    const Err result = family->setCurrentType(row);
    return result == Err_Success ? change.commit() : result;
}

}  // namespace

Err FamilyTypeAPI::getCurrentFamilyType(const ADocument* doc, const FamilyTypePair** type, int& index) {
    const Family* family = findEditedFamily(doc);
    return family && type ? findCurrentRow(*family->getFamilyTypeTable(), type, &index) : Err_InvalidInput;
}

Err FamilyTypeAPI::getCurrentFamilyTypeForWrite(ADocument* doc, FamilyTypePair** type, int& index) {
    Family* family = findEditedFamily(doc);
    if (!family || !type)
        return Err_InvalidInput;
    FamilyTypeTable* table = getTableForWrite(family);
    return table ? findCurrentRow(*table, type, &index) : Err_Failure;
}

Err FamilyTypeAPI::getFamilyType(const ADocument* doc, const AString& name, int hint, const FamilyTypePair** type) {
    const Family* family = findEditedFamily(doc);
    return family && type ? findRow(*family->getFamilyTypeTable(), name, hint, type) : Err_InvalidInput;
}

Err FamilyTypeAPI::getFamilyTypeForWrite(ADocument* doc, const AString& name, int hint, FamilyTypePair** type) {
    Family* family = findEditedFamily(doc);
    if (!family || !type)
        return Err_InvalidInput;
    FamilyTypeTable* table = getTableForWrite(family);
    return table ? findRow(*table, name, hint, type) : Err_NotFound;
}

Err FamilyTypeAPI::createNewFamilyType(ADocument* doc, const AString& name, FamilyTypePair** type) {
    Family* family = findEditedFamily(doc);
    if (!family || !type || name.isEmpty())
        return Err_InvalidInput;
    const EarlierCalls::Whole call(doc);  // earlier calls may change the values that it copies
    const FamilyTypePair* current = nullptr;
    int index = -1;
    getCurrentFamilyType(doc, &current, index);
    const FamilyTypePair row(name, current ? current->m_params : *family->getDefaultParams());
    FamilyTypeTable* table = getTableForWrite(family);
    if (!table)
        return Err_Failure;
    if (table->exists(name))
        return Err_AlreadyPresent;
    table->appendOne(row, FamilyTypeTable::MakeCurrent);
    *type = &(*table)[table->size() - 1];
    return Err_Success;
}

Err FamilyTypeAPI::deleteCurrentFamilyType(ADocument* doc) {
    Family* family = findEditedFamily(doc);
    if (!family)
        return Err_InvalidInput;
    const FamilyTypeTable& types = *family->getFamilyTypeTable();
    if (types.size() == 1)
        return Err_Failure;
    if (types.getIndex() < 0)
        return Err_NotFound;
    return changeCurrentType(family, [](FamilyTypeTable& table) {
        table.remove(table.getIndex());
        return table.size() > 1 && table[0].m_name == AString::loadStr({"IDS_DEFAULT_FAM_TYPE_NAME", 38741}) ? 1 : 0;
    });
}

Err FamilyTypeAPI::renameCurrentFamilyType(ADocument* doc, const AString& name) {
    if (!doc || !NamingHelper::isUsable(name))
        return Err_InvalidInput;
    Family* family = findEditedFamily(doc);
    if (!family)
        return Err_Failure;
    if (family->getFamilyTypeTable()->exists(name))
        return Err_AlreadyPresent;
    FamilyTypeTable* table = getTableForWrite(family);
    return table && table->rename(table->getIndex(), name) ? Err_Success : Err_Failure;
}

Err FamilyTypeAPI::setCurrentFamilyType(ADocument* doc, const FamilyTypePair& type) {
    Family* family = findEditedFamily(doc);
    if (!family)
        return Err_InvalidInput;
    int row = -1;
    if (!family->getFamilyTypeTable()->exists(type.m_name, &row))
        return Err_NotFound;
    const FamilyParams values = type.m_params;  // `type` may be the row itself
    return changeCurrentType(family, [&](FamilyTypeTable& table) {
        table[row].m_params.assign(values);
        return row;
    });
}
