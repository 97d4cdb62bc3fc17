// Chooses elements by their records: for iterations, and to restrict a regeneration.
#pragma once

#include "Ostrel/Kvo.h"

class ARuntimeClass;
class ElemRecAccess;

class ElemRecIterTest : public kvo::Closure1<const ElemRecAccess*, bool> {
public:
    // Only elements of this class pass, so that an iteration need not look at others; null when any may.
    virtual const ARuntimeClass* getRestrictingClass() const { return nullptr; }
};
