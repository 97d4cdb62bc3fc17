/*
 * Loads family documents into a project, saves them out again and carries substitutions in the
 * project over to a family's content document, with simple types and inserts as the elements to
 * work on. Loading stores a copy of the family document in the host, copies its parameters and
 * types, and records which project element corresponds to which element of the copy. Substitution
 * looks up the replaced element in this record and repeats the replacement in the content
 * document. Saving gathers the family with what it needs, numbers the copies consecutively in the
 * target and tells them which elements were left out.
 */
#include "FamilyStandIns.h"

#include "Parameters/FamDocXCopy.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamParamSwapper.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

A_CLASS_DEF(TypeStandIn, ElementType, A_CREATE)
A_FIELDS(TypeStandIn, 0, A_F(m_familyOfType), A_F(m_masterId), A_F(m_params))
A_CLASS_DEF(InsertStandIn, Element, A_CREATE)
A_FIELDS(InsertStandIn, 0, A_F(m_slaveId))
A_CLASS_DEF(FamilyStandIn, FamilyBase, A_CREATE)
A_FIELDS(FamilyStandIn, 0)

using IdMap = kvo::Map<ElementId, ElementId>;

// ---- Types and inserts -------------------------------------------------------------------------------------------

TypeStandIn::TypeStandIn(ADocument* doc, ElementId familyId, const AString& name, const FamilyParams& params,
                         ElementId masterId)
    : ElementType(doc), m_familyOfType(familyId), m_masterId(masterId), m_params(params) {
    setName(name);
}

// Family and master go into `parents`, unlike the slave of an insert, which is only referenced. A
// type without a master has an invalid m_masterId, which must be kept out of the set.
void TypeStandIn::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                     DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
    for (ElementId id : {m_familyOfType, m_masterId})
        if (id.isValid())
            parents->insert(id);
}

InsertStandIn::InsertStandIn(ADocument* doc, ElementId typeId, ElementId slaveId) : Element(doc), m_slaveId(slaveId) {
    changeTypeIdInternal(typeId, nullptr, false);
}

void InsertStandIn::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                       DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // The slave is reported as referenced, not as a parent, because an insert can do without it:
    // updateForDeletion just clears the id. `referenced` may be null.
    if (referenced && m_slaveId.isValid())
        referenced->insert(m_slaveId);
}

void InsertStandIn::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                      ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    // Returns before preTouch, so that an insert whose slave stays is not touched.
    if (!m_slaveId.isValid() || !isDeleted(m_slaveId))
        return;
    preTouch();
    m_slaveId = ElementId();
}

// ---- Substitution ------------------------------------------------------------------------------------------------

class FamilyStandIn::Partition : public FamilyBasePartitionHelper {
public:
    using FamilyBasePartitionHelper::FamilyBasePartitionHelper;

    // The keys of the map are ids in the project, the values are ids in the content document.
    // updateForSubstitution looks up the old id among the same keys.
    void addSubstitutionParents(kvo::Set<ElementId>* parents) const override {
        if (const FamilyDocument* record = family()->getFamilyDocument())
            for (const auto& [big, small] : record->getBig2SmallMap())
                parents->insert(big);
    }

