// Mullions are on the border of a grid and on its lines, and panels start beside the border mullions.
#include "Inkwell/PreviewPicture.h"
#include "Kitwise/Assembly.h"
#include "Pictal/Pick.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Graphics/DrawingOffice.h"
#include "tests/Mullara/CurtainProject.h"

namespace {

// Checks mullions mostly through volumes. The fixture divides the wall front, 12 long and 6 high,
// into four cells of 6 by 3 and gives it bars of 0.2 by 0.2 on the border and the lines. Panels
// are 0.1 thick; they end at the inner side of a border mullion but reach the middle of a grid
// line, so each has 5.8 * 2.8 * 0.1 = 1.624. Tests change a type, a line or a member and compare
// the new volumes, and some undo their last change to start again from a known state.
struct MullionTest : CurtainProject {
    // Initialized before the constructor's body, which needs its id.
    FamilySymbol* bar = loadMullionFamily("Bar", 0.2, 0.2);

    MullionTest() {
        change([&] {
            // The order matters: tests find the upright line at index 0 with the tag FirstDrawn,
            // and the level line at index 1 with the tag FirstDrawn + 1.
            addLine(front, GridDirection::Upright, 6);
            addLine(front, GridDirection::Level, 3);
        });
        change([&] {
            for (const ElementId param : {AUTO_MULLION_BORDER, AUTO_MULLION_LINE})
                EXPECT_EQ(curtain->setMemberTypeId(param, bar->getId()), Err_Success);
        });
    }
    // Takes the list by value and returns the extended copy. Smaller volumes go first, as in the
    // other expected lists.
    static std::vector<double> join(std::vector<double> some, int count, double more) {
        some.insert(some.end(), count, more);
        return some;
    }
};

TEST_F(MullionTest, MullionsInOneDirectionRunThrough) {
    // The three upright mullions are 6 long, and 6 * 0.04 = 0.24. Each of the three level ones is
    // cut in two pieces, which lose 0.2 at the border and 0.1 at the middle mullion: 5.7 * 0.04 =
    // 0.228.
    EXPECT_EQ(getVolumes(front, true), join(std::vector<double>(6, 0.228), 3, 0.24));
    EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.624));

    FamilyInstance* left = getMember(front, GridPlace::OnUpright, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(left);
    const FamilySymbol* wide = loadMullionFamily("Wide", 0.4, 0.2);
    // The two panels on the left now start 0.4 from the edge: 5.6 * 2.8 * 0.1 = 1.568. Those on
    // the right keep their size.
    changeTo("the left one gets wider", {1.568, 1.568, 1.624, 1.624}, [&] {
        lockElement(&doc, left->getId(), false);
        EXPECT_EQ(left->changeTypeIdInternal(wide->getId(), nullptr, true), Err_Success);
    });
    // Without this the left panels would still be 1.568 when all four are compared again below.
    EXPECT_TRUE(doc.getTransactions().undo());

    // Now the level mullions are 12 long, 12 * 0.04 = 0.48, and the upright pieces have (3 - 0.2 -
    // 0.1) * 0.04 = 0.108. The last argument selects mullions instead of panels.
    changeTo(
        "level ones run through", join(std::vector<double>(6, 0.108), 3, 0.48),
        [&] { curtain->setThroughDirection(GridDirection::Level); }, true);
    EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.624));
}

// An asymmetrical mullion starts at the edge, however it is rotated.
TEST_F(MullionTest, BorderMullionsStayInsideTheEdge) {
    const FamilySymbol* lopsided = CurtainFamilies::loadMullion(&doc, "Lopsided", {-0.1, 0.3}, 0.2);
    change([&] { curtain->setMemberTypeId(AUTO_MULLION_BORDER, lopsided->getId()); });
    const auto expectInside = [&](const char* when) {
        for (const int tag : {GridLineTag::Left, GridLineTag::Right}) {
            Outline box;
            const FamilyInstance* post = getMember(front, GridPlace::OnUpright, {tag, GridLineTag::Bottom});
            // A failed assertion leaves only this lambda, and the test goes on with the next call.
            ASSERT_TRUE(post && post->getBBox(&box));
            // The wall reaches from x = 10 to 22 and the mullion is 0.4 wide, so the right one
            // must start at 21.6.
            const double edge = tag == GridLineTag::Left ? 10 : 21.6;
            EXPECT_NEAR(box.getMin().x, edge, 1e-9) << when;
            EXPECT_NEAR(box.getMax().x, edge + 0.4, 1e-9) << when;
        }
        // The border takes 0.4 from each panel in both directions: 5.6 * 2.6 * 0.1 = 1.456.
        EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.456)) << when;
    };
    expectInside("at first");
    change([&] {
        // Flipping turns the extent from -0.1 to 0.3 into one from -0.3 to 0.1. The mullion must
        // shift to make up for that, or it would stick out of the wall.
        for (const int tag : {GridLineTag::Left, GridLineTag::Right})
            getMember(front, GridPlace::OnUpright, {tag, GridLineTag::Bottom})->flipX();
    });
    expectInside("flipped");
    EXPECT_TRUE(doc.getTransactions().undo());
    expectInside("undone");
}

