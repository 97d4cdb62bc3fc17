// Access to the parameter values of elements as ParamStorage.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Element;
class ParamDef;
class ParamStorage;

// Applies the element's rules: values may be computed, or refused.
Err getParamValue(const Element* element, const ParamDef* definition, ParamStorage* value);
Err getParamValue(const Element* element, ElementId paramId, ParamStorage* value);
Err setParamValue(Element* element, const ParamDef* definition, const ParamStorage& value);
Err setParamValue(Element* element, ElementId paramId, const ParamStorage& value);

// Writes to the element's own storage, bypassing its rules.
void addParamValue(Element* element, ElementId paramId, const ParamStorage& value);
