// Mullions stand on the border of a grid and on its lines, and panels begin beside those of the border.
#include "Formex/CurveLoop.h"
#include "Kitwise/Assembly.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Mullara/CurtainProject.h"

namespace {

struct MullionTest : CurtainProject {
    FamilySymbol* bar = loadMullionFamily("Bar", 0.2, 0.2);

    MullionTest() {
        change([&] {
            addLine(front, GridDirection::Upright, 6);
            addLine(front, GridDirection::Level, 3);
        });
        change([&] {
            for (const ElementId param : {AUTO_MULLION_BORDER, AUTO_MULLION_LINE})
                EXPECT_EQ(curtain->setMemberTypeId(param, bar->getId()), Err_Success);
        });
    }
    static std::vector<double> join(std::vector<double> some, int count, double more) {
        some.insert(some.end(), count, more);
        return some;
    }
};

TEST_F(MullionTest, SomeRunThroughAndOthersEndAtThem) {
    EXPECT_EQ(getVolumes(front, true), join(std::vector<double>(6, 0.228), 3, 0.24));
    EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.624));

    FamilyInstance* left = getMember(front, GridPlace::OnUpright, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(left);
    const FamilySymbol* wide = loadMullionFamily("Wide", 0.4, 0.2);
    changeTo("the left one gets wider", {1.568, 1.568, 1.624, 1.624}, [&] {
        lockElement(&doc, left->getId(), false);
        EXPECT_EQ(left->changeTypeIdInternal(wide->getId(), nullptr, true), Err_Success);
    });
    EXPECT_TRUE(doc.getTransactions().undo());

    changeTo(
        "level ones run through", join(std::vector<double>(6, 0.108), 3, 0.48),
        [&] { curtain->setThroughDirection(GridDirection::Level); }, true);
    EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.624));
}

// One that reaches further to one side begins at the edge, however it was turned.
TEST_F(MullionTest, TheBorderStaysInsideTheEdge) {
    const FamilySymbol* lopsided = CurtainFamilies::loadMullion(&doc, "Lopsided", {-0.1, 0.3}, 0.2);
    change([&] { curtain->setMemberTypeId(AUTO_MULLION_BORDER, lopsided->getId()); });
    const auto expectInside = [&](const char* when) {
        for (const int tag : {GridLineTag::Left, GridLineTag::Right}) {
            Outline box;
            const FamilyInstance* post = getMember(front, GridPlace::OnUpright, {tag, GridLineTag::Bottom});
            ASSERT_TRUE(post && post->getBBox(&box));
            const double edge = tag == GridLineTag::Left ? 10 : 21.6;
            EXPECT_NEAR(box.getMin().x, edge, 1e-9) << when;
            EXPECT_NEAR(box.getMax().x, edge + 0.4, 1e-9) << when;
        }
        EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.456)) << when;
    };
    expectInside("at first");
    change([&] {
        for (const int tag : {GridLineTag::Left, GridLineTag::Right})
            getMember(front, GridPlace::OnUpright, {tag, GridLineTag::Bottom})->flipX();
    });
    expectInside("flipped");
    EXPECT_TRUE(doc.getTransactions().undo());
    expectInside("undone");
}

TEST_F(MullionTest, TheyTakeTheirLineAlong) {
    const auto* line = doc.getElementAs<CurtainGridLine>(getGrid(front)->getGridLineIds()[1]);  // the level one
    const auto on = [&](int upright) {
        return getMember(front, GridPlace::OnLevel, {upright, GridLineTag::FirstDrawn + 1})->getId();
    };
    const kvo::Set<ElementId> both = {on(GridLineTag::Left), on(GridLineTag::FirstDrawn)};
    change([&] { EXPECT_EQ(transformElements(&doc, both, Trf::translation({1, 1, 0.5})), Err_Success); });
    EXPECT_NEAR(line->getDistance(), 3.5, 1e-9);
    change([&] { EXPECT_NE(transformElements(&doc, both, Trf::translation({0, 0, 9})), Err_Success); });
    EXPECT_NEAR(line->getDistance(), 3.5, 1e-9);
}

TEST_F(MullionTest, NoMemberOfAGridJoinsAnAssembly) {
    int numMembers = 0;
    for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (const auto* member = doc.getElementAs<FamilyInstance>(id); member->getHostId() == front->getId()) {
            EXPECT_FALSE(Assembly::canBeMember(&doc, id)) << member->getCategoryId().getInt();
            ++numMembers;
        }
    EXPECT_EQ(numMembers, 4 + 9) << "panels and mullions";
}

// Until the type names another one.
TEST_F(MullionTest, AnUnlockedOneCanBeTakenAway) {
    const FamilyInstance* left = getMember(front, GridPlace::OnUpright, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(left);
    const ElementId id = left->getId();
    change([&] { EXPECT_NE(deletePicks(&doc, {Pick(id)}), Err_Success) << "it is locked"; });
    changeTo("taken away", {1.624, 1.624, 1.68, 1.68}, [&] {
        lockElement(&doc, id, false);
        EXPECT_EQ(deletePicks(&doc, {Pick(id)}), Err_Success);
    });
    const FamilySymbol* wide = loadMullionFamily("Wide", 0.4, 0.2);
    changeTo("another type", std::vector<double>(4, 5.6 * 2.6 * 0.1),
             [&] { curtain->setMemberTypeId(AUTO_MULLION_BORDER, wide->getId()); });
}

// The detail of a profile lies in plans as the mullion does.
TEST_F(MullionTest, AProfileStandsForThemInPlans) {
    const FamilySymbol* profile = loadMullionFamily("Detail", 0.1, 0.1);
    const DBView* plan = nullptr;
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    const FamilyInstance* mullion =
        getMember(front, GridPlace::OnUpright, {GridLineTag::FirstDrawn, GridLineTag::Bottom});
    ASSERT_TRUE(mullion);
    const DetailrepHelper* details = mullion->getDetailrepHelper();
    EXPECT_FALSE(details->hasCustomProfile(mullion, plan));
    change([&] {
        const ElementIdParameterValue type(profile->getId());
        EXPECT_EQ(bar->setParameterValue(MULLION_PROFILE, &type), Err_Success);
        for (const auto& [param, value] :
             {std::pair(MULLION_PROFILE_ACROSS, 0.2), {MULLION_PROFILE_ALONG, 0.1}, {MULLION_PROFILE_ANGLE, 0.3}}) {
            const DoubleParameterValue number(value);
            EXPECT_EQ(bar->setParameterValue(param, &number), Err_Success);
        }
    });
    EXPECT_TRUE(details->hasCustomProfile(mullion, plan));
    OwnerArr<CurveLoop> loops;
    Trf trf;
    const Element* source = nullptr;
    ASSERT_EQ(details->getCustomProfilePlacement(mullion, plan, &loops, &trf, &source), Err_Success);
    EXPECT_EQ(source, profile->getSymbolFamily());
    ASSERT_EQ(loops.size(), 1);
    EXPECT_TRUE(vecAlmostEqual(loops[0]->getCurve(0)->getEnd(1), {16.3, 4.9, 0}, 1e-9));
    EXPECT_TRUE(vecAlmostEqual(trf.mapPoint({1, 0, 0}), {std::cos(0.3), std::sin(0.3), 0}, 1e-9));
}

}  // namespace
