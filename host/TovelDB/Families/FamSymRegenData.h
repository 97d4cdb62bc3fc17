// Non-graphical data that an element of a family contributes to each of the family's types.
#pragma once

#include "Ostrel/AObject.h"

class Trf;

class FamSymRegenData : public AObject {
    A_CLASS(FamSymRegenData)
public:
    ~FamSymRegenData() override;
    virtual void transform(const Trf&) {}  // transformed with the type
};
