// A path for a document used by a single test. The destructor deletes the file.
#pragma once

#include <unistd.h>

#include <filesystem>
#include <string>

struct TempFile {
    std::string folder = (std::filesystem::temp_directory_path() / "testXXXXXX").string();
    std::string path;
    TempFile() { path = std::string(mkdtemp(folder.data())) + "/document"; }
    ~TempFile() { std::filesystem::remove_all(folder); }
    TempFile(const TempFile&) = delete;
};
