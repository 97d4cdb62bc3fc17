// Values as tags and schedules show them.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Parameters/AUnits.h"

class ADocument;
class ParamDef;
class ParamStorage;

// As the definition writes it, but elements by their name alone: the id beside it is for those who edit the value.
AString getShownText(const ParamDef& definition, const ADocument* doc, const ParamStorage& value,
                     const FormatOptions& options = FormatOptions());
