// The parts of a wall fit together along the profile between them.
#include "Annora/DBViewSchedule.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Pictal/GArc.h"
#include "Sectil/DPart.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethodToDivideVolumes.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/Phases.h"

#include <gmock/gmock.h>

namespace {

// Divides straight and round walls with planes and levels, then checks the volumes of the parts
// against sums done by hand. The fixture sets up a wall, a maker that has it as source, and a
// divider at x = 5; tests change the gap, the profile or the model in change() and measure
// afterwards. The wall's volume is 10 * 3 * 1 = 30, so the starting point is 15 on either side.
// Measuring goes through the maker field, so a test that wants other parts checked must first
// point that field at their maker.
struct DividedWallTest : FurnishedProject {
    VWall* wall = nullptr;  // 10 long, 3 high and 1 thick
    PartMaker* maker = nullptr;
    PartMakerMethodToDivideVolumes* method = nullptr;

    DividedWallTest() {
        change([&] {
            wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(1));
            maker = draw(new PartMaker(&doc, new PartMakerMethodToDivideVolumes));
            maker->addToSourceElements_(HostOrLinkElementId(wall->getId()));
            // The cast holds because the maker was built with this kind of method two statements
            // earlier. The pointer is kept so that tests can set the gap and profile later.
            method = static_cast<PartMakerMethodToDivideVolumes*>(maker->getPartMakerMethodForWrite_());
            method->addDivider(addPlane(0, 5));
        });
    }
    // The lines across the thickness, for each side of the profile.
    FamilySymbol* addProfile(const char* name, const std::vector<std::vector<XYZ>>& sides) {
        return addFamily(name, OST_DivisionProfile, [&](Family* family) {
            family->setIsProfile(true);
            // Two sides describe both faces of the joint, so the space between them comes from the
            // drawing. One side is a single cut line, and any space comes from setGap.
            family->setProfileUsage(sides.size() == 2 ? ProfileFamilyUsage::Division1 : ProfileFamilyUsage::Any);
            // The width equals the y range of the profiles drawn here, -0.5 to 0.5. Nothing ties
            // their lines to this parameter, so they suit walls that are 1 thick.
            family->addUserParam(DIVISION_PROFILE_WIDTH, 1.0);
            family->getDefaultParamsForWrite()->setInstanceParam(DIVISION_PROFILE_WIDTH, true);
            const SketchPlane* plane = addSketchPlane(addLevel(0));
            // A side of n points gives n - 1 connected lines: the four points of a rebate make
            // three. Separate sides are not joined to each other.
            for (const std::vector<XYZ>& side : sides)
                for (std::size_t i = 1; i < side.size(); ++i)
                    addLine(plane, side[i - 1], side[i]);
        });
    }
    void expectParts(double first, double second) {
        std::vector<double> volumes;
        for (const ElementId id : maker->getPartIds())
            volumes.push_back(volumeOf(doc.getElement(id)));
        // The order counts: the first volume belongs to the part on the lower side of the divider,
        // the second to the one beyond it.
        EXPECT_THAT(volumes, testing::ElementsAre(testing::DoubleNear(first, 1e-6), testing::DoubleNear(second, 1e-6)));
    }
};

TEST_F(DividedWallTest, WallPartsFitTogetherAtTheirProfile) {
    const FamilySymbol *rebate = addProfile("Rebate", {{{0, -0.5, 0}, {0, 0, 0}, {0.1, 0, 0}, {0.1, 0.5, 0}}}),
                       *joint = addProfile(
                           "Joint", {{{-0.1, -0.5, 0}, {-0.1, 0.5, 0}}, {{0.1, -0.5, 0}, {0.2, 0, 0}, {0.1, 0.5, 0}}});
    expectParts(15, 15);
    change([&] { method->setProfileTypeId(rebate->getId()); });
    // Over half the thickness the rebate shifts the cut from x = 5 to 5.1, so 0.1 * 0.5 * 3 = 0.15
    // passes from the second part to the first.
    expectParts(15.15, 14.85);
    change([&] { method->setGap(0.2); });
    // The gap is split evenly about the cut: both parts lose 0.1 * 1 * 3 = 0.3, on top of the
    // rebate's shift.
    expectParts(14.85, 14.55);
    change([&] { method->setProfileTypeId(joint->getId()); });
    // The joint's own faces replace the gap of 0.2 rather than adding to it. The first part loses
    // 0.1 * 3 = 0.3; the second loses (0.1 + 0.1 / 2) * 3 = 0.45, because its face bulges from 0.1
    // to 0.2 at mid-thickness.
    expectParts(14.7, 14.55);
    change([&] { method->setProfileTypeId(ElementId()); });
    // Without a profile the gap set earlier applies again, so both parts are 15 - 0.3.
    expectParts(14.7, 14.7);
    EXPECT_TRUE(method->getProfileInsts().empty());
}

