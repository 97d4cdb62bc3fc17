// Cut and hidden faces in sections, elevations and plans.
#include "Ductory/MEPCurve.h"
#include "Inkwell/PaintOrder.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/SweepElem.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/ProfileRoof.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/SeenElement.h"

#include <fstream>
#include <sstream>

namespace {

// Fixture for pictures of a furnished project. Its helpers make views and turned shapes, and the
// tests then build a ViewPicture and ask it two kinds of questions: which element is seen at a
// point on paper, or which shapes an element has in the list. A picture is built after the model
// is complete, since each test reads it as a snapshot of the view. The layers are created once
// here, because walls, floors and roofs of the tests share them.
struct PictureTest : FurnishedProject {
    ElementId layers;
    PictureTest() {
        change([&] { layers = addLayers(1); });
    }
    // Seen from the south.
    DBViewSection* lookNorth(double y, DBViewSection::SectionOrElevation::Enum kind) {
        DBViewSection* view = nullptr;
        change([&] {
            view = draw(new DBViewSection(ElementId(), &doc, ElementId(), kind));
            // The origin has x = 0 and z = 0, so a point on paper is simply the x and z of the
            // model. That is why tests can ask for {15, 1} and mean x = 15 at a height of 1.
            const XYZ origin(0, y, 0), right(1, 0, 0), up(0, 0, 1);
            view->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        });
        return view;
    }
    // A side from the foot to the tip, turned about the Z axis.
    const FamilySymbol* addTurned(const char* name, GCurve* side, double drill = 0,
                                  ElementId category = OST_Furniture) {
        // The side is owned from here on, and the lambda is mutable because it hands the curve
        // over to the sketch. The tip must be on the Z axis, otherwise the next line of the
        // profile would not run along the axis.
        return addFamily(name, category, [&, side = Owner<GCurve>(side)](Family*) mutable {
            const SketchPlane *foot = addSketchPlane(addLevel(0)), *front = addSketchPlane(addPlane(1, 0));
            const auto addCircle = [&](const SketchPlane* plane, const XYZ& center, const XYZ& axis, double radius) {
                auto* circle = draw(new VarSketch(&doc, plane->getId()));
                circle->addCurve(Owner<GCurve>(new GArc(GArc::circle(center, axis, radius))));
                return circle;
            };
            auto* profile = draw(new VarSketch(&doc, front->getId()));
            // Both ends are read before the side is moved into the profile, since the pointer is
            // empty afterwards.
            const XYZ low = side->getEnd(0), tip = side->getEnd(1);
            profile->addCurve(std::move(side));
            profile->addCurve(Owner<GCurve>(new GLine(tip, {0, 0, low.z})));
            // The profile must be closed. For a cone the curves run from (1, 0, 0) to (0, 0, 3),
            // down to (0, 0, 0) and back to (1, 0, 0). The side of a ball begins on the axis at
            // (0, 0, -1), so the line down the axis already closes it, and a third one would have
            // no length.
            if (low.x > 0)
                profile->addCurve(Owner<GCurve>(new GLine({0, 0, low.z}, low)));
            SweepElem* body = SweepElem::create(&doc, addCircle(foot, {}, {0, 0, 1}, 1), profile);
            EXPECT_TRUE(body);
            // The drill is a cylinder along Y from -2 to 2, long enough to pass through a ball of
            // radius 1 on both sides. It is combined with the body, so the family has one shape
            // with a round hole.
            if (drill > 0)
                EXPECT_TRUE(GeomCombinationUtils::onTwoPrimitives(
                    body, ExtrusionElem::create(&doc, addCircle(front, {}, {0, 1, 0}, drill), -2, 2, true)));
        });
    }
    static int countCuts(const DBView* view, const Element* element) {
        int cuts = 0;
        const ViewPicture picture(view);
        for (const ViewPicture::Shape& shape : picture.getShapes())
            cuts += shape.elementId == element->getId() && shape.kind == ViewPicture::Kind::Cut;
        return cuts;
    }
    // Returns the index of the element's last shape, or -1 if the picture has none. A result of 0
    // or more only means that the element was drawn, not that it can be seen: something later in
    // the list may cover it.
    static int getLastPlace(const ViewPicture& picture, const Element* element) {
        int last = -1;
        for (size_t i = 0; i < picture.getShapes().size(); ++i)
            if (picture.getShapes()[i].elementId == element->getId())
                last = static_cast<int>(i);
        return last;
    }
};

// The sill extends to the frame in the middle of the wall, and is in the plane of the opening's bottom edge.
TEST_F(PictureTest, ASillCoversTheMasonryUnderIt) {
    const FamilySymbol* type = addFamily("Window", OST_Windows, [&](Family* family) {
        const VWall* place = addWall({-2, 0, 0}, {2, 0, 0}, layers);
        family->updateDummyRefIds({place->getId()});
        family->addDummyRefTypeId(FamHost::Wall);
        family->setHasAnyCuts(true, false);
        family->setUseFamilyOrigin(true);
        for (const int axis : {0, 1})
            addPlane(axis, 0)->setDefinesOrigin(true);
        Opening::create(&doc, place->getId(),
                        addSketch(addSketchPlane(addPlane(1, 0)), {{-1, 0, 1}, {1, 0, 1}, {1, 0, 2}, {-1, 0, 2}}));
        // The first block is the frame, 0.2 deep in the middle of the opening. The second is the
        // sill, from y = -0.7 to 0, with its top at z = 1, exactly where the opening begins. Faces
        // in the same plane are the difficult part here, as neither is nearer.
        addBlock({-1, -0.1, 1}, {1, 0.1, 2});
        addBlock({-1, -0.7, 0.9}, {1, 0, 1});
    });
    const VWall* wall = nullptr;
    const Instance* window = nullptr;
    const DBView3d* view = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {6, 0, 0}, layers); });
    change([&] {
        window = Drawing::place(type, {3, 0, 0}, wall);
        view = draw(new DBView3d(&doc, ElementId()));
    });
    XYZ origin, right, up;
    view->getProjectionPlane(&origin, &right, &up, nullptr);
    const ViewPicture picture(view);
    // Takes a point on the top of the sill in the window's own coordinates, moves it into the
    // model and then onto the paper. The view keeps its default direction, so its axes have to be
    // read from it first.
    const auto see = [&](double x, double y) {
        const XYZ point = window->getTrf().mapPoint({x, y, 1}) - origin;
        return findSeenElement(picture, UV(vecDot(point, right), vecDot(point, up)));
    };
    // These points run from within the opening almost to the front edge of the sill at -0.7, all
    // halfway between the ends of the window.
    for (const double y : {-0.2, -0.45, -0.55, -0.65})
        EXPECT_EQ(see(0, y), window->getId()) << y;
    // The view is from the side, so the wall hides one inner corner, but no outer corner.
    EXPECT_NE(see(-0.97, -0.2) == wall->getId(), see(0.97, -0.2) == wall->getId());
    for (const double x : {-0.97, 0.97})
        EXPECT_EQ(see(x, -0.65), window->getId()) << x;
}

