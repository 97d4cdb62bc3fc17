// The shapes of walls, floors and roofs, and the positions of inserts on them.
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Forms/ExtrusionHelper.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/Pick.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"
#include "tests/support/TempFile.h"

#include <cmath>

// An element placed on a face of another one.
class Pin : public Element {
    A_CLASS(Pin)
public:
    // The driver is created along with the pin, but its place on the face comes later: the test
    // calls setData() on it with a pick of the face, inside the change that draws the pin.
    Pin(ADocument* doc, ElementId on) : Element(doc), m_oDriver(new PointOnFaceDriver(0, on, false, true)) {}
    PointOnFaceDriver& getDriver() { return *m_oDriver; }
    // Takes the origin of the frame that the driver hands out. SlopingFloorHostsInserts still
    // calls it after the host is deleted and expects the last position then.
    XYZ getPoint() const {
        Trf frame;
        m_oDriver->getData(getDocument(), nullptr, nullptr, &frame);
        return frame.getOrigin();
    }
    // One method serves two requests. With an array it adds the atoms that the driver depends on,
    // which ties the pin to its host. With null it brings the driver up to date, and preTouch()
    // goes first because regen() alters what the pin owns. The base class is called in both cases.
    Err finishOrGetParents(Arr<Atom>* parents) override {
        if (parents)
            m_oDriver->addParentAtoms(getDocument(), parents);
        else
            preTouch(), m_oDriver->regen(getDocument(), false);
        return Element::finishOrGetParents(parents);
    }
    // The driver states here what the pin depends on, and updateForDeletion() later passes it the
    // test for deleted ids. Between them they let the pin outlive its host, which the floor test
    // checks by deleting the floor and reading the pin again.
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override {
        m_oDriver->addDeletionParents(this, args, getDocument(), parents, referenced);
        Element::addDeletionParents(args, parents, dependencies, referenced);
    }
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override {
        m_oDriver->updateForDeletion(this, isDeleted, doc);
        Element::updateForDeletion(args, isDeleted, doc);
    }

private:
    Pin() = default;
    // Named in A_FIELDS, so it is stored with the pin. The reopened document in
    // SlopingFloorHostsInserts relies on this to move its pin along with the floor.
    Owner<PointOnFaceDriver> m_oDriver;
};
A_CLASS_DEF(Pin, Element, A_CREATE)
A_FIELDS(Pin, 1, A_F(m_oDriver))

