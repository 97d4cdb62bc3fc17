// A tag that shows a keynote of an element, of its material, or one that the user typed. Keynotes are not built here;
// types only ask which kind a tag is.
#pragma once

#include "Annora/IndependentTag.h"
#include "TovelDB/Views/ViewEnumerations.h"

class KeynoteTag : public IndependentTag {
    A_CLASS(KeynoteTag)
public:
    KeynoteKind::Enum getKeynoteKind() const { return KeynoteKind::None; }

protected:
    using IndependentTag::IndependentTag;
};