// Seen from above, most of the tank is closer to the viewer than the nozzle at its foot.
TEST_F(PictureTest, ANozzleInFrontOfARoundTankIsVisible) {
    const FamilySymbol* tanks = addFamily("Tank", OST_MechanicalEquipment, [&](Family*) {
        auto* outline = draw(new VarSketch(&doc, addSketchPlane(floor)->getId()));
        outline->addCurve(Owner<GCurve>(new GArc(GArc::circle({}, {0, 0, 1}, 2))));
        ExtrusionElem::create(&doc, outline, 0, 9);
    });
    const FamilySymbol* nozzles = addFamily("Nozzle", OST_PipeFitting, [&](Family*) {
        addBlock({-0.2, -0.2, -0.2}, {0.2, 0.2, 0.2});
    });
    const DBView3d* view = nullptr;
    change([&] { view = draw(new DBView3d(&doc, ElementId())); });
    XYZ origin, right, up, towardsEye;
    view->getProjectionPlane(&origin, &right, &up, &towardsEye);
    // The direction to the viewer without its vertical part, so that the nozzles can be placed
    // around the tank, relative to whoever looks at it.
    const XYZ front = XYZ(towardsEye.x, towardsEye.y, 0).unit();
    place(tanks, {0, 0, 0});
    // The middle of a nozzle is 2.3 from the axis. Its corners are at most 0.29 from its middle
    // seen from above, so it stays just clear of the tank with its radius of 2. The angles of 1.2
    // put nozzles far round to the sides, where the tank's surface curves away from the viewer.
    for (const double angle : {-1.2, 0.0, 1.2}) {
        const XYZ at = 2.3 * (std::cos(angle) * front + std::sin(angle) * right) + XYZ(0, 0, 0.5);
        const FamilyInstance* nozzle = place(nozzles, at);
        const XYZ onPaper = at + 0.1 * right - origin;
        // The picture is built again in each round, because another nozzle has been placed since
        // the last one.
        EXPECT_EQ(findSeenElement(ViewPicture(view), UV(vecDot(onPaper, right), vecDot(onPaper, up))), nozzle->getId())
            << angle;
    }
}

// Their sides have no edges, and both halves of a ball look like one.
TEST_F(PictureTest, TurnedShapesAreVisibleFromEverySide) {
    constexpr double pi = std::numbers::pi;
    const FamilyInstance *cone = place(addTurned("Cone", new GLine({1, 0, 0}, {0, 0, 3})), {0, 0, 0}),
                         *ball = place(addTurned("Ball", new GArc({}, {1, 0, 0}, {0, 0, 1}, 1, -pi / 2, pi / 2)),
                                       {5, 0, 0}),
                         *bead = place(addTurned("Bead", new GArc({}, {1, 0, 0}, {0, 0, 1}, 1, -pi / 2, pi / 2), 0.5),
                                       {10, 0, 0});
    const DBView* above = nullptr;
    change([&] {
        auto* view = draw(new DBView3d(&doc, ElementId()));
        const XYZ origin, right(1, 0, 0), up(0, 1, 0);
        view->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        above = view;
    });
    const DBView* front = lookNorth(-9, DBViewSection::SectionOrElevation::Elevation);
    // The expected values follow from the outlines. A cone of radius 1 and height 3 is a triangle
    // from the front, with an area of 3, a base of 2 and two sides of the square root of 10. The
    // hole in the bead has a radius of 0.5, which takes a quarter of pi from the area and adds pi
    // to the length.
    const struct {
        const char* what;
        const DBView* view;
        const FamilyInstance* shape;
        double area, length;  // of its outline
    } rows[] = {{"cone", front, cone, 3, 2 + 2 * std::sqrt(10)},
                {"cone from above", above, cone, pi, 2 * pi},
                {"ball", front, ball, pi, 2 * pi},
                {"ball from above", above, ball, pi, 2 * pi},
                {"bead", front, bead, 0.75 * pi, 3 * pi}};
    for (const auto& row : rows) {
        double area = 0, length = 0;
        const ViewPicture picture(row.view);
        for (const ViewPicture::Shape& shape : picture.getShapes()) {
            if (shape.elementId != row.shape->getId())
                continue;
            area += getArea(shape.outlines);
            // The line is copied, not referenced, because an outline is closed by adding its first
            // point again at the end. Without that its last segment would be missing from the
            // length. Edges are open lines and are measured as they are.
            for (std::vector<UV> line : shape.isOutlined ? shape.outlines : shape.edges) {
                if (shape.isOutlined)
                    line.push_back(line[0]);
                for (size_t i = 1; i < line.size(); ++i)
                    length += std::hypot(line[i].u - line[i - 1].u, line[i].v - line[i - 1].v);
            }
        }
        SCOPED_TRACE(row.what);
        // Curves are measured as chains of straight segments, so area and length come out slightly
        // different from those of true circles. A stray line across a shape would add far more
        // than 0.03.
        EXPECT_NEAR(area, row.area, 0.03);
        EXPECT_NEAR(length, row.length, 0.03);
    }
}

