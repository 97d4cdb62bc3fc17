/*
 * Turns stored notes and labels into text nodes of a group. Both drawing functions end in
 * placeText, which works out scale, origin and direction for the view. A label first passes
 * through createTextNoteData, where formatTagText collects the values of the tagged element and
 * the finished text is measured. If no text can be made, they return Err_InvalidInput and leave
 * the group as it was.
 */
#include "Annora/NoteGraphics.h"

#include "Annora/ShownValue.h"
#include "Annora/TextNoteAttributes.h"
#include "Annora/TextNoteData.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Pictal/GGroup.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/ProjectInfo.h"
#include "TovelDB/Views/DBView.h"

namespace {

Owner<GText> placeText(const ADocument* doc, const TextNoteData& note, const DBView* view, const Trf& trf,
                       bool keepReadable) {
    XYZ right(1, 0, 0), up(0, 1, 0);
    if (view)
        view->getViewDirections(&right, &up, nullptr);
    XYZ base = trf.mapVector(note.getBaseVec()), upward = trf.mapVector(note.getUpVec());
    // Without a view, the text grows with the transform. The length of the base has to be read
    // here, before vecUnit reduces it to 1.
    const double scale = view ? 1.0 / view->getViewScale_() : vecLength(base);  // text has a fixed size on paper
    // A direction without length, for example from a transform that flattens it, can't be
    // normalised, so there is no text.
    if (vecUnit(&base) != Err_Success || vecUnit(&upward) != Err_Success)
        return nullptr;
    const bool isCentred = (note.getFlags() & TextData::Flag::AlignmentMask) == TextData::Flag::Centred;
    // Offsets across the width and down the height of the text. A centred text lies evenly around
    // its origin, so its width needs no offset when the direction is reversed.
    const XYZ line = (isCentred ? 0.0 : scale * note.getLineWidth()) * base, lines = -scale * note.getHeight() * upward;
    XYZ origin = trf.mapPoint(note.getOrig());
    // The two cross products point in opposite directions if the transform mirrors the text as
    // seen in the view. A text of width 10 whose base became (-1, 0, 0) then starts 10 further
    // left and runs along (1, 0, 0) again, over the same area.
    if (vecDot(vecCross(base, upward), vecCross(right, up)) < 0.0) {  // mirrored: the text starts at its other end
        origin = origin + line;
        base = -base;
    }
    const double rightward = vecDot(base, right);
    // Text that runs to the left is upside down. Text that runs vertically, within the tolerance,
    // is only turned if it runs down, so that it reads upwards.
    if (keepReadable && (rightward < -kVecTolerance || (rightward <= kVecTolerance && vecDot(base, up) < 0.0))) {
        origin = origin + vecDot(line, base) * base + lines;
        base = -base;
        upward = -upward;
    }
    Owner<GText> text(new GText(note.m_text, TextNoteAttributes::getTextSizeOf(doc, note.m_attributesId),
                                view ? view->getViewScale_() : 1.0));
    // The coordinate is where the line begins, also for centred text: with a width of 10 around x
    // = 5 it is at x = 0. This needs the final base, after the reversals above.
    const double half = isCentred ? 0.5 * scale * note.getLineWidth() : 0.0;
    text->setCoord(origin - half * base);
    text->setCentred(isCentred);
    text->setOrientation(base, upward);
    text->setKeptReadable(keepReadable);
    return text;
}

// Reads the value from the element, or else from its type. Title blocks also display project information; their labels
// refer to the sheet unless they show values of the title block itself.
Owner<ParameterValue> readValue(const Element& element, ElementId paramId) {
    Owner<ParameterValue> value = element.getParameterValue(paramId);
    const ADocument* doc = element.getDocument();
    const bool showsProject = doc && (element.getCategoryId() == OST_TitleBlocks || asKindOf<DBView>(&element));
    // Each further source is asked only while there is no usable value yet, so the element wins
    // over its type and the type over the project information. The result may still be null or
    // unusable; the caller has to check it.
    for (ElementId id : {element.getTypeId(), showsProject ? ProjectInfo::getProjectInfoId(doc) : ElementId()})
        if (const Element* other = doc ? doc->getElement(id) : nullptr;
            other && getErrFromParameterValue(value) != Err_Success)
            value = other->getParameterValue(paramId);
    return value;
}

}  // namespace

