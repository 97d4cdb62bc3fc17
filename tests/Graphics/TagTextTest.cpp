// The texts of tags, which come from the tagged element.
#include "Annora/IndependentTag.h"
#include "Annora/LabelParamMapper.h"
#include "Annora/TagNote.h"
#include "FamilyProject.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"

namespace {

// Tags a component in a plan and checks the text, the head and the leader of the tag after edits.
// placeTaggedChair puts a unit cube at x = 3 and a tag at {3, 5, 0}, and stores both in the
// fixture for the tests that move them. The first test builds its own tag family, since it needs a
// label with a known format. Results are partly read from a reopened document as well, which shows
// that they are stored.
struct TagTextTest : FamilyProject {
    FamilyInstance* chair = nullptr;
    IndependentTag* tag = nullptr;

    void placeTaggedChair(bool hasLeader) {
        const FamilySymbol* type = addFamily("Chair", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
        chair = place(type, {3, 0, 0});
        change([&] {
            const auto* plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            const HostOrLinkElementId tagged(chair->getId());
            tag = draw(new IndependentTag(&doc, plan->getId(), tagged, {3, 5, 0}, hasLeader));
        });
    }
};

// Maps each parameter to itself, so formatTagText looks for exactly the id that it is given.
struct SameParams : LabelParamMapper {
    ElementId getParamId(const ADocument*, const HostOrLinkElementId&, ElementId id) const override { return id; }
};

TEST_F(TagTextTest, ATagShowsTheValuesOfItsElement) {
    const FamilySymbol* chair = addFamily("Chair", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    const FamilySymbol* tagType = addFamily("Tag", OST_WindowTags, [&](Family*) {
        ParamFormatting width;
        width.m_paramId = FURNITURE_WIDTH;
        width.m_prefix = "b = ";
        draw(new TagNote(&doc))->setParamFormattingArr({width});
    });
    FamilyInstance* placed = place(chair, {3, 0, 0});
    const HostOrLinkElementId tagged(placed->getId());
    const IndependentTag* tag = nullptr;
    change([&] {
        placed->addParamDouble(FURNITURE_WIDTH, 1200 * kMm);
        const auto* plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        tag = draw(new IndependentTag(&doc, plan->getId(), tagged, {3, 1, 0}, false, 0, tagType->getId()));
    });
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    EXPECT_EQ(module->getTagTextForIndependentTag(tag), "b = 1200 mm");
    AString text;
    EXPECT_EQ(module->formatTagText(&doc, tagged, tagType->getId(), FURNITURE_WIDTH, SameParams(), &text), Err_Success);
    EXPECT_EQ(text, "b = 1200 mm");
    // The label of the tag type lists the width only. Another parameter is reported as not found.
    EXPECT_EQ(module->formatTagText(&doc, tagged, tagType->getId(), FURNITURE_HEIGHT, SameParams(), &text),
              Err_NotFound);

    // Formats of older documents are upgraded, and the result is stored.
    change([&] {
        upgradeAllFormatOptions(&doc, [](const ADocument*, const ParamDef* definition, FormatOptions* format, bool) {
            // The definition can be null, so it is tested first. The new format drops the unit,
            // which turns "1200 mm" into "1200", while the prefix is kept.
            if (definition && definition->getParamId() == FURNITURE_WIDTH)
                *format = FormatOptions(1, false);
        });
    });
    EXPECT_EQ(module->getTagTextForIndependentTag(tag), "b = 1200");
    EXPECT_EQ(module->getTagTextForIndependentTag(reopen()->getElementAs<IndependentTag>(tag->getId())), "b = 1200");
}

TEST_F(TagTextTest, TagFollowsItsElementAfterAnAbandonedMove) {
    placeTaggedChair(false);
    {
        // Leaving the block without a commit abandons the move. If its step of 1 survived, the
        // head would end at x = 6 instead of 3 + 2 = 5.
        Transaction givenUp({"Tags", 0}, &doc, "Move");
        EXPECT_EQ(transformElements(&doc, {tag->getId()}, Trf::translation({1, 0, 0})), Err_Success);
    }
    change([&] { move(chair, {2, 0, 0}); });
    EXPECT_TRUE(vecAlmostEqual(tag->getHead(), {5, 5, 0}));
}

TEST_F(TagTextTest, MovingATagKeepsItsLeaderAtTheElement) {
    placeTaggedChair(true);
    const auto expect = [&](const XYZ& head, const XYZ& end) {
        const Owner<ADocument> read = reopen();
        // The document is held in a local owner because the second tag pointer belongs to it.
        for (const auto* in :
             std::initializer_list<const IndependentTag*>{tag, read->getElementAs<IndependentTag>(tag->getId())}) {
            EXPECT_TRUE(vecAlmostEqual(in->getHead(), head));
            EXPECT_TRUE(vecAlmostEqual(in->getLeader()->getHead(), head));
            const XYZ found = in->getLeader()->getEnd();
            EXPECT_TRUE(vecAlmostEqual({found.x, found.y, 0}, end)) << found.x << ' ' << found.y;
        }
    };
    // The chair fills x 3 to 4 and y 0 to 1, so the leader ends at its centre.
    expect({3, 5, 0}, {3.5, 0.5, 0});
    change([&] { EXPECT_EQ(transformElements(&doc, {tag->getId()}, Trf::translation({1, 1, 0})), Err_Success); });
    expect({4, 6, 0}, {3.5, 0.5, 0});
    change([&] { move(chair, {2, 0, 0}); });
    // With a leader, the head stays and the end follows the chair, from 3.5 to 5.5.
    expect({4, 6, 0}, {5.5, 0.5, 0});
    change([&] { EXPECT_EQ(tag->moveLeaderEnd({0, 0.25, 0}), Err_Success); });
    change([&] { move(chair, {2, 0, 0}); });
    // Once the end has been moved by hand, it no longer follows: the chair moves by 2 again, but x
    // stays 5.5.
    expect({4, 6, 0}, {5.5, 0.75, 0});
}

}  // namespace
