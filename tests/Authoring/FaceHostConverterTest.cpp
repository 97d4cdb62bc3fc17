// Converts families drawn for a roof or a wall so that they fit on any face.
#include "Authoring/FaceHostConverter.h"
#include "Authoring/NewFamily.h"
#include "Ductory/ConnectorElem.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/Outline.h"
#include "Pictal/Pick.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "app/house/PlacementTool.h"
#include "tests/Regeneration/LoadedFamily.h"
#include "tests/support/DrawnFamily.h"

namespace {

// A fan 0.2 above a roof that is 0.5 thick, over a 1 x 1 opening for its duct.
struct FaceHostConverterTest : LoadedFamily {
    // Id of the roof the family is drawn for. A successful conversion deletes the roof, so
    // afterwards this id finds no element.
    ElementId roofId;

    // Works in two changes, because the second takes its height and its top face from the geometry
    // of the roof that the first one creates.
    FaceHostConverterTest() {
        family = createFamilyOfCategory(&familyDoc, OST_MechanicalEquipment, false);
        change(&familyDoc, [&] {
            auto* layers = author.draw(new BasicWallType(&familyDoc, 0.5, WallFunction::Exterior));
            // Axis 2 is Z. The roof and its opening share this plane at z = 4, and addSquare()
            // takes their height from its origin.
            const SketchPlane* at4 = author.addSketchPlane(author.addPlane(2, 4));
            Roof* roof = Roof::create(&familyDoc, layers->getId(), addSquare(at4, 5));
            roofId = roof->getId();
            // The host's id and its type are entered together. The tests read them back at index
            // 0.
            family->updateDummyRefIds({roofId});
            family->addDummyRefTypeId(FamHost::Roof);
            EXPECT_TRUE(Opening::create(&familyDoc, roofId, addSquare(at4, 0.5)));
        });
        Outline box;
        familyDoc.getElement(roofId)->getBBox(&box);
        change(&familyDoc, [&] {
            const SketchPlane* top = author.addSketchPlane(author.addPlane(2, box.getMax().z));
            // The fan is 1.4 wide and covers the opening. It stands on the roof's top, so on a
            // floor at 3 it has to end at 3.2.
            ExtrusionElem::create(&familyDoc, addSquare(top, 0.7), 0, 0.2);
            const auto* roof = familyDoc.getElementAs<Roof>(roofId);
            Arr<int> faces;
            EXPECT_EQ(roof->getTopOrBottomFaces(true, &faces), Err_Success);
            // This plane gets its position from a reference to the roof's top face, so the
            // conversion has to carry the connector over when the roof goes.
            const auto* onRoof = author.draw(
                new SketchPlane(&familyDoc, newGeomOnPlaneRef(roof->getGeomRefForGeomTag(faces[0])), ElementId()));
            ConnectorElem::create(&familyDoc, onRoof->getId(), {0, 0, box.getMax().z}, ConnectorDomainType::Hvac);
        });
    }
    // Centred on the origin in X and Y. The height comes from the plane's origin, so the plane has
    // to be horizontal.
    VarSketch* addSquare(const SketchPlane* plane, double half) {
        const double z = plane->getOrigin().z;
        return author.addSketch(plane, {{-half, -half, z}, {half, -half, z}, {half, half, z}, {-half, half, z}});
    }
    // Places a component on a floor 0.3 thick with its top at 3, and checks that it cuts the floor.
    void expectToOpenAFloor(FamilySymbol* type) {
        Drawing drawing(&project);
        Floor* floor = nullptr;
        change(&project, [&] {
            auto* layers = drawing.draw(new BasicWallType(&project, 0.3, WallFunction::Exterior));
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(3));
            floor = Floor::create(&project, layers->getId(),
                                  drawing.addSketch(plane, {{0, 0, 3}, {10, 0, 3}, {10, 8, 3}, {0, 8, 3}}));
        });
        // Measured before the fan is placed: 10 x 8 x 0.3 = 24. The checks below compare with this
        // value.
        const double whole = floor->getGeometry()->computeVolume();
        FamilyInstance* fan = nullptr;
        {
            Arr<int> top;
            ASSERT_EQ(floor->getTopOrBottomFaces(true, &top), Err_Success);
            auto* shown =
                new SketchPlane(&project, newGeomOnPlaneRef(floor->getGeomRefForGeomTag(top[0])), ElementId());
            shown->setTransientBeforeAddingToDocument();
            project.addElement(shown);
            // The click makes one step in the undo history, so the single undo below takes back
            // the fan together with its cut.
            fan = PlacementTool(&project, nullptr, type).click({4, 3, 3}, shown);
        }
        ASSERT_TRUE(fan);
        EXPECT_EQ(fan->getWorkPlaneRefId(), floor->getId());
        // The 1 x 1 opening goes through the whole floor: 1 x 1 x 0.3 = 0.3.
        EXPECT_NEAR(whole - floor->getGeometry()->computeVolume(), 0.3, 1e-9);
        Outline box;
        ASSERT_TRUE(fan->getBBox(&box));
        EXPECT_NEAR(box.getMax().z, 3.2, 1e-9);
        EXPECT_NEAR(box.getCenter().x, 4, 1e-9);
        XYZ duct;
        ASSERT_TRUE(fan->getConnectorManager());
        // The connector sat in the middle of the roof's top, above the origin, so it has to land
        // on the clicked point.
        EXPECT_EQ(fan->getConnectorManager()->getAt(0)->getOrigin(&duct), Err_Success);
        EXPECT_LT(vecDist(duct, {4, 3, 3}), 1e-9);

