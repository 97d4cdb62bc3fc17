// Values as displayed in tags and schedules.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Parameters/AUnits.h"

class ADocument;
class ParamDef;
class ParamStorage;

// Formats the value as in its definition, but elements without the id, which is only needed for editing.
AString getShownText(const ParamDef& definition, const ADocument* doc, const ParamStorage& value,
                     const FormatOptions& options = FormatOptions());
