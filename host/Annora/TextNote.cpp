/*
 * Holds a text with its origin and direction, and derives a TextNoteData record from them each
 * time one is needed. Drawing in a view, the content of family types and the width used for
 * mirroring all start from that record, which comes from the virtual makeData. The setters leave
 * at once if nothing changes; otherwise they call preTouch, assign, and mark the Appearance atom,
 * in that order. The helpers for moving and for families are made on first request and work on the
 * note through a plain pointer.
 */
#include "Annora/TextNote.h"

#include "Annora/NoteGraphics.h"
#include "Annora/TagNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Annora/TextNoteData.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"

#include <algorithm>

A_CLASS_DEF(TextNote, Element, A_CREATE)
A_FIELDS(TextNote, 1, A_F(m_text), A_F(m_origin), A_F(m_baseVec), A_F(m_keepUnrotated), A_F(m_isCentred))

namespace {

class TextNoteMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<TextNote*>(getElement())->transformNote(trf, atoms);
    }
};

// Types store texts and labels separately, if they store them at all.
class TextNoteFamilyHelper : public FamilyHelper {
public:
    explicit TextNoteFamilyHelper(const TextNote* note) : m_note(note) {}
    bool isUserCreated() const override { return true; }
    FamElemVisType::Enum getVisType() const override { return FamElemVisType::Planar; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        // Set before the test for visibility, so that it also holds for an invisible text that
        // adds nothing.
        args->m_visProcessed = true;
        if (args->m_invisible)
            return Err_Success;
        Owner<TextNoteData> data = m_note->makeData();
        // The cast relies on makeData of a TagNote creating a TagNoteData. A label doesn't reach
        // the branches below, so without a list for labels its data is dropped.
        if (asKindOf<TagNote>(m_note)) {
            if (auto* labels = args->getTagNoteData())
                labels->append(static_cast<TagNoteData*>(data.release()));
        } else if (isPartOfModel()) {
            // The text is drawn without a view into a temporary group, whose first node then moves
            // to the type. If drawing fails, nothing has been appended yet.
            GGroup holder;
            if (const Err err = addTextNoteToGGroup(m_note->getDocument(), data.get(), nullptr, Trf(), &holder, true))
                return err;
            args->appendPlanar(holder.detachSubNode(0), FamElemVisibility(false), 2);
        } else if (auto* texts = args->getTextNoteData()) {
            texts->append(std::move(data));
        }
        return Err_Success;
    }

private:
    // Types of model families don't store texts; they are part of the graphics, like lines.
    bool isPartOfModel() const {
        // If no family is found the answer is false, and the text is stored as data instead of
        // being drawn.
        const auto* family = m_note->getDocument()->getElementAs<FamilyBase>(m_note->getFamilyId());
        return family && family->isModel();
    }

    // Not owned. The note owns this helper, so the pointer lasts as long as it is needed.
    const TextNote* m_note;
};

// Any error discards the partly filled graphics and returns null. The cast is valid because the
// drawer below is registered for the class TextNote.
Owner<GRep> drawText(const Element& text, const DBView& view) {
    Owner<GRep> graphics(new GRep);
    const Owner<TextNoteData> note = static_cast<const TextNote&>(text).makeData();
    return addTextNoteToGGroup(text.getDocument(), note.get(), &view, Trf(), graphics.get(), true)
               ? nullptr
               : std::move(graphics);
}
const ElementDrawer kTexts(TextNote::s_GetARunTimeClass(), drawText);

}  // namespace

TextNote::TextNote() = default;
TextNote::TextNote(ADocument* doc, ElementId typeId, const AString& text, const XYZ& origin)
    : Element(doc), m_text(text), m_origin(origin) {
    changeTypeIdInternal(typeId, nullptr, false);
}
TextNote::~TextNote() = default;

void TextNote::setText(const AString& text) {
    if (text == m_text)
        return;
    preTouch();
    m_text = text;
    markAtomTouched(AtomType::Appearance);
}

void TextNote::setKeepUnrotated(bool keep) {
    if (keep == m_keepUnrotated)
        return;
    preTouch();
    m_keepUnrotated = keep;
    markAtomTouched(AtomType::Appearance);
}

void TextNote::setCentred(bool isCentred) {
    if (isCentred == m_isCentred)
        return;
    preTouch();
    m_isCentred = isCentred;
    markAtomTouched(AtomType::Appearance);
}

