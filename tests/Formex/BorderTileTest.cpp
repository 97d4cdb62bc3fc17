// The sequence of operations with which panels at the border of a divided face are trimmed. After three operations,
// each face and edge must still have its history. tests/Adaptive/TerraceTest.cpp trims real panels.
#include "Formex/CurveTools.h"
#include "Formex/FaceTools.h"
#include "Samples.h"

namespace {
// The host face clipped by the tile's box, with ids of the work geometry.
Face* trimToBox(const Face& host, const Envelope& tile, Geometry* work) {
    Face* face = work->acquireFace(host.standAloneCopy(work));
    Geometry tileBox;
    tileBox.setGenerator(work->getGenerator());
    const EdgeHist sides[4] = {{EdgeHistoryKind::EnvelopeEdge, 0},
                               {EdgeHistoryKind::EnvelopeEdge, 1},
                               {EdgeHistoryKind::EnvelopeEdge, 2},
                               {EdgeHistoryKind::EnvelopeEdge, 3}};
    EXPECT_TRUE(makeFaceForEnvelope(&tileBox, Plane({0, 0, 1}, XYZ(0, 0, -1)), tile,
                                    FaceHist(FaceHistoryKind::EnvelopeFace, -1), sides));
    EXPECT_EQ(extrudeOpenShell(&tileBox, {0, 0, 1}, 2), 0);
    EXPECT_EQ(booleanSolidsCopySecondOperand(work, tileBox, BooleanOperation::Intersection), 0);
    return face;
}

// The face's outline, each curve tagged with its edge.
OwnerArr<CurveLoop> outlineOf(const Face& face) {
    OwnerArr<CurveLoop> loops;
    Arr<const EdgeLoop*> outer;
    face.getOuterLoops(&outer);
    for (const EdgeLoop* edges : outer) {
        Owner<CurveLoop> loop(new CurveLoop);
        for (const EdgeUse& use : edges->getUses())
            loop->append(use.edge->convertToCrv(&face));
        EXPECT_TRUE(loop->flipCurvesToMakeContinuous());
        loops.append(std::move(loop));
    }
    return loops;
}

// Side faces created from edges that the host face had before the tile clipped it.
Arr<Face*> borderFacesOf(const Geometry& cutter, const GeomGenerator& work) {
    Arr<Face*> border;
    for (int i = 0; i < cutter.getNumFaces(); ++i) {
        FaceHist side;
        EXPECT_TRUE(cutter.getGenerator()->getFaceHistForId(cutter.getFace(i)->getTag(), &side));
        if (side.getType() != FaceHistoryKind::SideFace)
            continue;
        EdgeHist foot, outline, edge;
        EXPECT_TRUE(cutter.getGenerator()->getEdgeHistForId(side[1], &foot));
        EXPECT_EQ(foot.getType(), EdgeHistoryKind::BaseEdge);
        EXPECT_TRUE(work.getEdgeHistForId(foot[1], &outline));
        EXPECT_EQ(outline.getType(), EdgeHistoryKind::EdgeOnCurve);
        EXPECT_TRUE(work.getEdgeHistForId(outline[1], &edge));
        if (edge.getType() != EdgeHistoryKind::FaceMeeting)
            border.push_back(cutter.getFace(i));
    }
    return border;
}
}  // namespace

TEST(BorderTile, PanelsAreTrimmedToTheBorderOfTheirFace) {
    LocalGeomGenerator hostIds, workIds, cutterIds;
    Geometry host, work, cutter;
    host.setGenerator(&hostIds);
    work.setGenerator(&workIds);
    cutter.setGenerator(&cutterIds);
    ASSERT_TRUE(host.addFace(Plane({0, 0, 1}, XYZ()), *rectangle(0, 0, 8, 7)));
    Envelope tile;  // x from 0 to 4 and y from 4 to 8, with a margin of 0.2
    tile.updateEnvelopeForPnt(Plane({0, 0, 1}, XYZ()).toUV({-0.2, 3.8, 0}));
    tile.updateEnvelopeForPnt(Plane({0, 0, 1}, XYZ()).toUV({4.2, 8.2, 0}));

    const Face* trimmed = trimToBox(*host.getFace(0), tile, &work);
    ASSERT_TRUE(trimmed->isActive());
    EXPECT_NEAR(trimmed->getArea(), 4.2 * 3.2, 1e-9);
    OwnerArr<CurveLoop> outline = outlineOf(*trimmed);
    ASSERT_EQ(checkAndFlipCurveLoops(&outline, {0, 0, 1}), 0);
    const FaceHist bottomHistory(FaceHistoryKind::FaceOnLoops, trimmed->getTag());
    for (CurveLoop* loop : outline)
        loop->transform(Trf::translation({0, 0, -1}));
    const Face* bottom = work.addFace(Plane({0, 0, 1}, XYZ(0, 0, -1)), outline, &bottomHistory);
    ASSERT_TRUE(bottom);
    ASSERT_EQ(thickenFace(&cutter, *bottom, 0, 3, FaceHistoryKind::CopiedFace, FaceHistoryKind::CapFace), 0);

    const Arr<Face*> border = borderFacesOf(cutter, workIds);
    ASSERT_EQ(border.size(), 2);
    ASSERT_EQ(offsetFaces(&cutter, border, 1.0 / 6), 0);  // so that panel and cutter don't share faces
    Owner<Geometry> panel = box({0, 4, 0}, {4, 8, 0.5});
    ASSERT_EQ(booleanSolidsCopySecondOperand(panel.get(), cutter, BooleanOperation::Intersection), 0);
    EXPECT_NEAR(panel->computeVolume(), 6.3333, 1e-4);
}
