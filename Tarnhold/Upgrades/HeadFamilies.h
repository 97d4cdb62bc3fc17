// The annotations that older documents get for the heads of their levels and grids and the tails of their sections. Their
// families are drawn when a document needs them.
#pragma once

#include "Ostrel/ResourceId.h"

#include <vector>

class ADocument;
class AString;
class FamilySymbol;

struct HeadFamily {
    ResourceId file;
    ResourceId fileName;
    std::vector<ResourceId> sizes;  // the names of its parameters
};

extern const HeadFamily c_levelHead, c_levelHeadWithoutBubble, c_gridHead, c_gridHeadWithoutBubble, c_sectionTail;

// Answers the family's type; null when it can't be loaded.
FamilySymbol* loadHeadFamily(ADocument& doc, const HeadFamily& family);

// One more type of the same family, with the same values; null when there can't be one.
FamilySymbol* addTypeLike(const FamilySymbol& type, const AString& name);
