// Draws texts and labels of types at the position of an instance.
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

// With `keepReadable`, upside-down text is rotated back, as seen in the view, or from above without a view. Text is
// never mirrored.
Err addTextNoteToGGroup(const ControlledConstDocAccess& doc, const TextNoteData* note, const DBView* view,
                        const Trf& trf, GGroup* group, bool keepReadable);
// The same for a label, with the current values of the tagged element. `index` becomes the tag of the node.
Err addTagNoteToGGroup(const ControlledConstDocAccess& doc, const TagNoteData* label, int index, const DBView* view,
                       const Trf& trf, const HostOrLinkElementId& tagged, GGroup* group, bool keepReadable);

struct TagFormatting {
    // The formatted value of the element or its type, with units. Empty if there is none.
    static void getParamValueForTag(AString* value, const ControlledConstDocAccess& doc,
                                    const HostOrLinkElementId& tagged, const ParamFormatting& part);
    static Err formatTagText(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                             const Arr<ParamFormatting>& parts, AString* text);
};

// Adds the atoms that the values in labels depend on.
void addTagLabelParents(const ControlledConstDocAccess& doc, const OwnerArr<TagNoteData>& labels, ElementId taggedId,
                        Arr<Atom>* parents);
// Converts the label to a plain text with its current values. Null without an element.
Owner<TextNoteData> createTextNoteData(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                                       ElementId categoryId, const TagNoteData* label);
