/*
 * Walks the witness references of a sketch's dimensions and collects those whose element isn't one
 * of the sketch's curves. A dimension with two such references appears twice, in the order of the
 * sketch's list. A second function finds the sketch behind a form or a line.
 */
#include "Kernova/Sketches/OutsideRefs.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/Document/ADocument.h"

std::vector<OutsideRef> listOutsideRefs(const Sketch& sketch) {
    std::vector<OutsideRef> found;
    const ADocument* doc = sketch.getDocument();
    const std::vector<ElementId> dims = sketch.getDimIds();
    found.reserve(dims.size());  // most have one reference outside
    for (const ElementId id : dims) {
        const auto* dimension = doc->getElementAs<Dimension>(id);
        ElementEvaluator evaluator(dimension);
        // A null dimension ends the loop before its first step.
        for (int i = 0; dimension && i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            // The tag is -1 for elements that aren't among the sketch's curves.
            if (gref && sketch.getTagOfCurveElement(gref->getElementId()) < 0)
                found.push_back({ref, doc->getElement(gref->getElementId()), dimension});
        }
    }
    return found;
}

ElementId findSketchOf(const Element* element) {
    const auto* form = asKindOf<GenSweep>(element);
    const auto* curve = asKindOf<CurveElem>(element);
    return form ? form->getSketchId() : curve ? curve->getSketchAnyId() : ElementId();
}
