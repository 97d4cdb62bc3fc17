// View-specific elements: texts, tags, symbols, detail components, filled regions and dimensions.
#include "Annora/DBViewSchedule.h"
#include "Annora/FilledRegion.h"
#include "Annora/IndependentTag.h"
#include "Annora/Leader.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Inkwell/PaintOrder.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Dimensions/LeaderStyle.h"
#include "Kernova/Views/MarkTypes.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/DoorTags.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/Viewport.h"
#include "Wallix/CompoundStructure.h"
#include "Zonara/RoomElem.h"
#include "tests/Graphics/DrawingOffice.h"
#include "tests/support/Phases.h"

#include <fstream>
#include <numbers>
#include <sstream>

namespace {

// Builds small models through the drawing helpers inherited from DrawingOffice, takes a picture of
// one element in one view and compares it with coordinates worked out by hand. Edits run inside
// change and the picture is taken afterwards, with Seen or, inside everywhere, with look on the
// document passed in. Model positions are given in millimetres, but annotation families are drawn
// in millimetres of paper, so in a 1:100 plan 1 mm of a tag covers 100 mm. Several tests undo
// their last change so that the next case starts from the same model.
struct DrawnInViewsTest : DrawingOffice {
    // The clipboards are not members of the fixture, so what a test has copied would outlive it.
    // This body runs before the base class and its document are destroyed.
    ~DrawnInViewsTest() override { clearClipboards(); }

    // In millimetres.
    std::vector<double> measureLines(const Element* element) const {
        // Lengths are rounded to whole millimetres, so that two results can be compared with ==
        // even after a rotation has changed the last digits. They stay in the order in which the
        // view draws the lines, so a comparison also fails if that order changes.
        std::vector<double> lengths;
        for (const ViewPicture::Shape& line : Seen(plans[0], element).lines) {
            // This is the straight distance between the first and last points of the outline;
            // points in between are not counted.
            const UV way = line.outlines[0].back() - line.outlines[0].front();
            lengths.push_back(std::round(std::hypot(way.u, way.v) / kMm));
        }
        return lengths;
    }
    // An annotation family: its 10 mm line is a paper size and covers 1000 mm at 1:100 but 500 mm
    // at 1:50.
    FamilySymbol* loadNorth() {
        return load("North", OST_GenericAnnotation, [](FamilyAuthor& author) {
            author.addLine({0, 0, 0}, {0, 10, 0});
            author.addText("N", {-1, 15, 0});
        });
    }
    // A detail component is drawn in model size, unlike an annotation: its line is 240 mm long in
    // the plan whatever the scale.
    FamilySymbol* loadBrick() {
        return load("Brick", OST_DetailComponents, [](FamilyAuthor& author) {
            author.addLine({0, 0, 0}, {240, 0, 0});
        });
    }
    FamilySymbol* loadChair() {
        return load("Chair", OST_Furniture, [](FamilyAuthor& author) { author.addBlock({0, 0, 0}, {500, 400, 450}); });
    }
    // The door stands in the middle of a 6 m wall along the x axis, so its centre is at (3000, 0).
    // The tests that use it rely on this point for leader ends and tag positions. The wall remains
    // reachable as the door's host.
    FamilyInstance* placeDoor() {
        const FamilySymbol* type = loadInsert("Door", OST_Doors);
        const VWall* wall = addWall(at(0, 0), at(6000, 0));
        Instance* door = nullptr;
        change([&] { door = Drawing::place(type, at(3000, 0), wall); });
        return asKindOf<FamilyInstance>(door);
    }
    // The head is a point in the model, in the coordinates of the first plan, which owns the tag.
    // The tag is created in a change of its own, so the element must already exist and this is
    // called outside other changes in these tests.
    IndependentTag* addTag(const Element* element, const XYZ& head, bool withLeader, const FamilySymbol* type) {
        IndependentTag* tag = nullptr;
        change([&] {
            tag = draw(new IndependentTag(&doc, plans[0]->getId(), HostOrLinkElementId(element->getId()), head,
                                          withLeader, 0, type->getId()));
        });
        return tag;
    }
    // Does not open a change itself, so callers wrap it in one; setScale below does that on its
    // own. A refused value is recorded as a failure, but the test goes on.
    static void setText(Element* element, ElementId param, const char* text) {
        const StringParameterValue value(text);
        EXPECT_EQ(element->setParameterValue(param, &value), Err_Success);
    }
    // The scale is given as its denominator: 50 stands for 1:50, which doubles the size of
    // everything on paper compared with 1:100 and halves the model length that an annotation
    // covers.
    void setScale(DBView* view, int oneTo) {
        const IntegerParameterValue scale(oneTo);
        change([&] { EXPECT_EQ(view->setParameterValue(VIEW_SCALE, &scale), Err_Success); });
    }
};

// The frame lines are 3 mm above and below the head on paper, which is 300 mm at 1:100. With the
// head at y = 1000, the leader must start at the lower line, 1000 - 300 = 700, and not at the head
// itself. It ends in the wall at y = 0.
TEST_F(DrawnInViewsTest, LeaderStartsAtTheTagFrame) {
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) {
        for (const double y : {-3.0, 3.0})
            author.addLine({-5, y, 0}, {5, y, 0});
    });
    const IndependentTag* tag = addTag(placeDoor(), at(3000, 1000), true, type);
    EXPECT_TRUE(Seen(plans[0], tag).hasLine(3000, 700, 3000, 0));
}

// The family has a label but no lines, so the one line in the picture is the leader, and the text
// is all it has to keep clear of.
TEST_F(DrawnInViewsTest, LeaderAvoidsTheTextOfAFramelessTag) {
    FamilyInstance* door = placeDoor();
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) {
        author.addLabel({DOOR_NUMBER}, {-5, 1, 0});
    });
    // The label takes its text from the door, so the number is set before the tag is drawn; the
    // test needs a text whose outline it can measure.
    change([&] { setText(door, DOOR_NUMBER, "T-12"); });
    const Seen seen(plans[0], addTag(door, at(3000, 1000), true, type));
    ASSERT_EQ(seen.texts.size(), 1u);
    ASSERT_EQ(seen.lines.size(), 1u);
    // The two bounds enclose the start of the leader: below the given corner of the text, but
    // still above y = 500, so that it begins near the tag and not halfway to the door.
    EXPECT_LT(seen.lines[0].outlines[0].front().v, seen.texts[0].outlines[0][2].v);
    EXPECT_GT(seen.lines[0].outlines[0].front().v, 500 * kMm);
}

// It is 40 mm wide on paper, and 4 m in the plan.
TEST_F(DrawnInViewsTest, LeaderStartsAtItsSymbol) {
    FamilyInstance* symbol = place(load("Mark", OST_GenericAnnotation,
                                        [](FamilyAuthor& author) {
                                            author.addLine({-20, -5, 0}, {20, 5, 0});
                                        }),
                                   {11000, 5000, 0}, plans[0]);
    // Both leaders leave on the left. The symbol reaches from 11000 - 2000 = 9000 to 13000, so
    // they start at x = 9000, at the height of its origin.
    change([&] { symbol->setLeadersNumber(2, true, true); });
    // This is 11000 - 5080 = 5920. The first leader ends there at y = 5000 and the second 508 mm
    // lower, at y = 4492.
    const double left = 11000 - 50800 / 10.0;
    EXPECT_TRUE(Seen(plans[0], symbol).hasLine(9000, 5000, left, 5000));
    EXPECT_TRUE(Seen(plans[0], symbol).hasLine(9000, 5000, left, 5000 - 508));
    // The end moves from x = 5920 to 20920, past the right edge of the symbol at 13000, so the
    // leader must now start at that edge. The leader is moved directly and not through a method of
    // the symbol, which is why the symbol's atom is marked as touched in the same change.
    change([&] {
        EXPECT_EQ((*symbol->getLeadersFW())[0]->movePick(at(15000, 0), Leader::Part::End), Err_Success);
        symbol->markAtomTouched(AtomType::Finish);
    });
    everywhere([&](const ADocument& in) {
        EXPECT_TRUE(look(in, plans[0], symbol).hasLine(13000, 5000, left + 15000, 5000)) << "from its other side";
    });
    // Moving the symbol must take along both the start of the leader and the end that was dragged,
    // so both are now at y = 6000.
    change([&] { Drawing::move(symbol, at(0, 1000)); });
    EXPECT_TRUE(Seen(plans[0], symbol).hasLine(13000, 6000, left + 15000, 6000));
}

