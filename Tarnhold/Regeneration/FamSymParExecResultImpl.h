// The contributions of a family to a type, collected by regenerating it.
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

    FamSymParExecResultImpl();  // for results from another process
    // Moves both out of the request.
    FamSymParExecResultImpl(Owner<FamSymRegenArgsHiData>& contributions, ArrMembHistTable& history);
    ~FamSymParExecResultImpl() override;

    void applyReplayItemsToMaster(FamilySymbol* master) override;

    int m_memberIdxOfDummyCurveRef = -1;  // set if the family follows a single curve
    bool m_visibilityIsOld = false;
    // For each view: the members in draw order, and the index of the first one in front of the model.
    int m_drawOrderedFGIdx[kNumDrawOrderViews] = {};
    Arr<int> m_drawOrderedIndices[kNumDrawOrderViews];
    ArrMembHistTable m_arrMembHistTable;
    kvo::Map<int, int> m_idx2EffIdxMap;  // member index to the one that stays the same when its array changes
    Owner<FamSymRegenArgsHiData> m_oHiData;
    kvo::Set<ElementId> m_pAddedFamSymIds;  // types of nested shared families that were created during the run

    Owner<ReplayItemsHolder> m_oReplayItemsHolder;  // not stored; set after an incremental run
};
