// A part of another element. Not built yet: there are none, and nothing waits for one.
#pragma once

#include "TovelDB/Document/Element.h"

class DPart : public Element {
    A_CLASS(DPart)
protected:
    using Element::Element;
};

struct PartUtils {
    static bool isPartDeferredToNextRegenPass(const DPart*, const RegenStepExecutionData*) { return false; }
};
