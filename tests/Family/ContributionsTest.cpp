// What the members of a family add to its types.
#include "BoardFamily.h"
#include "Kernova/FamSymRegenArgs.h"
#include "Kernova/Opening.h"
#include "TovelDB/FamilyHelper.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"

namespace {

// Adds to the board one member for each kind of contribution the tests look at: a second form, a
// symbolic line, and an opening in a wall.
struct ContributionsTest : BoardFamily {
    ContributionsTest() {
        change([&] {
            left->setReferenceName(FamilyPredefRef::Left);
            right->setReferenceName(FamilyPredefRef::WeakReference);
            // This 1 x 1 x 1 form, created with a final true, is expected in m_voids. It lies
            // within the board's outline, yet the volume expected for m_geoms[0] stays 3 * 2 * 1 =
            // 6.
            ExtrusionElem::create(&doc, addSketch(addSketchPlane(floor), {{1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}}),
                                  0, 1, true);
            RefPlane* front = addPlane(1, 0);
            // The line has y = 0 at both ends, so it lies in the front plane. It becomes the one
            // planar node, with axis 1.
            CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {3, 0, 1})), addSketchPlane(front)->getId(),
                              CurveElem::Type::Symbolic);
            auto* type = new BasicWallType(&doc, 0.5, WallFunction::Exterior);
            doc.addElement(type);
            // The wall is 20 long, 10 high and 0.5 thick, so its volume is 100 before the opening
            // is cut.
            wall =
                makeNewWall(WallClass::Basic, &doc, GLine({-10, 0, 0}, {10, 0, 0}), type->getId(), floor->getId(), 10);
            table->updateDummyRefIds({wall->getId()});
            Opening::create(&doc, wall->getId(),
                            addSketch(addSketchPlane(front), {{0, 0, 0}, {3, 0, 0}, {3, 0, 7}, {0, 0, 7}}));
        });
    }
    // As the regeneration of a type asks them, in the order of the content.
    std::unique_ptr<FamSymRegenArgs> gather(const ADocument* document) {
        // The arguments collect what all helpers add, so one object serves the whole loop.
        auto args = std::make_unique<FamSymRegenArgs>();
        // The family is looked up again by id because the document may be a reopened one, while
        // table belongs to doc.
        for (const auto& [id, index] : document->getElementAs<Family>(table->getId())->getContents()) {
            Element* element = document->getElement(id);
            FamilyHelper* helper = element->getFamilyHelper();
            // Must be set before the helper runs, so that its output is filed under the number of
            // this member and not of the previous one.
            args->m_memberIdx = index;
            if (!helper)
                continue;
            const Err result = helper->generateModelGNodes4FamSym(args.get());
            EXPECT_TRUE(result == Err_Success || result == Err_NotApplicable) << element->getRuntimeClass()->getName();
            // Success is expected exactly from the helpers that report a user-created element; the
            // others have to answer Err_NotApplicable.
            EXPECT_EQ(helper->isUserCreated(), result == Err_Success) << element->getRuntimeClass()->getName();
        }
        return args;
    }
    // Tags are gathered in a set, so two results compare equal even if their faces come in a
    // different order.
    static std::set<int> facesOf(const FamSymRegenArgs& args) {
        std::set<int> tags;
        for (int i = 0; i < args.m_geoms[0]->getNumFaces(); ++i)
            tags.insert(args.m_geoms[0]->getFace(i)->getTag());
        return tags;
    }
    VWall* wall = nullptr;
};

// The numbers must be the same after a change of width, after saving and reopening, and after
// undo, while the volume follows the width.
TEST_F(ContributionsTest, EveryMemberAddsItsPartUnderNumbersThatStay) {
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 20 * 10 * 0.5 - 3 * 7 * 0.5, 1e-9);
    // Taken before any change, as the baseline for member numbers and face tags.
    const auto args = gather(&doc);
    const auto expectAll = [&](const ADocument* document, double volume) {
        const auto now = gather(document);
        // A failed ASSERT in a lambda leaves just the lambda, so the later steps of the test still
        // run.
        ASSERT_EQ(now->m_geoms.size(), 1);
        EXPECT_NEAR(now->m_geoms[0]->computeVolume(), volume, 1e-9);
        EXPECT_EQ(now->m_voids.size(), 1);
        ASSERT_EQ(now->m_planarNodes.size(), 1);
        EXPECT_EQ(now->m_planarAxis[0], 1);
        ASSERT_EQ(now->m_cutLoops.size(), 1);
        EXPECT_EQ(now->m_cutIdx[0], 0);
        EXPECT_EQ(now->m_refFaceIdx[0], 0);
        EXPECT_EQ(now->m_refFaceIdx[1], 14);
        EXPECT_EQ(now->m_geomIdx[0].getMemberIdx(), args->m_geomIdx[0].getMemberIdx());
        EXPECT_EQ(facesOf(*now), facesOf(*args));
    };
    expectAll(&doc, 6);
    // Width is 3 and the planes are 3 apart, so the label itself moves nothing.
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    // The right plane moves to 5 and takes the locked sketch line along: 5 * 2 * 1 = 10.
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    expectAll(&doc, 10);
    // The temporary that owns the reopened document lives until the end of this statement, long
    // enough for the checks.
    expectAll(reopen().get(), 10);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectAll(&doc, 6);
}

TEST_F(ContributionsTest, PlansGetWhatTheirCutPlaneLeaves) {
    FamSymRegenArgs args;
    args.m_cuttable = true;
    args.m_cutPlaneHeights[0] = 0.75;
    args.m_cutPlaneHeights[1] = 5;
    EXPECT_EQ(board->getFamilyHelper()->generateModelGNodes4FamSym(&args), Err_Success);
    // The board reaches from 0 to 1, so the cut at 0.75 leaves 3 * 2 * 0.75 = 4.5. The second
    // height, 5, is above the board.
    EXPECT_NEAR(args.m_posCuts[0]->computeVolume(), 4.5, 1e-9);
    EXPECT_FALSE(args.m_negCuts[0]);
}

}  // namespace
