/*
 * Solves linear equations that are added one at a time. add() takes variables with coefficients
 * and a right-hand side, and tells whether the equation is new, implied by earlier ones or in
 * conflict with them. A conflicting equation changes nothing.
 */
#include "Ostrel/LinearSystem.h"

#include <gtest/gtest.h>

using Outcome = LinearSystem::Outcome;

TEST(LinearSystem, EarlierEquationsTakePrecedence) {
    LinearSystem system;
    const int a = system.addVar(), b = system.addVar(), c = system.addVar();
    EXPECT_EQ(system.add({{a, 1.0}}, 2.0), Outcome::Added);
    EXPECT_EQ(system.add({{b, 1.0}, {a, -1.0}}, 3.0), Outcome::Added);
    EXPECT_EQ(system.add({{b, 1.0}}, 5.0), Outcome::Redundant);
    // a = 2 and b - a = 3 fix b at 5, so 5.5 is refused and b stays 5.
    EXPECT_EQ(system.add({{b, 1.0}}, 5.5), Outcome::Contradicting);
    EXPECT_FALSE(system.isDetermined(c));
    EXPECT_EQ(system.add({{a, 1.0}, {b, -2.0}, {c, 1.0}}, 0.0), Outcome::Added);  // equal spacing
    EXPECT_TRUE(system.isDetermined(c));
    EXPECT_DOUBLE_EQ(system.getValue(b), 5.0);
    // From a - 2b + c = 0 follows c = 10 - 2 = 8.
    EXPECT_DOUBLE_EQ(system.getValue(c), 8.0);
}

TEST(LinearSystem, ChainCanBeFixedAtItsFarEnd) {
    LinearSystem system;
    constexpr int Count = 2000;
    for (int i = 0; i < Count; ++i)
        system.addVar();
    for (int i = 1; i < Count; ++i)
        ASSERT_EQ(system.add({{i, 1.0}, {i - 1, -1.0}}, 0.5), Outcome::Added);
    EXPECT_EQ(system.add({{Count - 1, 1.0}}, 0.0), Outcome::Added);
    // There are 1999 steps of 0.5 back from the last variable, which is 0, giving -999.5.
    EXPECT_DOUBLE_EQ(system.getValue(0), -0.5 * (Count - 1));
    // Four steps of 0.5 lie between variables 3 and 7.
    EXPECT_EQ(system.add({{7, 1.0}, {3, -1.0}}, 2.0), Outcome::Redundant);
}
