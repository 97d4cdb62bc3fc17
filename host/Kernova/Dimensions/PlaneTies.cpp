#include "Kernova/Dimensions/PlaneTies.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(PlaneTies, AppInfo, A_CREATE)
A_FIELDS(PlaneTies, 1)

PlaneTies* PlaneTies::get(ADocument* doc) { return getOrCreate<PlaneTies>(doc, kInfoType); }

// What belongs to an outline is placed after the planes.
static bool mayTiePlanes(const DimWithSegRefs& dimension) {
    ElementEvaluator evaluator(&dimension);
    int numPlanes = 0;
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
    return numPlanes > 1 || (numPlanes == 1 && (!areOthersInOutlines || dimension.isSegAmongEquals(evaluator, 0) ||
                                                asKindOf<AngularDim>(&dimension)));
}

static kvo::Set<ElementId> findFamily(const Element* element) {
    const auto* dimension = asKindOf<DimWithSegRefs>(element);
    const bool belongs = dimension ? mayTiePlanes(*dimension) : asKindOf<RefPlane>(element) || asKindOf<Level>(element);
    return belongs && element->getFamilyId().isValid() ? kvo::Set<ElementId>{element->getFamilyId()}
                                                       : kvo::Set<ElementId>();
}

PlaneTies::PlaneTies() : m_members(findFamily) {}
PlaneTies::PlaneTies(ADocument* doc) : AppInfo(doc), m_members(findFamily) {}

const kvo::Set<ElementId>& PlaneTies::find(ElementId familyId) {
    m_members.update(getADocument());
    return m_members.find(familyId);
}
