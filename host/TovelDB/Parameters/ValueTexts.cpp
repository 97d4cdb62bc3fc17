/*
 * Formats numbers through AUnits, with default FormatOptions if none are given; for angles, the
 * units come from the document.
 */
#include "TovelDB/Parameters/ValueTexts.h"

#include "TovelDB/Document/ADocument.h"

AString formatValue(UnitType::Enum unitType, const AUnits& units, double value, bool, bool,
                    const FormatOptions* options) {
    return units.format(unitType, value, options ? *options : FormatOptions());
}

AString formatAngle(const ADocument* doc, double radians) {
    return formatValue(UnitType::Angle, *doc->getAUnits_(), radians);
}
