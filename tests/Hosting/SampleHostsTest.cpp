// Families drawn in, below or on a sample host 0.2 thick. Content locked to the host, and openings in it, adapt to
// other hosts, even after the family has been converted to one for any face.
#include "Authoring/FaceHostConverter.h"
#include "Graphics/ControlIconElem.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Replico/BaseArray.h"
#include "Types/ControlIcon.h"
#include "tests/Instances/Kinds.h"

namespace {

// Draws a family around a sample host, loads it into a project and checks how its content fits the
// real ceiling, floor, roof or wall there. A HostedFamily starts with the sample alone; a test
// then draws content inside a change of the family's document, and load() adds the types and
// brings the result into the project. From there placeIn() puts an instance on a real host, and
// convert() and makeLarge() alter what was loaded, so both need load() first. Tests with a sample
// wall, or with everything in one transaction, build their documents by hand instead.
struct HostedFamily : Drawing {
    ADocument doc;
    HostObj* host = nullptr;
    // Stays invalid unless drawHole() is called, which is how load() knows whether the types have
    // a width to set.
    ElementId width;

    // The base class is constructed before the member doc, so at that moment Drawing can do no
    // more than keep its address. The position is the height at which the 8 by 8 outline of the
    // host is drawn.
    HostedFamily(ElementId category, Template kind, double position = 0) : Drawing(&doc) {
        initStyleSettings(&doc, UnitSystem::Metric);
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), category);
        change(doc, [&] {
            const ElementId layers = draw(new BasicWallType(&doc, 0.2, WallFunction::Exterior))->getId();
            VarSketch* outline = drawSquare(position, -4, 4);
            // The casts give the branches a common type. A kind other than Ceiling or Floor ends
            // up as a roof, so this can't provide a sample wall.
            host = kind == Template::Ceiling ? static_cast<HostObj*>(Ceiling::create(&doc, layers, outline))
                   : kind == Template::Floor ? static_cast<HostObj*>(Floor::create(&doc, layers, outline))
                                             : Roof::create(&doc, layers, outline);
        });
    }
    // The corners run counterclockwise from (from, from), so curve 0 is the edge at the lowest y,
    // 1 the one at the highest x, 2 the one at the highest y and 3 the one at the lowest x.
    // drawHole() relies on this order.
    VarSketch* drawSquare(double z, double from, double to) {
        return addSketch(addSketchPlane(addPlane(2, z)), {{from, from, z}, {to, from, z}, {to, to, z}, {from, to, z}});
    }
    // Callers first put the plane at the top of the host's bounding box, so the distance being
    // locked is zero. The plane then has to move with the face when the thickness changes.
    void lockToTop(const RefPlane* plane) {
        Arr<int> faces;
        host->getTopOrBottomFaces(true, &faces);
        LinearConstraint::create(&doc, {host->getGeomRefForGeomTag(faces[0]), refTo(plane)}, {0, 0, 1}, {0, 1, 0})
            ->setSegLocked(evaluator, 0, true);
    }
    // The width is a type parameter; the depth is 1.
    void drawHole() {
        width = addParameter("Width", 1);
        const RefPlane *left = addPlane(0, 0), *right = addPlane(0, 1);
        addDimension(left, right, {1, 0, 0})->setSegParamId(evaluator, 0, width);
        VarSketch* outline = drawSquare(0, 0, 1);
        // The opening's edges at x = 1 and x = 0 are tied to the two planes, whose distance is the
        // parameter. A width of 2 therefore gives a hole of 2 by 1.
        addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
        addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        EXPECT_TRUE(Opening::create(&doc, host->getId(), outline));
    }
};

struct SampleHostsTest : KindProject, testing::Test {
    // Call this after the content is drawn, since it initializes the document a second time, now
    // with the sample host and content in it. Both types are added even for a family without a
    // width; they are then alike except for their names.
    void load(HostedFamily& family) {
        EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&family.doc, "Template", ElementId()));
        change(family.doc, [&] {
            for (const auto& [name, width] : {std::pair("Small", 1.0), {"Large", 2.0}})
                if (family.width.isValid())
                    family.addType(name, {{family.width, ParamStorage(width)}});
                else
                    family.addType(name);
        });
        EXPECT_EQ(KindProject::load(family.doc), "");
    }
    // The family is found through its type "Small", so it must have been loaded. The conversion
    // may report more than once, so the loop claims reports until none is left.
    void convert() {
        change(doc, [&] {
            EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased_(&doc, type("Small")->getSymbolFamilyId()),
                      Err_Success);
        });
        while (claimReport("FaceHostBased")) {
        }
    }
    FamilyInstance* placeIn(Template kind) {
        FamilyInstance* placed = nullptr;
        change(doc, [&] { placed = asKindOf<FamilyInstance>(d.place(type("Small"), pointFor(kind), hostFor(kind))); });
        EXPECT_TRUE(placed) << d.reason;
        return placed;
    }
    // For a family with a hole, this changes the width from 1 to 2.
    void makeLarge(FamilyInstance* placed) {
        change(doc, [&] { Drawing::changeType(placed, type("Large")->getId()); });
    }
};

