// Placed components as elements of a project: their position, initial values, and stored form.
#include "Annora/Leader.h"
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FamilyCurveRef.h"
#include "CurveDrivers/FramingWarnings.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamInstTagOrigins.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <numbers>

namespace {

// Places components in a small project and checks what they keep: position, parameters, framing
// data, leaders and their stored form. The fixture supplies a family with one type. Tests edit it
// and place instances inside change(), then read the results afterwards, and undo() takes back the
// latest change. Problems that the called code reports are claimed by a part of their text. Where
// the stored form matters, textOf() writes an object to text, and the text is compared or read
// back into a second object that has to pass the same checks as the first.
std::string textOf(const AObject& object) { return std::string(ObjectWriter().write(object)); }

struct InstanceTest : testing::Test, FamilyWorld {
    // The type that place() and placeBeam() use when they are called. makeType() overwrites it, so
    // a test that needs instances of two types places the first ones before it makes the second
    // type.
    FamilySymbol* type = nullptr;

    InstanceTest() { makeType(OST_Furniture); }
    // The category is set on the family, not on the new type, so a later call with another
    // category changes it for the family's earlier types as well. All types made here are named
    // "Small", which the dump test looks for.
    void makeType(ElementId category) {
        change([&] {
            family->setFamilyCategoryId(category);
            type = add(family->createSymbol());
            type->setName("Small");
        });
    }
    // Takes the point by value because create() may write to it: a family with a fixed elevation
    // replaces z. Callers of place() don't see that, so the test of the fixed elevation calls
    // create() itself. With a level, z counts from that level.
    FamilyInstance* place(XYZ at, ElementId host = ElementId(), ElementId level = ElementId()) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, host, level);
            // create() only builds the instance, and a refused one is null. It becomes an element
            // of the project here; tests that skip this step have to hold it in an Owner.
            if (instance)
                doc.addElement(instance);
        });
        return instance;
    }
    // Gives model coordinates. The stored coordinates, which depend on the frame of the placement,
    // need the second argument of getInstanceOrigin(), as in the test of the frames.
    static XYZ originOf(const FamilyInstance* instance) {
        XYZ origin;
        instance->getInstanceOrigin(&origin);
        return origin;
    }
    // Opens no change of its own, so it has to be called inside one; addLevel() is the form for
    // use outside. Direction (0, 1, 0) and the two points at height z span a horizontal plane at
    // z.
    Level* addLevelHere(double z) {
        return Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, z), XYZ(1, 0, z), "Level", 1.0,
                             false);
    }
    Level* addLevel(double z) {
        Level* level = nullptr;
        change([&] { level = addLevelHere(z); });
        return level;
    }
    // Leaves the family curve driven and in the framing category, and type pointing to a framing
    // type. Tests that also need a piece of furniture therefore place it before the beam.
    FamilyInstance* placeBeam(const XYZ& from, const XYZ& to) {
        change([&] { family->setCrvDriven(true); });
        makeType(OST_StructuralFraming);
        FamilyInstance* beam = nullptr;
        change([&] {
            beam = add(FamilyInstance::create(&doc, new GLine(from, to), type->getId(), StructuralType::Beam));
        });
        return beam;
    }
};

TEST_F(InstanceTest, NewInstancesStartWithTheValuesOfTheirType) {
    change([&] {
        family->addUserParam(FURNITURE_HEIGHT, 5.0);
        // The height is marked as a value of the instance both in the family's defaults and in the
        // type, while the width stays a value of the type. That difference is what the checks of
        // the instance's parameters rely on.
        family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_HEIGHT, true);
        FamilyParams* params = type->getParamsForWrite();
        params->addParam(&doc, FURNITURE_WIDTH, 2.0);
        params->addParam(&doc, FURNITURE_HEIGHT, 5.0);
        params->setInstanceParam(FURNITURE_HEIGHT, true);
        // Switched off beforehand, because a type that was active already would pass the later
        // check without placing having done anything.
        type->setActive(false, &doc);
    });
    const Level* level = addLevel(3.0);
    // z is relative to the given level: 3 for the level plus 1 gives the expected 4.
    const FamilyInstance* instance = place({1, 2, 1}, ElementId(), level->getId());
    ASSERT_TRUE(instance);
    EXPECT_TRUE(vecAlmostEqual(originOf(instance), XYZ(1, 2, 4))) << "one above the level";
    EXPECT_EQ(instance->getAssocLevel(), level);
    EXPECT_EQ(instance->getMasterFamilySymbol(), type);
    EXPECT_EQ(instance->getFamInstFamily(), family);
    EXPECT_EQ(instance->getCategoryId(), ElementId(OST_Furniture));
    EXPECT_TRUE(type->isActive()) << "placing wakes the type";
    EXPECT_FALSE(instance->getInstanceParams().lookup(FURNITURE_WIDTH));
    ParamStorage height;
    EXPECT_EQ(instance->getInstanceParams().getParam(&doc, FURNITURE_HEIGHT, &height), Err_Success);
    EXPECT_DOUBLE_EQ(height.getDbl(), 5.0);
}