Err addTextNoteToGGroup(const ControlledConstDocAccess& doc, const TextNoteData* note, const DBView* view,
                        const Trf& trf, GGroup* group, bool keepReadable) {
    Owner<GText> text = note && group ? placeText(doc, *note, view, trf, keepReadable) : nullptr;
    if (!text)
        return Err_InvalidInput;
    group->attachSubNode(std::move(text));
    return Err_Success;
}

Err addTagNoteToGGroup(const ControlledConstDocAccess& doc, const TagNoteData* label, int index, const DBView* view,
                       const Trf& trf, const HostOrLinkElementId& tagged, GGroup* group, bool keepReadable) {
    const Owner<TextNoteData> note = createTextNoteData(doc, tagged, ElementId(), label);
    Owner<GText> text = note && group ? placeText(doc, *note, view, trf, keepReadable) : nullptr;
    if (!text)
        return Err_InvalidInput;
    text->setTag(index);
    group->attachSubNode(std::move(text));
    return Err_Success;
}

void TagFormatting::getParamValueForTag(AString* value, const ControlledConstDocAccess& doc,
                                        const HostOrLinkElementId& tagged, const ParamFormatting& part) {
    // Cleared first, so that a missing element, definition or value leaves an empty text.
    value->clear();
    const Element* element = getElementFromCorrectDocument(doc, tagged);
    const ParamDef* definition = getParamDef(doc, part.m_paramId);
    const Owner<ParameterValue> read = element && definition ? readValue(*element, part.m_paramId) : nullptr;
    if (part.m_paramId == DATUM_TEXT && asKindOf<DatumPlane>(element))
        *value = static_cast<const DatumPlane*>(element)->getDatumName();  // heads display the name of their plane
    else if (read && getErrFromParameterValue(read) == Err_Success)        // ids refer to the tagged element's document
        *value = getShownText(*definition, read->isElementId() ? element->getDocument() : doc.getDocument(),
                              read->asStorage(), part.m_format);
}

Err TagFormatting::formatTagText(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                                 const Arr<ParamFormatting>& parts, AString* text) {
    text->clear();
    if (!getElementFromCorrectDocument(doc, tagged))
        return Err_InvalidInput;
    // A part without a value isn't an error; it is still formatted, with an empty value. Only a
    // missing element makes the call fail.
    for (const ParamFormatting& part : parts) {
        AString value;
        getParamValueForTag(&value, doc, tagged, part);
        part.getFormattedStringForParam(value, text);
    }
    return Err_Success;
}

void addTagLabelParents(const ControlledConstDocAccess& doc, const OwnerArr<TagNoteData>& labels, ElementId taggedId,
                        Arr<Atom>* parents) {
    const Element* element = doc ? doc->getElement(taggedId) : nullptr;
    const Element* type = element ? doc->getElement(element->getTypeId()) : nullptr;
    Arr<ElementId> params;
    for (const TagNoteData* label : labels)
        if (label)
            label->getParamIds(&params);
    // The type is included because readValue falls back to it, so a change of its value also has
    // to reach the label. Either of the two may be null and is then skipped.
    for (const Element* owner : {element, type})
        for (int i = 0; owner && i < params.size(); ++i)
            owner->getParameterValueAtoms(params[i], parents);
}

Owner<TextNoteData> createTextNoteData(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged,
                                       ElementId, const TagNoteData* label) {
    Owner<TextNoteData> note(new TextNoteData);
    if (!label ||
        TagFormatting::formatTagText(doc, tagged, label->getParamFormattingArr(), &note->m_text) != Err_Success)
        return nullptr;
    static_cast<TextData&>(*note) = *label;
    // Measured after the label's data has been copied, with the current text, so that the sizes
    // that remain are those of the values and not of the label.
    GText::measure(note->m_text, TextNoteAttributes::getTextSizeOf(doc, label->m_attributesId), &note->m_lineWidth,
                   &note->m_height);
    return note;
}
