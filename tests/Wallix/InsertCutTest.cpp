// What stands in a wall, a floor or another instance is cut out of it, wherever it goes.
#include "Formex/CurveLoop.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/InsertableObj.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/HostInfill.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "tests/Kernova/World.h"
#include "tests/support/TempFile.h"

#include <cmath>

// A block, three wide, four deep and seven high, around its origin. As a door its outline is the cut, else its solid.
class Insert : public InsertableInst {
    A_CLASS(Insert)
public:
    Insert(ADocument* doc, ElementId type, ElementId host) : InsertableInst(doc, type) { m_hostId = host; }
    void addExtraHost(ElementId id) {
        preTouch();
        m_extraHostIds.push_back(id);
    }

protected:
    int getNumComplexCutsFromSymbolImpl() const override { return getNumCutsFromSymbol() > 0 ? 0 : 1; }
    void getComplexCutInfoFromSymbolImpl(int, int* reference, const Geometry** geometry, const Geometry**,
                                         const kvo::Set<int>**, Arr<int>*) const override {
        if (reference)
            *reference = -1;
        if (geometry)
            *geometry = getSymbol()->getGeometry();
    }

private:
    Insert() = default;
};
A_CLASS_DEF(Insert, InsertableInst, A_CREATE)
A_FIELDS(Insert, 1)

namespace {

Owner<CurveLoop> makeRectangle(const XYZ& corner, const XYZ& width, const XYZ& height) {
    const XYZ corners[] = {corner, corner + width, corner + width + height, corner + height};
    Owner<CurveLoop> loop(new CurveLoop);
    for (int i = 0; i < 4; ++i) {
        Owner<GCurve> side(new GLine(corners[i], corners[(i + 1) % 4]));
        side->setTag(i);
        loop->append(std::move(side));
    }
    return loop;
}

}  // namespace

class InsertType : public InsertableObj {
    A_CLASS(InsertType)
public:
    InsertType(ADocument* doc, bool isDoor);

private:
    InsertType() = default;
};

class InsertTypeGStep : public GeomStep {
    A_CLASS(InsertTypeGStep)
public:
    explicit InsertTypeGStep(InsertType* type) : GeomStep(type) {}
    int getGStepType() const override { return GStepType::Element; }
    Err regen(Element* type) override {
        OwnerArr<CurveLoop> loops;
        loops.append(makeRectangle({-1.5, -2, 0}, {3, 0, 0}, {0, 4, 0}));
        Owner<Geometry> solid(new Geometry);
        solid->setGenerator(this);
        extrudeLoops(solid.get(), loops, {0, 0, 1}, 0, 7);
        type->getOrCreateAndAddBaseGRep()->attachSubNode(std::move(solid));
        return Err_Success;
    }

private:
    InsertTypeGStep() = default;
};
A_CLASS_DEF(InsertType, InsertableObj, A_CREATE)
A_FIELDS(InsertType, 1)
A_CLASS_DEF(InsertTypeGStep, GeomStep, A_CREATE)
A_FIELDS(InsertTypeGStep, 1)

InsertType::InsertType(ADocument* doc, bool isDoor) : InsertableObj(doc) {
    getGeomStepsForWrite().addGStep(new InsertTypeGStep(this));
    if (isDoor)
        addCut(makeRectangle({-1.5, 0, 0}, {3, 0, 0}, {0, 0, 7}), {0, 1, 0}, -1);
}

namespace {

struct InsertCutTest : World {
    ElementId wallType;
    VWall* wall = nullptr;
    Insert* insert = nullptr;

