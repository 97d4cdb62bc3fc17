/*
 * Posts a warning when a newly drawn or turned line misses an axis direction by less than a tenth
 * of a degree. Loading, regeneration and a mere move, which keeps the direction, are left out.
 */
#include "Kernova/Curves/InaccurateCurve.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

static bool isAlmostAlongAxis(const XYZ& direction) {
    const XYZ axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    return std::any_of(std::begin(axes), std::end(axes), [&](const XYZ& axis) {
        // For unit vectors this is the sine of the angle, nearly the angle itself in radians. A
        // line that strays 0.01 over a length of 10 gives 0.001, below the limit of about 0.00175.
        // Exactly parallel lines fall under the lower bound.
        const double off = vecLength(vecCross(direction, axis));
        return off > kVecTolerance && off < kTenthOfDegree;
    });
}

void warnOfInaccurateCurve(const Element* element, const GCurve* before) {
    const CurveDriver* driver = element->getCurveDriver();
    ADocument* doc = element->getDocument();
    const auto* line = driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
    if (!line || !doc || !element->getId().isValid() || doc->isLoading() ||
        doc->getRegenStepRepository()->isRegenerating() ||
        (before && vecAlmostEqual(before->getTangent(0).unit(), line->getDirection())))
        return;
    const FailureDefinitionId id = driver->getInaccurateCurveIDS(element);
    if (id != FailureDefinitionId() && !driver->suppressInaccurateCurveCheck(element) &&
        isAlmostAlongAxis(line->getDirection()))
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(id, {element->getId()})));
}