// The tag's type specifies the arrowhead, which is 3 mm long on paper. The leader ends at the centre of the door.
TEST_F(DrawnInViewsTest, LeaderEndsInTheTagTypesArrowhead) {
    FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) { author.addLine({-5, 0, 0}, {5, 0, 0}); });
    LeaderStyle* arrow = nullptr;
    // An angle of 90 degrees puts each side of the arrow at 45 degrees to the leader. At 1:100 the
    // head is 300 mm long, and the leader comes straight down to (3000, 0), so the sides begin 300
    // mm above that point and 300 mm to its left and right.
    change([&] {
        arrow = draw(new LeaderStyle(&doc, "Arrow"));
        arrow->setTickType(LeaderStyle::Tick::Arrow);
        arrow->setArrowSizeAndAngle(3 * kMm, std::numbers::pi / 2);
    });
    const IndependentTag* tag = addTag(placeDoor(), at(3000, 2000), true, type);
    // These are the tag's own line and its leader. The count is taken before the type has an
    // arrowhead, so that the lines found later must come from it.
    EXPECT_EQ(Seen(plans[0], tag).lines.size(), 2u) << "no arrow";
    change([&] { type->addParamElementId(LEADER_ARROWHEAD, arrow->getId()); });
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, plans[0], tag);
        EXPECT_TRUE(seen.hasLine(2700, 300, 3000, 0));
        EXPECT_TRUE(seen.hasLine(3300, 300, 3000, 0));
    });
    // Once filled, the head is an area. The arrow is a triangle with a base of 600 mm and a height
    // of 300 mm, which is 300 * 300 = 90000 square millimetres; the dot is a circle with a
    // diameter of 300 mm, about 70686. The tolerance of 100 is far smaller than the difference
    // between the two.
    for (const int shape : {LeaderStyle::Tick::Arrow, LeaderStyle::Tick::Dot}) {
        change([&] {
            arrow->setTickType(shape);
            arrow->setArrowFilled(true);
        });
        const Seen seen(plans[0], tag);
        // This must be an ASSERT, since the lines below read the first area.
        ASSERT_EQ(seen.areas.size(), 1u);
        EXPECT_TRUE(seen.areas[0].fill.isSolid);
        EXPECT_NEAR(getArea(seen.areas[0].outlines) / kMm / kMm,
                    shape == LeaderStyle::Tick::Dot ? std::numbers::pi * 150 * 150 : 300 * 300, 100);
    }
}

TEST_F(DrawnInViewsTest, TagIsHiddenWithItsElement) {
    FamilyInstance* door = placeDoor();
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) {
        author.addLine({-5, 0, 0}, {5, 0, 0});
    });
    const IndependentTag* tag = addTag(door, at(3000, 1000), true, type);
    // The door exists from the first phase until it is demolished in the second. The view starts
    // in the phase in which it is created, where the tag has to be visible; otherwise its absence
    // later would prove nothing.
    change([&] {
        door->setPhaseCreated_(addPhase(&doc));
        door->setPhaseDemolished_(addPhase(&doc, "Later"));
        plans[0]->setViewPhaseId(door->getCreatedPhaseId());
    });
    EXPECT_TRUE(plans[0]->getGRep(tag));
    // Only the phase of the view changes here. Neither the tag nor the door is touched, so the tag
    // must disappear because its door does.
    change([&] { plans[0]->setViewPhaseId(door->getDemolishedPhaseId()); });
    EXPECT_FALSE(plans[0]->getGRep(tag));
}

TEST_F(DrawnInViewsTest, TagShowsTheDoorNumber) {
    FamilyInstance* door = placeDoor();
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) {
        author.addLabel({DOOR_NUMBER}, {-5, 5, 0});
        author.addLine({-5, 0, 0}, {5, 0, 0});
    });
    change([&] { setText(door, DOOR_NUMBER, "T-12"); });
    const IndependentTag* tag = addTag(door, at(3000, 1000), false, type);
    // The line reaches 5 mm to either side of the head, which is 500 mm at 1:100: from 2500 to
    // 3500. The tag belongs to the first plan and must not appear in the other one.
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, plans[0], tag);
        EXPECT_EQ(seen.getTexts(), "T-12");
        EXPECT_TRUE(seen.hasLine(2500, 1000, 3500, 1000));
        EXPECT_TRUE(look(in, plans[1], tag).isEmpty());
    });
    // At 1:50 the same 5 mm cover 250 mm, so the line shrinks in the plan to 2750 to 3250 around
    // an unchanged head.
    setScale(plans[0], 50);
    EXPECT_TRUE(Seen(plans[0], tag).hasLine(2750, 1000, 3250, 1000));
}

// The distance is half the tag's mean size on paper, here at 1:100, plus any additional offset.
TEST_F(DrawnInViewsTest, TagIsPlacedClearOfTheDoorsWall) {
    const HostOrLinkElementId door(placeDoor()->getId());
    // The loaded type is not passed on: the call below gets no type, so it has to find this one by
    // itself. The lines give the tag a width of 10 mm and a height of 6 mm.
    load("Tag", OST_DoorTags, [](FamilyAuthor& author) {
        author.addLine({-5, -3, 0}, {5, -3, 0});
        author.addLine({-5, 3, 0}, {5, 3, 0});
    });
    XYZ head;
    EXPECT_EQ(
        DLLAccess_Tarnhold::getInstance()->getDefHeadPosForDoorWindowTag(&doc, door, plans[0], &head, true, 2 * kMm),
        Err_Success);
    // The mean size is (10 + 6) / 2 = 8 mm, half of it is 4, and with the offset of 2 the distance
    // is 6 mm on paper, or 600 mm in the plan. The absolute value accepts either side of the wall.
    EXPECT_NEAR(std::fabs(head.y) / kMm, 100 * (0.5 * (10 + 6) / 2 + 2), 1e-6);
}

// A tag moved together with its door must not move twice.
TEST_F(DrawnInViewsTest, TagsAndLeadersFollowTheirDoor) {
    FamilyInstance* door = placeDoor();
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) { author.addLabel({DOOR_NUMBER}); });
    IndependentTag *beside = addTag(door, at(3000, 1000), false, type),
                   *away = addTag(door, at(4000, 2000), true, type);
    // The first argument is the x of the door, which the tag beside it and the end of the other
    // tag's leader must share. The head of the tag with a leader has its own x, because it stays
    // where it is when only the door moves.
    const auto expect = [&](double x, double headOfAway) {
        EXPECT_NEAR(beside->getHead().x / kMm, x, 0.01);
        EXPECT_NEAR(beside->getHead().y / kMm, 1000, 0.01);
        EXPECT_NEAR(away->getHead().x / kMm, headOfAway, 0.01);
        EXPECT_NEAR(away->getLeader()->getEnd().x / kMm, x, 0.01);
        EXPECT_NEAR(away->getLeader()->getEnd().y / kMm, 0, 0.01) << "in the wall, not between leaf and swing";
    };
    expect(3000, 4000);
    change([&] { Drawing::move(door, at(500, 0)); });
    expect(3500, 4000);
    // All three are moved in one call. Each must move by exactly 500 mm: if the tags also followed
    // their door, the heads would end at 4500 and 5000 instead of 4000 and 4500.
    change([&] {
        transformElements(&doc, {door->getId(), beside->getId(), away->getId()}, Trf::translation(at(500, 0)));
    });
    expect(4000, 4500);
    // Back to the door at 3500. Moving the tag by nothing must not detach it: when the door then
    // moves by -500, the tag still follows to 3000.
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { Drawing::move(beside, at(0, 0)); });
    change([&] { Drawing::move(door, at(-500, 0)); });
    expect(3000, 4000);
}

