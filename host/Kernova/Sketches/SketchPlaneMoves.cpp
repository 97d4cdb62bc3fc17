/*
 * Replaces the reference of a sketch's plane, and tests whether a plane reference yields a frame
 * in the sketch's document.
 */
#include "Kernova/Sketches/SketchPlaneMoves.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/Document/ADocument.h"

Err SketchPlanePlaneRefWriteAccess::setPlaneRefOfAssociatedSketchPlane(Sketch* sketch, Owner<PlaneRef> ref) {
    SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    return plane && ref ? plane->replacePlaneRefPreservingTrf(std::move(ref)) : Err_InvalidInput;
}

// Moves nothing: the frame is dropped and only the error code counts.
Err moveSketchCurvesToPlaneRef4export(Sketch* sketch, const PlaneRef& ref) {
    Trf frame;
    return sketch ? ref.getFrame(sketch->getDocument(), &frame) : Err_InvalidInput;
}
