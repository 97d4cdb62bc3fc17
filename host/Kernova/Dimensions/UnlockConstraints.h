// Resolves contradicting dimensions by removing locks, labels or an equality.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Transactions/FailureResolution.h"

class ControlledDocAccess;

class UnlockConstraints : public FailureResolution {
    A_CLASS(UnlockConstraints)
public:
    UnlockConstraints();

    // For one dimension: removes its equality, or the flagged locks and labels.
    UnlockConstraints(ElementId dimension, bool equality, const Arr<bool>& unlockSegs, const Arr<bool>& unlabelSegs);

    // For several dimensions: removes all their constraints.
    UnlockConstraints(const ControlledDocAccess& doc, const kvo::Set<ElementId>& dimensions);

    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    kvo::Set<ElementId> m_dimIds;
    bool m_whole = false;
    bool m_equality = false;
    Arr<bool> m_unlockSegs;
    Arr<bool> m_unlabelSegs;
};
