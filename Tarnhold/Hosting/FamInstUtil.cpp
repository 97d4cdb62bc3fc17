// Carries a change of state from a family instance to its parts, finds the planes and origins of
// instances, and keeps offset positions up to date. The first group shares one walk over the
// parts, which leaves out the instance itself, so both public functions treat the instance first
// and then hand the same step to the walk. The offset helper wraps an element that is either an
// instance or a curve and picks the matching call. The DLLAccess_TarnholdImpl methods at the end
// only forward to this code.
#define A_SOURCE "Elem\\FamInstUtil"
#include "Hosting/FamInstUtil.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Loadwise/AnalyticalModel.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElementTracking.h"

#include <cmath>

// ---- An instance and its parts -------------------------------------------------------------------------------------

namespace {

// Starts with the last part, so that containers are processed after their content. Skips the instance itself.
template <class Work>
void forEachPart(const FamilyInstance& instance, const ADocument* doc, Work work) {
    Arr<ElementId> ids;
    // Without a valid id the list stays empty, so `work` is not called and `doc` is not touched.
    if (instance.getId().isValid())
        instance.addAllInstances(&ids, nullptr);
    for (int i = ids.size() - 1; i >= 0; --i) {
        // Each part is looked up by id just before its turn. One that can't be found gives a
        // warning, and the walk goes on with the rest.
        auto* part = doc->getElementAs<FamilyInstance>(ids[i]);
        if (!part)
            A_WARN("Sub-instance is gone");
        else if (part != &instance)
            work(part);
    }
}

void makePermanent(ADocument* doc, FamilyInstance* instance) {
    instance->makePermanent(doc);
    // The model is handled separately from its instance, and an instance without one is left at
    // that.
    if (AnalyticalModel* model = instance->getAnalyticalModelForWrite())
        model->makePermanent(doc);
}

void setFamInstDummyFlag(ADocument* doc, FamilyInstance* instance, bool dummy) {
    // An unchanged flag ends here, so the element tracking isn't told about a change that didn't
    // happen.
    if (instance->isDummy() == dummy)
        return;
    instance->setDummy(dummy);
    if (doc && (!instance->isTransient() || instance->getId().isValid()))
        ElementTracking::getOrCreate(doc)->onElementChangeCategory(instance->getId());
}

}  // namespace

void FamInstUtil::makeFamInstPermanent(ADocument* doc, FamilyInstance* instance) {
    if (!instance || !doc) {
        A_WARN("Invalid arguments to makeFamInstPermanent()");
        return;
    }
    // This call covers the instance itself, which forEachPart() passes over.
    makePermanent(doc, instance);
    forEachPart(*instance, doc, [doc](FamilyInstance* part) { makePermanent(doc, part); });
}

// `doc` may be null: it only serves the element tracking, while the parts are looked up in the
// instance's own document. The flags are then set without being reported.
void FamInstUtil::makeFamInstDummy(ADocument* doc, FamilyInstance* instance, bool dummy) {
    if (!instance) {
        A_WARN("Invalid arguments to makeFamInstDummy()");
        return;
    }
    setFamInstDummyFlag(doc, instance, dummy);
    forEachPart(*instance, instance->getDocument(),
                [&](FamilyInstance* part) { setFamInstDummyFlag(doc, part, dummy); });
}

// ---- Positions and planes ------------------------------------------------------------------------------------------

void FamInstUtil::getLocation(Trf& trf, const FamilyInstance* instance, XYZOut point) {
    const XYZ origin = instance->getComputedInstOrigin();
    trf = instance->getTrf();
    // Has to follow the assignment of the whole transform, which would otherwise overwrite the
    // origin.
    trf.setOrigin(origin);
    if (point)
        point = origin;
}

Err FamInstUtil::getSketchOrComputedPlaneParams(const FamilyInstance* instance, XYZOut origin, XYZOut normal,
                                                bool horizontalBeamUsesDriver) {
    // Also catches elements of other kinds that come in through DLLAccess_TarnholdImpl, because
    // the cast there gives null for them.
    if (!instance)
        return Err_InvalidInput;
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    const FamInstCurveDriver* framing = instance->getFamInstCurveDriver();
    const bool liesFlat = horizontalBeamUsesDriver && framing && instance->getStructType() == StructuralType::Beam &&
                          framing->getBeamOrientation() == BeamOrientation::Horizontal;
    // Without a driver, the instance's own sketch plane is the only source. With one, a horizontal
    // beam whose driver reports no computed plane still gets the computed one if
    // `horizontalBeamUsesDriver` is set, and its sketch plane if not.
    return driver && (liesFlat || driver->hasComputedSketchPlane(instance))
               ? driver->getComputedSketchPlaneParams(instance, origin, normal)
               : instance->getSketchPlaneParams(origin, normal);
}

