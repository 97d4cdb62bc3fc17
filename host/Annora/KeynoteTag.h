// A tag that displays a keynote of an element, of its material, or entered by the user. Keynotes are not implemented;
// only the kind of tag can be queried.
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
