/*
 * Checks how paths are split and joined, which names count as plain file names, and how files are
 * written, read and deleted. Paths use backslashes here, and toDiskPath() turns them into what
 * std::filesystem needs. The file test works in a fresh temporary folder that it removes at the
 * end.
 */
#include "Ostrel/FileUtil.h"

#include <gtest/gtest.h>

#include <filesystem>

TEST(FileUtil, PathsAreSplitAndJoined) {
    // Only the last dot begins the extension, and the extension keeps it: Single.v2.rfa gives
    // Single.v2 and .rfa.
    const struct {
        const char *path, *folder, *name, *extension;
    } cases[] = {
        {"C:\\Lib\\Doors\\Single.v2.rfa", "C:\\Lib\\Doors", "Single.v2", ".rfa"},
        {"Single", "", "Single", ""},
        {"\\Door.rfa", "", "Door", ".rfa"},
    };
    for (const auto& row : cases) {
        const FileUtil::PathParts parts = FileUtil::Split(row.path);
        EXPECT_EQ(row.folder, parts.folder);
        EXPECT_EQ(row.name, parts.name);
        EXPECT_EQ(row.extension, parts.extension);
    }
    // A separator or dot that is already there isn't doubled, and a missing one is added.
    EXPECT_EQ("a\\b.csv", FileUtil::unsplit("a\\", "b", "csv"));
    EXPECT_EQ("a\\b.csv", FileUtil::unsplit("a", "b", ".csv"));
}

TEST(FileUtil, NamesThatEscapeTheFolderAreRefused) {
    for (const char* name : {"", ".", "..", "../x", "a/b", "a\\b", "C:x", "a..b", "x\n", "what?", "a|b"})
        EXPECT_FALSE(FileUtil::isPlainName(name)) << name;
    EXPECT_TRUE(FileUtil::isPlainName("Größe 2.1 (neu).csv"));
}

TEST(FileUtil, FilesAreOnlyReplacedByCompleteOnes) {
    // mkdtemp() writes the final name over the X's, so this must be a writable array.
    char pattern[] = "/tmp/FileUtilTestXXXXXX";
    const AString folder = ::mkdtemp(pattern);
    const AString path = FileUtil::unsplit(folder + "\\sub", "table", ".csv");
    AString message;
    // The folder sub doesn't exist yet, and writing a file doesn't create it.
    EXPECT_EQ(Err_Failure, FileUtil::stringToFile(path, "x", &message));
    EXPECT_TRUE(message.contains("No such file")) << message;
    ASSERT_TRUE(FileUtil::createDirectoryIfPossible(folder + "\\sub"));
    EXPECT_EQ(Err_Success, FileUtil::stringToFile(path, "one"));
    EXPECT_EQ(Err_Success, FileUtil::stringToFile(path, "two"));
    std::string bytes;
    EXPECT_EQ(Err_Success, FileUtil::fileToString(path, &bytes));
    EXPECT_EQ("two", bytes);
    EXPECT_EQ(Err_Failure, FileUtil::fileToString(folder, &bytes, &message));  // a folder
    // A failed read leaves the previous content of the output string.
    EXPECT_EQ("two", bytes);
    EXPECT_EQ(Err_Failure, FileUtil::stringToFile(folder + "\\sub", "x"));
    EXPECT_EQ(Err_Success, FileUtil::deleteFile(path));
    EXPECT_FALSE(FileUtil::fileExists(path));
    // An empty folder also shows that no helper file is left over from writing.
    EXPECT_TRUE(std::filesystem::is_empty(FileUtil::toDiskPath(folder + "\\sub")));
    std::filesystem::remove_all(FileUtil::toDiskPath(folder));
}