TEST_F(SampleHostsTest, AConvertedLampCutsThroughTheWholeCeiling) {
    HostedFamily lamp(OST_LightingFixtures, Template::Ceiling);
    change(lamp.doc, [&] {
        lamp.drawHole();
        ExtrusionElem::create(&lamp.doc, lamp.drawSquare(0, 0, 1), 0, 0.1);
    });
    load(lamp);
    convert();
    // Measured before the lamp is placed, so the differences below are the volume of the hole
    // alone, whatever the size of the ceiling.
    const double whole = ceiling->getGeometry()->computeVolume();
    FamilyInstance* placed = placeIn(Template::Ceiling);
    // The hole is 1 by 1 and as deep as the real ceiling, 200 mm, not as deep as the 0.2 of the
    // sample.
    EXPECT_NEAR(whole - ceiling->getGeometry()->computeVolume(), 200 * kMm, 1e-6);
    // The width doubles while the depth stays 1, so the hole's whole volume, not the increase, is
    // twice the first.
    makeLarge(placed);
    EXPECT_NEAR(whole - ceiling->getGeometry()->computeVolume(), 2 * 200 * kMm, 1e-6);
}

TEST_F(SampleHostsTest, AConvertedLampReportsTheRoomBelowItsCeiling) {
    HostedFamily lamp(OST_LightingFixtures, Template::Ceiling, 8);
    change(lamp.doc, [&] {
        ExtrusionElem::create(&lamp.doc, lamp.drawSquare(8, 0, 1), 0, -0.2);
        // The point is 3 below the sample's outline at z = 8, and the control below is 1 under it.
        // Both distances must be found again under the real ceiling.
        lamp.draw(new SpatialElementCalculationPoint(&lamp.doc, {0.5, 0.5, 5}));
        // Controls are made in floor plans, so the family needs at least one such view for the
        // first icon read below.
        for (DBView* view : lamp.doc.getAllDBViews())
            if (const XYZ at(0.5, 0.5, 7); view->getViewType() == ViewType::FloorPlan)
                ControlIconElemUtil::createNewControl(&lamp.doc, view, ControlIconType::FlipDoubleFirst, at.data(),
                                                      nullptr);
    });
    load(lamp);
    convert();
    const FamilyInstance* placed = placeIn(Template::Ceiling);
    Outline box;
    ceiling->getBBox(&box);
    XYZ room;
    EXPECT_EQ(placed->getRoomCalculationPoint(&room), Err_Success);
    // The lowest point of the real ceiling's box takes the place of z = 8: the room is looked up
    // at 8 - 5 = 3 below it.
    EXPECT_NEAR(room.z, box.getMin().z - 3, 1e-6);
    // The icon's origin is in the coordinates of the symbol, so it has to be mapped through the
    // instance before it is compared with the ceiling.
    const XYZ arrow = placed->getTrf().mapPoint(placed->getComputedSymbol()->getControlIcons()[0]->getOrigin());
    EXPECT_NEAR(arrow.z, box.getMin().z - 1, 1e-6);
}