Err FamInstUtil::projectVerticalyOntoPlane(const XYZ& planeOrigin, const XYZ& planeNormal, const XYZ& point,
                                           XYZOut result, double* distance) {
    XYZ normal = planeNormal;
    // A normal that can't be scaled to unit length ends the call before `result` or `distance` is
    // written.
    if (const Err err = vecUnit(&normal))
        return err;
    const double height = vecDot(planeOrigin - point, normal);
    const bool isUpright = std::abs(normal.z) <= kVecTolerance;
    // Dividing by normal.z turns the perpendicular distance into a vertical one and cancels the
    // direction of the normal. With the plane through (0,0,0), normal (0,0.6,0.8) and point
    // (0,4,0), height is -2.4 and way is -3, so the result is (0,4,-3); the opposite normal gives
    // the same. For an upright plane normal.z is about zero, so the perpendicular distance is
    // used, without a sign.
    const double way = isUpright ? std::abs(height) : height / normal.z;
    result = isUpright ? point + height * normal : point + XYZ(0, 0, way);
    if (distance)
        *distance = way;
    return Err_Success;
}

// ---- Distances to nearby elements ----------------------------------------------------------------------------------

FamilyInstanceCurveElemOffsetHelper::FamilyInstanceCurveElemOffsetHelper(Element* element)
    : m_instance(asKindOf<FamilyInstance>(element)), m_curve(asKindOf<CurveElem>(element)) {}

// Null if the element was neither an instance nor a curve, or was null itself.
Element* FamilyInstanceCurveElemOffsetHelper::ptr() const {
    return m_curve ? static_cast<Element*>(m_curve) : m_instance;
}

bool FamilyInstanceCurveElemOffsetHelper::isSlantedColumn() const {
    return m_instance && m_instance->isCurveDrivenColumn();
}

bool FamilyInstanceCurveElemOffsetHelper::getUseOffsetPos() const {
    if (!ptr())
        A_WARN("No element");
    return m_instance ? m_instance->useOffsetPos() : m_curve && m_curve->usesOffsetPos();
}

void FamilyInstanceCurveElemOffsetHelper::setUseOffsetPos(bool use) {
    if (m_instance)
        m_instance->setUseOffsetPos(use);
    else if (m_curve)
        m_curve->setUseOffsetPos(use);
}

// Lines don't store distances; they stay where they were drawn.
void FamilyInstanceCurveElemOffsetHelper::clearOffsetPos() {
    if (m_instance)
        m_instance->clearOffsetPos();
}
void FamilyInstanceCurveElemOffsetHelper::updateOffsetPos(ADocument* doc) {
    if (m_instance)
        m_instance->updateOffsetPos(doc, false, nullptr);
}

static ElementId getGridParam(bool top) { return top ? INSTANCE_MOVE_TOP_WITH_GRIDS : INSTANCE_MOVE_BASE_WITH_GRIDS; }

bool FamilyInstanceCurveElemOffsetHelper::getMoveWithGrids(bool top) const {
    if (!m_instance || !m_instance->isSlantedColumn())
        return false;
    // The caller owns the returned value. A missing or non-integer value counts as not moving.
    const Owner<ParameterValue> value = m_instance->getParameterValue(getGridParam(top));
    return value && value->isInteger() && value->asInteger() != 0;
}

void FamilyInstanceCurveElemOffsetHelper::setMoveWithGrids(bool top, bool moves) {
    // The flag is stored as 1 or 0, which getMoveWithGrids() reads back as non-zero or zero.
    const IntegerParameterValue value(moves);
    if (m_instance)
        m_instance->setParameterValue(getGridParam(top), &value);
}

// `ids` must not be null. Curves pass the checks in the loop, but the two calls at its end do
// nothing for them.
void FamilyInstanceCurveElemOffsetHelper::updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids) {
    for (ElementId id : *ids) {
        FamilyInstanceCurveElemOffsetHelper helper(doc->getElement(id));
        // ptr() is tested first because getUseOffsetPos() warns when there is no element, and an
        // id in the set may belong to something else.
        if (!helper.ptr() || !helper.getUseOffsetPos())
            continue;
        // The old distances are dropped before new ones are worked out.
        helper.clearOffsetPos();
        helper.updateOffsetPos(doc);
    }
}

void DLLAccess_TarnholdImpl::updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids) {
    FamilyInstanceCurveElemOffsetHelper::updateOffsetPosition(doc, ids);
}

Err DLLAccess_TarnholdImpl::getSketchOrComputedPlaneParams(const Element* element, double* origin, double* normal,
                                                           bool horizontalBeamUsesDriver) {
    return FamInstUtil::getSketchOrComputedPlaneParams(asKindOf<FamilyInstance>(element), origin, normal,
                                                       horizontalBeamUsesDriver);
}
