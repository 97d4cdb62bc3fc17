/*
 * Searches the angular dimensions of a sketch's document for a segment that rotates the sketch's
 * plane, and returns the position of its arc's centre along a direction.
 */
#include "Kernova/Sketches/SketchHinge.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"

std::optional<SketchHinge> findHinge(const VarSketch& sketch, const XYZ& dir) {
    const ADocument* doc = sketch.getDocument();
    // Without a sketch plane this id stays invalid, so no segment matches.
    const ElementId planeId = sketch.getSketchPlane() ? sketch.getSketchPlane()->getRefElemId_() : ElementId();
    for (const ElementId id : doc->getElementTable().getIds(AngularDim::s_GetARunTimeClass())) {
        const auto* angle = doc->getElementAs<AngularDim>(id);
        ElementEvaluator evaluator(angle);
        // The first match wins. The hinge runs along the dimension's normal, so it has no single
        // position along a parallel direction.
        for (int seg = 0; seg < angle->getNumSegs(evaluator); ++seg)
            if (planeId.isValid() && angle->getRotatingPlane(seg) == planeId &&
                !vecsAreParallel(angle->getDimPlaneNormal(), dir))
                return SketchHinge{vecDot(angle->getDimArc()->getCenter(), dir), angle->getHingePlanes()};
    }
    return {};
}
