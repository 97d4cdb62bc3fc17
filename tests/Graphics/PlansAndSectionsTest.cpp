// Drawings of a two-storey building: each one must display exactly what belongs to it.
#include "Annora/IndependentTag.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPCurve.h"
#include "Inkwell/PaintOrder.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/Grid.h"
#include "Pictal/GArc.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Wallix/SketchedHost.h"
#include "tests/Graphics/DrawingOffice.h"
#include "tests/support/ColumnFamily.h"

#include <numbers>

namespace {

// Builds small models inside change() and then checks the pictures that views make of them. Tests
// take the document, levels, plans and section from the base fixture, add elements, and let Seen
// pick out what one element contributes to one view; ViewPicture gives the whole picture where
// shapes of other elements matter too. Much of the checking is done in pairs: an element has to
// appear in one view and be absent from another. Coordinates given to at() are in millimetres,
// while bare lengths have to be multiplied by kMm. An element has to exist before a view is
// examined, so drawing and checking alternate.
struct PlansAndSectionsTest : DrawingOffice {
    const MEPCurve* addPipe(const XYZ& from, const XYZ& to) {
        const MEPCurve* pipe = nullptr;
        // The new element leaves the lambda through the captured pointer, so change() has to run
        // the lambda before it returns.
        change([&] { pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, from, to)); });
        return pipe;
    }
    // With {1, 0, 0} pointing to the right, the view looks towards growing y: from y = 0 it has a
    // pipe at y = 500 ahead of it, from y = 1000 the same pipe is behind it.
    DBViewSection* addView(const XYZ& origin, DBViewSection::SectionOrElevation::Enum kind) {
        DBViewSection* view = nullptr;
        change([&] { view = addSection(origin, {1, 0, 0}, kind); });
        return view;
    }
    static constexpr auto kSection = DBViewSection::SectionOrElevation::Section;
    static constexpr auto kElevation = DBViewSection::SectionOrElevation::Elevation;
};

// The same insert goes into a wall on each storey, and its number of cut shapes has to be equal in
// both plans.
TEST_F(PlansAndSectionsTest, DoorsAndWindowsAreCutInThePlanOfEachStorey) {
    for (const auto& [name, category, sill] :
         {std::tuple("Door", OST_Doors, 0.0), std::tuple("Window", OST_Windows, 900.0)}) {
        const FamilySymbol* type = loadInsert(name, category, sill);
        ASSERT_TRUE(type);
        int cuts[2] = {};
        for (const int storey : {0, 1}) {
            // Storeys are 3000 mm apart, so storey 1 puts the wall and its insert at z = 3000. The
            // window pass adds walls of its own on the same axes, which does no harm because Seen
            // is asked about one insert.
            const VWall* wall = addWall(at(0, 0, storey * 3000), at(6000, 0, storey * 3000), storey);
            const Element* insert = nullptr;
            change([&] { insert = Drawing::place(type, at(3000, 0, storey * 3000), wall); });
            cuts[storey] = Seen(plans[storey], insert).countCuts();
            // 1 - storey is the index of the other plan: 0 gives 1 and 1 gives 0.
            EXPECT_TRUE(Seen(plans[1 - storey], insert).isEmpty());
        }
        // Equality alone would also hold for 0 and 0, so the lower storey must first prove that
        // something is cut.
        EXPECT_GT(cuts[0], 0) << name;
        EXPECT_EQ(cuts[1], cuts[0]) << name;
    }
}

