// The planes by which a profile lies on its path. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class ProfileRefPlane : public Element {
    A_CLASS(ProfileRefPlane)
protected:
    using Element::Element;
};