// Calls create() directly, because a refused instance is never added and needs no change(). For
// each bad input, both the null result and the reported reason are checked.
TEST_F(InstanceTest, InvalidTypesAndPositionsAreRefused) {
    XYZ at;
    // A default XYZ is the zero vector, which has no direction to store.
    const XYZ noDirection;
    EXPECT_EQ(FamilyInstance::create(&doc, at.data(), type->getId(), noDirection.data()), nullptr);
    EXPECT_TRUE(claimReport("Zero refDir"));
    // The id belongs to an existing element, but to a family instead of a type. This one call
    // leaves two reports, and both are claimed.
    EXPECT_EQ(FamilyInstance::create(&doc, at.data(), family->getId()), nullptr);
    EXPECT_TRUE(claimReport("Invalid Family Symbol id"));
    EXPECT_TRUE(claimReport("No symbol"));
    // One coordinate that isn't a number is enough to refuse the point, even when the other two
    // are valid.
    XYZ nowhere(0, std::nan(""), 0);
    EXPECT_EQ(FamilyInstance::create(&doc, nowhere.data(), type->getId()), nullptr);
    EXPECT_TRUE(claimReport("Bad origin"));
    // The type itself is still found, but its family id leads to no element, so creation gets past
    // the check of the type and fails at the next one.
    change([&] { type->setFamily(ElementId(4711)); });
    EXPECT_EQ(FamilyInstance::create(&doc, at.data(), type->getId()), nullptr);
    EXPECT_TRUE(claimReport("No family"));
    // The number of these reports may be zero or more, so the loop takes them all without
    // expecting any.
    while (claimReport("Where is the Family")) {
    }  // only if kept data is checked
}

TEST_F(InstanceTest, AFixedElevationIsReturnedToTheCaller) {
    change([&] {
        family->setElevationFixed(true);
        family->setFixedElevation(7.0);
    });
    // z goes in as 0 and comes back as 7, the fixed elevation, because create() writes through the
    // pointer it is given. The direction has length 2 and is stored with length 1.
    XYZ at(1, 1, 0);
    const XYZ direction(0, 2, 0);
    // This instance is never added to the project, so the Owner has to delete it.
    const Owner<FamilyInstance> instance(FamilyInstance::create(&doc, at.data(), type->getId(), direction.data()));
    ASSERT_TRUE(instance);
    EXPECT_DOUBLE_EQ(at.z, 7.0);
    XYZ stored;
    instance->getRefDir(&stored);
    EXPECT_TRUE(vecAlmostEqual(stored, XYZ(0, 1, 0)));
}

