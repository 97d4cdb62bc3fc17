// What a document holds, for developers.
#pragma once

#include "Ostrel/AString.h"

#include <cstdint>
#include <map>

class ADocument;
class ADumpContext;

// How many elements there are of each class, and how many bytes they take in a file.
struct DebugElemCountData {
    struct Record {
        int count = 0;
        std::uint64_t headSize = 0;  // what every element has: its id, class and episode
        std::uint64_t elemSize = 0;
        std::uint64_t grepSize = 0;  // what it draws
    };
    std::map<AString, Record> classes;
    std::uint64_t totalHeadSize = 0;
    std::uint64_t totalElemSize = 0;
    std::uint64_t totalGRepSize = 0;
};
DebugElemCountData debugDumpElemCount(const ADocument* doc);

void debugDumpAllElements(const ADocument* doc, ADumpContext& out);
