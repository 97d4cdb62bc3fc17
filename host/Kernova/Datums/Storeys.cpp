#include "Kernova/Datums/Storeys.h"

#include "Kernova/Datums/Level.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/HeightHelper.h"

#include <cmath>

namespace {

// -1 when there is none.
ElementId findLevelAbove(const ADocument* doc, ElementId id, double rise) {
    const auto* level = doc->getElementAs<Level>(id);
    ElementId found;
    bool isThere = false;
    if (level)
        findLevelNear(doc, level->getElevation() + rise, 0.0, 1e-6, true, &found, &isThere, ElementId(), ElementId());
    return isThere ? found : ElementId();
}

// True: the levels take the element up.
bool changeStorey(ADocument* doc, Element* element, double rise) {
    const Owner<HeightHelper> heights = HeightHelper::createHelper(element);
    if (!heights || heights->getNumLevels() < 2) {
        const ElementId level = findLevelAbove(doc, element->getAssocLevelId(), rise);
        // Slabs lie where their sketches are, walls and beams where their lines are.
        return level.isValid() && element->setAssocLevelIdIfSupported(level) == Err_Success && heights &&
               !element->getCurveDriver();
    }
    // The top may reach beyond the last level.
    for (int i = 0; i < heights->getNumLevels(); ++i)
        if (const ElementId level = findLevelAbove(doc, heights->getLevelId(i), rise); level.isValid())
            heights->setLevelId(doc, i, level);
        else
            heights->changeOffset(doc, i == 0, heights->getLevelOffset(i == 0) + rise);
    return true;
}

}  // namespace

Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf) {
    const double rise = trf.getOrigin().z;
    const bool isUpright = vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0});
    kvo::Set<ElementId> raised, others;
    for (const ElementId id : ids) {
        Element* element = doc->getElement(id);
        const bool isRaised = element && isUpright && std::abs(rise) > kVecTolerance &&
                              !ids.count(element->getAssocLevelId()) && changeStorey(doc, element, rise);
        (isRaised ? raised : others).insert(id);
    }
    if (const Err err = transformTwins(doc, others, trf, nullptr, &ids))
        return err;
    return transformTwins(doc, raised, Trf::translation({0.0, 0.0, -rise}) * trf, nullptr, &ids);
}
