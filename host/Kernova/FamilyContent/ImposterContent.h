// Stands in a family for a plant or figure that a renderer supplies. It is as high as its parameter says.
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

class ImposterContent : public Element {
    A_CLASS(ImposterContent)
public:
    ImposterContent(ADocument* doc, const Trf& frame) : Element(doc), m_frame(frame) {}

    double getHeight() const;                             // 0 when nobody says
    Err finishOrGetParents(Arr<Atom>* parents) override;  // draws a sign of that height

protected:
    ImposterContent() = default;

private:
    Trf m_frame;
};
