// Queries of the host on types, without knowing their class.
#include "Formex/CurveTools.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Search/SymbolPredicate.h"
#include "Types/FamilyPointLocation.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// Adds the module to LoadedBoard, whose family `table` has the two types `small` and `large`. The
// tests hand the module types, families and null in turn, because the host may not know which
// class it holds.
struct TypeInterfaceTest : LoadedBoard {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();

    // Creates an instance at (1, 2, 0) and adds it to the document. It has to be called inside
    // change(), like other edits of the document.
    FamilyInstance* place(const FamilySymbol* type) {
        XYZ at(1, 2, 0);
        return draw(FamilyInstance::create(&doc, at.data(), type->getId()));
    }
};

TEST_F(TypeInterfaceTest, TypesAreDistinguishedFromOtherElements) {
    const ElemRecAccess type(small), other(table);
    EXPECT_TRUE(module->isFamilySymbolRec(&type) && module->isFamilySymbol(small));
    EXPECT_FALSE(module->isFamilySymbolRec(&other) || module->isFamilySymbol(table) || module->isFamilySymbol(nullptr));
    EXPECT_EQ(module->getSymbolFamilyId(small), table->getId());
    EXPECT_TRUE(module->isStandAloneSymbol(small));
    EXPECT_FALSE(module->getFamilyHostTypeOfSymbol(small, 0)) << "nothing that stands in walls";

    XYZ low, high;
    EXPECT_TRUE(module->getSymbolBBoxById(&doc, small->getId(), &low, &high));
    EXPECT_NEAR(high.x - low.x, 600 * kMm, 1e-9);
    // A family has no box as a type. `high` still holds the corner of the small type, so the next
    // line shows that failure resets the output.
    EXPECT_FALSE(module->getSymbolBBoxById(&doc, table->getId(), &low, &high));
    EXPECT_EQ(high, XYZ());
    EXPECT_TRUE(claimReport("Assertion failed"));

    EXPECT_TRUE(module->getBBox(table, &low, &high));
    // Even without a type the caller gets a loop object, an empty one, and may use it without a
    // null check.
    EXPECT_EQ(module->getProfileLoop(nullptr, 3)->getNumCurves(), 0);
    EXPECT_TRUE(module->isNotFamilySymbolChecked(nullptr));
    // Three of the calls above were given null: isFamilySymbol, getProfileLoop and
    // isNotFamilySymbolChecked. The report is claimed once for each.
    for (int asked = 0; asked < 3; ++asked)
        EXPECT_TRUE(claimReport("Null pSym."));
}

TEST_F(TypeInterfaceTest, UnusedTypesAreDeactivated) {
    FamilyInstance* board = nullptr;
    change([&] { board = place(small); });
    // The mode lasts as long as this object and must be on before the call, or the lists checked
    // below would not be dumped.
    const DebugModes::ScopedDebugMode dumped{"FamSymDumpDeactivatedMasters"};
    change([&] { module->deactivateUnusedFamilySymbols(&doc); });
    // The board placed above uses the small type and keeps it active. Nothing uses the large one.
    EXPECT_TRUE(small->isActive());
    EXPECT_FALSE(module->isActiveFamilySymbol(large));
    const AString list = AString::format("deactivated symbols\n  %d\n -- non-deactivated symbols\n  %d\n",
                                         large->getId().getInt(), small->getId().getInt());
    EXPECT_TRUE(
        ReportSinks::getDumpText().contains(list + " -- child classes preventing deactivation\n  FamilyInstance\n"));

    // An inactive type takes the new width without rebuilding its shape, so its outline stays 1200
    // mm wide. Activating it below catches up and gives 900 mm.
    change([&] { setWidth(large, 900 * kMm); });
    EXPECT_NEAR(large->getOutline().getSize().x, 1200 * kMm, 1e-9) << "it keeps its last shape";
    change([&] { module->setFamilySymbolActive(&doc, large, true); });
    EXPECT_NEAR(large->getOutline().getSize().x, 900 * kMm, 1e-9);
    // Steps back to the state in which only the small type is active. Testing for that state
    // avoids counting undo steps, and the assertion ends the loop if there is nothing left to
    // undo.
    while (!small->isActive() || large->isActive())
        ASSERT_TRUE(doc.getTransactions().undo());

    // Switches off a type that is in use, so that the next call has something to repair. It must
    // wake the type of the board and leave the large one asleep.
    change([&] { module->setFamilySymbolActive(&doc, small, false); });
    change([&] { module->activateParentSymbolsOfElement(&doc, board); });
    EXPECT_TRUE(small->isActive());
    EXPECT_FALSE(large->isActive());
}

