// A panel on one point can have a level and a height, like components on a work plane. This is disabled by default.
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "Formex/Face.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Adaptive/PanelProject.h"

namespace {

// Places a three-cornered panel whose first corner alone is a placement point, puts that corner on
// a plane or a face and then raises the panel through its height parameters. placeLamp has to come
// first, because putOn, set and get work on the panel it stores. putOn gives corner 1 its carrier,
// and afterwards expectPoints or the corner's position shows whether the points followed. The
// debug mode is held by a member, so it is on for the whole of a test unless the test overrides
// it.
struct PanelHeightTest : PanelProject {
    const DebugModes::ScopedDebugMode on{"AdaptiveInstBehaveLikeWPB"};
    FamilyInstance* panel = nullptr;

    // One corner places the panel. The others are either shape handles, or one constrained to a plane of the panel and
    // one free point.
    void placeLamp(bool hasHandles) {
        panel = place(loadDrawnFamily(&doc, "Lamp", OST_GenericModel, [&](ADocument* drawn) {
            Arr<ReferencePoint*> points;
            // The triangle has an area of 4 * 4 / 2 = 8, so at a thickness of 0.1 its volume is
            // 0.8, the value that the tests compare with.
            drawPanel(drawn, {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, 0.1, &points);
            // Points 1 and 2 stop being placement points, which leaves points[0] as the one corner
            // to place. With handles they stay movable as shape handles; without, they become
            // ordinary points of the family.
            for (int i : {1, 2})
                points[i]->setFlexiblePoint(hasHandles, false);
            if (hasHandles)
                getAdaptiveOwnerFamBaseCellFW(drawn->getOwnerFamilyBase())
                    ->setElementConstraintType(points[1]->getId(), AdaptivePointConstraintType::PlaneZX);
        }));
    }
    void putOn(Owner<PointElementReference> carrier) {
        EXPECT_EQ(change([&] { corner(panel, 1)->setPointElementReference(std::move(carrier), nullptr, false); }),
                  Err_Success);
    }
    // Goes through the point elements of the whole project, so the handles are compared too, not
    // just corner 1.
    void expectPoints(double z) {
        for (ElementId id : doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()))
            EXPECT_NEAR(doc.getElementAs<PointElement>(id)->getPosition().z, z, 1e-9) << id.getInt();
    }
    // The inner check tells whether the parameter took the value, the returned error whether the
    // whole change succeeded.
    Err set(ElementId param, double value) {
        return change([&] {
            const DoubleParameterValue wanted(value);
            EXPECT_EQ(panel->setParameterValue(param, &wanted), Err_Success);
        });
    }
    double get(ElementId param) const { return panel->getParameterValue(param)->asDouble(); }
};

TEST_F(PanelHeightTest, AllPointsMoveWithTheOffsetFromThePlane) {
    placeLamp(true);
    ElementId planeId;
    change([&] { planeId = addSketchPlane(floor)->getId(); });
    putOn(Owner<PointElementReference>(new PointOnSketchData(&doc, planeId, Trf())));
    // An offset counts from the plane, not from the last offset: after 2, the value -1 has to end
    // at z = -1 and not at 1.
    for (const double offset : {2, -1}) {
        EXPECT_EQ(set(INSTANCE_FREE_HOST_OFFSET_PARAM, offset), Err_Success);
        expectPoints(offset);
        EXPECT_NEAR(get(INSTANCE_FREE_HOST_OFFSET_PARAM), offset, 1e-9);
        EXPECT_NEAR(volumeOfAll(panel), 0.8, 1e-6);
    }
}

TEST_F(PanelHeightTest, AOnePointPanelHasAnOffsetParameter) {
    // Overrides the fixture's mode for the rest of this test.
    const DebugModes::ScopedDebugMode off{"AdaptiveInstBehaveLikeWPB", false};
    placeLamp(true);
    const auto isListed = [&] {
        Arr<ElementId> ids;
        panel->listParams(&ids);
        return ids.contains(POINT_OFFSET);
    };
    EXPECT_FALSE(isListed()) << "the point lies on nothing yet";
    ElementId planeId;
    change([&] { planeId = addSketchPlane(floor)->getId(); });
    putOn(Owner<PointElementReference>(new PointOnSketchData(&doc, planeId, Trf())));
    EXPECT_TRUE(isListed() && panel->isParameterModifiable(POINT_OFFSET));
    for (const double offset : {2, -1}) {
        EXPECT_EQ(set(POINT_OFFSET, offset), Err_Success);
        expectPoints(offset);
        expectHeights(panel, offset, offset + 0.1);
        EXPECT_NEAR(get(POINT_OFFSET), offset, 1e-9);
        EXPECT_NEAR(volumeOfAll(panel), 0.8, 1e-6);
    }
}

TEST_F(PanelHeightTest, PanelsCanOnlyBeRaisedOnVerticalFaces) {
    placeLamp(false);
    ExtrusionElem* block = nullptr;
    EXPECT_EQ(
        change([&] {
            const SketchPlane* plane = addSketchPlane(floor);
            block = ExtrusionElem::create(&doc, addSketch(plane, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}), 0, 5);
            panel->setScheduleOnlyLevelId(floor->getId(), false);
        }),
        Err_Success);
    int numUpright = 0;
    for (int i = 0; i < 6; ++i) {
        const GeomRef face(block->getId(), block->getGeometry()->getFace(i)->getTag());
        // The same point is used for each face, but the corner may land at another height, so the
        // elevation is compared with where the corner really is.
        putOn(PointElementReferenceUtil::createNewHostCell(&doc, face, {3, 4, 1}));
        EXPECT_NEAR(get(INSTANCE_ELEVATION_PARAM), corner(panel, 1)->getPosition().z, 1e-9);
        // Top and bottom take this way out, because there the face itself fixes the height.
        if (!panel->isParameterModifiable(INSTANCE_ELEVATION_PARAM))
            continue;
        ++numUpright;
        EXPECT_EQ(set(INSTANCE_ELEVATION_PARAM, 3), Err_Success);
        EXPECT_NEAR(corner(panel, 1)->getPosition().z, 3, 1e-9);
        EXPECT_NEAR(panel->getTrf().getOrigin().z, 3, 1e-9);
    }
    // Of the six faces of the block, four remain without its top and bottom.
    EXPECT_EQ(numUpright, 4);
}

}  // namespace
