// The texts that controls show beside connectors.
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
constexpr int Centered = 62;  // an alignment, beside those of TextAlign

// The value of a connector as the definition of a parameter writes it, a number of poles as " #3". Empty without a
// value.
AString getValueText(const MEPFamilyConnectorDataModifier& data, ElementId param, ElementId writtenAs);
// As large on the screen whatever the view's scale. The command is what a click starts; 0 for none.
Owner<GNode> makeText(const ADocument* doc, const DBView* view, const AString& text, const XYZ& at, int alignment,
                      int command);
}  // namespace ConnectorTexts
