// Formats elements, ids and transforms for debugging.
#pragma once

#include "Ostrel/ADumpContext.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ControlledConstDocAccess;
class Element;
class Trf;

// "SketchPlane 12", optionally followed by the name.
AString createElemBasicDebugInfoString(const Element* element, bool withName = false);
void dumpElementOneLine(ADumpContext& out, const Element* element);
void dumpElementIds(ADumpContext& out, const ControlledConstDocAccess& doc, const kvo::Set<ElementId>& ids);
void dumpElementIdMap(ADumpContext& out, const kvo::Map<ElementId, ElementId>& map);
void dumpTrf(ADumpContext& out, const Trf& trf, int = 1, int = 0);

// Whether copying and pasting are logged (the switch "PasteDiagnostics"), and the log level.
bool dbgPaste(bool = false);
inline int dbgPasteOutputCode() { return 1; }
// Writes a line to this log, followed by the element if there is one.
void dbgPasteLine(const AString& line, const Element* element = nullptr);