TEST_F(SampleHostsTest, FansLockedToTheirSampleRoofFitThickerOnes) {
    HostedFamily fan(OST_MechanicalEquipment, Template::Roof);
    Outline box;
    fan.host->getBBox(&box);
    const double top = box.getMax().z;
    change(fan.doc, [&] {
        const RefPlane *foot = fan.addPlane(2, top), *head = fan.addPlane(2, top + 1);
        // The distance of 1 between the planes is locked, so when the roof's face moves the lower
        // plane, the upper one has to go along and the fan keeps its height.
        fan.addDimension(foot, head, {0, 0, 1})->setSegLocked(fan.evaluator, 0, true);
        fan.lockToTop(foot);
        VarSketch* side = fan.addSketch(fan.addSketchPlane(fan.addPlane(1, 0)),
                                        {{0, 0, top}, {1, 0, top}, {1, 0, top + 1}, {0, 0, top + 1}});
        // Edge 0 is the bottom of the profile and edge 2 its top. Tying them to the planes
        // completes the chain from the roof's face to the solid.
        fan.addDimension(foot, side->getCurveElem(0), {0, 0, 1}, side, true);
        fan.addDimension(head, side->getCurveElem(2), {0, 0, 1}, side, true);
        ExtrusionElem::create(&fan.doc, side, 0, 1);
    });
    load(fan);
    Outline placed;
    placeIn(Template::Roof)->getBBox(&placed);
    // The box is reused: until here it held the sample roof, now it holds the project's.
    roof->getBBox(&box);
    EXPECT_NEAR(placed.getMin().z, box.getMax().z, 1e-6);
}

// The outline of the sample roof is near the planes that limit the light, but must not depend on them.
TEST_F(SampleHostsTest, RoofLightsLockedToTheirSampleRoofHaveTheSizeOfTheirType) {
    HostedFamily light(OST_GenericModel, Template::Roof);
    change(light.doc, [&] {
        auto* layers = light.doc.getElementAs<BasicWallType>(light.host->getTypeId());
        // This is a copy, so the new width has no effect until the structure is set on the type
        // again.
        CompoundStructure structure = layers->getCompoundStructure();
        structure.getLayersForWrite()[0].m_width =
            doc.getElementAs<HostObjAttr>(roof->getTypeId())->getCompoundStructure().getLayers()[0].m_width;
        EXPECT_EQ(layers->setCompoundStructure(structure), Err_Success);
    });
    Outline box;
    // Read after the layer was changed, because the top of the box depends on the thickness.
    light.host->getBBox(&box);
    const double top = box.getMax().z;
    change(light.doc, [&] {
        light.drawHole();
        const RefPlane* foot = light.addPlane(2, top);
        light.lockToTop(foot);
        // The solid is a cube of 1 standing on the sample's top, inside an outline that reaches
        // from -4 to 4. If the outline pulled on its planes, the size and the volume checked below
        // would no longer be 1.
        ExtrusionElem::create(&light.doc, light.drawSquare(top, 0, 1), 0, 1);
    });
    load(light);
    const FamilyInstance* placed = placeIn(Template::Roof);
    ASSERT_TRUE(placed && placed->getBBox(&box));
    EXPECT_NEAR(box.getSize().x, 1, 1e-6);
    EXPECT_NEAR(Drawing::volumeOfAll(placed), 1, 1e-6);
}

TEST_F(SampleHostsTest, LockedPlanesFollowAThickerSampleHost) {
    HostedFamily fan(OST_MechanicalEquipment, Template::Roof);
    Outline box;
    fan.host->getBBox(&box);
    const RefPlane* foot = nullptr;
    change(fan.doc, [&] {
        foot = fan.addPlane(2, box.getMax().z);
        fan.lockToTop(foot);
    });
    // The family is loaded before its sample is changed, so the lock must still work in a document
    // that has been through load().
    load(fan);
    change(fan.doc, [&] {
        auto* layers = fan.doc.getElementAs<BasicWallType>(fan.host->getTypeId());
        CompoundStructure structure = layers->getCompoundStructure();
        // Three times the original 0.2, so a plane that stayed where it was drawn would miss the
        // new top.
        structure.getLayersForWrite()[0].m_width = 0.6;
        EXPECT_EQ(layers->setCompoundStructure(structure), Err_Success);
    });
    fan.host->getBBox(&box);
    EXPECT_NEAR(foot->getOrigin().z, box.getMax().z, 1e-9);
}

TEST_F(SampleHostsTest, AnOpeningLargerThanItsSampleFloorAsksForALargerSample) {
    HostedFamily drain(OST_PlumbingFixtures, Template::Floor);
    EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&drain.doc, "Template", ElementId()));
    // The opening is 10 by 10 but the sample only 8 by 8, so it sticks out by 1 on each side. The
    // document is initialized again before this, as load() would do, because the family is never
    // loaded here.
    change(drain.doc, [&] { Opening::create(&drain.doc, drain.host->getId(), drain.drawSquare(0, -5, 5)); });
    EXPECT_NE(told().find("Make the sample larger."), std::string::npos) << told();
}