// The centre of its bounding box is between the arms.
TEST_F(DrawnInViewsTest, LeaderEndsOnAnLShapedCounter) {
    // The arms cover y from 0 to 650 for x up to 3000, and x from 0 to 650 for y up to 2400. The
    // centre of the whole box is (1500, 1200), which lies in neither arm.
    const FamilySymbol* counters = load("Counter", OST_Furniture, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {3000, 650, 1000});
        author.addBlock({0, 650, 0}, {650, 2400, 1000});
    });
    const FamilySymbol* type = load("Tag", OST_MultiCategoryTags, [](FamilyAuthor& author) {
        author.addLine({-5, 0, 0}, {5, 0, 0});
    });
    const Instance* counter = nullptr;
    change([&] { counter = Drawing::place(counters, at(0, 0)); });
    // The leader must therefore end on the counter itself: the point nearest to (1500, 1200) is
    // straight below it, on the edge of the long arm at (1500, 650).
    const XYZ end = addTag(counter, at(4000, 4000), true, type)->getLeader()->getEnd();
    EXPECT_NEAR(end.x / kMm, 1500, 0.01);
    EXPECT_NEAR(end.y / kMm, 650, 0.01);
}

TEST_F(DrawnInViewsTest, ViewShowsItsTextsLinesAndFilledRegions) {
    Element *text = nullptr, *line = nullptr, *model = nullptr, *region = nullptr;
    ElementId pattern;
    change([&] {
        SketchPlane* plane = addSketchPlane(levels[0]);
        const auto newLine = [&](double y, CurveElem::Type::Enum type) {
            return CurveElem::create(&doc, Owner<GCurve>(new GLine(at(0, y), at(1000, y))), plane->getId(), type);
        };
        // The text contains characters that have a meaning in XML, and U+FFFF, which XML 1.0 does
        // not permit at all. The view must show the text unchanged, while the file written below
        // must escape the former and leave out the latter.
        text = draw(new TextNote(&doc, ElementId(), "Kitchen <1 & 2>\uFFFF", at(1000, 1000)));
        line = newLine(0, CurveElem::Type::Detail);
        model = newLine(500, CurveElem::Type::Model);
        pattern = draw(new FillPatternElement(&doc, "Earth", false))->getId();
        region = FilledRegion::create(&doc, draw(new FilledRegionAttributes(&doc, "Earth", pattern))->getId(),
                                      addSketch(plane, {at(0, 0), at(300, 0), at(300, 100), at(0, 100)}));
        // The model line is left out on purpose, as it belongs to no view; it is seen in the first
        // plan because of its place in the model.
        for (Element* drawn : {text, line, region})
            drawn->setOwnerDBViewId(plans[0]->getId());
    });
    everywhere([&](const ADocument& in) {
        EXPECT_EQ(look(in, plans[0], text).getTexts(), "Kitchen <1 & 2>\uFFFF");
        EXPECT_TRUE(look(in, plans[0], line).hasLine(0, 0, 1000, 0));
        EXPECT_TRUE(look(in, plans[0], model).hasLine(0, 500, 1000, 500));
        const Seen area = look(in, plans[0], region);
        ASSERT_EQ(area.areas.size(), 1u);
        EXPECT_EQ(area.areas[0].fill.patternId, pattern);
        for (const Element* drawn : {text, line, model, region})
            EXPECT_TRUE(look(in, plans[1], drawn).isEmpty());
    });
    const std::string path = folder.folder + "/Plan.svg";
    ASSERT_EQ(ViewPicture(plans[0]).writeSvg(path.c_str()), Err_Success);
    std::ostringstream written;
    written << std::ifstream(path).rdbuf();
    // The hatch needs both parts: an area that refers to the pattern by its id, and a definition
    // with that same id. The first string ends with the start of the next tag, so nothing may
    // follow the escaped bracket, not even a replacement for U+FFFF.
    for (const char* part : {">Kitchen &lt;1 &amp; 2&gt;<", "url(#hatch0)", "<pattern id=\"hatch0\""})
        EXPECT_NE(written.str().find(part), std::string::npos) << part;
}

TEST_F(DrawnInViewsTest, DetailsShowInEveryViewTheyAreDrawnIn) {
    const FamilySymbol* brick = load("Brick", OST_DetailComponents, [](FamilyAuthor& author) {
        author.addLine({0, 0, 0}, {240, 0, 0});
        // The second line is switched off at the coarse detail level. The first line keeps the
        // default and has to remain visible at each level tested.
        FamElemVisibility fine(false);
        fine.setCoarse(false);
        author.addLine({0, 50, 0}, {240, 50, 0})->getFamilyHelper()->setFamElemVisibility(fine, true);
        author.addText("brick", {0, 100, 0});
    });
    // A plan, a drafting view and a legend. The last two are elements too, so they are created
    // within a change before anything can be placed in them.
    DBView* views[] = {plans[0], nullptr, nullptr};
    change([&] {
        views[1] = draw(new DBViewDrafting(ElementId(), &doc));
        views[2] = draw(new DBViewLegend(ElementId(), &doc));
    });
    for (DBView* view : views) {
        const FamilyInstance* placed = place(brick, {1000, 2000, 0}, view);
        EXPECT_TRUE(Seen(view, placed).hasLine(1000, 2000, 1240, 2000));
        EXPECT_TRUE(Seen(view, placed).hasLine(1000, 2050, 1240, 2050));
        EXPECT_EQ(Seen(view, placed).getTexts(), "brick");
        // Afterwards only the line without special visibility is left. The level is set after the
        // pictures above were taken, since those expect both lines.
        change([&] { view->setViewDetailLevel(ViewDetailLevel::Coarse); });
        EXPECT_EQ(Seen(view, placed).lines.size(), 1u);
    }
}

