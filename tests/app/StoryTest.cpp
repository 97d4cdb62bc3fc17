// The host program is run as a user runs it: with the module loaded from its file.
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

TEST(HostProgram, TellsTheStoryOfAFamilyWithTheRightValues) {
    FILE* output = popen(HOST_PROGRAM, "r");
    ASSERT_TRUE(output);
    std::string text;
    char line[512];
    while (std::fgets(line, sizeof line, output))
        text += line;
    EXPECT_EQ(pclose(output), 0) << text;
    EXPECT_NE(text.find("the board measures 1200 x 400 x 30 mm, 0.0144 m3"), std::string::npos) << text;
}