TEST_F(SampleHostsTest, EnlargingADrainInItsFloorShowsNoWarning) {
    HostedFamily drain(OST_PlumbingFixtures, Template::Floor);
    change(drain.doc, [&] {
        drain.drawHole();
        ExtrusionElem::create(&drain.doc, drain.drawSquare(0, 0, 1), 0, 0.1);
    });
    load(drain);
    // The hole grows to 2 by 1 while the drain's solid, which isn't tied to the width, stays 1 by
    // 1.
    makeLarge(placeIn(Template::Floor));
    EXPECT_EQ(told(), "");
}

// It is drawn above the floor. On a slope, a corner of its bounding box can still be on the floor.
TEST_F(SampleHostsTest, TurningASlopingFloorWithItsFixturesShowsNoWarning) {
    HostedFamily fixture(OST_SpecialityEquipment, Template::Floor);
    change(fixture.doc, [&] { ExtrusionElem::create(&fixture.doc, fixture.drawSquare(0, -0.168, 0.168), 0.1, 2); });
    load(fixture);
    const Floor* ramp = nullptr;
    change(doc, [&] {
        // The normal (-0.3, 0, 1) gives a floor with z = 0.3 x, which the outline has to match: at
        // x = 20 its corners are at 6.
        const RefPlane* plane = d.draw(new RefPlane(&doc, ElementId(), Plane(XYZ(-0.3, 0, 1).unit(), XYZ())));
        ramp = Floor::create(&doc, layers,
                             d.addSketch(d.addSketchPlane(plane), {{0, 50, 0}, {20, 50, 6}, {20, 70, 6}, {0, 70, 0}}));
    });
    // The point is the middle of the ramp and lies on it, as 0.3 * 10 = 3.
    change(doc, [&] { d.place(type("Small"), {10, 60, 3}, ramp); });
    // The fixture isn't passed along, so it turns only because its floor does.
    change(doc, [&] { rotateElements(&doc, {ramp->getId()}, GLine(XYZ(), {0, 0, 1}), M_PI / 2); });
    EXPECT_EQ(told(), "");
}

// The back of the counter is locked to the face of the sample wall.
TEST_F(SampleHostsTest, CountersDrawnOnThickWallsFitThinOnes) {
    ADocument family;
    Drawing author(&family);
    initStyleSettings(&family, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&family, AString(), OST_Furniture);
    change(family, [&] {
        const Level* level = author.addLevel(0);
        const ElementId layers = author.draw(new BasicWallType(&family, 2, WallFunction::Exterior))->getId();
        const VWall* sample =
            makeNewWall(WallClass::Basic, &family, GLine({-5, 0, 0}, {5, 0, 0}), layers, level->getId(), 9);
        // The sample is 2 thick and centred on y = 0, so its face is at y = -1, where the plane
        // and the back edge of the counter are drawn too.
        const RefPlane* back = author.addPlane(1, -1);
        const GeomRef face(sample->getId(), sample->getSideFaceId(1, true));
        LinearConstraint::create(&family, {face, Drawing::refTo(back)}, {0, 1, 0}, {0, 0, 1})
            ->setSegLocked(author.evaluator, 0, true);
        VarSketch* top =
            author.addSketch(author.addSketchPlane(level), {{0, -3, 0}, {4, -3, 0}, {4, -1, 0}, {0, -1, 0}});
        // Edge 0 is the front at y = -3 and edge 2 the back at y = -1. Both are measured from the
        // same plane, so the counter moves as a whole and remains 2 deep.
        for (const int side : {0, 2})
            author.addDimension(back, top->getCurveElem(side), {0, 1, 0}, top, true);
        ExtrusionElem::create(&family, top, 0, 3);
    });
    EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&family, "Template", ElementId()));
    ASSERT_EQ(KindProject::load(family), "");
    const Instance* counter = nullptr;
    // No types are added to this family, so it is placed by the name "Kind" instead of "Small".
    change(doc, [&] { counter = d.place(type("Kind"), pointFor(Template::Wall), wall); });
    Outline box;
    ASSERT_TRUE(counter && counter->getBBox(&box)) << d.reason;
    EXPECT_NEAR(box.getMax().y / kMm, 400, 1e-6);  // the wall is 200 thick and centred on y = 500
}

