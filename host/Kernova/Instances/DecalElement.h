// An image on a face. They are not built here: the class is only known by its kind.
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
