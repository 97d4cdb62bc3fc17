// Formats values for display.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Parameters/AUnits.h"

class ADocument;

AString formatValue(UnitType::Enum unitType, const AUnits& units, double value, bool = true, bool = true,
                    const FormatOptions* options = nullptr);
// The units are read from the document, so neither it nor its units may be null.
AString formatAngle(const ADocument* doc, double radians);
