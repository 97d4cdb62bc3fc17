// Copying elements within a document and to others, including the content documents of families.
#include "DependentElement.h"
#include "FamilyStandIns.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// Runs the work in one transaction, so that one undo takes all of it back. A failed commit is
// recorded by EXPECT_EQ but doesn't stop the calling test.
void change(ADocument& doc, const std::function<void()>& work) {
    Transaction transaction({}, &doc, "Change");
    work();
    EXPECT_EQ(Err_Success, transaction.commit());
}

DependentElement* get(const ADocument& doc, ElementId id) { return doc.getElementAs<DependentElement>(id); }

// Sets the partial parents before the element is handed to the document, so that its references
// are complete when it is added. Needs an open transaction on the document.
ElementId add(ADocument& doc, const kvo::Set<ElementId>& partialParents = {}) {
    auto* element = new DependentElement(&doc);
    element->m_partial = partialParents;
    return doc.addElement(element);
}

using IdMap = kvo::Map<ElementId, ElementId>;

// Works in two stages: the source elements are first turned into cores, then all cores are added
// to the target in one transaction. They share one map from source ids to target ids, which is
// returned and also covers elements that a core brings along, such as the pattern of a material.
IdMap copyPackages(ADocument& source, ADocument& target, const std::vector<const Element*>& elements) {
    kvo::Set<ElementId> skipped;
    OwnerArr<ElemXCopyCore> cores;
    for (const Element* element : elements)
        EXPECT_TRUE(ElemXCopyCoreAdder::addCores(&source, element, nullptr, &skipped, &cores));
    IdMap map;
    change(target, [&] {
        for (ElemXCopyCore* core : cores)
            core->addElemToADoc(&target, &map);
    });
    return map;
}

}  // namespace

// Within one document, a reference to an element that is copied too has to lead to the copy, while
// a reference to any other element stays valid and is kept.
TEST(Copying, CopiesInPlaceKeepReferencesToUncopiedElements) {
    ADocument doc;
    ElementId outside, a, b;
    change(doc, [&] {
        outside = add(doc);
        a = add(doc);
        b = add(doc, {a, outside});
    });
    IdMap map;
    // The list names b before a although b refers to a. The ids checked below show that a is still
    // copied first, whatever the order of the list.
    change(doc, [&] { EXPECT_EQ(Err_Success, copyElementsInPlace(&doc, nullptr, {b, a}, &map)); });
    ASSERT_EQ(2u, map.size());
    EXPECT_LT(map[a], map[b]);
    // Of the two references of b, only the one to a is redirected, because outside has no entry in
    // the map.
    EXPECT_EQ((kvo::Set<ElementId>{outside, map[a]}), get(doc, map[b])->m_partial);
    doc.getTransactions().undo();
    // Only the originals outside, a and b are left, so one undo removes both copies.
    EXPECT_EQ(3u, doc.getAllElementIds().size());
}

// In another document a reference survives only if the map leads to a counterpart there. Here left
// is neither passed nor mapped, while mapped is passed but already has a counterpart.
TEST(Copying, CopiesToAnotherDocumentDropMissingReferences) {
    ADocument source, target;
    ElementId left, mapped, a, b;
    change(source, [&] {
        left = add(source);
        mapped = add(source);
        a = add(source, {left, mapped});
        // Leaves a gap between the ids of a and b in the source. Their copies get adjacent ids
        // nevertheless, so ids are assigned anew in the target and not shifted by a fixed amount.
        add(source);
        b = add(source, {a});
    });
    get(source, left)->m_elevation = 5;
    ElementId counterpart;
    change(target, [&] { counterpart = add(target); });
    // An entry made beforehand tells the copying to use that element instead of adding another
    // copy of mapped.
    IdMap map{{mapped, counterpart}};
    change(target, [&] {
        EXPECT_EQ(Err_Success,
                  XDocCopyFamElems::go(&source, {mapped, a, b}, ElementId(), &map, &target, false, nullptr));
    });
    // The entry for mapped was there before, and a and b were added. There is none for left.
    ASSERT_EQ(3u, map.size());
    EXPECT_EQ(map[a].getInt() + 1, map[b].getInt());
    // The reference to mapped now leads to counterpart, and the one to left is gone.
    // DependentElement::updateForDeletion removes it and takes over the elevation of 5 from left,
    // just as if left had been deleted.
    EXPECT_EQ((kvo::Set<ElementId>{counterpart}), get(target, map[a])->m_partial);
    EXPECT_EQ(5, get(target, map[a])->m_elevation);  // it was notified while the missing element could still be read
    EXPECT_EQ((kvo::Set<ElementId>{map[a]}), get(target, map[b])->m_partial);
    EXPECT_EQ(&target, get(target, map[b])->getDocument());
    // Dropping and redirecting references must happen in the copies alone, so the original still
    // refers to both of its partial parents.
    EXPECT_EQ((kvo::Set<ElementId>{left, mapped}), get(source, a)->m_partial);
}

