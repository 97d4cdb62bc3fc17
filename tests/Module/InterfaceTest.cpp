// The module's interface object, as used by the host.
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Loading/CorruptFamilyFailure.h"
#include "Ostrel/ReportSinks.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilySurrogate.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/SketchPlaneInfo.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Joins GoogleTest's fixture with FamilyWorld, which brings the document and the family that the
// tests change. GoogleTest builds a new fixture object for each test, so one test's changes to
// `doc` don't reach the next. `module` comes from getInstance() and isn't deleted here.
struct InterfaceTest : testing::Test, FamilyWorld {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
};

TEST_F(InterfaceTest, HostAccessesFamiliesWithoutKnowingTheirClass) {
    FamilySymbol* type = add(module->createSymbol(family));
    EXPECT_TRUE(module->isFamily(family));
    EXPECT_FALSE(module->isFamily(type));
    // A type is an element but no family, so the module answers with null instead of making a type
    // of it.
    EXPECT_EQ(module->createSymbol(type), nullptr);
    EXPECT_EQ(module->getFamilyIdOfType(&doc, ElemRecAccess(type)), family->getId());
    // The reverse mix-up, a family where a type is expected, yields the invalid id.
    EXPECT_EQ(module->getFamilyIdOfType(&doc, ElemRecAccess(family)), ElementId());
    {
        // The returned guard must be held in a variable. The flag is cleared when it leaves this
        // block, so a discarded temporary would end the state before the next line could see it.
        const auto regenerating = family->setInFamilyRegen(true);
        EXPECT_TRUE(module->inFamilyRegen(family));
    }
    EXPECT_FALSE(module->inFamilyRegen(family));
}

TEST_F(InterfaceTest, PlaceholdersUseTheOwnerFamilyByDefault) {
    makeFamilyDocument();
    // An invalid owner id stands for the document's own family. That it is the same list is seen
    // below, where ids added with `owner` are read back with the family's real id.
    const ElementId owner;
    module->addDummyRefId(&doc, family->getId(), owner);
    module->addDummyRefId(&doc, ElementId(9), owner);
    EXPECT_TRUE(module->isDummyRefId(&doc, ElementId(9), owner));
    // Indexes count from zero in the order of adding: 0 is the family's id, 1 is 9. Index 2 is
    // past the end and gives the invalid id.
    EXPECT_EQ(module->getDummyRefId(&doc, family->getId(), 1), ElementId(9));
    EXPECT_EQ(module->getDummyRefId(&doc, family->getId(), 2), ElementId());
    module->removeDummyRefId(&doc, ElementId(9), owner);
    // The set starts with an unrelated id to show that the call replaces the content instead of
    // adding to it.
    kvo::Set<ElementId> ids{ElementId(1)};
    module->getDummyRefIds(&doc, owner, &ids);
    EXPECT_EQ(ids, kvo::Set<ElementId>{family->getId()});

    ElementId category;
    module->getFamilyHostCategory(&doc, family->getId(), &category);
    EXPECT_EQ(category, family->getCategoryId());
    // `category` still holds the valid answer of the first call, so the next check proves that a
    // failed search resets the output.
    module->getFamilyHostCategory(&doc, ElementId(999), &category);
    EXPECT_EQ(category, ElementId());
    EXPECT_TRUE(claimReport("getFamilyHostCategory: family not found"));
}

TEST_F(InterfaceTest, SharedParametersOfLoadedFamiliesAreCollectedByCategory) {
    auto* shared = add(new ParamElemExternal(&doc, GUIDvalue("00000000-0000-0000-0000-000000000001")));
    shared->acquireParamDef(new ParamDefValue(shared->getId()));
    shared->getParamDefForWrite()->setName_("Clearance");
    family->setFamilyCategoryId(OST_Doors);
    family->addUserParam(shared->getId(), 1.0);
    // A built-in parameter beside the shared one. It must not turn up in the result, because it
    // has no external definition.
    family->addUserParam(DOOR_WIDTH, 1.0);
    kvo::Set<ElementId> found;
    module->collectLoadedFamilyExternalParamIds(&doc, {OST_Doors}, &found);
    EXPECT_TRUE(found.empty()) << "nothing is loaded";
    // Having the category and the parameter is not enough: the family counts as loaded once the
    // manager has its id. The same query then finds nothing for windows and one parameter for
    // doors.
    getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
    module->collectLoadedFamilyExternalParamIds(&doc, {OST_Windows}, &found);
    EXPECT_TRUE(found.empty());
    module->collectLoadedFamilyExternalParamIds(&doc, {OST_Doors}, &found);
    EXPECT_EQ(found, kvo::Set<ElementId>{shared->getId()});
}

