// Brings one copy of a row in line with the first member.
#pragma once

#include "Kernova/Instances/TwinUpdate.h"
#include "Replico/BaseArray.h"

class CopyUpdate : public TwinUpdate {
public:
    // `originals` are the elements of the first member. `former` contains those that have changed, and the row itself,
    // as they were at the last update.
    CopyUpdate(BaseArray* row, int index, const kvo::Set<ElementId>& originals, const FormerElements& former);

protected:
    Err takeOver() override;
    TwinIds listPlaced() const override;
    void restoreSettings() override;

private:
    ArrayCopy& getCopy() const { return m_row->m_copies[m_index - 1]; }

    BaseArray* const m_row;
    const int m_index;
    bool m_isNewRise = false;                   // the copy moves to another storey
    kvo::Map<ElementId, Owner<Element>> m_own;  // former states of twins with settings of their own
};
