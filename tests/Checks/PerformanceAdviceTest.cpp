// Project advice finds exactly what is unused, duplicated or heavy.
#include "Kernova/Instances/ImportInstance.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Loading/Shop.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/Phases.h"
#include "tests/support/TrussFamily.h"

#include <regex>
#include <thread>

namespace {

// Fills a project with desks, posts, beams, trusses or imported drawings, asks the adviser about
// it and compares the elements named in each piece of advice. Results are lists of sets: the
// number and order of the pieces count, the order of the elements within one does not. The desk is
// only a draft until placeDesks loads it, so changes to the family come before that call or need a
// reload. Many tests first show a state without advice and then make one change that brings it
// about.
struct PerformanceAdviceTest : Shop {
    Desk desk;
    FamilyInstance* placed[2];

    PerformanceAdviceTest() {
        desk.addSize("Narrow", 1);
        desk.addSize("Wide", 3);
    }
    void placeDesks() {
        ASSERT_EQ(load(desk, "Desk"), Err_Success);
        placed[0] = place("Desk:Narrow");
        // Tests that need a duplicate place another desk of this type at the same point.
        placed[1] = place("Desk:Wide", {10, 0, 0});
    }
    // The elements that each piece of advice refers to.
    std::vector<kvo::Set<ElementId>> advise() { return advise(project); }
    static std::vector<kvo::Set<ElementId>> advise(ADocument& doc) {
        std::vector<kvo::Set<ElementId>> found;
        for (const ShownFailure& advice : PerformanceAdviser::getPerformanceAdviser()->executeRules(&doc)) {
            EXPECT_FALSE(advice.text.empty());
            found.push_back(advice.elements);
        }
        return found;
    }
    using Sets = std::vector<kvo::Set<ElementId>>;
    FamilyInstance* drawBeam(const FamilySymbol* type, const XYZ& from, const XYZ& to) {
        return Drawing(&project).draw(
            FamilyInstance::create(&project, new GLine(from, to), type->getId(), StructuralType::Beam));
    }
};

}  // namespace

TEST_F(PerformanceAdviceTest, UnusedTypesAreReported) {
    placeDesks();
    EXPECT_EQ(advise(), Sets{});
    // Without a document there is no advice, and no failure.
    EXPECT_TRUE(PerformanceAdviser::getPerformanceAdviser()->executeRules(nullptr).empty());
    EXPECT_EQ(set(placed[1], "Height", 5.0), Err_Success);  // gives it a slave
    change([&] { project.deleteElementAndChildren(placed[1]->getId()); });
    // The slave lost its desk as well, but the advice names only the type that the user knows.
    EXPECT_EQ(advise(), Sets{{findType("Desk:Wide")->getId()}});
    change([&] { project.deleteElementAndChildren(placed[0]->getId()); });
    const ElementId narrow = findType("Desk:Narrow")->getId(), wide = findType("Desk:Wide")->getId();
    // Once no desk is left, both types and their family appear together in one piece of advice.
    EXPECT_EQ(advise(), (Sets{{narrow, wide, findType("Desk:Wide")->getSymbolFamilyId()}}));
}

TEST_F(PerformanceAdviceTest, DuplicateComponentsAreReported) {
    Desk knob(1);
    // A shared knob comes with every desk, so two desks in one place also bring two knobs there.
    // Only the desks are to be named.
    knob.change([&] { knob.family->setShared(true); });
    knob.addType("K");
    ASSERT_EQ(load(&desk.doc, knob.doc, "Knob"), Err_Success);
    desk.nest(findType(desk.doc, "Knob:K"));
    placeDesks();
    const FamilyInstance* second = place("Desk:Wide", {10, 0, 0});
    EXPECT_EQ(advise(), (Sets{{placed[1]->getId(), second->getId()}}));
    // Mirrored, the desk no longer matches the other, although the position is the same.
    change([&] { placed[1]->flipX(); });
    EXPECT_EQ(advise(), Sets{});
}

TEST_F(PerformanceAdviceTest, ReplacementsOfDemolishedComponentsAreNotDuplicates) {
    placeDesks();
    change([&] {
        const ElementId first = addPhase(&project, "First"), second = addPhase(&project, "Second");
        placed[1]->setPhaseCreated_(first);
        // This desk is gone by the second phase, so its successor may stand in the same place.
        placed[1]->setPhaseDemolished_(second);
    });
    const FamilyInstance* now = place("Desk:Wide", {10, 0, 0});
    EXPECT_EQ(advise(), Sets{});
    // This one is never demolished. It duplicates the successor, but still not the old desk.
    const FamilyInstance* twice = place("Desk:Wide", {10, 0, 0});
    EXPECT_EQ(advise(), (Sets{{now->getId(), twice->getId()}}));
}