// Passing the family alone has to bring its member and the material to which the member refers,
// and the mapping between the family and its content document has to follow the new ids.
TEST(Copying, CopiedFamilyKeepsItsMembersAndContentMapping) {
    ADocument source, target;
    ElementId material, familyId, member, other;
    // Takes the first id in the target, so that the copy of the material can't have the same id as
    // the material by accident.
    change(target, [&] { add(target); });
    change(source, [&] {
        material = source.addElement(new MaterialElem(&source, "Oak"));
        other = add(source);
        auto* family = new FamilyBase(&source);
        familyId = source.addElement(family);
        member = add(source, {material});
        // Membership is recorded by id, so both the family and the member have to be in the
        // document before this call.
        addNewElementToFamily(&source, family, member);
        // Ids of the content document must not be mistaken for elements of this document.
        family->acquireFamilyDocument(new FamilyDocument(GUIDvalue::createNew()));
        // Keys are ids in the content document and values are ids in this document. The key member
        // only happens to be the same number as an element here, which is what makes a wrong
        // translation visible.
        family->getFamilyDocumentFW()->setSmall2BigMap(&source, {{member, material}, {other, member}});
    });
    IdMap map;
    change(target, [&] {
        EXPECT_EQ(Err_Success, XDocCopyFamElems::go(&source, {familyId}, ElementId(), &map, &target, true, nullptr));
    });
    // The family, its member and the material are mapped. The element other is mentioned only as a
    // key and therefore stays behind.
    ASSERT_EQ(3u, map.size());
    const auto* copy = target.getElementAs<FamilyBase>(map[familyId]);
    // Membership is stored on both sides, in the member's family id and in the family's set of
    // elements, and both must refer to the copies.
    EXPECT_EQ(copy->getId(), get(target, map[member])->getFamilyId());
    EXPECT_TRUE(copy->containsElementId(map[member]));
    // Only the values are translated: the entry from member to material becomes one from member to
    // the copy of the material. Had the keys been translated as well, member would have turned
    // into map[member].
    EXPECT_EQ((IdMap{{member, map[material]}, {other, map[member]}}), copy->getFamilyDocument()->getSmall2BigMap());
}

// Copies an element called Oak into a document that already has one of that name and into a
// document that is empty. The first must use its own Oak, the second must get a new one.
TEST(Copying, ExistingElementsWithTheSameNameAreReused) {
    using Make = std::function<Element*(ADocument*, const char*)>;
    // Makes elements that differ only in their names, so that the name alone decides whether an
    // existing one fits.
    const Make makers[] = {
        [](ADocument* doc, const char* name) { return new MaterialElem(doc, name); },
        [](ADocument* doc, const char* name) {
            return new Level(doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(), XYZ(9, 0, 0), name, 1);
        },
    };
    for (const Make& make : makers) {
        ADocument source, with, without;
        ElementId oak, ownOak;
        change(source, [&] { oak = source.addElement(make(&source, "Oak")); });
        change(with, [&] {
            // Comes before Oak, so that simply taking the first element of the same class would
            // give the wrong result.
            with.addElement(make(&with, "Pine"));
            ownOak = with.addElement(make(&with, "Oak"));
        });
        for (ADocument* target : {&with, &without}) {
            kvo::Set<ElementId> skipped;
            OwnerArr<ElemXCopyCore> cores;
            // Cores are made anew for each target, because the array that owns them lives for one
            // pass only.
            ASSERT_TRUE(ElemXCopyCoreAdder::addCores(&source, source.getElement(oak), nullptr, &skipped, &cores));
            const size_t numBefore = target->getAllElementIds().size();
            IdMap map;
            change(*target, [&] { cores[0]->addElemToADoc(target, &map); });
            AString name;
            EXPECT_EQ("Oak", target->getElement(map[oak])->getName(&name));
            EXPECT_EQ(target == &with, map[oak] == ownOak);
            // The comparison counts as 0 or 1. The document with an Oak stays at 2 elements, and
            // the empty one grows from 0 to 1.
            EXPECT_EQ(numBefore + (target == &without), target->getAllElementIds().size());
        }
    }
}