// The socket is 300 mm above the floor, and the plan cuts at 1.2 m. In a mirrored flat, the symbol must be in front of
// the wall again.
TEST_F(DrawnInViewsTest, SocketSymbolShowsInItsPlan) {
    // The symbol becomes a file of its own first, because the socket family loads it from there
    // into its own document. It is thus nested: an annotation in paper size within a family in
    // model size.
    save("Symbol", OST_GenericAnnotation, [](FamilyAuthor& author) {
        author.addLine({0, 0, 0}, {3, 0, 0});
        author.addText("S", {0, 5, 0});
    });
    const FamilySymbol* type = load("Socket", OST_ElectricalFixtures, [&](FamilyAuthor& author) {
        author.addBlock({-40, 0, 300}, {40, 20, 380});
        // This offset is a model length, so it stays 100 mm at any scale, whereas the symbol's
        // line of 3 mm on paper becomes 300 mm at 1:100. For a socket at (1000, 1000) the line
        // runs from (1000, 1100) to (1300, 1100).
        XYZ before = at(0, 100);
        const FamilySymbol* symbol = loadFamily(author.paper, getPath("Symbol"));
        author.draw(FamilyInstance::create(author.paper, before.data(), symbol->getId()));
    });
    // The one upstairs is turned by 90 degrees. Its offset of (0, 100) becomes (-100, 0) and the
    // line points along y, hence (900, 1000) to (900, 1300).
    const FamilyInstance *socket = place(type, {1000, 1000, 0}),
                         *upstairs = place(type, {1000, 1000, 0}, nullptr, {0, 1, 0}, 1);
    everywhere([&](const ADocument& in) {
        EXPECT_TRUE(look(in, plans[0], socket).hasLine(1000, 1100, 1300, 1100));
        EXPECT_EQ(look(in, plans[0], socket).getTexts(), "S");
        EXPECT_TRUE(look(in, plans[1], socket).isEmpty());
        EXPECT_TRUE(look(in, plans[1], upstairs).hasLine(900, 1000, 900, 1300));
        EXPECT_EQ(look(in, section, socket).getTexts(), "");
    });
    // The mirror plane is y = 0, so the socket moves to y = -1000 and its front points down. The
    // symbol must be at y = -1100, on the far side of the socket as before, and its line still
    // runs from x = 1000 to 1300.
    Trf mirror;
    mirror.setMirrorTrf({0, 0, 0}, {0, 1, 0});
    change([&] { EXPECT_EQ(transformElements(&doc, {socket->getId()}, mirror), Err_Success); });
    EXPECT_TRUE(Seen(plans[0], socket).hasLine(1000, -1100, 1300, -1100));
}

// A brick wall and a wooden cupboard.
TEST_F(DrawnInViewsTest, CutElementsAreHatchedWithTheirMaterialPattern) {
    // The drawing is a parameter so that the same steps work in the family's document and in the
    // project. The material and its pattern share one name, by which the pattern is recognised at
    // the end.
    const auto addMaterial = [](Drawing& in, const char* name) {
        auto* material = in.draw(new MaterialElem(in.paper, name));
        material->setCutPatternId(in.draw(new FillPatternElement(in.paper, name, false))->getId());
        return material->getId();
    };
    const FamilySymbol* type = load("Cupboard", OST_Casework, [&](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {600, 600, 2100})->setMaterialId(addMaterial(author, "Wood"));
    });
    const FamilyInstance* cupboard = place(type, {1000, 2000, 0});
    change([&] {
        // The structure is a local copy, so the new material reaches the type only when the
        // structure is set again. The wall is added after that and is built with the brick layer.
        auto* wallType = doc.getElementAs<BasicWallType>(layers);
        CompoundStructure structure = wallType->getCompoundStructure();
        structure.getLayersForWrite()[0].m_materialId = addMaterial(*this, "Brick");
        EXPECT_EQ(wallType->setCompoundStructure(structure), Err_Success);
    });
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    for (const auto& [element, name] : {std::pair<const Element*, const char*>(cupboard, "Wood"), {wall, "Brick"}}) {
        const Seen seen(plans[0], element);
        ASSERT_EQ(seen.areas.size(), 1u);
        // The pattern is looked up in the project. For the cupboard this also checks that the
        // pattern of its family was brought along and that the id in the picture refers to the
        // project's element, not to the one in the family.
        const auto* pattern = doc.getElementAs<FillPatternElement>(seen.areas[0].fill.patternId);
        EXPECT_TRUE(pattern && pattern->getName() == name) << name;
    }
}

// Brick below and gypsum above.
TEST_F(DrawnInViewsTest, HatchingHidesWhatIsBehindAndDistinguishesMaterials) {
    change([&] {
        for (const int storey : {0, 1}) {
            const char* name = storey ? "Gypsum" : "Brick";
            auto* material = draw(new MaterialElem(&doc, name));
            material->setCutPatternId(draw(new FillPatternElement(&doc, name, false))->getId());
            auto* type = draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Exterior));
            CompoundStructure structure = type->getCompoundStructure();
            structure.getLayersForWrite()[0].m_materialId = material->getId();
            EXPECT_EQ(type->setCompoundStructure(structure), Err_Success);
            EXPECT_TRUE(makeNewWall(WallClass::Basic, &doc, GLine(at(0, 0, 3000 * storey), at(4000, 0, 3000 * storey)),
                                    type->getId(), levels[storey]->getId(), 3000 * kMm));
        }
    });
    // Yields the rest of the line from its path data on, which holds the outline. A line without
    // any gives npos, and substr would throw for a position beyond the end, so it is limited to
    // the size and the result is empty.
    const auto findOutline = [](const std::string& path) {
        return path.substr(std::min(path.find(" d="), path.size()));
    };
    std::string patterns[2];
    for (const int storey : {0, 1}) {
        // Both storeys use the same file name, so the second picture replaces the first; what has
        // to be compared is kept in patterns.
        const AString path = getPath("plan.svg");
        ASSERT_EQ(ViewPicture(plans[storey]).writeSvg(path.c_str()), Err_Success);
        std::ifstream file(path.c_str());
        int hatched = 0;
        // The previous line is stored in the loop's increment, which also runs after continue, so
        // below is the line directly before the current one in each pass.
        for (std::string line, below; std::getline(file, line); below = line) {
            if (line.find("<pattern") == 0)
                patterns[storey] = line;
            if (line.find("url(#") == std::string::npos)
                continue;
            ++hatched;
            // A hatch has gaps, through which things behind it would show. The line before it must
            // therefore paint the very same outline, as a background for the hatch.
            EXPECT_EQ(findOutline(line), findOutline(below)) << "white paper";
        }
        // Each plan may hatch the wall of its own storey only, although the two walls stand on top
        // of each other.
        EXPECT_EQ(hatched, 1);
    }
    EXPECT_NE(patterns[0], patterns[1]);
}

// The family has two subcategories, one with thick lines for its legs, and one for its back.
TEST_F(DrawnInViewsTest, SubcategoriesHaveTheirOwnStyleAndCanBeHidden) {
    const FamilySymbol* type = load("Chair", OST_Furniture, [](FamilyAuthor& author) {
        // A subcategory is a category with furniture as its parent, plus a style element that
        // holds its line weight. Both are created in the family's document and must arrive in the
        // project with it.
        const auto addSubcategory = [&](const char* name, int weight) {
            const ElementId id = author.draw(new CategoryElem(author.paper, name, OST_Furniture))->getId();
            author.draw(new GStyleElem(author.paper, id, GStyleType::Projection))->setLineWeight(weight);
            return id;
        };
        author.addBlock({0, 0, 0}, {500, 400, 450});
        author.addBlock({0, 400, 0}, {500, 450, 900})->setCategoryId(addSubcategory("Back", 3));
        author.addLine({0, 0, 0}, {500, 0, 0}, CurveElem::Type::Symbolic)->setCategoryId(addSubcategory("Legs", 5));
        author.addLine({0, 400, 0}, {500, 400, 0}, CurveElem::Type::Symbolic);
    });
    const FamilyInstance* chair = place(type, {5000, 2000, 0});
    const Seen whole(plans[0], chair);
    ASSERT_EQ(whole.lines.size(), 2u);
    ASSERT_EQ(whole.areas.size(), 2u);
    // Adding the two weights makes the check independent of the order in which the shapes are
    // drawn. The shapes without a subcategory have weight 1, so the lines give 1 + 5 and the areas
    // 1 + 3. The counts are asserted above because both entries are read here.
    const auto sumOf = [](const std::vector<ViewPicture::Shape>& shapes) {
        return shapes[0].pen.weight + shapes[1].pen.weight;
    };
    EXPECT_EQ(sumOf(whole.lines), 1 + 5);
    EXPECT_EQ(sumOf(whole.areas), 1 + 3);
    const CategoryTableInterface& categories = *doc.getStyleSettings()->getCategoryTable();
    // The legs are a line and the back is a block, so hiding both leaves one line and one area,
    // those of the category itself.
    for (const char* name : {"Legs", "Back"})
        change([&] { plans[0]->hideCategoryTemporary(categories.findCategory(name, OST_Furniture)); });
    EXPECT_EQ(Seen(plans[0], chair).lines.size(), 1u);
    EXPECT_EQ(Seen(plans[0], chair).areas.size(), 1u);
}

