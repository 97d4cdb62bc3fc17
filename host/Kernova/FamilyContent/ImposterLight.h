// A light source in a family. It is passed on to the family's types with its frame, and drawn as a symbol.
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

class FamilyBase;

class ImposterLight : public Element {
    A_CLASS(ImposterLight)
public:
    ImposterLight(ADocument* doc, int definitionBits, const Trf& frame);

    int getLightSourceDefBits() const { return m_definitionBits; }  // its shape and light distribution
    void setLightSourceDefBits(int bits);
    const Trf& getFrame() const { return m_frame; }

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;  // draws the symbol

protected:
    ImposterLight() = default;

private:
    int m_definitionBits = 0;
    Trf m_frame;
    Owner<FamilyHelper> m_oFamilyHelper;
};

// Sets the angles of the light sources to the values of the corresponding family parameters.
void restoreLightSourceSpotBindings(const FamilyBase* family);
// Removes the parameters that used to rotate light sources.
void deleteXYZRotationOffsets(const FamilyBase* family);
