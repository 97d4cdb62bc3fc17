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
class ElementType;
class GGroup;
class HostOrLinkElementId;
class TagNoteData;
class TextNoteData;
class Trf;
struct ParamFormatting;

// A note that stays readable is turned back when the transform turns it over.
Err addTextNoteToGGroup(const ControlledConstDocAccess& doc, const TextNoteData* note, const DBView* view,
                        const Trf& trf, GGroup* group, bool keepReadable, bool = false, bool = false);
// The values are those of the tagged element.
Err addTagNoteToGGroup(const ControlledConstDocAccess& doc, const TagNoteData* note, int index, const DBView* view,
                       const Trf& trf, const HostOrLinkElementId& tagged, ElementId categoryId, GGroup* group,
                       bool keepReadable, bool mirrored = false);

struct TagFormatting {
    static Err getParamValueForTag(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                                   const ParamFormatting& part, AString* value);
    static Err formatTagText(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                             const Arr<ParamFormatting>& parts, AString* text);
};

// What the values in a type's labels depend on, for one tagged element.
void addTagLabelParents(const ControlledConstDocAccess& doc, const ElementType* type, ElementId taggedId,
                        Arr<Atom>* parents);
// The label as a plain text, with the values that it shows now.
Owner<TextNoteData> createTextNoteData(const ControlledConstDocAccess& doc, ElementId taggedId, ElementId categoryId,
                                       const TagNoteData* label);
