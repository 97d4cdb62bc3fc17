#include "Kernova/FamilyContent/ImposterLight.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(ImposterLight, Element, A_CREATE)
A_FIELDS(ImposterLight, 1, A_F(m_definitionBits), A_F(m_frame))

ImposterLight::ImposterLight(ADocument* doc, int definitionBits, const Trf& frame)
    : Element(doc), m_definitionBits(definitionBits), m_frame(frame) {}

void ImposterLight::setLightSourceDefBits(int bits) {
    preTouch();
    m_definitionBits = bits;
    markAtomTouched(AtomType::Finish);
}