// Cones of one type are only cut once if the section is at the same place in all of them.
TEST_F(PictureTest, EachConeIsCutWhereTheSectionPassesThroughIt) {
    const FamilySymbol* type = addTurned("Cone", new GLine({1, 0, 0}, {0, 0, 3}), 0, OST_Columns);
    // Half a unit from the axis the cut is bounded by a hyperbola, not by straight lines.
    // Integrating the height 3 * (1 - sqrt(x * x + 0.25)) over the width gives about 1.61,
    // compared with 3 through the axis.
    const double aside = 3 * (std::sqrt(0.75) - 0.25 * std::acosh(2));  // 0.5 from the axis
    // The first and third cones are cut at the same place and may share a result. The second must
    // not get theirs, although it has the same type. The fourth has the same area as the second
    // because a cone is symmetrical.
    const std::pair<double, double> rows[] = {{0, 3}, {0.5, aside}, {0, 3}, {-0.5, aside}};
    std::vector<ElementId> cones;
    for (const auto& [y, area] : rows)
        cones.push_back(place(type, {5.0 * cones.size(), y, 0})->getId());
    const ViewPicture picture(lookNorth(0, DBViewSection::SectionOrElevation::Section));
    for (size_t i = 0; i < cones.size(); ++i) {
        double found = 0;
        for (const ViewPicture::Shape& shape : picture.getShapes())
            if (shape.elementId == cones[i] && shape.kind == ViewPicture::Kind::Cut)
                found += getArea(shape.outlines);
        EXPECT_NEAR(found, rows[i].second, 0.01) << i;
    }
}

TEST_F(PictureTest, ALampshadeHidesTheEdgeOfItsTable) {
    const FamilySymbol* tables = addFamily("Table", OST_Furniture, [&](Family*) {
        addBlock({-2, -1, -0.2}, {2, 1, 0});
    });
    place(tables, {0, 0, 0});
    // The foot of the shade has a radius of 1.5, while the table ends at y = -1. So the shade
    // reaches 0.5 beyond the front edge.
    const FamilyInstance* shade = place(addTurned("Shade", new GLine({1.5, 0, 0}, {0, 0, 3})), {0, 0, 0});
    const DBView* view = nullptr;
    // The view looks down at 30 degrees from the south. The point asked for below is in the middle
    // of the table's front side, at about v = -0.59, and the front of the shade's foot is lower on
    // paper, at v = -0.75. So the shade covers that point.
    const XYZ origin, right(1, 0, 0), up(0, 0.5, std::sqrt(0.75));
    change([&] {
        auto* fromFront = draw(new DBView3d(&doc, ElementId()));
        fromFront->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        view = fromFront;
    });
    EXPECT_EQ(findSeenElement(ViewPicture(view), UV(0, vecDot(XYZ(0, -1, -0.1), up))), shade->getId());
}

TEST_F(PictureTest, ARoundPipeComesOutOfItsWall) {
    const FamilySymbol* pipes = addFamily("Pipe", OST_PipeFitting, [&](Family*) {
        auto* outline = draw(new VarSketch(&doc, addSketchPlane(addPlane(1, 2))->getId()));
        outline->addCurve(Owner<GCurve>(new GArc(GArc::circle({0, 2, 0}, {0, 1, 0}, 0.3))));
        ExtrusionElem::create(&doc, outline, 0, 4);
    });
    const VWall* wall = nullptr;
    const DBView3d* view = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {6, 0, 0}, layers);
        view = draw(new DBView3d(&doc, ElementId()));
    });
    const FamilyInstance* pipe = place(pipes, {3, 0, 1.5});
    XYZ origin, right, up, towardsEye;
    view->getProjectionPlane(&origin, &right, &up, &towardsEye);
    const ViewPicture picture(view);
    // The point is mirrored if the viewer is on the negative side, so a positive y is in front of
    // the wall in either case. The shift of 0.1 keeps it within the pipe, which has a radius of
    // 0.3.
    const auto see = [&](double y) {
        const XYZ onPaper = XYZ(3, towardsEye.y < 0 ? -y : y, 1.5) + 0.1 * up - origin;
        return findSeenElement(picture, UV(vecDot(onPaper, right), vecDot(onPaper, up)));
    };
    // The first points are behind the wall or inside it, where the pipe must be hidden. The next
    // two are on the part that has come out.
    for (const double y : {-1.0, 0.0, 0.3})
        EXPECT_EQ(see(y), wall->getId()) << y;
    for (const double y : {1.0, 1.7})
        EXPECT_EQ(see(y), pipe->getId()) << y;
}

// Upright posts of radius 0.6 that are partly within a wall or a floor.
struct RoundPostTest : PictureTest {
    const FamilySymbol* posts;
    const DBView3d* view = nullptr;
    XYZ origin, right, up, nearest;  // the last one points to the viewer, horizontally
    RoundPostTest() {
        posts = addFamily("Post", OST_Furniture, [&](Family*) {
            auto* outline = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
            outline->addCurve(Owner<GCurve>(new GArc(GArc::circle({}, {0, 0, 1}, 0.6))));
            ExtrusionElem::create(&doc, outline, 0, 3);
        });
        change([&] { view = draw(new DBView3d(&doc, ElementId())); });
        // The direction to the viewer is first stored whole and then made horizontal. That works
        // because the default view doesn't look straight down, which would leave no horizontal
        // part to scale to length 1.
        view->getProjectionPlane(&origin, &right, &up, &nearest);
        nearest = XYZ(nearest.x, nearest.y, 0).unit();
    }
    ElementId see(const ViewPicture& picture, const XYZ& point) const {
        return findSeenElement(picture, UV(vecDot(point - origin, right), vecDot(point - origin, up)));
    }
};

