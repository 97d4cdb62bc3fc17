// A warning in the form of an element. Documents keep their warnings beside the elements, so this one only lives as
// long as somebody looks at it.
#pragma once

#include "TovelDB/Document/Element.h"

class PostedWarning;

class PostedWarningElem : public Element {
    A_CLASS(PostedWarningElem)
public:
    PostedWarningElem(ADocument* doc, Owner<PostedWarning> warning);
    ~PostedWarningElem() override;
    const PostedWarning* getWarning() const { return m_warning.get(); }

private:
    Owner<PostedWarning> m_warning;
};
