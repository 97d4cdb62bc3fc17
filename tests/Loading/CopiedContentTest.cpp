// Family content copied to another document must work there as in the original, whatever part is copied.
#include "Gathra/ElementGroup.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/Family/BoardFamily.h"
#include "tests/support/FailureRecorder.h"

#include <random>

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;
using IdSet = kvo::Set<ElementId>;

// Copies parts of a board family into other documents and checks that the copies are complete,
// follow their own parameters and leave the source undisturbed. prepare() fills a target, copyTo()
// copies chosen ids and returns the map from old to new ids, and countMissingParts() looks for
// references that lead nowhere. The constructor adds a labelled width and a placed group, so those
// are among the things copied.
struct CopiedContent : BoardFamily {
    CopiedContent() {
        label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
        change([&] {
            auto* leg = ExtrusionElem::create(
                &doc, addSketch(addSketchPlane(floor), {{0, 5, 0}, {1, 5, 0}, {1, 6, 0}, {0, 6, 0}}), 0, 1);
            ElementGroup::create(&doc, {leg->getId()}, "Leg")->place(Trf::translation(XYZ(5, 0, 0)));
        });
    }
    // The same elements have different ids here.
    static void prepare(ADocument& target) {
        initStyleSettings(&target, UnitSystem::Metric);
        changeIn(&target, [&] {
            // The extra materials use up ids, so an id that a copy failed to translate is likely
            // to name a wrong element or none.
            for (int i = 0; i < 7; ++i)
                target.addElement(new MaterialElem(&target, "Oak"));
        });
    }
    // The change is made in the target, with failures resolved by their first resolution. Ids in
    // the result are keyed by the source document.
    IdMap copyTo(ADocument& target, const IdSet& ids, bool withParents) {
        IdMap map;
        EXPECT_EQ(
            Err_Success,
            changeIn(
                &target, [&] { XDocCopyFamElems::go(&doc, ids, ElementId(), &map, &target, withParents, nullptr); },
                true));
        return map;
    }
    // Counts each id that an element names but the document does not hold, once per element naming
    // it. Negative ids are not looked up.
    static int countMissingParts(const ADocument& doc) {
        int numMissing = 0;
        for (ElementId id : doc.getAllElementIds()) {
            IdSet named;
            collectElementIds(*doc.getElement(id), &named);
            for (ElementId other : named)
                numMissing += other.getInt() >= 0 && !doc.getElement(other);
        }
        return numMissing;
    }
};

}  // namespace

TEST_F(CopiedContent, CopiedContentFollowsTheCopiedFamilysParameters) {
    ADocument target;
    prepare(target);
    const IdMap map = copyTo(target, {table->getId()}, true);
    auto* copy = target.getElementAs<Family>(map.at(table->getId()));
    // The copied family must own the target before its width is changed in the next transaction.
    changeIn(&target, [&] {
        target.setOwnerFamilyId(copy->getId());
        target.setFamilyOwned(true);
    });
    // A width of 5 must give the copied board a volume of 10, while the original keeps its 6. This
    // shows that the copy follows its own family.
    changeIn(&target, [&] { copy->setValue(FURNITURE_WIDTH, 5.0); });
    EXPECT_NEAR(10, target.getElementAs<ExtrusionElem>(map.at(board->getId()))->getGeometry()->computeVolume(), 1e-9);
    EXPECT_NEAR(6, board->getGeometry()->computeVolume(), 1e-9);
}

TEST_F(CopiedContent, PartialCopiesHaveNoMissingReferences) {
    // Fixed seeds make a failing selection repeatable. Odd seeds copy with parents, even ones
    // without.
    for (unsigned seed = 0; seed < 40; ++seed) {
        std::mt19937 random(seed);
        IdSet ids;
        // Picks about a third of the elements. The family itself is left out, so its contents are
        // copied without it being asked for.
        for (ElementId id : doc.getAllElementIds())
            if (random() % 3 == 0 && id != table->getId())
                ids.insert(id);
        ADocument target;
        prepare(target);
        copyTo(target, ids, seed % 2);
        EXPECT_EQ(0, countMissingParts(target)) << "seed " << seed;
    }
}

TEST_F(CopiedContent, CopyingContentCausesNoWarningsOrRegeneration) {
    LinearConstraint* chain = nullptr;
    change([&] {
        // The chain measures three planes, of which the copy below takes two, so the constraint
        // arrives with one reference lacking.
        chain = LinearConstraint::create(&doc, {refTo(left), refTo(right), refTo(addPlane(0, 7))}, {1, 0, 0}, {0, 0, 1},
                                         ElementId());
    });
    ADocument target;
    prepare(target);
    std::vector<FailureDefinitionId> failures;
    // Created after the chain was drawn, so the regeneration caused by that is not in the log.
    RegenLog log(&doc);
    {
        // This transaction is on the source and stays open during both copies, while copyTo()
        // opens its own on the target. Whatever the copying does to the source would show at its
        // commit.
        Transaction transaction({}, &doc, "Save out");
        recordFailures(&transaction, &failures);
        copyTo(target, {chain->getId(), left->getId(), right->getId()}, false);  // the third plane is not copied
        copyTo(target, {sketch->getId(), sketch->getCurveElem(0)->getId()}, false);
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    // Checked after the commit, when failures and regeneration of the source would have been
    // recorded.
    EXPECT_TRUE(failures.empty());
    EXPECT_TRUE(log.getExecuted().empty());
}
