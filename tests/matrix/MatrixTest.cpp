// Tries a sample of all operations on all kinds of elements and compares the results with the table in expected.txt.
// tools/matrix tries all of them.
#include "Table.h"
#include "Together.h"

// gtest finds this through the namespace of Kind, so it has to stay outside the unnamed namespace.
// Failures then show the name of the kind instead of its bytes.
void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }

// Each trial runs in a fork of this process. Forking is slow if freed memory is kept.
extern "C" const char* __asan_default_options() { return "quarantine_size_mb=8"; }

namespace {

// Depends only on the two names, so the sample stays the same when kinds or ways are added.
bool isInSample(const Kind& kind, const Way& way) {
    // About one pair in 19 is in the sample. Another number here would choose quite different
    // pairs.
    constexpr int kShares = 19;
    // This is the 32-bit FNV-1a hash. std::hash may differ between standard libraries, and the
    // sample with it. Overflow is intended: unsigned arithmetic wraps around.
    unsigned hash = 2166136261u;
    // The bar keeps the names apart, so that "ab" with "c" doesn't give the same text as "a" with
    // "bc".
    for (const char letter : kind.name + "|" + way.name)
        hash = (hash ^ static_cast<unsigned char>(letter)) * 16777619u;
    return hash % kShares == 0;
}

// The steps have no first operation, so each way is tried on the kind as drawn. They point into
// the list of getWays(), which has to outlive them. The result is empty if the sample has no way
// for this kind.
std::vector<Step> chooseSample(const Kind& kind) {
    std::vector<Step> steps;
    for (const Way& way : getWays())
        if (isInSample(kind, way))
            steps.push_back({&way});
    return steps;
}

struct MatrixTest : testing::TestWithParam<Kind> {};

// Plays the sample for one kind and compares each outcome with its entry in the table. A
// difference in either direction fails, so an improvement has to be entered in the table too.
TEST_P(MatrixTest, GivesTheExpectedResults) {
    // Static, so the file is read once per process and not for each kind.
    static const Table expected = Table::readExpected();
    const Kind& kind = GetParam();
    // Results are compared as characters, so that gtest prints the letters used in the table.
    for (const Outcome& outcome : play(kind, [&](const Scene&) { return chooseSample(kind); }))
        EXPECT_EQ(static_cast<char>(outcome.result), static_cast<char>(expected.get(kind.name, outcome.step.way->name)))
            << outcome.step.getName() << "\n  " << testing::PrintToString(outcome.lines)
            << "\nIf this is an improvement: tools/matrix --renew \"" << kind.name << "\"";
}

// Checks the whole table and not just the sample, so a new kind or way without an entry is noticed
// here. Stops at the first gap.
TEST(MatrixTableTest, KnowsEveryKindAndWay) {
    const Table expected = Table::readExpected();
    for (const Kind& kind : getKinds())
        for (const Way& way : getWays())
            ASSERT_NE(expected.get(kind.name, way.name), Result::Unknown)
                << kind.name << ", " << way.name << ": run tools/matrix --renew for it";
}

// gtest accepts only letters, digits and underscores in these names: "door, wall in place" becomes
// door__wall_in_place. Names of kinds have to remain different after this, because gtest rejects
// duplicates.
INSTANTIATE_TEST_SUITE_P(Kinds, MatrixTest, testing::ValuesIn(getKinds()), [](const auto& info) {
    std::string name = info.param.name;
    std::replace_if(
        name.begin(), name.end(), [](char c) { return !std::isalnum(c); }, '_');
    return name;
});

// Pairs that tools/matrix found at random, one for each fault.
TEST(PairsOfWaysTest, PairsOfOperationsDoNotInterfere) {
    // The operations are listed in the order in which they are done.
    const struct {
        const char *kind, *first, *then;
    } pairs[] = {
        {"pitched roof", "turned 37 together", "group moved"},
        {"pitched roof", "group moved", "copied, moved"},
        {"pitched roof", "group moved", "pasted, moved"},
        {"door, wall in place", "mirrored together", "edited in place"},
        {"counter in place", "group moved", "pasted upstairs"},
        {"hatch, slab in place", "group moved", "group mirrored, a member moved"},
        {"hatch, slab in place", "pasted upstairs", "pasted alone"},
        {"counter in place", "group mirrored", "group upstairs"},
        {"hole in a wall", "group moved", "group moved, a member moved"},
        {"desk on the first floor", "group upstairs", "group moved"},
        {"pipe", "row of storeys, raised there", "in a later phase"},
        {"parts of a wall", "row", "in a later phase"},
        {"desk on a slab", "pasted, moved", "group upstairs, raised there"},
        {"parts of a wall", "group upstairs, raised there", "group placed, moved"},
        {"lamp on a sloping ceiling", "group moved", "row of storeys"},
        {"dimension between walls", "group alone", "mirrored with its host"},
        {"hatch, slab in place", "group alone", "mirrored askew with its host"},
        {"kerb", "row of storeys, raised there", "into another project"},
        {"shelf in place", "row alone", "turned 37 with its host"},
        {"bench in place", "row alone", "into another project, mirrored"},
        {"shelf in place", "moved alone", "turned 37 with its host"},
        {"desk on a slab", "in a design option", "group alone"},
        {"parts of a wall", "pasted, moved", "opened again, mirrored"},
        {"walls that meet", "ring", "pasted twice"},
        {"shelf in place", "pasted alone", "group upstairs, raised there"},
        {"shelf in place", "mirrored alone", "turned 37 together"},
        {"bench in place", "mirrored alone", "pasted alone"},
        {"desk", "demolished", "group moved, a member of a group in it moved"},
        {"truss", "copied, turned 90", "opened again, moved"},
        {"hole in a sloping roof", "group alone", "row of storeys"},
        {"lamp at a ceiling", "group alone", "group upstairs"},
        {"hole in a floor", "group alone", "group moved"},
        {"desk on a slab", "moved with its host", "values"},
        {"sign on a plane", "group alone", "group placed, turned 37"},
        {"footing", "group alone", "mirrored askew with its host"},
        {"bar", "group alone", "all levels raised by 10"},
        {"hatch, slab in place", "group moved, a member of a group in it moved", "group placed, turned 90"},
        {"desk on a slope", "ring", "group placed, moved"},
        {"ledge on a wall", "group alone", "group turned 37, a member moved"},
        {"sign on a wall", "row", "group moved, a member moved"},
        {"shelf in place", "row alone", "group moved, a member of a group in it moved"},
        {"shelf in place", "group alone", "off its host"},
        {"column keeping its angle", "moved alone", "values in a row"},
    };
    for (const auto& [name, first, then] : pairs) {
        SCOPED_TRACE(name);
        // The names are searched in the current lists, so renaming a kind or a way makes this test
        // fail until the pair is changed as well.
        const auto kind = std::ranges::find(getKinds(), name, &Kind::name);
        ASSERT_NE(kind, getKinds().end());
        // A step holds the later operation before the earlier one, the reverse of the table above.
        const Step step{findWay(then), findWay(first)};
        ASSERT_TRUE(step.way && step.first);
        const std::vector<Outcome> outcomes = play(*kind, [&](const Scene&) { return std::vector<Step>{step}; });
        // This also fails if the first operation goes wrong on its own: play then logs nothing for
        // the step, and there is no outcome.
        ASSERT_EQ(outcomes.size(), 1);
        // A pair that is no longer applicable would test nothing, so it counts as a failure. Being
        // refused or told about a problem is accepted.
        EXPECT_NE(outcomes[0].result, Result::NotApplicable) << step.getName();
        EXPECT_NE(outcomes[0].result, Result::Wrong)
            << step.getName() << "\n  " << testing::PrintToString(outcomes[0].lines);
    }
}

// A sample of what tools/matrix --together compares.
TEST(TogetherTest, TwoChangesGiveTheSameInOneTransactionAsInTwo) {
    const struct {
        const char *kind, *first, *then;
    } pairs[] = {
        {"footing", "its base moved", "all moved"},        {"footing", "its base moved", "ground floor raised"},
        {"sign on a wall", "moved", "off its host"},       {"lamp at a ceiling", "moved", "thicker base"},
        {"window", "larger type", "copied aside"},         {"joists", "drawn", "row alone"},
        {"door in a glass front", "drawn", "moved"},       {"tiles on a floor", "drawn", "all moved"},
        {"post on a point", "drawn", "all levels raised"}, {"tiles on a floor", "all mirrored", "copied aside"},
        {"shelf in place", "all moved", "ring"},           {"door, wall in place", "group mirrored", "row alone"},
    };
    // "drawn" is no change in the list and is passed on as null. Other names have to be in
    // getChanges(), since the result of the search is dereferenced.
    const auto findChange = [](const std::string& name) {
        return name == "drawn" ? nullptr : &*std::ranges::find(getChanges(), name, &Change::name);
    };
    for (const auto& [name, first, then] : pairs) {
        SCOPED_TRACE(name);
        // Each pair is played on its own, as a list with one element.
        const Comparison comparison =
            playTogether(*std::ranges::find(getKinds(), name, &Kind::name), {{findChange(first), findChange(then)}});
        // Differences are reported as lines, so an empty list alone could also mean that nothing
        // was compared.
        EXPECT_EQ(comparison.numCompared, 1);
        // Compared with an empty list instead of calling empty(), so that a failure prints the
        // differences.
        EXPECT_EQ(comparison.lines, std::vector<std::string>());
    }
}

}  // namespace
