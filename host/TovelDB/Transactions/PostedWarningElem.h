// A warning that is kept in the document as an element. Warnings live beside the elements here: the class is only known
// by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class PostedWarning;

class PostedWarningElem : public Element {
    A_CLASS(PostedWarningElem)
public:
    const PostedWarning* getWarning() const { return nullptr; }

protected:
    using Element::Element;
};