// The gaps are visible in plans and sections, and schedules list the parts.
TEST_F(DividedWallTest, GapsBetweenWallPartsShowInViews) {
    DBViewPlan* plan = nullptr;
    DBViewSection* section = nullptr;
    DBViewSchedule* schedule = nullptr;
    change([&] {
        method->setGap(0.5);
        plan = draw(new DBViewPlan(&doc, ElementId(), wall->getBaseLevelId()));
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        // The section plane runs along the wall through y = 0, so it cuts the full length and
        // height.
        const XYZ origin, right(1, 0, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        ScheduleSchema schema("Parts");
        schema.setCategoryId(OST_Parts);
        for (const ElementId id : {HOST_VOLUME_COMPUTED, HOST_AREA_COMPUTED, SCHEDULE_LEVEL_PARAM})
            schema.addField(&doc, id);
        schema.addField(&doc, SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM);
        schedule = addSchedule(schema);
        doc.getElementAs<Level>(wall->getBaseLevelId())->setDatumName("Ground");
    });
    change([&] {
        // A cut at height 1 lies within the wall's height of 3, so the plan shows the parts as
        // cut.
        plan->setCutPlaneOffset(1);
        doc.getElementAs<HostObjAttr>(wall->getTypeId())->setName("Concrete");
    });
    // The plan cuts 10 * 1 less the gap of 0.5 * 1. The section below cuts 10 * 3 less 0.5 * 3 =
    // 28.5.
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 9.5, 1e-6);
    EXPECT_NEAR(ViewPicture(section).getCutArea(), 28.5, 1e-6);
    const Arr<ScheduleData::Row> rows = schedule->getScheduleData().getRows();
    ASSERT_EQ(rows.size(), 2);
    // Both parts are 5 - 0.25 = 4.75 long and share type and level, so their rows must read the
    // same.
    EXPECT_EQ(rows[0], rows[1]);
    for (const AString& text : rows[0])
        EXPECT_FALSE(text.isEmpty());
    change([&] { method->setGap(0); });
    // The rows kept from before still show the parts with a gap; closing it raises each volume
    // from 14.25 to 15, so the text has to differ.
    EXPECT_NE(schedule->getScheduleData().getRow(0), rows[0]);
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 10, 1e-6);
    const FamilySymbol* joint =
        addProfile("Joint", {{{-0.1, -0.5, 0}, {-0.1, 0.5, 0}}, {{0.1, -0.5, 0}, {0.2, 0, 0}, {0.1, 0.5, 0}}});
    change([&] { method->setProfileTypeId(joint->getId()); });
    // The joint removes 0.1 on one side and 0.15 on average on the other, over a thickness of 1:
    // 10 - 0.25.
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 9.75, 1e-6);
    change([&] { method->setProfileTypeId(ElementId()); });
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 9.75, 1e-6) << "the joint is known without a regeneration";

    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    EXPECT_TRUE(schedule->getScheduleData().getRows().empty());
}

// The wall is divided while a design option is being edited, but doesn't belong to that option.
TEST_F(DividedWallTest, WallPartsSurviveDeletionOfADesignOption) {
    DesignOption* option = nullptr;
    VWall* other = nullptr;
    change([&] {
        option = draw(new DesignOptionSet(&doc, "Fronts"))->addOption("Wood");
        // This wall is drawn before the option becomes active below; drawn afterwards, it could
        // end up in the option and be deleted with it.
        other = addWall({0, 10, 0}, {10, 10, 0}, addLayers(1));
    });
    change([&] { DesignOptionMgr::getOrCreate(&doc)->setActiveOption(option->getId()); });
    PartMaker* added = nullptr;
    change([&] {
        added = draw(new PartMaker(&doc, new PartMakerMethodToDivideVolumes));
        added->addToSourceElements_(HostOrLinkElementId(other->getId()));
    });
    change([&] { doc.deleteElementAndChildren(option->getId()); });
    // This maker has no divider, so the whole wall is one part of 10 * 3 * 1 = 30.
    ASSERT_EQ(added->getPartIds().size(), 1);
    EXPECT_NEAR(volumeOf(doc.getElement(added->getPartIds()[0])), 30, 1e-6);
    // Deleting the only part leaves the maker itself in place, with an empty list.
    change([&] { doc.deleteElementAndChildren(added->getPartIds()[0]); });
    EXPECT_TRUE(added->getPartIds().empty()) << "it knows that its first part is gone";
}

