// Tries a few seeds of each subject. tools/random tries as many as you like.
#include "Subjects.h"

#include <gtest/gtest.h>

// Each trial runs in a fork of this process. Forking is slow if freed memory is kept.
extern "C" const char* __asan_default_options() { return "quarantine_size_mb=8"; }

namespace {

struct RandomTest : testing::TestWithParam<Subject> {};

TEST_P(RandomTest, MatchesItsFormulas) {
    for (int seed = 1; seed <= GetParam().numSeedsInTests; ++seed)
        EXPECT_EQ(GetParam().tryOut(seed).fault, "") << "tools/random " << GetParam().name << " " << seed;
}

std::vector<Subject> getTestedSubjects() {
    std::vector<Subject> tested = getSubjects();
    std::erase_if(tested, [](const Subject& subject) { return subject.numSeedsInTests == 0; });
    return tested;
}
INSTANTIATE_TEST_SUITE_P(Subjects, RandomTest, testing::ValuesIn(getTestedSubjects()),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
