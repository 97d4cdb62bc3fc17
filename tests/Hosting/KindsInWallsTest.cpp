// Doors, windows, shelves and ledges in and on walls: their depth and height, and warnings when they lose their place.
#include "Ductory/ConnectorElem.h"
#include "Graphics/ControlIconElem.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Pictal/GFilterTestData.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/ControlIcon.h"
#include "app/house/InsertFamily.h"
#include "tests/Instances/Kinds.h"

namespace {

// Each test draws a family in a document of its own, loads it into the shared project `doc`,
// places a type of it there and measures the result, mostly by its bounding box in millimetres.
// The project's `wall` is centred on y = 500 and 200 thick, so its faces are at y = 400 and 600. A
// family must be complete before load(), because the project works with what was loaded; later
// edits to the family need another load().
struct KindsInWallsTest : KindProject, testing::Test {
    // Draws a box between two depths, based on the planes of the new family, and checks its position in a wall 200 mm
    // thick centred on y = 0.
    void expectDepths(ElementId category, bool ownWall, double from, double to) {
        KindFamily f;
        initStyleSettings(&f.doc, UnitSystem::Metric);
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, AString(), category));
        ASSERT_FALSE(change(f.doc, [&] {
            // Categories without a wall of their own get a sample wall 200 thick on y = 0, so that
            // `from` and `to` count from the wall's axis in both cases.
            if (!ownWall) {
                const ElementId type = f.draw(new BasicWallType(&f.doc, 200 * kMm, WallFunction::Exterior))->getId();
                ASSERT_TRUE(makeNewWall(WallClass::Basic, &f.doc, GLine(at(-2000, 0), at(2000, 0)), type,
                                        f.level()->getId(), 3000 * kMm));
            }
            ASSERT_TRUE(ExtrusionElem::create(
                &f.doc,
                f.addSketch(f.addSketchPlane(f.level()), {at(-300, from), at(300, from), at(300, to), at(-300, to)}), 0,
                500 * kMm));
        })) << told();
        // The second call works on the document that already holds the wall and the box, this time
        // without a category. It has to follow the drawing, since the sample wall it deals with
        // must exist by then.
        if (!ownWall) {
            ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, "Template", ElementId()));
        }
        ASSERT_EQ(load(f.doc), "");
        FamilyInstance* placed = nullptr;
        ASSERT_FALSE(change(doc, [&] {
            placed = asKindOf<FamilyInstance>(d.place(type("Kind"), at(4000, 500), wall));
        })) << told();
        ASSERT_TRUE(placed);
        Outline box;
        ASSERT_TRUE(placed->getBBox(&box));
        // Subtracting 500, the y of the project's wall axis, brings the box back to the depths
        // used in the family. A window drawn from -50 to 200 gives either -50 to 200 or, turned
        // round, -200 to 50.
        const double low = box.getMin().y / kMm - 500, high = box.getMax().y / kMm - 500;
        // Either side of the wall can be the exterior.
        EXPECT_TRUE((std::fabs(low - from) < 0.01 && std::fabs(high - to) < 0.01) ||
                    (std::fabs(low + to) < 0.01 && std::fabs(high + from) < 0.01))
            << "drawn from " << from << " to " << to << ", placed from " << low << " to " << high;
    }
    // Returns the parameter for the height of the cupboard's lower edge.
    static ElementId drawBottom(KindFamily* cupboard, bool ofInstance) {
        // The parameter starts at 1400, the same height at which the plane is drawn, so labelling
        // the dimension moves nothing. `ofInstance` decides whether each placed cupboard or each
        // type has its own value.
        const ElementId height = cupboard->length("Bottom", 1400, ofInstance);
        const RefPlane* bottom = cupboard->addPlane(2, 1400 * kMm);
        // The dimension runs from the level to the plane. Once its segment carries the parameter,
        // a new value moves the plane, and with it the boxes put on it below.
        cupboard->addDimension(cupboard->level(), bottom, {0, 0, 1})->setSegParamId(cupboard->evaluator, 0, height);
        const SketchPlane* plane = cupboard->addSketchPlane(bottom);
        // Puts each extrusion that exists at this moment on the plane. Solids drawn after this
        // call keep their own work plane, which the test of the niche relies on.
        for (const ElementId id : cupboard->doc.getAllElementIds())
            if (auto* box = cupboard->doc.getElementAs<ExtrusionElem>(id)) {
                EXPECT_EQ(box->setWorkPlaneId(plane->getId()), Err_Success);
            }
        return height;
    }
    // Leaves the project with two types of one cupboard: "Small" with its lower edge at the
    // initial 1400 and "Low" with it at 200. The height belongs to the type here, not to the
    // instance.
    void loadCupboardWithLowType() {
        KindFamily cupboard;
        ASSERT_EQ(cupboard.make(OST_Casework, Template::Wall), "");
        change(cupboard.doc, [&] {
            const ElementId height = drawBottom(&cupboard, false);
            EXPECT_EQ(cupboard.addType("Low", {{height, ParamStorage(200 * kMm)}}), Err_Success);
        });
        ASSERT_EQ(load(cupboard.doc), "");
    }
};

}  // namespace