// No level is passed here, so z = 5 is a height in the model. The instance takes the level of its
// wall, at 2, and stores 5 - 2 = 3 as its elevation. Its place on the wall is the distance from
// the start of the line at x = 0, which is 3 for x = 3.
TEST_F(InstanceTest, InstancesInWallsStoreTheirPositionAndHeight) {
    change([&] {
        // The two calls describe one reference: its id, and that the host it stands for is a wall.
        family->addDummyRefId(ElementId(5), ElementId());
        family->addDummyRefTypeId(FamHost::Wall);
    });
    const Level* level = addLevel(2.0);
    VWall* wall = nullptr;
    change([&] {
        const GLine line(XYZ(0, 4, 2), XYZ(10, 4, 2));
        const ElementId wallType = add(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
        wall = makeNewWall(WallClass::Basic, &doc, line, wallType, level->getId(), 3.0);
    });
    const FamilyInstance* instance = place({3, 4, 5}, wall->getId());
    ASSERT_TRUE(instance);
    EXPECT_EQ(instance->getHost(), wall);
    EXPECT_DOUBLE_EQ(instance->getHostParam(), 3.0);
    EXPECT_DOUBLE_EQ(instance->getElevation(), 3.0);
    EXPECT_EQ(instance->getAssocLevel(), level);
    EXPECT_TRUE(claimReport("FamilyElemRef failed to updateRef")) << "the family has no wall in the place of the host";

    // A matching member of another group may deviate by the thickness of the wall, but not in height.
    Trf trf;
    XYZ tolerance;
    bool isHostLike = true;
    // The wall runs along x, so its thickness of 0.3 appears in the tolerance across it, in y. In
    // z there is practically none.
    ASSERT_TRUE(instance->getRegenHelper()->getTrf(&trf, &tolerance.x, &tolerance.y, &tolerance.z, &isHostLike));
    EXPECT_FALSE(isHostLike);
    EXPECT_NEAR(tolerance.y, 0.3, 1e-4);
    EXPECT_LT(tolerance.z, 1e-8);
}

// Origin and direction are stored in the frame of the placement and returned in model coordinates.
TEST_F(InstanceTest, AnInstanceKeepsItsPositionInEveryFrame) {
    const Level* level = addLevel(10.0);
    ElementId slope;  // rises with y
    change([&] {
        // The plane contains the direction (0, 0.6, 0.8) and the point (0, 0, 1), so it rises 4/3
        // for each unit of y. At y = 4 it has reached 1 + 16/3 = 19/3.
        auto* plane = new RefPlane(&doc, ElementId(), ElementId(), {0, 0.6, 0.8}, {0, 0, 1}, {1, 0, 1});
        slope = add(new SketchPlane(&doc, newOnDatumPlaneRef(add(plane)), ElementId()))->getId();
    });
    // On the level, at right angles to the slope, upright on the slope, and on the slope but no
    // longer attached to it.
    enum Frame { OnLevel, OnSlope, UprightOnSlope, Detached };
    for (const Frame frame : {OnLevel, OnSlope, UprightOnSlope, Detached}) {
        SCOPED_TRACE(frame);
        change([&] {
            // Both flags are written in each round, also when they are false, so that a round
            // doesn't inherit them from the one before. They are set before placing because the
            // new instance depends on them.
            family->setWorkPlaneBased(frame != OnLevel);
            family->setIsVertical(frame == UprightOnSlope);
        });
        FamilyInstance* instance = place({0, 0, 0}, frame == OnLevel ? ElementId() : slope, level->getId());
        ASSERT_TRUE(instance);
        EXPECT_EQ(instance->isWorkPlaneBasedInst(), frame != OnLevel);
        XYZ stored, direction;
        // The attachment is set before the origin, since it decides in which frame the origin is
        // stored. A detached instance keeps the plain model height of 12.
        change([&] {
            instance->setWorkPlaneBasedAttached(frame != Detached);
            instance->setInstanceOrigin({3, 4, 12});
            instance->setRefDir({0, 0.6, 0.8});
        });
        EXPECT_TRUE(vecAlmostEqual(originOf(instance), XYZ(3, 4, 12)));
        instance->getRefDir(&direction);
        EXPECT_TRUE(vecAlmostEqual(direction, XYZ(0, 0.6, 0.8)));
        // With true, the stored coordinates are returned without conversion. On the level at 10, a
        // model height of 12 is stored as 2.
        instance->getInstanceOrigin(&stored, true);
        // The point is 17 / 3 vertically above the slope, which is at z = 19 / 3 for y = 4.
        const double height = frame == OnLevel ? 2.0 : frame == UprightOnSlope ? 17.0 / 3 : 12.0;
        // Measured at a right angle, the vertical 17/3 shrinks by the factor 0.6 to 3.4. The sign
        // depends on the side to which the plane's normal points, so only the size is compared.
        if (frame != OnSlope)
            EXPECT_NEAR(stored.z, height, 1e-9);
        else
            EXPECT_NEAR(std::fabs(stored.z), 17.0 / 3 * 0.6, 1e-9) << "at a right angle to the plane";
    }
}

TEST_F(InstanceTest, OnlyCurveDrivenFamiliesCanFollowACurve) {
    // The instances aren't added to the project. The Owner deletes each of them, at the latest at
    // the end of the test.
    const auto alongCurve = [&](StructuralType::Enum structType) {
        return Owner<FamilyInstance>(
            FamilyInstance::create(&doc, new GLine(XYZ(0, 0, 0), XYZ(4, 0, 0)), type->getId(), structType));
    };
    EXPECT_FALSE(alongCurve(StructuralType::NonStructural));
    EXPECT_TRUE(claimReport("called with wrong family"));
    // Curve based is not the same as curve driven: it lets an instance follow a line, but not as a
    // structural beam. The same call as a non-structural instance succeeds below.
    change([&] { family->setCurveBased(true); });
    EXPECT_FALSE(alongCurve(StructuralType::Beam));
    EXPECT_TRUE(claimReport("structural curve-based family"));

    const Owner<FamilyInstance> instance = alongCurve(StructuralType::NonStructural);
    ASSERT_TRUE(instance);
    EXPECT_TRUE(asKindOf<CurveBasedFamInstCurveDriver>(instance->getCurveDriver()));
    ASSERT_EQ(instance->getNumRefs(), 1);
    EXPECT_TRUE(asKindOf<FamilyCurveRef>(instance->getFamilyRef(0)));
    EXPECT_DOUBLE_EQ(instance->getCurveDriver()->getCurve()->approxLength(), 4.0);
    const Owner<FamilyInstance> read = ObjectReader::readSingle<FamilyInstance>(textOf(*instance));
    ASSERT_TRUE(read && read->getCurveDriver());
    // The copy's driver has to point to the copy. Otherwise it would work on the wrong instance,
    // or on none.
    EXPECT_EQ(read->getCurveDriver()->getElement_(), read.get());
}

TEST_F(InstanceTest, ABeamStoresItsSetbacksAndEndReferences) {
    // Placed first, while type is still the furniture type; placeBeam() replaces it.
    const FamilyInstance* post = place({0, 0, 0});
    FamilyInstance* beam = placeBeam({0, 0, 0}, {4, 0, 0});
    // Fetched anew for each check, so that none of them uses a pointer taken before a change or an
    // undo.
    const auto driver = [&] { return beam->getFamInstCurveDriver(); };
    // These are the values before anything is set: a setback of -1, and an end reference that
    // exists but is null.
    EXPECT_EQ(driver()->getStickSetback(1), -1.0);
    EXPECT_TRUE(driver()->getEndRef(1)->isNull());
    change([&] {
        FamInstCurveDriver* writable = beam->getFamInstCurveDriverForWrite();
        writable->setBeamHJustification(beam, BeamHJustification::Left);
        writable->setBeamVJustification(beam, BeamVJustification::Bottom);
        writable->setBeamOrientation(beam, BeamOrientation::Horizontal);
        const IntegerParameterValue fixed(1);
        // The parameter belongs to end 1 alone. The checks below expect 1 there and still 0 at end
        // 0.
        EXPECT_EQ(beam->setParameterValue(STRUCTURAL_BEAM_END_SUPPORT, &fixed), Err_Success);
        writable->setEndRef(beam, 1, Pick(post->getId()));
    });
    const Owner<FamilyInstance> read = ObjectReader::readSingle<FamilyInstance>(textOf(*beam));
    // The same checks run on the beam in the project and on the copy read from its text. The end
    // reference was given only the id of the post, yet the type of the post must be stored with
    // it.
    for (const FamInstCurveDriver* stored : {driver(), read->getFamInstCurveDriver()}) {
        EXPECT_EQ(stored->getBeamHJustification(), BeamHJustification::Left);
        EXPECT_EQ(stored->getBeamVJustification(), BeamVJustification::Bottom);
        EXPECT_EQ(stored->getBeamOrientation(), BeamOrientation::Horizontal);
        EXPECT_EQ(stored->getSupport(0), 0);
        EXPECT_EQ(stored->getSupport(1), 1);
        EXPECT_EQ(stored->getEndRef(1)->getElemId(), post->getId());
        EXPECT_EQ(stored->getEndRefTypeId(1), post->getTypeId());
    }
    // Removing the reference clears the id and the type together, and undo brings the reference
    // back.
    change([&] { EXPECT_EQ(RemoveEndReference(beam->getId(), 1).execute(&doc), Err_Success); });
    EXPECT_TRUE(driver()->getEndRef(1)->isNull());
    EXPECT_FALSE(driver()->getEndRefTypeId(1).isValid());
    EXPECT_TRUE(undo());
    EXPECT_EQ(driver()->getEndRef(1)->getElemId(), post->getId());
    // Ends are numbered 0 and 1. An empty end gives a reference that is null inside, whereas a
    // number out of range gives a null pointer and a report.
    EXPECT_FALSE(driver()->getEndRef(2));
    EXPECT_TRUE(claimReport("Unexpected argument value"));
}

TEST_F(InstanceTest, FramingIsAlignedWithItsLineAndAngle) {
    FamilyInstance* beam = placeBeam({0, 0, 10}, {8, 6, 10});
    // Expects x along the line, z at a right angle to it, and the origin in the middle of the
    // line. The parts are printed because vecAlmostEqual() only tells true or false.
    const auto expectFrame = [&](const XYZ& x, const XYZ& z, const XYZ& origin) {
        const Trf trf = beam->getTrf();
        EXPECT_TRUE(vecAlmostEqual(trf.getX(), x)) << trf.getX().x << ' ' << trf.getX().y << ' ' << trf.getX().z;
        EXPECT_TRUE(vecAlmostEqual(trf.getZ(), z)) << trf.getZ().x << ' ' << trf.getZ().y << ' ' << trf.getZ().z;
        EXPECT_TRUE(vecAlmostEqual(trf.getOrigin(), origin));
    };
    // The line is 10 long, so its direction is (8, 6, 0) / 10 and its middle is (4, 3, 10).
    expectFrame({0.8, 0.6, 0}, {0, 0, 1}, {4, 3, 10});
    change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {0, 6, 10}); });
    expectFrame({0, 1, 0}, {0, 0, 1}, {0, 3, 10});
    const DoubleParameterValue quarter(std::numbers::pi / 2);
    change([&] { EXPECT_EQ(beam->setParameterValue(STRUCTURAL_BEND_DIR_ANGLE, &quarter), Err_Success); });
    EXPECT_DOUBLE_EQ(beam->getParameterValue(STRUCTURAL_BEND_DIR_ANGLE)->asDouble(), std::numbers::pi / 2);
    // A quarter turn leaves x and the origin alone and takes z to the cross product of the old z
    // and x: (0, 0, 1) x (0, 1, 0) = (-1, 0, 0).
    expectFrame({0, 1, 0}, {-1, 0, 0}, {0, 3, 10});
    // Takes back only the angle, as the line was moved in an earlier change. The sloping line
    // below is thus checked without a turn.
    EXPECT_TRUE(undo());
    expectFrame({0, 1, 0}, {0, 0, 1}, {0, 3, 10});
    // The line is 5 long and rises by 3 over 4, so x is (0.8, 0, 0.6). The normal is at a right
    // angle to it in the same vertical plane: -0.6 * 0.8 + 0.8 * 0.6 = 0.
    change([&] { beam->getCurveDriverForWrite()->setLineEnds(beam, {0, 0, 0}, {4, 0, 3}); });
    XYZ normal;
    EXPECT_EQ(beam->getCurveDriver()->getNormal(beam, &normal), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(normal, {-0.6, 0, 0.8})) << "it lies in a plane that slopes like it";
    expectFrame({0.8, 0, 0.6}, normal, {2, 0, 1.5});

    change([&] { beam->getCurveDriverForWrite()->setLineEnds(beam, {0, 0, 0}, {0, 0, 4}); });
    // For a vertical member, up is no longer a direction across the line. The test doesn't fix
    // which one is chosen instead, but reads it and then expects the quarter turn relative to it.
    const XYZ before = beam->getTrf().getZ();
    change([&] { EXPECT_EQ(beam->setParameterValue(STRUCTURAL_BEND_DIR_ANGLE, &quarter), Err_Success); });
    expectFrame({0, 0, 1}, vecCross(before, {0, 0, 1}), {0, 0, 2});
}