TEST_F(DrawnInViewsTest, ViewSpecificElementsArePastedIntoAnotherProject) {
    const FamilyInstance *north = place(loadNorth(), {1000, 2000, 0}, plans[0]),
                         *brick = place(loadBrick(), {3000, 2000, 0}, plans[0]);
    ASSERT_EQ(copyToClipboard(&doc, plans[0], {north->getId(), brick->getId()}), Err_Success);
    // The second project starts empty. It needs style settings, a level and a plan before anything
    // can be pasted, and a change of its own, since change of the fixture works on the other
    // document.
    ADocument other;
    Drawing there(&other);
    DBViewPlan* plan = nullptr;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        plan = there.draw(new DBViewPlan(&other, ElementId(), there.addLevel(0)->getId()));
    });
    Arr<ElementId> pasted;
    // Two results are checked: the inner one is that of the paste, the outer one that of the
    // change around it, which can still fail when the paste has succeeded.
    EXPECT_EQ(World::changeIn(&other, [&] { EXPECT_EQ(pasteFromClipboard(&other, plan, {}, &pasted), Err_Success); }),
              Err_Success);
    int found = 0;
    for (const ElementId id : pasted) {
        const Seen seen(plan, other.getElement(id));
        // Each comparison adds 1 if it holds, so the order of the pasted ids does not matter. The
        // arrow is 10 mm on paper and thus 1000 mm long in the plan, and its text must be there
        // too; the brick keeps its 240 mm.
        found += seen.hasLine(1000, 2000, 1000, 3000) && seen.getTexts() == "N";
        found += seen.hasLine(3000, 2000, 3240, 2000);
    }
    EXPECT_EQ(found, 2);
}

TEST_F(DrawnInViewsTest, TitleBlockShowsItsPlansNameAndScale) {
    const FamilySymbol* type = load("A3", OST_TitleBlocks, [](FamilyAuthor& author) {
        author.addLabel({SHEET_NAME, SHEET_SCALE});
    });
    const FamilyInstance* block = place(type, {0, 0, 0}, plans[0]);
    // The plan is named after the block has been placed, so the label must take up the new name.
    // The two parameters of the label are joined by a slash.
    change([&] { plans[0]->setName_("Ground floor"); });
    EXPECT_EQ(Seen(plans[0], block).getTexts(), "Ground floor / 1 : 100");
}

// The family determines whether texts rotate with the annotation, and whether they may be upside down.
TEST_F(DrawnInViewsTest, AnnotationTextFollowsTheFamilysRotationMode) {
    for (const auto& [mode, isLevel] : {std::pair(TextRotationMode::Rotate, false),
                                        {TextRotationMode::RotateKeepReadable, true},
                                        {TextRotationMode::TRM_NoRotate, true}}) {
        SCOPED_TRACE(mode);
        // Each mode gets a family with a name of its own, so that no pass works with the family
        // loaded by the one before.
        const FamilySymbol* type =
            load(("Mark" + std::to_string(mode)).c_str(), OST_GenericAnnotation, [&, m = mode](FamilyAuthor& author) {
                author.family->setTextRotationMode(m);
                author.addLine({0, 0, 0}, {10, 0, 0});
                author.addText("12", {10, 0, 0});
            });
        // The annotation is turned by 180 degrees, so its line runs from x = 1000 back to 0. A
        // text that simply rotates with it ends upside down, while the other two modes must keep
        // it level.
        const Seen seen(plans[0], place(type, {1000, 2000, 0}, plans[0], {-1, 0, 0}));
        EXPECT_TRUE(seen.hasLine(1000, 2000, 0, 2000));
        ASSERT_EQ(seen.getTexts(), "12");
        EXPECT_EQ(Seen::isLevel(seen.texts[0]), isLevel);
    }
}

TEST_F(DrawnInViewsTest, SymbolsKeepTheirPaperSizeAtAnyScale) {
    const FamilyInstance* north = place(loadNorth(), {1000, 2000, 0}, plans[0]);
    setScale(plans[0], 50);
    // 10 mm on paper are 500 mm at 1:50, so the arrow reaches from y = 2000 to 2500.
    EXPECT_TRUE(Seen(plans[0], north).hasLine(1000, 2000, 1000, 2500));
    // The scale is given as a factor here: 0.05 is 1:20, at which the arrow covers 200 mm, and
    // letters 3 mm high on paper are 3 * 20 = 60 mm high in the plan.
    change([&] { plans[0]->setViewFrameInfo(0.05, nullptr, nullptr, nullptr, nullptr); });
    const Seen seen(plans[0], north);
    EXPECT_TRUE(seen.hasLine(1000, 2000, 1000, 2200));
    ASSERT_EQ(seen.texts.size(), 1u);
    EXPECT_NEAR(seen.texts[0].letterSize / kMm, 3 * 20, 1e-6);
}

// It is in its view, whether or not a plane is specified.
TEST_F(DrawnInViewsTest, LineBasedDetailIsDrawnAlongItsLine) {
    save("Edge", OST_DetailComponents, [](FamilyAuthor& author) {
        author.family->setCurveBased(true);
        // The length is 1000 mm by default and is made an instance parameter, so that each placed
        // detail can have the length of its own line.
        author.family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 1000 * kMm);
        author.family->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        author.addLine({0, 0, 0}, {1000, 0, 0}, CurveElem::Type::Reference);
        // The planes mark the two ends. The dimension between them is tied to the length
        // parameter, which lets the family stretch when an instance gets another length, here 2500
        // mm.
        RefPlane *start = author.addPlane(0, 0), *end = author.addPlane(0, 1000 * kMm);
        start->setReferenceName(FamilyPredefRef::Left);
        end->setReferenceName(FamilyPredefRef::Right);
        author.addDimension(start, end, {1, 0, 0})->setSegParamId(author.evaluator, 0, FAMILY_LINE_LENGTH_PARAM);
        author.addLine({0, 0, 0}, {0, 60, 0});
    });
    {
        // The family is opened again, initialised and saved under the same name before the project
        // loads it. The block ends the life of this document first, so that loading starts from
        // the file.
        const Owner<ADocument> family = DocumentFile::open(getPath("Edge")).document;
        EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(family.get(), "Template", ElementId()));
        EXPECT_EQ(DocumentFile::saveAs(family.get(), getPath("Edge")), Err_Success);
    }
    const FamilySymbol* type = loadFamily(&doc, getPath("Edge"));
    for (const bool withPlane : {false, true}) {
        FamilyInstance* edge = nullptr;
        change([&] {
            // The order matters: the creator is initialised first, then gets its plane, if any,
            // and its line, and only then creates the instance, which is finished in the same
            // change.
            FreeInstCreator creator(&doc, plans[0], type->getId(), true);
            EXPECT_EQ(creator.initialize(), Err_Success);
            if (withPlane) {
                EXPECT_EQ(creator.setSketchPlaneId(addSketchPlane(levels[0])->getId()), Err_Success);
            }
            EXPECT_EQ(creator.setCurve(new GLine(at(1000, 2000), at(1000, 4500))), Err_Success);
            EXPECT_EQ(creator.createFamilyInstance(&edge, FreeInstCreator::Permanent), Err_Success);
            EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&doc, edge, FreeInstCreator::Permanent, false),
                      Err_Success);
        });
        // The line points along y, so the family's x axis turns to y and its y axis to -x. The
        // stroke of 60 mm across the start therefore runs from (1000, 2000) to x = 1000 - 60 =
        // 940.
        EXPECT_TRUE(Seen(plans[0], edge).hasLine(1000, 2000, 940, 2000)) << withPlane;
    }
}

