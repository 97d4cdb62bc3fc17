// The parts of the model that views show.
#include "Formex/GenericFaceFinisherBase.h"
#include "Pictal/GFace.h"
#include "Pictal/GRep.h"
#include "Selvo/GRepCutVisitor.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "TovelDB/Views/Viewer.h"
#include "World.h"
#include "tests/support/Phases.h"

namespace {

// Cuts one box-shaped chair with the cutters of plan, section and 3D views and measures the volume
// that is left, then checks phases and sketch planes on the same model. The fixture draws the
// chair and a plan, and volumeIn joins a view's cutter, a face finisher and the chair's GRep. A
// finisher handed to volumeIn gives cut faces a pattern and counts its successes. Views are set up
// inside change() and examined after it has committed.
struct FillingFinisher : GenericFaceFinisherBase {
    explicit FillingFinisher(ADocument* doc, ElementId material) : m_doc(doc), m_material(material) {}
    void finishFace(const Element*, Geometry*, GFace* face) override {
        ElementId pattern;
        int color = 0;
        // The order matters: the first call fills in pattern and color, which the second one
        // applies and the third compares. A failure ends the chain and adds 0, so m_filled grows
        // by 1 only for a face that really carries the material's pattern.
        m_filled += getCutPatternIdAndColor(m_doc, m_material, &pattern, &color) &&
                    applyFillPattern(face, m_doc, pattern, color, OST_FillPatterns) == Err_Success &&
                    face->getFilling()->getPatternId() == pattern;
    }
    // The clone starts with the current count but goes on counting alone, so faces that a clone
    // finishes do not show in this object's m_filled.
    GenericFaceFinisherBase* clone() const override { return new FillingFinisher(*this); }
    ADocument* m_doc;
    ElementId m_material;
    int m_filled = 0;
};

// The chair is a box of 2 x 2 x 2 on the floor.
struct ViewGraphicsTest : World {
    ViewGraphicsTest() {
        // The level must come first, because the sketch plane is made from it and the plan takes
        // its id.
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            floor = addLevel(0);
            // The square of 2 x 2 is extruded from 0 to 2, so the uncut volume is 8. The expected
            // volumes below are parts of it.
            chair = ExtrusionElem::create(
                &doc, addSketch(addSketchPlane(floor), {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}), 0, 2);
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        });
    }
    // The view must have a cutter, because it is dereferenced without a check. A 3D view has none
    // until its box is set.
    double volumeIn(const DBView& view, GenericFaceFinisherBase* finisher = nullptr) {
        DummyFaceFinisher plain;
        // The finisher is passed by reference, so its count can be read by the caller afterwards.
        // An empty result means that nothing is left, which counts as volume 0.
        const Owner<GRep> cut = GRepCutVisitor::cutGRep(chair, *view.getConstCutter(), finisher ? *finisher : plain,
                                                        chair->getGRep(), &view);
        return cut ? cut->getGeometry()->computeVolume() : 0;
    }
    Level* floor = nullptr;
    ExtrusionElem* chair = nullptr;
    DBViewPlan* plan = nullptr;
};

// In the rows with a gap, the plane only touches the chair, which is inexact for round things.
TEST_F(ViewGraphicsTest, PlansCutElementsAndDrawThoseBelowTheirPlane) {
    constexpr double kGap = 1e-12;
    // Offsets are measured from the level at 0. A cut at 1 keeps the lower half, 2 x 2 x 1 = 4. At
    // 3 it passes above the chair and keeps 8, and at -1 it runs below and keeps nothing. With a
    // cut at 6 and a bottom at 4, the chair is under the range: a depth of 1 reaches into it,
    // while a depth of 3 ends above its top at 2.
    struct Row {
        double cut, bottom, depth;
        int condition;
        double volume;
    };
    for (const Row& row :
         {Row{1, 0, 0, PlanViewCondition::Cut, 4}, Row{3, 0, 0, PlanViewCondition::Projection, 8},
          Row{2 - kGap, 0, 0, PlanViewCondition::Projection, 8}, Row{kGap, -2, -2, PlanViewCondition::BelowOrAbove, 0},
          Row{-1, -2, -2, PlanViewCondition::BelowOrAbove, 0}, Row{6, 4, 1, PlanViewCondition::BelowOrAbove, 8},
          Row{6, 4, 3, 0, 8}}) {
        SCOPED_TRACE(row.cut);
        change([&] {
            plan->setCutPlaneOffset(row.cut);
            plan->setRangeOffsets(row.bottom, row.depth);
        });
        EXPECT_EQ(plan->getViewCondition(chair), row.condition);
        EXPECT_NEAR(volumeIn(*plan), row.volume, 1e-9);
    }
}