// They have the same position, but occupy different space.
TEST_F(PerformanceAdviceTest, StackedPostsAndShorterBeamsAreNotDuplicates) {
    const FamilySymbol *post = ColumnFamily().load(&project), *beam = BeamFamily().load(&project);
    const Level* levels[3];
    change([&] {
        for (int i = 0; i < 3; ++i)
            levels[i] = Drawing(&project).addLevel(10 + 10 * i);
    });
    const auto draw = [&](const XYZ& from, const XYZ& to) { return drawBeam(beam, from, to); };
    const FamilyInstance* beams[2] = {};
    change([&] {
        Drawing drawing(&project);
        // The levels are at 10, 20 and 30: one post runs from 10 to 20 and the next from 20 to 30,
        // at the same point of the plan.
        for (int storey = 0; storey < 2; ++storey)
            ColumnFamily::place(&drawing, post, {40, 3, 0}, levels[storey], levels[storey + 1]);
        beams[0] = draw({40, 9, 2}, {50, 9, 2});
        // From 42 to 48 the middle is at 45, just as from 40 to 50. Comparing midpoints alone
        // would take the two for duplicates.
        draw({42, 9, 2}, {48, 9, 2});  // the same midpoint
        draw({40, 9, 2}, {44, 9, 2});  // the same start
    });
    EXPECT_EQ(advise(), Sets{});
    change([&] { beams[1] = draw({40, 9, 2}, {50, 9, 2}); });
    EXPECT_EQ(advise(), (Sets{{beams[0]->getId(), beams[1]->getId()}}));
}

// Unless the flange points the other way as a result.
TEST_F(PerformanceAdviceTest, BeamsDrawnInOppositeDirectionsAreDuplicates) {
    const BeamFamily plain;
    // The upright leg is on one side only, from -0.2 to -0.1, so turning the beam round puts it on
    // the other side.
    const BeamFamily angle{
        .section = {{-0.2, 0, 0}, {0.2, 0, 0}, {0.2, 0.1, 0}, {-0.1, 0.1, 0}, {-0.1, 0.5, 0}, {-0.2, 0.5, 0}},
        .name = "angle"};
    for (const bool isPlain : {true, false}) {
        const FamilySymbol* type = (isPlain ? plain : angle).load(&project);
        const FamilyInstance* beams[3] = {};
        change([&] {
            beams[0] = drawBeam(type, {40, 9, 2}, {50, 12, 4});
            beams[1] = drawBeam(type, {50, 12, 4}, {40, 9, 2});
        });
        EXPECT_EQ(advise(), isPlain ? (Sets{{beams[0]->getId(), beams[1]->getId()}}) : Sets{});
        // Drawn like the first beam, so it duplicates that one for either section. The reversed
        // beam joins them only if the section is plain.
        change([&] { beams[2] = drawBeam(type, {40, 9, 2}, {50, 12, 4}); });
        EXPECT_EQ(advise(), isPlain ? (Sets{{beams[0]->getId(), beams[1]->getId(), beams[2]->getId()}})
                                    : (Sets{{beams[0]->getId(), beams[2]->getId()}}));
        // Clears the place for the next pass, which draws its beams along the same line.
        change([&] {
            for (const FamilyInstance* beam : beams)
                project.deleteElementAndChildren(beam->getId());
        });
        // Otherwise the next pass would also get advice about the unused plain type.
        change([&] { drawBeam(type, {60, 9, 2}, {60, 12, 2}); });  // this type is now in use
    }
}

// Their internal copies of the family are in the same place, but invisible.
TEST_F(PerformanceAdviceTest, TrussesOfTheSameFamilyAreNotDuplicates) {
    TrussFamily family;
    family.draw(3);
    const FamilySymbol* beam = BeamFamily().load(&project);
    change([&] {
        Drawing drawing(&project);
        ASSERT_EQ(drawing.load(family.path), Err_Success);
        for (const double x : {0, 10})
            ASSERT_TRUE(drawing.addTruss(drawing.findType("Truss", "Truss"), beam, {x, 0, 8}, {x, 12, 8}));
    });
    EXPECT_EQ(advise(), Sets{});
}

