// Parts follow their source, and remain the same elements as long as the source provides them.
#include "Kernova/Forms/Opening.h"
#include "Sectil/DPart.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethodToDivideVolumes.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"
#include "tests/support/Phases.h"

#include <gmock/gmock.h>

// Makes parts from a wall that an opening splits into two bodies, and checks how they follow
// changes to the wall, the opening and a dividing plane. The fixture draws the wall and opening in
// one change and the maker in the next, so the maker starts from finished geometry. Tests edit the
// source in change(), then compare volumes from measure() and often element ids, because a part
// should keep its id while its body exists. Reopening the document and undoing a change must give
// the same parts.
struct PartsTest : World {
    VWall* wall = nullptr;
    Opening* gap = nullptr;
    PartMaker* maker = nullptr;
    PartsTest() {
        change([&] {
            Level* floor = addLevel(0);
            auto* type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {20, 0, 0}), type->getId(), floor->getId(), 10);
            // The outline runs from z = -1 to 11, beyond the wall's height of 10, so the opening
            // cuts right through and leaves two separate bodies.
            gap = Opening::create(
                &doc, wall->getId(),
                addSketch(addSketchPlane(addPlane(1, 0)), {{4, 0, -1}, {6, 0, -1}, {6, 0, 11}, {4, 0, 11}}));
        });
        change([&] {
            maker = draw(new PartMaker(&doc, new PartMakerMethodToDivideVolumes));
            maker->addToSourceElements_(HostOrLinkElementId(wall->getId()));
        });
    }
    // Takes the maker as an argument and looks parts up in that maker's own document, so it also
    // works on a reopened copy.
    std::vector<double> measure(const PartMaker& from) const {
        std::vector<double> volumes;
        for (const ElementId id : from.getPartIds())
            volumes.push_back(volumeOf(from.getDocument()->getElement(id)));
        return volumes;
    }
};

TEST_F(PartsTest, EachSolidBodyBecomesAPart) {
    using testing::DoubleNear;
    using testing::ElementsAre;
    // The wall is 0.5 thick and 10 high, so a unit of length holds 5: x = 0 to 4 gives 20, and 6
    // to 20 gives 70.
    EXPECT_THAT(measure(*maker), ElementsAre(DoubleNear(20, 1e-6), DoubleNear(70, 1e-6)));
    const Arr<ElementId> ids = maker->getPartIds();
    // Curve 1 is the edge at x = 6. Moving it to 7 shortens the second body to 13, or 65.
    change([&] { move(gap->getSketch()->getCurveElem(1), {1, 0, 0}); });
    EXPECT_THAT(measure(*maker), ElementsAre(DoubleNear(20, 1e-6), DoubleNear(65, 1e-6)));
    EXPECT_EQ(maker->getPartIds(), ids);
    const Owner<ADocument> read = reopen();
    EXPECT_THAT(measure(*read->getElementAs<PartMaker>(maker->getId())),
                ElementsAre(DoubleNear(20, 1e-6), DoubleNear(65, 1e-6)));

    change([&] { doc.deleteElementAndChildren(gap->getId()); });
    EXPECT_THAT(measure(*maker), ElementsAre(DoubleNear(100, 1e-6)));
    // The single remaining body keeps the first part's id, and the second part is deleted. Undo
    // has to bring back the same id, not a new element.
    EXPECT_EQ(maker->getPartIds()[0], ids[0]);
    EXPECT_FALSE(doc.getElement(ids[1]));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(maker->getPartIds(), ids);
    EXPECT_TRUE(doc.getElement(ids[1]));
}

TEST_F(PartsTest, BodiesAreDividedAlongPlanes) {
    using testing::DoubleNear;
    using testing::ElementsAre;
    RefPlane* plane = nullptr;
    change([&] {
        plane = addPlane(0, 12);
        auto* method = static_cast<PartMakerMethodToDivideVolumes*>(maker->getPartMakerMethodForWrite_());
        method->addDivider(plane);
        EXPECT_EQ(method->setGap(0.2), Err_Success);
    });
    const auto expect = [&](const PartMaker* parts, double between, double last) {
        EXPECT_THAT(measure(*parts),
                    ElementsAre(DoubleNear(20, 1e-6), DoubleNear(between, 1e-6), DoubleNear(last, 1e-6)));
    };
    // The plane at 12 cuts only the body from 6 to 20. Half the gap comes off each side: 5.9 * 5 =
    // 29.5 and 7.9 * 5 = 39.5.
    expect(maker, 29.5, 39.5);
    change([&] { move(plane, {1, 0, 0}); });
    expect(maker, 34.5, 34.5);
    // The reopened document is a temporary that lives until the end of this statement, which is
    // long enough for the check.
    expect(reopen()->getElementAs<PartMaker>(maker->getId()), 34.5, 34.5);
    change([&] { doc.deleteElementAndChildren(plane->getId()); });
    // The gap is still set, but without a divider there is nowhere to apply it.
    EXPECT_THAT(measure(*maker), ElementsAre(DoubleNear(20, 1e-6), DoubleNear(70, 1e-6)));
}

TEST_F(PartsTest, PartsTakePhasesAndOptionsFromTheirSource) {
    ElementId old, now, option;
    change([&] {
        old = addPhase(&doc), now = addPhase(&doc);
        option = draw(new DesignOptionSet(&doc, "Fronts"))->addOption("Low")->getId();
        wall->setPhaseCreated_(old);
    });
    change([&] {
        draw(new PartMaker(&doc, new PartMakerMethodToDivideVolumes))
            ->addToSourceElements_(HostOrLinkElementId(wall->getId()));
    });
    change([&] {
        wall->setPhaseDemolished_(now);
        wall->setDesignOptionId(option);
    });
    int numParts = 0;
    for (const ElementId id : doc.getAllElementIds())
        if (const auto* part = doc.getElementAs<DPart>(id)) {
            ++numParts;
            EXPECT_EQ(part->getCreatedPhaseId(), old);
            EXPECT_EQ(part->getDemolishedPhaseId(), now);
            EXPECT_EQ(part->getDesignOptionId(), option);
        }
    // Two makers share the wall, and each makes two parts from its two bodies.
    EXPECT_EQ(numParts, 4) << "those made before there were phases, too";
}

TEST_F(PartsTest, DeletedPartsAreNotRecreated) {
    const Arr<ElementId> ids = maker->getPartIds();
    ASSERT_EQ(ids.size(), 2);
    change([&] { doc.deleteElementAndChildren(ids[0]); });
    // Moving the edge makes the source change, which would be the occasion for the deleted part to
    // return.
    change([&] { move(gap->getSketch()->getCurveElem(1), {1, 0, 0}); });
    EXPECT_EQ(maker->getPartIds(), (Arr<ElementId>{ids[1]}));
    // The id is read beforehand because the maker is deleted along with its only source.
    const ElementId makerId = maker->getId();
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    EXPECT_FALSE(doc.getElement(ids[1]));
    EXPECT_FALSE(doc.getElement(makerId));
}