        ASSERT_TRUE(project.getTransactions().undo());
        EXPECT_NEAR(floor->getGeometry()->computeVolume(), whole, 1e-9);
        ASSERT_TRUE(project.getTransactions().redo());
        EXPECT_NEAR(whole - floor->getGeometry()->computeVolume(), 0.3, 1e-9);
        const TempFile saved;
        ASSERT_EQ(DocumentFile::saveAs(&project, saved.path), Err_Success);
        const Owner<ADocument> opened = DocumentFile::open(saved.path).document;
        ASSERT_TRUE(opened);
        EXPECT_NEAR(whole - opened->getElement(floor->getId())->getGeometry()->computeVolume(), 0.3, 1e-9);
    }
};

// Converts in the family document and loads the result into a project afterwards, where it has to
// cut a floor instead of a roof.
TEST_F(FaceHostConverterTest, AConvertedRoofFanFitsOnAFloor) {
    ASSERT_TRUE(FamilyUtils::familyCanConvertToFaceHostBased(&familyDoc, family->getId()));
    change(&familyDoc,
           [&] { EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased(&familyDoc, family->getId()), Err_Success); });
    EXPECT_FALSE(familyDoc.getElement(roofId));
    EXPECT_EQ(family->getHostType(0), FamHost::WorkPlane);
    EXPECT_TRUE(family->isWorkPlaneBased());
    change(&familyDoc, [&] {
        EXPECT_EQ(deletePicks(&familyDoc, {Pick(family->getDummyRefId(0))}), Err_Forbidden) << "all stands on it";
    });
    // A converted family has no roof left to replace. This function answers with an error code,
    // while the one without the underscore throws, as ALoadedFamilyCanBeConvertedInTheProject
    // shows.
    change(&familyDoc, [&] {
        EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased_(&familyDoc, family->getId()), Err_NotApplicable);
    });
    expectToOpenAFloor(load().begin()->second);
}

// The dimension refers to the top face of the roof, which the conversion deletes. It must live on
// as the same object with the same value, now measured to the replacement.
TEST_F(FaceHostConverterTest, DimensionsAreTransferredToTheRoofsReplacement) {
    const LinearConstraint* height = nullptr;
    change(&familyDoc, [&] {
        const auto* roof = familyDoc.getElementAs<Roof>(roofId);
        Arr<int> top;
        EXPECT_EQ(roof->getTopOrBottomFaces(true, &top), Err_Success);
        height = LinearConstraint::create(&familyDoc,
                                          {Drawing::refTo(author.addPlane(2, 3)), roof->getGeomRefForGeomTag(top[0])},
                                          {0, 0, 1}, {0, 1, 0}, ElementId());
    });
    ASSERT_TRUE(height);
    const ElementId id = height->getId();
    const double before = author.valueOf(height);
    EXPECT_GT(before, 0.9);
    change(&familyDoc,
           [&] { EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased_(&familyDoc, family->getId()), Err_Success); });
    ASSERT_FALSE(familyDoc.getElement(roofId));
    ASSERT_EQ(familyDoc.getElement(id), height);
    EXPECT_NEAR(author.valueOf(height), before, 1e-9);
}

