#include "TovelDB/Copying/CopiedFamilies.h"

#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>
#include <optional>

namespace {

// The predicate selects the families whose records change: a copy gets the new names, its original keeps the old ones.
template <class F>
void renameInFamilyManager(ADocument* doc, const ContentDocNames& renamed, F concerns) {
    const FamilyMgrBase* manager = getFamilyMgrBase(doc);
    if (!manager)
        return;
    for (const auto& [familyId, guids] : manager->getLoadedFamilyCorrespondence()) {
        Arr<GUIDvalue> newGuids;
        for (const GUIDvalue& guid : guids) {
            const GUIDvalue* newGuid = kvo::find(renamed, guid);
            newGuids.append(newGuid ? *newGuid : guid);
        }
        if (concerns(familyId) && !(newGuids == guids))
            getFamilyMgrBaseForWrite(doc)->setLoadedFamilyGUIDs(familyId, newGuids);
    }
}

void copyContentDoc(FamilyBase* family, ContentTable& from, ContentTable& to, ContentDocNames* renamed) {
    const GUIDvalue guid = family->getFamilyDocument()->getGUID();
    const auto [names, isNew] = renamed->emplace(guid, GUIDvalue::createNew());
    const GUIDvalue newGuid = names->second;
    family->getFamilyDocumentFW()->setGUID(newGuid);
    const ADocument* original = isNew ? (from.contains(guid) ? from : to).getDocument(guid) : nullptr;
    if (!original)  // in a damaged file, a document may be missing or nest itself
        return;
    Owner<ADocument> copy = ContentTable::copyDoc(original, true, true);
    {
        const ADocument::LoadingScope loading(copy.get());  // a new document needs no undo
        for (FamilyBase* nested : findFamiliesWithContentDoc(*copy))
            if (!nested->isShared())
                copyContentDoc(nested, from, to, renamed);
        renameInFamilyManager(copy.get(), *renamed, [](ElementId) { return true; });
    }
    to.add(newGuid, std::move(copy));
}

}  // namespace

void settleCopiedFamily(ADocument* doc, FamilyBase* copy, const ADocument* source) {
    dropForeignMembers(copy);
    if (FamilyMgrBase* manager = copy->isInPlace() ? getFamilyMgrBaseForWrite(doc) : nullptr) {
        NamingHelper::createHelper(copy)->setNameUnique(doc, copy->getName());
        manager->addLoadedFamily(copy->getId());
    }
    if (doc == source && copy->getFamilyDocument())
        copyContentDocOfFamily(copy, *doc->getContentTable());
}

kvo::Set<ElementId> findUncopiedMembers(const ADocument& doc, const kvo::Set<ElementId>& copied) {
    kvo::Set<ElementId> leftBehind;
    for (ElementId id : copied)
        if (const auto* family = doc.getElementAs<FamilyBase>(id); family && family->isInPlace())
            for (const auto& [member, index] : family->getContents())
                if (!copied.count(member))
                    leftBehind.insert(member);
    return leftBehind;
}

void removeUncopiedMembers(ADocument* doc, Element* copy, const kvo::Set<ElementId>& members) {
    const kvo::Closure1<ElementId, bool> isGone = [&members](ElementId id) { return members.count(id) != 0; };
    kvo::Set<ElementId> named;
    if (!members.empty())
        collectElementIds(*copy, &named);
    if (std::none_of(named.begin(), named.end(), isGone))
        return;
    const DetachedCopyScope detached(doc);
    UpdateForDeletionArgs args;
    copy->updateForDeletion(&args, isGone, doc);
}

std::vector<FamilyBase*> findFamiliesWithContentDoc(const ADocument& doc) {
    std::vector<FamilyBase*> families;
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
        if (auto* family = doc.getElementAs<FamilyBase>(id); family->getFamilyDocument())
            families.push_back(family);
    return families;
}

