// The dimensions of the family being checked.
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
    const Dimension* getDimension(int index) const;  // null if out of range
    bool isDimensionLock(int index) const;           // whether one of its segments is locked
    // Fails if a reference has no position in the model.
    Err getGeomRefs(int index, Arr<const GeomRef*>* refs) const;

private:
    WeakPointer<ADocument> m_pADoc;
    Arr<ElementId> m_arrDimIds;
};

FamilyDimensionData& getFamilyDimensionData();
// The dimensions of this document, read on the first call in each run.
FamilyDimensionData* getOrAddFamilyDimensionData(ADocument* doc);
