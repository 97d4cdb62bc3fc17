// An image on a face. Decals are not supported; the class exists only so that they can be recognised.
#pragma once

#include "Pictal/Pick.h"
#include "TovelDB/Document/Element.h"

class DecalElement : public Element {
    A_CLASS(DecalElement)
public:
    const Pick& getPick() const { return m_pick; }  // the face
    void getGeometryData_(double* /*origin*/, double* /*x*/, double* /*y*/, double* /*z*/, bool) const {}

protected:
    using Element::Element;

private:
    Pick m_pick;
};
