// Names of elements for messages: "Family : Type" for types; for other elements the kind, followed by the name of the
// element or its type. Never empty.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElemRecAccess.h"

class ControlledConstDocAccess;
class Element;
class Pick;

// Returns false and leaves `name` unchanged if the record isn't a type.
bool makeSymbolName(const ControlledConstDocAccess& doc, const ElemRecAccess& type, bool withFamilyName, AString* name,
                    bool = false);
AString getShortDescriptiveName(const Element* element);
AString getStatusPromptName(const Element* element);
// If a part of the element is picked, its name is appended.
void getShortStatusPromptElemName(AString* name, const Element* element, bool = false, const Pick* pick = nullptr);