    InsertCutTest() {
        change([&] {
            wallType = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            wall = addWall(0);
        });
    }
    VWall* addWall(double y) {
        return makeNewWall(WallClass::Basic, &doc, GLine({0, y, 0}, {20, y, 0}), wallType, addLevel(0)->getId(), 10);
    }
    Insert* addInsert(bool isDoor, Element* host, const XYZ& at) {
        auto* added = draw(new Insert(&doc, draw(new InsertType(&doc, isDoor))->getId(), host->getId()));
        added->setTrf(Trf::translation(at));
        addCut(host, added);
        return added;
    }
    static void addCut(Element* host, const Insert* cutter) {
        ElementId target;
        ASSERT_TRUE(HostHelper::createHelper(host)->canBeCutBy(false, false, false, cutter, &target));
        EXPECT_EQ(target, host->getId());
        host->preTouch();
        host->getGeomStepsForWrite().addGStep(new WallCutoutGStep(host, cutter->getId(), false));
    }
    static const WallCutoutGStepBase* findCut(const Element* host, const Insert* cutter) {
        return WallCutoutGStepBase::findWallCutoutGStepBase(host, cutter->getId(), nullptr, true);
    }
};

TEST_F(InsertCutTest, TheHoleOfADoorGoesWhereTheDoorGoes) {
    const int side = wall->getSideFaceId(0, true);
    change([&] { insert = addInsert(true, wall, {5, 0, 0}); });
    const int step = findCut(wall, insert)->getId();
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    change([&] { move(insert, {5, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    EXPECT_EQ(findCut(wall, insert)->getId(), step);
    EXPECT_TRUE(findCut(wall, insert)->didCutSomething());
    EXPECT_EQ(wall->getSideFaceId(0, true), side);
    EXPECT_NEAR(wall->getSideFace_(0)->getArea(), 200, 1e-9);
    EXPECT_TRUE(wall->getSideFace_(0)->isPntWithinFace({10, 0.25, 3}, 1e-9)) << "a ray through the hole finds the wall";
    {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
        const Owner<ADocument> read = DocumentFile::open(file.path).document;
        const auto* readWall = read->getElementAs<VWall>(wall->getId());
        Transaction transaction({}, read.get(), AString("Move"));
        move(read->getElement(insert->getId()), {-5, 0, 0});
        EXPECT_EQ(transaction.commit(), Err_Success);
        EXPECT_NEAR(volumeOf(readWall), 89.5, 1e-9);
        EXPECT_EQ(findCut(readWall, insert)->getId(), step);
        EXPECT_EQ(readWall->getSideFaceId(0, true), side);
        EXPECT_EQ(readWall->getSideFaceId(1, false), wall->getSideFaceId(1, false));
    }
    change([&] { move(insert, {9.5, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 93, 1e-9) << "a third of the door is beyond the wall";
    change([&] { move(insert, {50, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
    EXPECT_FALSE(findCut(wall, insert)->didCutSomething());
    change([&] { doc.deleteElementAndChildren(insert->getId()); });
    EXPECT_FALSE(WallCutoutGStep::hasWallCutoutGStep(wall));
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
}

TEST_F(InsertCutTest, AVoidCutsAllThatItsInstanceStandsInAndNamesItsFaces) {
    VWall* second = nullptr;
    change([&] {
        insert = addInsert(false, wall, {5, 0, 1});
        second = addWall(1);
        addCut(second, insert);
    });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    EXPECT_NEAR(volumeOf(second), 100, 1e-9) << "it stands in the first wall only";
    change([&] {
        insert->addExtraHost(second->getId());
        findCut(second, insert)->markMyAtomTouched();
    });
    EXPECT_NEAR(volumeOf(second), 89.5, 1e-9);

    int numNamed = 0;
    const auto helper = HostHelper::createHelper(wall);
    for (int i = 0; i < wall->getGeometry()->getNumFaces(); ++i) {
        const GeomRef face(wall->getId(), wall->getGeometry()->getFace(i)->getTag(), -1);
        Owner<GeomRef> onCutter;
        if (helper->getCorrespondingCutterRefFromCutter(findCut(wall, insert), face, &onCutter))
            continue;
        ++numNamed;
        EXPECT_EQ(onCutter->getElementId(), insert->getId());
        EXPECT_TRUE(insert->getSymbol()->getGeometry()->getFaceWithTag(onCutter->getGeomTag()));
    }
    EXPECT_EQ(numNamed, 4);
}

TEST_F(InsertCutTest, FloorsAndInstancesWithSolidsAreCutToo) {
    Floor* floor = nullptr;
    Insert* block = nullptr;
    change([&] {
        floor = Floor::create(&doc, wallType,
                              addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
        insert = addInsert(false, floor, {5, 5, -3});
        block = draw(new Insert(&doc, draw(new InsertType(&doc, false))->getId(), ElementId()));
        CopyGeomToInstGStep::addCopyGeomToInstGStep(block);
        block->setTrf(Trf::translation({5, 5, 0}));
        insert->addExtraHost(block->getId());
        block->getGeomStepsForWrite().addGStep(new WallCutoutGStep(block, insert->getId(), false));
    });
    EXPECT_NEAR(volumeOf(floor), 50 - 3 * 4 * 0.5, 1e-9);
    EXPECT_NEAR(volumeOf(block), 3 * 4 * 3, 1e-9) << "the insert ends four above the level";
}

TEST_F(InsertCutTest, AHostOfWhichNothingWouldBeLeftStaysWhole) {
    change([&] {
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 9, 0}, {1, 9, 0}), wallType, addLevel(0)->getId(), 5);
        insert = addInsert(true, wall, {0.5, 9, 0});
    });
    EXPECT_NEAR(volumeOf(wall), 2.5, 1e-9);
    change([&] { wall->setHeight(6); }, true);  // the user agrees to delete it
    EXPECT_FALSE(WallCutoutGStep::hasWallCutoutGStep(wall));
    EXPECT_NEAR(volumeOf(wall), 3, 1e-9);
}

TEST_F(InsertCutTest, AHostKnowsItsInsertsAndWhichOfThemOverlap) {
    Insert* next = nullptr;
    change([&] {
        insert = addInsert(true, wall, {5, 0, 0});
        next = addInsert(true, wall, {8, 0, 0});
    });
    EXPECT_EQ(wall->findInserts(), (Arr<ElementId>{insert->getId(), next->getId()}));
    int index = -1;
    EXPECT_TRUE(wall->containsInstanceCut_(next->getId(), &index));
    EXPECT_EQ(index, 1);
    EXPECT_FALSE(wall->elementOverlapsInserts(insert->getId())) << "they touch";
    change([&] { move(next, {-0.5, 0, 0}); });
    EXPECT_TRUE(wall->elementOverlapsInserts(insert->getId()));
    Arr<int> top;
    EXPECT_EQ(wall->getTopOrBottomFaces(true, &top), Err_Success);
    EXPECT_EQ(top.size(), 1);
    change([&] { wall->removeAllWallCutoutGSteps_(); });
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
}

TEST_F(InsertCutTest, AnInfillClosesTheHoleOfADemolishedInsert) {
    ElementId phases[2];
    change([&] {
        for (ElementId& phase : phases) {
            phase = draw(new ProjectPhase(&doc, "Phase"))->getId();
            AllProjectPhases::getOrCreate(&doc)->appendPhase(phase);
        }
        wall->setPhaseCreated_(phases[0]);
        insert = addInsert(true, wall, {5, 0, 0});
        insert->setPhaseCreated_(phases[0]);
        EXPECT_EQ(checkAddRemoveInfillDoIfNeeded(wall, insert, &doc), Err_Success);
    });
    EXPECT_FALSE(HostInfill::find(&doc, wall->getId(), insert->getId()));
    change([&] {
        insert->setPhaseDemolished_(phases[1]);
        checkAddRemoveInfillDoIfNeeded(wall, insert, &doc);
        checkAddRemoveInfillDoIfNeeded(wall, insert, &doc);
    });
    const HostInfill* infill = HostInfill::find(&doc, wall->getId(), insert->getId());
    ASSERT_TRUE(infill);
    EXPECT_NEAR(volumeOf(infill), 10.5, 1e-9);
    EXPECT_EQ(infill->getCreatedPhaseId(), phases[1]);
    EXPECT_EQ(infill->getUltimostHost(), wall);
    const auto* side = asKindOf<Face>(infill->getGeometryFromId(infill->getFaceIdForInsert(0)));
    ASSERT_TRUE(side);
    EXPECT_NEAR(side->getArea(), 21, 1e-9);
    const Arr<XYZ> inside{{4, 0, 1}, {6, 0, 6}}, across{{4, 0, 1}, {7, 0, 1}};
    XYZ point;
    EXPECT_EQ(infill->projectInsertPosition({5, 2, 1}, &point, nullptr, &inside), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(point, {5, 0, 1}));
    EXPECT_NE(infill->projectInsertPosition({5, 2, 1}, &point, nullptr, &across), Err_Success);

    change([&] { move(insert, {14.5, 0, 0}); });
    EXPECT_NEAR(volumeOf(infill), 7, 1e-9) << "it follows the insert, as far as the wall goes";
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    EXPECT_NEAR(volumeOf(HostInfill::find(read.get(), wall->getId(), insert->getId())), 7, 1e-9);
    change([&] {
        insert->setPhaseDemolished_(ElementId());
        checkAddRemoveInfillDoIfNeeded(wall, insert, &doc);
    });
    EXPECT_FALSE(HostInfill::find(&doc, wall->getId(), insert->getId()));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(HostInfill::find(&doc, wall->getId(), insert->getId())), 7, 1e-9);
}

TEST_F(InsertCutTest, WhatIsNoPlaceNoLengthAndNoIndexIsRefused) {
    const double nan = std::nan(""), far = 1e9;
    change([&] { insert = addInsert(true, wall, {5, 0, 0}); });
    change([&] {
        for (double bad : {nan, far}) {
            for (Element* element : std::initializer_list<Element*>{wall, insert})
                EXPECT_EQ(element->move(XYZ(bad, 0, 0).data(), nullptr), Err_InvalidInput);
            EXPECT_EQ(wall->setHeight(bad), Err_InvalidInput);
            EXPECT_EQ(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {bad, 0, 0}), Err_InvalidInput);
            CompoundStructure layers = wall->getHostObjAttr()->getCompoundStructure();
            layers.getLayersForWrite()[0].m_width = bad;
            EXPECT_EQ(doc.getElementAs<HostObjAttr>(wallType)->setCompoundStructure(layers), Err_InvalidInput);
        }
        EXPECT_EQ(wall->getSideFaceId(2, true), -1);
        EXPECT_TRUE(claimReport("no side of that index"));
        EXPECT_EQ(wall->getCurveDriver()->getSideJoinInfo(0).numElemsAtJoin(), 0);
        EXPECT_TRUE(claimReport("no side join of that index"));
    });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
}

TEST_F(InsertCutTest, HostsAndTheirCutsComeBackFromAFile) {
    Floor* floor = nullptr;
    ProfileRoof* roof = nullptr;
    change([&] {
        insert = addInsert(true, wall, {5, 0, 0});
        floor = Floor::create(&doc, wallType,
                              addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
        floor->setHeightAboveLevel(1);
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 9}, {20, 0, 9})));
        roof = ProfileRoof::create(&doc, wallType, profile, -1, 2);
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document);
    const ADocument& read = *opened.document;
    const auto* readWall = read.getElementAs<VWall>(wall->getId());
    ASSERT_TRUE(findCut(readWall, insert));
    EXPECT_EQ(findCut(readWall, insert)->getId(), findCut(wall, insert)->getId());
    EXPECT_NEAR(volumeOf(readWall), 89.5, 1e-9);
    double height = 0;
    EXPECT_TRUE(read.getElementAs<Floor>(floor->getId())->getHeightAboveLevel(&height));
    EXPECT_EQ(height, 1);
    EXPECT_NEAR(volumeOf(read.getElement(floor->getId())), 50, 1e-9);
    EXPECT_NEAR(volumeOf(read.getElement(roof->getId())), 20 * 3 * 0.5, 1e-9);
}

}  // namespace