TEST_F(MullionTest, BorderMullionsCoverLinesNearTheEdge) {
    auto* upright = doc.getElementAs<CurtainGridLine>(getGrid(front)->getGridLineIds()[0]);
    // At 11.9 the line is under the right border mullion, which begins at 11.8. The cells beyond
    // it have no room, so one panel remains in each row: 11.6 * 2.8 * 0.1 = 3.248.
    changeTo("0.1 from the edge", {3.248, 3.248}, [&] { EXPECT_EQ(upright->setDistance(11.9), Err_Success); });
}

TEST_F(MullionTest, MovingMullionsMovesTheirGridLine) {
    const auto* line = doc.getElementAs<CurtainGridLine>(getGrid(front)->getGridLineIds()[1]);  // the horizontal line
    const auto on = [&](int upright) {
        return getMember(front, GridPlace::OnLevel, {upright, GridLineTag::FirstDrawn + 1})->getId();
    };
    // Both pieces of the mullion on the level line. They share that line, so moving them together
    // must shift it once, to 3.5 and not to 4.
    const kvo::Set<ElementId> both = {on(GridLineTag::Left), on(GridLineTag::FirstDrawn)};
    // Only the vertical 0.5 counts for a level line; the movement along the wall and out of it has
    // no effect on the distance.
    change([&] { EXPECT_EQ(transformElements(&doc, both, Trf::translation({1, 1, 0.5})), Err_Success); });
    EXPECT_NEAR(line->getDistance(), 3.5, 1e-9);
    // 3.5 + 9 is above the top of the wall. The move is refused and the line stays where it was.
    change([&] { EXPECT_NE(transformElements(&doc, both, Trf::translation({0, 0, 9})), Err_Success); });
    EXPECT_NEAR(line->getDistance(), 3.5, 1e-9);
}

TEST_F(MullionTest, GridMembersCannotJoinAnAssembly) {
    int numMembers = 0;
    for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (const auto* member = doc.getElementAs<FamilyInstance>(id); member->getHostId() == front->getId()) {
            EXPECT_FALSE(Assembly::canBeMember(&doc, id)) << member->getCategoryId().getInt();
            ++numMembers;
        }
    // Three upright mullions run through and three level ones have two pieces each, which makes
    // nine. The count also shows that the loop did find the members.
    EXPECT_EQ(numMembers, 4 + 9) << "panels and mullions";
}