TEST_F(DividedWallTest, WallsDividedTogetherCanBeChangedSeparately) {
    VWall* other = nullptr;
    ElementId phase;
    change([&] {
        addPhase(&doc);
        phase = addPhase(&doc);
        // The second wall also spans x = 0 to 10, so the same plane at x = 5 cuts it and the maker
        // gets two more parts.
        other = addWall({0, 20, 0}, {10, 20, 0}, wall->getTypeId());
        maker->addToSourceElements_(HostOrLinkElementId(other->getId()));
    });
    EXPECT_EQ(maker->getPartIds().size(), 4);
    change([&] { other->setPhaseDemolished_(phase); });
    for (const ElementId id : maker->getPartIds())
        EXPECT_EQ(doc.getElement(id)->getDemolishedPhaseId() == phase, maker->findSourceOfPart(id) == other->getId());
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {wall->getId()}, &copies), Err_Success);
        // The copy now spans x = 2 to 12, so the plane at 5 leaves lengths of 3 and 7, which gives
        // volumes of 9 and 21.
        transformElements(&doc, {copies.at(wall->getId())}, Trf::translation({2, 40, 0}));
    });
    const auto makers = doc.getElementTable().getIds(PartMaker::s_GetARunTimeClass());
    ASSERT_EQ(makers.size(), 2);
    const PartMaker* first = maker;
    // The loop compares with first, not with maker, because it overwrites maker so that
    // expectParts measures the copy.
    for (const ElementId id : makers)
        if (id != first->getId())
            maker = doc.getElementAs<PartMaker>(id);
    expectParts(9, 21);
    // The original maker loses one of its two sources but must go on dividing the other.
    change([&] { doc.deleteElementAndChildren(other->getId()); });
    maker = const_cast<PartMaker*>(first);
    expectParts(15, 15);
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    // With its last source gone the original maker disappears too, which leaves the copy's maker.
    EXPECT_EQ(doc.getElementTable().getIds(PartMaker::s_GetARunTimeClass()).size(), 1);
}

// Copies in the same model and in a design option must have their own parts.
TEST_F(DividedWallTest, CopyOfADividedWallIsDivided) {
    const FamilySymbol* rebate = addProfile("Rebate", {{{0, -0.5, 0}, {0, 0, 0}, {0.1, 0, 0}, {0.1, 0.5, 0}}});
    ElementId option;
    change([&] {
        method->setProfileTypeId(rebate->getId());
        option = draw(new DesignOptionSet(&doc, "Fronts"))->addOption("Wood")->getId();
    });
    // Searches the parts of all makers and picks them by the source in their key, so it works
    // whichever maker holds them. On the way it checks that a part is in the same design option as
    // its wall.
    const auto partsOf = [&](ElementId wallId) {
        std::vector<double> volumes;
        for (const ElementId id : doc.getElementTable().getIds(PartMaker::s_GetARunTimeClass()))
            for (const ElementId part : doc.getElementAs<PartMaker>(id)->getPartIds()) {
                const auto* key =
                    asKindOf<DPartKeyWithUniqueSource>(&doc.getElementAs<DPart>(part)->getData()->getKey());
                if (key->getSourceId().hostId() != wallId)
                    continue;
                EXPECT_EQ(doc.getElement(part)->getDesignOptionId(), doc.getElement(wallId)->getDesignOptionId());
                volumes.push_back(volumeOf(doc.getElement(part)));
            }
        return volumes;
    };
    const auto areTwo = testing::ElementsAre(testing::DoubleNear(15.15, 1e-6), testing::DoubleNear(14.85, 1e-6));
    // The pass without an option has to come first, because the option stays active once it has
    // been set.
    for (const bool isInOption : {false, true}) {
        SCOPED_TRACE(isInOption);
        kvo::Map<ElementId, ElementId> copies;
        if (isInOption)
            change([&] { DesignOptionMgr::getOrCreate(&doc)->setActiveOption(option); });
        change([&] {
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {wall->getId()}, &copies), Err_Success);
            // In the main model the copy is moved 20 aside; in the option it stays where the
            // original is.
            if (!isInOption)
                transformElements(&doc, {copies.at(wall->getId())}, Trf::translation({0, 20, 0}));
        });
        for (const ElementId id : {wall->getId(), copies.at(wall->getId())})
            EXPECT_THAT(partsOf(id), areTwo);
        change([&] { doc.deleteElementAndChildren(copies.at(wall->getId())); });
        // Deleting the copy must not take the original's parts with it.
        EXPECT_THAT(partsOf(wall->getId()), areTwo);
    }
}

