/*
 * Pins Err_Success to zero, so that an Err can be tested as a condition.
 */
#include "Ostrel/Err.h"

#include <gtest/gtest.h>

TEST(Err, SuccessIsZero) { EXPECT_EQ(0, Err_Success); }
