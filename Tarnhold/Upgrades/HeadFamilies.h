// Annotation families for upgraded documents: heads of levels and grids, tails of sections, and marks of interior
// elevations. They are drawn when a document needs them.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ResourceId.h"

#include <vector>

class ADocument;
class FamilySymbol;

struct HeadFamily {
    ResourceId file;
    ResourceId fileName;
    std::vector<ResourceId> sizes;  // names of its parameters
};

extern const HeadFamily kLevelHead, kLevelHeadWithoutBubble, kGridHead, kGridHeadWithoutBubble, kSectionTail;

// Returns the family's type; null if it can't be loaded.
FamilySymbol* loadHeadFamily(ADocument& doc, const HeadFamily& family);

// Creates another type with the same values; null if that isn't possible.
FamilySymbol* addTypeWithSameValues(const FamilySymbol& type, const AString& name);

// A mark contains a pointer, which is a shared nested family. The pointer's type is a parameter of the mark.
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
AString nameOf(Label label, int position);  // the parameter for showing the label on the pointer there
}  // namespace ElevationMarkParam