// The project keeps the content of a loaded family in a separate document.
TEST_F(FaceHostConverterTest, ALoadedFamilyCanBeConvertedInTheProject) {
    FamilySymbol* type = load().begin()->second;
    const ElementId id = type->getSymbolFamilyId();
    ASSERT_TRUE(type->getSymbolFamily()->getFamilyDocument());
    change(&project, [&] { EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased(&project, id), Err_Success); });
    EXPECT_TRUE(type->getSymbolFamily()->isWorkPlaneBased());
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_EQ(type->getSymbolFamily()->getHostType(0), FamHost::Roof);
    ASSERT_TRUE(project.getTransactions().redo());
    // Runs on the state after the redo, so the redo has to bring back the converted content and
    // not just the host type.
    expectToOpenAFloor(type);
    EXPECT_THROW(FamilyUtils::convertFamilyToFaceHostBased(&project, id), ArgumentException);
}

// The box that replaces the roof has no matching face for its slanted edge.
TEST_F(FaceHostConverterTest, AFailedConversionLeavesTheFamilyUnchanged) {
    const auto* roof = familyDoc.getElementAs<Roof>(roofId);
    change(&familyDoc, [&] {
        // Curve 1 runs from (5, -5) to (5, 5). With its end at (4, 5) it is slanted.
        CurveElem* edge = roof->getSketch()->getCurveElem(1);
        edge->getCurveDriverForWrite()->setLineEnd(edge, 1, {4, 5, 4});
    });
    // Needs a change of its own, since it searches the faces that the moved edge has produced.
    change(&familyDoc, [&] {
        for (int i = 0; i < roof->getGeometry()->getNumFaces(); ++i) {
            const Face* face = roof->getGeometry()->getFace(i);
            XYZ point, normal;
            face->evaluateAtCenterOfEnvelope(&point, &normal);
            // Faces that point along Y or Z have a normal.x of 0, those along X have 1 or -1. The
            // slanted one has about 0.995, as its edge goes 10 in Y and 1 in X.
            if (almostEqual(normal.x, 0.0) || almostEqual(std::abs(normal.x), 1.0))
                continue;
            // Something has to refer to the slanted face, so that the conversion needs a
            // counterpart for it.
            const auto* plane = author.draw(new SketchPlane(
                &familyDoc, newGeomOnPlaneRef(roof->getGeomRefForGeomTag(face->getTag())), ElementId()));
            // The cross product of up and the normal is horizontal and lies in the face, so the
            // four points form a 0.1 x 0.1 square on it.
            const XYZ along = 0.1 * vecCross({0, 0, 1}, normal), up(0, 0, 0.1);
            ExtrusionElem::create(
                &familyDoc, author.addSketch(plane, {point, point + along, point + along + up, point + up}), 0, 0.1);
            break;
        }
    });
    FamilySymbol* type = load().begin()->second;
    const auto expectRefused = [](ADocument* doc, const Family* each) {
        // Compared after both trials, so a left-over box or a lost roof would show. The second
        // trial proves that the first left nothing behind that changes the result.
        const auto ids = doc->getAllElementIds();
        for (int trial = 0; trial < 2; ++trial) {
            change(doc,
                   [&] { EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased_(doc, each->getId()), Err_Failure); });
            EXPECT_TRUE(claimReport("convertFamilyToFaceHostBased: couldn't find matching face on extrusion."));
            EXPECT_EQ(each->getHostType(0), FamHost::Roof);
            EXPECT_FALSE(each->isWorkPlaneBased());
            EXPECT_EQ(doc->getAllElementIds(), ids);
        }
    };
    expectRefused(&familyDoc, family);
    expectRefused(&project, type->getSymbolFamily());
}