namespace {

struct HostShapeTest : World {
    // A type 0.5 thick, shared by walls, floors and roofs. Expected volumes carry this factor: a
    // floor of 10 by 6 comes to 30.
    ElementId type;
    HostShapeTest() {
        change([&] { type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId(); });
    }
    // Does for a given document what change() does for doc, as a reopened file needs. The work has
    // to stay within that document, since the transaction covers no other one, and a failed commit
    // fails the test.
    template <class Work>
    static void changeIn(ADocument* document, Work work) {
        Transaction transaction({}, document, AString("Change"));
        work();
        EXPECT_EQ(transaction.commit(), Err_Success);
    }
    // Projects put onto the face of the host that takes inserts, then compares the foot and the
    // outward normal. The normal has the looser tolerance because some callers give it to four
    // decimals: 0.9950 stands for 0.99504. A failed ASSERT leaves this helper only, and the
    // calling test goes on.
    static void expectStands(const HostObj* host, const XYZ& put, const XYZ& point, const XYZ& normal) {
        XYZ at, outwards;
        ASSERT_EQ(host->projectInsertPosition(put, &at, &outwards), Err_Success);
        EXPECT_LT(vecDist(at, point), 1e-9) << at.x << " " << at.y << " " << at.z;
        EXPECT_LT(vecDist(outwards, normal), 1e-4) << outwards.x << " " << outwards.y << " " << outwards.z;
    }
};

TEST_F(HostShapeTest, CurvedWallHasRoundSidesUncutByInserts) {
    VWall* wall = nullptr;
    change([&] {
        // The arc turns counter-clockwise from the x axis to the y axis, so its centre lies to the
        // left of the wall. That is why side 0 gets the smaller radius below.
        const GArc quarter({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2);
        wall = makeNewWall(WallClass::Basic, &doc, quarter, type, addLevel(2)->getId(), 4);
        // A full circle has no ends, and the wall is refused with a null result. The first wall of
        // this change must not suffer from that.
        EXPECT_FALSE(makeNewWall(WallClass::Basic, &doc, GArc::circle({0, 0, 0}, {0, 0, 1}, 5), type,
                                 wall->getBaseLevelId(), 4));
    });
    ASSERT_TRUE(wall);
    // A quarter of the ring between the radii 9.75 and 10.25, times the height: 0.25 * pi * 10 *
    // 4, or about 31.4.
    EXPECT_NEAR(volumeOf(wall), 0.25 * M_PI * (10.25 * 10.25 - 9.75 * 9.75) * 4, 1e-6);
    const double radii[] = {9.75, 10.25};  // the left side is the inner one
    for (int side = 0; side < 2; ++side) {
        ASSERT_TRUE(wall->getSideFace_(side));
        EXPECT_NEAR(wall->getSideFace_(side)->getArea(), 0.5 * M_PI * radii[side] * 4, 1e-6);
        EXPECT_TRUE(wall->getGeometryFromId(wall->getSideFaceId(side, true)));
    }
    const double diagonal = 10 / std::sqrt(2), unit = 1 / std::sqrt(2);
    // The point is 7.07 from the centre and is pushed out along its radius to the centre line at
    // 10, which gives 7.07 for x and y. Its height is kept and has to lie between 2 and 6, where
    // the wall stands. Flipping the wall then turns the normal round and leaves the foot in place.
    expectStands(wall, {5, 5, 3}, {diagonal, diagonal, 3}, {-unit, -unit, 0});
    change([&] { wall->setFlipped(true); });
    expectStands(wall, {5, 5, 3}, {diagonal, diagonal, 3}, {unit, unit, 0});
}

TEST_F(HostShapeTest, SlopingFloorHostsInserts) {
    Floor* floor = nullptr;
    change([&] {
        // The floor rises 1 in 10 along x, from 3 to 5 over a length of 20. The outline has to lie
        // in the sketch plane, so the plane's frame is built from the same direction and starts at
        // height 3.
        const XYZ along = XYZ(1, 0, 0.1).unit(), side(0, 1, 0);
        auto* plane = draw(new SketchPlane(
            &doc, Owner<PlaneRef>(new DummyPlaneRef(Trf(along, side, vecCross(along, side), {0, 0, 3}))), ElementId()));
        floor = Floor::create(&doc, type, addSketch(plane, {{0, 0, 3}, {20, 0, 5}, {20, 9, 5}, {0, 9, 3}}));
    });
    ASSERT_TRUE(floor);
    // The foot is found straight below the point and not along the normal: x stays 10, where the
    // slope has reached 3 + 10 * 0.1 = 4. The point is also on the edge y = 0, so the border
    // counts as part of the face.
    expectStands(floor, {10, 0, 99}, {10, 0, 4}, {-0.0995, 0, 0.9950});
    Pin* pin = nullptr;
    change([&] {
        pin = draw(new Pin(&doc, floor->getId()));
        Pick top;
        ASSERT_TRUE(floor->convertGeomRefToPick(floor->getGeomRefForGeomTag(floor->getFaceIdForInsert(0)), &top));
        EXPECT_EQ(pin->getDriver().setData(&doc, top, {10, 0, 4}, nullptr, false, nullptr), Err_Success);
    });
    // The file is written once the pin has its face and before anything moves. The loop then takes
    // the original and the reopened document through the same steps, finding the elements by the
    // ids they share.
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    for (ADocument* document : {&doc, opened.get()}) {
        auto* lifted = document->getElementAs<Floor>(floor->getId());
        const auto* pinned = document->getElementAs<Pin>(pin->getId());
        changeIn(document, [&] { move(lifted, {0, 0, 2}); });
        expectStands(lifted, {10, 0, 99}, {10, 0, 6}, {-0.0995, 0, 0.9950});
        EXPECT_TRUE(vecAlmostEqual(pinned->getPoint(), {10, 0, 6}));
        // The sloping length is the root of 20 * 20 + 2 * 2, so the volume is 0.5 * 9 * 20.1, or
        // about 90.4. Lifting must not change it.
        EXPECT_NEAR(volumeOf(lifted), 0.5 * 9 * std::sqrt(404), 1e-9);
        changeIn(document, [&] { document->deleteElementAndChildren(lifted->getId()); });
        EXPECT_TRUE(vecAlmostEqual(pinned->getPoint(), {10, 0, 6})) << "frozen";
        // One undo takes back the deletion alone, so the floor returns at its lifted height.
        // Raising it by 1 more brings the pin to 4 + 2 + 1 = 7, provided that the undo also
        // restored the link to the face.
        ASSERT_TRUE(document->getTransactions().undo());
        changeIn(document, [&] { move(document->getElement(floor->getId()), {0, 0, 1}); });
        EXPECT_TRUE(vecAlmostEqual(pinned->getPoint(), {10, 0, 7})) << "it has its face again";
    }
}

TEST_F(HostShapeTest, HostsRotateAndFollowTheirLevel) {
    Level* level = nullptr;
    VWall* wall = nullptr;
    Floor* floor = nullptr;
    change([&] {
        level = addLevel(0);
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {20, 0, 0}), type, level->getId(), 10);
        floor =
            Floor::create(&doc, type, addSketch(addSketchPlane(level), {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}));
    });
    const kvo::Set<ElementId> hosts{wall->getId(), floor->getId()}, all{wall->getId(), floor->getId(), level->getId()};
    // The quarter turn puts the wall on the y axis and the floor at x from -2 to 0 and y from 0 to
    // 4, so the probe at (-1, 3) is on it. The left side of the wall faced +y and now faces -x.
    change([&] { EXPECT_EQ(rotateElements(&doc, hosts, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success); });
    expectStands(wall, {9, 9, 1}, {0, 9, 1}, {-1, 0, 0});
    expectStands(floor, {-1, 3, 9}, {-1, 3, 0}, {0, 0, 1});
    change([&] { EXPECT_EQ(mirrorElements(&doc, hosts, Plane({1, 0, 0}, {0, 0, 0})), Err_Success); });
    expectStands(wall, {9, 9, 1}, {0, 9, 1}, {1, 0, 0});
    // The level moves together with its hosts. The floor must end at 3 and not at 6, which it
    // would reach if it took the move once by itself and once more through its level.
    change([&] { EXPECT_EQ(transformElements(&doc, all, Trf::translation({0, 0, 3})), Err_Success); });
    expectStands(floor, {1, 3, 9}, {1, 3, 3}, {0, 0, 1});
    // Turning about the x axis would tilt the wall, and this is refused as invalid input. Turning
    // about a vertical line, as above, is accepted.
    change([&] { EXPECT_EQ(rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {1, 0, 0}), 1), Err_InvalidInput); });
    // Wall and floor depend on the level, so deleting it must take both with it.
    change([&] { doc.deleteElementAndChildren(level->getId()); });
    for (const ElementId id : hosts)
        EXPECT_FALSE(doc.getElement(id));
}

