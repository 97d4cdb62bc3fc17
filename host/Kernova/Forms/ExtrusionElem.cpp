/*
 * Builds a solid by sweeping the loops of a sketch between two distances along the sketch's
 * normal. The form stores the distances, whereas the loops and the normal are read from the sketch
 * whenever the solid is created. The history of the geometry step connects side faces with sketch
 * curves. A helper made on demand offers the sketch, the ends and the end faces through an
 * interface that doesn't depend on this class.
 */
#include "Kernova/Forms/ExtrusionElem.h"

#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/ExtrusionHelper.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(ExtrusionElem, GenSweep, A_CREATE)
A_FIELDS(ExtrusionElem, 1, A_F(m_endParams))

namespace {
class ExtrusionElemHelper : public ExtrusionHelper {
public:
    // The form owns its helper, so the plain pointer stays valid as long as the helper exists.
    explicit ExtrusionElemHelper(const ExtrusionElem* form) : m_form(form) {}

    Sketch* getSketch() const override { return m_form->getSketch(); }
    double getEndParam(int end) const override { return m_form->getEndParam(end); }
    const Face* getEndFace(int end) const override {
        return asKindOf<Face>(m_form->getGeometryFromId(m_form->getEndFaceId(end)));
    }
    Owner<Surface> getSketchSurface() const override {
        const SketchPlane* sketchPlane = m_form->getSketch() ? m_form->getSketch()->getSketchPlane() : nullptr;
        // Without a sketch or a sketch plane the result is an empty owner, which callers must
        // test.
        if (!sketchPlane)
            return Owner<Surface>();
        auto* plane = new Plane;
        sketchPlane->getPlane(plane);
        return Owner<Surface>(plane);
    }

private:
    const ExtrusionElem* m_form;
};
}  // namespace

ExtrusionElem::ExtrusionElem() = default;
ExtrusionElem::ExtrusionElem(ADocument* doc, ElementId sketch, double start, double end, bool isVoid)
    : FormBetweenEnds(doc, sketch, isVoid), m_endParams{start, end} {}
ExtrusionElem::~ExtrusionElem() = default;

// All checks precede the first change, so a null result leaves the document and the sketch as they
// were. Ends of 0 and 0.0005 are refused as too close, whereas 2 and 0 are accepted.
ExtrusionElem* ExtrusionElem::create(ADocument* doc, Sketch* sketch, double start, double end, bool isVoid) {
    if (!sketch || sketch->isUsed() || !areEnds(start, end))
        return nullptr;
    auto* form = new ExtrusionElem(doc, sketch->getId(), start, end, isVoid);
    doc->addElement(form);
    sketch->setUser(form->getId());
    return form;
}

// ---- Form -----------------------------------------------------------------------------------------------------------

// The end faces come first, whichever is higher. The side face of each curve gets its tag from the form's history.
Err ExtrusionElem::createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const {
    // The ends are checked again because setEndParam looks at each value alone and can bring the
    // two together.
    const Sketch* sketch = getSketch();
    if (!sketch || sketch->getCurveLoops().empty() || !areEnds(m_endParams[0], m_endParams[1]))
        return Err_Failure;
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    const Err err =
        extrudeLoops(solid.get(), sketch->getCurveLoops(), sketch->getResultNorm(), m_endParams[0], m_endParams[1]);
    // After an error the caller's geometry stays untouched and the unfinished solid is dropped.
    if (err == Err_Success)
        *out = std::move(solid);
    return err;
}

// ---- Faces ----------------------------------------------------------------------------------------------------------

// The geometry step records which curve produced which face.
int ExtrusionElem::getSideFaceId(int curveTag) const {
    // The reverse of getCurveTagOfSideFace; -1 if the form has no step that creates a solid.
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step ? step->getFaceId(FaceHist(kSideFaceKind, curveTag)) : -1;
}

// ---- Element --------------------------------------------------------------------------------------------------------

const ExtrusionHelper* ExtrusionElem::getExtrusionHelper() const {
    return makeOnce<ExtrusionElemHelper>(m_oExtrusionHelper, this);
}