TEST_F(RoundPostTest, PostsComeOutOfTheFrontOfTheirWall) {
    change([&] { addWall({0, 0, 0}, {30, 0, 0}, layers); });
    // The side of the wall that faces the viewer. The posts are moved towards it by 0 to 0.8, in
    // steps of 0.1, so each of them comes out by a different amount.
    const XYZ front(0, nearest.y < 0 ? -1 : 1, 0);
    std::vector<const FamilyInstance*> placed;
    for (int i = 0; i < 9; ++i)
        placed.push_back(place(posts, XYZ(3 + 3 * i, 0, 0) + 0.1 * i * front));
    const ViewPicture picture(view);
    for (const FamilyInstance* post : placed) {
        const XYZ foot = post->getTrf().mapPoint({});
        SCOPED_TRACE(std::fabs(foot.y));
        // At 0.58 the point is just within the post's radius of 0.6, at half its height. It is the
        // part furthest in front of the wall.
        EXPECT_EQ(see(picture, foot + 0.58 * front + XYZ(0, 0, 1.5)), post->getId());
    }
    // The picture must also stay within reasonable bounds: dividing shapes where they meet must
    // not leave points far away from the wall and its posts.
    UV low, high;
    picture.getBox(&low, &high);
    EXPECT_LT(high.v - low.v, 30);
}

TEST_F(RoundPostTest, FloorsHideWhatIsUnderThem) {
    const Floor* slab = nullptr;
    change([&] { slab = addSlab({0, 0, 0}, {30, 4, 0}, layers, floor); });
    std::vector<const FamilyInstance*> placed;
    // The posts are 3 high and their feet are between -2.9 and -2.1, so their tops are 0.1 to 0.9
    // above the floor. Even the lowest must show its short end.
    for (int i = 0; i < 9; ++i)
        placed.push_back(place(posts, XYZ(3 + 3 * i, 2, 0.1 * i - 2.9)));
    const ViewPicture picture(view);
    for (const FamilyInstance* post : placed) {
        const XYZ foot = post->getTrf().mapPoint({}), onFloor(foot.x, foot.y, 0);
        SCOPED_TRACE(foot.z);
        // The first point is on the post, just above the floor. The second is on the floor, 0.1 in
        // front of the post, where the lower part of the post would show through if it weren't
        // hidden.
        EXPECT_EQ(see(picture, onFloor + 0.55 * nearest + XYZ(0, 0, 0.05)), post->getId());
        EXPECT_EQ(see(picture, onFloor + 0.7 * nearest), slab->getId());
    }
}

// Seen from the south, halfway down.
struct CrossingTest : PictureTest {
    const DBView3d* view = nullptr;
    CrossingTest() {
        change([&] {
            auto* drawn = draw(new DBView3d(&doc, ElementId()));
            const XYZ origin, right(1, 0, 0), up = XYZ(0, 1, 1).unit();
            drawn->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
            view = drawn;
        });
    }
    // Must agree with the frame set in the constructor: u is x, and v is measured along (0, 1, 1)
    // at length 1. Points such as (3, 4, 1.5) and (3, 0, 5.5) therefore coincide on paper, and the
    // second is nearer to the viewer.
    static UV project(const XYZ& point) { return {point.x, (point.y + point.z) / std::sqrt(2.0)}; }
    static ElementId see(const ViewPicture& picture, const XYZ& point) {
        return findSeenElement(picture, project(point));
    }
    // The outline is a circle around the given axis, 0 for X and 1 for Y, and the pipe is 10 long.
    // Each call adds a family, so the name must differ between calls in one test.
    const FamilyInstance* placePipe(const char* name, int axis, const XYZ& from, double radius) {
        const FamilySymbol* type = addFamily(name, OST_Furniture, [&](Family*) {
            auto* outline = draw(new VarSketch(&doc, addSketchPlane(addPlane(axis, 0))->getId()));
            outline->addCurve(Owner<GCurve>(new GArc(GArc::circle({}, vecGetBasis(axis), radius))));
            ExtrusionElem::create(&doc, outline, 0, 10);
        });
        return place(type, from);
    }
};

// The thinner one comes out of the thicker one at the south and at the north, but not at the top.
TEST_F(CrossingTest, RoundPipesComeOutOfEachOther) {
    const FamilyInstance *thick = placePipe("Thick", 0, {0, 5, 5}, 1), *thin = placePipe("Thin", 1, {5, 10, 5}, 0.5);
    // The points are on the surfaces themselves. At 0.1 beside its axis the thin pipe is sqrt(0.25
    // - 0.01) = 0.49 high, hence 5.49. Where the pipes cross, the thick one is higher: at y = 4.6
    // it reaches 5 + sqrt(0.84), about 5.92.
    const ViewPicture picture(view);
    for (const double y : {0.5, 2.0, 3.5, 7.0, 9.0})
        EXPECT_EQ(see(picture, {5.1, y, 5.49}), thin->getId()) << y;
    for (const double y : {4.6, 5.0, 5.4})
        EXPECT_EQ(see(picture, {5.1, y, 5 + std::sqrt(1 - (y - 5) * (y - 5))}), thick->getId()) << y;
    const TempFile files;
    const std::string path = files.folder + "/Pipes.svg";
    ASSERT_EQ(picture.writeSvg(path.c_str()), Err_Success);
    std::ostringstream written;
    written << std::ifstream(path).rdbuf();
    EXPECT_EQ(written.str().find("stroke:#fff"), std::string::npos) << "interrupts lines between parts of a pipe";
}