// The plan in its family is below the window.
TEST_F(PlansAndSectionsTest, HighWindowIsCutByPlansAtItsHeight) {
    const FamilySymbol* type = loadInsert("High", OST_Windows, 1500);
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    const Element* window = nullptr;
    change([&] { window = Drawing::place(type, at(3000, 0), wall); });
    EXPECT_EQ(Seen(plans[0], window).countCuts(), 0);
    // The sill is at 1500, so a plane at 1800 passes above it and through the window.
    change([&] { plans[0]->setCutPlaneOffset(1800 * kMm); });
    EXPECT_EQ(Seen(plans[0], window).countCuts(), 2) << "frame and glass";
    // Lowering the window by 500 brings its sill to 1000, again below the plane, which is now at
    // 1200. Plane and window move in one change, so the next picture has to take account of both.
    change([&] {
        plans[0]->setCutPlaneOffset(1200 * kMm);
        EXPECT_EQ(transformElements(&doc, {window->getId()}, Trf::translation(at(0, 0, -500))), Err_Success);
    });
    EXPECT_EQ(Seen(plans[0], window).countCuts(), 2);

    const FamilySymbol* usual = loadInsert("Usual", OST_Windows, 900);
    change([&] { window = Drawing::place(usual, at(1000, 0), wall); });
    // The moves add up: the sill goes from 900 to 1000 and then to 800. Both are below the plane,
    // which is still at 1200, so frame and glass stay cut.
    for (const double way : {100.0, -200.0}) {
        change([&] { transformElements(&doc, {window->getId()}, Trf::translation(at(0, 0, way))); });
        EXPECT_EQ(Seen(plans[0], window).countCuts(), 2) << way;
    }
}

// Like lines, arcs follow the constraints on their ends.
TEST_F(PlansAndSectionsTest, DoorSwingMatchesTheWidthOfItsType) {
    ADocument family;
    World::changeIn(&family, [&] {
        // The family is drawn 900 wide. The type "1200" differs from it in the width parameter
        // alone, so its swing can be right only if the arc is stretched along with the opening.
        InsertFamily door(&family, OST_Doors, 900 * kMm, 2100 * kMm, 0, 50 * kMm);
        door.addSwing();
        for (const auto& [name, width] : {std::pair("900", 900.0), {"1200", 1200.0}})
            EXPECT_EQ(door.addType(name, {{door.width, ParamStorage(width * kMm)}}), Err_Success);
    });
    // The door reaches the project through a saved file, so without that file the rest of the test
    // has nothing to load.
    ASSERT_EQ(DocumentFile::saveAs(&family, getPath("Door")), Err_Success);
    loadFamily(&doc, getPath("Door"));
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    // half is half the width of the leaf, which is 100 mm narrower than the type: (900 - 100) / 2
    // = 400 and (1200 - 100) / 2 = 550.
    for (const auto& [name, half] : {std::pair("900", 400.0), {"1200", 550.0}}) {
        const Element* door = nullptr;
        // The position 2 * half * 3 is the x computed below: 2400 for the first door and 3300 for
        // the second, which keeps them apart in their common wall.
        change([&, type = name] { door = Drawing::place(findType("Door", type), at(2 * half * 3, 0), wall); });
        const double x = 6 * half;
        const Seen seen(plans[0], door);
        // The open leaf stands at right angles to the wall and is as long as the opening is wide.
        // For type "900" it runs from (2000, -75) to (2000, -875).
        EXPECT_TRUE(seen.hasLine(x - half, -75, x - half, -75 - 2 * half));
        // The arc is looked up by its two ends, for type "900" (2800, -75) and (2000, -875). An
        // arc left at the authored width would fail for "1200".
        EXPECT_TRUE(seen.hasLine(x + half, -75, x - half, -75 - 2 * half)) << "the ends of the arc";
    }
}

// The section stands 10 mm in front of the middle of the door and looks at it, so the swing is not
// missing merely because the door is behind the viewer. Just the lines are compared; the section
// may still show areas of the door.
TEST_F(PlansAndSectionsTest, DoorSwingIsOnlyShownInPlans) {
    const FamilySymbol* type = loadInsert("Door", OST_Doors);
    const VWall* wall = addWall(at(0, 0), at(0, 4000));
    const Instance* door = nullptr;
    const DBViewSection* across = nullptr;
    change([&] {
        door = Drawing::place(type, at(0, 2000), wall);
        across = addSection(at(0, 1990));
    });
    EXPECT_FALSE(Seen(plans[0], door).lines.empty());
    EXPECT_TRUE(Seen(across, door).lines.empty());
}