    // Copies the new element into the content document, substitutes it there for the counterpart
    // of the old one, then updates the pairs and deletes that counterpart. An id without a pair
    // needs nothing and succeeds. `newIds` must not be empty, and only its first element is
    // copied.
    Err updateForSubstitution(ADocument* doc, ElementId oldId, const Arr<ElementId>& newIds,
                              SubstitutionData* data) override {
        if (const Err result = PartitionHelper::updateForSubstitution(doc, oldId, newIds, data))
            return result;
        FamilyDocument* record = family()->getFamilyDocumentFW();
        const ForeignElemRef* found = record ? kvo::find(record->getBig2SmallMap(), oldId) : nullptr;
        if (!found)
            return Err_Success;
        // `found` points into the record's map, so the id is taken out before the pairs are
        // changed below.
        const ElementId oldSmall = found->id();
        ADocument* small = ContentDocAccessorMutable(doc, record->getGUID()).getContentDoc();
        FamilyDocument::startDrivenTransactionIfNeeded(doc, small, "Substitute");
        // Starts with the known pairs. Copying adds the new element to the map, which map.at()
        // relies on below.
        IdMap map = ForeignElemRefMapUtil::toIdMap(record->getBig2SmallMap());
        XDocCopyFamElems::go(doc, {newIds[0]}, ElementId(), &map, small, true, nullptr);
        if (!AppInfo::getAppInfo(small, AppInfoType::SubstitutionManager))
            AppInfo::addAppInfo(small, new SubstitutionManager(small));
        auto* manager =
            static_cast<SubstitutionManager*>(AppInfo::getAppInfoFW(small, AppInfoType::SubstitutionManager));
        if (const Err result = manager->substituteAtRuntime({oldSmall}, {map.at(newIds[0])}, nullptr, nullptr, 1))
            return result;
        // The map began as the whole record and still holds the pair of the old id. The removal
        // must therefore come second; in the other order, this call would bring the pair back.
        record->addBig2SmallPairs(doc, ForeignElemRefMapUtil::fromIdMap(map), true);
        record->removePairs(family(), [=](ElementId id) { return id == oldId; }, {family(), record});
        return small->deleteElementAndChildren(oldSmall);
    }

private:
    FamilyStandIn* family() const { return static_cast<FamilyStandIn*>(getElement()); }
};

PartitionHelper* FamilyStandIn::getPartitionHelper() {
    // Created on first use and then kept. The const overload ends up here too.
    if (!m_oPartition)
        m_oPartition = Owner<PartitionHelper>(new Partition(this));
    return m_oPartition.get();
}

// ---- Loading -----------------------------------------------------------------------------------------------------

Err FamilyModuleStandIn::loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name,
                                                const AString*, ElementId* newFamilyId, LoadFamAuxData*, bool) {
    CopyRelatedContentDocs(host, familyDoc, false).exec();
    Owner<ADocument> copy = ContentTable::copyDoc(familyDoc);
    CopyRelatedContentDocs::SeenFamData seen;
    CopyRelatedContentDocs::captureLoadedDoc(host, copy, &seen, {}, GUIDvalue(), false);
    // From here on the stored copy is read instead of familyDoc, so the keys of the map are ids in
    // the document that the family will refer to.
    ADocument* contentDoc = ContentDocAccessorMutable(host, seen.guid).getContentDoc();
    const FamilyBase* source = contentDoc->getOwnerFamilyBase();
    if (!source)
        return Err_Failure;

    // Use existing elements of the project. Parameters are copied.
    IdMap map;
    for (ElementId id : contentDoc->getAllElementIds()) {
        ElementId same;
        const Owner<CoreHelper> helper = CoreHelper::createHelper(contentDoc->getElement(id));
        if (helper && helper->findEquivalentElemInHost(host, nullptr, &same, nullptr))
            map.emplace(id, same);
    }
    auto* family = new FamilyStandIn(host);
    host->addElement(family);
    family->setName(*name);
    family->acquireFamilyDocument(new FamilyDocument(seen.guid));
    kvo::Set<ElementId> paramIds;
    for (ElementId id : source->getDefaultParams()->listFamParams(true, true))
        paramIds.insert(id);
    XDocCopyFamElems::go(contentDoc, paramIds, family->getId(), &map, host, false, nullptr);
    xCopyParamValueElems(contentDoc, *source->getDefaultParams(), host, &map);

    // Takes the parameters by value, so those of the content document keep their ids. It needs the
    // finished map and so must not be called before the two copying steps above.
    const auto translated = [&](FamilyParams params) {
        remapElementIdsStrict(&params, FamilyParams::s_GetARunTimeClass(), map, {});
        return params;
    };
    family->getDefaultParamsForWrite()->assign(translated(*source->getDefaultParams()));
    const FamilyTypeTable& types = *source->getFamilyTypeTable();
    for (int i = 0; i < types.size(); ++i) {
        const FamilyTypePair row(types[i].m_name, translated(types[i].m_params));
        family->getFamilyTypeTableForWrite()->appendOne(row);
        host->addElement(new TypeStandIn(host, family->getId(), row.m_name, row.m_params));
    }
    // Here the map leads from the content document to the project, the reverse of the direction in
    // which Partition searches.
    family->getFamilyDocumentFW()->setSmall2BigMap(host, map);
    *newFamilyId = family->getId();
    // A refusal comes after all the changes: the caller gets a failure although the family is
    // already in the host and its id has been returned.
    return refuses ? Err_Failure : Err_Success;
}

