// A truss with two chords and three posts between them.
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Positioning/InsertionCurveSteps.h"
#include "Regeneration/FamSymParExecData.h"
#include "Regeneration/FamilySymbolFailures.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Trussel/Truss.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/OldDocument.h"
#include "tests/support/TrussFamily.h"

namespace {

// Tests call build() first, which fills in the levels and the truss; these pointers are null until
// then. They often compare the truss by the text that describe() makes of its members.
struct TrussTest : FramingWorld {
    Drawing building{&project};
    TrussFamily family;
    Level *ground = nullptr, *roof = nullptr;
    Truss* truss = nullptr;

    // Without lines, the family is drawn with its chords 3 apart. A failed ASSERT leaves only this
    // method, so the calling test would still go on.
    void build(const std::vector<GLine>& lines = {}) {
        if (lines.empty())
            family.draw(3);
        else
            family.draw(lines);
        const FamilySymbol* shape = loadFamily(&project, family.path);
        ASSERT_TRUE(shape);
        change([&] {
            ground = building.addLevel(0), roof = building.addLevel(10);
            truss = building.addTruss(shape, type, {0, 0, 10}, {12, 0, 10});
        });
        ASSERT_TRUE(truss);
    }
    // The members with their positions along the truss, and their volumes.
    static std::string describe(ADocument* doc, ElementId id) {
        // Sorting makes the text independent of the order of the members. It compares characters,
        // so 10.50 comes before 3.50. Members that are not family instances are left out.
        std::vector<std::string> lines;
        for (const auto& [tag, member] : doc->getElementAs<Truss>(id)->getMembers())
            if (const auto* beam = doc->getElementAs<FamilyInstance>(member)) {
                char line[60];
                std::snprintf(line, sizeof line, "%.2f:%.2f ", beam->getCurveDriver()->getStart().x, volumeOf(beam));
                lines.push_back(line);
            }
        std::sort(lines.begin(), lines.end());
        std::string text;
        for (const std::string& line : lines)
            text += line;
        return text;
    }
    // Does the work as one change and expects the same text after it, after undo and redo, and in
    // the reopened project. The expected text may equal the earlier one, for edits that must keep
    // the shape.
    template <class Work>
    void edit(const std::string& expected, Work work) {
        const ElementId id = truss->getId();
        const std::string before = describe(&project, id);
        change(work);
        EXPECT_EQ(describe(&project, id), expected);
        ASSERT_TRUE(project.getTransactions().undo());
        EXPECT_EQ(describe(&project, id), before);
        ASSERT_TRUE(project.getTransactions().redo());
        EXPECT_EQ(describe(&project, id), expected);
        const Owner<ADocument> opened = reopen();
        EXPECT_EQ(describe(opened.get(), id), expected);
        // The pointer is fetched again by id rather than kept across undo and redo; tests that go
        // on with the truss after edit() rely on this.
        truss = project.getElementAs<Truss>(id);
    }
};

TEST_F(TrussTest, TrussPostsReachBetweenTheChords) {
    build();
    // A chord is 12 long with a section of 0.5 x 1, hence 6.00. A post spans 3 between the chord
    // lines, but loses half a chord height, 0.5, at both ends: 2 * 0.5 * 1 = 1.00.
    EXPECT_EQ(describe(&project, truss->getId()), "0.00:6.00 0.00:6.00 3.00:1.00 6.00:1.00 9.00:1.00 ");
    const FamilyInstance* joist = FramingWorld::draw(new GLine({6, 0, 13}, {6, 8, 13}));
    change([&] { autoJoin(&project, false, {joist->getId()}); });
    // The joist ends at the side of the upper chord, half a chord width from its line: (8 - 0.25)
    // * 0.5 = 3.875.
    EXPECT_NEAR(volumeOf(joist), 3.875, 1e-6);
    // With the chords 4 apart, a post keeps 4 - 2 * 0.5 = 3 of its length, so its volume becomes
    // 1.50. Loading the family again must bring this to the existing truss.
    family.draw(4);
    edit("0.00:6.00 0.00:6.00 3.00:1.50 6.00:1.50 9.00:1.50 ", [&] {
        EXPECT_EQ(
            ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, family.path, nullptr, nullptr),
            Err_Success);
    });
}

