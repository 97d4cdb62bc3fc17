// A text in a view, or in the plane of an annotation family. Its type determines the text style.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class TextNoteData;
class Trf;

class TextNote : public Element {
    A_CLASS(TextNote)
public:
    TextNote(ADocument* doc, ElementId typeId, const AString& text, const XYZ& origin);
    ~TextNote() override;

    const AString& getText() const { return m_text; }
    void setText(const AString& text);
    const XYZ& getOrigin() const { return m_origin; }
    const XYZ& getBaseVec() const { return m_baseVec; }  // direction of the text
    XYZ getUpVec() const;                                // perpendicular to it, as seen in the view
    void setKeepUnrotated(bool keep);                    // stays readable when the annotation is rotated
    void setCentred(bool isCentred);                     // about its origin; otherwise that is the upper left corner
    Err transformNote(const Trf& trf, Arr<Atom>* atoms);

    // The data stored in a family type.
    virtual Owner<TextNoteData> makeData() const;

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick&, Arr<Atom>* atoms) override { return move(vector, atoms); }
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;

protected:
    TextNote();
    void fillData(TextNoteData* data) const;

private:
    double getLineWidth() const;  // at the scale of its view

    AString m_text;
    XYZ m_origin;
    XYZ m_baseVec{1, 0, 0};
    bool m_keepUnrotated = false;
    bool m_isCentred = false;
    Owner<FamilyHelper> m_oFamilyHelper;
};