// Its other sides stay where they are, at any angle to the axes. The corners are sharp or rounded.
TEST_F(HostShapeTest, AFloorFollowsItsPlanesAndReturnsWithThem) {
    // The slope is the angle of the whole outline to the x axis in radians, and the radius is that
    // of the four corners, where 0 keeps them sharp.
    struct Case {
        double slope, radius;
        bool isSideLocked;  // besides the front
    };
    for (const auto& [slope, radius, isSideLocked] :
         {Case{0, 0, false}, {0, 1, false}, {0.5, 0, false}, {0.5, 0, true}, {0.5, 1, false}, {0.5, 1, true}}) {
        SCOPED_TRACE(testing::Message() << slope << ", " << radius << ", " << isSideLocked);
        // These are the axes of the turned outline: y is x turned left by a right angle. The
        // corners run counter-clockwise, so side i goes from corner i to corner i + 1, and
        // outwards[i] points away from the floor at side i.
        const XYZ x(std::cos(slope), std::sin(slope), 0), y(-x.y, x.x, 0), up(0, 0, 1);
        const std::vector<XYZ> corners{{0, 0, 0}, 10 * x, 10 * x + 6 * y, 6 * y};
        const XYZ outwards[] = {-y, x};
        const Floor* floor = nullptr;
        std::vector<const CurveElem*> sides;
        const CurveElem* rounding = nullptr;
        std::vector<RefPlane*> planes;
        change([&] {
            auto* outline = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
            for (int i = 0; i < 4; ++i) {
                // A line stops short of its corners by the radius at both ends. The arc has its
                // centre one radius back and one radius inwards from the corner; it starts where
                // the line ends and finishes where the next one begins, so the outline closes
                // without gaps. After the loop, rounding is the arc at corner 0, where the front
                // side starts.
                const XYZ &from = corners[i], &to = corners[(i + 1) % 4];
                const XYZ along = (to - from).unit(), inwards = vecCross(up, along);
                sides.push_back(
                    outline->addCurve(Owner<GCurve>(new GLine(from + radius * along, to - radius * along))));
                if (radius > 0)
                    rounding = outline->addCurve(
                        Owner<GCurve>(new GArc(to + radius * (inwards - along), -inwards, along, radius, 0, M_PI / 2)));
            }
            floor = Floor::create(&doc, type, outline);
            // The flag counts as 0 or 1 here, so there are one or two planes. Plane i passes
            // through side i, and the dimension ties that side to it; the untied sides have no
            // such partner.
            for (int i = 0; i <= isSideLocked; ++i) {
                planes.push_back(draw(new RefPlane(&doc, ElementId(), ElementId(), up, corners[i], corners[i + 1])));
                addDimension(planes[i], sides[i], outwards[i], outline, true);
            }
        });
        // Four rounded corners take (4 - pi) * radius * radius off the area. With a radius of 1,
        // an area of 60 becomes 59.14, which at 0.5 thick gives 29.57. With sharp corners the term
        // vanishes.
        const auto expectArea = [&](double area) {  // with sharp corners
            EXPECT_NEAR(volumeOf(floor), 0.5 * (area - (4 - M_PI) * radius * radius), 1e-6);
        };
        const auto movePlanes = [&](double way) {
            change([&] {
                for (size_t i = 0; i < planes.size(); ++i)
                    move(planes[i], way * outwards[i]);
            });
        };
        // Pushed out by 1, the front alone makes the floor 10 by 7, and with the side as well 11
        // by 7. Moving back has to give 10 by 6 again, with no drift left over.
        movePlanes(1);
        expectArea(isSideLocked ? 11 * 7 : 10 * 7);
        movePlanes(-1);
        expectArea(10 * 6);
        const auto rotatePlanes = [&](double angle) {
            change([&] {
                for (const RefPlane* plane : planes)
                    EXPECT_EQ(rotateElements(&doc, {plane->getId()}, GLine({0, 0, 0}, up), angle), Err_Success);
            });
        };
        rotatePlanes(0.1);
        // The turn is about corner 0. With the front alone tied, it cuts off a triangle of 0.5 *
        // 10 * 10 * tan(0.1), about 5, leaving 55. With both tied, the right side starts at (9.95,
        // 1.00) and meets the fixed back line at x = back, about 9.45, which leaves an area of
        // about 53.5.
        const double sine = std::sin(0.1), cosine = std::cos(0.1), back = 10 * cosine - (6 - 10 * sine) * std::tan(0.1);
        // With rounded corners the slanted area is not compared. The arc at corner 0 lies between
        // the turned front and a side that stays, and it must keep its radius while it adapts.
        if (radius == 0)
            expectArea(isSideLocked ? 0.5 * (10 * cosine * 6 + back * (6 - 10 * sine)) : 60 - 50 * std::tan(0.1));
        else
            EXPECT_NEAR(asKindOf<GArc>(rounding->getCurve())->getRadius(), radius, 1e-6);
        EXPECT_NEAR(vecAngle(x, sides[0]->getCurve()->getEnd(1) - sides[0]->getCurve()->getEnd(0)), 0.1, 1e-6);
        rotatePlanes(-0.1);
        expectArea(10 * 6);
        EXPECT_TRUE(vecAlmostEqual(sides[0]->getCurve()->getEnd(0), radius * x));
    }
}