TEST_F(InstanceTest, ABeamStoresItsJustificationAndOffsets) {
    const FamilyInstance* other = place({0, 0, 0});
    EXPECT_FALSE(GeomPosUtil::isGeomJustificationEnabledForStructType(other)) << "only framing is positioned";
    FamilyInstance* beam = placeBeam({0, 0, 0}, {4, 0, 0});
    // The lambda below uses the cell without a check for null, so the cell has to exist before the
    // first call.
    change([&] { ASSERT_TRUE(GeomPosUtil::getOrAddGeomPositioningCell(beam)); });
    const auto cell = [&] { return beam->getCells().getUniqueCell<GeomPositioningCell>(); };
    EXPECT_EQ(cell()->getCutback(1), 1.0 / 24.0);
    // Here a wrong end number throws, unlike getEndRef() of the curve driver, which reports it and
    // returns null.
    EXPECT_THROW(cell()->getCutback(2), ArgumentException);

    // While both ends have the same justification, users see a single set of values. Once they differ, end 1 starts
    // with the values of end 0.
    const auto lists = [&](ElementId param) {
        Arr<ElementId> ids;
        cell()->listParams(&ids);
        return ids.contains(param);
    };
    EXPECT_TRUE(lists(Y_OFFSET_VALUE));
    EXPECT_FALSE(lists(END_Y_OFFSET_VALUE));
    const DoubleParameterValue offset(0.5);
    // 9 stands for no vertical justification, so writing it has to throw.
    const IntegerParameterValue independent(YZJustificationOption::Independent), bottom(ZJustification::Bottom),
        nothing(9);
    change([&] {
        GeomPositioningCell* writable = GeomPosUtil::getOrAddGeomPositioningCell(beam);
        // The order matters: the offset is written while both ends still share it, and switching
        // to independent ends then copies it to end 1. That is why end 1 has 0.5 below although
        // its own parameter was never written.
        EXPECT_EQ(writable->setParameterValue_(Y_OFFSET_VALUE, &offset), Err_Success);
        EXPECT_EQ(writable->setParameterValue_(YZ_JUSTIFICATION, &independent), Err_Success);
        EXPECT_EQ(writable->setParameterValue_(END_Z_JUSTIFICATION, &bottom), Err_Success);
        // The refused value must leave the one before it in place, so end 1 is still expected to
        // be Bottom.
        EXPECT_THROW(writable->setParameterValue_(END_Z_JUSTIFICATION, &nothing), ArgumentOutOfRangeException);
        writable->getOffsettingData().setOffsetAtEnd(1, LocationLineOffsetType::Global, XYZ(0, 0, 2), other->getId());
    });
    // After the switch the lists are reversed: the shared parameter is gone and the one for the
    // end has appeared.
    EXPECT_FALSE(lists(Y_OFFSET_VALUE));
    EXPECT_TRUE(lists(END_Y_OFFSET_VALUE));
    const Owner<FamilyInstance> read = ObjectReader::readSingle<FamilyInstance>(textOf(*beam));
    for (const GeomPositioningCell* stored : {cell(), read->getCells().getUniqueCell<GeomPositioningCell>()}) {
        ASSERT_TRUE(stored);
        EXPECT_EQ(stored->getYOffset(1), 0.5);
        // Bottom was written for end 1 only, so end 0 keeps Top.
        EXPECT_EQ(stored->getZJustification(0), ZJustification::Top);
        EXPECT_EQ(stored->getZJustification(1), ZJustification::Bottom);
        EXPECT_EQ(stored->getOffsettingData().getRefElemIdAtEnd(1), other->getId());
    }
}