// Annotations must follow when a house is moved, rotated or mirrored.
TEST_F(DrawnInViewsTest, AnnotationsFollowWhenAHouseIsTransformed) {
    FamilyInstance* door = placeDoor();
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) { author.addLabel({DOOR_NUMBER}); });
    VWall *wall = asKindOf<VWall>(door->getHost()), *side = addWall(at(0, 4000), at(6000, 4000));
    RoomElem* room = nullptr;
    LinearConstraint *inside = nullptr, *toPlane = nullptr;
    change([&] {
        room = RoomElem::create(&doc, makePolygon({at(0, 0), at(6000, 0), at(6000, 4000), at(0, 4000)}), 8);
        // Measures along y from a face of the front wall to the given reference. The dimension is
        // moved 1000 mm to the left, off its default position, so that the test notices if that
        // position is lost.
        const auto measure = [&](const GeomRef& other) {
            auto* dimension = LinearConstraint::create(
                &doc, {GeomRef(wall->getId(), wall->getSideFaceId(0, true)), other}, {0, 1, 0}, {0, 0, 1});
            dimension->setOwnerDBViewId(plans[0]->getId());
            Drawing::move(dimension, at(-1000, 0));
            return dimension;
        };
        // The first dimension has both ends in the house. The second ends at a plane at y = 9000
        // that is never copied or transformed, so it must behave differently below.
        inside = measure(GeomRef(side->getId(), side->getSideFaceId(0, true)));
        toPlane = measure(refTo(addPlane(1, 9000 * kMm)));
    });
    const IndependentTag *ofDoor = addTag(door, at(3000, 1000), false, type),
                         *ofRoom = addTag(room, at(3000, 2000), false, type);
    // The origin of the dimension's plane serves as its position, to be compared in the same way
    // as the head of a tag.
    const auto placeOf = [](const Dimension* dimension) {
        Plane plane;
        dimension->getDimPlane(&plane);
        return plane.getOrigin();
    };
    Trf turn, mirror;
    turn.setToRotationAtPoint({}, {0, 0, 1}, std::numbers::pi / 2);
    mirror.setMirrorTrf(at(0, -1000), {0, 1, 0});
    // The order is used as an index below: 0 is the door's tag, 1 the room's tag, 2 the dimension
    // within the house and 3 the one to the plane.
    const XYZ before[] = {ofDoor->getHead(), ofRoom->getHead(), placeOf(inside), placeOf(toPlane)};
    // First the house is copied together with its annotations. Each pasted annotation must be
    // where the transformation maps the original; undo then removes the copy, so that each way
    // starts from one house.
    for (const Trf& way : {Trf::translation(at(3000, 20000)), turn, mirror}) {
        Arr<ElementId> pasted;
        change([&] {
            PasteOptions options;
            options.trf = way;
            EXPECT_EQ(copyToClipboard(&doc, plans[0],
                                      {wall->getId(), side->getId(), door->getId(), room->getId(), ofDoor->getId(),
                                       ofRoom->getId(), inside->getId()}),
                      Err_Success);
            EXPECT_EQ(pasteFromClipboard(&doc, plans[0], options, &pasted), Err_Success);
        });
        int numTags = 0;
        for (const ElementId id : pasted)
            if (const auto* tag = doc.getElementAs<IndependentTag>(id)) {
                // Becomes 1 if the tag belongs to a room and 0 for the door, which matches the
                // order in before. It also requires that the pasted tag refers to an element that
                // can be found.
                const int which = doc.getElementAs<RoomElem>(tag->getTaggedElementId().hostId()) != nullptr;
                EXPECT_LT(vecDist(tag->getHead(), way.mapPoint(before[which])), 1e-6) << which << ", " << way.det();
                ++numTags;
            } else if (const auto* dimension = doc.getElementAs<LinearConstraint>(id)) {
                EXPECT_LT(vecDist(placeOf(dimension), way.mapPoint(before[2])), 1e-6) << way.det();
            }
        // Without this count, the loop would also pass if no tags had been pasted at all.
        EXPECT_EQ(numTags, 2);
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    ElementGroup* group = nullptr;
    // Now the house itself is transformed, and the annotations are not among the elements passed,
    // so they have to follow by themselves. The second pass does the same with a group, whose
    // members are not passed either.
    for (const bool isGrouped : {false, true}) {
        if (isGrouped)
            change([&] {
                group = ElementGroup::create(&doc, {wall->getId(), side->getId(), room->getId(), door->getId()}, "A");
            });
        // The door is missing from the set without a group because it goes along with its host
        // wall.
        const kvo::Set<ElementId> house = isGrouped ? kvo::Set<ElementId>{group->getId()}
                                                    : kvo::Set<ElementId>{wall->getId(), side->getId(), room->getId()};
        for (const Trf& way : {Trf::translation(at(3000, 20000)), turn, mirror}) {
            change([&] { EXPECT_EQ(transformElements(&doc, house, way), Err_Success); });
            const XYZ now[] = {ofDoor->getHead(), ofRoom->getHead(), placeOf(inside)};
            for (int i = 0; i < 3; ++i)
                EXPECT_LT(vecDist(now[i], way.mapPoint(before[i])), 1e-6) << i << ", " << isGrouped << way.det();
            EXPECT_LT(vecDist(placeOf(toPlane), before[3]), 1e-6) << "its other end stays";
            // Undoes the transformation only. The group was created in an earlier change and is
            // still there for the next one.
            ASSERT_TRUE(doc.getTransactions().undo());
        }
    }
    // The room is not among the moved elements, so its tag must not follow the wall that bounds
    // it.
    change([&] { transformElements(&doc, {wall->getId(), door->getId()}, Trf::translation(at(100, 0))); });
    EXPECT_LT(vecDist(ofRoom->getHead(), before[1]), 1e-6) << "the room stays";
}

// When a door is dragged perpendicular to its wall, it stays in the wall, and so must its tag.
TEST_F(DrawnInViewsTest, TagMovesOnlyAsFarAsItsDoor) {
    FamilyInstance* door = placeDoor();
    const FamilySymbol* type = load("Tag", OST_DoorTags, [](FamilyAuthor& author) { author.addLabel({DOOR_NUMBER}); });
    const IndependentTag* tag = addTag(door, at(3000, 1000), false, type);
    // Of the move by (250, 500), only the 250 mm along the wall take effect for the door. The tag
    // must move by what the door really did, to (3250, 1000), not to (3250, 1500).
    change([&] { EXPECT_EQ(transformElements(&doc, {door->getId()}, Trf::translation(at(250, 500))), Err_Success); });
    EXPECT_LT(vecDist(tag->getHead(), at(3250, 1000)), 1e-6);
}

// ---- Dimensions, grids and levels -----------------------------------------------------------------------------------