// Each row makes one element in the source and one of the same name in the target, and says
// whether copying the first may use the second. Besides the name, the kind of pattern, the parent
// category and the membership in a family matter.
TEST(Copying, ElementsMatchingOnlyByNameAreNotReused) {
    using Make = std::function<Element*(ADocument*)>;
    const auto pattern = [](bool isModelPattern) {
        return [=](ADocument* doc) { return new FillPatternElement(doc, "Brick", false, isModelPattern); };
    };
    const auto glass = [](ElementId categoryId) {
        return [=](ADocument* doc) { return new CategoryElem(doc, "Glass", categoryId); };
    };
    // The parent is added first, because its id is needed to construct the category below it. That
    // id differs between the documents, so the parents can only be matched by what they are and
    // not by their ids.
    const auto glassBelow = [](const char* name) {
        return [=](ADocument* doc) {
            return new CategoryElem(doc, "Glass", doc->addElement(new CategoryElem(doc, name, OST_Doors)));
        };
    };
    const Make oak = [](ADocument* doc) { return new MaterialElem(doc, "Oak"); };
    // The material has to be added here already, since it can only join the family by its id. It
    // is the one maker that returns an element belonging to a family.
    const Make oakOfAFamily = [](ADocument* doc) {
        auto* family = new FamilyBase(doc);
        doc->addElement(family);
        auto* material = new MaterialElem(doc, "Oak");
        addNewElementToFamily(doc, family, doc->addElement(material));
        return material;
    };
    const struct {
        Make here, there;
        bool isUsed;
    } rows[] = {
        {pattern(true), pattern(true), true},
        {pattern(true), pattern(false), false},
        {glass(OST_Doors), glass(OST_Doors), true},
        {glass(OST_Doors), glass(OST_Windows), false},
        {glassBelow("Panel"), glassBelow("Panel"), true},
        {glassBelow("Panel"), glassBelow("Frame"), false},
        {oak, oakOfAFamily, false},
    };
    for (const auto& row : rows) {
        ADocument source, target;
        Element *original = nullptr, *other = nullptr;
        const auto make = [](ADocument& doc, const Make& work) {
            Element* made = work(&doc);
            // Some makers have added their element themselves. An element without a valid id isn't
            // in the document yet, and adding one twice has to be avoided.
            if (!made->getId().isValid())
                doc.addElement(made);
            return made;
        };
        change(source, [&] {
            add(source);  // so that equal ids can't match by accident
            original = make(source, row.here);
        });
        change(target, [&] { other = make(target, row.there); });
        const IdMap map = copyPackages(source, target, {original});
        // The original has an entry in the map whether or not the other element is used, otherwise
        // at() would fail. The pointer difference gives the index of the row.
        EXPECT_EQ(row.isUsed, map.at(original->getId()) == other->getId()) << "row " << &row - rows;
    }
}