// The author locks the stand to the sample wall, by the line at its back or by its face, before the sample represents
// other walls.
TEST_F(KindsInWallsTest, AStandStaysAgainstAThickerWall) {
    // The target wall is 300 thick on y = 0, so its faces are at -150 and 150, whereas the sample
    // wall's faces are 100 from its axis.
    const VWall* thick = nullptr;
    ASSERT_FALSE(change(doc, [&] {
        const ElementId layers = d.draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Interior))->getId();
        thick = makeNewWall(WallClass::Basic, &doc, GLine(at(0, 0), at(9000, 0)), layers, ground->getId(), 3000 * kMm);
    }));
    // The sample wall is either on the axis or further back.
    for (const auto& [byFace, y] : {std::pair(false, 0), std::pair(true, 0), std::pair(true, 1000)}) {
        SCOPED_TRACE(testing::Message() << byFace << ", " << y);
        KindFamily f;
        const VWall* sample = nullptr;
        const VarSketch* outline = nullptr;
        const ExtrusionElem* stand = nullptr;
        initStyleSettings(&f.doc, UnitSystem::Metric);
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, AString(), OST_Furniture));
        ASSERT_FALSE(change(f.doc, [&] {
            const ElementId layers = f.draw(new BasicWallType(&f.doc, 200 * kMm, WallFunction::Interior))->getId();
            sample = makeNewWall(WallClass::Basic, &f.doc, GLine(at(-3000, y), at(3000, y)), layers, f.level()->getId(),
                                 3000 * kMm);
            // The stand is 800 deep, and its back at y - 100 touches the face of the sample wall,
            // which is 200 thick.
            VarSketch* sketch = f.addSketch(f.addSketchPlane(f.level()),
                                            {at(0, y - 900), at(1500, y - 900), at(1500, y - 100), at(0, y - 100)});
            stand = ExtrusionElem::create(&f.doc, sketch, 0, 900 * kMm);
            outline = sketch;
        }));
        ASSERT_FALSE(change(f.doc, [&] {
            // Index 2 is the third side of the outline, from (1500, y - 100) to (0, y - 100),
            // which is the back of the stand. The face and the line with this index lie in the
            // same place, so both variants lock the same edge.
            const GeomRef face(sample->getId(), sample->getSideFaceId(1, true)),
                back = byFace ? GeomRef(stand->getId(), stand->getSideFaceId(2))
                              : Drawing::refTo(outline->getCurveElem(2));
            LinearConstraint::create(&f.doc, {face, back}, {0, 1, 0}, {0, 0, 1})->setSegLocked(f.evaluator, 0, true);
        })) << told();
        // Has to come after the lock, because the relation between stand and wall is what the
        // finished family must keep.
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, "Template", ElementId()));
        // The name serves both as family name and as type name. It differs for each case, so the
        // three families stay apart in the project.
        const char* name = y ? "Off the axis" : byFace ? "By face" : "By line";
        ASSERT_FALSE(change(f.doc, [&] { f.addType(name); }));
        ASSERT_EQ(load(f.doc, name), "");
        const Element* placed = nullptr;
        ASSERT_FALSE(change(doc, [&] { placed = d.place(type(name, name), at(1000, -150), thick); })) << told();
        Outline box;
        ASSERT_TRUE(placed && placed->getBBox(&box));
        // The back lies on the thicker wall's face at -150, and the depth of 800 is unchanged:
        // -150 - 800 = -950.
        EXPECT_NEAR(box.getMax().y / kMm, -150, 0.01);
        EXPECT_NEAR(box.getMin().y / kMm, -950, 0.01);
    }
}

TEST_F(KindsInWallsTest, ARotatedSampleWallIsReported) {
    for (const bool isTurned : {false, true}) {
        KindFamily f;
        ASSERT_EQ(f.make(OST_Furniture, Template::Plain), "");
        ASSERT_FALSE(change(f.doc, [&] {
            // A wall parallel to the x axis raises no message, even though it runs backwards from
            // 0 to -3000. One along the y axis does.
            makeNewWall(WallClass::Basic, &f.doc, GLine(at(0, 0), isTurned ? at(0, 3000) : at(-3000, 0)),
                        f.draw(new BasicWallType(&f.doc, 200 * kMm, WallFunction::Interior))->getId(),
                        f.level()->getId(), 3000 * kMm);
        }));
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, "Template", ElementId()));
        EXPECT_EQ(f.doc.getFailures()->getShown().empty(), !isTurned);
    }
}

TEST_F(KindsInWallsTest, ADoorCanBeTurnedRoundInItsWall) {
    KindFamily door;
    ASSERT_EQ(door.make(OST_Doors, Template::Wall), "");
    const ElementId id = placeOne(door, Template::Wall);
    ASSERT_EQ(boxOf(doc.getElement(id)), "4000 500 0 .. 5000 800 500");
    // The vertical axis passes through the door's right end on the axis of the wall. Half a turn
    // maps x from 4000..5000 to 5000..6000 and y from 500..800 to 200..500.
    const GLine axis(at(5000, 500), at(5000, 500, 1000));
    // Two results are checked: the rotation itself must succeed, and the transaction round it must
    // end with 0, meaning that it was not refused.
    EXPECT_EQ(change(doc, [&] { EXPECT_EQ(rotateElements(&doc, {id}, axis, M_PI), Err_Success); }), 0) << told();
    EXPECT_EQ(boxOf(doc.getElement(id)), "5000 200 0 .. 6000 500 500");
}

TEST_F(KindsInWallsTest, ShorteningAWallBehindAShelfShowsAWarning) {
    KindFamily shelf;
    ASSERT_EQ(shelf.make(OST_Furniture, Template::Wall), "");
    const ElementId id = placeOne(shelf, Template::Wall);
    const std::string place = boxOf(doc.getElement(id));
    // Runs `work` as one transaction that must succeed, and then looks for the message about the
    // face. The shelf losing its wall is thus a warning and does not stop the change.
    const auto expectTold = [&](bool isTold, const auto& work) {
        ASSERT_EQ(change(doc, work), 0) << told();
        EXPECT_EQ(told().find("outside the face") != std::string::npos, isTold) << told();
    };
    // Moves end 1 of the wall along its axis at y = 500 and leaves the other end where it is.
    const auto endWallAt = [&](double x) { wall->getCurveDriverForWrite()->setLineEnd(wall, 1, at(x, 500)); };
    // A wall ending at 4500 still reaches the shelf, which starts at 4000, so nothing is shown. At
    // 3500 it stops short of the shelf and the warning appears.
    expectTold(false, [&] { endWallAt(4500); });
    expectTold(true, [&] { endWallAt(3500); });
    // The warning must not be accompanied by a move: the shelf stays where it was, although there
    // is no wall behind it.
    EXPECT_EQ(boxOf(doc.getElement(id)), place);
    expectTold(false, [&] { endWallAt(11000); });
    // The same warning from the other side: the wall now ends at 11000, and moving the shelf by
    // 8000 takes it from 4000 to 12000. Moving it back clears the warning.
    expectTold(true, [&] { Drawing::move(doc.getElement(id), at(8000, 0)); });
    expectTold(false, [&] { Drawing::move(doc.getElement(id), at(-8000, 0)); });
}

