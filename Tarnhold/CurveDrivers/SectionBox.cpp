/*
 * Narrows the bounding box of a type to the solids that pass through the middle of its length,
 * which is measured along x. The pieces are gathered from the graphics of the type, and their
 * reaches in y and z are merged.
 */
#include "CurveDrivers/SectionBox.h"

#include "Formex/Geometry.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Reach.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Types/FamilySymbol.h"

namespace {

struct IsSolidOrPart : kvo::Closure1<const GNode*, int> {
    int operator()(const GNode* node) const override {
        return asKindOf<Geometry>(node) || asKindOf<GInstance>(node) ? GNodeSearchAnswer::Take
                                                                     : GNodeSearchAnswer::Pass;
    }
};

}  // namespace

bool getSectionBox(const FamilySymbol& type, Outline* box) {
    XYZ low, high;
    if (!type.getBBox(&low, &high))
        return false;
    *box = Outline(low, high);
    Arr<const GNode*> nodes;
    if (type.getGRep())
        parseForGNodes(type.getGRep(), IsSolidOrPart(), &nodes);
    if (nodes.size() < 2)
        return true;

    // For a type from x = 0 to 10 the middle is 5: a plate from 0 to 0.1 is skipped, a bar from
    // 0.1 to 9.9 counts.
    const double middle = 0.5 * (low.x + high.x);
    Reach across, upwards;
    int count = 0;
    for (const GNode* node : nodes) {
        const auto* solid = asKindOf<Geometry>(node);
        const Reach along = solid ? solid->getReach({1, 0, 0}) : Reach();
        if (along.low > middle - kVecTolerance || along.high < middle + kVecTolerance)
            continue;
        across.add(solid->getReach({0, 1, 0}));
        upwards.add(solid->getReach({0, 0, 1}));
        ++count;
    }
    // If no solid spans the middle, or all nodes do, the full box stays.
    if (count > 0 && count < nodes.size())
        *box = Outline({low.x, across.low, upwards.low}, {high.x, across.high, upwards.high});
    return true;
}
