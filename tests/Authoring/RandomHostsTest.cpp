// Moves, turns, mirrors, copies and changes in-place walls and floors at random, together with their windows, doors and
// hatches. Each insert must stay in its host and cut it, exactly as after a full regeneration.
#include "Formex/Plane.h"
#include "Formex/SolidQueries.h"
#include "Kernova/Forms/Opening.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Wallix/SketchedHost.h"
#include "tests/Authoring/OpenableBuilding.h"
#include "tests/support/RandomEdits.h"

namespace {

// Puts three in-place hosts, two walls and a slab, through 25 random edits per seed, together with
// the windows, doors and hatches set into them. The edits find their elements through anyOne,
// which tells hosts from inserts by category, so copies and pasted elements become candidates too.
// After an edit, check tests the opening of each insert against the solid of its host. Now and
// then it also compares the document with a reopened copy in which everything was regenerated.
struct RandomHostsTest : OpenableBuilding, testing::WithParamInterface<int>, RandomEdits {
    const FamilySymbol* hatches = loadDrawnFamily(&doc, "Hatch", OST_SpecialityEquipment, [](ADocument* drawn) {
        Drawing drawing(drawn);
        const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
        // Takes half the side: 4 gives a sample floor of 8 by 8, 0.5 an opening of 1 by 1. Both
        // are centred on the origin, which expectInHost relies on when it tests a point at x = y =
        // 0.
        const auto addSquare = [&](double half) {
            return drawing.addSketch(plane, {{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}});
        };
        const ElementId layers = drawing.draw(new BasicWallType(drawn, 0.5, WallFunction::Exterior))->getId();
        const Element* sample = Floor::create(drawn, layers, addSquare(4));
        auto* family = asKindOf<Family>(drawn->getOwnerFamilyBase());
        family->updateDummyRefIds({sample->getId()});
        family->addDummyRefTypeId(FamHost::Floor);
        EXPECT_TRUE(Opening::create(drawn, sample->getId(), addSquare(0.5)));
    });

    RandomHostsTest() : RandomEdits(&doc, GetParam()) {
        // The three hosts start apart from each other: one wall runs along X, one along Y, and the
        // slab lies beyond both.
        drawInPlace(OST_Walls, "Wall", [&] { addBox({0, 0, 0}, {10, 0.5, 10}); });
        drawInPlace(OST_Walls, "Side", [&] { addBox({20, 0, 0}, {20.8, 12, 6}); });
        drawInPlace(OST_Floors, "Slab", [&] { addBox({0, 20, 0}, {10, 28, 0.8}); });
        // Warnings and anything milder let an edit go on; graver failures are handed to
        // World::Agree.
        answer = [](FailuresAccessor& failures) {
            return failures.getSeverity() <= FailureSeverity::Warning ? FailureProcessingResult::Continue
                                                                      : World::Agree().preprocessFailures_(&failures);
        };
    }
    // In-place walls and floors are family instances like their inserts, so only the category
    // separates the two.
    static bool isHost(const FamilyInstance* one) {
        return one->getCategoryId() == OST_Walls || one->getCategoryId() == OST_Floors;
    }
    // Collects the candidates anew on each call, because edits add and delete elements. Instances
    // inside a family and placeholders are left out. Returns null if none is left, so callers must
    // check.
    FamilyInstance* anyOne(bool host) {
        std::vector<FamilyInstance*> all;
        for (const ElementId id : doc.getAllElementIds())
            if (auto* one = doc.getElementAs<FamilyInstance>(id);
                one && !one->getFamilyId().isValid() && !one->isPlaceholder() && isHost(one) == host)
                all.push_back(one);
        return all.empty() ? nullptr : all[roll(int(all.size()))];
    }
    void place() {
        const FamilyInstance* host = anyOne(true);
        const Outline box = boxOf(host);
        if (!host)
            return;
        const XYZ size = box.getMax() - box.getMin();
        // Steps of an eighth: anywhere along X and Y, but only in the lower half of the height. In
        // the first wall, rolls of 4, 8 and 2 give (5, 0.5, 2.5). For a turned host the box is
        // larger than the solid, so the point may lie beside it.
        const XYZ at = box.getMin() + XYZ(size.x * roll(9) / 8, size.y * roll(9) / 8, size.z * roll(5) / 8);
        Drawing::place(host->getCategoryId() == OST_Floors ? hatches : roll(2) ? windows : doors, at, host);
    }
    // Whole steps from -3 to 3 along X and Y. Height changes only if roll(4) gives 0, and then by
    // -1, 0 or 1.
    XYZ anyWay() { return {roll(7) - 3.0, roll(7) - 3.0, roll(4) ? 0 : roll(3) - 1.0}; }
    // Picks one to three times. Repeated picks merge in the set and missing ones are skipped, so
    // the result can be smaller or even empty.
    kvo::Set<ElementId> some() {
        kvo::Set<ElementId> ids;
        for (int i = roll(3); i >= 0; --i)
            if (const FamilyInstance* one = anyOne(roll(2)))
                ids.insert(one->getId());
        return ids;
    }
    Arr<ElementId> someList() {
        Arr<ElementId> ids;
        for (const ElementId id : some())
            ids.append(id);
        return ids;
    }
    void copy() {
        kvo::Map<ElementId, ElementId> copies;
        kvo::Set<ElementId> moved;
        // Any result other than zero is an error, and nothing is moved then.
        if (copyElementsInPlace(&doc, nullptr, someList(), &copies))
            return;
        // Moves only the copied instances that stand outside any family.
        for (const auto& [from, to] : copies)
            if (const auto* one = doc.getElementAs<FamilyInstance>(to); one && !one->getFamilyId().isValid())
                moved.insert(to);
        transformElements(&doc, moved, Trf::translation(anyWay()));
    }
    void paste() {
        PasteOptions options;
        options.trf = Trf::translation(anyWay());
        Arr<ElementId> pasted;
        if (copyToClipboard(&doc, nullptr, someList()) == Err_Success)
            pasteFromClipboard(&doc, nullptr, options, &pasted);
        // Also runs after a failed copy, so that no content is left for a later paste.
        clearClipboards();
    }
    void turn() {
        Trf trf;
        // Multiples of 30 degrees about a vertical axis through (5, 5); a roll of 0 leaves
        // everything in place.
        trf.setToRotationAtPoint({5, 5, 0}, {0, 0, 1}, M_PI / 6 * roll(12));
        transformElements(&doc, some(), trf);
    }
    // The plane is x = 5 or y = 5. The first wall, from x = 0 to 10, falls onto itself in the
    // former and moves to y = 9.5 to 10 in the latter.
    void mirror() { mirrorElements(&doc, some(), Plane(roll(2) ? XYZ(1, 0, 0) : XYZ(0, 1, 0), {5, 5, 0})); }
    void flip() {
        if (FamilyInstance* insert = anyOne(false))
            roll(2) ? insert->flipX() : insert->flipY();
    }