// Content drawn in or in front of the sample wall has the same position in the building.
TEST_F(KindsInWallsTest, WindowsKeepTheirDepthInTheWall) { expectDepths(OST_Windows, true, -50, 200); }
// Here expectDepths() draws the sample wall itself. The shelf starts at 100, right at the face of
// a wall 200 thick.
TEST_F(KindsInWallsTest, ShelvesKeepTheirDistanceFromTheWall) { expectDepths(OST_Furniture, false, 100, 400); }

TEST_F(KindsInWallsTest, ACupboardsMountingHeightComesFromItsType) {
    KindFamily cupboard;
    ASSERT_EQ(cupboard.make(OST_Casework, Template::Wall), "");
    const auto addTypes = [&] {
        // The height is made as a type parameter, so "High" and "Low" can each hold their own
        // value in the list below.
        const ElementId height = drawBottom(&cupboard, false);
        for (const auto& [name, value] : {std::pair("High", 1400.0), {"Low", 200.0}})
            EXPECT_EQ(cupboard.addType(name, {{height, ParamStorage(value * kMm)}}), Err_Success);
    };
    ASSERT_EQ(change(cupboard.doc, addTypes), 0) << told();
    ASSERT_EQ(load(cupboard.doc), "");
    Instance *plain = nullptr, *lifted = nullptr;
    change(doc, [&] { plain = d.place(type("High"), at(3000, 500), wall); });
    change(doc, [&] { lifted = d.place(type("High"), at(6000, 500), wall); });
    // Lifting one cupboard by 50 gives it an offset of its own. From here on it must stay 50 above
    // the height of its type, whatever that becomes.
    change(doc, [&] { transformElements(&doc, {lifted->getId()}, Trf::translation(at(0, 0, 50))); });
    // Reads `plain` and `lifted` at the time of the call, so after `plain` is assigned again the
    // check applies to the new cupboard.
    const auto expectBottoms = [&](double first, double second) {
        for (const auto& [placed, height] : {std::pair(plain, first), {lifted, second}}) {
            Outline box;
            ASSERT_TRUE(placed->getBBox(&box));
            EXPECT_NEAR(box.getMin().z / kMm, height, 1e-6);
        }
    };
    expectBottoms(1400, 1450);
    const DoubleParameterValue raised(1500 * kMm);
    // Changing the type's value moves both cupboards by 100, and the offset of 50 stays on top:
    // 1500 and 1550.
    change(doc, [&] { type("High")->setParameterValue(d.findParameter(type("High"), "Bottom"), &raised); });
    expectBottoms(1500, 1550);
    // Only the cupboard that gets the other type drops to 200. The lifted one keeps "High" and
    // remains at 1550.
    change(doc, [&] { Drawing::changeType(plain, type("Low")->getId()); });
    expectBottoms(200, 1550);
    const DoubleParameterValue higher(1600 * kMm);
    // The cupboard is placed while the type still says 1500, and the type changes to 1600 before
    // the transaction ends. The new cupboard must finish at 1600 and not keep the height it was
    // placed with.
    change(doc, [&] {
        plain = d.place(type("High"), at(8000, 500), wall);
        type("High")->setParameterValue(d.findParameter(type("High"), "Bottom"), &higher);
    });
    expectBottoms(1600, 1650);
}

