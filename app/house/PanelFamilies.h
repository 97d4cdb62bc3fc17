// What the families of panels hold that are placed by their corners. All is drawn into the document of a new family,
// within its open transaction; lengths in feet.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/XYZ.h"

#include <vector>

class ADocument;
class PanelForm;
class ReferencePoint;

// Instances are placed by the corners, one after the other, and the panel bends with them.
PanelForm* drawPanel(ADocument* doc, const std::vector<XYZ>& corners, double thickness,
                     Arr<ReferencePoint*>* points = nullptr);
// The panel of a family whose points are there already, in their order.
PanelForm* drawPanelBetween(ADocument* doc, const Arr<ReferencePoint*>& points, double thickness);
