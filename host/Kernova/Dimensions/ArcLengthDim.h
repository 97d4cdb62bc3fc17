// A dimension that measures the length of an arc between two references.
#pragma once
#include "Kernova/Dimensions/AngularDim.h"

class ArcLengthDim : public AngularDim {
    A_CLASS(ArcLengthDim)
public:
    using AngularDim::AngularDim;

    // Dimension
    Err measureSeg(int seg, double* value) const override;
};