TEST_F(KindsInWallsTest, ANestedCupboardFollowsTwoHeightsInOneTransaction) {
    KindFamily cupboard, kitchen;
    ASSERT_EQ(cupboard.make(OST_Casework, Template::Wall), "");
    // The height is an instance parameter this time, because the kitchen binds it on the single
    // cupboard it contains.
    ASSERT_EQ(change(cupboard.doc, [&] { drawBottom(&cupboard, true); }), 0) << told();
    const AString path = (files.folder + "/Cupboard.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&cupboard.doc, path), Err_Success);
    ASSERT_EQ(kitchen.make(OST_Casework, Template::Wall), "");
    ASSERT_EQ(kitchen.load(path), Err_Success);
    ElementId height;
    const Instance* part = nullptr;
    change(kitchen.doc, [&] {
        const ElementType* type = kitchen.findType("Cupboard", "Small");
        // The kitchen's reference 0 is its sample wall, which becomes the host of the nested
        // cupboard.
        Instance* placed = kitchen.place(type, at(0, 0), kitchen.doc.getElement(kitchen.family->getDummyRefId(0)));
        height = kitchen.length("Cupboard height", 1400, true);
        // Binds the nested cupboard's "Bottom" to the kitchen's own parameter, so that setting the
        // kitchen's value moves the part.
        EXPECT_EQ(PEP::bindProp(placed, kitchen.findParameter(type, "Bottom"), height), Err_Success);
        part = placed;
    });
    // Both values are set before the transaction ends. The part must follow the last one, 1700,
    // without adding up the two steps or stopping at 1100.
    change(kitchen.doc, [&] {
        for (const double value : {1100.0, 1700.0})
            EXPECT_EQ(kitchen.family->setValue(height, value * kMm), Err_Success);
    });
    Outline box;
    ASSERT_TRUE(part->getBBox(&box));
    EXPECT_NEAR(box.getMin().z / kMm, 1700, 1e-6);
}

// The shelf is 400 above the lower edge of the niche, which cuts the wall.
TEST_F(KindsInWallsTest, ANicheKeepsItsHeightWhenItsShelfIsMoved) {
    KindFamily niche;
    ASSERT_EQ(niche.make(OST_Casework, Template::Wall), "");
    const auto drawNiche = [&] {
        // Has to run before the hole is drawn. It moves every extrusion present to the plane at
        // 1400, and the hole must remain on its own plane at 1000.
        drawBottom(&niche, true);
        const SketchPlane* plane = niche.addSketchPlane(niche.addPlane(2, 1000 * kMm));
        VarSketch* outline =
            niche.addSketch(plane, {at(0, 0, 1000), at(1000, 0, 1000), at(1000, 300, 1000), at(0, 300, 1000)});
        const auto* hole = ExtrusionElem::create(&niche.doc, outline, 0, 1000 * kMm, true);
        // Cuts the sample wall with the hole, which reaches from 1000 to 2000. The shelf at 1400
        // is thereby 400 above its lower edge.
        EXPECT_TRUE(ComplexOpening::create(&niche.doc, niche.family->getDummyRefId(0), hole->getId()));
    };
    ASSERT_EQ(change(niche.doc, drawNiche), 0) << told();
    Element* placed = doc.getElement(placeOne(niche, Template::Wall));
    // The lower limit of the box is that of the shelf, so it must equal the value set. An instance
    // moved along with its shelf would show a different height.
    for (const double height : {1200.0, 1450.0}) {
        const DoubleParameterValue bottom(height * kMm);
        change(doc, [&] { placed->setParameterValue(d.findParameter(type("Small"), "Bottom"), &bottom); });
        Outline box;
        ASSERT_TRUE(placed->getBBox(&box));
        EXPECT_NEAR(box.getMin().z / kMm, height, 1e-6);
    }
}

TEST_F(KindsInWallsTest, GroupedCupboardsKeepTheHeightOfTheOneThatGotAnotherType) {
    loadCupboardWithLowType();
    Instance* one = nullptr;
    change(doc, [&] {
        const ElementId thick = d.draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Exterior))->getId();
        // A second wall, 300 thick, stands 20000 further along y. It is where the second copy of
        // the group will land.
        makeNewWall(WallClass::Basic, &doc, GLine(at(1000, 20500), at(11000, 20500)), thick, ground->getId(),
                    3000 * kMm);
        one = d.place(type("Small"), at(2000, 500), wall);
    });
    ElementGroup* group = nullptr;
    std::vector<const ElementGroup*> others;
    // One copy goes 4000 along the same wall and the other into the thicker wall, so the heights
    // are compared in two different hosts.
    change(doc, [&] {
        group = ElementGroup::create(&doc, {one->getId()}, "Cupboard");
        for (const XYZ& way : {at(4000, 0), at(0, 20000)})
            others.push_back(group->place(Trf::translation(way)));
    });
    // The new type lowers the cupboard to 200 and the move lifts it by 1200, back to 1400. A copy
    // that took over the type but not the offset would be at 200.
    change(doc, [&] {
        group->beginModification();
        Drawing::changeType(one, type("Low")->getId());
        EXPECT_EQ(transformElements(&doc, {one->getId()}, Trf::translation(at(0, 0, 1200))), Err_Success);
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    // Compares the lower edges alone, since the copies differ from the first in x or y. Each group
    // has a single member, so the first entry is its cupboard.
    const auto expectSameHeights = [&] {
        for (const ElementGroup* other : others) {
            Outline box, expected;
            ASSERT_TRUE(one->getBBox(&expected) && doc.getElement(other->getMembers().begin()->second)->getBBox(&box));
            EXPECT_NEAR(box.getMin().z, expected.getMin().z, 1e-6);
        }
    };
    expectSameHeights();
    // With the type raised to 700 and the offset of 1200, the lower edge should be at 1900. The
    // copies match if they hold the same offset as the cupboard that was edited.
    change(doc, [&] {
        group->beginModification();
        const DoubleParameterValue raised(700 * kMm);
        type("Low")->setParameterValue(d.findParameter(type("Low"), "Bottom"), &raised);
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    expectSameHeights();
}

TEST_F(KindsInWallsTest, ARepeatedCupboardOfAnotherTypeRisesWithTheFirst) {
    loadCupboardWithLowType();
    const Element *one = nullptr, *second = nullptr;
    change(doc, [&] { one = d.place(type("Small"), at(2000, 500), wall); });
    change(doc, [&] {
        // The row has two members 3000 apart. Index 1 is the second member, and [0] is the one
        // element it consists of.
        second =
            doc.getElement(BaseArray::create(&doc, {one->getId()}, Trf::translation(at(3000, 0)), 2)->getMember(1)[0]);
    });
    change(doc, [&] { Drawing::changeType(doc.getElement(second->getId()), type("Low")->getId()); });
    // Moving the first cupboard up by 100 must carry over to the second, even though their types
    // differ: 200 for "Low" plus 100 gives 300.
    change(doc, [&] { transformElements(&doc, {one->getId()}, Trf::translation(at(0, 0, 100))); });
    Outline box;
    ASSERT_TRUE(second->getBBox(&box));
    EXPECT_NEAR(box.getMin().z / kMm, 300, 1e-6);
}

// Each type of the kitchen mounts its cupboard at another height.
TEST_F(KindsInWallsTest, ACupboardInAKitchenIsMountedAtTheHeightOfItsType) {
    KindFamily cupboard, kitchen;
    ASSERT_EQ(cupboard.make(OST_Casework, Template::Wall), "");
    ASSERT_EQ(change(cupboard.doc, [&] { drawBottom(&cupboard, true); }), 0) << told();
    ASSERT_EQ(load(cupboard.doc), "");
    ASSERT_EQ(kitchen.make(OST_Casework, Template::Wall), "");
    // Makes the first type current before the height is added, as that height is a type parameter
    // and gets its first value of 1400 there.
    change(kitchen.doc, [&] { kitchen.family->setCurrentType(0); });
    // The earlier load() left the cupboard in the test folder as "Kind.family", the name used when
    // none is passed.
    ASSERT_EQ(kitchen.load((files.folder + "/Kind.family").c_str()), Err_Success);
    ASSERT_EQ(change(kitchen.doc,
                     [&] {
                         const ElementType* hung = kitchen.findType("Kind", "Small");
                         Instance* part =
                             kitchen.place(hung, at(0, 0), kitchen.doc.getElement(kitchen.family->getDummyRefId(0)));
                         // A type parameter of the kitchen drives an instance parameter of the
                         // cupboard, so each kitchen type can hang the same part at its own
                         // height.
                         const ElementId height = kitchen.length("Cupboard height", 1400, false);
                         EXPECT_EQ(PEP::bindProp(part, kitchen.findParameter(hung, "Bottom"), height), Err_Success);
                         EXPECT_EQ(kitchen.addType("Low", {{height, ParamStorage(1000 * kMm)}}), Err_Success);
                     }),
              0)
        << told();
    ASSERT_EQ(load(kitchen.doc, "Kitchen"), "");
    // The box includes the kitchen's own solid from 0 upwards and the cupboard, 500 high, at its
    // top: 1400 + 500 = 1900 for "Small" and 1000 + 500 = 1500 for "Low".
    for (const auto& [name, place] :
         {std::pair("Small", "4000 500 0 .. 5000 800 1900"), {"Low", "4000 500 0 .. 5000 800 1500"}}) {
        const Instance* placed = nullptr;
        ASSERT_EQ(change(doc, [&] { placed = d.place(type(name, "Kitchen"), at(4000, 500), wall); }), 0) << told();
        EXPECT_EQ(boxOf(placed), place) << name;
        // Takes the kitchen out again, so the next type can be placed at the same spot.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The damper is drawn upwards from its lower edge.
static void makeDamper(KindFamily* damper) {
    ASSERT_EQ(damper->make(OST_DuctAccessory, Template::Wall), "");
    change(damper->doc, [&] { damper->family->setCurrentType(0); });
    ASSERT_EQ(
        change(damper->doc,
               [&] {
                   // The lower plane stays at 0 and the upper one at 500 is tied to it by the
                   // height parameter. A new height therefore moves the upper edge within the
                   // family.
                   const RefPlane *low = damper->addPlane(2, 0), *high = damper->addPlane(2, 500 * kMm);
                   damper->addDimension(low, high, {0, 0, 1})->setSegParamId(damper->evaluator, 0, damper->height);
                   Opening::create(&damper->doc, damper->family->getDummyRefId(0),
                                   damper->addSketch(damper->addSketchPlane(damper->findAcross(1)),
                                                     {at(0, 0), at(1000, 0), at(1000, 0, 500), at(0, 0, 500)}));
                   // The two connectors sit at half the height, 250, on the front at y = 0 and the
                   // back at y = 300, and point away from each other. The tests rely on this
                   // middle position.
                   for (const double y : {0.0, 300.0})
                       ConnectorElem::create(&damper->doc, at(500, y, 250), {0, y ? 1.0 : -1.0, 0},
                                             ConnectorDomainType::Hvac);
               }),
        0)
        << told();
}

TEST_F(KindsInWallsTest, ALargerDamperLeavesItsDuctsInPlace) {
    KindFamily damper;
    makeDamper(&damper);
    ASSERT_EQ(load(damper.doc), "");
    Instance* placed = nullptr;
    ASSERT_EQ(change(doc, [&] { placed = d.place(type("Small"), at(4000, 500, 1000), wall); }), 0) << told();
    // The connectors are at 1000 + 250 = 1250. This is the height that has to stay the same in the
    // checks that follow.
    EXPECT_EQ(boxOf(placed), "4000 500 1000 .. 5000 800 1500");
    const DoubleParameterValue height(800 * kMm);
    change(doc, [&] { placed->setParameterValue(d.findParameter(type("Small"), "Height"), &height); });
    // The damper grows from its middle, not from its lower edge: 1250 - 400 = 850 and 1250 + 400 =
    // 1650.
    EXPECT_EQ(boxOf(placed), "4000 500 850 .. 5000 800 1650");

    // A repeated one with its own height moves with the first.
    const BaseArray* row = nullptr;
    change(doc, [&] { row = BaseArray::create(&doc, {placed->getId()}, Trf::translation(at(3000, 0)), 2); });
    Element* second = doc.getElement(row->getMember(1)[0]);
    const DoubleParameterValue lower(400 * kMm);
    change(doc, [&] { second->setParameterValue(d.findParameter(type("Small"), "Height"), &lower); });
    // The second damper has its own height of 400 round the same middle: 1250 - 200 = 1050 and
    // 1250 + 200 = 1450.
    EXPECT_EQ(boxOf(second), "7000 500 1050 .. 8000 800 1450");
    // Moving the first by 100 lifts the second by 100 as well, while its own height of 400 is
    // kept.
    change(doc, [&] { transformElements(&doc, {placed->getId()}, Trf::translation(at(0, 0, 100))); });
    EXPECT_EQ(boxOf(second), "7000 500 1150 .. 8000 800 1550");
}

// The box below the damper is 500 mm high, and the damper begins 500 mm above it.
TEST_F(KindsInWallsTest, AComponentStaysInPlaceWhenItsNestedDamperGetsSmaller) {
    KindFamily damper, unit;
    makeDamper(&damper);
    const AString path = (files.folder + "/Damper.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&damper.doc, path), Err_Success);
    ASSERT_EQ(unit.make(OST_MechanicalEquipment, Template::Wall), "");
    ASSERT_EQ(unit.load(path), Err_Success);
    change(unit.doc, [&] {
        const ElementType* nested = unit.findType("Damper", "Small");
        // The damper is hung at 1000 in the unit, so at its first height of 500 it reaches up to
        // 1500.
        Instance* part = unit.place(nested, at(0, 0, 1000), unit.doc.getElement(unit.family->getDummyRefId(0)));
        const ElementId height = unit.length("Damper height", 500, true);
        EXPECT_EQ(PEP::bindProp(part, unit.findParameter(nested, "Height"), height), Err_Success);
    });
    ASSERT_EQ(load(unit.doc, "Unit"), "");
    Instance* placed = nullptr;
    ASSERT_EQ(change(doc, [&] { placed = d.place(type("Small", "Unit"), at(4000, 500, 1000), wall); }), 0) << told();
    // The lower limit stays at 1000, where the unit stands. The top follows the damper, whose
    // middle is 1250 above that: for 300 it is 1000 + 1250 + 150 = 2400, for 700 it is 1000 + 1250
    // + 350 = 2600.
    for (const auto& [size, place] : {std::pair(500, "4000 500 1000 .. 5000 800 2500"),
                                      {300, "4000 500 1000 .. 5000 800 2400"},
                                      {700, "4000 500 1000 .. 5000 800 2600"}}) {
        const DoubleParameterValue height(size * kMm);
        change(doc,
               [&] { placed->setParameterValue(d.findParameter(type("Small", "Unit"), "Damper height"), &height); });
        EXPECT_EQ(boxOf(placed), place);
    }
}

// One grille gets its connector in a new version, the other one has it from the beginning.
TEST_F(KindsInWallsTest, AGrilleStaysInPlaceWhenItGetsAConnector) {
    KindFamily grille, other;
    const auto addConnector = [](KindFamily* family, double z) {
        ASSERT_EQ(
            change(family->doc,
                   [&] {
                       // The yes/no parameter starts as yes and is bound to the connector's
                       // visibility. This lets the test below switch the duct off for a whole
                       // type.
                       const ElementId isShown = family->addParameter("Duct", Owner<ParamDef>(new ParamDefYesNo), 1);
                       PEP::bindProp(
                           ConnectorElem::create(&family->doc, at(500, 300, z), {0, 1, 0}, ConnectorDomainType::Hvac),
                           IS_VISIBLE_PARAM, isShown);
                   }),
            0)
            << told();
    };
    // Both families get the same solid and the same opening, so the connector added next to
    // `other` is the difference between them.
    for (KindFamily* family : {&grille, &other}) {
        ASSERT_EQ(family->make(OST_DuctAccessory, Template::Wall), "");
        change(family->doc, [&] {
            Opening::create(&family->doc, family->family->getDummyRefId(0),
                            family->addSketch(family->addSketchPlane(family->findAcross(1)),
                                              {at(0, 0), at(1000, 0), at(1000, 0, 500), at(0, 0, 500)}));
        });
    }
    addConnector(&other, 250);
    ASSERT_EQ(load(grille.doc), "");
    ASSERT_EQ(load(other.doc, "Other"), "");
    FamilyInstance* placed = nullptr;
    change(doc, [&] { placed = asKindOf<FamilyInstance>(d.place(type("Small"), at(4000, 500, 1000), wall)); });
    // Taken before any change of type or version. Each later step is compared with this one
    // string, so even small shifts that add up would be noticed.
    const std::string place = boxOf(placed);
    const auto become = [&](const char* family) {
        change(doc, [&] { Drawing::changeType(placed, type("Small", family)->getId()); });
    };
    become("Other");
    EXPECT_EQ(boxOf(placed), place);
    // With "Duct" at 0 the connector is no longer shown. The grille must not shift back as if it
    // had been moved for the connector.
    change(doc, [&] {
        FamilySymbol* used = type("Small", "Other");
        used->setParameterValue(d.findParameter(used, "Duct"), ParameterValue::create(ParamStorage(0)).get());
    });
    EXPECT_EQ(boxOf(placed), place) << "without its duct";
    become("Kind");
    EXPECT_EQ(boxOf(placed), place);
    // The connector of the first round remains in the family, so the second version has one at 250
    // and one at 400. Neither version may move the grille already placed.
    for (const double z : {250, 400}) {
        addConnector(&grille, z);
        ASSERT_EQ(load(grille.doc), "");
        EXPECT_EQ(boxOf(placed), place) << "new version with a connector at " << z;
    }
}

// The lining of the window goes through its wall and is priced by thickness.
TEST_F(KindsInWallsTest, WindowLiningsFollowTheWallThickness) {
    KindFamily window;
    initStyleSettings(&window.doc, UnitSystem::Metric);
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&window.doc, AString(), OST_Windows));
    // This family is set up directly and not through make(), so the pointer has to be filled in
    // before the lines below use it.
    window.family = asKindOf<Family>(window.doc.getOwnerFamilyBase());
    ASSERT_EQ(
        change(
            window.doc,
            [&] {
                const ElementId depth = window.length("Wall depth", 100, true), price = window.length("Price", 1, true);
                auto* wall = window.doc.getElementAs<VWall>(window.family->getDummyRefId(0));
                const SketchPlane* plane = window.addSketchPlane(window.find(FamilyPredefRef::CenterFrontBack));
                // The same outline, 1000 wide and from 900 to 1900 in height, is used for the
                // opening in the wall and for the lining in it.
                const std::vector<XYZ> hole = {at(-500, 0, 900), at(500, 0, 900), at(500, 0, 1900), at(-500, 0, 1900)};
                ASSERT_TRUE(Opening::create(&window.doc, wall->getId(), window.addSketch(plane, hole)));
                const double half = wall->getHostWidth() / 2;
                // Reaches half the wall's thickness to either side of the centre plane, so both
                // ends start exactly on the wall's faces and the locks below have nothing to move.
                ExtrusionElem* lining = ExtrusionElem::create(&window.doc, window.addSketch(plane, hole), -half, half);
                // The planes and faces of the new lining are read in this same transaction, so its
                // geometry has to be built first.
                window.doc.regenerate(RegenerateOptions("KindsTest"));
                GeomRef sides[2];
                // Locks one end of the lining to each face of the wall. With both ends held, the
                // lining has to stretch when the wall gets thicker.
                for (const int side : {0, 1}) {
                    Plane face, end;
                    sides[side] = wall->getGeomRefForGeomTag(wall->getSideFaceId(side, true));
                    wall->getPlaneFromGeomRef(sides[side], &face, nullptr);
                    lining->getEndPlane(0, &end);
                    // Finds the end that lies on this face: 0 if end 0 is within 1e-6 of it in y,
                    // otherwise 1. The test therefore does not depend on which side of the wall
                    // comes first.
                    const int held = std::fabs(end.getOrigin().y - face.getOrigin().y) > 1e-6;
                    auto* lock = LinearConstraint::create(
                        &window.doc, {sides[side], GeomRef(lining->getId(), lining->getEndFaceId(held))}, {0, 1, 0},
                        {0, 0, 1});
                    ASSERT_TRUE(lock);
                    lock->setSegLocked(window.evaluator, 0, true);
                }
                // A reporting parameter takes its value from the dimension and does not drive it.
                // It is set before the dimension between the two faces gets its label, so that the
                // wall keeps control of the distance.
                EXPECT_EQ(window.family->getDefaultParamsForWrite()->setReportingParam(depth, true), Err_Success);
                LinearConstraint* across =
                    LinearConstraint::create(&window.doc, {sides[0], sides[1]}, {0, 1, 0}, {0, 0, 1});
                ASSERT_TRUE(across);
                EXPECT_EQ(across->setSegParamId(window.evaluator, 0, depth), Err_Success);
                EXPECT_EQ(window.family->setFormula(price, "Wall depth * 2"), Err_Success);
            }),
        0)
        << told();
    ASSERT_EQ(load(window.doc), "");
    const Element* placed = nullptr;
    change(doc, [&] { placed = d.place(type("Kind"), at(4000, 500), wall); });
    ASSERT_TRUE(placed);
    // Checks the solid and the parameters together. The box shows that the lining was stretched,
    // and the price that the measured depth reached the formula: 2 * 200 = 400, then 2 * 450 =
    // 900.
    const auto expectDepth = [&](double depth) {
        Outline box;
        ASSERT_TRUE(placed->getBBox(&box));
        EXPECT_NEAR(box.getSize().y / kMm, depth, 0.01);
        const Owner<ParameterValue> price = placed->getParameterValue(type("Kind")->getParams().lookup_(&doc, "Price"));
        ASSERT_TRUE(price && price->isDouble());
        EXPECT_NEAR(price->asDouble() / kMm, 2 * depth, 0.01);
    };
    expectDepth(200);
    change(doc, [&] {
        auto* wallType = doc.getElementAs<BasicWallType>(layers);
        // This is a copy of the wall type's layers. The new width takes effect when the structure
        // is handed back by setCompoundStructure().
        CompoundStructure structure = wallType->getCompoundStructure();
        structure.getLayersForWrite()[0].m_width = 450 * kMm;
        EXPECT_EQ(wallType->setCompoundStructure(structure), Err_Success);
    });
    expectDepth(450);
}

TEST_F(KindsInWallsTest, AFaceBasedLedgeFollowsItsWall) {
    KindFamily ledge;
    ASSERT_EQ(ledge.make(OST_GenericModel, Template::Line), "");
    // Lets the ledge be placed on a face. Without it, the wall could not serve as its work plane
    // below.
    ASSERT_FALSE(change(ledge.doc, [&] { ledge.family->setWorkPlaneBased(true); })) << told();
    ASSERT_EQ(load(ledge.doc), "");
    ElementId id;
    ASSERT_FALSE(change(doc, [&] {
        // Both points are at y = 400, the face of the wall centred on 500 and 200 thick. The ledge
        // stands out 500 from there, down to y = -100.
        const Instance* placed = d.placeAlong(type("Small"), at(4000, 400, 1000), at(7000, 400, 1000), wall);
        ASSERT_TRUE(placed) << d.reason;
        id = placed->getId();
    })) << told();
    EXPECT_EQ(boxOf(doc.getElement(id)), "4000 -100 1000 .. 7000 400 2000");
    // Only the wall is moved. The ledge has to come along by the same 1000: from -100..400 to
    // 900..1400 in y.
    ASSERT_FALSE(change(doc, [&] { Drawing::move(wall, at(0, 1000)); })) << told();
    EXPECT_EQ(boxOf(doc.getElement(id)), "4000 900 1000 .. 7000 1400 2000");
}

TEST_F(KindsInWallsTest, ControlArrowsStayAtTheEndOfTheirLedge) {
    KindFamily ledge;
    ASSERT_EQ(ledge.make(OST_GenericModel, Template::Line), "");
    change(ledge.doc, [&] {
        const XYZ end = at(KindFamily::Wide, 0);
        ElementId id;
        // The check of `id` stops further controls after the first floor plan, so the family gets
        // a single arrow however many plans it has.
        for (DBView* view : ledge.doc.getAllDBViews())
            if (view->getViewType() == ViewType::FloorPlan && !id.isValid())
                ControlIconElemUtil::createNewControl(&ledge.doc, view, ControlIconType::FlipDoubleFirst, end.data(),
                                                      &id);
        // The arrow is drawn at the family's right end and locked to the plane there. A ledge of
        // another length then takes the arrow with it.
        const GeomRef arrow(id, ledge.doc.getElementAs<ControlIconElem>(id)->getRefCurveId(0));
        LinearConstraint::create(&ledge.doc, {Drawing::refTo(ledge.find(FamilyPredefRef::Right)), arrow}, {1, 0, 0},
                                 {0, 0, 1})
            ->setSegLocked(ledge.evaluator, 0, true);
    });
    ASSERT_EQ(load(ledge.doc), "");
    const FamilyInstance* placed = nullptr;
    change(doc, [&] {
        placed = asKindOf<FamilyInstance>(d.placeAlong(type("Small"), at(4000, 4000), at(7000, 4000), floor));
    });
    ASSERT_TRUE(placed) << d.reason;
    // The symbol computed for this instance has the ledge's actual length, and the icon's origin
    // is in its coordinates. The instance's transform is needed to compare it with the end point
    // at 7000.
    const XYZ arrow = placed->getComputedSymbol()->getControlIcons()[0]->getOrigin();
    EXPECT_NEAR(placed->getTrf().mapPoint(arrow).x / kMm, 7000, 1e-3);
}

// By changing its type, its own values, or the values of its type.
TEST_F(KindsInWallsTest, EnlargingAWindowIntoAnotherShowsAWarning) {
    ADocument family;
    ASSERT_FALSE(change(family, [&] {
        InsertFamily window(&family, OST_Windows, 1000 * kMm, 800 * kMm, 500 * kMm, 50 * kMm);
        window.addType("Small");
        window.addType("Large", {{window.width, ParamStorage(2000 * kMm)}});
    })) << told();
    ASSERT_EQ(load(family), "");
    Instance* first = nullptr;
    ASSERT_FALSE(change(doc, [&] {
        // The windows are 1000 wide about their point. The first covers 3500 to 4500 and its
        // neighbour starts at 4800; the third is 1000 higher and starts at 1500, above the first
        // one's top at 1300.
        first = d.place(type("Small"), at(4000, 500), wall);
        d.place(type("Small"), at(5300, 500), wall);
        Drawing::move(d.place(type("Small"), at(4000, 500), wall), at(0, 0, 1000));
    })) << told();
    EXPECT_EQ(told(), "");
    // The parameter is looked up through the type even when the value is set on an instance. A
    // result of 0 from setParameterValue() means success.
    const auto set = [&](Element* element, const char* name, double mm) {
        const DoubleParameterValue value(mm * kMm);
        EXPECT_FALSE(element->setParameterValue(d.findParameter(type("Small"), name), &value)) << name;
    };
    // Each way closes one of the gaps. Type "Large" reaches to 5000, past 4800; a height of 1100
    // ends at 1600, past 1500; a type width of 1400 makes the neighbours end at 4700 and start at
    // 4600.
    const std::function<void()> ways[] = {[&] { Drawing::changeType(first, type("Large")->getId()); },
                                          [&] { set(first, "Height", 1100); },
                                          [&] { set(type("Small"), "Width", 1400); }};
    for (const auto& widen : ways) {
        ASSERT_FALSE(change(doc, widen));
        EXPECT_NE(told().find("overlaps"), std::string::npos) << &widen - ways;
        // Each way must start from the same three windows without overlaps, or a warning could
        // stem from the one before.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    // A width of 1200 still leaves 100 between the neighbours, 4600 to 4700, so widening alone
    // must not cause a warning.
    ASSERT_FALSE(change(doc, [&] { set(type("Small"), "Width", 1200); }));
    EXPECT_EQ(told(), "");
}

// A door that becomes a window gets a sill height.
TEST_F(KindsInWallsTest, WindowsChangedToDoorsStandOnTheFloor) {
    // The boxes are relative to the point of placement. A window's lower edge is its sill and its
    // top the sill plus the height, 500 + 800 = 1300; a door starts at 0.
    const struct {
        const char* name;
        ElementId category;
        double height, sill;
        const char* box;
    } rows[] = {{"Window", OST_Windows, 800, 500, "-500 -75 500 .. 500 75 1300"},
                {"Door", OST_Doors, 2100, 0, "-500 -75 0 .. 500 75 2100"}};
    for (const auto& row : rows) {
        ADocument family;
        ASSERT_FALSE(change(family, [&] {
            InsertFamily(&family, row.category, 1000 * kMm, row.height * kMm, row.sill * kMm, 50 * kMm);
        })) << told();
        ASSERT_EQ(load(family, row.name), "");
    }
    // Runs the change in both directions: 0 turns a window into a door, 1 a door into a window.
    for (const int from : {0, 1}) {
        Instance* insert = nullptr;
        const auto& [before, now] = std::pair(rows[from], rows[1 - from]);
        // The second insert stands 3000 further along than the first. Both are 1000 wide, so they
        // stay clear of each other.
        const XYZ point = at(3000 + 3000 * from, 500);
        change(doc, [&] { insert = d.place(type(before.name, before.name), point, wall); });
        EXPECT_EQ(boxOf(insert, point), before.box);
        change(doc, [&] { Drawing::changeType(insert, type(now.name, now.name)->getId()); });
        // The whole box is compared, so an old sill height left on the insert would show: a door
        // would then start at 500, or a window at 0.
        EXPECT_EQ(boxOf(insert, point), now.box);
    }
}