// The flat roof of a dormer comes out of the western slope at about x = 1.5.
TEST_F(CrossingTest, AFlatRoofEndsWhereItMeetsAPitchedOne) {
    const ProfileRoof* pitched = nullptr;
    const Roof* flat = nullptr;
    change([&] {
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        // The ridge is at x = 5 and both slopes rise by 1 for each unit of x. At x = 0 the profile
        // is at 10, below the flat roof at 12. At x = 3.3 it is at 13.3, above the flat roof's top
        // at 13, so the flat roof is buried there.
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 10}, {5, 0, 15})));
        profile->addCurve(Owner<GCurve>(new GLine({5, 0, 15}, {10, 0, 10})));
        pitched = ProfileRoof::create(&doc, layers, profile, -10, 10);
        flat =
            Roof::create(&doc, layers,
                         addSketch(addSketchPlane(addLevel(12)), {{-3, -2, 12}, {4, -2, 12}, {4, 2, 12}, {-3, 2, 12}}));
    });
    const ViewPicture picture(view);
    for (const double height : {12.5, 13.0}) {  // on its side, and on its top
        // The outline of the flat roof ends at y = -2, which is the side towards the viewer. A
        // point at 12.5 must be on that side, and one at 13 can be in the middle of the top.
        const double y = height > 12.9 ? 0 : -2;
        for (const double x : {-2.0, 0.0})
            EXPECT_EQ(see(picture, {x, y, height}), flat->getId()) << x << " " << height;
        for (const double x : {3.3, 3.9})
            EXPECT_EQ(see(picture, {x, y, height}), pitched->getId()) << x << " " << height;
    }
}

TEST_F(CrossingTest, TheLineOfAPipeIsHiddenOnlyBehindItsWall) {
    const MEPCurve* pipe = nullptr;
    change([&] {
        addWall({0, 0, 0}, {6, 0, 0}, layers);
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {3, -5, 1.5}, {3, 9, 1.5}));
    });
    const ViewPicture picture(view);
    // The view looks down at 45 degrees, so the line of sight from a point behind the wall rises
    // as much as it travels. From y = 1.5 it meets the wall at a height of 3 and is blocked. From
    // y = 4 it passes at 5.5, over the top. At y = 0 the pipe is inside the wall.
    for (const double y : {-4.0, -1.0, 0.0, 1.5, 4.0, 8.0})
        EXPECT_EQ(isLineVisible(picture, pipe->getId(), project({3, y, 1.5})), y < 0 || y > 2.5) << y;
}

TEST_F(PictureTest, ASectionCutsColumnsAndBeamsOnce) {
    // The types are kept by id and looked up again inside the change, where the columns are
    // placed.
    const ElementId columnType = ColumnFamily().load(&doc)->getId(), beamType = BeamFamily().load(&doc)->getId();
    const FamilyInstance *column = nullptr, *beside = nullptr, *along = nullptr, *across = nullptr;
    change([&] {
        const Level* upper = addLevel(10);
        const auto* type = doc.getElementAs<FamilySymbol>(columnType);
        column = ColumnFamily::place(this, type, {5, 20, 0}, floor, upper);
        beside = ColumnFamily::place(this, type, {5, 30, 0}, floor, upper);
        const auto addBeam = [&](const XYZ& from, const XYZ& to) {
            return draw(FamilyInstance::create(&doc, new GLine(from, to), beamType, StructuralType::Beam));
        };
        // The section plane is at y = 20. One beam lies in the plane along its whole length and
        // the other crosses it, and both must give a single cut. The second column stands 10
        // behind the plane, so it is drawn, but not cut.
        along = addBeam({10, 20, 10}, {20, 20, 10});
        across = addBeam({30, 10, 10}, {30, 30, 10});
    });
    const DBView* section = lookNorth(20, DBViewSection::SectionOrElevation::Section);
    for (const FamilyInstance* cut : {column, along, across})
        EXPECT_EQ(countCuts(section, cut), 1);
    EXPECT_EQ(countCuts(section, beside), 0);
    EXPECT_GE(getLastPlace(ViewPicture(section), beside), 0);
}

TEST_F(PictureTest, ElementsInFrontOfASlantedWallAreVisible) {
    const VWall *slanted = nullptr, *before = nullptr, *behind = nullptr;
    change([&] {
        // At x the slanted wall is at y = 10 + x, so its middle is at y = 20. Sorting by the
        // middle would fail for both other walls. The one at y = 22 is in front of it at x = 15,
        // where it has reached 25, and the one at y = 18 is behind it at x = 4, where it is at 14.
        slanted = addWall({0, 10, 0}, {20, 30, 0}, layers);
        before = addWall({13, 22, 0}, {17, 22, 0}, layers);
        behind = addWall({2, 18, 0}, {5, 18, 0}, layers);
    });
    const ViewPicture picture(lookNorth(-20, DBViewSection::SectionOrElevation::Elevation));
    EXPECT_EQ(findSeenElement(picture, {15, 1}), before->getId());
    EXPECT_EQ(findSeenElement(picture, {4, 1}), slanted->getId());
    EXPECT_GE(getLastPlace(picture, behind), 0);
}

// The short wall is behind the slanted one, most of which is behind the long one, which is behind the short one.
TEST_F(PictureTest, TheNearerPartOfCrossingWallsIsVisible) {
    const VWall *slanted = nullptr, *across = nullptr;
    change([&] {
        slanted = addWall({0, 0, 0}, {20, 20, 0}, layers);
        across = addWall({0, 8, 0}, {20, 8, 0}, layers);
        addWall({2, 5.5, 0}, {4, 5.5, 0}, layers);
    });
    const ViewPicture picture(lookNorth(-20, DBViewSection::SectionOrElevation::Elevation));
    // The slanted wall is at y = x and the long one at y = 8, so they change places at x = 8. At x
    // = 3 the short wall, at y = 5.5, is behind the slanted one, which is only at 3 there.
    for (const double x : {1.0, 3.0, 6.0, 10.0, 15.0})
        EXPECT_EQ(findSeenElement(picture, {x, 1}), (x < 8 ? slanted : across)->getId()) << x;
}

