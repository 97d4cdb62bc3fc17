// The dimensions in the family that is checked.
#pragma once

#include "Checks/FamilyValidationRulesMgr.h"

class Dimension;
class GeomRef;

class FamilyDimensionData : public FamilyValidationDataBase {
public:
    ~FamilyDimensionData() override;
    void initializeData(ADocument* doc) override;
    void cleanData() override;

    int getDimensionNum() const { return m_arrDimIds.size(); }
    const Arr<ElementId>& getDimensionIds() const { return m_arrDimIds; }
    const Dimension* getDimension(int index) const;  // null beyond the last
    bool isDimensionLock(int index) const;           // one of its segments is locked
    // Non-zero when one of the references has no place in the model.
    Err getGeomRefs(int index, Arr<const GeomRef*>* refs) const;

private:
    WeakPointer<ADocument> m_pADoc;
    Arr<ElementId> m_arrDimIds;
};

FamilyDimensionData& getFamilyDimensionData();
// Those of this document, read in the first call of a run.
FamilyDimensionData* getOrAddFamilyDimensionData(ADocument* doc);