TEST_F(TrussTest, PurlinsRiseWithTheirTrusses) {
    build();
    const Truss* other = nullptr;
    change([&] {
        const auto* shape = project.getElementAs<FamilySymbol>(truss->getTrussTypeId());
        other = building.addTruss(shape, type, {0, 8, 10}, {12, 8, 10});
    });
    const FamilyInstance* purlin = FramingWorld::draw(new GLine({6, 0, 13}, {6, 8, 13}));
    change([&] { autoJoin(&project, false, {purlin->getId()}); });
    // The trusses go up by 1 and then down by 1. The purlin is not among the moved elements, so
    // its height shows that it follows them through its joins.
    for (const double height : {14.0, 13.0}) {
        const Trf way = Trf::translation({0, 0, height > 13 ? 1.0 : -1.0});
        change([&] { transformElements(&project, {truss->getId(), other->getId()}, way); });
        for (const int end : {0, 1})
            EXPECT_NEAR(purlin->getCurveDriver()->getCurve()->getEnd(end).z, height, 1e-9);
        // Both ends lose 0.25 at a chord: (8 - 0.5) * 0.5 = 3.75.
        EXPECT_NEAR(volumeOf(purlin), 3.75, 1e-6) << "it still ends at both";
    }
}

TEST_F(TrussTest, TrussPostsEndAtTheirChordsAlsoAboveAColumn) {
    build();
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    // The column stands right below the middle post of the next truss, at x = 6. That post must
    // still end at the lower chord and not at the column, so the volumes stay the usual ones.
    change([&] { ColumnFamily::place(&building, post, {6, 8, 0}, ground, roof); });
    change([&] {
        const auto* shape = project.getElementAs<FamilySymbol>(truss->getTrussTypeId());
        truss = building.addTruss(shape, type, {0, 8, 10}, {12, 8, 10});
    });
    EXPECT_EQ(describe(&project, truss->getId()), "0.00:6.00 0.00:6.00 3.00:1.00 6.00:1.00 9.00:1.00 ");
}

TEST_F(TrussTest, KneeBracesOfATrussEndAtItsColumn) {
    // A chord and a brace that runs from x = 3 on the chord down to the column, 3 below the chord
    // line. The y of the family drawing becomes the height in the project.
    build({GLine({0, 0, 0}, {12, 0, 0}), GLine({3, 0, 0}, {0, -3, 0})});
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    change([&] { ColumnFamily::place(&building, post, {0, 0, 0}, ground, roof); });
    change([&] { autoJoin(&project, true, {}); });
    for (const auto& [tag, id] : truss->getMembers()) {
        Outline box;
        ASSERT_TRUE(project.getElement(id)->getBBox(&box));
        // The column is 0.5 wide round x = 0, so both members must begin at its face at 0.25.
        EXPECT_NEAR(box.getMin().x, 0.25, 1e-6) << tag;
    }
}

// Its beams are 0.5 wide and 1 high.
TEST_F(TrussTest, TrussPostsStandInTheTrussPlane) {
    build();
    for (const auto& [tag, id] : truss->getMembers()) {
        Outline box;
        ASSERT_TRUE(project.getElement(id)->getBBox(&box));
        // The truss runs along x, so y shows the width of 0.5. A post turned by 90 degrees would
        // measure 1 here.
        EXPECT_NEAR(box.getMax().y - box.getMin().y, 0.5, 1e-6) << tag;
    }
}

// The left rafter consists of two lines, with a strut between them.
TEST_F(TrussTest, UnsupportedTrussMembersShareACorner) {
    const XYZ heel, middle(3, 2.25, 0), ridge(6, 4.5, 0), foot(6, 0, 0), end(12, 0, 0);
    build({GLine(heel, end), GLine(heel, middle), GLine(middle, ridge), GLine(ridge, end), GLine(foot, ridge),
           GLine(foot, middle)});
    std::vector<Outline> boxes;
    std::vector<double> volumes;
    // The results are picked by index below, which relies on the members coming in the order of
    // the lines: 1 and 2 are the halves of the left rafter, 3 is the right one and 4 the post
    // under the ridge.
    for (const auto& [tag, id] : truss->getMembers()) {
        boxes.emplace_back();
        ASSERT_TRUE(project.getElement(id)->getBBox(&boxes.back()));
        volumes.push_back(volumeOf(project.getElementAs<FamilyInstance>(id)));
    }
    ASSERT_EQ(boxes.size(), 6u);
    EXPECT_NEAR(boxes[2].getMax().x, 6, 1e-6);
    EXPECT_NEAR(boxes[3].getMin().x, 6, 1e-6);
    EXPECT_NEAR(boxes[4].getMax().z, 13.3, 1e-6) << "the post ends at the lower underside";
    // The rafters have the same slope and length, so the two halves must make up as much as the
    // undivided one.
    EXPECT_NEAR(volumes[1] + volumes[2], volumes[3], 1e-6);

    kvo::Map<ElementId, ElementId> copies;
    const std::string members = describe(&project, truss->getId());
    edit(members, [&] { EXPECT_EQ(transformElements(&project, {truss->getId()}, Trf::translation({0, 9, 0})), 0); });
    change([&] { EXPECT_EQ(copyElementsInPlace(&project, nullptr, {truss->getId()}, &copies), Err_Success); });
    EXPECT_EQ(describe(&project, copies.at(truss->getId())), members);
}