// A type in a family that is itself a member of another family must not stand in for a type of the
// same name in an independent family.
TEST(Copying, TypesOfNestedFamiliesAreNotReused) {
    ADocument source, target;
    const auto makeType = [](ADocument& doc, bool isNested) {
        auto* family = new FamilyStandIn(&doc);
        doc.addElement(family);
        // Nesting is the only difference between the two kinds of type: the family becomes a
        // member of an outer one, while the name and everything else stay the same.
        if (isNested) {
            auto* outer = new FamilyStandIn(&doc);
            doc.addElement(outer);
            addNewElementToFamily(&doc, outer, family->getId());
        }
        return doc.addElement(new TypeStandIn(&doc, family->getId(), "Round"));
    };
    ElementId type, nested, own;
    change(source, [&] { type = makeType(source, false); });
    change(target, [&] { nested = makeType(target, true); });
    // An invalid id means that nothing suitable was found, although the target has a type called
    // Round.
    EXPECT_EQ(ElementId(), findCounterpart(target, *source.getElement(type)));
    change(target, [&] { own = makeType(target, false); });
    // The nested type is still there and was added first, so the search has to pass over it and go
    // on.
    EXPECT_EQ(own, findCounterpart(target, *source.getElement(type)));
}

// What a material refers to is copied along with it, but must not be left over in the target when
// an existing material is used instead.
TEST(Copying, CopiedMaterialBringsItsPatternOnlyIfNew) {
    ADocument source, with, without;
    auto* material = new MaterialElem(&source, "Oak");
    change(source, [&] {
        source.addElement(material);
        material->setCutPatternId(source.addElement(new FillPatternElement(&source, "Grain", false)));
    });
    change(with, [&] { with.addElement(new MaterialElem(&with, "Oak")); });
    // Only the material is passed, so the entry for the pattern in the map comes from the
    // material's own package.
    IdMap map = copyPackages(source, without, {material});
    EXPECT_EQ(map[material->getCutPatternId()],
              without.getElementAs<MaterialElem>(map[material->getId()])->getCutPatternId());
    EXPECT_EQ(2u, without.getAllElementIds().size());
    copyPackages(source, with, {material});
    // The target's Oak is used, so neither a second material nor the pattern Grain is added.
    EXPECT_EQ(1u, with.getAllElementIds().size());
}

// The element refers to others in three ways: by the value of a parameter, by the parameter that
// holds its text, and by its category. Each has its own result when the referenced element isn't
// copied.
TEST(Copying, ParameterValuesAreCopiedWithReferencedElements) {
    ADocument source, alone, complete;
    ElementId oak, mark, element, subcategory;
    change(source, [&] {
        oak = source.addElement(new MaterialElem(&source, "Oak"));
        mark = source.addElement(new ParamElemExternal(&source, GUIDvalue::createNew()));
        subcategory = source.addElement(new CategoryElem(&source, "Glass", OST_Doors));
        element = add(source);
        source.getElement(element)->setCategoryId(subcategory);
        source.getElement(element)->addParamElementId(ElementId(-1002), oak);
        source.getElement(element)->addParamAString(mark, "A12");
    });
    // Two targets are used, because the copies left by the first pass could otherwise serve as
    // counterparts in the second.
    for (ADocument* target : {&alone, &complete}) {
        const bool withParents = target == &complete;
        IdMap map;
        change(*target,
               [&] { XDocCopyFamElems::go(&source, {element}, ElementId(), &map, target, withParents, nullptr); });
        const Element* copy = target->getElement(map[element]);
        // The value stays in place but becomes an invalid id when the material isn't copied. It is
        // dereferenced without a check, so the parameter itself must exist in both cases.
        EXPECT_EQ(withParents ? map.at(oak) : ElementId(), *copy->getElementIdParams().getParam(ElementId(-1002)));
        // A text is kept only together with the element that defines its parameter. Without it,
        // the whole value is dropped.
        EXPECT_EQ(withParents, copy->getAStringParams().size() == 1);
        // Without its subcategory, the copy falls back to the parent category. OST_Doors is built
        // in and therefore needs no entry in the map.
        EXPECT_EQ(withParents ? map.at(subcategory) : ElementId(OST_Doors), copy->getCategoryId());
    }
}

