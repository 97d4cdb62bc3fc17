// A family whose content needs no parameters any more is switched back to plain geometry, once the transaction that
// removed the last need is through.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

class Family;

// No labelled dimension or array, no equality outside sketches, no non-planar sketch, no tangent lock.
bool canMakeFamilyNonParametric(const Family* family);

class MakeFamilyNonParametricCB : public AfterExecutionCallback {
public:
    explicit MakeFamilyNonParametricCB(ElementId familyId) : m_familyId(familyId) {}
    Err operator()(ADocument* doc) const override;

private:
    ElementId m_familyId;
};