TEST_F(DividedWallTest, PastedWallIsDividedInAnotherProject) {
    Arr<ElementId> ids{wall->getId(), maker->getId()};
    // The planes are listed explicitly: copying the wall alone leaves them behind, as the next
    // test shows.
    for (const ElementId id : method->getDividerIds())
        ids.push_back(id);
    change([&] { EXPECT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success); });
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        Drawing(&other).addLevel(0);
        EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success);
    });
    clearClipboards();
    const auto makers = other.getElementTable().getIds(PartMaker::s_GetARunTimeClass());
    ASSERT_EQ(makers.size(), 1);
    std::vector<double> volumes;
    for (const ElementId id : other.getElementAs<PartMaker>(*makers.begin())->getPartIds())
        volumes.push_back(volumeOf(other.getElement(id)));
    EXPECT_THAT(volumes, testing::ElementsAre(testing::DoubleNear(15, 1e-6), testing::DoubleNear(15, 1e-6)));
}

TEST_F(DividedWallTest, PastingAWallWithoutItsDividersWarns) {
    change([&] { EXPECT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success); });
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        Drawing(&other).addLevel(0);
        EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success);
    });
    const auto& shown = other.getFailures()->getShown();
    // The paste itself succeeds; the lack of dividers is reported as a single warning.
    ASSERT_EQ(shown.size(), 1);
    EXPECT_THAT(shown[0].text.c_str(), testing::HasSubstr("Copy the reference planes"));
    PasteOptions beside;
    // Moving by 9 in y keeps the wall across the plane at x = 5, which exists in this document.
    beside.trf = Trf::translation({0, 9, 0});
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, beside), Err_Success); });
    EXPECT_TRUE(doc.getFailures()->getShown().empty()) << "here they are";
    clearClipboards();
}

// The plane crosses the wall twice.
TEST_F(DividedWallTest, RoundWallPartsFitSideBySide) {
    const FamilySymbol* rebate = addProfile("Rebate", {{{0, -0.5, 0}, {0, 0, 0}, {0.1, 0, 0}, {0.1, 0.5, 0}}});
    change([&] {
        // The arc has its centre at (0, 30), a radius of 10, and runs from -2.5 to 2.5 radians.
        // The plane x = 0 meets it at about -1.57 and 1.57, which gives a middle part and two
        // ends.
        const GArc line({0, 30, 0}, {1, 0, 0}, {0, 1, 0}, 10, -2.5, 2.5);
        wall = makeNewWall(WallClass::Basic, &doc, line, addLayers(1), floor->getId(), 3);
        maker = draw(new PartMaker(&doc, new PartMakerMethodToDivideVolumes));
        maker->addToSourceElements_(HostOrLinkElementId(wall->getId()));
        method = static_cast<PartMakerMethodToDivideVolumes*>(maker->getPartMakerMethodForWrite_());
        method->addDivider(addPlane(0, 0));
    });
    const auto getVolumes = [&] {
        std::vector<double> volumes;
        for (const ElementId id : maker->getPartIds())
            volumes.push_back(volumeOf(doc.getElement(id)));
        return volumes;
    };
    std::vector<double> due = getVolumes();
    ASSERT_EQ(due.size(), 3);
    change([&] { method->setProfileTypeId(rebate->getId()); });
    const std::vector<double> fitted = getVolumes();
    ASSERT_EQ(fitted.size(), 3);
    // At each crossing, half of a solid 0.1 deep and 3 high is moved to the other side of the plane.
    std::vector<double> changes;
    // Pairing by index relies on the parts keeping their order when the profile is set.
    for (int i : {0, 1, 2})
        changes.push_back(std::fabs(fitted[i] - due[i]));
    // Sorting puts the middle part last, whatever its place in the list. It borders both
    // crossings, and both steps change it in the same direction, so it changes by 2 * 0.15 = 0.3.
    std::sort(changes.begin(), changes.end());
    EXPECT_NEAR(changes[0], 0.15, 2e-3);
    EXPECT_NEAR(changes[1], 0.15, 2e-3);
    EXPECT_NEAR(changes[2], 0.3, 2e-3);
    // One plane needs one profile instance, even though it crosses the wall twice.
    EXPECT_EQ(method->getProfileInsts().size(), 1);
}