// Each shape is above one neighbour and below the other, until the cycle is broken.
TEST(PaintOrder, ShapesAreSortedByDepthWhereTheyOverlap) {
    const std::vector<std::vector<UV>> wide{{{0, 0}, {10, 0}, {10, 1}, {0, 1}}},
        high{{{4, -5}, {5, -5}, {5, 5}, {4, 5}}}, small{{{8, 0}, {9, 0}, {9, 1}, {8, 1}}}, line{{{0, 0.5}, {10, 0.5}}};
    std::vector<PaintedShape> shapes(4);
    // The depth of a face at a point is at[0] + at[1] * u + at[2] * v, and a greater value is
    // nearer to the viewer. Here it is simply u. The small shape at 7 is behind it, since it is at
    // 8 to 9 there, although 7 is nearer than the middle of the slanted one.
    shapes[0] = {
        .outlines = &wide, .at = {0, 1, 0}, .farthest = 0, .nearest = 10};  // slanted: 4.5 where it meets the high one
    shapes[1] = {.outlines = &high, .at = {5, 0, 0}, .farthest = 5, .nearest = 5};
    shapes[2] = {.outlines = &small, .at = {7, 0, 0}, .farthest = 7, .nearest = 7};
    shapes[3] = {.outlines = &line, .isLine = true, .alongLine = {0.1, 10.1}, .farthest = 0.1, .nearest = 10.1};
    // The result lists indices from back to front. The line is 0.1 in front of the slanted face
    // everywhere, and at u = 4.5 its depth of 4.6 is still behind the high one at 5.
    EXPECT_EQ(getPaintOrder(shapes), (std::vector<int>{2, 0, 3, 1}));
}

// The pipe runs towards the viewer, behind the wall. A slanted roof begins further away and ends in front of both.
TEST(PaintOrder, APipeSeenFromItsEndIsHiddenByTheWallInFrontOfIt) {
    const std::vector<std::vector<UV>> front{{{0, 0}, {10, 0}, {10, 1}, {0, 1}}},
        slope{{{4, 0}, {10, 0}, {10, 1}, {4, 1}}}, end{{{2, 0.5}, {2, 0.5}}};
    std::vector<PaintedShape> shapes(3);
    shapes[0] = {.outlines = &front, .at = {5, 0, 0}, .farthest = 5, .nearest = 5};
    // Its depth is -10 + 2.5 * u: 0 at its left end and 15 at its right end. It doesn't cover the
    // pipe at u = 2, so the pipe's depth of 2 to 3 must not be compared with its range. In the
    // middle of the wall's part it covers, at u = 7, it is at 7.5 and thus in front of 5.
    shapes[1] = {.outlines = &slope, .at = {-10, 2.5, 0}, .farthest = 0, .nearest = 15};
    shapes[2] = {.outlines = &end, .isLine = true, .alongLine = {2, 3}, .farthest = 2, .nearest = 3};
    EXPECT_EQ(getPaintOrder(shapes), (std::vector<int>{2, 0, 1}));
}

// The slanted triangle meets the wall at v = 2. Only its tip is in front of the wall.
TEST(PaintOrder, ATriangleIsInFrontOfTheWallThatItLeansAgainst) {
    const OutlinesOnPaper triangle{{{0, 0}, {4, 0}, {2, 4}}}, wall{{{0, 2}, {4, 2}, {4, 5}, {0, 5}}};
    std::vector<PaintedShape> shapes(2);
    // The depth is 10 * v, so it reaches the wall's 20 at v = 2. The wall begins at that height,
    // so where the two overlap the triangle is in front, although most of its area is further away
    // than the wall.
    shapes[0] = {.outlines = &triangle, .isPlane = true, .at = {0, 0, 10}, .farthest = 0, .nearest = 40};
    shapes[1] = {.outlines = &wall, .isPlane = true, .at = {20, 0, 0}, .farthest = 20, .nearest = 20};
    EXPECT_EQ(getPaintOrder(shapes), (std::vector<int>{1, 0}));
}

// The slanted board is behind the post, the post is behind the frame, and the frame only touches the board's edge.
TEST(PaintOrder, AnOverlapThatIsTooSmallToBeSeenMakesNoRing) {
    const OutlinesOnPaper board{{{0, 0}, {4, 0}, {4, 1}, {0, 1}}}, post{{{1, 0}, {2, 0}, {2, 3}, {1, 3}}},
        frame{{{1, 2}, {3.9, 2}, {3.9, 0.999995}, {4, 0.999995}, {4, 3}, {1, 3}}};
    const std::vector<PaintedShape> shapes{
        {.outlines = &board, .isPlane = true, .at = {0, 1, 0}, .farthest = 0, .nearest = 4},
        {.outlines = &post, .isPlane = true, .at = {2.5, 0, 0}, .farthest = 2.5, .nearest = 2.5},
        {.outlines = &frame, .isPlane = true, .at = {3, 0, 0}, .farthest = 3, .nearest = 3}};
    std::string order;
    for (const PaintedPart& part : arrange(shapes, [](int) { return OutlinesOnPaper(); }))
        order += part.isWhole ? "BPF"[part.shape] : '?';
    EXPECT_EQ(order, "BPF");
}

// The pipe begins behind the reveal of an opening and runs along one of its edges, in front of it.
TEST(PaintOrder, APipeAlongTheEdgeOfAFaceIsDrawnOverIt) {
    const OutlinesOnPaper reveal{{{5, 5}, {6, 5}, {6, 6}, {5, 6}}};
    for (const bool isUpright : {false, true})
        for (const double edge : {5.0, 6.0}) {
            const OutlinesOnPaper line{{isUpright ? UV(edge, 0) : UV(0, edge), isUpright ? UV(edge, 9) : UV(9, edge)}};
            std::vector<PaintedShape> shapes(2);
            // The depth equals the distance along the line. Where it passes the reveal, from 5 to
            // 6, it is in front of the reveal's 2, although it begins at 0. It only touches the
            // border of the face, so contact along an edge must count as an overlap.
            shapes[0] = {.outlines = &line, .isLine = true, .alongLine = {0, 9}, .farthest = 0, .nearest = 9};
            shapes[1] = {.outlines = &reveal, .isPlane = true, .at = {2, 0, 0}, .farthest = 2, .nearest = 2};
            EXPECT_EQ(getPaintOrder(shapes), (std::vector<int>{1, 0})) << isUpright << ' ' << edge;
        }
}

