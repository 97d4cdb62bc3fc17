// Saves a loaded family with a separate document. That document was copied as it is; this file updates it with newer
// data from the project.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Loading/FamilyCarryOver.h"
#include "Loading/FamilySaving.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamDocXCopy.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreElementUtils.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ExtensibleStorage.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/KeyBasedTables.h"
#include "Types/FamilySymbol.h"

namespace {

// Adds everything that a family document needs besides the family's content.
void completeTables(ADocument* source, Family* family, ADocument* target, kvo::Map<ElementId, ElementId>* idMap) {
    // The caller must have checked that the family has a family document, because its core ids are
    // read here. The map can grow in this call, and the later copying of extensible storage uses
    // it.
    CoreElementUtils::copyOverCoreElems(source, target, family->getId(), idMap,
                                        family->getFamilyDocument()->getCoreIds());
    // Tables that the target already has are kept. Only a missing one is created.
    if (!KeynoteTable::find(target))
        KeynoteTable::createBuiltInKeynoteTable(target)->reload(nullptr, target, 0);
    if (!AssemblyCodeTable::find(target))
        AssemblyCodeTable::create(target, true);
    copySizeTables(family, getOwnerFamily(target));
}

void copyExtensibleStorageOfFamiliesAndTypes(const ADocument* source, ADocument* target,
                                             const kvo::Map<ElementId, ElementId>& idMap) {
    for (const auto& [from, to] : idMap) {
        const Element* element = source->getElement(from);
        if (!asKindOf<const FamilyBase>(element) && !asKindOf<const FamilySymbol>(element))
            continue;
        // An id that leads to no element in the target is reported, and the loop goes on with the
        // rest.
        if (Element* copy = target->getElement(to))
            copyExtensibleStorage(element, copy);
        else
            A_WARN("Dst Family or FamSym not found");
    }
}

// Removes references to missing elements, because their ids could belong to other elements in the other document.
void dropMissingValues(const ADocument* source, FamilyParams* params) {
    for (int i = 0; i < params->getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = params->getNamedParam(source, i, &value);
        // Negative ids aren't looked up, because they don't stand for elements of the document. A
        // value of 4711 with no such element in the source becomes the invalid id, while -5 stays.
        if (value.getStorageType() == StorageTypeEnum::STU_ELEMENTID && value.getElemId().getInt() >= 0 &&
            !source->getElement(value.getElemId()))
            params->setParam(id, ElementId());
    }
}

}  // namespace

void copyExtensibleStorage(const Element* from, Element* to) {
    // Clearing first also removes entities whose schema exists only on the target element, so that
    // it ends up with the same schemas as the source element.
    destroyESEntityCell_(to);
    for (const GUIDvalue& schema : getEntitySchemaGuids(from))
        setEntity(to, schema, getEntity(from, schema));
}

void refreshFamilyTypeTable(ADocument* source, Family* family, ADocument* target,
                            kvo::Map<ElementId, ElementId>* idMap) {
    // The rows are brought up to date in a temporary table. The family gets its own back on
    // return, including the early one below.
    const TypeTableForCopying types(family);
    rebuildTypeTableFromSymbols(source, family, ElementId());
    Family* targetFamily = getOwnerFamily(target);
    if (!targetFamily) {
        A_WARN("Dst ADoc is not Family-owned.");
        return;
    }
    FamilyTypeTable& targetTable = *targetFamily->getFamilyTypeTableForWrite();
    targetTable.clear();
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__refreshFamilyTypeTable__");
    options.setSignatureId(FAILED_TO_REMAP_ID_REFRESH_FAMILY_TYPE_TABLE);
    // Core elements needn't be in the map at this point, because completeTables() copies them
    // later.
    options.setIgnoredIds([source](ElementId id) { return CoreHelper::isCoreId_(source, id); });

    const FamilyTypeTable& table = *family->getFamilyTypeTable();
    // With two types, the rows are -1, 0 and 1, where -1 stands for the default parameters outside
    // the table.
    for (int row = -1; row < table.size(); ++row) {  // the defaults first
        FamilyParams params = row < 0 ? *family->getDefaultParams() : table[row].m_params;
        // The order matters. Elements used as values are copied first, so that the map can lead to
        // them. Missing values are then looked up in the source, which works only while the ids
        // are still those of the source. The remapping comes last.
        xCopyParamValueElems(source, params, target, idMap);
        dropMissingValues(source, &params);
        xCopyExcessFamParams(source, params, target, idMap, family->getFamilyCategoryId());
        remapElementIdsStrict(&params, FamilyParams::s_GetARunTimeClass(), *idMap, options);
        if (row < 0)
            targetFamily->getDefaultParamsForWrite()->assign(params);
        else
            targetTable.appendOne(FamilyTypePair(table[row].m_name, params));
    }
    // The rows were appended in the same order, so the index of the current type fits the new
    // table too.
    targetTable.setIndex(table.getIndex());
}

// Brings an already copied family document up to date with the project: type table, related
// content, core elements, extensible storage and sharing, and then the parameters are applied.
// Steps that come later rely on the map entries added by earlier ones.
Err copyFamilyIntoDocument(ADocument* source, Family* family, ADocument* target,
                           const kvo::Map<ElementId, ElementId>* givenIdMap) {
    if (!source || !family || !target || !givenIdMap)
        return A_WARNED(Err_Failure, "Invalid input arguments!");
    // The steps below add entries, so they work on a copy, and the caller's map stays as it was.
    kvo::Map<ElementId, ElementId> idMap = *givenIdMap;
    refreshFamilyTypeTable(source, family, target, &idMap);
    finishLoadedFamilyDocument(target, family);
    CopyRelatedContentDocs(target, source, true).exec();
    Family* targetFamily = getOwnerFamily(target);
    if (!targetFamily)
        return A_WARNED(Err_Failure, "Dst ADoc is not Family-owned.");
    if (family->getFamilyDocument())
        completeTables(source, family, target, &idMap);
    // The family is handled on its own, so it doesn't depend on having an entry in the map.
    copyExtensibleStorage(family, targetFamily);
    copyExtensibleStorageOfFamiliesAndTypes(source, target, idMap);
    shareFamiliesThatMustBeShared(target);
    targetFamily->updateFamilyParams(false, true, nullptr, nullptr, nullptr);
    Err result = Err_Success;
    {
        // The block ends the leniency as soon as the parameters have been applied.
        const FamRegenLeniencySetter lenient(targetFamily, FamRegenLeniency::Enum(2));
        result =
            Family::applyParams(target, targetFamily->getId(), *targetFamily->getDefaultParams(), nullptr, nullptr);
    }
    // A missing GUID outweighs the result of applyParams(). If the GUID is valid, it is passed on
    // even when applying the parameters failed, and that failure is still returned.
    if (!family->getFamDocGUID().isValid())
        return A_WARNED(Err_Failure, "Source Family FamDocGUID is invalid.");
    targetFamily->setFamDocGUID(family->getFamDocGUID());
    return result;
}
