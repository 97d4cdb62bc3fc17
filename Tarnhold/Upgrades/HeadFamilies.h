// The annotations that older documents get for the heads of their levels and grids, the tails of their sections and the
// marks of their interior elevations. Their families are drawn when a document needs them.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ResourceId.h"

#include <vector>

class ADocument;
class FamilySymbol;

struct HeadFamily {
    ResourceId file;
    ResourceId fileName;
    std::vector<ResourceId> sizes;  // the names of its parameters
};

extern const HeadFamily kLevelHead, kLevelHeadWithoutBubble, kGridHead, kGridHeadWithoutBubble, kSectionTail;

// Returns the family's type; null when it can't be loaded.
FamilySymbol* loadHeadFamily(ADocument& doc, const HeadFamily& family);

// One more type of the same family, with the same values; null when there can't be one.
FamilySymbol* addTypeLike(const FamilySymbol& type, const AString& name);

// A mark holds a pointer, which is a shared family of its own: its type is a parameter of the mark.
struct ElevationMarkFamily {
    HeadFamily mark;
    ResourceId pointerName;
};
extern const ElevationMarkFamily kSquareElevationMark, kCircleElevationMark;

namespace ElevationMarkParam {
inline constexpr ResourceId PointerType("String_Family_ElevationUpgradeParamPointerType", 6340);
inline constexpr ResourceId Width("String_Family_ElevationUpgradeParamWidth", 6338);
inline constexpr ResourceId Radius("String_Family_ElevationUpgradeParamRadius", 6344);
inline constexpr ResourceId Angle("String_Family_ElevationUpgradeParamArrowAngle", 6339);
inline constexpr ResourceId Filled("String_Family_ElevationUpgradeParamFilled", 6341);
enum Label { Text, ViewName, ReferenceLabel, NumLabels };
constexpr int kNumPositions = 4;
AString nameOf(Label label, int position);  // whether the pointer shows the label there
}  // namespace ElevationMarkParam
