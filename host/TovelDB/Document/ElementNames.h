// Elements as messages name them: "Family : Type" for types; for others the name behind what kind of thing it is.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElemRecAccess.h"

class ControlledConstDocAccess;
class Element;
class Pick;

// False, with a text all the same, when the record names no type.
bool makeSymbolName(const ControlledConstDocAccess& doc, const ElemRecAccess& type, bool withFamilyName, AString* name,
                    bool = false);
// With its kind, and with its id.
AString getStatusPromptName(const Element* element);
// With its kind. A picked part of the element, if any, is named too.
void getShortStatusPromptElemName(AString* name, const Element* element, bool = false, const Pick* pick = nullptr);
AString getShortDescriptiveName(const Element* element);
