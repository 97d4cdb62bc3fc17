/*
 * Supplies a family with what it needs from a swept form: geometry for its instances, and
 * equations that tie the form's faces to sketch, work plane and parameters. The equations are
 * written as references, directions and factors without reading the solid, which is only used for
 * the instances. Side faces are traced back to their curves by tag in getCurveOfSideFace, on which
 * the methods for constraints and evaluation rely.
 */
#include "Kernova/Forms/GenSweepFamilyHelper.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/GeomRefExpr.h"
#include "Kernova/Dimensions/ParamExpr.h"
#include "Kernova/FamilyContent/FamSymContributions.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"

FamElemVisibility GenSweepFamilyHelper::getFamElemVisibility() const { return m_form->getVisibility(); }

void GenSweepFamilyHelper::setFamElemVisibility(const FamElemVisibility& visibility, bool) {
    m_form->setVisibility(visibility);
}

// An unattached void cuts the host of instances if the family permits it.
Err GenSweepFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    const Geometry* solid = m_form->getGeometry();
    // A form with a combination id adds nothing itself, because the combination or opening that
    // owns it supplies the shape. A missing solid isn't an error here.
    if (args->m_invisible || !solid || m_form->getCombinationId().isValid())
        return Err_Success;
    if (!m_form->isVoid())
        return addSolidToFamSym(args, *solid, m_form->getVisibility(), m_form->getMaterialId(),
                                isNeverCutInPlanOrRCPViews());
    // The argument list takes ownership of the void, so it gets a copy and the form keeps its own
    // solid.
    Owner<Geometry> copy = copyForFamSym(*args, *solid);
    if (!copy)
        return Err_Failure;
    args->appendVoid(std::move(copy), true);
    return Err_Success;
}

GeomRef GenSweepFamilyHelper::getSketchPlaneRef() const { return GeomRef(m_form->getWorkPlaneId()); }

const CurveElem* GenSweepFamilyHelper::getCurveOfSideFace(const GeomRef& ref) const {
    const Sketch* sketch = m_form->getSketch();
    // A negative tag means that the face wasn't swept by a sketch curve, as with an end face. The
    // result is then null, as it is without a sketch.
    const int tag = m_form->getCurveTagOfSideFace(ref.getGeomTag());
    return sketch && tag >= 0 ? m_form->getDocument()->getElementAs<CurveElem>(sketch->getCurveElementIdFromTag(tag))
                              : nullptr;
}

Err GenSweepFamilyHelper::getRelatedInternalRef(const GeomRef& ref, const double*, GeomRef* out) const {
    const CurveElem* curve = getCurveOfSideFace(ref);
    if (!curve)
        return Err_Failure;
    *out = curve->getWholeElementGeomRef();
    return Err_Success;
}

// Each requested side face coincides with its sketch curve.
Err GenSweepFamilyHelper::getInternalRefConstraints(const kvo::Map<GeomRef, Arr<XYZ>>& requested,
                                                    Arr<GeomRefExpr>* out) const {
    for (const auto& [ref, dirs] : requested) {
        // Tags are only unique within one element, so the element's id is compared first.
        // References that aren't side faces of this form are skipped without an error.
        const CurveElem* curve = ref.getElementId() == m_form->getId() ? getCurveOfSideFace(ref) : nullptr;
        if (!curve)
            continue;
        for (const XYZ& dir : dirs) {
            // One equation per direction: 1 * face - 1 * curve. If both are at 3 along the
            // direction, the sum is 0.
            GeomRefExpr same;
            same.addEntry(ref, dir, 1.0);
            same.addEntry(curve->getWholeElementGeomRef(), dir, -1.0);
            out->push_back(same);
        }
    }
    return Err_Success;
}

// Start before end: stored keys depend on this order.
Err GenSweepFamilyHelper::getInternalParamConstraints(Arr<std::pair<GeomRefExpr, ParamExpr>>* out) const {
    const Sketch* sketch = m_form->getSketch();
    if (!sketch || !sketch->getSketchPlane())
        return Err_Failure;
    const XYZ up = sketch->getNorm();
    Arr<ElementId> params;
    m_form->getDrivableParams(&params);
    // The index of a parameter is also the number of its end. With the parameters 0 and 10, the
    // two pairs place end face 0 at 0 and end face 1 at 10 from the sketch plane, measured along
    // the normal.
    for (int end = 0; end < params.size(); ++end) {
        GeomRefExpr height;
        height.addEntry(GeomRef(m_form->getId(), m_form->getEndFaceId(end)), up, 1.0);
        height.addEntry(getSketchPlaneRef(), up, -1.0);
        ParamExpr param(m_form->getId());
        param.addEntry(params[end], 1.0);
        out->push_back({height, param});
    }
    return Err_Success;
}

void GenSweepFamilyHelper::getParamAtoms(ElementId paramId, Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::Param, m_form->getId(), paramId));
}

void GenSweepFamilyHelper::getInternalFixedRefs(kvo::Set<GeomRef>* refs) const {
    if (m_form->getWorkPlaneId().isValid())
        refs->insert(getSketchPlaneRef());
}

Err GenSweepFamilyHelper::evalRefAlongDir(const GeomRef& ref, const double (&)[3], XYZ* point,
                                          Arr<Atom>* parents) const {
    const Sketch* sketch = m_form->getSketch();
    const int face = ref.getGeomTag();
    // Without the first test, a reference with a negative tag could match an end that has a
    // negative tag, too.
    const bool isEnd = face >= 0 && (face == m_form->getEndFaceId(0) || face == m_form->getEndFaceId(1));
    const CurveElem* curve = isEnd ? nullptr : getCurveOfSideFace(ref);
    if (!sketch || (!isEnd && !curve))
        return Err_Failure;
    // With parents, only the dependencies are collected and the point stays untouched. Callers who
    // want both must call twice.
    if (parents) {
        parents->push_back(Sketch::getPlaneModifiedAtom(sketch->getId()));
        if (isEnd)
            m_form->addEndAtoms(face == m_form->getEndFaceId(0) ? 0 : 1, parents);
        return Err_Success;
    }
    if (!point)
        return Err_Success;
    // One point stands for the whole face: the start of the curve for a side face, the origin of
    // the plane for an end.
    if (curve) {
        *point = curve->getCurve()->getEnd(0);
        return Err_Success;
    }
    Plane plane;
    m_form->getPlaneFromGeomRef(ref, &plane, nullptr);
    *point = plane.getOrigin();
    return Err_Success;
}