// A family that nests a shared one keeps a copy of it that refers to the same document.
static bool isNestedElsewhere(const ADocument& doc, ElementId familyId, const kvo::Set<ElementId>& going) {
    const std::vector<FamilyBase*> families = findFamiliesWithContentDoc(doc);
    return std::ranges::any_of(families, [&](const FamilyBase* family) {
        return !going.count(family->getId()) && family->getFamilyDocument()->getBig2SmallMap().count(familyId);
    });
}

std::vector<GUIDvalue> findOwnContentDocs(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    std::vector<GUIDvalue> guids;
    if (doc.isContentDocument())
        return guids;
    for (ElementId id : ids)
        if (const auto* family = doc.getElementAs<FamilyBase>(id);
            family && family->getFamilyDocument() && !(family->isShared() && isNestedElsewhere(doc, id, ids)))
            guids.push_back(family->getFamilyDocument()->getGUID());
    for (size_t i = 0; i < guids.size(); ++i)
        if (const ADocument* contentDoc = doc.getContentTable()->getDocument(guids[i]))
            for (const FamilyBase* nested : findFamiliesWithContentDoc(*contentDoc))
                if (const GUIDvalue& guid = nested->getFamilyDocument()->getGUID();
                    !nested->isShared() && std::ranges::find(guids, guid) == guids.end())
                    guids.push_back(guid);
    return guids;
}

// The family manager also records the references inside content documents that have not been opened yet.
void dropUnnamedContentDocs(ADocument* doc, const std::vector<GUIDvalue>& guids) {
    if (guids.empty())
        return;
    kvo::Set<GUIDvalue> named;
    const auto addNamed = [&](const ADocument& holder) {
        for (const FamilyBase* family : findFamiliesWithContentDoc(holder))
            named.insert(family->getFamilyDocument()->getGUID());
    };
    addNamed(*doc);
    if (const FamilyMgrBase* manager = getFamilyMgrBase(doc))
        for (const auto& [familyId, nested] : manager->getLoadedFamilyCorrespondence())
            named.insert(nested.begin(), nested.end());
    for (const auto& [guid, entry] : doc->getContentTable()->getEntries())
        if (entry.document && std::ranges::find(guids, guid) == guids.end())
            addNamed(*entry.document);
    for (const GUIDvalue& guid : guids)
        if (!named.count(guid))
            doc->getContentTable()->remove(guid);
}

void enterLikeOriginal(const Element& original, ElementId copyId, FamilyBase* family) {
    addNewElementToFamily(family->getDocument(), family, copyId);
    const auto* originalFamily = original.getDocument()->getElementAs<FamilyBase>(original.getFamilyId());
    int index = 0;
    if (!originalFamily || originalFamily == family ||
        !originalFamily->getContents().lookupIndex(original.getId(), &index))
        return;
    family->getContentsForWrite()->erase(copyId);
    family->getContentsForWrite()->insert(copyId, index);
}

void dropForeignMembers(FamilyBase* family) {
    for (ElementId id : family->getContents().getIds())
        if (const Element* member = family->getDocument()->getElement(id);
            !member || member->getFamilyId() != family->getId())
            family->getContentsForWrite()->erase(id);
}

ContentDocNames copyContentDocOfFamily(FamilyBase* family, ContentTable& from) {
    ContentDocNames renamed;
    ADocument* doc = family->getDocument();
    copyContentDoc(family, from, *doc->getContentTable(), &renamed);
    renameInFamilyManager(doc, renamed, [&](ElementId id) { return id == family->getId(); });
    return renamed;
}

void followRenamedContentDocs(const ADocument& doc, const ContentDocNames& renamed) {
    // The source of a copy has no open transaction: renaming its documents is not an undoable change.
    std::optional<ADocument::LoadingScope> loading;
    if (!doc.getTransactions().isOpen())
        loading.emplace(const_cast<ADocument*>(&doc));
    for (FamilyBase* family : findFamiliesWithContentDoc(doc))
        if (const GUIDvalue* newGuid = kvo::find(renamed, family->getFamilyDocument()->getGUID()))
            family->getFamilyDocumentFW()->setGUID(*newGuid);
    renameInFamilyManager(const_cast<ADocument*>(&doc), renamed, [](ElementId) { return true; });
}
