#define A_SOURCE "Kernova\\ExtrusionElem"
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
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <cmath>

A_CLASS_DEF(ExtrusionElem, GenSweep, A_CREATE)
A_FIELDS(ExtrusionElem, 1, A_F(m_endParams))

namespace {
constexpr int kSideFaceKind = 202;  // then the tag of the sketch curve
constexpr double kMinThickness = 1e-3;

class ExtrusionElemHelper : public ExtrusionHelper {
public:
    explicit ExtrusionElemHelper(const ExtrusionElem* form) : m_form(form) {}

    Sketch* getSketch() const override { return m_form->getSketch(); }
    double getEndParam(int end) const override { return m_form->getEndParam(end); }
    const Face* getEndFace(int end) const override {
        return asKindOf<Face>(m_form->getGeometryFromId(m_form->getEndFaceId(end)));
    }
    Owner<Surface> getSketchSurface() const override {
        const SketchPlane* sketchPlane = m_form->getSketch() ? m_form->getSketch()->getSketchPlane() : nullptr;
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
    : GenSweep(doc, sketch, isVoid), m_endParams{start, end} {}
ExtrusionElem::~ExtrusionElem() = default;

ExtrusionElem* ExtrusionElem::create(ADocument* doc, Sketch* sketch, double start, double end, bool isVoid) {
    if (!sketch || sketch->isUsed() || !DoubleValidation::isLength_(start) || !DoubleValidation::isLength_(end) ||
        std::abs(end - start) < kMinThickness)
        return nullptr;
    auto* form = new ExtrusionElem(doc, sketch->getId(), start, end, isVoid);
    doc->addElement(form);
    sketch->setUser(form->getId());
    return form;
}

double ExtrusionElem::getEndParam(int end) const { return m_endParams[end == 1 ? 1 : 0]; }

ElementId ExtrusionElem::getEndParamId(int end) { return end == 1 ? FORM_END_OFFSET : FORM_START_OFFSET; }

Err ExtrusionElem::setEndParam(int end, double value) {
    if (end < 0 || end > 1 || !DoubleValidation::isLength_(value))
        return Err_InvalidInput;
    if (value == m_endParams[end])
        return Err_Success;
    preTouch();
    m_endParams[end] = value;
    markAtomTouched(AtomType::Param, getEndParamId(end));
    return Err_Success;
}

// ---- Form -----------------------------------------------------------------------------------------------------------

// The ends come first, whichever of them is higher; the side of each curve has its tag from the form's history.
Err ExtrusionElem::createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const {
    const Sketch* sketch = getSketch();
    if (!sketch || sketch->getCurveLoops().empty() || std::abs(m_endParams[1] - m_endParams[0]) < kMinThickness)
        return Err_Failure;
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    const Err err =
        extrudeLoops(solid.get(), sketch->getCurveLoops(), sketch->getResultNorm(), m_endParams[0], m_endParams[1]);
    if (err == Err_Success)
        *out = std::move(solid);
    return err;
}

void ExtrusionElem::getDrivableParams(Arr<ElementId>* params) const {
    params->push_back(getEndParamId(0));
    params->push_back(getEndParamId(1));
}

void ExtrusionElem::getEndPlane(int end, Plane* plane) const {
    const Sketch* sketch = getSketch();
    if (!sketch || !sketch->getSketchPlane())
        return;  // of a damaged file
    sketch->getSketchPlane()->getPlane(plane);
    const XYZ origin = plane->getOrigin() + m_endParams[end] * plane->getNorm();
    plane->setVecs(nullptr, nullptr, nullptr, &origin);
}

void ExtrusionElem::addEndAtoms(int end, Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::Param, getId(), getEndParamId(end)));
    atoms->push_back(SketchPlane::atom_(getWorkPlaneId()));
}

Err ExtrusionElem::moveEnd(int end, double distance, Arr<Atom>* atoms) {
    if (atoms) {
        atoms->push_back(Atom(AtomType::Param, getId(), getEndParamId(end)));
        return Err_Success;
    }
    return setEndParam(end, m_endParams[end] + distance);
}

// ---- Faces ----------------------------------------------------------------------------------------------------------

// The step that makes the solid remembers which curve gave which face.
int ExtrusionElem::getSideFaceId(int curveTag) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step ? step->getFaceId(FaceHist(kSideFaceKind, curveTag)) : -1;
}

int ExtrusionElem::getCurveTagOfSideFace(int faceId) const {
    FaceHist history;
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step && step->getFaceHistForIdAndType(faceId, kSideFaceKind, &history) ? history[1] : -1;
}

// ---- Element --------------------------------------------------------------------------------------------------------

const ExtrusionHelper* ExtrusionElem::getExtrusionHelper() const {
    return makeOnce<ExtrusionElemHelper>(m_oExtrusionHelper, this);
}

Err ExtrusionElem::listParams(Arr<ElementId>* ids) const {
    getDrivableParams(ids);
    return GenSweep::listParams(ids);
}

Owner<ParameterValue> ExtrusionElem::getParameterValueImpl(ElementId paramId) const {
    for (int end = 0; end < 2; ++end)
        if (paramId == getEndParamId(end))
            return Owner<ParameterValue>(new DoubleParameterValue(m_endParams[end]));
    return GenSweep::getParameterValueImpl(paramId);
}

Err ExtrusionElem::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    for (int end = 0; end < 2; ++end)
        if (paramId == getEndParamId(end))
            return value && value->isDouble() ? setEndParam(end, value->asDouble()) : Err_InvalidInput;
    return GenSweep::setParameterValueImpl(paramId, value);
}
