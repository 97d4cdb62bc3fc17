// Which elements and content documents belong to a copied family, and which stay with others.
#include "DependentElement.h"
#include "FamilyStandIns.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <gtest/gtest.h>

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

class CopiedFamilies : public testing::Test, protected DependentElements {
protected:
    // Like the other functions that add something, this must be called within change.
    static FamilyStandIn* addFamily(ADocument& doc) {
        auto* family = new FamilyStandIn(&doc);
        doc.addElement(family);
        return family;
    }
    static ElementId addMember(ADocument& doc, FamilyBase* family) {
        const ElementId id = add(doc, 0);
        addNewElementToFamily(&doc, family, id);
        return id;
    }
    // A family whose content document holds one element, with id 1.
    static FamilyStandIn* addSeparatedFamily(ADocument& doc) {
        FamilyStandIn* family = addFamily(doc);
        // The content is a document of its own, filled in its own change before the table takes it
        // over. The family knows it by GUID only, so the table must use the GUID of the family's
        // document, or getContent would not find it.
        Owner<ADocument> content(new ADocument);
        change(*content, [&] { add(*content, 0); });
        family->acquireFamilyDocument(new FamilyDocument(GUIDvalue::createNew()));
        doc.getContentTable()->add(family->getFamilyDocument()->getGUID(), std::move(content));
        return family;
    }
    static ADocument* getContent(ADocument& doc, const FamilyBase* family) {
        return doc.getContentTable()->getDocument(family->getFamilyDocument()->getGUID());
    }
    static FamilyBase* copyInPlace(ADocument& doc, const FamilyBase* family) {
        // Filled with pairs of original and copy, which is how the copy is found afterwards.
        IdMap map;
        change(doc, [&] { EXPECT_EQ(Err_Success, copyElementsInPlace(&doc, nullptr, {family->getId()}, &map)); });
        return doc.getElementAs<FamilyBase>(map[family->getId()]);
    }
    // Entries passed in the map tell which existing elements of the target stand for elements of
    // the source. The map is taken by value, as copying adds its own entries to it.
    static FamilyBase* copyTo(ADocument& target, ADocument& source, const FamilyBase* family, IdMap map = {}) {
        change(target, [&] {
            XDocCopyFamElems::go(&source, {family->getId()}, ElementId(), &map, &target, false, nullptr);
            // Follows the copying of the elements in the same change, since the content documents
            // to copy are those of families that the target now has.
            EXPECT_EQ(Err_Success, CopyRelatedContentDocs(&target, &source, true).exec());
        });
        return target.getElementAs<FamilyBase>(map[family->getId()]);
    }
    static void raiseContent(ADocument& doc, const FamilyBase* family) {
        change(doc, [&] {
            ADocument* content = getContent(doc, family);
            // The content has its own transactions. This one is tied to the change of the host
            // document, so that undoing the change also restores the content.
            FamilyDocument::startDrivenTransactionIfNeeded(&doc, content, "Raise");
            auto* element = content->getElementAs<DependentElement>(ElementId(1));
            // Must come before the write, so that the old elevation can be restored.
            element->preTouch();
            // Adds instead of assigning, so a document shared by two copies shows up: raised
            // through both, it would be at 14 and not at 7.
            element->m_elevation += 7;
        });
    }
};

}  // namespace

TEST_F(CopiedFamilies, DeletingACopiedFamilyKeepsForeignElements) {
    ADocument project, file;
    FamilyStandIn* family = nullptr;
    ElementId member, ofProject;
    // Both documents are filled in the same order, so their elements have the same ids. The
    // variables end up with those of the project, and the family can still be used to name the one
    // in the file.
    for (ADocument* doc : {&file, &project})
        change(*doc, [&] {
            ofProject = add(*doc, 0);
            family = addFamily(*doc);
            member = addMember(*doc, family);
        });
    // In the second copy, the member is mapped to the project's element.
    FamilyBase* copies[] = {copyInPlace(project, family), copyTo(project, file, family, {{member, ofProject}})};
    // The first copy has a copied member of its own. The second refers to an element that was
    // there before, which does not become its member.
    EXPECT_EQ(1, copies[0]->getContents().size());
    EXPECT_EQ(0, copies[1]->getContents().size());
    for (FamilyBase* copy : copies)
        change(project, [&] { project.deleteElementAndChildren(copy->getId()); });
    // What remains is the project's own element, the original family and its member. Deleting the
    // second copy must not take the project's element along.
    EXPECT_EQ(3u, project.getAllElementIds().size());
    EXPECT_TRUE(family->containsElementId(member));
}

