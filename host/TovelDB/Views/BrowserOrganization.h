// How the list of views is ordered. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class BrowserOrganization : public Element {
    A_CLASS(BrowserOrganization)
protected:
    using Element::Element;
};