TEST_F(InterfaceTest, OnlyDocumentWideElementsAreSharedByFamilies) {
    EXPECT_TRUE(module->isElementAllowedInFamily(add(new ParamElemExternal(&doc, GUIDvalue())), &doc));
    EXPECT_FALSE(module->isElementAllowedInFamily(family, &doc));
    EXPECT_FALSE(module->isElementAllowedInFamily(nullptr, &doc));

    auto* view = add(new DBViewProject(&doc));
    auto* plane = add(new SketchPlane(&doc, Owner<PlaneRef>(new DummyPlaneRef(Trf())), ElementId()));
    EXPECT_FALSE(module->isElementAllowedInFamily(plane, &doc));
    // The same plane is refused before this line and accepted after it. What decides is that it is
    // now the current sketch plane of a view, not its class.
    getOrCreateSketchPlaneInfo(&doc)->setCurSPId(view, plane->getId());
    EXPECT_TRUE(module->isElementAllowedInFamily(plane, &doc)) << "a view draws in it";

    FamilyMgr* manager = getOrCreateFamilyMgr(&doc);
    // The manager's answer for one and the same family depends on the kind of document, so this
    // must be asked before makeFamilyDocument().
    EXPECT_TRUE(manager->filterElement(family, &doc)) << "a project";
    makeFamilyDocument();
    EXPECT_FALSE(manager->filterElement(family, &doc)) << "a family document";
}

TEST_F(InterfaceTest, MissingSurrogatesAreRecreated) {
    // No element has this id, so the reference dangles. The repair must create a surrogate, store
    // its id in the family and name it after the family.
    family->setSurrogateId(ElementId(999));
    module->fixFamilySurrogateIds(&doc);
    const auto* surrogate = doc.getElementAs<FamilySurrogate>(family->getSurrogateId());
    ASSERT_TRUE(surrogate);
    EXPECT_EQ(surrogate->getName(), "Door");
}

TEST_F(InterfaceTest, CorruptFamiliesAreListedAndOfferedForDeletion) {
    // With nothing but an unknown id there is no family to list, so nothing is posted and the
    // answer is false.
    EXPECT_FALSE(postCorruptFamilyFailure(&doc, {ElementId(999)}, "Upgrade failed."));
    Family* other = add(new Family(&doc));
    other->setName("Window");
    const ElementId ids[] = {family->getId(), other->getId()};
    change([&] {
        family->setIsUserCreated(false);
        // The unknown id is skipped as long as other families remain. Both of them share a single
        // failure, which is read after the change has ended.
        EXPECT_TRUE(postCorruptFamilyFailure(&doc, {ids[0], ids[1], ElementId(999)}, "Upgrade failed."));
    });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("\n- Door\n- Window"));
}

TEST_F(InterfaceTest, InPlaceFamilyContentMovesToItsInstance) {
    FamilySymbol* type = add(family->createSymbol());
    // The plane runs along x = 2. The instance turns by 90 degrees, (x, y) to (-y, x), and shifts
    // by (10, -10), so the plane ends up at y = 2 - 10 = -8 with its normal along y.
    RefPlane* plane = add(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {2, -5, 0}, {2, 5, 0}));
    FamilyInstance* instance = nullptr;
    change([&] {
        XYZ at(10, -10, 0);
        const XYZ quarterTurn(0, 1, 0);
        // Puts the plane into the family's content, which is what transformFamilyContents() moves.
        addNewElementToFamily(&doc, family, plane->getId());
        instance = FamilyInstance::create(&doc, at.data(), type->getId(), quarterTurn.data());
        doc.addElement(instance);
    });
    const auto transform = [&] { change([&] { module->transformFamilyContents(&doc, instance->getId()); }); };
    transform();
    EXPECT_TRUE(claimReport("Not an in place family?"));
    change([&] {
        // With this first obstacle gone, the next refusal can come from the mirrored instance
        // alone. The plane must still be at x = 2 after it.
        family->setInPlace(true);
        instance->setFlippedX(true);
    });
    transform();
    EXPECT_TRUE(claimReport("Can't handle mirrored instances"));
    EXPECT_NEAR(plane->getOrigin().x, 2.0, 1e-9);
    change([&] { instance->setFlippedX(false); });

    for (int time = 0; time < 2; ++time) {  // the second call has nothing to do
        transform();
        EXPECT_TRUE(instance->getTrf().isIdentity());
        EXPECT_NEAR(plane->getOrigin().y, -8.0, 1e-9);
        EXPECT_TRUE(vecsAreParallel(plane->getNrmVec(), {0, 1, 0}));
    }
    // One undo must bring the plane back to x = 2, so the second call, which found an identity
    // transform, can't have left an undo step of its own.
    undo();
    EXPECT_NEAR(plane->getOrigin().x, 2.0, 1e-9);
}

}  // namespace