TEST_F(DrawnInViewsTest, ADimensionShowsItsValues) {
    LinearConstraint* dimension = nullptr;
    RefPlane* last = nullptr;
    change([&] {
        last = addPlane(0, 4500 * kMm);
        dimension = LinearConstraint::create(&doc, {refTo(addPlane(0, 0)), refTo(addPlane(0, 3000 * kMm)), refTo(last)},
                                             {1, 0, 0}, {0, 0, 1});
        dimension->setOwnerDBViewId(plans[0]->getId());
        Drawing::move(dimension, at(0, -1000));
    });
    // The expected texts are in sorted order, not in the order of the segments, so 1500 comes
    // before 3000 although it is the second segment. The line extends 200 mm beyond both outer
    // references, and the values stand above it.
    const auto expect = [&](const ADocument& in, const char* texts, double end) {
        const Seen seen = look(in, plans[0], dimension);
        EXPECT_EQ(seen.getTexts(), texts);
        EXPECT_TRUE(seen.hasLine(-200, -1000, end + 200, -1000));
        for (const ViewPicture::Shape& text : seen.texts)
            EXPECT_GT(Seen::getCorner(text).v, -1000);
        EXPECT_TRUE(look(in, plans[1], dimension).isEmpty());
        EXPECT_TRUE(look(in, section, dimension).isEmpty());
    };
    everywhere([&](const ADocument& in) { expect(in, "1500|3000", 4500); });
    change([&] { Drawing::move(last, at(250, 0)); });
    expect(doc, "1750|3000", 4750);
    // The segments are 3000 and 1750 at this point. Marking them as equal does not move the
    // planes, and as long as they differ the values must still be shown.
    change([&] { dimension->setSegsEqual(true); });
    expect(doc, "1750|3000", 4750);
    // The last plane is now at 4750 + 1250 = 6000, so both segments measure 3000 and the equality
    // can be shown in place of the values.
    change([&] { Drawing::move(last, at(1250, 0)); });
    expect(doc, "EQ|EQ", 6000);
}

TEST_F(DrawnInViewsTest, DimensionsReachARotatedDoor) {
    const FamilyInstance* door = placeDoor();
    const LinearConstraint* dimension = nullptr;
    change([&] {
        Arr<GeomRef> sides;
        for (const auto side : {FamilyInstanceReferenceType::Left, FamilyInstanceReferenceType::Right}) {
            // An empty reference is appended first and then filled in place. The pointer is used
            // for this one call, as the next push_back may move the elements.
            sides.push_back({});
            door->convertPickToGeomRef(*door->getReferences(side)[0], &sides.back());
        }
        LinearConstraint* drawn =
            LinearConstraint::create(&doc, sides, {1, 0, 0}, {0, 0, 1}, ElementId(), plans[0]->getId());
        Drawing::move(drawn, at(0, -2000));
        dimension = drawn;
    });
    const std::vector<double> before = measureLines(dimension);
    ASSERT_EQ(before.size(), 5u);
    // The wall is turned by 0.5 radians about the vertical axis through the origin. The dimension
    // is not passed, but its lines must keep their lengths, which they would not if they still ran
    // to the old position of the door.
    change([&] { rotateElements(&doc, {door->getHost()->getId()}, GLine(at(0, 0), at(0, 0, 1000)), 0.5); });
    EXPECT_EQ(measureLines(dimension), before);
}

TEST_F(DrawnInViewsTest, DimensionsReachRotatedWalls) {
    const VWall* const walls[] = {addWall(at(0, 0), at(6000, 0)), addWall(at(0, 4000), at(6000, 4000))};
    LinearConstraint* dimension = nullptr;
    change([&] {
        // The same face is taken on both walls, so the measured distance equals the 4000 mm
        // between their axes, whatever their thickness.
        Arr<GeomRef> sides;
        for (const VWall* wall : walls)
            sides.push_back(GeomRef(wall->getId(), wall->getSideFaceId(0, true)));
        dimension = LinearConstraint::create(&doc, sides, {0, 1, 0}, {0, 0, 1}, ElementId(), plans[0]->getId());
        Drawing::move(dimension, at(-2000, 0));
    });
    const std::vector<double> before = measureLines(dimension);
    ASSERT_EQ(before.size(), 5u);
    // Both walls are turned about the same axis and stay parallel, so the distance is the same and
    // the dimension must turn with them.
    change([&] { rotateElements(&doc, {walls[0]->getId(), walls[1]->getId()}, GLine(at(0, 0), at(0, 0, 1000)), 0.5); });
    EXPECT_EQ(measureLines(dimension), before);
}

TEST_F(DrawnInViewsTest, ChainDimensionFollowsAReferenceMovedPastItsNeighbour) {
    for (const bool isLocked : {false, true}) {
        RefPlane* planes[4] = {};
        LinearConstraint* chain = nullptr;
        change([&] {
            for (int i = 0; i < 4; ++i)
                planes[i] = addPlane(0, 2000 * i * kMm);
            // The planes are at 0, 2000, 4000 and 6000, which gives three segments of 2000 mm.
            chain =
                LinearConstraint::create(&doc, {refTo(planes[0]), refTo(planes[1]), refTo(planes[2]), refTo(planes[3])},
                                         {1, 0, 0}, {0, 0, 1}, ElementId(), plans[0]->getId());
            if (isLocked)  // a locked segment stays in place with its references
                chain->setSegLocked(evaluator, 0, true);
        });
        change([&] { Drawing::move(planes[2], at(-3000, 0)); });
        // The third plane is now at 1000, left of the second. A free chain measures in the order
        // of position, 0, 1000, 2000 and 6000. A locked one keeps the order of its references, so
        // its second segment is 1000 - 2000 = -1000 and the third 6000 - 1000 = 5000. The texts
        // are again sorted.
        EXPECT_EQ(Seen(plans[0], chain).getTexts(), isLocked ? "-1000|2000|5000" : "1000|1000|4000");
        ASSERT_TRUE(doc.getTransactions().undo());
        EXPECT_EQ(Seen(plans[0], chain).getTexts(), "2000|2000|2000");
    }
}

TEST_F(DrawnInViewsTest, GridsAndLevelsHaveHeads) {
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    ASSERT_TRUE(wall);
    Grid* grid = nullptr;
    change([&] {
        grid = draw(new Grid(&doc, at(1000, 5000), at(1000, -1000), "A"));
        levels[1]->setDatumName("First floor");
    });
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, plans[0], grid), level = look(in, section, levels[1]);
        EXPECT_EQ(seen.getTexts(), "A");
        EXPECT_TRUE(seen.hasLine(1000, 5000, 1000, -1000));
        // The grid is drawn from y = 5000 down to -1000, so its head sits beyond the point where
        // it starts.
        EXPECT_GT(Seen::getCorner(seen.texts[0]).v, 5000);
        // The head of a level shows its height as well as its name. A level is seen from the side,
        // so a plan must not show it.
        EXPECT_EQ(level.getTexts(), "+3000 mm|First floor");
        EXPECT_EQ(level.lines.size(), 1u);
        EXPECT_TRUE(look(in, plans[0], levels[1]).isEmpty());
    });
}