TEST_F(HostShapeTest, HostCanCopyTheShapeOfAnother) {
    VWall *wall = nullptr, *likeWall = nullptr;
    Floor *floor = nullptr, *likeFloor = nullptr, *corner = nullptr;
    change([&] {
        const ElementId thin = draw(new BasicWallType(&doc, 0.2, WallFunction::Exterior))->getId();
        const SketchPlane *low = addSketchPlane(addLevel(0)), *high = addSketchPlane(addLevel(5));
        const ElementId level = addLevel(1)->getId();
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {10, 0, 0}), type, level, 4);
        likeWall = makeNewWall(WallClass::Basic, &doc, GLine({0, 9, 0}, {1, 9, 0}), thin, addLevel(7)->getId(), 1);
        floor = Floor::create(&doc, type, addSketch(high, {{0, 0, 5}, {4, 0, 5}, {4, 3, 5}, {0, 3, 5}}));
        likeFloor = Floor::create(&doc, thin, addSketch(low, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}));
        corner = Floor::create(&doc, thin, addSketch(low, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}));
        // The targets differ in type, level, place and size, so equal boxes at the end mean that
        // all of these were taken over. A copy needs the same class and as many lines: a triangle
        // cannot become a rectangle, and a wall cannot become a floor.
        EXPECT_TRUE(wall->makeOtherLikeMe(likeWall));
        EXPECT_TRUE(floor->makeOtherLikeMe(likeFloor));
        EXPECT_FALSE(floor->makeOtherLikeMe(corner)) << "it has too few lines";
        EXPECT_FALSE(floor->makeOtherLikeMe(wall));
    });
    const auto boxOf = [](const Element* element) {
        Outline box;
        element->getBBox(&box);
        return std::make_pair(box.getMin(), box.getMax());
    };
    EXPECT_EQ(boxOf(likeWall), boxOf(wall));
    EXPECT_EQ(boxOf(likeFloor), boxOf(floor));
}

