// A light source in a family. Its types carry it with its frame, and it is drawn as a sign.
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

class ImposterLight : public Element {
    A_CLASS(ImposterLight)
public:
    ImposterLight(ADocument* doc, int definitionBits, const Trf& frame);

    int getLightSourceDefBits() const { return m_definitionBits; }  // its shape and how it spreads light
    void setLightSourceDefBits(int bits);
    const Trf& getFrame() const { return m_frame; }

protected:
    ImposterLight() = default;

private:
    int m_definitionBits = 0;
    Trf m_frame;
};
