// Isolated footings are analysed as a point: a line too short to be seen, where the footing stands.
#pragma once

#include "Structure/FamInstAnalyticalHelper.h"

class FootingAnalyticalHelper : public FamInstAnalyticalHelper {
public:
    using FamInstAnalyticalHelper::FamInstAnalyticalHelper;

    Err regen(AnalyticalRegenHelper* watcher, GeomStep* step) override;
    void getGStepParents(Arr<Atom>* parents) const override;
    Owner<GCurve> getProjectedAnalyticalModel() const override;  // not to be asked
};
