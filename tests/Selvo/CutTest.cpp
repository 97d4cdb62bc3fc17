/*
 * Cuts small models with GRepCutVisitor::cutGRep and compares what is left with values that can be
 * worked out by hand. Each test fills a GRep with solids, curves or an instance, hands it to the
 * cut with a plane or box cutter and a face finisher, and measures what the returned GRep holds.
 * The source GRep must stay as it was, since several tests cut the same one repeatedly. Where
 * nothing is left, the result can be null.
 */
#include "../Formex/Samples.h"

#include "Formex/GenericFaceFinisherBase.h"
#include "Pictal/GControl.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GPolyCurve.h"
#include "Pictal/GRep.h"
#include "Selvo/GRepCutVisitor.h"

namespace {
// Keeps the faces without owning them: they belong to the cut result, which must outlive their
// use. A clone copies the list and then records on its own.
struct CountingFinisher : GenericFaceFinisherBase {
    std::vector<const GFace*> faces;
    void finishFace(const Element*, Geometry*, GFace* face) override { faces.push_back(face); }
    GenericFaceFinisherBase* clone() const override { return new CountingFinisher(*this); }
};
}  // namespace

TEST(ViewCut, CutWallHasOneFaceWithSeveralOutlines) {
    GRep grep;
    // The wall has a volume of 100. The openings take 3 x 4 x 0.5 = 6 and, as the second one
    // starts below the wall, 3 x 7 x 0.5 = 10.5, which leaves 83.5.
    Owner<Geometry> wall = box({0, 0, 0}, {20, 0.5, 10});
    for (const Owner<Geometry>& opening : {box({4, -1, 3}, {7, 2, 7}), box({10, -1, -1}, {13, 2, 7})})
        ASSERT_EQ(booleanSolidsCopySecondOperand(wall.get(), *opening, BooleanOperation::Difference), 0);
    grep.attachSubNode(std::move(wall));
    grep.attachSubNode(GLine({0, 0, 0}, {0, 0, 8}).copy());
    CountingFinisher finisher;
    Owner<GRep> cut =
        GRepCutVisitor::cutGRep(nullptr, PlaneCutter(Plane({0, 0, 1}, {0, 0, 5})), finisher, &grep, nullptr);
    ASSERT_TRUE(cut);
    // The lower half has 50, less 3 x 2 x 0.5 = 3 and 3 x 5 x 0.5 = 7.5 for the openings.
    EXPECT_NEAR(cut->getGeometry()->computeVolume(), 39.5, 1e-7);
    ASSERT_EQ(finisher.faces.size(), 1u);
    const Face* face = cut->getGeometry()->getFaceWithTag(-9999);
    ASSERT_EQ(face, finisher.faces[0]);
    // At height 5 the openings leave the stretches 0 to 4, 7 to 10 and 13 to 20, so this one face
    // has three outlines and an area of 14 x 0.5.
    EXPECT_NEAR(face->getArea(), 7, 1e-7);
    Arr<const EdgeLoop*> outer;
    face->getOuterLoops(&outer);
    EXPECT_EQ(outer.size(), 3);
    EXPECT_TRUE(outer[0]->getEdge(0)->getOtherFace(face));
    EXPECT_NEAR(static_cast<const GCurve*>(cut->getSubNode(1))->approxLength(), 5, 1e-9);
    EXPECT_NEAR(grep.getGeometry()->computeVolume(), 83.5, 1e-7);

    // With a depth of 2, there are two cuts.
    CountingFinisher both;
    // The slice from 3 to 5 has a volume of 20, less 3 for each opening.
    cut = GRepCutVisitor::cutGRep(nullptr, PlaneCutter(Plane({0, 0, 1}, {0, 0, 5}), 2), both, &grep, nullptr);
    EXPECT_NEAR(cut->getGeometry()->computeVolume(), 14, 1e-7);
    ASSERT_EQ(both.faces.size(), 2u);
    EXPECT_EQ(both.faces[1]->getTag(), -10000);
    EXPECT_NEAR(static_cast<const GCurve*>(cut->getSubNode(1))->approxLength(), 2, 1e-9);
}