// Missing data in a damaged file is only reported when it is needed; until then, nothing changes.
TEST_F(HostShapeTest, HostKeepsItsShapeWithoutItsTypeOrLevel) {
    VWall* wall = nullptr;
    change([&] {
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {10, 0, 0}), type, addLevel(0)->getId(), 4);
    });
    // Notes the failing ids of each message and checks that a way to resolve it is on offer.
    // Returning Continue leaves the handling to go on as usual.
    struct Watch : IFailuresPreprocessor {
        // Not owned. The watch itself is moved into the transaction options, so the list lives
        // outside it, where the test can still read it after the commit.
        std::vector<kvo::Set<ElementId>>* failures;
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override {
            for (const FailureMessageAccessor& message : accessor->getFailureMessages()) {
                EXPECT_TRUE(message.hasResolutions());
                failures->push_back(message.getFailingElementIds());
            }
            return FailureProcessingResult::Continue;
        }
    };
    for (ElementId lost : {type, wall->getBaseLevelId()}) {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
        // The row is deleted in the file itself, past the document code, so dependent elements are
        // not deleted along with it. A fresh file is saved for each round, which means that one
        // element is lost at a time.
        const std::string damage = "DELETE FROM elements WHERE id = " + std::to_string(lost.getInt());
        SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(damage.c_str());
        const Owner<ADocument> read = DocumentFile::open(file.path).document;
        ASSERT_TRUE(read);
        // The result is not checked, so the round goes on whether or not opening left a report
        // with this text.
        claimReport("family members");
        auto* readWall = read->getElementAs<VWall>(wall->getId());
        EXPECT_NEAR(volumeOf(readWall), 20, 1e-9);

        std::vector<kvo::Set<ElementId>> failures;
        Owner<Watch> watch(new Watch);
        watch->failures = &failures;
        EndUndoTransactionOptions options;
        options.setFailuresPreprocessor(std::move(watch));
        Transaction transaction({}, read.get(), AString("Lift"));
        transaction.setEndOptions(options);
        // A new height forces the wall to be rebuilt, which needs the lost element. The commit has
        // to bring up one failure that names the wall alone, and the volume has to stay at 10 *
        // 0.5 * 4 = 20 instead of growing to 25.
        readWall->setHeight(5);
        transaction.commit();
        EXPECT_EQ(failures, (std::vector<kvo::Set<ElementId>>{{wall->getId()}}));
        EXPECT_NEAR(volumeOf(read->getElement(wall->getId())), 20, 1e-9);
    }
}