TEST_F(CopiedFamilies, CopiedFamilyMembersKeepTheirIndices) {
    ADocument source, target;
    FamilyStandIn *family = nullptr, *other = nullptr;
    ElementId first, second;
    change(source, [&] {
        family = addFamily(source);
        first = addMember(source, family);
        second = addMember(source, family);
    });
    change(target, [&] { other = addFamily(target); });
    IdMap map;
    // Two separate calls with one map, by which the second finds the copied family that the member
    // belongs to.
    for (ElementId id : {family->getId(), second})
        change(target, [&] { XDocCopyFamElems::go(&source, {id}, ElementId(), &map, &target, false, nullptr); });
    // A new map, so that the member's earlier copy is not taken for the one wanted here. The id of
    // the other family is given explicitly.
    IdMap mapToOther;
    change(target,
           [&] { XDocCopyFamElems::go(&source, {second}, other->getId(), &mapToOther, &target, false, nullptr); });
    int index = 0;
    EXPECT_TRUE(target.getElementAs<FamilyBase>(map[family->getId()])->getContents().lookupIndex(map[second], &index));
    EXPECT_EQ(2, index);
    EXPECT_TRUE(other->getContents().lookupIndex(mapToOther[second], &index));
    // The index is 2 even though this family had no members before. Indices start at 1, so
    // numbering anew would give 1.
    EXPECT_EQ(2, index);
}

TEST_F(CopiedFamilies, CopiedFamiliesHaveTheirOwnDocuments) {
    ADocument project, other;
    FamilyStandIn* family = nullptr;
    change(project, [&] { family = addSeparatedFamily(project); });
    FamilyBase* there = copyTo(other, project, family);
    // Covers a copy within the project and one that returns from another document, where the GUID
    // of the original is already in use.
    FamilyBase* copies[] = {copyInPlace(project, family), copyTo(project, other, there)};
    for (FamilyBase* copy : copies)
        raiseContent(project, copy);
    // Raises a second copy in the other document, so the check of the first one there would notice
    // a shared content document.
    raiseContent(other, copyTo(other, project, family));
    EXPECT_EQ(0, elevation(*getContent(project, family), ElementId(1)));
    EXPECT_EQ(0, elevation(*getContent(other, there), ElementId(1)));
    for (FamilyBase* copy : copies)
        EXPECT_EQ(7, elevation(*getContent(project, copy), ElementId(1)));
    // Undoes all changes, including the one that added the original family, so no content document
    // may be left in the table.
    while (project.getTransactions().undo()) {
    }
    EXPECT_TRUE(project.getContentTable()->getGUIDs().empty());
}

TEST_F(CopiedFamilies, CopiesReuseOnlyDocumentsOfSharedNestedFamilies) {
    ADocument project;
    FamilyStandIn *outer = nullptr, *own = nullptr, *shared = nullptr;
    change(project, [&] { outer = addSeparatedFamily(project); });
    ADocument* content = getContent(project, outer);
    change(project, [&] {
        // The nested families are added to the content, which needs a transaction of its own
        // within that of the project.
        FamilyDocument::startDrivenTransactionIfNeeded(&project, content, "Nest");
        AppInfo::addAppInfo(content, new FamilyMgrBase(content));
        own = addSeparatedFamily(*content);
        shared = addSeparatedFamily(*content);
        shared->setShared(true);
        // Only the family that is not shared is entered as loaded, with its GUID. The copy of this
        // entry must get the new GUID.
        getFamilyMgrBaseForWrite(content)->addLoadedFamily(own->getId());
        getFamilyMgrBaseForWrite(content)->setLoadedFamilyGUIDs(own->getId(), {own->getFamilyDocument()->getGUID()});
    });
    const ADocument* copied = getContent(project, copyInPlace(project, outer));
    const auto getGUID = [&](const FamilyBase* original) {
        // Elements keep their ids when a content document is copied, so the id of the original
        // finds its copy.
        return copied->getElementAs<FamilyBase>(original->getId())->getFamilyDocument()->getGUID();
    };
    EXPECT_EQ(shared->getFamilyDocument()->getGUID(), getGUID(shared));
    EXPECT_NE(own->getFamilyDocument()->getGUID(), getGUID(own));
    EXPECT_EQ(Arr<GUIDvalue>{getGUID(own)}, getFamilyMgrBase(copied)->getLoadedFamilyCorrespondence()[own->getId()]);
}

TEST_F(CopiedFamilies, ReattachedFamilyReplacesItsContentDocument) {
    FamilyModuleStandIn module;
    ADocument project;
    FamilyStandIn* family = nullptr;
    change(project, [&] { family = addSeparatedFamily(project); });
    // A change of its own, so that a single undo takes back the new content but not the family.
    change(project, [&] {
        LoadedFamilySaver saver(&project, family->getId());
        saver.isSeparating = true;
        ProjectRef scratch;
        Owner<ADocument> saved;
        // On failure this leaves just the lambda; the checks after the change still run.
        ASSERT_EQ(Err_Success, saver.exec(scratch, true, &saved, nullptr));
        // Written directly, as the saved document is not part of the project until it is attached.
        saved->getElementAs<DependentElement>(ElementId(1))->m_elevation = 9;
        EXPECT_EQ(Err_Success, saver.attachToBigDoc(saved));
    });
    // A count of 2 would mean that the old content was left in the table beside the new one.
    EXPECT_EQ(1u, project.getContentTable()->getGUIDs().size());
    EXPECT_EQ(9, elevation(*getContent(project, family), ElementId(1)));
    project.getTransactions().undo();
    // The undo must bring back the replaced document itself, with its elevation of 0.
    EXPECT_EQ(0, elevation(*getContent(project, family), ElementId(1)));
}