TEST_F(PerformanceAdviceTest, UnnecessaryFamilyContentIsReported) {
    Desk knob(1);
    knob.addType("K");
    ASSERT_EQ(load(&desk.doc, knob.doc, "Knob"), Err_Success);
    placeDesks();
    const ElementId familyId = findType("Desk:Wide")->getSymbolFamilyId();
    // Counts only the advice that names the desk family, whatever else the project is told.
    const auto adviseOnFamily = [&] {
        const Sets found = advise();
        return std::count_if(found.begin(), found.end(), [&](const auto& ids) { return ids.count(familyId); });
    };
    EXPECT_EQ(adviseOnFamily(), 1) << "a knob that it does not show";
    desk.nest(findType(desk.doc, "Knob:K"));
    ElementId importId;
    desk.change([&] {
        OwnerArr<GCurve> lines;
        lines.append(new GLine({0, 0, 0}, {1, 0, 0}));
        importId = desk.author.draw(new ImportInstance(&desk.doc, std::move(lines)))->getId();
    });
    // The family is already in the project, so loading it again asks a question that needs an
    // answer beforehand.
    setFamilyReloadAnswer({true, true, false});
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    EXPECT_EQ(adviseOnFamily(), 0) << "the import shows everywhere";
    desk.change([&] {
        const auto* plan = desk.author.draw(new DBViewPlan(&desk.doc, ElementId(), desk.author.addLevel(1)->getId()));
        // Ties the import to the plan view. Before this it had no owner view and was accepted.
        desk.doc.getElement(importId)->setOwnerDBViewId(plan->getId());
    });
    EXPECT_EQ(advise(desk.doc), (Sets{{desk.family->getId(), importId}})) << "now in one view only";
}

// Drawings imported from another program make families heavy, by their size or by the number of pieces.
TEST_F(PerformanceAdviceTest, HeavyFamiliesAreReported) {
    // Makes one import of any number of lines, so the number of pieces and the size can grow
    // separately.
    const auto import = [&](int numLines) {
        OwnerArr<GCurve> lines;
        for (int i = 0; i < numLines; ++i)
            lines.append(new GLine({0, 0, 0}, {1, 1.0 + i, 0}));
        desk.author.draw(new ImportInstance(&desk.doc, std::move(lines)));
    };
    desk.change([&] {
        // Stops as soon as there are 1000 pieces, which is still accepted. The next import goes
        // beyond the limit.
        while (desk.family->getContents().size() < 1000)
            import(1);
    });
    EXPECT_EQ(advise(desk.doc), Sets{});
    desk.change([&] { import(1); });
    EXPECT_EQ(advise(desk.doc), Sets{{desk.family->getId()}});

    // A single piece with many lines adds the second advice, on size, to the one on the number of
    // pieces.
    desk.change([&] { import(9500); });
    placeDesks();
    const ElementId familyId = findType("Desk:Wide")->getSymbolFamilyId();
    EXPECT_EQ(advise(), (Sets{{familyId}, {familyId}})) << "also in a project, which only knows the family";
    std::string texts;
    for (const ShownFailure& advice : PerformanceAdviser::getPerformanceAdviser()->executeRules(&project))
        texts += advice.text.c_str();
    // Some text must give a number from 3000 to 3999 as a word of its own, so the exact size may
    // vary a little.
    EXPECT_TRUE(std::regex_search(texts, std::regex(" 3[0-9]{3} "))) << texts;
}

TEST_F(PerformanceAdviceTest, SeparateSolidsInAnInPlaceFamilyAreReported) {
    // A second solid beside the one that the desk already has.
    desk.change([&] { desk.addBox(desk.width, desk.depth, desk.height); });
    placeDesks();
    EXPECT_EQ(advise(), Sets{}) << "loaded families may have them";
    change([&] { project.getElementAs<Family>(findType("Desk:Wide")->getSymbolFamilyId())->setInPlace(true); });
    // Each placed desk gets its own piece of advice, not one for the family.
    EXPECT_EQ(advise(), (Sets{{placed[0]->getId()}, {placed[1]->getId()}}));
}

TEST_F(PerformanceAdviceTest, EachThreadReceivesAdviceForItsOwnProject) {
    placeDesks();
    const FamilyInstance* second = place("Desk:Wide", {10, 0, 0});
    const Sets found{{placed[1]->getId(), second->getId()}};
    // Declared before the thread and joined below, so it outlives the work on it.
    ADocument other;
    furnish(&other);
    std::thread beside([&] {
        // Both threads ask the same adviser repeatedly, so that their runs can overlap. Mixed
        // results would show up as advice here, or as missing or foreign elements in the other
        // loop.
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(advise(other), Sets{});
    });
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(advise(), found);
    beside.join();
}
