// Texts, labels and leaders as drawn by an instance.
#include "Annora/Leader.h"
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteAttributes.h"
#include "Annora/TextNoteData.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Millimetres.h"
#include "Pictal/GGroup.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"
#include "World.h"

#include <cmath>

namespace {

// Used for texts that must be drawn as a single node, even when they contain a line break. The
// cast is unchecked and the result points into the group, so it is read only while the group
// exists.
const GText* onlyText(const GGroup& group) {
    EXPECT_EQ(group.numSubNodes(), 1);
    return static_cast<const GText*>(group.getSubNode(0));
}

// The estimate must cover the width in a wide font, with at most a quarter to spare.
TEST(Texts, TextWidthEstimateCoversAllLetters) {
    // Widths are for a text size of 1. The rows mix wide and narrow letters on purpose of the
    // bounds: "mmm" needs 1.17 a letter but "Lillie" allows at most 0.57, so one flat width for
    // all letters cannot pass.
    const struct {
        const char* text;
        double drawn;
    } rows[] = {{"3000 mm", 5.77}, {"1.89 m2", 4.98}, {"mmm", 3.51}, {"First floor", 5.71}, {"Lillie", 2.74}};
    for (const auto& row : rows) {
        double width = 0, height = 0;
        GText::measure(row.text, 1, &width, &height);
        EXPECT_GE(width, row.drawn) << row.text;
        EXPECT_LE(width, 1.25 * row.drawn) << row.text;
    }
}

TEST_F(World, TextStaysReadableInRotatedAndMirroredInstances) {
    ElementId type;
    change([&] { type = draw(new TextNoteAttributes(&doc, "Large", 1.0))->getId(); });
    // The note is two lines long and starts at x = 1. With its width of 2.76 it reaches x = 3.76,
    // the number that returns in the rows below.
    TextNote seat(&doc, type, "Seat\nNo 1", {1, 0, 0});
    const Owner<TextNoteData> note = seat.makeData();
    EXPECT_NEAR(note->getLineWidth(), 2.76, 1e-9);
    EXPECT_NEAR(note->getHeight(), 2.5, 1e-9);
    Trf half, mirror;
    half.setToRotation({0, 0, 1}, std::acos(-1.0));
    mirror.setMirrorTrf({0, 0, 0}, {1, 0, 0});
    // A row holds its transform by reference, so the transforms are named locals that outlive the
    // loop.
    struct Row {
        const Trf& trf;
        bool keepReadable;
        XYZ origin, base;
    };
    const Trf none;
    // A half turn carries the text to x from -1 to -3.76. Left as it is, it starts at -1 and reads
    // backwards along -x; kept readable, it starts at the opposite corner, (-3.76, 2.5), and reads
    // along +x. The mirrored text also starts at -3.76, even without the flag.
    for (const Row& row : {Row{none, true, {1, 0, 0}, {1, 0, 0}}, Row{half, false, {-1, 0, 0}, {-1, 0, 0}},
                           Row{half, true, {-3.76, 2.5, 0}, {1, 0, 0}}, Row{mirror, false, {-3.76, 0, 0}, {1, 0, 0}}}) {
        GGroup group;
        ASSERT_EQ(addTextNoteToGGroup(&doc, note.get(), nullptr, row.trf, &group, row.keepReadable), Err_Success);
        const GText* text = onlyText(group);
        EXPECT_TRUE(vecAlmostEqual(text->getCoord(), row.origin)) << text->getCoord().x << " " << text->getCoord().y;
        EXPECT_TRUE(vecAlmostEqual(text->getBaseVec(), row.base));
        // Base and up must form a right-handed pair in every row, so the letters themselves are
        // never mirrored.
        EXPECT_TRUE(vecAlmostEqual(vecCross(text->getBaseVec(), text->getUpVec()), {0, 0, 1}));
    }
}

TEST_F(World, LabelsShowTheTaggedElementsValues) {
    Element* chair = nullptr;
    change([&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        // A level serves as the tagged element; all the label needs is an element that has the
        // parameter.
        chair = addLevel(0);
        chair->addParamDouble(FURNITURE_WIDTH, 1200 * kMm);
    });
    TagNote label(&doc);
    // The chair is given a width but no height. The missing value leaves its prefix in the text
    // with nothing after it.
    ParamFormatting width, gone;
    width.m_paramId = FURNITURE_WIDTH;
    width.m_prefix = "b = ";
    gone.m_paramId = FURNITURE_HEIGHT;
    gone.m_prefix = ", h = ";
    label.setParamFormattingArr({width, gone});
    const Owner<TextNoteData> data = label.makeData();
    const auto* labelData = static_cast<const TagNoteData*>(data.get());
    GGroup group;
    ASSERT_EQ(addTagNoteToGGroup(&doc, labelData, 4, nullptr, Trf(), HostOrLinkElementId(chair->getId()), &group, true),
              Err_Success);
    EXPECT_EQ(onlyText(group)->getText(), "b = 1200 mm, h = ");
    EXPECT_EQ(onlyText(group)->getTag(), 4);
    // No element has this id, so the call must fail instead of drawing an empty label.
    EXPECT_NE(addTagNoteToGGroup(&doc, labelData, 0, nullptr, Trf(), HostOrLinkElementId(ElementId(999)), &group, true),
              Err_Success);
    OwnerArr<TagNoteData> labels;
    // The release hands the data over to the array, which owns it from here on.
    labels.append(static_cast<TagNoteData*>(label.makeData().release()));
    Arr<Atom> parents;
    addTagLabelParents(&doc, labels, chair->getId(), &parents);
    // The label depends on this one parameter of the chair, so the parameter must be listed among
    // its parents.
    EXPECT_TRUE(parents.contains(Atom(AtomType::Param, chair->getId(), FURNITURE_WIDTH)));
}

TEST_F(World, LeaderLeavesItsTextHorizontally) {
    Leader leader({0, 0, 0});
    leader.setEnd({5, 5, 0});
    // Without an elbow there is nothing to adjust.
    EXPECT_FALSE(leader.adjustLeader(nullptr));
    leader.setElbow({3, 0, 0});
    EXPECT_EQ(leader.movePick({0, 2, 0}, Leader::Part::Head), Err_Success);
    // 7 is no part of a leader. The refused move must leave the head at a height of 2, or the
    // elbow would end up at 4 below.
    EXPECT_EQ(leader.movePick({0, 2, 0}, 7), Err_InvalidInput);
    EXPECT_TRUE(leader.adjustLeader(nullptr));
    // The elbow keeps its x of 3 and takes the height of the moved head, which makes the first leg
    // horizontal.
    EXPECT_TRUE(vecAlmostEqual(leader.getElbow(), {3, 2, 0}));
    GGroup group;
    leader.addToCommonGRep(&group, nullptr, nullptr, true);
    EXPECT_EQ(group.numSubNodes(), 2);
    // Of the two candidates, (1, 0, 0) is nearer to (5, 0, 0): 4 away against 6.
    EXPECT_TRUE(vecAlmostEqual(getLeaderAttachPnt({5, 0, 0}, {-1, 0, 0}, {1, 0, 0}), {1, 0, 0}));
}

}  // namespace
