// Lets an opening cut an element: where its sketch may lie, and which step cuts it out. Null for elements that take no
// openings.
#pragma once

#include "Ostrel/AObject.h"

class OpeningAccessHelper : public AObject {
    A_CLASS(OpeningAccessHelper)
public:
    ~OpeningAccessHelper() override;
    virtual bool containsSketch() const { return false; }
};
