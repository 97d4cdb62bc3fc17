// Duplicates of a type, its graphics besides solids, and creating similar instances.
#include "Pictal/GControl.h"
#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyThermalProperties.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Types/ControlIcon.h"
#include "Types/SIMPrepFamilySym.h"
#include "Types/StructuralSection.h"
#include "tests/Regeneration/LoadedBoard.h"
#include "tests/support/FailureRecorder.h"

namespace {

// Checks duplicates of a type, warnings about equal type names, control icons in a type's
// graphics, and the command that places similar instances. All tests work on LoadedBoard's table
// family and its types small and large. Duplicates are made inside a change or transaction,
// because the copy has to be added to the document before it counts as an element. Results are
// read after the change has ended, when the shape and graphics are up to date.
struct TypeDuplicatesTest : LoadedBoard {
    // Gives the width in millimetres, so the tests can compare with plain numbers such as 900.
    static double widthOf(const FamilySymbol* type) { return type->getMinWidth() / kMm; }
    // Works with each class of parameter value, as the caller's temporary lives until the call is
    // over. A failure message shows the number of the parameter.
    template <class Value>
    static void set(FamilySymbol* type, ElementId id, const Value& value) {
        EXPECT_EQ(type->setParameterValue(id, &value), Err_Success) << id.getInt();
    }
    // The copy has no valid id until addSymbol puts it into the document, so its name is set after
    // that. The name may equal that of another type, which the test of warnings relies on.
    FamilySymbol* duplicate(const FamilySymbol* type, const char* name) {
        auto* copy = static_cast<FamilySymbol*>(type->createIdenticalSymbol(&doc));
        EXPECT_FALSE(copy->getId().isValid());
        doc.addSymbol(copy, ElementId());
        copy->setName(name);
        return copy;
    }
};

TEST_F(TypeDuplicatesTest, DuplicatedTypeKeepsValuesAndHasItsOwnShape) {
    FamilySymbol* copy = nullptr;
    // The family becomes a window family in a change of its own before small gets its thermal
    // values, which depend on the category.
    change([&] { table->setFamilyCategoryId(OST_Windows); });
    change([&] {
        setWidth(small, 900 * kMm);
        set(small, ALL_MODEL_COST, DoubleParameterValue(250));
        set(small, ALL_MODEL_TYPE_MARK, StringParameterValue("F1"));
        set(small, ANALYTIC_CONSTRUCTION_GBXML_TYPEID, StringParameterValue("Double glazing"));
        set(small, ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, DoubleParameterValue(1.25));
    });
    change([&] { copy = duplicate(small, "Wide"); });
    // Widens the copy in a separate change. If the two types shared their shape or values, small
    // would not stay at 900.
    change([&] { setWidth(copy, 1200 * kMm); });
    const ElementId id = copy->getId();
    // Finds both types by id, so the same checks serve the open document and the reopened one.
    const auto expectBoth = [&](const ADocument* document) {
        const auto* wide = document->getElementAs<FamilySymbol>(id);
        ASSERT_TRUE(wide);
        EXPECT_NEAR(widthOf(document->getElementAs<FamilySymbol>(small->getId())), 900, 1e-6);
        EXPECT_NEAR(widthOf(wide), 1200, 1e-6);
        EXPECT_EQ(wide->getParameterValue(ALL_MODEL_COST)->asDouble(), 250);
        EXPECT_EQ(wide->getParameterValue(ALL_MODEL_TYPE_MARK)->asString(), "F1");
        ASSERT_TRUE(wide->getThermalProperties());
        EXPECT_EQ(wide->getThermalProperties()->getHeatTransferCoefficient(), 1.25);
    };
    expectBoth(&doc);
    expectBoth(reopen().get());
    // The first undo takes back the widening, so the copy is 900 wide again, like small. The
    // second takes back the duplication and with it the element.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(widthOf(doc.getElementAs<FamilySymbol>(id)), 900, 1e-6);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_FALSE(doc.isElementValid(id));
}

TEST_F(TypeDuplicatesTest, DuplicateTypeNamesWarn) {
    // Uses a transaction of its own instead of change, so that the recorder is in place before the
    // work starts. The commit must succeed even when the name is reported, since this is a warning
    // and not an error.
    const auto isToldOf = [&](const auto& work) {
        std::vector<FailureDefinitionId> failures;
        Transaction transaction({}, &doc, AString("Rename"));
        recordFailures(&transaction, &failures);
        work();
        EXPECT_EQ(transaction.commit(), Err_Success);
        return std::count(failures.begin(), failures.end(), FamilyFailures::TypeNameTaken) > 0;
    };
    EXPECT_FALSE(isToldOf([&] { duplicate(small, "Wide"); }));
    // Between the two calls both types are named "Large", but the names at the end count. From
    // here on small is "Large" and large is "Small".
    EXPECT_FALSE(isToldOf([&] {
        small->setName("Large");
        large->setName("Small");
    })) << "they may exchange theirs";
    // The name now belongs to the type large, after the exchange above.
    EXPECT_TRUE(isToldOf([&] { duplicate(small, "Small"); }));
    EXPECT_TRUE(isToldOf([&] { large->setName("Wide"); }));
    // Settling within the inner transaction brings the message early, and rolling back discards
    // it. The name is still taken, so the commit has to give the message again.
    EXPECT_TRUE(isToldOf([&] {
        small->setName("Wide");
        const int inner = doc.getTransactions().begin("Given up");
        EarlierCalls::settle(&doc);
        doc.getTransactions().rollBack(inner, nullptr);
    })) << "the first message was rolled back";
    // The type still shares its name with others, but a change that leaves names alone does not
    // repeat the warning.
    EXPECT_FALSE(isToldOf([&] { setWidth(large, 700 * kMm); })) << "once is enough";
}

TEST_F(TypeDuplicatesTest, ControlIconsAreDrawnOnlyOnce) {
    change([&] {
        small->getControlIconsForWrite().append(
            new ControlIcon({1, 2, 0}, {1, 0, 0}, ViewType::FloorPlan, 1, 33027, false));
        small->markAtomTouched(AtomType::Finish);
    });
    EXPECT_TRUE(small->hasFlipXControl());
    std::vector<int> tags;
    // Each pass counts the icons and then has the graphics finished again. The second pass must
    // find one icon as well, not a second one beside the first.
    for (int run = 0; run < 2; ++run) {
        int count = 0;
        for (int i = 0; i < small->getGRep()->numSubNodes(); ++i)
            if (const auto* filter = asKindOf<const GFilter>(small->getGRep()->getSubNode(i)))
                if (const auto* control = asKindOf<const GControl>(filter->getSubNode(0))) {
                    ++count;
                    tags.push_back(control->getTag());
                    // The icon was given with z = 0 but is drawn at the height of the board's
                    // upper face, 20 mm.
                    EXPECT_NEAR(control->getPoint().z, 20 * kMm, 1e-9) << "on top of the board";
                }
        EXPECT_EQ(count, 1);
        change([&] { small->markAtomTouched(AtomType::Finish); });
    }
    // The first tag comes from the first pass and the last from the second, so finishing again
    // must keep the tag.
    EXPECT_EQ(tags.front(), tags.back());
}

TEST_F(TypeDuplicatesTest, PlacementCommandDependsOnTheCategory) {
    // Each row gives the command and the category under which the type is offered. Doors keep
    // their own category, while furniture is offered under the group of model categories.
    static constexpr struct {
        ElementId category;
        int command;
        ElementId offered;
    } rows[] = {{OST_Furniture, 33003, OST_MatchModel},
                {OST_Doors, 32772, OST_Doors},
                {OST_StructuralFraming, 34972, OST_StructuralFraming},
                {OST_Planting, 40239, OST_MatchSiteComponent},
                {OST_CurtainWallPanels, -1, OST_CurtainWallPanels}};
    for (const auto& row : rows) {
        change([&] { table->setFamilyCategoryId(row.category); });
        Owner<SIMPrep> preparation;
        // The preparation is handed back even where the command is -1, as for curtain wall panels.
        EXPECT_EQ(small->getCreateInstanceCommand(&doc, nullptr, nullptr, &preparation), row.command);
        ASSERT_TRUE(preparation);
        EXPECT_EQ(static_cast<SIMPrepFamilySym*>(preparation.get())->getCategoryId(), row.offered);
        // Makes small the default type for the offered category, not for the family's own. For
        // planting it is therefore looked up under OST_MatchSiteComponent.
        change([&] { preparation->setSIMDef(getSymbolIdMgrForWrite(&doc)); });
        EXPECT_EQ(getSymbolIdMgr(&doc)->getDefFamilySymId(row.offered), small->getId());
    }
}

}  // namespace
