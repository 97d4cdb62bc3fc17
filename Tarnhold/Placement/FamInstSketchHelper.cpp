// The work plane of an instance, for the host's commands: whether it has one, which planes are allowed, and how the
// instance is moved to another.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstSketchHelper"
#include "Adaptive/FlexGeomFamRef.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/LoopTools.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/PlaneValidator.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "Types/FamilySymbol.h"

namespace {

// Answers for one family instance whether it has a work plane and which planes it accepts, and
// moves it to another plane. createSketchHelper chooses the class from the family that owns the
// document and the family of the instance, and FamilyInstance::getSketchHelper keeps the result
// for later calls. This base class moves instances that are based on a work plane. The standard
// class adds beams and line-based instances, whose curve is carried over to the new plane, while
// the two classes for detail components restrict the planes by their normal or the view.
class FamilyInstanceSketchHelper : public SketchHelper {
    A_CLASS(FamilyInstanceSketchHelper)
public:
    explicit FamilyInstanceSketchHelper(FamilyInstance* instance) : SketchHelper(instance), m_instance(instance) {}

protected:
    // The instance keeps either its position within the plane or its position in the model.
    Err moveToPlane(ADocument* doc, const SketchPlane& plane, bool keepPosition) {
        // The standard class takes this result as the sign to try its way for curves.
        if (!m_instance->isWorkPlaneBasedInst())
            return Err_NotApplicable;
        bool wasLevel = false, isLevel = false;
        // Reference, direction and origin are read before the plane is changed, because they are
        // needed afterwards to restore or compare.
        const ElementId oldRef = m_instance->getWorkPlaneRefId(&wasLevel);
        XYZ direction, origin;
        m_instance->getRefDir(&direction);
        m_instance->getInstanceOrigin(&origin);
        // The point in the model is written back after the change of plane, which may have moved
        // the instance.
        if (keepPosition) {
            m_instance->setWorkPlaneId(doc, plane.getId());
            m_instance->setInstanceOrigin(origin);
        } else {
            const double height = m_instance->getHeightAboveLevel();
            // The height is taken out while the origin is converted to plane coordinates and put
            // back at the end. Otherwise it would be part of the converted point and be added
            // again.
            m_instance->setHeightAboveLevel(0.0);
            m_instance->getInstanceOrigin(&origin);
            const XYZ inPlane = plane.getFrame().invert().mapPoint(origin);
            m_instance->setWorkPlaneId(doc, plane.getId());
            m_instance->setInstanceOrigin(inPlane, true);
            m_instance->setHeightAboveLevel(height);
        }
        // Set again in both cases, since the new plane may have brought another direction with it.
        m_instance->setRefDir(direction);
        m_instance->getWorkPlaneRefId(&isLevel);
        // An instance that leaves a level for another kind of plane remembers the old level for
        // schedules.
        if (wasLevel && !isLevel)
            m_instance->setScheduleOnlyLevelId(oldRef, false);
        return Err_Success;
    }

    // Not owned. The instance itself holds this helper.
    FamilyInstance* m_instance;
};
A_CLASS_DEF(FamilyInstanceSketchHelper, SketchHelper, A_KIND_ONLY)

// ---- Standard case -----------------------------------------------------------------------------------------------

class FamInstSketchHelperGeneric : public FamilyInstanceSketchHelper {
public:
    using FamilyInstanceSketchHelper::FamilyInstanceSketchHelper;

    // The validator is optional. Without it the caller just learns whether the kind of plane is
    // allowed, and for instances other than beams it is left unset.
    bool allowSketchPlane(ASPType::Enum type, const Sketch*, Owner<PlaneValidator>* validator) const override {
        if (type == ASPType::Kind3)
            return false;
        if (isCurveDrivenBeam() && validator)
            validator->reset(new NonVerticalPlaneValidator);
        return true;
    }

    // Tries three cases: placed on a work plane, a beam on a real sketch plane, and line-based. If
    // none applies, id is left untouched.
    bool hasWorkPlaneParam(ElementId* id) const override {
        auto answer = [id](ElementId plane) {
            if (id)
                *id = plane;
            return true;
        };
        // An instance driven by a point on a face follows that face and has no plane to choose.
        if (m_instance->isWorkPlaneBasedInst() && !m_instance->getPointOnFaceDriver())
            return answer(m_instance->getFreeFamilyHostId());
        // Members of beam systems and trusses don't offer a plane of their own.
        if (isCurveDrivenBeam() && !m_instance->hasComputedSketchPlane() && !isInBeamSystemOrTruss(*m_instance))
            return answer(m_instance->getAssocSketchPlaneId());
        return isLineBased() && !m_instance->isElementViewSpecific() && answer(m_instance->getAssocSketchPlaneId());
    }

