// Wraps a warning in a temporary element, because documents store warnings separately from their elements.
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