TEST_F(InstanceTest, ABeamStoresWhatItsEndsAreJoinedTo) {
    const FamilyInstance* chair = place({0, 0, 0});
    // Both are levels, whatever their names. The beam stores just their ids.
    const Level *post = addLevel(0), *other = addLevel(3);
    FamilyInstance* beam = placeBeam({0, 0, 0}, {4, 0, 0});
    change([&] {
        beam->addStructRef(post->getId(), 0);
        // Index 2 is a second place at end 0, not a third end. structRefContains() finds the
        // element at index 0 but not this one.
        beam->addStructRef(other->getId(), 2);
    });
    int end = -1;
    EXPECT_EQ(beam->structRefContains(post->getId(), &end), Err_Success);
    EXPECT_EQ(end, 0);
    EXPECT_EQ(beam->structRefContains(other->getId(), &end), Err_NotFound) << "that is only the second at this end";
    // A null id removes a reference instead of adding one. The first call leaves index 2 alone and
    // the second clears it, although both name index 0.
    change([&] { beam->addStructRef(ElementId(), 0); });
    EXPECT_EQ(beam->getStructRef(2), other->getId());
    change([&] { beam->addStructRef(ElementId(), 0); });
    EXPECT_FALSE(beam->getStructRef(2).isValid());
    // Furniture has no such references at all, which is a different answer from not finding one.
    EXPECT_EQ(chair->structRefContains(post->getId(), &end), Err_NotApplicable);
}

