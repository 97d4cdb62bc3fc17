// Statistics about the contents of a document, for developers.
#pragma once

#include "Ostrel/AString.h"

#include <cstdint>
#include <map>

class ADocument;
class ADumpContext;

// The number of elements of each class and the space they need in a file, in bytes.
struct DebugElemCountData {
    struct Record {
        int count = 0;
        std::uint64_t headSize = 0;  // common to all elements: id, class and episode
        std::uint64_t elemSize = 0;
        std::uint64_t grepSize = 0;  // its graphics
    };
    std::map<AString, Record> classes;
    std::uint64_t totalHeadSize = 0;
    std::uint64_t totalElemSize = 0;
    std::uint64_t totalGRepSize = 0;
};
DebugElemCountData debugDumpElemCount(const ADocument* doc);

void debugDumpAllElements(const ADocument* doc, ADumpContext& out);
