// What a family contributes to a type for which it was regenerated.
#pragma once

#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Regeneration/FamSymParExecResult.h"

class FamSymRegenArgsHiData;
class ReplayItemsHolder;

class FamSymParExecResultImpl : public FamSymParExecResult {
    A_CLASS(FamSymParExecResultImpl)
public:
    static constexpr int kNumDrawOrderViews = 3;  // along X, along Y, from above

    FamSymParExecResultImpl();  // when it comes from another process
    // Both are taken out of the request.
    FamSymParExecResultImpl(Owner<FamSymRegenArgsHiData>& contributions, ArrMembHistTable& history);
    ~FamSymParExecResultImpl() override;

    void applyReplayItemsToMaster(FamilySymbol* master) override;

    int m_memberIdxOfDummyCurveRef = -1;  // when the family follows one curve
    bool m_visibilityIsOld = false;
    // For each view: the detail in the order in which it is drawn, and the first that is drawn before the model.
    int m_drawOrderedFGIdx[kNumDrawOrderViews] = {};
    Arr<int> m_drawOrderedIndices[kNumDrawOrderViews];
    ArrMembHistTable m_arrMembHistTable;
    kvo::Map<int, int> m_idx2EffIdxMap;  // from a member's index to the one that stays when its array changes
    Owner<FamSymRegenArgsHiData> m_oHiData;
    kvo::Set<ElementId> m_pAddedFamSymIds;  // types of nested shared families that were made on the way

    Owner<ReplayItemsHolder> m_oReplayItemsHolder;  // not stored; set after an incremental run
};