// Checks two things in a view from below: a door that ends under the cut is left out, and texts
// are not mirrored although the view looks up.
TEST_F(PlansAndSectionsTest, CeilingPlanHidesLowDoorsAndKeepsTextReadable) {
    const FamilySymbol* type = loadInsert("Door", OST_Doors);
    const VWall *wall = addWall(at(0, 0), at(6000, 0)), *other = addWall(at(0, 4000), at(6000, 4000));
    const FamilySymbol* tag = load("Tag", OST_MultiCategoryTags,
                                   [](FamilyAuthor& author) { author.addLabel({SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM}); });
    const FamilySymbol* lampType = load("Lamp", OST_LightingFixtures, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 2400}, {500, 500, 2500});
    });
    const FamilyInstance* lamp = place(lampType, {1000, 1000, 0});
    const Instance* door = nullptr;
    DBViewPlan* ceiling = nullptr;
    const Element* notes[3] = {};
    change([&] {
        door = Drawing::place(type, at(3000, 0), wall);
        // The last argument makes this a ceiling plan, which looks up from its cut.
        ceiling = draw(new DBViewPlan(&doc, ElementId(), levels[0]->getId(), true));
        ceiling->setCutPlaneOffset(2300 * kMm);
    });
    change([&] {
        // The grid belongs to no particular view, whereas the tag and the dimension are created
        // with the id of the ceiling plan. Grid and dimension both run along y, so upright texts
        // are covered as well as level ones.
        notes[0] = draw(new Grid(&doc, at(0, -1000), at(0, 5000), "A"));
        notes[1] = draw(new IndependentTag(&doc, ceiling->getId(), HostOrLinkElementId(lamp->getId()), at(3000, 1000),
                                           false, 0, tag->getId()));
        notes[2] = LinearConstraint::create(&doc,
                                            {GeomRef(wall->getId(), wall->getSideFaceId(0, true)),
                                             GeomRef(other->getId(), other->getSideFaceId(0, true))},
                                            {0, 1, 0}, {0, 0, 1}, ElementId(), ceiling->getId());
    });
    EXPECT_TRUE(Seen(ceiling, door).isEmpty());
    for (const Element* note : notes) {
        const Seen seen(ceiling, note);
        // Must stop the test on failure, because texts[0] is read next.
        ASSERT_EQ(seen.texts.size(), 1u) << seen.getTexts();
        const std::vector<UV>& box = seen.texts[0].outlines[0];  // clockwise from the upper left corner
        // For level text along is (1, 0) and down is (0, -1), so the product below is -1. Mirrored
        // text has along (-1, 0) with the same down, which gives +1.
        const UV along = box[1] - box[0], down = box[3] - box[0];
        EXPECT_LT(along.u * down.v - along.v * down.u, 0) << "in mirror writing";
        // Text turned by 180 degrees passes the mirror check, because both vectors change their
        // sign, so the direction is tested separately. Text reading upwards has along (0, 1) and
        // is accepted through its v.
        EXPECT_TRUE(along.u > 1e-9 || along.v > 1e-9) << "upside down";
    }
}

// A terrace with a mat on it.
TEST_F(PlansAndSectionsTest, PlanShowsFloorsSlightlyBelowItsLevel) {
    const FamilySymbol* type = load("Mat", OST_Furniture, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {500, 500, 20});
    });
    Floor* terrace = nullptr;
    const Instance* mat = nullptr;
    change([&] {
        terrace = Floor::create(
            &doc, layers, addSketch(addSketchPlane(levels[0]), {at(0, 0), at(9000, 0), at(9000, 4000), at(0, 4000)}));
    });
    // The mat is placed on the terrace as its host, so it has to follow each change of height in
    // the loop without being moved itself.
    change([&] { mat = Drawing::place(type, at(1000, 1000), terrace); });
    // The limit of what the plan shows lies somewhere between 450 and 1500 below the level; these
    // values do not fix it more closely.
    for (const auto& [height, isShown] : {std::pair(0.0, true), {-150.0, true}, {-450.0, true}, {-1500.0, false}}) {
        SCOPED_TRACE(height);
        change([&, above = height] { EXPECT_EQ(terrace->setHeightAboveLevel(above * kMm), Err_Success); });
        EXPECT_EQ(!Seen(plans[0], terrace).isEmpty(), isShown);
        EXPECT_EQ(!Seen(plans[0], mat).isEmpty(), isShown);
    }
}

