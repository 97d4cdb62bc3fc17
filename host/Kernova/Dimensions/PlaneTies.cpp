/*
 * Sorts planes, levels and the dimensions that could hold them together into an index by family.
 * The index asks getEntry for the family of an element, and getEntry leaves the decision about
 * dimensions to mayTiePlanes. Lookups go through findPlanesAndTies, which updates the index before
 * it searches.
 */
#include "Kernova/Dimensions/PlaneTies.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Parameters/ParamUsers.h"

namespace {

// Outlines are positioned after the planes, so they can't constrain planes.
bool mayTiePlanes(const DimWithSegRefs& dimension) {
    ElementEvaluator evaluator(&dimension);
    int numPlanes = 0;
    // Stays true only while each other reference leads to an element that belongs to a sketch and
    // to the family of the dimension. A missing element makes it false, which keeps the dimension
    // in the index.
    bool areOthersInOutlines = true;
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i) {
        const Ref* ref = dimension.getWitnessRef(evaluator, i);
        const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
        const Element* element = gref ? dimension.getDocument()->getElement(gref->getElementId()) : nullptr;
        if (asKindOf<RefPlane>(element) || asKindOf<Level>(element))
            ++numPlanes;
        else
            areOthersInOutlines &= element && element->getFamilyId() == dimension.getFamilyId() &&
                                   SketchMembership::getSketchIdOf(element).isValid();
    }
    // Two planes are enough. A single plane and a sketch line don't count, unless the first
    // segment is among equal ones or the dimension is an angle. Without planes the answer is
    // false.
    return numPlanes > 1 || (numPlanes == 1 && (!areOthersInOutlines || dimension.isSegAmongEquals(evaluator, 0) ||
                                                asKindOf<AngularDim>(&dimension)));
}

class PlaneTies : public IndexAppInfo<PlaneTies, 1007, ParamUsers> {
    A_CLASS(PlaneTies)
public:
    using IndexAppInfo::IndexAppInfo;
    // The family in whose index the element belongs.
    static kvo::Set<ElementId> getEntry(const Element* element) {
        const auto* dimension = asKindOf<DimWithSegRefs>(element);
        const bool belongs =
            dimension ? mayTiePlanes(*dimension) : asKindOf<RefPlane>(element) || asKindOf<Level>(element);
        // The empty set keeps an element out of the index, also a plane that belongs to no family.
        return belongs && element->getFamilyId().isValid() ? kvo::Set<ElementId>{element->getFamilyId()}
                                                           : kvo::Set<ElementId>();
    }
};
A_CLASS_DEF(PlaneTies, AppInfo, A_CREATE)
A_FIELDS(PlaneTies, 1)

}  // namespace

const kvo::Set<ElementId>& findPlanesAndTies(const ADocument* doc, ElementId familyId) {
    return PlaneTies::get(doc).update(doc).find(familyId);
}