// ---- Saving ------------------------------------------------------------------------------------------------------

Err FamilyModuleStandIn::saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId, ElementId,
                                            ElementId, IdMap* idMap, bool) {
    auto* family = source->getElementAs<FamilyBase>(familyId);
    kvo::Set<ElementId> toCopy{familyId}, toDrop, toReserve;
    DeletionParentsAdder adder(source, true, true);
    adder.setOutputsForLeftOut(&toDrop, &toReserve);
    adder.add(familyId, &toCopy, &toCopy);

    IdMap map;
    // Elements to copy are numbered first, then those that only get an id. With 3 to copy, 2 to
    // reserve and 10 as the first id, the copies get 10 to 12 and the reserved ones 13 and 14.
    ElementId next = target->reserveSequentialIds(static_cast<int>(toCopy.size() + toReserve.size()));
    const ElementId base = next;
    for (const kvo::Set<ElementId>* ids : {&toCopy, &toReserve})
        for (ElementId id : *ids) {
            map.emplace(id, next);
            next = ElementId(next.getInt() + 1);
        }
    Arr<Element*> copies;
    {
        // The file gets the types as they are in the project.
        const FamParamSwapper ownTypes(family, *family->getDefaultParams());
        family->getFamilyTypeTableForWrite()->clear();
        for (ElementId id : source->getElementTable().getIds(TypeStandIn::s_GetARunTimeClass())) {
            const auto* type = source->getElementAs<TypeStandIn>(id);
            AString name;
            if (type->getSymbolFamilyId() == familyId && !type->isASlave())
                family->getFamilyTypeTableForWrite()->appendOne({type->getName(&name), type->getParams()});
        }
        // Must stay in this block, after the type table has been rebuilt, so that the copy of the
        // family contains the new rows.
        for (ElementId id : toCopy) {
            Owner<Element> copy = source->copyElemAndGRep(ElemRecAccess(source->getElement(id)))->relinquishElement();
            remapElementIdsStrict(copy.get(), Element::s_GetARunTimeClass(), map, {});
            remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), source, target);
            copies.append(copy.release());
        }
    }
    // The ids count up from `base`, so the copies must be in the order in which toCopy was
    // numbered above. toCopy must not change in between.
    target->addElements(copies, base, nullptr);
    target->setOwnerFamilyId(map.at(familyId));
    kvo::Set<ElementId> missing;
    for (ElementId id : toReserve)
        missing.insert(map.at(id));
    // Reserved ids have no element in the target. Treating them as deleted lets the copies drop
    // such references; an InsertStandIn clears its slave, for example.
    for (ElementId id : target->getAllElementIds()) {
        UpdateForDeletionArgs args;
        target->getElement(id)->updateForDeletion(&args, kvo::IsMemberOf<ElementId>(missing), target);
    }
    // The caller also receives the reserved ids, so not every id in the map has an element in the
    // target.
    idMap->swap(map);
    return Err_Success;
}