// References to a wall find its sides, ends and centre, regardless of cuts.
TEST_F(HostShapeTest, WallReferencesFindItsFacesAndNeighbours) {
    VWall *wall = nullptr, *other = nullptr;
    change([&] {
        auto* layered = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
        CompoundStructure structure = layered->getCompoundStructure();
        // The new layer makes the wall 0.5 thick, from y = -0.25 to 0.25, with the 0.2 on the
        // left. The core is left with -0.25 to 0.05, so its centre is at -0.1. The structure is a
        // copy and counts once it is set on the type.
        structure.getLayersForWrite().insertAt(0, {0.2, ElementId(), false, false});  // outside the core
        layered->setCompoundStructure(structure);
        const ElementId level = addLevel(2)->getId();
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {10, 0, 0}), layered->getId(), level, 4);
        other = makeNewWall(WallClass::Basic, &doc, GLine({10, 0, 0}, {10, 9, 0}), type, level, 4);
        autoJoin(&doc, true, {});
    });
    // A null face fails the expectation before it is used, so a missing reference shows up as a
    // failed test and not as a crash.
    const auto middleOf = [](const Face* face) {
        XYZ point;
        EXPECT_TRUE(face && face->evaluateAtCenterOfEnvelope(&point) == Err_Success);
        return point;
    };
    EXPECT_NEAR(middleOf(wall->getCenterFace_()).y, 0, 1e-9);
    const auto* core = asKindOf<Face>(wall->getGeometryFromId(wall->getCoreCenterFaceId_()));
    EXPECT_NEAR(middleOf(core).y, -0.1, 1e-9) << "the exterior is on the left";
    EXPECT_EQ(other->getCoreCenterFaceId_(), other->getCenterFaceId_());
    EXPECT_NEAR(middleOf(wall->getEndFace_(0)).x, 0, 1e-9);
    // The mitre runs from (9.75, 0.25) to (10.25, -0.25) because both walls are 0.5 thick. Its
    // middle is therefore still at x = 10.
    EXPECT_NEAR(middleOf(wall->getEndFace_(1)).x, 10, 1e-9) << "mitred";
    EXPECT_NEAR(middleOf(wall->getTopOrBottomEndFace_(true)).z, 6, 1e-9);
    double span[2];
    EXPECT_EQ(wall->getZSpan(span, 1), Err_Success);
    // The wall stands from 2 to 6, and the margin of 1 widens the span at both ends.
    EXPECT_EQ(std::make_pair(span[0], span[1]), std::make_pair(1.0, 7.0));
    Arr<VWall*> joined;
    wall->getWallsAtControlJoin_(0, &joined);
    EXPECT_EQ(joined, Arr<VWall*>{other});
    // Flipping moves the extra layer to the right, so the centre of the core goes from -0.1 to
    // 0.1. The face is looked up by its id again, since the flip changes the geometry.
    change([&] { wall->flip_(&doc); });
    core = asKindOf<Face>(wall->getGeometryFromId(wall->getCoreCenterFaceId_()));
    EXPECT_NEAR(middleOf(core).y, 0.1, 1e-9);
}

