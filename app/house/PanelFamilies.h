// Draws the content of panel families that are placed by their corners. The functions draw into the document of a new
// family, inside an open transaction. Lengths are in feet.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/XYZ.h"

#include <vector>

class ADocument;
class PanelForm;
class ReferencePoint;

// Instances are placed corner by corner, and the panel bends to fit.
PanelForm* drawPanel(ADocument* doc, const std::vector<XYZ>& corners, double thickness,
                     Arr<ReferencePoint*>* points = nullptr);
// Draws the panel of a family that already has its points, in their order.
PanelForm* drawPanelBetween(ADocument* doc, const Arr<ReferencePoint*>& points, double thickness);