    bool hasOrCanHaveWorkPlaneParam(ElementId* id, Owner<Plane>* plane, bool wantPlane) const override {
        if (const PointOnFaceDriver* driver =
                m_instance->isWorkPlaneBasedInst() ? m_instance->getPointOnFaceDriver() : nullptr) {
            Trf frame;
            // On a face there is a plane to show but no parameter, so the answer is yes just for
            // callers that want the plane. id isn't filled in.
            if (!wantPlane || driver->getData(m_instance->getDocument(), nullptr, nullptr, &frame))
                return false;
            if (plane)
                plane->reset(new Plane(frame));
            return true;
        }
        Plane computed;
        // A beam with a computed plane has no sketch plane yet but can be given one, so the plane
        // is offered even if wantPlane is false.
        if (isCurveDrivenBeam() && !m_instance->isTrussMember() && getComputedPlane(&computed)) {
            if (plane)
                plane->reset(new Plane(computed));
            return true;
        }
        return SketchHelper::hasOrCanHaveWorkPlaneParam(id, plane, wantPlane);
    }

    bool hasWorkPlaneParamForListParams(ElementId* id) const override {
        const Family* family = m_instance->getFamInstFamily();
        return !(family && family->hasGenericHost()) && SketchHelper::hasWorkPlaneParamForListParams(id);
    }

    // Tries the move for work-plane-based instances first. keepPosition matters only there: a
    // curve is always carried from the old plane to the new one.
    Err setWorkPlaneParam(ADocument* doc, SketchPlane* plane, bool keepPosition, void*) override {
        const EarlierCalls::Whole call(doc);
        const Err err = moveToPlane(doc, *plane, keepPosition);
        if (err != Err_NotApplicable || (!isCurveDrivenBeam() && !isLineBased()))
            return err;
        Plane from, to;
        Trf between;
        bool coincide = true;
        // The starting plane is the sketch plane or, for a beam without one, the computed plane.
        // With neither, the move can't be worked out.
        if (const auto* old = doc->getElementAs<SketchPlane>(m_instance->getAssocSketchPlaneId()))
            old->getPlane(&from);
        else if (!getComputedPlane(&from))
            return Err_Failure;
        plane->getPlane(&to);
        // The new plane must be parallel to the old one. This is checked before the joins are
        // undone, so a failure leaves the instance unchanged.
        if (getTrfBetweenParallelPlanes(from, to, &between, &coincide))
            return Err_Failure;
        // Joins are released before the curve leaves its plane. Structural members do it through
        // their driver, other curves through detachAll, which can fail.
        if (StructCurveDriverBase* driver = m_instance->getStructCurveDriverBaseForWrite())
            driver->detachFromJoinedElems(m_instance, -1, false, false);
        else if (const Err err = detachAll(doc, m_instance, false))
            return err;
        m_instance->setAssocSketchPlaneId(plane->getId(), true);
        // Within the same plane a new id is enough, and the curve stays as it is.
        if (!coincide)
            CDUtil::transformCurve(m_instance, between);
        return Err_Success;
    }

protected:
    // Looks for hosts in three places and stops at the first that gives any: the work plane, the
    // sketch planes under the placement points, and the hosts of an in-place family.
    Err getHostsForWorkplaneViewerImpl(Arr<ElementId>* ids, Arr<GeomRef>* refs,
                                       PrimaryHostLocation* primary) const override {
        // Both lists are required, and what they held before is cleared. primary may be null.
        if (!ids || !refs)
            return A_WARNED(Err_InvalidInput, "Expect valid input.");
        ids->clear();
        refs->clear();
        ElementId plane;
        if (hasWorkPlaneParam(&plane)) {
            ids->append(plane);
            // There is just one entry, so the primary host is the first.
            if (primary)
                primary->index = 0;
            return Err_Success;
        }
        // Several points may lie on one sketch plane, which is listed once. primary isn't set in
        // this case.
        for (const PointElement* point : getPointsThatPlace(m_instance))
            if (const auto* carrier = asKindOf<const PointOnSketchData>(point->getPointElementReference());
                carrier && !ids->contains(carrier->getSketchPlaneId()))
                ids->append(carrier->getSketchPlaneId());
        if (!ids->empty())
            return Err_Success;
        const Family* family = m_instance->getFamInstFamily();
        if (!family || !family->isInPlace())
            return Err_Failure;
        for (ElementId id : family->getHostIdsForWorkplaneViewer())
            ids->append(id);
        for (const GeomRef& ref : family->getHostGrefsForWorkplaneViewer())
            refs->append(ref);
        if (primary)
            findPrimaryHostForWorkplaneViewerUtil(*ids, *refs, primary);
        // References alone are enough for success, as an in-place family may have hosts without
        // listed ids.
        return ids->empty() && refs->empty() ? Err_Failure : Err_Success;
    }

private:
    bool isCurveDrivenBeam() const {
        return m_instance->getFamInstCurveDriver() && m_instance->getStructType() == StructuralType::Beam;
    }
    // The plane of a beam that isn't on a sketch plane.
    bool getComputedPlane(Plane* plane) const {
        // plane is written on success only, so callers can rely on their own value if the answer
        // is false.
        const FamInstCurveDriver* driver = m_instance->getFamInstCurveDriver();
        XYZ origin, normal;
        if (!driver || !driver->hasComputedSketchPlane(m_instance) ||
            driver->getComputedSketchPlaneParams(m_instance, &origin, &normal) != Err_Success)
            return false;
        *plane = Plane(normal, origin);
        return true;
    }
    // Beams and other structural members have a driver of their own kind and are excluded here.
    bool isLineBased() const {
        return m_instance->getGenFamInstCurveDriver() && !m_instance->getStructCurveDriverBase();
    }
};

// ---- Flat detail components in the family of a solid component ----------------------------------------------------

class FamInstSketchHelperDetSymBase : public FamilyInstanceSketchHelper {
public:
    using FamilyInstanceSketchHelper::FamilyInstanceSketchHelper;