// Each pipe runs 300 mm above the floor of its storey, at z = 300 or 3300. It counts as a single
// line in plan and in section.
TEST_F(PlansAndSectionsTest, PipesShowOnTheirStoreyAndBehindASection) {
    for (const int storey : {0, 1}) {
        const MEPCurve* pipe = addPipe(at(0, 500, storey * 3000 + 300), at(5000, 500, storey * 3000 + 300));
        EXPECT_EQ(Seen(plans[storey], pipe).lines.size(), 1u);
        EXPECT_TRUE(Seen(plans[1 - storey], pipe).isEmpty());
        EXPECT_EQ(Seen(addView(at(0, 0), kSection), pipe).lines.size(), 1u);
        EXPECT_TRUE(Seen(addView(at(0, 1000), kSection), pipe).isEmpty());
    }
}

// The post has an analytical line. In the section it would be in front of the cut.
TEST_F(PlansAndSectionsTest, DrawingsOmitAnalyticalLines) {
    const FamilySymbol* type = ColumnFamily{.width = 150 * kMm}.load(&doc);
    const FamilyInstance* post = nullptr;
    change([&] { post = ColumnFamily::place(this, type, at(1000, -1000), levels[0], levels[1]); });
    // Both views look towards growing y and the post stands at y = -1000. It is therefore 1000 mm
    // behind the first view and 1000 mm ahead of the second.
    const DBView *behind = addView(at(0, 0), kSection), *before = addView(at(0, -2000), kSection);
    EXPECT_TRUE(Seen(behind, post).isEmpty());
    EXPECT_FALSE(Seen(before, post).isEmpty());
    EXPECT_EQ(Seen(plans[0], post).countCuts(), 1);
    for (const DBView* view : {behind, before, static_cast<const DBView*>(plans[0])}) {
        // The whole picture is searched, since a stray line could carry the id of another element
        // and Seen would then miss it. The picture is kept in a variable so that it outlives the
        // loop over its shapes.
        const ViewPicture picture(view);
        for (const ViewPicture::Shape& shape : picture.getShapes())
            EXPECT_TRUE(shape.elementId == post->getId() || doc.getElementAs<Level>(shape.elementId));
    }
}

// The wardrobe is higher than the cut plane, but furniture isn't cut. Coarse views display a box, fine ones its
// content.
TEST_F(PlansAndSectionsTest, WardrobeIsShownInPlanAtEachDetailLevel) {
    const FamilySymbol* type = load("Wardrobe", OST_Furniture, [&](FamilyAuthor& author) {
        // Each block is switched off at the level of detail where the other one is to be seen.
        // Their widths, 1000 and 500, tell them apart in the plan.
        FamElemVisibility coarse(true), fine(true);
        coarse.setFine(false);
        fine.setCoarse(false);
        author.addBlock({0, 0, 0}, {1000, 600, 2000})->setVisibility(coarse);
        author.addBlock({0, 0, 0}, {500, 600, 1800})->setVisibility(fine);
    });
    const FamilyInstance* wardrobe = place(type, {0, 3000, 0});
    for (const auto& [level, width] :
         {std::pair(ViewDetailLevel::Coarse, 1000.0), std::pair(ViewDetailLevel::Detailed, 500.0)}) {
        change([&] { plans[0]->setViewDetailLevel(level); });
        const Seen seen(plans[0], wardrobe);
        // Exactly one area means that the block for the other level of detail is not drawn as
        // well.
        ASSERT_EQ(seen.areas.size(), 1u);
        // Dividing by kMm twice turns the area into square millimetres: 1000 * 600 = 600000 for
        // the coarse block and 500 * 600 = 300000 for the fine one.
        EXPECT_NEAR(getArea(seen.areas[0].outlines) / kMm / kMm, width * 600, 1);
    }
}