// This applies until the type specifies another mullion.
TEST_F(MullionTest, UnlockedMullionCanBeDeleted) {
    const FamilyInstance* left = getMember(front, GridPlace::OnUpright, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(left);
    const ElementId id = left->getId();
    AString why;
    change([&] { EXPECT_NE(deletePicks(&doc, {Pick(id)}, &why), Err_Success) << "it is locked"; });
    EXPECT_STREQ(why.c_str(), "The curtain wall would recreate it. Unlock it first.");
    // Without the left mullion its two panels reach the edge: 6 * 2.8 * 0.1 = 1.68. Unlocking has
    // to come first, as the refusal above shows.
    changeTo("taken away", {1.624, 1.624, 1.68, 1.68}, [&] {
        lockElement(&doc, id, false);
        EXPECT_EQ(deletePicks(&doc, {Pick(id)}), Err_Success);
    });
    changeTo("a locked one comes back", {1.624, 1.624, 1.68, 1.68}, [&] {
        // Deletes directly, without the check in deletePicks that refuses locked members.
        // Regeneration must then put the mullion back, so the volumes stay the same.
        doc.deleteElementAndChildren(
            getMember(front, GridPlace::OnUpright, {GridLineTag::Right, GridLineTag::Bottom})->getId());
    });
    const FamilySymbol* wide = loadMullionFamily("Wide", 0.4, 0.2);
    // All four panels are equal again, so the new border type also fills the place on the left
    // that was empty.
    changeTo("another type", std::vector<double>(4, 5.6 * 2.6 * 0.1),
             [&] { curtain->setMemberTypeId(AUTO_MULLION_BORDER, wide->getId()); });
}

TEST_F(MullionTest, AddedMullionNeedsAnEmptyPlace) {
    const GridPlace place(front->getId(), GridPlace::OnUpright, {GridLineTag::Left, GridLineTag::Bottom});
    const ElementId former = getGrid(front)->getMemberId(place);
    change([&] {
        lockElement(&doc, former, false);
        EXPECT_EQ(deletePicks(&doc, {Pick(former)}), Err_Success);
    });
    ElementId added[2];
    // Both changes succeed, but the place can hold one mullion. The first one keeps it, and no
    // element is left of the second.
    for (ElementId& id : added)
        EXPECT_EQ(change([&] { id = DLLAccess_Tarnhold::getInstance()->createGridMember(&doc, place, bar->getId()); }),
                  Err_Success);
    EXPECT_EQ(getGrid(front)->getMemberId(place), added[0]);
    EXPECT_EQ(getVolumes(front), std::vector<double>(4, 1.624));
    EXPECT_FALSE(doc.getElement(added[1]));
}

// The detail is drawn like the asymmetrical mullion, and must cover the same area.
TEST_F(MullionTest, ProfileDetailRepresentsMullionsInDrawings) {
    // The same rectangle as the lopsided mullion, from -0.1 to 0.3 across and 0.2 deep. With a
    // different outline the boxes compared below could not match.
    const std::vector<XYZ> section{{-0.1, 0, 0}, {0.3, 0, 0}, {0.3, -0.2, 0}, {-0.1, -0.2, 0}};
    FamilySymbol* lopsided = CurtainFamilies::loadMullion(&doc, "Lopsided", {-0.1, 0.3}, 0.2, true);
    const FamilySymbol* detail = loadDrawnFamily(&doc, "Detail", OST_ProfileFamilies, [&](ADocument* drawn) {
        Drawing drawing(drawn);
        const ElementId plane = drawing.addSketchPlane(drawing.addPlane(2, 0))->getId();
        for (int i = 0; i < 4; ++i)
            CurveElem::create(drawn, Owner<GCurve>(new GLine(section[i], section[(i + 1) % 4])), plane,
                              CurveElem::Type::Symbolic);
    });
    std::vector<DBView*> views;
    change([&] {
        for (const bool isCeiling : {false, true})
            views.push_back(draw(new DBViewPlan(&doc, ElementId(), floor->getId(), isCeiling)));
        // Two sections at x = 13 that look in opposite directions. They cut the left piece of the
        // level mullion, which lies between x = 10 and 16.
        for (const double side : {1.0, -1.0}) {
            auto* view =
                draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
            const XYZ origin(13, 0, 0), right(0, side, 0), up(0, 0, 1);
            view->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
            views.push_back(view);
        }
        for (const ElementId param : {AUTO_MULLION_BORDER, AUTO_MULLION_LINE})
            curtain->setMemberTypeId(param, lopsided->getId());
    });
    FamilyInstance *post = getMember(front, GridPlace::OnUpright, {GridLineTag::FirstDrawn, GridLineTag::Bottom}),
                   *rail = getMember(front, GridPlace::OnLevel, {GridLineTag::Left, GridLineTag::FirstDrawn + 1});
    ASSERT_TRUE(detail && post && rail);
    const auto set = [&](ElementId param, const ParameterValue& value) {
        change([&] { EXPECT_EQ(lopsided->setParameterValue(param, &value), Err_Success); });
    };
    // Collects lines and areas in one box, because a mullion without a detail shows no lines,
    // while the detail shows its four.
    const auto getBox = [&](int view, const FamilyInstance* mullion, std::size_t numLines) {
        const Seen seen(views[view], mullion);
        EXPECT_EQ(seen.lines.size(), numLines);
        Outline box;
        for (const auto* shapes : {&seen.lines, &seen.areas})
            for (const ViewPicture::Shape& shape : *shapes)
                for (const UV& point : shape.outlines[0])
                    box.addPoint({point.u, point.v, 0});
        return box;
    };
    const auto expectSamePlace = [&](const char* when) {
        SCOPED_TRACE(when);
        std::vector<Outline> boxes;
        // Measured before the detail is set, as the reference for the same views afterwards. Plans
        // cut the post and sections cut the rail.
        for (int view = 0; view < 4; ++view)
            boxes.push_back(getBox(view, view < 2 ? post : rail, 0));
        set(MULLION_PROFILE, ElementIdParameterValue(detail->getId()));
        for (int view = 0; view < 4; ++view) {
            const Outline box = getBox(view, view < 2 ? post : rail, 4);
            EXPECT_TRUE(vecAlmostEqual(box.getMin(), boxes[view].getMin(), 1e-6)) << view;
            EXPECT_TRUE(vecAlmostEqual(box.getMax(), boxes[view].getMax(), 1e-6)) << view;
        }
        // Takes back the detail, so that the next call again starts with the mullion's own shape.
        // This works because setting it was the last change.
        EXPECT_TRUE(doc.getTransactions().undo());
    };
    expectSamePlace("at first");
    change([&] {
        post->flipX();
        rail->flipX();
    });
    expectSamePlace("flipped");
    change([&] { front->flip_(&doc); });
    expectSamePlace("with the wall inside out");

    set(MULLION_PROFILE, ElementIdParameterValue(detail->getId()));
    // The post stands at x = 16, so the section at x = 13 does not cut it and must still show its
    // areas.
    EXPECT_GT(Seen(views[3], post).areas.size(), 0u) << "from its side it is what it was";
    const Outline before = getBox(0, post, 4);
    set(MULLION_PROFILE_ACROSS, DoubleParameterValue(0.5));
    // The shift applies to the drawn detail, which must still have four lines.
    EXPECT_NEAR(getBox(0, post, 4).getMin().x, before.getMin().x - 0.5, 1e-6);
}

// A mullion in front of the panels must stay in front.
TEST_F(MullionTest, MullionsAreMirroredWithTheCurtainWall) {
    const FamilySymbol* rail = CurtainFamilies::loadMullion(&doc, "Rail", {-0.1, 0.1}, 0.3, true);
    change([&] { EXPECT_EQ(curtain->setMemberTypeId(AUTO_MULLION_LINE, rail->getId()), Err_Success); });
    const auto getMiddle = [&] {
        Outline box;
        getMember(front, GridPlace::OnUpright, {GridLineTag::FirstDrawn, GridLineTag::Bottom})->getBBox(&box);
        return 0.5 * (box.getMin() + box.getMax());
    };
    const XYZ before = getMiddle();
    // Makes sure that the mullion is off the wall's middle. Otherwise one on the wrong side after
    // mirroring would go unnoticed.
    EXPECT_GT(std::fabs(before.y - 5), 0.1);
    // Normals along the wall, across it and oblique to it.
    for (const XYZ& normal : {XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0.6, 0.8, 0)}) {
        const Plane plane(normal, {3, 4, 0});
        Trf mirrored;
        mirrored.setMirrorTrf(plane.getOrigin(), plane.getNorm());
        // Both ways to mirror must give the same result. Each is undone, so before stays valid for
        // the next round.
        for (const bool withTrf : {false, true}) {
            SCOPED_TRACE(testing::Message() << normal.x << (withTrf ? " by a Trf" : ""));
            change([&] {
                EXPECT_EQ(withTrf ? transformElements(&doc, {front->getId()}, mirrored)
                                  : mirrorElements(&doc, {front->getId()}, plane),
                          Err_Success);
            });
            EXPECT_TRUE(vecAlmostEqual(getMiddle(), mirrored.mapPoint(before), 1e-9));
            EXPECT_TRUE(doc.getTransactions().undo());
        }
    }
}

TEST_F(MullionTest, MullionTypesHaveAPreview) { EXPECT_TRUE(PreviewPicture::drawType(&doc, bar->getId())); }

}  // namespace