    // Every type of plane is allowed in principle, and the validator narrows the choice: a new
    // host is checked against the view, anything else must keep the instance's placement normal.
    bool allowSketchPlane(ASPType::Enum type, const Sketch*, Owner<PlaneValidator>* validator) const override {
        if (!validator)
            return true;
        XYZ normal;
        m_instance->getPlacementNormal(&normal);
        if (type == ASPType::Rehost)
            validator->reset(new ViewDirSpecificLinePlaneValidator);
        else
            validator->reset(new FixedNormPlaneValidator(normal));
        return true;
    }
    // No plane is computed for detail components, so a caller that wants one gets false.
    bool hasOrCanHaveWorkPlaneParam(ElementId* id, Owner<Plane>* plane, bool wantPlane) const override {
        return !wantPlane && SketchHelper::hasOrCanHaveWorkPlaneParam(id, plane, wantPlane);
    }
};

class FamInstSketchHelperDetailSymbolic : public FamInstSketchHelperDetSymBase {
public:
    using FamInstSketchHelperDetSymBase::FamInstSketchHelperDetSymBase;
    bool hasWorkPlaneParam(ElementId* id) const override {
        if (id)
            *id = m_instance->getFreeFamilyHostId();
        return true;
    }
    Err setWorkPlaneParam(ADocument* doc, SketchPlane* plane, bool keepPosition, void*) override {
        const EarlierCalls::Whole call(doc);
        // There is no second way as in the standard class, so Err_NotApplicable goes back to the
        // caller.
        return moveToPlane(doc, *plane, keepPosition);
    }
};

class FamInstSketchHelperDetSymCrvBased : public FamInstSketchHelperDetSymBase {
public:
    using FamInstSketchHelperDetSymBase::FamInstSketchHelperDetSymBase;
    bool hasWorkPlaneParam(ElementId* id) const override {
        if (id)
            *id = m_instance->getAssocSketchPlaneId();
        return true;
    }
    // Changes the reference alone. The curve isn't moved and the joins aren't undone, unlike in
    // the standard class.
    Err setWorkPlaneParam(ADocument*, SketchPlane* plane, bool, void*) override {
        m_instance->setAssocSketchPlaneId(plane->getId(), true);
        return Err_Success;
    }
};

// The special classes are for detail components inside a family that isn't flat itself. Elsewhere,
// including documents that aren't families, the standard class serves.
std::shared_ptr<SketchHelper> createSketchHelper(FamilyInstance* instance) {
    if (instance->getDocument() && !instance->getId().isValid())  // records of former states have none
        A_WARN("Expected to have been added to the ADoc by now");
    const ADocument* doc = instance->getDocument();
    // Null without a document, too, which leads to the standard class.
    const auto* owner = doc ? doc->getElementAs<FamilyBase>(doc->getOwnerFamilyId()) : nullptr;
    if (!owner)
        return std::make_shared<FamInstSketchHelperGeneric>(instance);
    const Family* family = instance->getFamInstFamily();
    // Callers have to expect null here. Nothing is stored then, so the next call to
    // getSketchHelper tries again.
    if (!family)
        return nullptr;
    if (owner->is2d() || family->getFamilyCategoryId() != OST_DetailComponents)
        return std::make_shared<FamInstSketchHelperGeneric>(instance);
    // Warns but goes on: the helper is still chosen by whether the family is curve-based.
    if (!family->is2d() || !family->isModel())
        A_WARN("Expected Detail Fams to be 2d model.");
    if (family->isCurveBased())
        return std::make_shared<FamInstSketchHelperDetSymCrvBased>(instance);
    return std::make_shared<FamInstSketchHelperDetailSymbolic>(instance);
}

}  // namespace

SketchHelper* FamilyInstance::getSketchHelper() {
    // Made on first use and then kept, so a later change of family or document doesn't change the
    // class of the helper.
    if (!m_sketchHelper)
        m_sketchHelper = createSketchHelper(this);
    return m_sketchHelper.get();
}

// May create the helper even on a const instance. The cast is limited to that, and the caller gets
// read access.
const SketchHelper* FamilyInstance::getSketchHelper() const {
    return const_cast<FamilyInstance*>(this)->getSketchHelper();
}