TEST_F(PlansAndSectionsTest, BasinIsShownOnlyInItsStoreysPlan) {
    const FamilySymbol* type = load("Basin", OST_PlumbingFixtures, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 600}, {600, 400, 900});
        ConnectorElem::create(author.paper, at(300, 200, 600), {0, 0, -1}, ConnectorDomainType::Piping);
    });
    for (const int storey : {0, 1}) {
        // The point has z = 0 on both storeys, so the last argument alone decides which level the
        // basin stands on.
        const FamilyInstance* basin = place(type, {1000, 2000, 0}, nullptr, {1, 0, 0}, storey);
        EXPECT_FALSE(Seen(plans[storey], basin).isEmpty());
        EXPECT_TRUE(Seen(plans[1 - storey], basin).isEmpty());
    }
}

// The plan looks up, so the bed must not hide the lamp.
TEST_F(PlansAndSectionsTest, ACeilingPlanShowsTheLampAboveTheBed) {
    const FamilyInstance *bed = place(load("Bed", OST_Furniture,
                                           [](FamilyAuthor&author) {
                                               author.addBlock({0, 0, 300}, {2000, 1000, 500});
                                           }),
                                      {1000, 1000, 0}),
                         *lamp = place(load("Lamp", OST_LightingFixtures,
                                            [](FamilyAuthor&author) {
                                                author.addBlock({0, 0, 2400}, {500, 500, 2500});
                                            }),
                                       {1000, 1000, 0});
    const DBViewPlan* ceiling = nullptr;
    // No cut height is set here, so the test relies on the default one. The bed ends at 500, below
    // that cut, while the lamp starts at 2400.
    change([&] { ceiling = draw(new DBViewPlan(&doc, ElementId(), levels[0]->getId(), true)); });
    EXPECT_TRUE(Seen(ceiling, bed).isEmpty());
    EXPECT_FALSE(Seen(ceiling, lamp).isEmpty());
    const FamilySymbol* tall = load("Wardrobe", OST_Furniture, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {2000, 600, 2200});
    });
    EXPECT_FALSE(Seen(ceiling, place(tall, {4000, 1000, 0})).isEmpty()) << "it reaches through the cut";
}

// Lines for plans are on the floor of the family, however high the component is mounted.
TEST_F(PlansAndSectionsTest, PlanLinesOnlyShowWithTheirComponent) {
    // The heights are the undersides of the blocks, which are 100 mm thick. Height and category
    // both differ between the two cases, so the test does not tell which of them decides.
    for (const auto& [name, category, low, isShown] : {std::tuple("Pendant", OST_LightingFixtures, 2400.0, false),
                                                       std::tuple("Cupboard", OST_Casework, 1500.0, true)}) {
        const Seen seen(plans[0], place(load(name, category,
                                             [from = low](FamilyAuthor& author) {
                                                 author.addBlock({0, 0, from}, {600, 300, from + 100});
                                                 author.addLine({0, 0, 0}, {600, 300, 0});
                                             }),
                                        {1000, 1000, 0}));
        EXPECT_EQ(!seen.areas.empty(), isShown) << name;
        // The family line from (0, 0) to (600, 300) is moved by the insertion point (1000, 1000).
        // Judged by its own height on the floor it would show for the pendant too, so it has to
        // share the fate of its component.
        EXPECT_EQ(seen.hasLine(1000, 1000, 1600, 1300), isShown) << name;
    }
}

