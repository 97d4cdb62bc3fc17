// A linear dimension that can show custom texts instead of values.
#pragma once

#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Ostrel/AString.h"

class LinearDimString : public LinearConstraint {
    A_CLASS(LinearDimString)
public:
    using LinearConstraint::LinearConstraint;

    AString getSegText(int seg) const;  // empty: shows the value
    void setSegText(int seg, const AString& text);

protected:
    LinearDimString() = default;

private:
    kvo::Map<int, AString> m_texts;  // by segment
};
