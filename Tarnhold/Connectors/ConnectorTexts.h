// Texts of the controls beside connectors.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class ADocument;
class DBView;
class GNode;
class MEPFamilyConnectorDataModifier;

namespace ConnectorTexts {
constexpr int Centered = 62;  // an additional alignment, next to those of TextAlign

// A connector's value, formatted like the parameter `writtenAs`; a number of poles as " #3". Empty without a value.
AString getValueText(const MEPFamilyConnectorDataModifier& data, ElementId param, ElementId writtenAs);
// The text has the same size on the screen at any view scale. `command` is started by a click; 0 for none.
Owner<GNode> makeText(const ADocument* doc, const DBView* view, const AString& text, const XYZ& at, int alignment,
                      int command);
}  // namespace ConnectorTexts
