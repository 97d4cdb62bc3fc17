// A light source in a family. Its types carry it with its frame, and it is drawn as a sign.
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

class FamilyBase;

class ImposterLight : public Element {
    A_CLASS(ImposterLight)
public:
    ImposterLight(ADocument* doc, int definitionBits, const Trf& frame);

    int getLightSourceDefBits() const { return m_definitionBits; }  // its shape and how it spreads light
    void setLightSourceDefBits(int bits);
    const Trf& getFrame() const { return m_frame; }

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;  // draws the sign

protected:
    ImposterLight() = default;

private:
    int m_definitionBits = 0;
    Trf m_frame;
    Owner<FamilyHelper> m_oFamilyHelper;
};

// The angles of the light sources follow the family's parameters of the same kind.
void restoreLightSourceSpotBindings(const FamilyBase* family);
// Light sources are no longer turned by parameters.
void deleteXYZRotationOffsets(const FamilyBase* family);
