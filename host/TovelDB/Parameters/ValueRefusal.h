// Explains to the user why a parameter refuses a value.
#pragma once

class ADocument;
class ParamDef;
class ParamStorage;
class StdMessage;

StdMessage describeRefusal(const ADocument* doc, const ParamDef& definition, const ParamStorage& value);
