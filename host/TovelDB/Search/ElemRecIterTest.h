// Selects elements by their records, for iterations or to restrict a regeneration.
#pragma once

#include "Ostrel/Kvo.h"

class ARuntimeClass;
class ElemRecAccess;

class ElemRecIterTest : public kvo::Closure1<const ElemRecAccess*, bool> {
public:
    // The class to which all accepted elements belong, so that iterations can skip others; null if there is none.
    virtual const ARuntimeClass* getRestrictingClass() const { return nullptr; }
};
