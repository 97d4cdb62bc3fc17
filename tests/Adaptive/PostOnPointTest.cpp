// Content drawn on the plane of a placement point follows that point wherever the component goes.
#include "Adaptive/AdaptiveComponentFamilyUtils.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Adaptive/PanelProject.h"

namespace {

using PostOnPointTest = PanelProject;

// Stands a post 2 high on the plane of the first of one to three points and mirrors it twice. The
// height has to stay 0 to 2 after both steps; if the plane of the point were turned over, the post
// would hang from 0 down to -2.
TEST_F(PostOnPointTest, AMirroredPostStaysUpright) {
    using Type = AdaptivePointOrientationType;
    // The first pair spells out its type, which lets the braces after it convert to the same type.
    for (const auto& [numPoints, orientation] : {std::pair(1, Type::InstanceAxes),
                                                 {2, Type::InstanceAxes},
                                                 {3, Type::InstanceAxes},
                                                 {1, Type::PointFrame},
                                                 {2, Type::PointFrame}}) {
        // A name of its own gives each combination a separate family instead of reloading the one
        // before.
        const std::string name = "Post" + std::to_string(numPoints) + "_" + std::to_string(orientation);
        SCOPED_TRACE(name);
        const FamilySymbol* type = loadDrawnFamily(&doc, name.c_str(), OST_GenericModel, [&](ADocument* drawn) {
            addAdaptiveOwnerFamCell(drawn);
            const XYZ places[] = {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}};
            ReferencePoint* first = nullptr;
            for (int i = 0; i < numPoints; ++i) {
                ReferencePoint* point =
                    ReferencePoint::create(drawn, Trf::translation(places[i]), 0, nullptr, nullptr, ElementId());
                addNewElementToFamily(drawn, drawn->getOwnerFamilyBase(), point->getId());
                point->setFlexiblePoint(true, true);
                AdaptiveComponentFamilyUtils::setPointOrientationType(drawn, point->getId(), orientation);
                // Keeps the first point, whose plane carries the post. The others just take part
                // in placing the component.
                first = first ? first : point;
            }
            Drawing drawing(drawn);
            // The plane refers to the geometry of the point rather than to fixed coordinates, so
            // the sketch moves and turns with the point.
            const auto* plane = drawing.draw(
                new SketchPlane(drawn, newGeomOnPlaneRef(GeomRef(first->getId(), PointGeomTag::PlaneXY)), ElementId()));
            ExtrusionElem::create(drawn, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 2);
        });
        FamilyInstance* post = place(type);
        const auto expectUpright = [&] {
            Outline box;
            ASSERT_TRUE(post->getBBox(&box));
            EXPECT_NEAR(box.getMin().z, 0, 1e-6);
            EXPECT_NEAR(box.getMax().z, 2, 1e-6);
        };
        expectUpright();
        // Mirroring sends x to 40 - x, so the second pass brings the post back. Checking after
        // each pass shows an error that two mirrorings would cancel.
        for (int times = 0; times < 2; ++times) {
            change([&] { mirrorElements(&doc, {post->getId()}, Plane(XYZ(1, 0, 0), XYZ(20, 0, 0))); });
            expectUpright();
        }
    }
}

}  // namespace
