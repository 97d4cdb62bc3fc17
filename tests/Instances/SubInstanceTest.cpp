// Shared families nested in a component are elements of their own, and follow it.
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// A kitchen unit with a tap at (5.5, 1, 3), and a handle that only fine views show.
struct SubInstanceTest : ProjectWithFamily {
    FamilyInstance* tapInFamily = nullptr;
    FamilySymbol* tap = nullptr;
    FamilySymbol* handle = nullptr;
    FamilySymbol* type = nullptr;
    Level* floor = nullptr;

    SubInstanceTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 6.0);
            tap = addShared("Tap");
            handle = addShared("Handle");
            tapInFamily = nest(tap, {5.5, 1, 3});
            FamElemVisibility fine(true);
            fine.setCoarse(false);
            fine.setMedium(false);
            nest(handle, {3, 0, 2})->setVisibility(fine);
        });
        change([&] {
            load("Kitchen unit");
            type = addType("Six", 6.0);
            floor = addLevel(0);
        });
    }
    FamilySymbol* addShared(const char* name) {
        FamilySymbol* symbol = draw(addSharedFamily(name)->createSymbol());
        symbol->setName(name);
        return symbol;
    }
    FamilyInstance* nest(const FamilySymbol* symbol, XYZ at) {
        return draw(FamilyInstance::create(&doc, at.data(), symbol->getId()));
    }
    FamilyInstance* place(XYZ at) {
        FamilyInstance* unit = nullptr;
        change([&] {
            unit = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), floor->getId()));
        });
        return unit;
    }
    FamilyInstance* findPart(const FamilyInstance* unit, const FamilySymbol* symbol) {
        for (const auto& [id, index] : unit->getSubInstTable())
            if (auto* part = doc.getElementAs<FamilyInstance>(id); part && part->getTypeId() == symbol->getId())
                return part;
        return nullptr;
    }
};

TEST_F(SubInstanceTest, ATapIsAnElementOfItsOwnAndGoesWithItsUnit) {
    FamilyInstance* unit = place({10, 0, 0});
    ASSERT_EQ(unit->getSubInstTable().size(), 2u);
    FamilyInstance* part = findPart(unit, tap);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->getSuperInstance(), unit);
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(15.5, 1, 3)));

    const XYZ step(0, 2, 0);
    change([&] { unit->move(step.data(), nullptr); });
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(15.5, 3, 3)));
    change([&] {
        tapInFamily->setInstanceOrigin({7.5, 1, 3});
        table->markAtomTouched(AtomType::FamilyContents);
    });
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(17.5, 3, 3))) << "the same tap, where the family has it now";
    EXPECT_EQ(findPart(unit, tap), part);

    const ElementId ids[] = {unit->getId(), part->getId(), findPart(unit, handle)->getId()};
    change([&] { doc.deleteElementAndChildren(unit->getId()); });
    for (ElementId id : ids)
        EXPECT_FALSE(doc.getElement(id));
    ASSERT_TRUE(doc.getTransactions().undo());
    for (ElementId id : ids)
        EXPECT_TRUE(doc.getElement(id));

    const Owner<ADocument> again = reopen();
    const auto* reopened = again->getElementAs<FamilyInstance>(ids[1]);
    ASSERT_TRUE(reopened);
    EXPECT_TRUE(vecAlmostEqual(reopened->getTrf().getOrigin(), XYZ(17.5, 3, 3)));
}

// Copies of a component have parts of their own.
TEST_F(SubInstanceTest, AComponentIsMovedByAnyOfItsPartsAndCopiedWithThem) {
    FamilyInstance* unit = place({10, 0, 0});
    FamilyInstance* part = findPart(unit, tap);
    const XYZ step(1, 2, 0);
    change([&] { part->move(step.data(), nullptr); });
    EXPECT_TRUE(vecAlmostEqual(unit->getTrf().getOrigin(), XYZ(11, 2, 0)));
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(16.5, 3, 3)));
    EXPECT_TRUE(vecAlmostEqual(findPart(unit, handle)->getTrf().getOrigin(), XYZ(14, 2, 2)));

    kvo::Map<ElementId, ElementId> copies;
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {unit->getId()}, &copies), Err_Success); });
    auto* copy = doc.getElementAs<FamilyInstance>(copies[unit->getId()]);
    ASSERT_TRUE(copy);
    FamilyInstance* copiedPart = findPart(copy, tap);
    ASSERT_TRUE(copiedPart);
    EXPECT_NE(copiedPart, part);
    EXPECT_EQ(copiedPart->getSuperInstance(), copy);
    change([&] { copy->move(step.data(), nullptr); });
    EXPECT_TRUE(vecAlmostEqual(copiedPart->getTrf().getOrigin(), XYZ(17.5, 5, 3)));
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(16.5, 3, 3)));
    expectSamePlacesInFile(doc);
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo() && doc.getTransactions().undo());
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(15.5, 1, 3)));
}

TEST_F(SubInstanceTest, PartsAreTurnedOverWithTheirUnit) {
    FamilyInstance* unit = place({10, 0, 0});
    const FamilyInstance* part = findPart(unit, tap);
    change([&] { unit->flipY(); });
    EXPECT_EQ(findPart(unit, tap), part);
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(15.5, -1, 3)));
    EXPECT_TRUE(part->isMirrored());
}

TEST_F(SubInstanceTest, APartShowsOnlyAtTheLevelsOfDetailOfItsFamily) {
    const FamilyInstance* unit = place({10, 0, 0});
    const FamilyInstance* part = findPart(unit, handle);
    DBView3d* view = nullptr;
    change([&] { view = draw(new DBView3d(&doc, ElementId())); });
    for (const auto level : {ViewDetailLevel::Coarse, ViewDetailLevel::Detailed}) {
        change([&] { view->setViewDetailLevel(level); });
        bool visible = true;
        const Owner<GRep> shown(const_cast<FamilyInstance*>(part)->generateGRep(view, &visible));
        EXPECT_EQ(visible, level == ViewDetailLevel::Detailed);
    }
}

}  // namespace