TEST_F(InstanceTest, FramingCanBeFilteredByItsUsage) {
    using Usage = StructuralInstanceUsage;
    FamilyInstance* beam = placeBeam({0, 0, 0}, {4, 0, 0});
    // The usage is edited as a list of choices. For a selected beam it has five entries and no
    // Brace, which matches the last test, where writing Brace to a beam stores Other.
    const auto* uses = asKindOf<ParamDefCombo>(getParamDef(&doc, INSTANCE_STRUCT_USAGE_PARAM));
    ASSERT_TRUE(uses);
    const Arr<ElementId> selected{beam->getId()};
    ComboChoiceList choices;
    uses->getChoiceList(&doc, &selected, &choices);
    EXPECT_EQ(choices.size(), 5);
    EXPECT_FALSE(choices.contains(ParamStorage(int(Usage::Brace))));
    // Only the first entry names std::pair. It fixes the element type to which the braces of the
    // second are converted.
    for (const auto& [usage, text] : {std::pair(Usage::Other, "Other"), {Usage::Rank3, "Main beam"}}) {
        change([&] { beam->setStructUsage(usage); });
        Arr<AString> path;
        beam->getSelectionFilterPath(&path);
        ASSERT_EQ(path.size(), 1);
        EXPECT_EQ(path[0], text);
    }
}

TEST_F(InstanceTest, ASymbolHasLeadersOnlyInItsView) {
    makeType(OST_GenericAnnotation);
    FamilyInstance* symbol = place({0, 0, 0});
    // The symbol belongs to no view yet, so the request for two leaders has no effect.
    change([&] { symbol->setLeadersNumber(2, true, true); });
    EXPECT_FALSE(symbol->hasLeaders());
    change([&] {
        // The view is assigned before the leaders are requested. The level comes from
        // addLevelHere() because a change is already open.
        symbol->setOwnerDBView(add(new DBViewPlan(&doc, ElementId(), addLevelHere(0)->getId())));
        symbol->setLeadersNumber(2, false, true);
    });
    ASSERT_EQ(symbol->getLeaders().size(), 2);
    // The symbol stands at the origin, so a negative x puts the first end to the left of it.
    const XYZ way = symbol->getLeaders()[1]->getEnd() - symbol->getLeaders()[0]->getEnd();
    EXPECT_LT(way.y, 0) << "the second lies below the first";
    EXPECT_LT(symbol->getLeaders()[0]->getEnd().x, 0);
    // -1 isn't counted against the two leaders, which would leave one. It removes them all.
    change([&] { symbol->setLeadersNumber(-1, false, false); });
    EXPECT_FALSE(symbol->hasLeaders());
}

TEST_F(InstanceTest, AnInstanceIsRestoredByUndoAndReopening) {
    FamilyInstance* instance = place({1, 2, 0});
    const std::string placed = textOf(*instance);
    // One change touches a position, a flag and an owned object, so undo and redo have to restore
    // all three together.
    change([&] {
        instance->setInstanceOrigin({5, 6, 0});
        instance->setRoomBounding(false);
        instance->addRef(new FamilyCurveRef(ElementId()));
    });
    const std::string changed = textOf(*instance);
    // If both texts were equal, the comparisons after undo and redo would prove nothing.
    EXPECT_NE(changed, placed);
    ASSERT_TRUE(undo());
    EXPECT_EQ(textOf(*instance), placed);
    ASSERT_TRUE(redo());
    EXPECT_EQ(textOf(*instance), changed);

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    // The id stays the same in the opened document, and the text of the instance must match to the
    // last character.
    const FamilyInstance* read = opened.document->getElementAs<FamilyInstance>(instance->getId());
    ASSERT_TRUE(read);
    EXPECT_EQ(textOf(*read), changed);
    EXPECT_TRUE(asKindOf<FamilyCurveRef>(read->getFamilyRef(0)));
    EXPECT_TRUE(vecAlmostEqual(originOf(read), XYZ(5, 6, 0)));
}