    // The centre of the opening must be free of the host's solid.
    void expectInHost(const FamilyInstance* insert) {
        const int id = insert->getId().getInt();
        const auto* host = doc.getElementAs<FamilyInstance>(insert->getHostId());
        // A failed ASSERT leaves only this method, so check still goes on to the next insert.
        ASSERT_TRUE(host && host->getComputedSymbol()) << id;
        const Geometry* solid = host->getComputedSymbol()->getGeometry();
        ASSERT_TRUE(solid) << id;
        const bool isHatch = insert->getFamInstFamily()->getName() == "Hatch";
        // The point is given in the insert's own coordinates, so it follows each turn, mirroring
        // and flip that its transform records.
        const XYZ middle = insert->getTrf().mapPoint(
            isHatch ? XYZ(0, 0, -0.2) : XYZ(0, 0, insert->getCategoryId() == OST_Windows ? 2 : 1));
        // The solid belongs to the host's symbol, so the point must go back through the host's
        // transform. With a host shifted by (3, 0, 0), the point (8, 0.25, 2) becomes (5, 0.25,
        // 2).
        const XYZ inType = host->getTrf().invert().mapPoint(middle);
        EXPECT_EQ(classifyPointInSolid(*solid, inType), 0) << id << " leaves its host closed";
    }
    void check() {
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* one = doc.getElementAs<FamilyInstance>(id);
                one && !one->getFamilyId().isValid() && !isHost(one) && !one->isPlaceholder())
                expectInHost(one);
        // The full comparison runs for one roll in five, and whenever something has failed. The
        // roll comes first, so a failure does not change how many numbers are drawn.
        if (roll(5) && !HasFailure())
            return;
        const Owner<ADocument> opened = reopen();
        ASSERT_TRUE(opened);
        // Touching all atoms makes the copy regenerate everything, while doc keeps the result of
        // its step-by-step updates.
        World::changeIn(
            opened.get(), [&] { markAllAtomsTouched(opened.get()); }, true);
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* one = doc.getElementAs<FamilyInstance>(id);
                one && !one->getFamilyId().isValid() && !one->isPlaceholder()) {
                const auto* anew = opened->getElementAs<FamilyInstance>(id);
                ASSERT_TRUE(anew) << id.getInt();
                EXPECT_TRUE(anew->getTrf().isEqual(one->getTrf())) << id.getInt();
                // Volume shows a missing cut even if the transforms agree: a hatch of 1 by 1
                // through the slab of 0.8 takes away 0.8.
                EXPECT_NEAR(volumeOfAll(anew), volumeOfAll(one), 1e-6) << id.getInt();
            }
    }
    // Insert and move are listed twice to give them a larger share of the ten entries.
    std::vector<Kind> edits = {
        {"insert", [&] { place(); }},
        {"insert", [&] { place(); }},
        {"move", [&] { transformElements(&doc, some(), Trf::translation(anyWay())); }},
        {"move", [&] { transformElements(&doc, some(), Trf::translation(anyWay())); }},
        {"turn", [&] { turn(); }},
        {"mirror", [&] { mirror(); }},
        {"flip", [&] { flip(); }},
        {"copy", [&] { copy(); }},
        {"paste", [&] { paste(); }},
        {"delete",
         [&] {
             // Takes a host only if the roll is 0, one time in four, so that hosts do not run out
             // too soon.
             if (const FamilyInstance* one = anyOne(roll(4) == 0))
                 doc.deleteElementAndChildren(one->getId());
         }},
    };
};

TEST_P(RandomHostsTest, InsertsCutTheirHostAfterRandomEdits) {
    run(25, edits, [&] { check(); });
}
// The end of the range is excluded: the seeds are 1, 2 and 3.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomHostsTest, testing::Range(1, 4));

}  // namespace
