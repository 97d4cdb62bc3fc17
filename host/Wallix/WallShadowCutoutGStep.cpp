/*
 * Finds the steps of this class among the cut steps of an element. A null element, or one without
 * steps, gives false. The list may be null if only the answer matters; otherwise steps are
 * appended and earlier entries stay.
 */
#include "Wallix/WallShadowCutoutGStep.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(WallShadowCutoutGStep, WallCutoutGStepBase, A_CREATE)
A_FIELDS(WallShadowCutoutGStep, 1, A_F(m_otherWallId), A_F(m_otherStepId))

bool WallShadowCutoutGStep::hasShadowCutoutSteps(const Element* element, Arr<const WallShadowCutoutGStep*>* steps) {
    bool isAny = false;
    if (element && element->hasGeomSteps())
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Cut))
            if (const auto* shadow = asKindOf<WallShadowCutoutGStep>(step)) {
                isAny = true;
                if (steps)
                    steps->push_back(shadow);
            }
    return isAny;
}