// The file contains all dependencies, including those changed just before saving.
TEST_F(InstanceTest, TheFirstChangeAfterOpeningQueriesNoExtraElements) {
    // Twenty bystanders in a row. If dependencies were missing from the file, they could be asked
    // in vain when the one instance at y = 2 moves.
    for (int i = 0; i < 20; ++i)
        place({1.0 * i, 0, 0});
    const ElementId id = place({0, 2, 0})->getId();
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    const auto countAsked = [&](double x) {
        // The log is created before the transaction and read after the commit, so that it covers
        // the regeneration that the commit runs.
        RegenLog log(opened.document.get());
        Transaction transaction({}, opened.document.get(), AString("Move"));
        opened.document->getElementAs<FamilyInstance>(id)->setInstanceOrigin({x, 2, 0});
        EXPECT_EQ(transaction.commit(), Err_Success);
        return log.getNumAsked();
    };
    // The two calls run from left to right, so first really is the first change after opening. The
    // positions differ, so both calls move the instance.
    const int first = countAsked(5), second = countAsked(6);
    // Shows that the log counts at all; otherwise 0 <= 0 would pass.
    EXPECT_GT(second, 0);
    EXPECT_LE(first, second);
}

TEST_F(InstanceTest, OwnedObjectsPointToTheirInstanceAfterReading) {
    // Doors get a FamInstSpec of their own, which keeps a pointer back to its instance. In a copy
    // read from text, that pointer must lead to the copy.
    makeType(OST_Doors);
    const FamilyInstance* door = place({1, 2, 0});
    ASSERT_TRUE(door->getFamInstSpec());
    EXPECT_EQ(door->getFamInstSpec()->getInst(), door);
    const Owner<FamilyInstance> read = ObjectReader::readSingle<FamilyInstance>(textOf(*door));
    ASSERT_TRUE(read && read->getFamInstSpec());
    EXPECT_EQ(read->getFamInstSpec()->getInst(), read.get());
}

// These atoms are needed to touch the whole instance and to check what a step may touch.
TEST_F(InstanceTest, AnInstanceListsTheAtomsOfAllItsSteps) {
    const Level* level = addLevel(0.0);
    // The steps may differ by category, so four of them are tried, each with a new type.
    for (const ElementId category : {OST_Furniture, OST_Doors, OST_Columns, OST_TitleBlocks}) {
        makeType(category);
        const FamilyInstance* instance = place({1, 2, 0}, ElementId(), level->getId());
        Arr<Atom> atoms;
        instance->getAllAtoms(&atoms);
        Arr<RegenStep*> steps;
        instance->getDetermRegenSteps(&steps);
        // Without a minimum, an empty list would skip the loop and pass.
        EXPECT_GT(steps.size(), 5);
        for (RegenStep* step : steps) {
            EXPECT_TRUE(atoms.contains(step->getAtom())) << step->getAtom().asString().c_str();
            // The caller owns the steps it is given. The check before doesn't leave the loop when
            // it fails, so each step is still deleted.
            delete step;
        }
    }
}

TEST_F(InstanceTest, RequestedValuesAreClearedAfterRegeneration) {
    FamilyInstance* instance = place({1, 2, 0});
    change([&] {
        // Input parameters are a request to the regeneration that ends the change, not lasting
        // data. The two atoms are marked as touched so that there is something to regenerate.
        instance->getInputInstanceParamsForWrite()->addParam(&doc, FURNITURE_WIDTH, 2.0);
        instance->markAtomTouched(AtomType::Appearance);
        instance->markAtomTouched(AtomType::InstanceTransform);
    });
    EXPECT_EQ(instance->getInputInstanceParams().getNumNamedParams(), 0);
}

TEST_F(InstanceTest, AnInstanceDumpShowsItsTypeAndFlips) {
    FamilyInstance* instance = place({1, 2, 0});
    change([&] { instance->flipX(); });
    // Emptied first, so that the text searched below comes from this dump alone.
    ReportSinks::clear();
    instance->dumpElem(dbgOut(), true);
    const std::string text = ReportSinks::getDumpText().c_str();
    EXPECT_NE(text.find("flippedX:1, flippedY:0, isWorkPlaneFlipped:0"), std::string::npos) << text;
    EXPECT_NE(text.find(", Small"), std::string::npos);
    EXPECT_NE(text.find("StructType: NonStructural"), std::string::npos);
}

TEST_F(InstanceTest, AnInstanceIsDeletedWithItsType) {
    // Only the id is kept, because the instance is gone together with its type until undo brings
    // it back.
    const ElementId id = place({1, 2, 0})->getId();
    change([&] { doc.deleteElementAndChildren(type->getId()); });
    EXPECT_EQ(doc.getElement(id), nullptr);
    ASSERT_TRUE(undo());
    EXPECT_NE(doc.getElement(id), nullptr);
}

