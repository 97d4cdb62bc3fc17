// Runs the demo program once for all tests that check its output and files.
#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

struct HostProgram {
    int status = -1;
    std::string text;
    std::string folder = std::filesystem::path(HOST_PROGRAM).parent_path();

    static const HostProgram& get() {
        static const HostProgram kProgram;
        return kProgram;
    }

private:
    HostProgram() {
        FILE* output = popen(HOST_PROGRAM, "r");
        char line[512];
        while (output && std::fgets(line, sizeof line, output))
            text += line;
        status = output ? pclose(output) : -1;
    }
};