// The front was drawn first, but the back is locked to the face of the sample wall.
TEST_F(SampleHostsTest, DeepeningANewCounterMovesOnlyItsFront) {
    ADocument family;
    Drawing author(&family);
    initStyleSettings(&family, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&family, AString(), OST_Furniture);
    const RefPlane *front = nullptr, *back = nullptr;
    change(family, [&] {
        const ElementId layers = author.draw(new BasicWallType(&family, 2, WallFunction::Exterior))->getId();
        const VWall* sample = makeNewWall(WallClass::Basic, &family, GLine({-5, 0, 0}, {5, 0, 0}), layers,
                                          author.addLevel(0)->getId(), 9);
        const ElementId depth = author.addParameter("Depth", 2);
        front = author.addPlane(1, -3), back = author.addPlane(1, -1);
        const GeomRef face(sample->getId(), sample->getSideFaceId(1, true));
        // Without this lock, the depth could just as well be reached by moving the back plane.
        LinearConstraint::create(&family, {face, Drawing::refTo(back)}, {0, 1, 0}, {0, 0, 1})
            ->setSegLocked(author.evaluator, 0, true);
        author.addDimension(front, back, {0, 1, 0})->setSegParamId(author.evaluator, 0, depth);
        // The planes are drawn 2 apart, as the parameter says, and the new type asks for 3.
        EXPECT_EQ(author.addType("Deep", {{depth, 3.0}}), Err_Success);
        EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&family, "Template", ElementId()));
    });
    // Checked after the change has ended. The back is held at -1, so the front has to go to -1 - 3
    // = -4.
    EXPECT_NEAR(back->getOrigin().y, -1, 1e-9);
    EXPECT_NEAR(front->getOrigin().y, -4, 1e-9);
}

}  // namespace

// The sample ceiling is above the level of the family.
TEST_F(SampleHostsTest, LampsDrawnInOneTransactionHangFromTheirCeiling) {
    ADocument lamp;
    Drawing author(&lamp);
    change(lamp, [&] {
        initStyleSettings(&lamp, UnitSystem::Metric);
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&lamp, AString(), OST_LightingFixtures);
        // Both sketches share this plane at z = 8, so the top of the lamp touches the underside of
        // the sample.
        const SketchPlane* plane = author.addSketchPlane(author.addPlane(2, 8));
        const auto drawSquare = [&](double to) {
            return author.addSketch(plane, {{0, 0, 8}, {to, 0, 8}, {to, to, 8}, {0, to, 8}});
        };
        const ElementId type = author.draw(new BasicWallType(&lamp, 0.2, WallFunction::Exterior))->getId();
        Ceiling::create(&lamp, type, drawSquare(4));
        // The sample ceiling exists by now but the lamp's body doesn't, so the body is drawn after
        // the second initialization, still within the same change.
        EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&lamp, "Template", ElementId()));
        ExtrusionElem::create(&lamp, drawSquare(1), 0, -0.1);
        // placeIn() looks for a type of this name, and load(), which would have added it, isn't
        // used here.
        author.addType("Small");
    });
    ASSERT_EQ(KindProject::load(lamp), "");
    Outline box;
    placeIn(Template::Ceiling)->getBBox(&box);
    // The body hangs down from z = 8, so its highest point must meet the underside of the real
    // ceiling at 2500 mm.
    EXPECT_NEAR(box.getMax().z / kMm, 2500, 1e-6);
}

TEST_F(SampleHostsTest, ARowOfLampsIsPastedUpstairsWithItsCeiling) {
    HostedFamily lamp(OST_LightingFixtures, Template::Ceiling, 8);
    change(lamp.doc, [&] { ExtrusionElem::create(&lamp.doc, lamp.drawSquare(8, 0, 1), 0, -0.1); });
    load(lamp);
    const ElementId first = placeIn(Template::Ceiling)->getId();
    ElementId row;
    // The 3 includes the first lamp, so the row has two more, at 2 and 4 along x.
    change(doc, [&] { row = BaseArray::create(&doc, {first}, Trf::translation({2, 0, 0}), 3)->getId(); });
    int count = 0;
    // The row is passed by its own id, not lamp by lamp. The result can also hold the new ceiling
    // and the array, so whatever isn't a family instance is skipped.
    for (const ElementId id : pasteUpstairs({ceiling->getId(), row}))
        if (Outline box; doc.getElementAs<FamilyInstance>(id) && doc.getElement(id)->getBBox(&box)) {
            // This is 3000 mm above the 2500 mm at which a lamp's top meets the ceiling
            // downstairs.
            EXPECT_NEAR(box.getMax().z / kMm, 5500, 1e-6);
            ++count;
        }
    // Without the count, the test would pass even if no lamp had been pasted.
    EXPECT_EQ(count, 3);
}
