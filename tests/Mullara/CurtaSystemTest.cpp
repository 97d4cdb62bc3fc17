// A curtain grid on a sloping face.
#include "Formex/Face.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "tests/Mullara/CurtainProject.h"

namespace {

struct CurtaSystemTest : CurtainProject {
    // A 30 degree wedge; its sloping face is 6 long and 4 high.
    CurtaSystemTest() {
        change([&] {
            // The sloping side is 4 long, so at 30 degrees it covers 4 * cos 30 = 3.46 in y and
            // rises by 4 * sin 30 = 2.
            const double run = 4 * std::cos(M_PI / 6);
            VarSketch* side = addSketch(addSketchPlane(addPlane(0, 0)), {{0, 0, 10}, {0, run, 10}, {0, run, 12}});
            wedge = ExtrusionElem::create(&doc, side, 0, 6);
        });
        // A second change, because the wedge's faces are there once the first has ended.
        change([&] {
            auto* type = draw(new CurtainHostAttr(&doc, OST_CurtaSystem));
            EXPECT_EQ(type->setMemberTypeId(AUTO_PANEL, glass->getId()), Err_Success);
            for (int i = 0; i < wedge->getGeometry()->getNumFaces(); ++i) {
                const Face* face = wedge->getGeometry()->getFace(i);
                XYZ point, normal;
                // The slope's normal has z = cos 30 = 0.87. The upright faces have 0 and the
                // bottom has -1, so this picks one face.
                if (face->evaluateAtCenterOfEnvelope(&point, &normal) == Err_Success && normal.z > 0.1)
                    slope = CurtaSystem::create(&doc, GeomRef(wedge->getId(), face->getTag()), type->getId());
            }
        });
    }
    ExtrusionElem* wedge = nullptr;
    CurtaSystem* slope = nullptr;
};

TEST_F(CurtaSystemTest, PanelsLieInTheSlopingFace) {
    ASSERT_TRUE(slope);
    change([&] { addLine(slope, GridDirection::Upright, 3); });
    change([&] { EXPECT_EQ(Drawing::changeType(slope, curtain->getId()), Err_InvalidInput); });
    // The line halves the face: 3 * 4 * 0.1 = 1.2 for each panel.
    EXPECT_EQ(getVolumes(slope), std::vector<double>(2, 1.2));
    for (const auto& [tag, x] : {std::pair<int, double>(GridLineTag::Left, 1.5), {GridLineTag::FirstDrawn, 4.5}}) {
        const FamilyInstance* panel = getMember(slope, GridPlace::Cell, {tag, GridLineTag::Bottom});
        ASSERT_TRUE(panel);
        // Origins are midway along the cells' lower edges, at 3 / 2 and 3 + 3 / 2. The panel's z
        // axis climbs the slope: (0, cos 30, sin 30).
        EXPECT_TRUE(vecAlmostEqual(panel->getTrf().getOrigin(), {x, 0, 10}, 1e-9));
        EXPECT_TRUE(vecAlmostEqual(panel->getTrf().getZ(), {0, std::sqrt(0.75), 0.5}, 1e-9));
    }
}

}  // namespace
