/*
 * Turns elements, id collections and transforms into short text for debug output. The dump
 * functions write to a context the caller supplies, and dumpElementIds reaches the element text
 * through dumpElementOneLine. The paste log is different: it picks its own context with dbgOut and
 * stays silent while its switch is off.
 */
#include "TovelDB/Search/DebugTexts.h"

#include "Ostrel/DebugMode.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

static const DebugModes::DebugMode kPasteDiagnostics("PasteDiagnostics", DebugModeCategory::Display,
                                                     "Write how the positions of copied elements are found.");

bool dbgPaste(bool) { return kPasteDiagnostics; }

// The switch is tested before anything is written, but the caller has already built the line by
// then. Callers with costly texts can test dbgPaste() first.
void dbgPasteLine(const AString& line, const Element* element) {
    if (!dbgPaste())
        return;
    ADumpContext& out = dbgOut(dbgPasteOutputCode());
    out.printf("%s\n", line.c_str());
    if (element)
        dumpElementOneLine(out, element);
}

AString createElemBasicDebugInfoString(const Element* element, bool withName) {
    if (!element)
        return "<NULL>";
    // With id 12 and the name Base, a SketchPlane gives SketchPlane 12 "Base"; without a name the
    // quoted part is left out.
    AString text = AString::format("%s %d", element->getClassName(), element->getId().getInt()), name;
    if (withName && !element->getName(&name).isEmpty())
        text += AString::format(" \"%s\"", name.c_str());
    return text;
}

void dumpElementOneLine(ADumpContext& out, const Element* element) {
    out.printf("%s\n", createElemBasicDebugInfoString(element, true).c_str());
}

// An id that doesn't resolve to an element is still printed, as a bare number, so stale ids stay
// visible in the dump.
void dumpElementIds(ADumpContext& out, const ControlledConstDocAccess& doc, const kvo::Set<ElementId>& ids) {
    for (const ElementId id : ids)
        if (const Element* element = doc->getElement(id))
            dumpElementOneLine(out, element);
        else
            out.printf("%d\n", id.getInt());
}

void dumpElementIdMap(ADumpContext& out, const kvo::Map<ElementId, ElementId>& map) {
    for (const auto& [from, to] : map)
        out.printf("%d -> %d\n", from.getInt(), to.getInt());
}

// The two integers are ignored. The output is four lines, with the origin last.
void dumpTrf(ADumpContext& out, const Trf& trf, int, int) {
    for (const XYZ& v : {trf.getX(), trf.getY(), trf.getZ(), trf.getOrigin()})
        out.printf("(%g, %g, %g)\n", v.x, v.y, v.z);
}
