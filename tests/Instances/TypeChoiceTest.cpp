// Instances share hidden variants of the type chosen by the user.
#include "Instances/FamilyInstance.h"
#include "Instances/InappropriateFamSymWarning.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Loading/Shop.h"

#include <gtest/gtest.h>

namespace {

// Checks which type an instance really uses when it has values of its own. The fixture makes a
// furniture family whose height belongs to the instance, with one type of height 1. Giving an
// instance another height makes it compute a hidden type, while its master stays the type that was
// chosen. The tests follow that link through sharing, renaming, undo and changes of type. A second
// fixture repeats this with families loaded into a project, where a desk has its own height from
// the start.
struct TypeChoiceTest : testing::Test, FamilyWorld {
    FamilySymbol* small = nullptr;

    TypeChoiceTest() {
        change([&] {
            family->setFamilyCategoryId(OST_Furniture);
            family->addUserParam(FURNITURE_HEIGHT, 1.0);
            family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_HEIGHT, true);
            small = add(family->createSymbol());
            small->setName("Small");
            // The flag is set in the family's defaults and again in the type's own parameters, as
            // the type holds a set of its own.
            small->getParamsForWrite()->setInstanceParam(FURNITURE_HEIGHT, true);
        });
    }
    FamilyInstance* place(double x) {
        FamilyInstance* instance = nullptr;
        change([&] {
            XYZ at(x, 0, 0);
            instance = FamilyInstance::create(&doc, at.data(), small->getId());
            doc.addElement(instance);
        });
        return instance;
    }
    void setHeight(FamilyInstance* instance, double height) {
        change([&] {
            instance->getInstanceParamsForWrite()->setParam(FURNITURE_HEIGHT, ParamStorage(height));
            // The value is written straight into the instance's parameters, so the touch names
            // what has changed. It belongs in the same change() as the write.
            instance->markAtomTouched(AtomType::Param, FURNITURE_HEIGHT);
        });
    }
    // Counts hidden types along with visible ones, because it goes through the ids of all
    // elements. Elements of other kinds give null and add nothing.
    int countTypes() const {
        int count = 0;
        for (ElementId id : doc.getAllElementIds())
            count += doc.getElementAs<FamilySymbol>(id) != nullptr;
        return count;
    }
    void TearDown() override { expectSamePlacesInFile(doc); }
};

TEST_F(TypeChoiceTest, CupboardsOfEqualHeightShareAHiddenType) {
    FamilyInstance* first = place(0);
    FamilyInstance* second = place(5);
    ASSERT_EQ(first->getComputedSymbolId(), small->getId());
    // A height of 2 differs from the type's 1, so a hidden type appears. The second cupboard
    // reaches the same height and must reuse it, which leaves two types: Small and the tall one.
    setHeight(first, 2.0);
    const FamilySymbol* tall = first->getComputedSymbol();
    EXPECT_NE(tall, small);
    EXPECT_TRUE(tall->isASlave());
    EXPECT_EQ(first->getMasterFamilySymbol(), small);
    setHeight(second, 2.0);
    EXPECT_EQ(second->getComputedSymbol(), tall);
    EXPECT_EQ(countTypes(), 2);
    // Back at the type's own height, the first cupboard returns to Small, while the tall type
    // remains in use by the second. The undo below takes back this one step.
    setHeight(first, 1.0);
    EXPECT_EQ(first->getComputedSymbol(), small);
    EXPECT_EQ(second->getComputedSymbol(), tall);
    ASSERT_TRUE(undo());
    EXPECT_EQ(first->getComputedSymbol(), tall);
}

TEST_F(TypeChoiceTest, AHiddenTypeHasTheNameOfItsMaster) {
    FamilyInstance* cupboard = place(0);
    setHeight(cupboard, 2.0);
    // Names go both ways: renaming the master shows on the hidden type, and renaming the hidden
    // type reaches the master.
    change([&] { small->setName("Narrow"); });
    AString name;
    EXPECT_EQ(cupboard->getComputedSymbol()->ElementType::getName(&name), "Narrow");
    change([&] { cupboard->getComputedSymbol()->setName("Slim"); });
    EXPECT_EQ(small->getName(&name), "Slim");
}

