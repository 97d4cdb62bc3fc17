// Which part of a piping system a family type is: an elbow, a tee, a valve.
#pragma once

#include "Kernova/Instances/PartTypeBaseCell.h"

class PartTypeFamily : public PartTypeBaseCell {
    A_CLASS(PartTypeFamily)
public:
    ~PartTypeFamily() override;
};

class PartTypeFamilyPiping : public PartTypeFamily {
    A_CLASS(PartTypeFamilyPiping)
};
