// A placeholder in a family for a plant or figure supplied by a renderer. A parameter sets its height.
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

class ImposterContent : public Element {
    A_CLASS(ImposterContent)
public:
    ImposterContent(ADocument* doc, const Trf& frame) : Element(doc), m_frame(frame) {}

    double getHeight() const;                             // 0 if it isn't set
    Err finishOrGetParents(Arr<Atom>* parents) override;  // draws a symbol of that height

protected:
    ImposterContent() = default;

private:
    Trf m_frame;
};
