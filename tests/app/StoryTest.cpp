// The host program is run as a user runs it: with the module loaded from its file.
#include "HostProgram.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>

namespace {

std::string textOf(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

}  // namespace

TEST(HostProgram, TellsItsStoriesWithTheRightValues) {
    const auto& [status, text, folder] = HostProgram::get();
    EXPECT_EQ(status, 0) << text;
    EXPECT_NE(text.find("the board measures 1200 x 400 x 30 mm, 0.0144 m3"), std::string::npos) << text;
    EXPECT_NE(text.find("64 in all, on 17.75 m2"), std::string::npos) << text;
    EXPECT_NE(textOf(folder + "/Plan.svg").find("class=\"cut\""), std::string::npos);
}

TEST(HostProgram, ExampleOfTheReadmeWorksAsItStandsThere) {
    const std::string& folder = HostProgram::get().folder;
    const std::string call = folder + "/example-set-width " + folder + "/" MODULE_FILE " " + folder;
    EXPECT_EQ(std::system((call + "/Shelf.family 2").c_str()), 0);
    EXPECT_NE(std::system((call + "/Damaged.family 2").c_str()), 0);

    const std::string example = textOf(SOURCE_FOLDER "/tests/app/example/SetWidth.cpp");
    EXPECT_NE(textOf(SOURCE_FOLDER "/README.md").find(example), std::string::npos);
}
