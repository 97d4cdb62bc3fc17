// Face and edge ids must survive changes, undo and files, so that references remain valid.
#include "StandIns.h"
#include "tests/support/TempFile.h"

#include "Formex/CurveTools.h"
#include "Formex/GeomTableIters.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Pictal/GRep.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

namespace {

// A wall with a height of 10 and corners numbered from 11. Rebuilds its solid completely each time.
class WallStep : public GeomStep {
    A_CLASS(WallStep)
public:
    explicit WallStep(Element* element) : GeomStep(element) {}
    int getGStepType() const override { return GStepType::Element; }
    // Builds the new solid in a Geometry of its own and attaches it even if the extrusion failed,
    // in which case the error is returned for the transaction to handle.
    Err regen(Element* element) override {
        GRep* grep = element->getOrCreateAndAddBaseGRep();
        grep->clear();
        Owner<Geometry> wall(new Geometry);
        // Has to come before the extrusion, so that the new faces and edges are created under this
        // step, whose table the tests use to look up ids.
        wall->setGenerator(this);
        OwnerArr<CurveLoop> loops;
        // Sides take their numbers from their first corner: 11 starts at the first corner, 12 is
        // the end of the wall at full length, and 13 and 14 lead back to the start.
        loops.append(makePolygon(m_corners, 11));
        const Err err = extrudeLoops(wall.get(), loops, {0, 0, 1}, 0, 10);
        grep->attachSubNode(std::move(wall));
        return err;
    }
    Arr<XYZ> m_corners;

private:
    WallStep() = default;
};
A_CLASS_DEF(WallStep, GeomStep, A_CREATE)
A_FIELDS(WallStep, 1, A_F(m_corners))

// A later step, defined by the test.
class StageStep : public GeomStep {
    A_CLASS(StageStep)
public:
    // The list decides the stage in which the step runs, and the function is called each time that
    // stage is regenerated.
    StageStep(Element* element, int list, std::function<Err()> work)
        : GeomStep(element), m_list(list), m_work(std::move(work)) {}
    int getGStepType() const override { return m_list; }
    Err regen(Element*) override { return m_work(); }

private:
    StageStep() = default;
    int m_list = 0;
    // Not among the saved fields, so a step read from a file has no function to call. Documents
    // with this step are for use in memory.
    std::function<Err()> m_work;
};
A_CLASS_DEF(StageStep, GeomStep, A_CREATE)
A_FIELDS(StageStep, 1, A_F(m_list))

Arr<XYZ> corners(double length) { return {{0, 0, 0}, {length, 0, 0}, {length, 0.5, 0}, {0, 0.5, 0}}; }

// Gives short access to an element that it doesn't own. It must not be used after the document is
// gone.
struct Wall {
    Element* element;
    // Step 1 is the WallStep, because addWall adds it first. The cast is unchecked and relies on
    // that order.
    const WallStep* step() const { return static_cast<const WallStep*>(element->getGeomSteps().findGStep(1)); }
    const Geometry& solid() const { return *element->getGeometry(); }
    void build(const Arr<XYZ>& corners) const {
        Transaction transaction({}, element->getDocument(), "build");
        static_cast<WallStep*>(element->getGeomStepsForWrite().findGStepForWrite(1))->m_corners = corners;
        // Changing the corners doesn't by itself request a new solid. The step is marked so that
        // the commit regenerates it.
        step()->markMyAtomTouched();
        EXPECT_EQ(transaction.commit(), Err_Success);
    }
    // Lists the faces first and then the edges, so the index of the first edge is the number of
    // faces. Comparing two lists checks the order as well as the ids.
    std::vector<int> ids() const {
        std::vector<int> found;
        for (int i = 0; i < solid().getNumFaces(); ++i)
            found.push_back(solid().getFace(i)->getTag());
        for (int i = 0; i < solid().getNumEdges(); ++i)
            found.push_back(solid().getEdge(i)->getTag());
        return found;
    }
};

Wall addWall(ADocument& doc) {
    Transaction transaction({}, &doc, "add");
    auto* element = new StandIn(&doc);
    element->hasFinish = true;
    doc.addElement(element);
    auto* step = new WallStep(element);
    step->m_corners = corners(20);
    element->getGeomStepsForWrite().addGStep(step);
    EXPECT_EQ(transaction.commit(), Err_Success);
    return {element};
}

Wall openWall(const DocumentFile::OpenResult& opened, ElementId id) {
    // ASSERT_TRUE can't be used in a function that returns a value. The opened result must outlive
    // the returned Wall, which points into its document.
    EXPECT_TRUE(opened.document) << opened.message.c_str();
    auto* element = opened.document->getElementAs<StandIn>(id);
    element->hasFinish = true;
    return {element};
}

TEST(GeomIds, GeometryIdsSurviveChangesAndSaving) {
    ADocument doc;
    const Wall wall = addWall(doc);
    EXPECT_NEAR(wall.solid().computeVolume(), 100, 1e-9);
    const std::vector<int> ids = wall.ids();
    // A box has 6 faces and 12 edges.
    ASSERT_EQ(ids.size(), 18u);
    for (int id = 0; id < 6; ++id)  // both ends first, followed by the sides in order of the outline
        EXPECT_EQ(ids[id], id);
    EXPECT_EQ(wall.step()->getFaceId(FaceHist(FaceHistoryKind::SweepCap, 1)), 1);
    // The two caps have ids 0 and 1, and the sides follow from 2, so side 13 gets 2 + (13 - 11) =
    // 4.
    EXPECT_EQ(wall.step()->getFaceId(FaceHist(FaceHistoryKind::SweepSide, 13)), 4);
    // The outline keeps its numbers, so every face and edge has the same origin as before and must
    // find its old id, although several have moved.
    wall.build(corners(25));
    EXPECT_EQ(wall.ids(), ids);
    Outline extent;
    ASSERT_TRUE(wall.element->getBBox(&extent));
    EXPECT_EQ(extent.getMax(), XYZ(25, 0.5, 10));

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    const Wall read = openWall(opened, wall.element->getId());
    EXPECT_EQ(read.ids(), ids);
    EXPECT_EQ(read.element->getGeometryFromId(4), read.solid().getFace(4));
    EXPECT_EQ(read.element->getGeometryFromId(99), nullptr);
    EXPECT_EQ(read.element->getGeomGeneratorIdFromId(4), 1);
    EXPECT_EQ(read.element->getGeomGeneratorIdFromId(99), -1);
    FaceHist history;
    ASSERT_TRUE(getFaceHistForId(read.element, 4, &history));
    EXPECT_EQ(history, FaceHist(FaceHistoryKind::SweepSide, 13));
    EXPECT_FALSE(getFaceHistForId(read.element, 99, &history));

    // Remove the third side, then restore it.
    read.build({{0, 0, 0}, {20, 0, 0}, {20, 0.5, 0}});
    int active = 0, known = 0;
    for (ActiveFaceTableIter it(*read.step()); !it.isDone(); it.increment())
        ++active;
    for (FaceTableIter it(*read.step()); !it.isDone(); it.increment())
        ++known;
    // Two caps and three sides are active. The table still knows the missing side, which is how it
    // can get its old id back when the outline is restored.
    EXPECT_EQ(active, 5);
    EXPECT_EQ(known, 6);
    EXPECT_EQ(read.element->getGeometryFromId(5), nullptr);
    read.build(corners(20));
    EXPECT_EQ(read.ids(), ids);
}

// The end of the wall is cut off, but later steps can still find its former position.
TEST(GeomIds, RemovedFaceIsReadableUntilTheElementIsFinished) {
    ADocument doc;
    const Wall wall = addWall(doc);
    const int end = wall.step()->getFaceId(FaceHist(FaceHistoryKind::SweepSide, 12));
    // Only compared with null after the commit, since the face itself may be gone by then.
    // Whatever else is needed from it is copied during regeneration.
    const Face* found = nullptr;
    bool wasActive = true;
    XYZ place;
    auto cut = [&] {
        return trimByPlane(wall.element->getGRepForWrite()->getGeometry(), Plane({1, 0, 0}, {15, 0, 0}));
    };
    // Returns an error if the face can't be found, which would make the commit fail as well.
    auto look = [&]() -> Err {
        found = asKindOf<Face>(wall.element->getGeometryFromId(end));
        wasActive = found && found->isActive();
        return found ? found->evaluateAtCenterOfEnvelope(&place) : Err(Err_NotFound);
    };
    Transaction transaction({}, &doc, "cut");
    // The trimming runs in the Join stage and the lookup in the later Cut stage, so the lookup
    // sees the wall after its end was removed.
    wall.element->getGeomStepsForWrite().addGStep(new StageStep(wall.element, GStepType::Join, cut));
    wall.element->getGeomStepsForWrite().addGStep(new StageStep(wall.element, GStepType::Cut, look));
    ASSERT_EQ(transaction.commit(), Err_Success);
    // The plane at 15 leaves 15 * 0.5 * 10 = 75 of the original 100.
    EXPECT_NEAR(wall.solid().computeVolume(), 75, 1e-9);
    EXPECT_TRUE(found);
    EXPECT_FALSE(wasActive);
    EXPECT_NEAR(place.x, 20, 1e-9);
    EXPECT_EQ(wall.element->getGeometryFromId(end), nullptr);
}

TEST(GeomIds, DamagedIdTableCreatesNoDuplicates) {
    ADocument doc;
    const Wall wall = addWall(doc);
    const std::vector<int> ids = wall.ids();
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Drops the first eight entries of the saved table, leaving it shorter than the range of ids
    // in use. The database object is temporary and is destroyed before the document is opened
    // again.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec(
            "UPDATE elements SET fields = replace(unpack(fields), '\"m_generators\":[1,1,1,1,1,1,1,1,', "
            "'\"m_generators\":[')");
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    const Wall read = openWall(opened, wall.element->getId());
    EXPECT_EQ(read.element->getGeomGeneratorIdFromId(17), 1);
    read.build({{0, 0, 0}, {20, 0, 0}, {20, 0.5, 0}, {10, 0.7, 0}, {0, 0.5, 0}});
    const std::vector<int> more = read.ids();
    // Five corners give 7 faces and 15 edges.
    ASSERT_EQ(more.size(), 22u);
    EXPECT_EQ(std::set<int>(more.begin(), more.end()).size(), more.size());
    // Ids 0 to 17 are taken, so the next free one is 18. Counting from the shortened table instead
    // would hand out ids that existing edges still use.
    EXPECT_EQ(more[6], 18);  // the new side
}

}  // namespace