TEST_F(DrawnInViewsTest, PlansShowSectionMarks) {
    for (const double y : {0, 4000})
        addWall(at(0, y), at(6000, y));
    DBViewSection* cut = nullptr;
    change([&] {
        // The section is cut midway between the walls at y = 0 and 4000, so its marks have to lie
        // outside the building: 300 mm beyond the end of the walls at 6000, and correspondingly on
        // the left.
        cut = addSection(at(0, 2000));
        cut->setName_("A-A");
    });
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, plans[1], cut);
        EXPECT_EQ(seen.getTexts(), "A-A|A-A");
        EXPECT_TRUE(seen.hasLine(6300, 2000, 7100, 2000));
        EXPECT_TRUE(seen.hasLine(7100, 2000, 7100, 2600)) << "it looks north";
        EXPECT_TRUE(seen.hasLine(-1100, 2000, -1100, 2600));
        EXPECT_TRUE(look(in, section, cut).isEmpty());
        EXPECT_TRUE(look(in, plans[1], section).isEmpty()) << "a front";
    });
    // From here on the marks are hidden in this plan, which is why the checks below look at the
    // other one.
    change([&] { plans[1]->hideCategoryTemporary(OST_SectionHeads); });
    EXPECT_TRUE(Seen(plans[1], cut).isEmpty());

    // The type specifies a head, with a pointer and the sheet number, and a tail.
    const FamilySymbol* head = load("Section head", OST_SectionHeads, [](FamilyAuthor& author) {
        author.addLine({-6, 0, 0}, {6, 0, 0});
        author.addLine({0, 0, 0}, {0, 9, 0});
        author.addLabel({DATUM_TEXT, VIEW_REFERENCING_SHEET}, {8, 0, 0});
    });
    const FamilySymbol* tail = load("Section tail", OST_SectionHeads, [](FamilyAuthor& author) {
        author.addLine({0, 0, 0}, {12, 0, 0});
    });
    SectionAttributes* type = nullptr;
    change([&] {
        type = draw(new SectionAttributes(&doc));
        type->setSectionHeadFamilyTagId(head->getId());
        cut->changeTypeIdInternal(type->getId(), nullptr, true);
        // The sheet gets its number and the section is placed on it, so that the head's label has
        // a sheet to refer to.
        auto* sheet = draw(new DBViewDrafting(ElementId(), &doc, true));
        const StringParameterValue number("7");
        sheet->setParameterValue(SHEET_NUMBER, &number);
        Viewport::placeOnSheet(sheet, cut, {});
    });
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, plans[0], cut);
        EXPECT_EQ(seen.getTexts(), "A-A / 7|A-A / 7");
        // The pointer of the head is 9 mm long on paper and thus 900 mm in the plan, from 2000 to
        // 2900. It replaces the built-in one of 600 mm. As long as the type has no tail, the head
        // is used at both ends.
        EXPECT_TRUE(seen.hasLine(7100, 2000, 7100, 2900)) << "it looks north";
        EXPECT_TRUE(seen.hasLine(-1100, 2000, -1100, 2900));
    });
    change([&] { type->setSectionTailFamilyTagId(tail->getId()); });
    // The tail has no label, so one of the two texts disappears. Its line of 12 mm points away
    // from the building, from -300 to -300 - 1200 = -1500.
    EXPECT_EQ(Seen(plans[0], cut).getTexts(), "A-A / 7");
    EXPECT_TRUE(Seen(plans[0], cut).hasLine(-300, 2000, -1500, 2000));
}

// At 1:100, a 6 m wall is 60 mm long.
TEST_F(DrawnInViewsTest, SheetsShowThePlacedViews) {
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    const DBView* sheet = nullptr;
    Viewport* viewport = nullptr;
    change([&] {
        sheet = draw(new DBViewDrafting(ElementId(), &doc, true));
        viewport = Viewport::placeOnSheet(sheet, plans[0], at(100, 200));
        // A sheet cannot be placed on itself, nor can a schedule be placed through a viewport;
        // both return null.
        EXPECT_FALSE(Viewport::placeOnSheet(sheet, sheet, {}));
        EXPECT_FALSE(Viewport::placeOnSheet(sheet, draw(new DBViewSchedule(ElementId(), &doc, ScheduleSchema())), {}));
    });
    // The wall is the only thing in the plan, so the middle of its outline on the sheet must be
    // the middle of the viewport. The coordinates are millimetres of paper. A failed ASSERT leaves
    // just this lambda, not the test.
    const auto expectMiddle = [&](const ADocument& in, double x, double y) {
        const Seen seen = look(in, sheet, wall);
        ASSERT_EQ(seen.countCuts(), 1);
        const std::vector<UV>& outline = seen.areas[0].outlines[0];
        const auto [left, right] = std::ranges::minmax(outline, {}, &UV::u);
        const auto [low, high] = std::ranges::minmax(outline, {}, &UV::v);
        EXPECT_NEAR((right.u - left.u) / kMm, 60, 0.01);
        EXPECT_NEAR((left.u + right.u) / 2 / kMm, x, 0.01);
        EXPECT_NEAR((low.v + high.v) / 2 / kMm, y, 0.01);
    };
    everywhere([&](const ADocument& in) { expectMiddle(in, 100, 200); });
    EXPECT_EQ(sheet->getParameterValue(SHEET_SCALE)->asString(), "1 : 100");

    // The title is below the view: a default one, or the label specified by its type.
    EXPECT_TRUE(Seen(sheet, viewport).isEmpty()) << "it has no name";
    change([&] { plans[0]->setName_("Ground floor"); });
    const Seen title(sheet, viewport);
    ASSERT_EQ(title.getTexts(), "Ground floor  1 : 100");
    // The title starts at the left end of the wall, 100 - 60 / 2 = 70, and lies below it.
    EXPECT_NEAR(Seen::getCorner(title.texts[0]).u, 70, 0.01);
    EXPECT_LT(Seen::getCorner(title.texts[0]).v, 198.5);
    const FamilySymbol* label = load("Title", OST_ViewportLabel, [](FamilyAuthor& author) {
        author.addLine({0, 0, 0}, {40, 0, 0});
        author.addLabel({SHEET_NAME}, {0, -1, 0});
    });
    // The label of the type takes the place of the default title: it shows the name without the
    // scale, and brings a line of its own.
    change([&] {
        const auto* type = draw(new ViewportAttributes(&doc, "With a line", label->getId()));
        viewport->changeTypeIdInternal(type->getId(), nullptr, true);
    });
    everywhere([&](const ADocument& in) {
        const Seen labelled = look(in, sheet, viewport);
        EXPECT_EQ(labelled.getTexts(), "Ground floor");
        EXPECT_EQ(labelled.lines.size(), 1u);
    });
    change([&] { viewport->setMiddle(at(50, 200)); });
    expectMiddle(doc, 50, 200);
    // The wall itself remains in the model. Only the viewport brought it onto the sheet, so the
    // sheet is empty without it.
    change([&] { doc.deleteElementAndChildren(viewport->getId()); });
    EXPECT_TRUE(Seen(sheet, wall).isEmpty());
}

TEST_F(DrawnInViewsTest, LevelTypeSpecifiesItsHead) {
    ASSERT_TRUE(addWall(at(0, 0), at(6000, 0)));
    const FamilySymbol* head = load("Head", OST_LevelHeads, [](FamilyAuthor& author) {
        author.addLine({0, 0, 0}, {4, 3, 0});
        author.addLabel({DATUM_TEXT}, {5, 0, 0});
    });
    const Level* attic = nullptr;
    change([&] {
        auto* type = draw(new LevelAttributes(&doc));
        type->setFamilyTagId(head->getId());
        attic = Level::create(&doc, ElementId(), type->getId(), {0, 1, 0}, at(0, 0, 2500), at(9000, 0, 2500), "Attic",
                              0, false);
    });
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, section, attic);
        EXPECT_EQ(seen.getTexts(), "Attic");
        ASSERT_EQ(seen.lines.size(), 2u);
        const bool isHeadFirst = seen.lines[0].outlines[0].back().v / kMm > 2600;
        const std::vector<UV>&ofHead = seen.lines[!isHeadFirst].outlines[0],
              &line = seen.lines[isHeadFirst].outlines[0];
        // The head must be attached to the far end of the level's line and keep its paper size, in
        // which 3 mm are 300 mm at 1:100.
        EXPECT_NEAR(ofHead.front().u, line.back().u, 1e-6);
        EXPECT_NEAR((ofHead.back().v - ofHead.front().v) / kMm, 300, 1e-6);
    });
}

}  // namespace
