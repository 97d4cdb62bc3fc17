// What an element of a family leaves with each of the family's types, besides graphics.
#pragma once

#include "Ostrel/AObject.h"

class Trf;

class FamSymRegenData : public AObject {
    A_CLASS(FamSymRegenData)
public:
    ~FamSymRegenData() override;
    virtual void transform(const Trf&) {}  // with the type
};
