// Determines the content documents of each loaded family: its own, and those of its nested families. None of them is
// used by more than one family.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/FamilyMgr.h"
#include "Loading/FamilySeparation.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreElementUtils.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/SeparatedFamilies.h"

#include <algorithm>

namespace {

// Lists the families of a document except its owner family and the shared ones. The pointers are
// collected before the callers start to replace content documents, so those changes don't disturb
// the search through the element table.
std::vector<FamilyBase*> getNestedFamilies(const ADocument& doc) {
    std::vector<FamilyBase*> families;
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
        if (auto* family = doc.getElementAs<FamilyBase>(id); !isOwnerFamilyBase(family) && !family->isShared())
            families.push_back(family);
    return families;
}

// The family must have a family document, because it is dereferenced without a test. The result
// can be null, and the callers check for that.
ADocument* openContentDocument(ADocument* project, const FamilyBase* family) {
    return ContentDocAccessorMutable(project, family->getFamilyDocument()->getGUID()).getContentDoc();
}

// outerDocs is the path of documents that lead to this family. If its own document is already on
// that path, following it would never end.
bool isInsideItself(const FamilyBase* family, const Arr<GUIDvalue>& outerDocs) {  // happens in damaged documents
    return family->getFamilyDocument() && outerDocs.contains(family->getFamilyDocument()->getGUID());
}

bool addMissingContentDocCopies(ADocument* project, ADocument* holderDoc, const GUIDvalue& holderGuid,
                                Arr<GUIDvalue>* guids, FamilyBase* topLevelFamily, Arr<GUIDvalue> outerDocs) {
    // outerDocs is passed by value, so each branch of the recursion extends its own path. The same
    // document may appear in two sibling branches, but not below itself.
    outerDocs.append(holderGuid);
    bool isAnythingNew = false;
    for (FamilyBase* family : getNestedFamilies(*holderDoc)) {
        if (!family->getFamilyDocument() || isInsideItself(family, outerDocs))
            continue;
        // The path is extended with the GUID that the family has before a possible replacement.
        // The contents of the copy are thus still recognized if they contain the document from
        // which the copy was made.
        Arr<GUIDvalue> docsAroundContent = outerDocs;
        docsAroundContent.append(family->getFamilyDocument()->getGUID());
        // A GUID that isn't in the list of the top-level family means that this family has no copy
        // of its own yet.
        if (!guids->contains(family->getFamilyDocument()->getGUID())) {
            FYI::fyiComment("Adding a missing content document copy for family: " +
                            getFamDbgStr(holderDoc, family->getId(), true));
            Arr<GUIDvalue> added;
            kvo::Map<ElementId, ElementId> scratch;
            replaceFamContentDocWithACopy(project, holderDoc, family, topLevelFamily, &added, &scratch);
            const int holderAt = guids->find(holderGuid);
            if (holderAt < 0)
                A_WARN("contentADocGUID not in guidArr");
            // New GUIDs go directly after that of their holder. They arrive with the innermost
            // first, so they are inserted from the back: with the list H, X and the added N2, N1,
            // where N2 is inside N1, the result is H, N1, N2, X. If the holder isn't in the list,
            // they go to the end.
            int at = holderAt < 0 ? guids->size() : holderAt + 1;
            for (int i = added.size() - 1; i >= 0; --i)
                guids->insertAt(at++, added[i]);
            isAnythingNew = true;
        }
        // Descends even if nothing was added at this level, because a copy can be missing further
        // down. The GUID is read again here, as the family may have been given another document
        // above.
        if (ADocument* contentDoc = openContentDocument(project, family))
            isAnythingNew |= addMissingContentDocCopies(project, contentDoc, family->getFamilyDocument()->getGUID(),
                                                        guids, topLevelFamily, docsAroundContent);
    }
    return isAnythingNew;
}

}  // namespace

// Gives a nested family its own copy of its content document, and does the same for the separable
// families inside. Each GUID is appended after those of the inner families. guids and idMap must
// not be null, whereas topLevelFamily may be.
void replaceFamContentDocWithACopy(ADocument* project, ADocument* holderDoc, FamilyBase* nested,
                                   FamilyBase* topLevelFamily, Arr<GUIDvalue>* guids,
                                   kvo::Map<ElementId, ElementId>* idMap, Arr<GUIDvalue> outerDocs) {
    if (!nested || !nested->getFamilyDocument()) {
        A_WARN("Invalid family in fixCrossFamilyReferences");
        return;
    }
    FYI::fyiComment("Adding a missing content document copy for family: " +
                    getFamDbgStr(holderDoc, nested->getId(), true));
    const ADocument* contentDoc = openContentDocument(project, nested);
    if (!contentDoc) {
        A_WARN("No content document for loaded family in replaceFamContentDocWithACopy");
        return;
    }
    // The document joins the path before the loop over its nested families, so one that leads back
    // to it is skipped.
    outerDocs.append(nested->getFamilyDocument()->getGUID());
    // Works on a copy, because another family may still use the original document.
    Owner<ADocument> copy = ContentTable::copyDoc(contentDoc);
    kvo::Map<ElementId, ElementId> coreMap;
    CoreElementUtils::replicateReferencedFamilyOwnedCores(project, copy.get(), &coreMap, idMap);
    // Inner families are replaced in the copy before the copy is captured below, so it is captured
    // with its new inner documents.
    for (FamilyBase* family : getNestedFamilies(*copy))
        if (canFamilyBeSeparated(family, true) && !isInsideItself(family, outerDocs))
            replaceFamContentDocWithACopy(project, copy.get(), family, topLevelFamily, guids, idMap, outerDocs);
    for (const auto& [copyId, projectId] : coreMap) {
        // The core element is now represented by its replica in the project. The id from the copy
        // is therefore removed from the nested family's contents, and the replica is given to the
        // top-level family unless that already contains it.
        if (nested->containsElementId(copyId))
            nested->getContentsForWrite()->erase(copyId);
        if (topLevelFamily && !topLevelFamily->containsElementId(projectId))
            addNewElementToFamily(project, topLevelFamily, projectId);
    }
    CopyRelatedContentDocs::SeenFamData seen;
    CopyRelatedContentDocs::captureLoadedDoc(project, copy, &seen, *idMap, GUIDvalue(), true);
    CopyRelatedContentDocs::applySeenFamDataToLoadedFamily(nested, seen);
    remapElementIds(nested->getFamilyDocumentFW(), FamilyDocument::s_GetARunTimeClass(), coreMap);
    guids->append(seen.guid);
}

// Adds missing copies for the loaded families of a main document and returns whether a list was
// updated. Other documents, and those without a family manager, are left alone.
bool updateFamilyMgrAfterSeparation(ADocument* doc) {
    if (doc->getMainDocument() != doc || !getFamilyMgr(doc))
        return false;
    bool isAnythingNew = false;
    for (const auto& [familyId, storedGuids] : getFamilyMgr(doc)->getLoadedFamilyCorrespondence()) {
        auto* family = doc->getElementAs<FamilyBase>(familyId);
        ADocument* contentDoc = family && family->getFamilyDocument() ? openContentDocument(doc, family) : nullptr;
        // The check works on a copy of the stored list, and the manager is opened for writing only
        // if something was added.
        Arr<GUIDvalue> guids = storedGuids;
        if (!contentDoc ||
            !addMissingContentDocCopies(doc, contentDoc, family->getFamilyDocument()->getGUID(), &guids, family, {}))
            continue;
        getFamilyMgrForWrite(doc)->setLoadedFamilyGUIDs(familyId, guids);
        isAnythingNew = true;
    }
    return isAnythingNew;
}
