// A straight dimension that can show a text in place of a value.
#pragma once

#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Ostrel/AString.h"

class LinearDimString : public LinearConstraint {
    A_CLASS(LinearDimString)
public:
    using LinearConstraint::LinearConstraint;

    AString getSegText(int seg) const;  // empty: the value
    void setSegText(int seg, const AString& text);

protected:
    LinearDimString() = default;

private:
    kvo::Map<int, AString> m_texts;  // by segment
};