// A window 1 wide and 1.2 high with its pane, drawn in the wall of its template.
struct ConvertedWindowTest : LoadedFamily {
    // Draws into the host that the new family already has at index 0, where the roof fixture has
    // to add its own.
    ConvertedWindowTest() {
        family = createFamilyOfCategory(&familyDoc, OST_Windows, false);
        change(&familyDoc, [&] {
            const SketchPlane* middle = author.addSketchPlane(author.addPlane(1, 0));
            const auto drawPane = [&] {
                return author.addSketch(middle, {{-0.5, 0, 0.9}, {0.5, 0, 0.9}, {0.5, 0, 2.1}, {-0.5, 0, 2.1}});
            };
            EXPECT_TRUE(Opening::create(&familyDoc, family->getDummyRefId(0), drawPane()));
            ExtrusionElem::create(&familyDoc, drawPane(), 0, 0.02);
        });
    }
};

// The vent is hosted by the wall that the conversion would replace, so the conversion has to stop
// and leave the host type as it was.
TEST_F(ConvertedWindowTest, AWindowWithAHostedPartCannotBeConverted) {
    const FamilySymbol* vent = loadDrawnFamily(&familyDoc, "Vent", OST_Windows, [](ADocument* drawn) {
        Drawing drawing(drawn);
        const SketchPlane* middle = drawing.addSketchPlane(drawing.addPlane(1, 0));
        ExtrusionElem::create(drawn, drawing.addSketch(middle, {{0, 0, 0}, {0.1, 0, 0}, {0.1, 0, 0.1}}), 0, 0.1);
    });
    change(&familyDoc, [&] {
        // At x = 1.5 the vent stands in the solid part of the wall, beside the opening that ends
        // at 0.5.
        EXPECT_TRUE(author.place(vent, {1.5, 0, 1}, familyDoc.getElement(family->getDummyRefId(0)))) << author.reason;
    });
    change(&familyDoc,
           [&] { EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased_(&familyDoc, family->getId()), Err_Failure); });
    EXPECT_TRUE(claimReport("convertFamilyToFaceHostBased: the host contains a nested component."));
    EXPECT_EQ(family->getHostType(0), FamHost::Wall);
}

TEST_F(ConvertedWindowTest, ConvertedWindowsKeepTheirTypesAndCutTheirWall) {
    const auto types = load();
    FamilySymbol* type = types.begin()->second;
    const Family* loaded = type->getSymbolFamily();
    change(&project,
           [&] { EXPECT_EQ(FamilyUtils::convertFamilyToFaceHostBased_(&project, loaded->getId()), Err_Success); });
    EXPECT_EQ(loaded->getHostType(0), FamHost::WorkPlane);
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_EQ(loaded->getHostType(0), FamHost::Wall);
    EXPECT_FALSE(loaded->isWorkPlaneBased());
    ASSERT_TRUE(project.getTransactions().redo());
    // The conversion must change the family itself. A type that was moved to a new family would
    // fail here.
    for (const auto& [name, each] : types)
        EXPECT_EQ(each->getSymbolFamily(), loaded) << name;

    Drawing drawing(&project);
    const VWall* wall = nullptr;
    change(&project, [&] {
        const auto* layers = drawing.draw(new BasicWallType(&project, 0.3, WallFunction::Exterior));
        wall = makeNewWall(WallClass::Basic, &project, GLine({0, 0, 0}, {10, 0, 0}), layers->getId(),
                           drawing.addLevel(0)->getId(), 3.0);
    });
    const double whole = wall->getGeometry()->computeVolume();
    // The click below takes its y from this plane, so the test needs no assumption on where the
    // wall's side lies.
    auto* face = new SketchPlane(
        &project, newGeomOnPlaneRef(wall->getGeomRefForGeomTag(wall->getSideFace_(0)->getTag())), ElementId());
    face->setTransientBeforeAddingToDocument();
    project.addElement(face);
    const FamilyInstance* window = PlacementTool(&project, nullptr, type).click({4, face->getOrigin().y, 1.5}, face);
    ASSERT_TRUE(window);
    EXPECT_EQ(window->getWorkPlaneRefId(), wall->getId());
    // 1 wide x 1.2 high x 0.3 thick = 0.36, so the opening has to go through the whole wall.
    EXPECT_NEAR(whole - wall->getGeometry()->computeVolume(), 0.36, 1e-9);
    const TempFile saved;
    ASSERT_EQ(DocumentFile::saveAs(&project, saved.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(saved.path).document;
    ASSERT_TRUE(opened);
    EXPECT_NEAR(whole - opened->getElement(wall->getId())->getGeometry()->computeVolume(), 0.36, 1e-9);
}

}  // namespace
