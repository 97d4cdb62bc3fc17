// PrintDocument FILE: prints the elements of a document file as text, a line for each, so that two files can be
// compared and searched with the usual tools. Of a damaged file it prints what can still be read.
#include "TovelDB/Files/SqlDatabase.h"

#include <cstdio>
#include <exception>
#include <string>

int main(int numArguments, char** arguments) {
    if (numArguments != 2) {
        std::fprintf(stderr, "Usage: %s FILE\n", arguments[0]);
        return 2;
    }
    try {
        SqlDatabase file(arguments[1], SqlDatabase::OpenExisting);
        SqlStatement rows(file, "SELECT document, id, unpack(fields) FROM elements ORDER BY document, id");
        rows.start();
        while (rows.next())
            std::printf("%d %d %s\n", static_cast<int>(rows.getInt(0)), static_cast<int>(rows.getInt(1)),
                        std::string(rows.getText(2)).c_str());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
