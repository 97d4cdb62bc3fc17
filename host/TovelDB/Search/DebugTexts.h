// Elements, ids and transforms as developers read them in the debug dump.
#pragma once

#include "Ostrel/ADumpContext.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ControlledConstDocAccess;
class Element;
class Trf;

// "SketchPlane 12", and with the flag the name behind it.
AString createElemBasicDebugInfoString(const Element* element, bool withName = false);
void dumpElementOneLine(ADumpContext& out, const Element* element);
void dumpElementIds(ADumpContext& out, const ControlledConstDocAccess& doc, const kvo::Set<ElementId>& ids);
void dumpElementIdMap(ADumpContext& out, const kvo::Map<ElementId, ElementId>& map);
void dumpTrf(ADumpContext& out, const Trf& trf, int = 1, int = 0);

// Whether copying and pasting write what they do (the switch "PasteDiagnostics"), and the level of their lines.
bool dbgPaste(bool = false);
inline int dbgPasteOutputCode() { return 1; }
// Such a line, and behind it the element that it is about.
void dbgPasteLine(const AString& line, const Element* element = nullptr);