// This includes a copy that coincides with its original.
TEST_F(TrussTest, PastedTrussPostKeepsItsLineLength) {
    build();
    Arr<ElementId> members, pasted;
    for (const auto& [tag, member] : truss->getMembers())
        members.push_back(member);
    kvo::Map<ElementId, ElementId> copies;
    change([&] { EXPECT_EQ(copyElementsInPlace(&project, nullptr, members, &copies), Err_Success); });
    const ElementId post = copies.at(members[members.size() - 1]);
    ASSERT_NEAR(volumeOf(project.getElementAs<FamilyInstance>(post)), 1.0, 1e-6) << "between the copied chords";
    EXPECT_EQ(copyToClipboard(&project, nullptr, {post}), Err_Success);
    PasteOptions options;
    options.levelId = roof->getId();
    // The post, the last member, is now pasted without its chords. Although it lies where the
    // original does, the original chords must not cut it: it keeps 3 * 0.5 * 1 = 1.50.
    change([&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    EXPECT_NEAR(volumeOf(project.getElementAs<FamilyInstance>(pasted[0])), 1.5, 1e-6);
}

TEST_F(TrussTest, TrussMembersAreComputedAfterTheirTruss) {
    build();
    const FamilyInstance* loose = draw(new GLine({0, 20, 10}, {12, 20, 10}));
    const auto getParents = [&](ElementId member) {
        Arr<Atom> parents;
        ComputeInsertionCurveRegenStep(member).getAllOrderOnlyParents(&project, &parents);
        return parents;
    };
    EXPECT_EQ(truss->getMembers().size(), 5u);
    // Exactly one parent is expected, the TrussMember atom of the truss, which puts the members
    // after the truss in the order of computation. The loose beam has none.
    for (const auto& [tag, member] : truss->getMembers())
        EXPECT_EQ(getParents(member), Arr<Atom>{Atom(AtomType::TrussMember, truss->getId())});
    EXPECT_TRUE(getParents(loose->getId()).empty());
}

TEST_F(TrussTest, TrussFollowsAndEndsAtItsColumns) {
    build();
    const FamilySymbol* post = ColumnFamily{1.0}.load(&project);
    FamilyInstance* columns[2] = {};
    change([&] {
        for (int i : {0, 1})
            columns[i] = ColumnFamily::place(&building, post, {12.0 * i, 0, 0}, ground, roof, 5);
    });
    // Columns 1.0 wide take half their width off both ends of the chords: (12 - 1) * 0.5 = 5.50.
    edit("0.00:5.50 0.00:5.50 3.00:1.00 6.00:1.00 9.00:1.00 ", [&] { autoJoin(&project, true, {}); });
    const ElementId last = columns[1]->getId();
    // Moving the last column by 2 stretches the truss to 14. The chords get (14 - 1) * 0.5 = 6.50,
    // and the posts stay at the quarters, 3.50, 7.00 and 10.50.
    edit("0.00:6.50 0.00:6.50 10.50:1.00 3.50:1.00 7.00:1.00 ", [&] {
        EXPECT_EQ(transformElements(&project, {last}, Trf::translation({2, 0, 0})), Err_Success);
    });
    const ElementId id = truss->getId();
    change([&] { EXPECT_EQ(truss->setEnds({0, 1, 10}, {14, 1, 10}), Err_Success); });
    EXPECT_FALSE(truss->restsOn(last));
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_TRUE(project.getElementAs<Truss>(id)->restsOn(last));
    for (const double way : {5.0, -5.0})
        change([&] { EXPECT_EQ(transformElements(&project, {id}, Trf::translation({0, way, 0})), Err_Success); });
    EXPECT_TRUE(project.getElementAs<Truss>(id)->restsOn(last)) << "back again";
    const Element* next = nullptr;
    change([&] { next = ColumnFamily::place(&building, post, {14, 20, 0}, ground, roof, 5); });
    change([&] { EXPECT_EQ(transformElements(&project, {id}, Trf::translation({0, 20, 0})), Err_Success); });
    EXPECT_TRUE(project.getElementAs<Truss>(id)->restsOn(next->getId())) << "it has found another one";
}

// Its beams are 0.5 wide and 1 high. In older files, the posts were rotated by 90 degrees.
TEST_F(TrussTest, OldTrussPostsAreTurnedIntoTheTrussPlane) {
    build();
    std::vector<ElementId> posts;
    for (const auto& [tag, id] : truss->getMembers())
        if (project.getElementAs<FamilyInstance>(id)->getStructType() == StructuralType::Brace)
            posts.push_back(id);
    ASSERT_EQ(posts.size(), 3u);
    // Turning the posts by hand gives the project the state of such an older file, and opening it
    // is expected to bring the angle back to 0.
    for (const ElementId post : posts)
        set(project.getElementAs<FamilyInstance>(post), STRUCTURAL_BEND_DIR_ANGLE, M_PI / 2);
    OldDocument old(project, 1500);
    const ADocument* opened = old.open();
    for (const ElementId post : posts)
        EXPECT_NEAR(opened->getElement(post)->getParameterValue(STRUCTURAL_BEND_DIR_ANGLE)->asDouble(), 0, 1e-9);
    old.expectDone();
}

// If truss and level are moved together, the truss must move only once. If it is moved alone, it gets another level.
TEST_F(TrussTest, TrussFollowsTheNearestLevel) {
    build();
    Level* attic = nullptr;
    change([&] { attic = building.addLevel(20); });
    const auto expectHeight = [&](double height, const auto& work) {
        edit("0.00:6.00 0.00:6.00 3.00:1.00 6.00:1.00 9.00:1.00 ", work);
        EXPECT_NEAR(truss->getCurveDriver()->getStart().z, height, 1e-9);
    };
    const auto lift = [&](const kvo::Set<ElementId>& ids, double way) {
        EXPECT_EQ(transformElements(&project, ids, Trf::translation({0, 0, way})), Err_Success);
    };
    expectHeight(11, [&] { roof->setElevation_(11); });
    expectHeight(12, [&] { lift({roof->getId(), truss->getId()}, 1); });
    // At 19 the truss is nearer to the attic at 20 than to the roof at 12, so it changes its
    // level. Hence the roof no longer moves it, while the attic, raised by 1, takes it from 19 to
    // 20.
    expectHeight(19, [&] { lift({truss->getId()}, 7); });
    expectHeight(19, [&] { roof->setElevation_(13); });
    expectHeight(20, [&] { attic->setElevation_(21); });
}

// There is no level above that.
TEST_F(TrussTest, TrussCanBePastedToTheHighestLevel) {
    build();
    Level* attic = nullptr;
    Arr<ElementId> pasted;
    change([&] { attic = building.addLevel(20); });
    EXPECT_EQ(copyToClipboard(&project, nullptr, {truss->getId()}), Err_Success);
    PasteOptions options;
    options.levelId = attic->getId();
    change([&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    // The pasted elements are searched for the truss, and the test returns once it is checked, so
    // the failure at the end means that there was none.
    for (const ElementId id : pasted)
        if (const auto* copy = project.getElementAs<Truss>(id)) {
            EXPECT_NEAR(copy->getCurveDriver()->getStart().z, 20, 1e-9);
            EXPECT_EQ(describe(&project, id), describe(&project, truss->getId()));
            return;
        }
    ADD_FAILURE() << "not pasted";
}

TEST_F(TrussTest, FailedTrussTypeNamesTheTrussesUsingIt) {
    build();
    auto* shape = project.getElementAs<FamilySymbol>(truss->getTrussTypeId());
    project.getFailures()->clearShown();
    EXPECT_NE(World::changeIn(&project,
                              [&] {
                                  FamSymParExecErrStatus status;
                                  // The failure is reported for the type, but must name the truss
                                  // that uses it, neither the type nor the members.
                                  status.m_symErr = Err_Failure;
                                  reportFailedRegen(shape, status);
                              }),
              Err_Success);
    const auto& shown = project.getFailures()->getShown();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0].id, FamilyFailures::UnableGenerateTrussByFamilyAndOrientation);
    EXPECT_EQ(shown[0].elements, kvo::Set<ElementId>{truss->getId()});
}

}  // namespace
