// Nothing is drawn yet, and texts stay empty.
#define A_SOURCE "Annora\\NoteGraphics"
#include "Annora/NoteGraphics.h"

#include "Annora/Leader.h"
#include "Annora/TextNoteData.h"
#include "Ostrel/NotBuilt.h"

Err addTextNoteToGGroup(const ControlledConstDocAccess&, const TextNoteData*, const DBView*, const Trf&, GGroup*, bool,
                        bool, bool) {
    return notBuilt<Err>("addTextNoteToGGroup");
}
Err addTagNoteToGGroup(const ControlledConstDocAccess&, const TagNoteData*, int, const DBView*, const Trf&,
                       const HostOrLinkElementId&, ElementId, GGroup*, bool, bool) {
    return notBuilt<Err>("addTagNoteToGGroup");
}
Err TagFormatting::getParamValueForTag(const ControlledConstDocAccess&, const HostOrLinkElementId&,
                                       const ParamFormatting&, AString*) {
    return notBuilt<Err>("TagFormatting::getParamValueForTag");
}
Err TagFormatting::formatTagText(const ControlledConstDocAccess&, const HostOrLinkElementId&,
                                 const Arr<ParamFormatting>&, AString*) {
    return notBuilt<Err>("TagFormatting::formatTagText");
}
void addTagLabelParents(const ControlledConstDocAccess&, const ElementType*, ElementId, Arr<Atom>*) {
    reportNotBuilt("addTagLabelParents");
}
Owner<TextNoteData> createTextNoteData(const ControlledConstDocAccess&, ElementId, ElementId, const TagNoteData*) {
    return notBuilt<Owner<TextNoteData>>("createTextNoteData");
}

Err Leader::regen(const DBView*, const Element*, const Element*) { return notBuilt<Err>("Leader::regen"); }
Err Leader::movePick(const XYZ&, const Pick&) { return notBuilt<Err>("Leader::movePick"); }
bool Leader::adjustLeader(const DBView*) { return notBuilt<bool>("Leader::adjustLeader"); }
void Leader::addToCommonGRep(GGroup*, const DBView*, const Element*, bool) const {
    reportNotBuilt("Leader::addToCommonGRep");
}
XYZ getLeaderAttachPnt(const XYZ&, const XYZ& first, const XYZ&) {
    reportNotBuilt("getLeaderAttachPnt");
    return first;
}