// In old documents, instances contain user texts, tag positions, and flips that were never set.
TEST_F(InstanceTest, OldInstanceRecordsAreUpgraded) {
    ObjectReader reader(&doc);
    // A record of version 4. Its m_flippedX is 205, neither 0 nor 1, and must be read as false,
    // while the true beside it is kept. The null m_pInstParams must still become a usable, empty
    // set of parameters.
    const Owner<FamilyInstance> instance = reader.read<FamilyInstance>(
        R"({"@class":"FamilyInstance","@v":4,"m_userParams":["oak",""],"m_realSymbolId":7,)"
        R"("m_planTagOrig":[1,2,0],"m_planTagOrigInited":true,"m_flippedX":205,"m_flippedY":true,"m_pInstParams":null})");
    // Has to run before the checks, which look for the old values in their new places: the first
    // user text is now a parameter.
    reader.upgrade();
    const Owner<ParameterValue> text = instance->getParameterValue(ELEMENT_USER_PARAM_FIRST);
    ASSERT_TRUE(text && text->isString());
    EXPECT_EQ(text->asString(), "oak");
    EXPECT_FALSE(instance->flippedX());
    EXPECT_TRUE(instance->flippedY());
    EXPECT_EQ(instance->getInstanceParams().getNumNamedParams(), 0);
    // The tag positions are no longer part of the instance. The upgrade leaves them in notes of
    // the document, found by the id of the instance.
    const FamInstTagOrigins& tags = getUpgradeNotes<TagOriginsByInstance>(&doc)[instance->getId()];
    EXPECT_TRUE(tags.m_planInited);
    EXPECT_DOUBLE_EQ(tags.m_plan.y, 2.0);
}

// Members on two supports rank above them. Braces and members with a free end don't count.
TEST_F(InstanceTest, FramingRanksAboveItsSupports) {
    using Usage = StructuralInstanceUsage;
    change([&] { family->setCrvDriven(true); });
    makeType(OST_StructuralFraming);
    // Unlike placeBeam(), it makes no new type, so all beams share one. They also share one line,
    // since the supports are linked by references and not by position.
    const auto addBeam = [&](Usage::Enum usage) {
        FamilyInstance* beam = nullptr;
        change([&] {
            beam = FamilyInstance::create(&doc, new GLine(XYZ(0, 0, 0), XYZ(4, 0, 0)), type->getId(),
                                          StructuralType::Beam);
            doc.addElement(beam);
            beam->setStructUsage(usage);
        });
        return beam;
    };
    const int usages[] = {2, 3, 4, 5, 6, 7, 8};
    // Row and column are the usages of the two supports, and their order doesn't matter. From 2 to
    // 5 the higher one counts, and two equal ones give one more, up to 5: 2 and 2 give 3, 2 and 4
    // give 4, 5 and 5 stay 5. A 6 or 7 at either end gives 6, and otherwise an 8 gives 8.
    const int expected[7][7] = {{3, 3, 4, 5, 6, 6, 8}, {3, 4, 4, 5, 6, 6, 8}, {4, 4, 5, 5, 6, 6, 8},
                                {5, 5, 5, 5, 6, 6, 8}, {6, 6, 6, 6, 6, 6, 6}, {6, 6, 6, 6, 6, 6, 6},
                                {8, 8, 8, 8, 6, 6, 8}};
    FamilyInstance* beam = addBeam(Usage::Other);
    FamilyInstance* left = addBeam(Usage::Other);
    FamilyInstance* right = addBeam(Usage::Other);
    // Without a support, the reference gets an invalid id, which stands for a free end. It writes
    // to the beam, so it must be called inside a change.
    const auto rest = [&](int end, const FamilyInstance* support) {
        beam->setFamilyRef(end, new StructSetbackFamRef(support ? support->getId() : ElementId(), end));
    };
    change([&] {
        rest(0, left);
        rest(1, right);
    });
    for (int a = 0; a < 7; ++a)
        for (int b = 0; b < 7; ++b) {
            // Only the supports change. The beam's own usage isn't touched, because
            // determineUsage() derives the result from its two references.
            change([&] {
                left->setStructUsage(Usage::Enum(usages[a]));
                right->setStructUsage(Usage::Enum(usages[b]));
            });
            EXPECT_EQ(determineUsage(&doc, beam), expected[a][b]) << usages[a] << " and " << usages[b];
        }
    // The other end still rests on a support, but one free end is enough to give Other.
    change([&] { rest(1, nullptr); });
    EXPECT_EQ(determineUsage(&doc, beam), Usage::Other);
    change([&] { beam->setStructUsage(Usage::Undefined); });
    EXPECT_EQ(beam->getStructUsage(), Usage::Other) << "only dummies may be undefined";

    // Usages that aren't valid for beams are stored as Other. Unsetting the usage of a structural beam has no effect.
    const int written[][2] = {{Usage::Rank4, Usage::Rank4}, {Usage::Unset, Usage::Rank4}, {Usage::Brace, Usage::Other}};
    // The order counts: Unset is written while Rank4 is stored and must leave it there. Each write
    // succeeds, even if the value is replaced or ignored.
    for (const auto& [value, stored] : written) {
        const IntegerParameterValue usage(value);
        change([&] { EXPECT_EQ(beam->setParameterValue(INSTANCE_STRUCT_USAGE_PARAM, &usage), Err_Success); });
        EXPECT_EQ(beam->getStructUsage(), stored) << value;
    }
}

}  // namespace
