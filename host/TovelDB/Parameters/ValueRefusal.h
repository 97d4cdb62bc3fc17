// Why a parameter refuses a value, for whoever has set it.
#pragma once

class ADocument;
class ParamDef;
class ParamStorage;
class StdMessage;

StdMessage describeRefusal(const ADocument* doc, const ParamDef& definition, const ParamStorage& value);
