/*
 * Checks how a material reaches a face of a solid: from the face itself, from a face of another
 * element that stands in for it, or from the faces next to it. The tests start from a cube of edge
 * 2 with one patterned face and five plain ones, change part of that setup and ask again. Expected
 * areas and volumes follow from the edge length: 4 for a face and 8 for the solid.
 */
#include "../Formex/Samples.h"
#include "StandIns.h"

#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/StyleSettings.h"

// Makes the substitute map public, so that a test can enter a replacement face directly.
class BorrowingHelper : public PatternHelper {
    A_CLASS(BorrowingHelper)
public:
    using PatternHelper::PatternHelper;
    using PatternHelper::substituteFaceMap;
};
A_CLASS_DEF(BorrowingHelper, PatternHelper, A_CREATE)
A_FIELDS(BorrowingHelper, 1)

namespace {
// A cube with faces of two materials, one of which has a pattern.
struct PatternHelperTest : testing::Test, StandInWorld {
    // Members are initialised in this order: the transaction must be open before elements are
    // added, and the pattern needs its id before a material can name it.
    Transaction transaction{{}, &doc, "set up"};
    ElementId pattern = doc.addElement(new FillPatternElement(&doc, "Tiles", false, true));
    ElementId tiled = addMaterial("Tiled", pattern), plain = addMaterial("Plain", ElementId());
    StandIn* cube = add();
    BorrowingHelper* helper = new BorrowingHelper(cube);

    PatternHelperTest() {
        cube->addCell(helper);
        cube->getOrCreateAndAddBaseGRep()->attachSubNode(cubeOf(plain));
        solid()->getFace(0)->setRenderStyleId(tiled);
    }
    ElementId addMaterial(const char* name, ElementId patternId) {
        auto* material = new MaterialElem(&doc, name);
        doc.addElement(material);
        material->setSurfacePatternId(patternId);
        material->setColor(255);
        return material->getId();
    }
    static Owner<Geometry> cubeOf(ElementId material) {
        Owner<Geometry> solid = box({0, 0, 0}, {2, 2, 2});
        for (int i = 0; i < 6; ++i) {
            // The tag equals the face index, so a number such as 3 or 5 in the substitute map
            // means the same face either way.
            solid->getFace(i)->setTag(i);
            solid->getFace(i)->setRenderStyleId(material);
        }
        return solid;
    }
    Geometry* solid() { return cube->getOrCreateAndAddBaseGRep()->getGeometry(); }
};
}  // namespace

TEST_F(PatternHelperTest, AreasAndVolumesAddUpByMaterial) {
    EXPECT_NEAR(helper->getMaterialArea(tiled, false), 4, 1e-9);
    EXPECT_NEAR(helper->getMaterialArea(plain, false), 20, 1e-9);
    EXPECT_EQ(helper->getMaterialVolume(plain), 0);  // with two materials, the solid has neither
    // Repainting the one patterned face leaves a single material, so the whole volume of 2 x 2 x 2
    // now counts for it.
    solid()->getFace(0)->setRenderStyleId(plain);
    EXPECT_NEAR(helper->getMaterialVolume(plain), 8, 1e-9);
    // Graphics for coarse views only must not be counted.
    Owner<GFilter> coarse(new GFilter);
    coarse->addCondition(FilterConditionType::DetailLevel, FilterComparison::Equal, 1);
    // This second cube has the same material and would double the volume to 16 if it were counted.
    coarse->attachSubNode(cubeOf(plain));
    cube->getOrCreateAndAddBaseGRep()->attachSubNode(std::move(coarse));
    EXPECT_NEAR(helper->getMaterialVolume(plain), 8, 1e-9);
}

TEST_F(PatternHelperTest, AFaceShowsThePatternOfItsMaterial) {
    GFilling filling;
    EXPECT_FALSE(helper->computeFillingForFace(*solid()->getFace(1), &filling));
    ASSERT_TRUE(helper->computeFillingForFace(*solid()->getFace(0), &filling));
    EXPECT_EQ(filling.getPatternId(), pattern);
    EXPECT_EQ(filling.getColor(), 255u);

    // If the pattern has its own position on the face, the grid follows it.
    const XYZ origin(1, 0.5, 2), direction(0, 1, 0);
    Face* top = solid()->getFace(1);
    // The material of this face has no pattern, so the filling found next can come only from the
    // face itself.
    top->getFillingForWrite()->placeFaceHatching(&origin, &direction, 1, false, nullptr, pattern, 9, true);
    ASSERT_TRUE(helper->computeFillingForFace(*top, &filling));
    UV start, along;
    ASSERT_EQ(PatternHelper::getPatternGrid(*top, filling, &start, &along), 0);
    // The grid is given in surface parameters, so it is compared in space: the start must land on
    // the origin, and one step along must differ from it by the direction.
    EXPECT_TRUE(vecAlmostEqual(top->getSurface()->getPoint(start), origin));
    EXPECT_TRUE(vecAlmostEqual(top->getSurface()->getPoint(start + along) - origin, direction));
}

TEST_F(PatternHelperTest, SubstitutedFaceUsesTheWallsMaterial) {
    StandIn* wall = add();
    wall->addCell(new PatternHelper(wall));
    wall->getGeomTableForWrite().reserveId(6);
    wall->getOrCreateAndAddBaseGRep()->attachSubNode(cubeOf(tiled));
    const Face& shell = *solid()->getFace(3);
    EXPECT_EQ(helper->getSubstitutedFaceMaterial(shell), plain);
    // Face 3 now takes its material from the wall's face 5, which is tiled, so a pattern appears
    // where the plain material had none.
    helper->substituteFaceMap()[3] = {wall->getId(), 5};
    EXPECT_EQ(helper->getSubstitutedFaceMaterial(shell), tiled);
    GFilling filling;
    EXPECT_TRUE(helper->computeFillingForFace(shell, &filling));
    EXPECT_NEAR(helper->getMaterialArea(plain, false), 20, 1e-9);  // its own material hasn't changed

    ElementIdPlusIndex other;
    ObjectWriter writer;
    const auto stored = ObjectReader::readSingle<BorrowingHelper>(writer.write(*helper));
    ASSERT_TRUE(stored->getSubstituteFaceInfo(3, &other));
    EXPECT_EQ(other, (ElementIdPlusIndex{wall->getId(), 5}));
    doc.deleteElementAndChildren(wall->getId());
    EXPECT_FALSE(helper->getSubstituteFaceInfo(3, &other));
}

TEST_F(PatternHelperTest, CutFaceUsesTheSurroundingMaterial) {
    Face* cut = solid()->getFace(1);  // opposite the tiled one
    const Face* side = solid()->getFace(2);
    cut->setRenderStyleId(ElementId());
    // The four faces around the cut are plain and the tiled one isn't adjacent, so even the strict
    // query has a single answer.
    EXPECT_EQ(getFaceRenderStyleIdFromNeighborFaces(*cut, true), plain);
    // Face 2 touches two plain faces, the tiled one and the bare cut. Without the flag plain is
    // accepted; with it, the disagreement gives no material.
    EXPECT_EQ(getFaceRenderStyleIdFromNeighborFaces(*side, false), plain);
    EXPECT_FALSE(getFaceRenderStyleIdFromNeighborFaces(*side, true).isValid());  // also next to the tiled one
}