// Replaces one element by another in the references of a third, and checks that undo restores the
// old reference.
TEST(Copying, SubstitutionUpdatesReferencesToAnElement) {
    ADocument doc;
    ElementId before, after, user;
    change(doc, [&] {
        before = add(doc);
        after = add(doc);
        user = add(doc, {before});
        // The manager has to be attached to the document first, since the lookup below finds it
        // there by its type.
        AppInfo::addAppInfo(&doc, new SubstitutionManager(&doc));
    });
    auto* manager = static_cast<SubstitutionManager*>(AppInfo::getAppInfoFW(&doc, AppInfoType::SubstitutionManager));
    change(doc, [&] { EXPECT_EQ(Err_Success, manager->substituteAtRuntime({before}, {after}, nullptr, nullptr, 1)); });
    EXPECT_EQ((kvo::Set<ElementId>{after}), get(doc, user)->m_partial);
    doc.getTransactions().undo();
    EXPECT_EQ((kvo::Set<ElementId>{before}), get(doc, user)->m_partial);
}

// All replacements of one call have to apply at once. If a became b and b then became a, one after
// the other, the first reference would end up where it started.
TEST(Copying, ElementsCanBeSubstitutedSimultaneously) {
    ADocument doc;
    ElementId a, b, c, ofA, ofAll;
    change(doc, [&] {
        AppInfo::addAppInfo(&doc, new SubstitutionManager(&doc));
        for (ElementId* id : {&a, &b, &c})
            *id = add(doc);
        ofA = add(doc, {a});
        // No weights used below add up to the threshold of 9 set here: the largest sum is 1 + 2 +
        // 3 = 6.
        ofAll = add(doc);
        get(doc, ofAll)->m_threshold = 9;
    });
    const struct {
        // The two lists are read in pairs. In the first row a and b swap, so the weights a 1, b 2,
        // c 3 become b 1, a 2, c 3. In the last row all three move on by one, which gives b 1, c
        // 2, a 3.
        Arr<ElementId> before, after;
        ElementId afterA;
        kvo::Map<ElementId, int> weights;
    } rows[] = {
        {{a, b}, {b, a}, b, {{b, 1}, {a, 2}, {c, 3}}},
        {{a, b}, {b, c}, b, {{b, 1}, {c, 2}}},
        {{a, b, c}, {b, c, a}, b, {{b, 1}, {c, 2}, {a, 3}}},
    };
    for (const auto& row : rows) {
        change(doc, [&] {
            get(doc, ofAll)->preTouch();
            get(doc, ofAll)->m_weights = {{a, 1}, {b, 2}};
            // The second row turns b into c and expects two weights. It must start without c, or
            // two entries would end up under the same key.
            if (row.weights.size() == 3)
                get(doc, ofAll)->m_weights[c] = 3;
            auto* manager =
                static_cast<SubstitutionManager*>(AppInfo::getAppInfoFW(&doc, AppInfoType::SubstitutionManager));
            EXPECT_EQ(Err_Success, manager->substituteAtRuntime(row.before, row.after, nullptr, nullptr, 1));
        });
        EXPECT_EQ(kvo::Set<ElementId>{row.afterA}, get(doc, ofA)->m_partial) << "row " << &row - rows;
        EXPECT_EQ(row.weights, get(doc, ofAll)->m_weights) << "row " << &row - rows;
        // Restores the references to a and the old weights, so that each row starts from the same
        // state.
        doc.getTransactions().undo();
    }
}

