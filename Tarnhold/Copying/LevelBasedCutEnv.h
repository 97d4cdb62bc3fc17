// For what stands on levels: they are found again by their heights, and the copies go up or down with them.
#pragma once

#include "Kernova/Pasting/KrnCuttingEnvironment.h"

class LevelBasedCutEnv : public KrnCuttingEnvironment {
    A_CLASS(LevelBasedCutEnv)
public:
    // Null for a cut that has no copies.
    static Owner<LevelBasedCutEnv> createLevelBasedCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting);
    using KrnCuttingEnvironment::KrnCuttingEnvironment;

    // On this level the lowest one of the cut comes to lie.
    void setLevelId(ElementId levelId) override { m_levelId = levelId; }
    Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                   const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) override;
    Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) override;
    Err doTranslationIfAny(ADocument* doc, const DBView* view, bool) override;

private:
    Err findRise(ADocument* doc, double lowest);

    ElementId m_levelId;
    double m_rise = 0.0;  // from the levels of the cut to those of the target
};
