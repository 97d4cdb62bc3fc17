// Parameter values of elements, as stored values.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Element;
class ParamDef;
class ParamStorage;

// Through the element's own rules: computed values are computed, refused ones refused.
Err getParamValue(const Element* element, const ParamDef* definition, ParamStorage* value);
Err getParamValue(const Element* element, ElementId paramId, ParamStorage* value);
Err setParamValue(Element* element, const ParamDef* definition, const ParamStorage& value);
Err setParamValue(Element* element, ElementId paramId, const ParamStorage& value);

// Into the element's own storage, past its rules.
void addParamValue(Element* element, ElementId paramId, const ParamStorage& value);