// The line is in front of the left face and behind the right one, which is behind the left one at the top.
TEST(PaintOrder, ALineInARingIsDivided) {
    const OutlinesOnPaper left{{{0, -1}, {4, -1}, {4, 6}, {0, 6}}},
        right{{{6, -1}, {10, -1}, {10, 6}, {2, 6}, {2, 4.5}, {6, 4.5}}}, line{{{0, 0}, {10, 0}}};
    const std::vector<PaintedShape> shapes{
        {.outlines = &left, .isPlane = true, .at = {4, 0, 0}, .farthest = 4, .nearest = 4},
        {.outlines = &right, .isPlane = true, .at = {6, 0, -1}, .farthest = 0, .nearest = 7},
        {.outlines = &line, .isLine = true, .alongLine = {5, 5}, .farthest = 5, .nearest = 5}};
    std::string order;
    for (const PaintedPart& part : arrange(shapes, [](int) { return OutlinesOnPaper(); }))
        order += part.shape < 2 ? "AB"[part.shape] : part.part.outlines.at(0).at(0).u < 1 ? 'l' : 'r';
    EXPECT_EQ(order, "rBAl");
}

// The slanted board is in front of the bracket at its left end and behind the post at its right end, which is behind
// the top of the bracket.
TEST(PaintOrder, AFaceInARingIsDividedHalfwayBetweenTheOthers) {
    const OutlinesOnPaper board{{{0, 0}, {10, 0}, {10, 1}, {0, 1}}},
        bracket{{{1, -1}, {2, -1}, {2, 3}, {8, 3}, {8, 4}, {1, 4}}}, post{{{7, -1}, {8, -1}, {8, 5}, {7, 5}}};
    const std::vector<PaintedShape> shapes{
        {.outlines = &board, .isPlane = true, .at = {9, -1, 0}, .farthest = -1, .nearest = 9},
        {.outlines = &bracket, .isPlane = true, .at = {5, 0, 0}, .farthest = 5, .nearest = 5},
        {.outlines = &post, .isPlane = true, .at = {4, 0, 0}, .farthest = 4, .nearest = 4}};
    std::string order;
    for (const PaintedPart& part : arrange(shapes, [](int) { return OutlinesOnPaper(); })) {
        const bool isRight = !part.isWhole && part.part.outlines.at(0).at(0).u > 1;
        order += part.isWhole ? "?BP"[part.shape] : isRight ? 'r' : 'l';
        // Each corner of a part must be at an outer end of the board or at the cut. This also
        // shows that the cut is straight and upright.
        for (const UV& point : part.isWhole ? std::vector<UV>() : part.part.outlines.at(0))
            EXPECT_TRUE(point.u == (isRight ? 10 : 0) || point.u == 4.5) << point.u;  // halfway between 2 and 7
    }
    EXPECT_EQ(order, "rPBl");
}

// The face emerges at u = 2, between v = 2 and 4; from v = 3, the other face has a hole.
TEST(PaintOrder, FaceHasAnEdgeWhereItEmergesFromAnother) {
    const std::vector<std::vector<UV>> wall{{{0, 0}, {10, 0}, {10, 9}, {0, 9}}, {{1, 3}, {1, 8}, {9, 8}, {9, 3}}},
        sill{{{0, 2}, {6, 2}, {6, 4}, {0, 4}}};
    const PaintedShape pierced{.outlines = &wall, .isPlane = true},
        slanted{.outlines = &sill, .isPlane = true, .at = {-2, 1, 0}};
    PartOfShape parts[2];
    divideFace(slanted, {}, {&pierced}, parts);
    // The first part is what remains behind the other faces and the second is what comes out in
    // front. The new edge belongs to the second, and its ends may be in either order, so only the
    // sum of their v is compared.
    EXPECT_TRUE(parts[0].edges.empty());
    ASSERT_EQ(parts[1].edges.size(), 1u);
    for (const UV& end : parts[1].edges[0])
        EXPECT_NEAR(end.u, 2, 1e-9);
    EXPECT_NEAR(parts[1].edges[0][0].v + parts[1].edges[0][1].v, 2 + 3, 1e-9);
}

// A round post of radius 1 comes out of two walls in line at u = -0.8 and 0.8.
TEST(PaintOrder, ARoundPostHasEdgesAlongTheWallsThatItComesOutOf) {
    const OutlinesOnPaper side{{{-1, 0}, {1, 0}, {1, 3}, {-1, 3}}}, left{{{-5, 0}, {0, 0}, {0, 3}, {-5, 3}}},
        right{{{0, 0}, {5, 0}, {5, 3}, {0, 3}}};
    // A round surface is highest in its middle, where it bulges by the given amount, and falls to
    // 0 where the across value is 1 or -1. Here the depth is sqrt(1 - u * u), which equals the
    // walls' 0.6 at u = 0.8 and -0.8.
    const PaintedShape post{.outlines = &side, .bulge = 1, .across = {0, 1, 0}},
        walls[] = {{.outlines = &left, .isPlane = true, .at = {0.6, 0, 0}},
                   {.outlines = &right, .isPlane = true, .at = {0.6, 0, 0}}};
    PartOfShape parts[2];
    divideFace(post, {}, {&walls[0], &walls[1]}, parts);
    EXPECT_NEAR(getArea(parts[1].outlines), 1.6 * 3, 1e-6);
    double lengths[2] = {};
    // The lengths are added up separately for the left and the right edge. The check of u also
    // excludes an edge at u = 0, where the two walls merely adjoin.
    for (const std::vector<UV>& edge : parts[1].edges)
        for (size_t i = 1; i < edge.size(); ++i) {
            EXPECT_NEAR(std::fabs(edge[i].u), 0.8, 1e-6);
            lengths[edge[i].u > 0] += std::fabs(edge[i].v - edge[i - 1].v);
        }
    for (const double length : lengths)
        EXPECT_NEAR(length, 3, 1e-6);
}