// A content document has no undo steps of its own here: dropping, undoing and redoing a
// transaction of the project has to change both documents together.
TEST(ContentDocuments, ContentDocumentsAreUndoneWithTheProject) {
    ADocument project;
    ElementId inProject, inside;
    Owner<ADocument> made(new ADocument);
    change(*made, [&] { inside = add(*made); });
    // Isn't attached to a family. It supplies the GUID under which the content document is stored
    // and gives access to the atoms collected for it.
    FamilyDocument record(GUIDvalue("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7C01"));
    change(project, [&] {
        inProject = add(project);
        project.getContentTable()->add(record.getGUID(), std::move(made));
    });
    ADocument* small = ContentDocAccessorMutable(&project, record.getGUID()).getContentDoc();
    ASSERT_NE(nullptr, small);
    EXPECT_EQ(&project, small->getMainDocument());

    // Needs an open transaction on the project. The driven transaction has to start before
    // preTouch is called, because the element inside belongs to the content document, which needs
    // a transaction too.
    const auto raiseBoth = [&] {
        FamilyDocument::startDrivenTransactionIfNeeded(&project, small, "Raise");
        for (DependentElement* element : {get(project, inProject), get(*small, inside)}) {
            element->preTouch();
            element->m_elevation += 1;
            element->markAtomTouched(12);
        }
    };
    // Looks both elements up again on each call, so no pointer has to outlive an undo or redo.
    const auto elevations = [&] {
        return std::make_pair(get(project, inProject)->m_elevation, get(*small, inside)->m_elevation);
    };
    {
        // Ends without a commit, which must roll back both documents and leave no collected atoms
        // behind.
        Transaction transaction({}, &project, "Dropped");
        raiseBoth();
    }
    EXPECT_EQ(std::make_pair(0.0, 0.0), elevations());
    EXPECT_TRUE(record.getCollectedAtoms(&project).empty());
    change(project, raiseBoth);
    EXPECT_EQ(std::make_pair(1.0, 1.0), elevations());
    // The committed change of the inner element is known to the project under its atom and its id
    // in the content document.
    EXPECT_EQ(1u, record.getCollectedAtoms(&project).count(Atom(12, inside)));
    project.getTransactions().undo();
    EXPECT_EQ(std::make_pair(0.0, 0.0), elevations());
    project.getTransactions().redo();
    EXPECT_EQ(std::make_pair(1.0, 1.0), elevations());

    // Gives access to a separate copy of the content document. The elevation of 9 written to it
    // must not reach the stored one.
    ContentDocAccessorTransient transient(&project, record.getGUID());
    get(*transient.getContentDoc(), inside)->m_elevation = 9;
    EXPECT_EQ(std::make_pair(1.0, 1.0), elevations());

    change(project, [&] { project.getContentTable()->remove(record.getGUID()); });
    EXPECT_EQ(nullptr, project.getContentTable()->getDocument(record.getGUID()));
    project.getTransactions().undo();
    // The same object comes back, so a removed content document has to stay alive as long as its
    // removal can be undone.
    EXPECT_EQ(small, project.getContentTable()->getDocument(record.getGUID()));
}

// The project and the family file both store a content document under the same GUID. Copying from
// one to the other must give the copy a new GUID instead of letting two families use one document.
TEST(ContentDocuments, CopiedFamiliesNeverShareAContentDocument) {
    const GUIDvalue guid("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7C02");
    ADocument project, familyFile;
    ElementId nested;
    // Each pass overwrites nested, so it ends up as the id of the family in familyFile, which is
    // where it is used below.
    for (ADocument* doc : {&project, &familyFile})
        change(*doc, [&] {
            auto* family = new FamilyBase(doc);
            nested = doc->addElement(family);
            family->acquireFamilyDocument(new FamilyDocument(guid));
            doc->getContentTable()->add(guid, Owner<ADocument>(new ADocument));
        });
    Arr<GUIDvalue> guids;
    change(project, [&] {
        // The copying changes both documents, as it adds to the project and gives the family in
        // the file a new GUID. Both therefore need an open transaction.
        change(familyFile, [&] {
            CopyRelatedContentDocs copy(&project, &familyFile, false);
            copy.guids = &guids;
            EXPECT_EQ(Err_Success, copy.exec());
        });
    });
    ASSERT_EQ(1, guids.size());
    EXPECT_NE(guid, guids[0]);
    EXPECT_EQ(2u, project.getContentTable()->getGUIDs().size());
    // The family has to follow its content document to the new GUID, or it would still refer to
    // the one that was already in the project.
    EXPECT_EQ(guids[0], familyFile.getElementAs<FamilyBase>(nested)->getFamilyDocument()->getGUID());
    project.getTransactions().undo();
    EXPECT_EQ(1u, project.getContentTable()->getGUIDs().size());
}
