// Texts and labels of types, drawn where an instance stands.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ControlledConstDocAccess;
class DBView;
class GGroup;
class HostOrLinkElementId;
class TagNoteData;
class TextNoteData;
class Trf;
struct ParamFormatting;

// A text that is kept readable is turned back when the transform has turned it upside down; seen from the view, or from
// above without one. No text is ever mirrored.
Err addTextNoteToGGroup(const ControlledConstDocAccess& doc, const TextNoteData* note, const DBView* view,
                        const Trf& trf, GGroup* group, bool keepReadable);
// The same for a label, with the values that the tagged element has now. The node's tag is the label's place.
Err addTagNoteToGGroup(const ControlledConstDocAccess& doc, const TagNoteData* label, int index, const DBView* view,
                       const Trf& trf, const HostOrLinkElementId& tagged, GGroup* group, bool keepReadable);

struct TagFormatting {
    // The value of the element or of its type, with units. Without one the text is empty.
    static void getParamValueForTag(AString* value, const ControlledConstDocAccess& doc,
                                    const HostOrLinkElementId& tagged, const ParamFormatting& part);
    static Err formatTagText(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                             const Arr<ParamFormatting>& parts, AString* text);
};

// What the values in labels depend on.
void addTagLabelParents(const ControlledConstDocAccess& doc, const OwnerArr<TagNoteData>& labels, ElementId taggedId,
                        Arr<Atom>* parents);
// The label as a plain text, with the values that it shows now. Null without an element.
Owner<TextNoteData> createTextNoteData(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                                       ElementId categoryId, const TagNoteData* label);
