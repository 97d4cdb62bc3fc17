// Runs the demo program as a user would, so that it loads the module from its file.
#include "HostProgram.h"
#include "Kernova/Drawing.h"
#include "Kernova/Instances/Instance.h"
#include "TovelDB/Files/DocumentFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <utility>

namespace {

// Checks the printed text and the files of the demo program, then follows the first documented
// example through the shell. textOf reads a whole file for these comparisons, and gives an empty
// text if the file can't be opened. The demo program runs once and its result is shared through
// HostProgram, while the example programs are started by their test and write into the same
// folder.
std::string textOf(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

}  // namespace

TEST(HostProgram, DemosPrintTheRightValues) {
    const auto& [status, text, folder] = HostProgram::get();
    EXPECT_EQ(status, 0) << text;
    EXPECT_NE(text.find("the board measures 1200 x 400 x 30 mm, 0.0144 m3"), std::string::npos) << text;
    EXPECT_NE(text.find("64 in all, on 17.75 m2"), std::string::npos) << text;
    EXPECT_NE(text.find("contradict each other"), std::string::npos) << text;
    // The first and the last occurrence are at the same place only if the message was printed
    // once. The line before rules out that both searches found nothing.
    EXPECT_EQ(text.find("contradict each other"), text.rfind("contradict each other")) << "reported twice: " << text;
    EXPECT_NE(text.find("tried with other values: nothing is wrong"), std::string::npos) << text;
    EXPECT_NE(textOf(folder + "/Plan.svg").find("class=\"cut\""), std::string::npos);
}

// The pictures cover what no other test checks. After an intended change, run tools/renew-pictures to update them.
TEST(HostProgram, DemosReproduceTheDocumentationPictures) {
    // The second name is declared as a reference, so the folder is not copied.
    const std::string docs = SOURCE_FOLDER "/docs/", &folder = HostProgram::get().folder;
    for (const auto& [shown, drawn] : {std::pair("plan", "Plan"), std::pair("section", "Section"),
                                       std::pair("front", "Front"), std::pair("pavilion", "PavilionPulled")})
        EXPECT_TRUE(textOf(docs + shown + ".svg") == textOf(folder + "/" + drawn + ".svg")) << drawn;
}

TEST(HostProgram, FirstExampleInTheDocumentationWorks) {
    const std::string& folder = HostProgram::get().folder;
    // The example writes its files under relative names, so the shell changes to the folder first.
    const std::string call = "cd " + folder + " && ./example-desk ./";
    EXPECT_EQ(std::system((call + MODULE_FILE).c_str()), 0);
    // The example loads its module before it draws anything, so this failing run leaves the
    // Office.project of the first run in place.
    EXPECT_NE(std::system((call + "libMissing.so").c_str()), 0);

    const Owner<ADocument> office = DocumentFile::open(AString(folder + "/Office.project")).document;
    ASSERT_TRUE(office);
    double volume = 0;
    for (const ElementId id : office->getAllElementIds())
        if (const auto* desk = office->getElementAs<Instance>(id))
            volume += Drawing::volumeOfAll(desk);
    // The long desk is 5 wide, 2 deep and 0.1 thick. With the width of 3 as drawn, the volume
    // would be 0.6.
    EXPECT_NEAR(volume, 5 * 2 * 0.1, 1e-9);

    const std::string print = "cd " + folder + " && ./print-document Office.project > Office.txt";
    ASSERT_EQ(std::system(print.c_str()), 0);
    // The top of the desk is extruded by 0.1 from the height 2.4, which gives the 2.5.
    EXPECT_THAT(textOf(folder + "/Office.txt"), testing::ContainsRegex("\nFamilyInstance +[0-9]+  Long  .*to .*2\\.5"));
}