TEST(ViewCut, PolyCurveIsCutAtThePlane) {
    GRep grep;
    Owner<GPolyCurve> outline(new GPolyCurve);
    const XYZ corners[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
    // Three sides of a square, open at x = 0. The plane at x = 3 removes the far side and leaves
    // two separate pieces.
    for (int i = 0; i < 3; ++i)
        outline->append(GLine(corners[i], corners[i + 1]).copy());
    grep.attachSubNode(std::move(outline));
    DummyFaceFinisher finisher;
    Owner<GRep> cut =
        GRepCutVisitor::cutGRep(nullptr, PlaneCutter(Plane({1, 0, 0}, {3, 0, 0})), finisher, &grep, nullptr);
    ASSERT_TRUE(cut);
    ASSERT_EQ(cut->numSubNodes(), 2);
    for (int i = 0; i < 2; ++i) {
        Outline extent;
        cut->getSubNode(i)->addToBBox(&extent);
        EXPECT_NEAR(extent.getMax().x, 3, 1e-9);
        EXPECT_NEAR(static_cast<const GCurve*>(cut->getSubNode(i))->approxLength(), 3, 1e-9);
    }
}

// A vertical circle of radius 1 with its centre at height 5, next to a control, which has no extent.
TEST(ViewCut, CurvesAreCutWhereTheyCrossThePlane) {
    GRep grep;
    grep.attachSubNode(Owner<GNode>(new GFlipControl({0, 0, 0}, {1, 0, 0}, ElementId(), 1)));
    grep.attachSubNode(GArc({0, 0, 5}, {1, 0, 0}, {0, 0, 1}, 1, 0, 2 * pi).copy());
    // The circle reaches from 4 to 6, so a plane at 6 only touches it. At 4.5, the arc below spans
    // 60 degrees on either side of the lowest point. At 3 the control alone isn't enough for a
    // result.
    const struct {
        double height;
        std::vector<double> lengths;
    } cases[] = {{7, {2 * pi}}, {6, {2 * pi}}, {5, {pi}}, {4.5, {2 * pi / 3}}, {3, {}}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.height);
        DummyFaceFinisher finisher;
        Owner<GRep> cut = GRepCutVisitor::cutGRep(nullptr, PlaneCutter(Plane({0, 0, 1}, {0, 0, test.height})), finisher,
                                                  &grep, nullptr);
        ASSERT_EQ(bool(cut), !test.lengths.empty());
        std::vector<double> lengths;
        // Sub node 0 is the control.
        for (int i = 1; cut && i < cut->numSubNodes(); ++i)
            lengths.push_back(static_cast<const GCurve*>(cut->getSubNode(i))->approxLength());
        ASSERT_EQ(lengths.size(), test.lengths.size());
        for (std::size_t i = 0; i < lengths.size(); ++i)
            EXPECT_NEAR(lengths[i], test.lengths[i], 1e-9);
    }
}

TEST(ViewCut, InstanceIsCutInItsTypesCoordinates) {
    // Being static, it can be used by the lambda without a capture. It is cleared because it keeps
    // its contents if the test is repeated.
    static GRep s_type;
    s_type.clear();
    s_type.attachSubNode(box({0, 0, 0}, {2, 2, 2}));
    GInstance::setFindGRep([](const ADocument*, ElementId, const DBView*) -> const GRep* { return &s_type; });
    Trf turn;
    turn.setToRotation({0, 0, 1}, pi / 2);
    GRep grep;
    grep.attachSubNode(
        Owner<GNode>(new GInstance(InstanceInfo(nullptr, ElementId(3), Trf::translation({10, 0, 0}) * turn))));
    Outline extent;
    grep.getBBox(&extent);
    // The quarter turn puts the box at x = -2 to 0, and the shift at 8 to 10. A limit of 9 halves
    // its volume of 8.
    const struct {
        double limit;
        int position;
        double volume;
    } cases[] = {{9, 0, 4}, {20, 1, 8}, {5, -1, 0}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.limit);
        BoxCutter cutter(Outline({-100, -100, -100}, {test.limit, 100, 100}));
        EXPECT_EQ(cutter.getPosition(extent), test.position);
        DummyFaceFinisher finisher;
        Owner<GRep> cut = GRepCutVisitor::cutGRep(nullptr, cutter, finisher, &grep, nullptr);
        Arr<const Geometry*> solids;
        parseForGeometry(cut.get(), GFilterTestData(), &solids);
        double volume = 0;
        for (const Geometry* solid : solids)
            volume += solid->computeVolume();
        EXPECT_NEAR(volume, test.volume, 1e-9);
    }
    GInstance::setFindGRep(nullptr);
}
