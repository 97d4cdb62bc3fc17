// Changes to a linked building, or to the link itself, must reach every element that was copied from it or is hosted on
// it, and its tags and dimensions. Elements that lose their host are reported.
#include "Annora/IndependentTag.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/LinearDimString.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Copying/LinkedProject.h"

#include <functional>
#include <numbers>

namespace {

// The tests furnish a building in other, place it in doc with addLink and copy its elements or
// attach things to them, then edit the building or the link. Reloading, opening the project again
// or giving the link another path brings such edits into doc. getDifferences lists what no longer
// fits, putRight settles it, and expectLike compares copy and original. A copy has to exist before
// its original is edited, or there is nothing to report.
struct ChangedLinksTest : LinkedProject {
    static Trf turnAbout(const XYZ& at, double angle) {
        Trf trf;
        trf.setToRotationAtPoint(at, {0, 0, 1}, angle);
        return trf;
    }
    // Maps the eight corners of the original's box through the link and compares the box around
    // them with that of the copy. This is exact while the link turns by multiples of 90 degrees or
    // mirrors along an axis; at other angles the mapped box can be larger. The link is read at
    // each call, so its present position counts.
    void expectLike(const FamilyInstance* original, const FamilyInstance* copied, const std::string& when) {
        const Trf trf = placed->getTrf();
        const Outline due = boxOf(original), is = boxOf(copied);
        Outline there;  // corners transformed by the link
        // The bits of i choose a side for x, y and z. For i = 5 (binary 101) the corner has the
        // lower x, the upper y and the lower z.
        for (int i = 0; i < 8; ++i)
            there.addPoint(
                trf.mapPoint({i & 1 ? due.getMin().x : due.getMax().x, i & 2 ? due.getMin().y : due.getMax().y,
                              i & 4 ? due.getMin().z : due.getMax().z}));
        EXPECT_TRUE(vecAlmostEqual(is.getMin(), there.getMin(), 1e-6) &&
                    vecAlmostEqual(is.getMax(), there.getMax(), 1e-6))
            << when << ": " << is.getMin().x << ' ' << is.getMin().y << ' ' << is.getMin().z << " to " << is.getMax().x
            << ' ' << is.getMax().y << ' ' << is.getMax().z;
    }
    // The last action offered is to update the copy.
    void putRight() {
        // The list is fetched once, and each update runs in a change of its own. Differences with
        // fewer than two actions are passed over without a failure, so callers must check the
        // result themselves.
        for (const WatchedDifference& each : getDifferences())
            if (each.actions.size() > 1)
                change([&] {
                    EXPECT_EQ(each.actions[each.actions.size() - 1]->execute(&doc, *each.cell, each.rule), Err_Success);
                });
    }
};

TEST_F(ChangedLinksTest, ReopeningAProjectMovesLampsWithALinkedCeiling) {
    Ceiling* ceiling = nullptr;
    other.change([&] {
        ceiling = Ceiling::create(
            &other.doc, wall->getTypeId(),
            other.addSketch(other.addSketchPlane(other.addLevel(3)), {{0, 0, 3}, {15, 0, 3}, {15, 12, 3}, {0, 12, 3}}));
    });
    addLink(Trf::translation({30, 20, 0}));
    Arr<int> faces;
    ceiling->getTopOrBottomFaces(false, &faces);
    const FamilyInstance* lamp = placeOnLinked(addSocketFamily(), ceiling, faces[0], {4, 5, 3}, {1, 0, 0});
    ASSERT_TRUE(lamp);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Opens the saved project afresh each time. That file is not written again, so a new height
    // can only come from the linked file, which must be saved first.
    const auto getHeight = [&] {
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        return opened->getElementAs<FamilyInstance>(lamp->getId())->getTrf().getOrigin().z;
    };
    const double before = lamp->getTrf().getOrigin().z;
    EXPECT_NEAR(getHeight(), before, 1e-6);
    other.change([&] { ceiling->setHeightAboveLevel(-0.5); });
    other.save();
    EXPECT_NEAR(getHeight(), before - 0.5, 1e-6);
    change([&] { link->reload(); });
}

TEST_F(ChangedLinksTest, ARotatedLampIsReportedAsChanged) {
    const FamilySymbol* onWall = other.addFixture("Wall lamp", FamHost::Wall);
    FamilyInstance *free = other.place(other.addFixture("Lamp", FamHost::None), {4, 6, 0}),
                   *hung = other.placeIn(onWall, {4, 0, 1}, wall);
    addLink(kQuarterTurn);
    const FamilyInstance *freeCopy = copy(free), *hungCopy = copy(hung);
    EXPECT_EQ(getDifferences().size(), 0u);
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"turned",
         [&] {
             // The axis runs through the lamp's own origin, so the origin stays and only the
             // direction changes.
             rotateElements(&other.doc, {free->getId()}, GLine({4, 6, 0}, {4, 6, 1}), std::numbers::pi / 2);
         }},
        {"on the other side of its wall", [&] { hung->flipY(); }},
        {"its hand flipped", [&] { free->flipX(); }}};
    // The edits add up and are not undone in between. Exactly one difference per round therefore
    // also shows that putRight settled the one before.
    for (const auto& [name, work] : edits) {
        EXPECT_EQ(other.change(work), Err_Success);
        reload();
        EXPECT_EQ(getDifferences().size(), 1u) << name;
        EXPECT_EQ(getDifferences().size(), 1u) << name << ", asked again";
        putRight();
        expectLike(free, freeCopy, name);
        expectLike(hung, hungCopy, name);
        EXPECT_EQ(getDifferences().size(), 0u) << name << ", put right";
    }
    other.change(edits[0].second);
    reload();
    // The first action accepts the copy as it stands, so the list empties although the copy is not
    // turned.
    for (const WatchedDifference& each : getDifferences())
        change([&] { each.actions[0]->execute(&doc, *each.cell, each.rule); });
    EXPECT_EQ(getDifferences().size(), 0u) << "accepted as it is";
}