TEST_F(ViewGraphicsTest, SectionsAndSectionBoxesClipTheModel) {
    const XYZ origin(0, 0.5, 0), right(1, 0, 0), up(0, 0, 1);  // looking along Y
    DBViewSection* section = nullptr;
    DBView3d* space = nullptr;
    MaterialElem* oak = nullptr;
    change([&] {
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        space = draw(new DBView3d(&doc, ElementId()));
        oak = draw(new MaterialElem(&doc, "Oak"));
        oak->setCutPatternId(draw(new FillPatternElement(&doc, "Grain", false))->getId());
    });
    FillingFinisher finisher(&doc, oak->getId());
    // The plane at y = 0.5 keeps y from 0.5 to 2, so 2 x 1.5 x 2 = 6. It cuts the box in a single
    // rectangle, hence one filled face.
    EXPECT_NEAR(volumeIn(*section, &finisher), 6, 1e-9);
    EXPECT_EQ(finisher.m_filled, 1);
    // Axis 2 is the depth and end 0 its far side. A depth of 1 keeps y from 0.5 to 1.5, so 2 x 1 x
    // 2 = 4.
    change([&] { section->getViewerForWrite()->setBoundOffset(2, 0, -1); });
    EXPECT_NEAR(volumeIn(*section), 4, 1e-9);

    EXPECT_FALSE(space->getConstCutter());
    change([&] {
        // 2 * end - 1 gives -1 for the lower end and +1 for the upper one, a box of 2 x 2 x 2
        // around the origin of the frame.
        for (int axis = 0; axis < 3; ++axis)
            for (int end = 0; end < 2; ++end)
                space->getViewerForWrite()->setBoundOffset(axis, end, 2 * end - 1);
        space->setViewFrameInfo(0.01, nullptr, &right, &up, &origin);
    });
    // Around (0, 0.5, 0), the box shares x from 0 to 1, y from 0 to 1.5 and z from 0 to 1 with the
    // chair.
    EXPECT_NEAR(volumeIn(*space), 1 * 1.5 * 1, 1e-9);
}

TEST_F(ViewGraphicsTest, ElementsShowOnlyInViewsOfTheirPhase) {
    const auto isShown = [&] {
        for (const ViewGraphics& shown : collectViewGraphics(plan))
            if (shown.m_elementId == chair->getId())
                return true;
        return false;
    };
    ElementId phases[3];
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
    });
    EXPECT_TRUE(isShown());
    change([&] {
        chair->setPhaseCreated_(phases[1]);
        chair->setPhaseDemolished_(phases[2]);
    });
    // The chair exists from phases[1] until phases[2]. It is not built yet in the first, and
    // already gone in the phase that demolishes it, so only i == 1 shows it.
    for (int i = 0; i < 3; ++i) {
        change([&] { plan->setViewPhaseId(phases[i]); });
        EXPECT_EQ(isShown(), i == 1) << i;
    }
}

TEST_F(ViewGraphicsTest, PlansDrawOnTheirLevelByDefault) {
    EXPECT_FALSE(getCurSketchPlaneIdInEnv(&doc, plan).isValid());
    ElementId plane;
    // Unlike the getter above, this may have to make the plane, so it runs in a change.
    change([&] { plane = getCurOrDefaultSketchPlaneIdInEnv(&doc, plan); });
    EXPECT_EQ(doc.getElementAs<SketchPlane>(plane)->getRefElemId_(), floor->getId());
    XYZ flat;
    // Without its height, (3, 0, 4) becomes (3, 0, 0), which is returned with length 1. A vertical
    // vector leaves no direction in the plan, so the last call must fail.
    EXPECT_TRUE(getSketchGridOrCalloutXVecProjection(plan, nullptr, {3, 0, 4}, false, &flat));
    EXPECT_TRUE(vecAlmostEqual(flat, {1, 0, 0}));
    EXPECT_FALSE(getSketchGridOrCalloutXVecProjection(plan, nullptr, {0, 0, 4}, false, &flat));
}

}  // namespace
