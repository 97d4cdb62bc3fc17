// Chooses picks, and elements that are picked as a whole.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Pick;

class PickPredicate : public kvo::Closure1<const Pick&, bool> {
public:
    virtual bool operator()(ElementId element) const = 0;
    using kvo::Closure1<const Pick&, bool>::operator();
};