TEST_F(ChangedLinksTest, TagsAndDimensionsOfDeletedElementsAreListed) {
    const FamilySymbol* bench = other.addBench(OST_Furniture);
    const FamilyInstance *a = other.place(bench, {4, 1, 0}), *b = other.place(bench, {9, 1, 0});
    addLink(kQuarterTurn);
    ElementId tagId, dimensionId;
    change([&] {
        const auto* plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        tagId = draw(new IndependentTag(&doc, plan->getId(),
                                        HostOrLinkElementId(placed->getId(), ForeignElemRef(a->getId())), {33, 25, 0},
                                        true))
                    ->getId();
        OwnerArr<SegInPlaneRef> refs;
        for (const FamilyInstance* each : {a, b})
            refs.append(Owner<SegInPlaneRef>(
                new GeomSegInPlaneRef(makeLinkedGeomRef(placed->getId(), GeomRef(each->getId())))));
        // The quarter turn takes x to y, so the benches, 5 apart along x in their building, are
        // measured along y here.
        dimensionId = draw(new LinearDimString(&doc, std::move(refs), {0, 1, 0}, {0, 0, 1}, {}))->getId();
    });
    EXPECT_EQ(getDifferences().size(), 0u);
    other.change([&] { other.doc.deleteElementAndChildren(a->getId()); });
    reload();
    kvo::Set<ElementId> listed;
    for (const WatchedDifference& each : getDifferences()) {
        listed.insert(each.copyId);
        EXPECT_FALSE(each.message.isEmpty());
    }
    // The dimension still has bench b, but losing one of its two ends is enough to be listed.
    EXPECT_EQ(listed, (kvo::Set<ElementId>{tagId, dimensionId}));
}

// The length is an instance parameter.
TEST_F(ChangedLinksTest, LampsWithTheirOwnLengthAreCopiedOnce) {
    FamilyInstance* tube = other.place(other.addStretchedFamily("Tube", OST_LightingFixtures), {3, 1, 0});
    other.change([&] {
        // The value belongs to this one lamp and not to its type, so the boxes match only if the
        // copy takes it over.
        const DoubleParameterValue four(4);
        EXPECT_EQ(tube->setParameterValue(FURNITURE_WIDTH, &four), Err_Success);
    });
    addLink(kQuarterTurn);
    expectLike(tube, copy(tube), "copied");
    const std::size_t numPlaced = count<FamilyInstance>();
    EXPECT_FALSE(copy(tube)) << "it is there";
    EXPECT_EQ(count<FamilyInstance>(), numPlaced);
}

TEST_F(ChangedLinksTest, LampsFollowAMirroredOrReplacedLink) {
    FamilyInstance* lamp = other.place(other.addFixture("Lamp", FamHost::None), {4, 6, 0});
    addLink(Trf::translation({30, 20, 0}));
    const FamilyInstance* copied = copy(lamp);
    Trf mirror;
    // With the mirror plane at x = 40, the lamp goes from 4 + 30 = 34 to 46.
    mirror.setMirrorTrf({40, 0, 0}, {1, 0, 0});
    change([&] { EXPECT_EQ(transformElements(&doc, {placed->getId()}, mirror), Err_Success); });
    putRight();
    expectLike(lamp, copied, "mirrored");
    EXPECT_EQ(getDifferences().size(), 0u);

    // Only other.doc changes here and the link is not reloaded. The new place goes into a second
    // file, while the first still has the lamp at 4.
    other.change([&] { transformElements(&other.doc, {lamp->getId()}, Trf::translation({1, 0, 0})); });
    const TempFile newer;
    ASSERT_EQ(DocumentFile::saveAs(&other.doc, newer.path), Err_Success);
    const auto getPlaceThere = [&] {
        return link->getOtherADoc()->getElementAs<FamilyInstance>(lamp->getId())->getTrf().getOrigin().x;
    };
    EXPECT_NEAR(getPlaceThere(), 4, 1e-9);
    change([&] { link->setPath(newer.path.c_str()); });
    EXPECT_NEAR(getPlaceThere(), 5, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(getPlaceThere(), 4, 1e-9) << "the first file is back";
}

}  // namespace