// A step in the middle, 0.1 deep, follows the curve of the wall, so its outer half is longer than the inner one.
TEST_F(DividedWallTest, RoundWallPartsFitOnTopOfEachOther) {
    const FamilySymbol* rebate = addProfile("Rebate", {{{0, -0.5, 0}, {0, 0, 0}, {0.1, 0, 0}, {0.1, 0.5, 0}}});
    constexpr double angle = 2.5, inner = 9.5, middle = 10, outer = 10.5;
    // The area of a ring sector: for radii 9.5 to 10.5 it is 0.5 * 2.5 * (110.25 - 90.25) = 25.
    const auto getArea = [](double from, double to) { return 0.5 * angle * (to * to - from * from); };
    change([&] {
        const GArc line({3, 30, 0}, {1, 0, 0}, {0, 1, 0}, middle, 0.5, 0.5 + angle);
        wall = makeNewWall(WallClass::Basic, &doc, line, addLayers(1), floor->getId(), 3);
        maker = draw(new PartMaker(&doc, new PartMakerMethodToDivideVolumes));
        maker->addToSourceElements_(HostOrLinkElementId(wall->getId()));
        method = static_cast<PartMakerMethodToDivideVolumes*>(maker->getPartMakerMethodForWrite_());
        method->addDivider(addLevel(1));
    });
    const double whole = getArea(inner, outer);
    // The level at height 1 divides a wall 3 high, so the parts are 1 and 2 high: volumes of 25
    // and 50.
    expectParts(whole, 2 * whole);
    change([&] { method->setProfileTypeId(rebate->getId()); });
    // The outer half covers 0.5 * 2.5 * (110.25 - 100) = 12.8125, so the step holds 1.28125. It
    // passes from the upper part to the lower.
    const double step = 0.1 * getArea(middle, outer);
    expectParts(whole + step, 2 * whole - step);
}

// A step in the middle, 0.1 deep, between planes whose distance is the thickness of the wall.
TEST_F(DividedWallTest, DivisionProfileMatchesTheWallThickness) {
    const FamilySymbol* rebate = loadDrawnFamily(&doc, "Rebate.family", OST_DivisionProfile, [](ADocument* drawn) {
        Drawing drawing(drawn);
        FamilyBase* family = drawn->getOwnerFamilyBase();
        family->addUserParam(DIVISION_PROFILE_WIDTH, 1.0);
        family->getDefaultParamsForWrite()->setInstanceParam(DIVISION_PROFILE_WIDTH, true);
        RefPlane *low = drawing.addPlane(1, -0.5), *middle = drawing.addPlane(1, 0), *high = drawing.addPlane(1, 0.5);
        middle->setLocked_(true);
        // The width drives the distance between the outer planes. With the middle plane locked and
        // both segments equal, they move symmetrically about y = 0.
        drawing.addDimension(low, high, {0, 1, 0})->setSegParamId(drawing.evaluator, 0, DIVISION_PROFILE_WIDTH);
        LinearConstraint::create(drawn, {refTo(low), refTo(middle), refTo(high)}, {0, 1, 0}, {0, 0, 1})
            ->setSegsEqual(true);
        const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
        const XYZ points[] = {{-1, -0.5, 0}, {0, -0.5, 0}, {0, 0, 0}, {0.1, 0, 0}, {0.1, 0.5, 0}, {1, 0.5, 0}};
        // The planes match the lines along x, at y = -0.5, 0 and 0.5. The two lines across the
        // thickness have no plane, since their length must follow the width.
        const RefPlane* planes[] = {low, nullptr, middle, nullptr, high};
        Arr<ElementId> lines;
        for (int i = 0; i < 5; ++i) {
            lines.push_back(drawing.addLine(plane, points[i], points[i + 1])->getId());
            if (planes[i])
                drawing.addDimension(planes[i], drawn->getElement(lines[i]), {0, 1, 0}, nullptr, true);
        }
        autoJoin(drawn, false, lines);
    });
    change([&] { method->setProfileTypeId(rebate->getId()); });
    expectParts(15.15, 14.85);
    change([&] { Drawing::changeType(wall, addLayers(0.4)); });
    // At 0.4 thick the wall has a volume of 12, or 6 a side. The step is still 0.1 deep but now
    // 0.2 wide: 0.1 * 0.2 * 3 = 0.06.
    expectParts(6.06, 5.94);
}

}  // namespace
