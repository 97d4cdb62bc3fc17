// The nested families of random ones, and what they look like.
#pragma once

#include "RandomFamily.h"
#include "TovelDB/Document/BuiltInIds.h"

class FamilyBase;

inline constexpr std::array kPartSize{1.0, 0.5, 0.75};
inline constexpr std::array kSizeNames{"Width", "Depth", "Height"};

// Blocks with a small knob on one corner of their top. Their sizes can differ from component to component. A crate
// consists of another part of the same size.
inline constexpr std::array kPartNames{"Part", "Shared part", "Crate", "Shared crate"};

// Draws a family and saves it in the folder of the site. These are the others:
// - "Plate": a part for any face
// - "Slat": a board that turns about Y
// - "Cube": has the types of `kCubeSizes`
// - "Wedge 30": a triangle whose front is at this angle, see `getWedgeCorners`
void drawNestedPart(Site& site, const std::string& name);
// Its type in any document. Draws and loads the family unless it has been loaded before.
ElementType* findNestedPart(Site& site, Drawing* drawing, const std::string& name);

inline constexpr ElementId kCubeCategory = OST_SpecialityEquipment;
inline constexpr std::array kCubeNames{"Small", "Large"};
inline constexpr std::array kCubeSizes{0.5, 0.75};
ElementId findCubeType(const ADocument& doc, const FamilyBase* family, int size);  // also in a building

ExpectedShape getPartShape(const std::array<double, 3>& size);
ExpectedShape getSlatShape(double turn, double length);
std::vector<XYZ> getWedgeCorners(int degrees);  // the first is at its origin, the others at its front

// A reference of a placed part: its low side (0), its middle (1) or its high side (2) along one of its own axes.
GeomRef getSide(const FamilyInstance& part, int axis, int side);