// Both axes are at the same distance, so the upper and lower edge of the nozzle are exactly beside the tank.
TEST(PaintOrder, ANozzleAtTheSideOfATankHasNoEdgesWithinTheTank) {
    const OutlinesOnPaper front{{{-2, 0}, {2, 0}, {2, 9}, {-2, 9}}}, side{{{1, 4.6}, {4, 4.6}, {4, 5.4}, {1, 5.4}}};
    // For the nozzle the across value is -12.5 + 2.5 * v, which is -1 at v = 4.6 and 1 at 5.4. Its
    // edges are therefore at depth 0, the same as the side of the tank at u = 2. Its middle, at
    // 0.4, comes out slightly earlier, at about u = 1.96, hence the limit of 1.95.
    const PaintedShape tank{.outlines = &front, .bulge = 2, .across = {0, 0.5, 0}},
        nozzle{.outlines = &side, .bulge = 0.4, .across = {-12.5, 0, 2.5}};
    PartOfShape parts[2];
    divideFace(nozzle, {{{1, 4.6}, {4, 4.6}}, {{4, 5.4}, {1, 5.4}}}, {&tank}, parts);
    for (const std::vector<UV>& edge : parts[1].edges)
        for (const UV& point : edge)
            EXPECT_GT(point.u, 1.95);
}

// The post is in front of the roof up to v = 4 at its sides, and up to 5 in the middle.
TEST(PaintOrder, TheSidesOfARoundPostEndWhereItComesOutOfASlopingRoof) {
    const OutlinesOnPaper side{{{-1, 0}, {1, 0}, {1, 9}, {-1, 9}}}, slope{{{-5, 0}, {5, 0}, {5, 9}, {-5, 9}}};
    // The depth of the roof is -4 + v. The sides of the post are at depth 0 and meet it at v = 4,
    // while the middle, at depth 1, meets it at v = 5.
    const PaintedShape post{.outlines = &side, .bulge = 1, .across = {0, 1, 0}},
        roof{.outlines = &slope, .isPlane = true, .at = {-4, 0, 1}};
    PartOfShape parts[2];
    divideFace(post, {{{-1, 0}, {-1, 9}}, {{1, 0}, {1, 9}}}, {&roof}, parts);
    ASSERT_EQ(parts[1].edges.size(), 3u);  // both sides and the line between them
    // The first edge is the curve where the two surfaces meet. It rises to 5 in the middle, but
    // both its ends must be at v = 4, where the sides stop, or there would be a gap at the
    // corners.
    for (const UV& end : {parts[1].edges[0].front(), parts[1].edges[0].back()}) {
        EXPECT_NEAR(std::fabs(end.u), 1, 1e-6);
        EXPECT_NEAR(end.v, 4, 1e-6);
    }
}

// Between u = 0.5 and 1.4, but not in the middle of either post.
TEST(PaintOrder, AThinPostComesOutOfTheSideOfAThickOne) {
    const OutlinesOnPaper wide{{{-2, 0}, {2, 0}, {2, 3}, {-2, 3}}}, narrow{{{-0.5, 0}, {1.5, 0}, {1.5, 3}, {-0.5, 3}}};
    const PaintedShape thick{.outlines = &wide, .bulge = 2, .across = {0, 0.5, 0}},
        thin{.outlines = &narrow, .at = {0.93, 0, 0}, .bulge = 1, .across = {-0.5, 1, 0}};
    // At u = 1 the thin post is at about 1.80 and the thick one at 1.73. In the middle of the thin
    // post, u = 0.5, it is 0.01 behind, and at both its sides it is much further behind. Comparing
    // only middles and sides would miss that it comes out.
    EXPECT_NEAR(getLeads(thin, thick).highest, 0.07, 0.01);
}

TEST_F(PictureTest, APlanShowsTheWallsOfItsStorey) {
    const VWall *below = nullptr, *above = nullptr;
    const Floor* slab = nullptr;
    const DBViewPlan* plan = nullptr;
    change([&] {
        const Level* storey = addLevel(10);
        // The lower wall ends at the height of the new level, where the upper wall and the slab
        // begin. The plan must leave it out altogether, not just cover it with the slab, so the
        // test looks for its shapes in the list.
        below = addWall({0, 0, 0}, {10, 0, 0}, layers, 10);
        above = makeNewWall(WallClass::Basic, &doc, GLine({0, 9, 10}, {10, 9, 10}), layers, storey->getId(), 10);
        slab = addSlab({0, 0, 10}, {10, 9, 10}, layers, storey);
        plan = draw(new DBViewPlan(&doc, ElementId(), storey->getId()));
    });
    const ViewPicture picture(plan);
    EXPECT_LT(getLastPlace(picture, below), 0);
    EXPECT_GE(getLastPlace(picture, above), 0);
    EXPECT_GE(getLastPlace(picture, slab), 0);
}

TEST_F(PictureTest, WindowIsCutInItsFamilyDocument) {
    for (const auto& [category, isCut] : {std::pair(OST_Windows, true), {OST_Furniture, false}}) {
        ADocument document;
        Drawing drawing(&document);
        const Element* block = nullptr;
        const DBViewPlan* plan = nullptr;
        // Each round has a document of its own, with styles and a category set before anything is
        // drawn. The block and the plan are the same in both rounds, so only the category can
        // decide whether the block is cut.
        World::changeIn(&document, [&] {
            initStyleSettings(&document, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&document, AString(), category);
            const Level* level = drawing.addLevel(0);
            block = ExtrusionElem::create(
                &document,
                drawing.addSketch(drawing.addSketchPlane(level), {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}}), 0, 9);
            plan = drawing.draw(new DBViewPlan(&document, ElementId(), level->getId()));
        });
        EXPECT_EQ(countCuts(plan, block), isCut);
    }
}

}  // namespace