// The up vector, width and height are derived here and not stored in the note. Width and height
// are those on paper, since they are measured with the text size of the type; an id that isn't a
// text type gives the default size.
void TextNote::fillData(TextNoteData* data) const {
    data->m_text = m_text;
    data->m_origin = m_origin;
    data->m_baseVec = m_baseVec;
    data->m_upVec = getUpVec();
    data->m_attributesId = getTypeId();
    data->m_keepUnrotated = m_keepUnrotated;
    data->m_flags = m_isCentred ? TextData::Flag::Centred : 0;
    GText::measure(m_text, TextNoteAttributes::getTextSizeOf(getDocument(), getTypeId()), &data->m_lineWidth,
                   &data->m_height);
}

Owner<TextNoteData> TextNote::makeData() const {
    Owner<TextNoteData> data(new TextNoteData);
    fillData(data.get());
    return data;
}

// ---- Element --------------------------------------------------------------------------------------------------------

XYZ TextNote::getUpVec() const {
    // The view's right and up span its plane, and their cross product points out of it. Crossing
    // that with the text direction gives the up vector: with the default axes, a text running
    // along (0, 1, 0) gets (0, 0, 1) x (0, 1, 0) = (-1, 0, 0).
    XYZ right(1, 0, 0), up(0, 1, 0);
    if (const DBView* view = getOwnerDBView())
        view->getViewDirections(&right, &up, nullptr);
    return vecCross(vecCross(right, up), m_baseVec);
}

double TextNote::getLineWidth() const {
    const DBView* view = getOwnerDBView();
    // Converts from paper to model size: a width of 0.05 at a view scale of 0.01 becomes 5.
    // Without a view it stays as measured.
    return makeData()->m_lineWidth / (view ? view->getViewScale_() : 1.0);
}

Err TextNote::transformNote(const Trf& trf, Arr<Atom>* atoms) {
    // With a list, the call only reports what a transformation would change; the note stays as it
    // is and the transformation isn't checked.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Appearance, getId()));
        return Err_Success;
    }
    // Works on copies and checks them before preTouch, so a failure leaves the note unchanged.
    // Normalizing keeps the direction a unit vector even if the transformation scales.
    XYZ origin = trf.mapPoint(m_origin), baseVec = trf.mapVector(m_baseVec);
    if (!DoubleValidation::isPoint_(origin) || vecUnit(&baseVec) != Err_Success)
        return Err_InvalidInput;
    const XYZ up = getUpVec();
    // A negative product means that the transformation reversed the sense of rotation from base to
    // up vector. For example, a text from x = 2 to 5, mirrored at x = 0, would run from -2 to -5;
    // its origin becomes -2 + 3 * (-1) = -5 and its direction (1, 0, 0) again. A centred text
    // keeps its origin, as its middle stays in place.
    if (vecDot(vecCross(baseVec, trf.mapVector(up)), vecCross(m_baseVec, up)) < 0.0) {
        // Text is never mirrored; it starts at its other end instead.
        origin = m_isCentred ? origin : origin + getLineWidth() * baseVec;
        baseVec = -baseVec;
    }
    preTouch();
    m_origin = origin;
    m_baseVec = baseVec;
    markAtomTouched(AtomType::Appearance);
    return Err_Success;
}

Err TextNote::move(const double* vector, Arr<Atom>* atoms) { return transformNote(Trf::translation(vector), atoms); }

MoveHelper* TextNote::getMoveHelper() { return makeOnce<TextNoteMoveHelper>(m_oMoveHelper, this); }
// Drops const because the helper may have to be created first.
const MoveHelper* TextNote::getMoveHelper() const { return const_cast<TextNote*>(this)->getMoveHelper(); }

FamilyHelper* TextNote::getFamilyHelper() { return makeOnce<TextNoteFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* TextNote::getFamilyHelper() const { return const_cast<TextNote*>(this)->getFamilyHelper(); }

void getFormattedParamIds(const Arr<ParamFormatting>& formatting, Arr<ElementId>* ids) {
    // Keeps the order of first appearance: 5, 7, 5 gives 5, 7. The list isn't cleared, so ids that
    // it already contains aren't added again either.
    for (const ParamFormatting& part : formatting)
        if (std::find(ids->begin(), ids->end(), part.m_paramId) == ids->end())
            ids->push_back(part.m_paramId);
}
