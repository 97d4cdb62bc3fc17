// Switches a family back to plain geometry once its content no longer needs parameters. This happens after the
// transaction that removed the last such element.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

class Family;

// True if there are no labelled dimensions or arrays, no equality constraints outside sketches, no non-planar sketches
// and no tangent locks.
bool canMakeFamilyNonParametric(const Family* family);

class MakeFamilyNonParametricCB : public AfterExecutionCallback {
public:
    explicit MakeFamilyNonParametricCB(ElementId familyId) : m_familyId(familyId) {}
    Err operator()(ADocument* doc) const override;

private:
    ElementId m_familyId;
};