TEST_F(TypeChoiceTest, ACupboardCanOnlyBecomeOtherFurniture) {
    FamilyInstance* cupboard = place(0);
    FamilySymbol *table = nullptr, *door = nullptr;
    change([&] {
        // Each pair carries the address of a local pointer, so the loop fills in table and door
        // through it.
        for (auto [category, type] : {std::pair(OST_Furniture, &table), std::pair(OST_Doors, &door)}) {
            Family* other = add(new Family(&doc));
            other->setFamilyCategoryId(category);
            *type = add(other->createSymbol());
        }
    });
    const auto accepts = [&](const Element* type) { return cupboard->isValidType(ElemRecAccess(type)); };
    EXPECT_TRUE(accepts(small));
    EXPECT_TRUE(accepts(table));
    EXPECT_FALSE(accepts(door));
    // An instance is not a type, so it is refused even though its category fits.
    EXPECT_FALSE(accepts(cupboard));
    // Once the family is in-place, even the cupboard's current type is refused.
    change([&] { family->setInPlace(true); });
    EXPECT_FALSE(accepts(small));
}

// Each desk has its own height.
struct DeskChoiceTest : Shop {
    FamilyInstance* placed = nullptr;
    DeskChoiceTest() {
        Desk desk;
        desk.change([&] { desk.addLength("Reach", 1); });
        desk.addType("A");
        EXPECT_EQ(load(desk, "Desk"), Err_Success);
        placed = place("Desk:A");
        // The own height gives the desk a hidden type before each test begins, so the tests start
        // with a variant that already exists.
        EXPECT_EQ(set(placed, "Height", 5.0), Err_Success);
    }
};

TEST_F(DeskChoiceTest, HiddenTypesReceiveValuesThatDoNotAffectGeometry) {
    // The value is set on the visible type after the variant was made, so it has to be passed on
    // to the variant. Reading it from the computed type proves this.
    EXPECT_EQ(set(findType("Desk:A"), "Reach", 7.0), Err_Success);
    EXPECT_NEAR(read(placed->getComputedSymbol(), "Reach"), 7, 1e-9);
}

TEST_F(DeskChoiceTest, ADeskChangedToAFootingReportsItsLength) {
    Desk footing(4);
    footing.change([&] { footing.family->setFamilyCategoryId(OST_StructuralFoundation); });
    footing.addType("A");
    ASSERT_EQ(load(footing, "Footing"), Err_Success);
    change([&] { Drawing::changeType(placed, findType("Footing:A")->getId()); });
    const Owner<ParameterValue> length = placed->getParameterValue(CONTINUOUS_FOOTING_LENGTH);
    // Stops here if the value is missing its number type, since the next line reads it as a
    // double.
    ASSERT_TRUE(length->isDouble());
    EXPECT_NEAR(length->asDouble(), 4, 1e-9);
}

// The height of a crate belongs to its type. As a desk it is 3 high, although there is a mirrored desk of another
// height.
TEST_F(DeskChoiceTest, ACrateChangedToADeskGetsTheHeightOfItsNewType) {
    FamilyDraft crate;
    crate.change(
        [&] { crate.addBox(crate.addLength("Width", 1), crate.addLength("Depth", 1), crate.addLength("Height", 1)); });
    crate.addType("A");
    ASSERT_EQ(load(crate, "Crate"), Err_Success);
    FamilyInstance* changed = place("Crate:A");
    change([&] {
        // Both instances are mirrored, so a mirrored desk of height 5 already exists when the
        // crate becomes a mirrored desk. The heights 1, 5 and 3 are all different, so the result
        // tells whether it came from the crate, the other desk or the new type.
        placed->flipX();
        changed->flipX();
    });
    change([&] { Drawing::changeType(changed, findType("Desk:A")->getId()); });
    EXPECT_NEAR(sizeOf(changed).z, 3, 1e-6);
}

TEST_F(DeskChoiceTest, ResolvingAnUnsuitableTypeAssignsAMatchingFamily) {
    change([&] {
        const Owner<FailureMessage> message(
            InappropriateFamSymWarning(placed->getId()).createBasicFailureMessage(&project, false));
        // Runs the first resolution offered by the message directly, inside a transaction, instead
        // of waiting for the warning to be raised.
        EXPECT_EQ(message->getResolutions()[0].resolution->execute(&project), Err_Success);
    });
    // The family must change, but the desk's own height of 5 has to survive the switch.
    EXPECT_NE(placed->getMasterFamilySymbol()->getFamilyName(), "Desk");
    EXPECT_NEAR(sizeOf(placed).z, 5, 1e-6);
}

}  // namespace