TEST_F(HostShapeTest, CeilingShowsTheGridOfItsType) {
    Ceiling* ceiling = nullptr;
    CeilingType* grid = nullptr;
    change([&] {
        grid = draw(new CeilingType(&doc));
        ceiling = Ceiling::create(&doc, grid->getId(),
                                  addSketch(addSketchPlane(addLevel(8)), {{0, 0, 8}, {9, 0, 8}, {9, 9, 8}, {0, 9, 8}}));
    });
    // Looks for the bottom face afresh at each call, because the changes in between can rebuild
    // the geometry and a kept pointer might be out of date.
    const auto findFace = [&] {
        Arr<int> faces;
        EXPECT_EQ(ceiling->getTopOrBottomFaces(false, &faces), Err_Success);
        return asKindOf<Face>(ceiling->getGeometryFromId(faces.empty() ? -1 : faces[0]));
    };
    const auto findFilling = [&] { return findFace()->getFilling(); };
    EXPECT_FALSE(findFilling());
    SurfacePattern pattern;
    pattern.m_patternId = type;  // any element will do
    change([&] { EXPECT_EQ(grid->setSurfacePattern(pattern), Err_Success); });
    ASSERT_TRUE(findFilling());
    EXPECT_EQ(findFilling()->getPatternId(), type);
    MaterialElem* wood = nullptr;
    // Gives the pattern that is shown in the end, or an empty id if there is none. The steps below
    // establish the order: paint on the face comes first, then the pattern of the type, then that
    // of the material in the last layer.
    const auto findPattern = [&] {
        GFilling shown;
        const PatternHelper* patterns = ceiling->getPatternHelper();
        return patterns->computeFillingForFace(*findFace(), &shown) ? shown.getPatternId() : ElementId();
    };
    change([&] {
        wood = draw(new MaterialElem(&doc, "Wood"));
        wood->setSurfacePatternId(draw(new FillPatternElement(&doc, "Planks", false))->getId());
        PatternHelper::setFacePaintMaterial(ceiling, findFace()->getTag(), wood->getId());
    });
    EXPECT_EQ(findPattern(), wood->getSurfacePatternId());
    change([&] { PatternHelper::setFacePaintMaterial(ceiling, findFace()->getTag(), ElementId()); });
    EXPECT_EQ(findPattern(), type);
    change([&] {
        grid->setSurfacePattern({});
        CompoundStructure layers = grid->getCompoundStructure();
        layers.getLayersForWrite().back().m_materialId = wood->getId();
        grid->setCompoundStructure(layers);
    });
    EXPECT_EQ(findPattern(), wood->getSurfacePatternId());
    // A spacing of zero is refused with an error, so this call needs no transaction around it.
    pattern.m_spacings[0] = 0;
    EXPECT_EQ(grid->setSurfacePattern(pattern), Err_InvalidInput);
    expectStands(ceiling, {2, 3, 0}, {2, 3, 8}, {0, 0, -1});
    ASSERT_TRUE(ceiling->getExtrusionHelper());
    EXPECT_NEAR(ceiling->getExtrusionHelper()->getEndParam(1), 15 * kMm, 1e-9) << "a board";
}

// Two slopes with a ridge at x = 4.
TEST_F(HostShapeTest, ProfileRoofHasItsLayersOnTop) {
    ProfileRoof* roof = nullptr;
    const double unit = 1 / std::sqrt(2);
    change([&] {
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 0}, {4, 0, 4})));
        profile->addCurve(Owner<GCurve>(new GLine({4, 0, 4}, {8, 0, 0})));
        // Equal start and end would give a roof without length, so nothing is created.
        EXPECT_FALSE(ProfileRoof::create(&doc, type, profile, 3, 3));
        roof = ProfileRoof::create(&doc, type, profile, 0, 10);
    });
    ASSERT_TRUE(roof);
    const double length = 4 * std::sqrt(2);
    // Each slope is 5.66 long and 0.5 thick. On top it reaches further than its underside, up to
    // the upright mitre, which adds a triangle of 0.5 * 0.5 * 0.5 = 0.125. Over a length of 10
    // both slopes come to about 59.1.
    EXPECT_NEAR(volumeOf(roof), 10 * 2 * (0.5 * length + 0.125), 1e-9) << "the ridge is mitred";
    // The roof extends along the normal of its sketch, whichever way that points. Taking y from
    // the normal puts the probes in the middle of the length, and -y beside the roof.
    const double y = roof->getSketch()->getNorm().y * 5;
    // The foot is on the drawn profile, not on the outer surface: at x = 2 the line is at height
    // 2. The probe may come from above or, as in the next check, from below, where x = 7 gives 8 -
    // 7 = 1.
    expectStands(roof, {2, y, 50}, {2, y, 2}, {-unit, 0, unit});
    expectStands(roof, {7, y, -50}, {7, y, 1}, {unit, 0, unit});
    // An insert from x = 3 to 5 would lie on both slopes. Its corners have to fit on one face, so
    // the position is refused.
    const Arr<XYZ> acrossTheRidge{{3, y, 0}, {5, y, 0}};
    EXPECT_NE(roof->projectInsertPosition({3, y, 0}, nullptr, nullptr, &acrossTheRidge), Err_Success);
    const XYZ left(2, y, 0), right(7, y, 0);
    EXPECT_EQ(roof->getFaceIdForInsert(0, &left), roof->getFaceIdForInsert(0));
    const auto* slope = asKindOf<Face>(roof->getGeometryFromId(roof->getFaceIdForInsert(0, &right)));
    ASSERT_TRUE(slope);
    EXPECT_GT(slope->getNormal(right).x, 0.7);
    EXPECT_NE(roof->projectInsertPosition({2, -y, 0}, nullptr, nullptr), Err_Success) << "beside the roof";
    change([&] { roof->setEndParams(0, 5); });
    EXPECT_NEAR(volumeOf(roof), 5 * 2 * (0.5 * length + 0.125), 1e-9);
}