// The same lamp, 2200 mm up, has to be missing from the plan at first and appear once the
// discipline of the view is changed.
TEST_F(PlansAndSectionsTest, ServicesPlansShowComponentsAboveTheirCut) {
    const FamilyInstance* lamp = place(load("Lamp", OST_LightingFixtures,
                                            [](FamilyAuthor& author) {
                                                author.addBlock({0, 0, 2200}, {500, 500, 2290});
                                            }),
                                       {1000, 1000, 0});
    Arr<ElementId> offered;
    plans[0]->listParams(&offered);
    EXPECT_TRUE(offered.contains(VIEW_DISCIPLINE));
    // The discipline starts at 0, so the check that follows describes a plan nobody has adjusted.
    const Owner<ParameterValue> former = plans[0]->getParameterValue(VIEW_DISCIPLINE);
    EXPECT_TRUE(former && former->isInteger() && former->asInteger() == 0);
    EXPECT_TRUE(Seen(plans[0], lamp).isEmpty());
    change([&] {
        constexpr int electricity = 8;
        const IntegerParameterValue electrical(electricity);
        EXPECT_EQ(plans[0]->setParameterValue(VIEW_DISCIPLINE, &electrical), Err_Success);
    });
    EXPECT_FALSE(Seen(plans[0], lamp).isEmpty());

    // The machine covers 800 to 1700 in x and y and the lamp 1000 to 1500, so the lamp would
    // vanish entirely if the machine were painted later.
    const FamilyInstance* machine = place(load("Machine", OST_MechanicalEquipment,
                                               [](FamilyAuthor& author) {
                                                   author.addBlock({0, 0, 0}, {900, 900, 1900});
                                               }),
                                          {800, 800, 0});
    const ViewPicture picture(plans[0]);
    const auto isOfMachine = [&](const ViewPicture::Shape& shape) { return shape.elementId == machine->getId(); };
    const auto isOfLamp = [&](const ViewPicture::Shape& shape) { return shape.elementId == lamp->getId(); };
    // The machine must be in the picture at all, since the next check would also hold without it.
    EXPECT_TRUE(std::ranges::any_of(picture.getShapes(), isOfMachine));
    // Shapes are taken to be listed in the order of painting. From the first shape of the lamp to
    // the end of the list there may be none of the machine.
    EXPECT_TRUE(std::ranges::none_of(std::ranges::find_if(picture.getShapes(), isOfLamp), picture.getShapes().end(),
                                     isOfMachine))
        << "what is cut does not hide the lamp above it";
}

// A semicircular wall, and a straight one that continues behind it.
TEST_F(PlansAndSectionsTest, RoundWallIsDrawnCurvedWithoutHiddenSides) {
    const VWall* round = nullptr;
    change([&] {
        const auto add = [&](const GCurve& curve) {
            return makeNewWall(WallClass::Basic, &doc, curve, layers, levels[0]->getId(), 3000 * kMm);
        };
        // The arc runs from (0, 0) through (3000, -3000) to (6000, 0). It arrives there heading
        // towards growing y, so the straight wall continues it without a corner.
        round = add(GArc(at(3000, 0), {1, 0, 0}, {0, 1, 0}, 3000 * kMm, std::numbers::pi, 2 * std::numbers::pi));
        autoJoin(&doc, false, {round->getId(), add(GLine(at(6000, 0), at(6000, 5000)))->getId()});
    });
    // Length of the axis times the thickness of 300: the half circle has about 9425 and the
    // straight part 5000, together some 4.33 million square millimetres. The joint must neither
    // count an overlap twice nor leave a gap, to within 0.1 per cent.
    const double area = (std::numbers::pi * 3000 + 5000) * 300 * kMm * kMm;
    EXPECT_NEAR(ViewPicture(plans[0]).getCutArea() / area, 1, 0.001);
    EXPECT_EQ(Seen(addView(at(0, -9000), kElevation), round).areas.size(), 1u);  // its inner side faces away
    // From the side, one half shows its outside and the other one its inside, each with its projected width.
    const DBViewSection* side = nullptr;
    // With y pointing to the right, this view looks towards falling x.
    change([&] { side = addSection(at(9000, 0), {0, 1, 0}, kElevation); });
    double seen = 0;
    for (const ViewPicture::Shape& shape : Seen(side, round).areas)
        seen += std::fabs(getArea(shape.outlines)) / kMm / kMm;
    // The outer radius is 3000 + 150 and the inner one 3000 - 150. The sum also counts parts of a
    // shape that lie behind another one.
    EXPECT_NEAR(seen, (3150 + 2850) * 3000, 5000);
}

