// Isolated footings are analysed as a point: an invisibly short line at the footing's position.
#pragma once

#include "Structure/FamInstAnalyticalHelper.h"

class FootingAnalyticalHelper : public FamInstAnalyticalHelper {
public:
    using FamInstAnalyticalHelper::FamInstAnalyticalHelper;

    Err regen(AnalyticalRegenHelper* watcher, GeomStep* step) override;
    void getGStepParents(Arr<Atom>* parents) const override;
    Owner<GCurve> getProjectedAnalyticalModel() const override;  // never called
};