TEST_F(TypeInterfaceTest, DeckDepthComesFromItsSingleProfileLoop) {
    const auto addLoop = [&] {
        // The outline runs from (1, -2) to (5, 1). The depth is its extent in y, 1 - (-2) = 3, not
        // the 4 in x.
        small->getProfileLoopsFW().append(makePolygon({{1, -2, 0}, {5, -2, 0}, {5, 1, 0}, {1, 1, 0}}));
    };
    XYZ box[2];
    Owner<CurveLoop> loop;
    change([&] {
        addLoop();
        EXPECT_NEAR(module->getDeckProfileDepth(small->getId(), &doc, box, &loop), 3, 1e-9);
        EXPECT_TRUE(vecAlmostEqual(box[0], {1, -2, 0}) && vecAlmostEqual(box[1], {5, 1, 0}));
        EXPECT_EQ(loop->getNumCurves(), 4);
        // With a second loop the profile is ambiguous. The depth becomes 0, a report is made and
        // the box, filled by the first call, is cleared.
        addLoop();
        EXPECT_EQ(module->getDeckProfileDepth(small->getId(), &doc, box, &loop), 0);
        EXPECT_TRUE(claimReport("invalid deck profile"));
        EXPECT_EQ(box[1], XYZ());

        OwnerArr<CurveLoop> copies;
        // Starts as true so that the check after the successful call proves it was written. The
        // failing call must likewise empty `copies`, which then holds two loops.
        bool hasFailed = true;
        EXPECT_EQ(module->copyProfileLoops(&doc, small->getId(), &copies, &hasFailed), Err_Success);
        EXPECT_TRUE(copies.size() == 2 && !hasFailed);
        EXPECT_EQ(module->copyProfileLoops(&doc, table->getId(), &copies, &hasFailed), Err_Failure);
        EXPECT_TRUE(copies.empty() && hasFailed && claimReport("No fam symbol"));
    });
}

TEST_F(TypeInterfaceTest, OldTypesAreRebuiltOnce) {
    change([&] {
        // Marks the small type as outdated. The large one keeps its version, so it must not be
        // rebuilt, not even for its new name.
        small->getFamSymBaseGStep()->setVersion(7);
        large->setName("Default");
    });
    for (const bool isOld : {true, false}) {
        // The log has to exist before the change whose steps it records. The small type's step is
        // expected once in the first round and not in the second; `isOld` is compared as 1 or 0.
        RegenLog log(&doc);
        change([&] {
            EXPECT_EQ(module->upgradeFamSymVersions(&doc), Err_Success);
            module->setDefaultSymbolName(&doc);
        });
        EXPECT_EQ(std::count(log.getExecuted().begin(), log.getExecuted().end(), small->getFirstGStepAtom()), isOld);
        EXPECT_EQ(std::count(log.getExecuted().begin(), log.getExecuted().end(), large->getFirstGStepAtom()), 0);
    }
    AString name;
    // Of the two names only "Default" was replaced.
    EXPECT_EQ(large->getName(&name), "Board");
    EXPECT_EQ(small->getName(&name), "Small");
}

TEST_F(TypeInterfaceTest, TypeListsFollowTheFamilyCategory) {
    // Counts the types offered for a category. A new predicate and a new set are made for each
    // query, so no earlier result can leak in.
    const auto offered = [&](ElementId category) {
        kvo::Set<ElementId> types;
        module->newFamilySymbolPredicate(category)->getAllSymbols(doc, &types);
        return types.size();
    };
    EXPECT_EQ(offered(OST_Furniture), 2u);
    // From here on the document has element tracking. The counts must be the same with and without
    // it, and must also follow a changed category and its undo.
    change([&] { ElementTracking::getOrCreate(&doc); });
    EXPECT_EQ(offered(OST_Furniture), 2u);
    EXPECT_EQ(offered(OST_MatchModel), 2u);
    change([&] { table->setFamilyCategoryId(OST_Windows); });
    EXPECT_EQ(offered(OST_Furniture), 0u);
    EXPECT_EQ(offered(OST_Windows), 2u);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(offered(OST_Furniture), 2u);
}

TEST(FamilyPoints, CopiedFamilyPointsAreIndependent) {
    FamilyPointLocation point;
    EXPECT_TRUE(point.getName().empty() && point.getLocation()->isIdentity());
    *point.getPointLocation() = Trf::translation({1, 2, 3});
    // The transform was written through getPointLocation() and is read through getLocation(), so
    // both give access to the same one.
    EXPECT_EQ(point.getLocation()->getOrigin(), XYZ(1, 2, 3));
    const FamilyPointPlacementReference first("1", *point.getLocation(), GeomRef(ElementId(7), 2));
    FamilyPointPlacementReference second = first;
    // Changing the copy must leave the reference in the original at element 7.
    second.setGeomRef(GeomRef(ElementId(8)));
    EXPECT_EQ(first.getGeomRef().getElementId(), ElementId(7));
}

}  // namespace