TEST_F(PlansAndSectionsTest, RoundPostLooksTheSameFromEverySide) {
    const FamilySymbol* type = load("Post", OST_GenericModel, [&](FamilyAuthor& author) {
        VarSketch* circle = author.draw(new VarSketch(author.paper, author.getFloor()->getId()));
        // Two half circles close the outline, so the post has two seams along its height. These
        // must not appear as edges.
        for (const double from : {0.0, std::numbers::pi})
            circle->addCurve(
                Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 200 * kMm, from, from + std::numbers::pi)));
        ExtrusionElem::create(author.paper, circle, 0, 1000 * kMm);
    });
    const FamilyInstance* post = place(type, {0, 0, 0});
    // At angle 0 the seams fall on the silhouette, where a line is allowed. At 0.5 a seam would be
    // at 200 * cos(0.5), about 176 from the axis, so the slanted views are the ones that expose
    // it.
    for (const double angle : {0.0, 0.5, 1.0, 2.0}) {
        const DBViewSection* view = nullptr;
        change([&] { view = addSection(at(0, 0), {std::cos(angle), std::sin(angle), 0}, kElevation); });
        double seen = 0;
        for (const ViewPicture::Shape& shape : Seen(view, post).areas) {
            seen += std::fabs(getArea(shape.outlines)) / kMm / kMm;
            // A segment passes if it is level, as on the top and bottom rims, or if it ends more
            // than 199 mm from the axis, which means on the silhouette of the 200 mm radius.
            for (const std::vector<UV>& line : shape.isOutlined ? shape.outlines : shape.edges)
                for (size_t i = 1; i < line.size(); ++i)
                    EXPECT_TRUE(std::fabs(line[i].v - line[i - 1].v) < 1e-6 || std::fabs(line[i].u) > 199 * kMm)
                        << angle;
        }
        // The silhouette is a rectangle, 400 wide and 1000 high, from any of these angles.
        EXPECT_NEAR(seen, 400 * 1000, 1000) << angle;
    }
}

// Handrails are lines, so there is no solid that would hide them.
TEST_F(PlansAndSectionsTest, HandrailIsHiddenFromBelowAndBehindTheViewer) {
    const FamilySymbol* support = load("Support", OST_RailingSupport, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {40, 40, 900});
    });
    const Railing* rail = nullptr;
    const DBViewSection* north = nullptr;
    change([&] {
        VarSketch* outline =
            addSketch(addSketchPlane(levels[1]), {at(0, 0, 3000), at(5000, 0, 3000), at(5000, 4000, 3000)});
        const Floor* floor = Floor::create(&doc, layers, outline);
        // Floor::create() is given no level, so the floor has to find it through the plane of its
        // sketch.
        EXPECT_EQ(floor->getAssocLevelId(), levels[1]->getId());
        rail = addRailing(BaseRailingSym::create(&doc, "Rail", support->getId(), 1000 * kMm), floor, at(0, 500),
                          at(4000, 500));
        // The rail runs at y = 500, so this section at y = 2000, looking towards growing y, has it
        // 1500 mm behind the viewer.
        north = addSection(at(0, 2000));
    });
    // The checks below need a railing, so a null result ends the test here.
    ASSERT_TRUE(rail);
    EXPECT_TRUE(Seen(plans[0], rail).isEmpty());
    EXPECT_FALSE(Seen(plans[1], rail).isEmpty());
    EXPECT_FALSE(Seen(section, rail).isEmpty());
    EXPECT_TRUE(Seen(north, rail).isEmpty()) << "it lies behind the eye";
    const DBView* sheet = nullptr;
    change([&] { sheet = draw(new DBViewDrafting(ElementId(), &doc, true)); });
    // The model already holds a floor and a railing at this point, so an empty picture shows that
    // none of it reaches the sheet.
    EXPECT_TRUE(ViewPicture(sheet).getShapes().empty()) << "a sheet is paper";
}

}  // namespace