// The outline is the underside only. A closed one that runs backwards can be built, as in older documents.
TEST_F(HostShapeTest, PitchedRoofOutlineMustBeOpen) {
    const SketchPlane* plane = nullptr;
    change([&] {
        plane = addSketchPlane(addPlane(1, 0));
        // addSketch() joins the last point to the first, which suits floors. For this roof it
        // makes the closed outline that has to be refused, so the good profiles are built line by
        // line.
        EXPECT_FALSE(ProfileRoof::create(&doc, type, addSketch(plane, {{0, 0, 0}, {4, 0, 4}, {8, 0, 0}}), 0, 10));
        EXPECT_TRUE(claimReport("The outline of a pitched roof is its underside: leave out the line that closes it"));
    });
    for (const bool isBackwards : {false, true}) {
        const XYZ eaves[] = {{isBackwards ? 8.0 : 0.0, 0, 0}, {isBackwards ? 0.0 : 8.0, 0, 0}}, ridge(4, 0, 4);
        Sketch* profile = nullptr;
        const ProfileRoof* roof = nullptr;
        change([&] {
            profile = draw(new Sketch(&doc, plane->getId()));
            profile->addCurve(Owner<GCurve>(new GLine(eaves[0], ridge)));
            profile->addCurve(Owner<GCurve>(new GLine(ridge, eaves[1])));
            roof = ProfileRoof::create(&doc, type, profile, 0, 10);
        });
        ASSERT_TRUE(roof);
        const double volume = volumeOf(roof);
        ElementId closing;
        DocFailures* failures = doc.getFailures();
        // Cleared so that the count below covers this one change.
        failures->clearShown();
        const Err refused =
            change([&] { closing = profile->addCurve(Owner<GCurve>(new GLine(eaves[1], eaves[0])))->getId(); });
        // Closing the forward outline is refused and the reason mentions the outline. Closing the
        // backward one is committed, but with one message shown. Deleting the extra line then has
        // to bring back the first volume.
        EXPECT_EQ(!refused, isBackwards);
        EXPECT_TRUE(refused ? failures->getRefusal().contains("outline")
                            : failures->getShown().size() == 1 && failures->getShown()[0].text.contains("outline"));
        if (!refused) {
            change([&] { doc.deleteElementAndChildren(closing); });
            EXPECT_NEAR(volumeOf(roof), volume, 1e-6);
        }
    }
}

TEST_F(HostShapeTest, ProfileRoofFollowsTheNearestLevel) {
    ProfileRoof* roof = nullptr;
    Level* eaves = nullptr;
    change([&] {
        addLevel(-50);
        eaves = addLevel(10);
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 11}, {4, 0, 12})));
        roof = ProfileRoof::create(&doc, type, profile, 0, 10);
    });
    // Runs the work as a change and compares the lowest point of the roof. The profile starts at
    // 11, which is 1 above the level at 10 and far from the one at -50, so the foot should keep
    // that distance of 1.
    const auto expectFoot = [&](double height, const auto& work) {
        change(work);
        Outline box;
        ASSERT_TRUE(roof->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, height, 1e-9);
    };
    expectFoot(13, [&] { eaves->setElevation_(12); });
    // Level and roof move together, so the foot goes from 13 to 14 and not to 15. Touching
    // everything afterwards recomputes the roof, which must not add the shift a second time.
    expectFoot(14, [&] { transformElements(&doc, {eaves->getId(), roof->getId()}, Trf::translation({0, 0, 1})); });
    expectFoot(14, [&] { markAllAtomsTouched(&doc); });
}

}  // namespace
