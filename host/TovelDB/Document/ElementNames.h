// Elements as messages name them, by one rule: "Family : Type" for types; for others what kind of thing it is, then its
// name or that of its type. Nothing is ever without a text.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElemRecAccess.h"

class ControlledConstDocAccess;
class Element;
class Pick;

// False, and the name stays, when the record names no type.
bool makeSymbolName(const ControlledConstDocAccess& doc, const ElemRecAccess& type, bool withFamilyName, AString* name,
                    bool = false);
AString getShortDescriptiveName(const Element* element);
AString getStatusPromptName(const Element* element);
// A picked part of the element is named behind it.
void getShortStatusPromptElemName(AString* name, const Element* element, bool = false, const Pick* pick = nullptr);
