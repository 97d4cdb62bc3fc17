// The atoms that the values of instance parameters depend on.
#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Parameters/FamInstParams.h"
#include "Positioning/GeomPosUtil.h"
#include "Structure/FramingUsage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Types/FamilySymbol.h"

namespace {

// The elevation parameters of an instance on a work plane depend on its position.
class FamInstanceParamsStep : public DoNothingPropagationStep {
public:
    // The step stands for the instance's InstancePlacement atom. It computes nothing and serves to
    // pass changes on from its parents.
    explicit FamInstanceParamsStep(ElementId instance)
        : DoNothingPropagationStep(AtomType::InstancePlacement, instance) {}

    // A null `parents` is the call to execute, which has no work here. Otherwise six atoms are
    // appended: two parameters, the elevation and the three origin coordinates.
    Err executeOrGetParents(const ControlledDocAccess&, Arr<Atom>* parents) override {
        if (!parents)
            return Err_Success;
        const ElementId id = getElementId();
        for (ElementId param : {INSTANCE_ELEVATION_PARAM, INSTANCE_FREE_HOST_OFFSET_PARAM})
            parents->append(Atom(AtomType::Param, id, param.getInt()));
        parents->append(Atom(AtomType::Elevation, id));
        for (int axis = 0; axis < 3; ++axis)
            parents->append(Atom(AtomType::OriginCoordinate, id, axis));
        return Err_Success;
    }
};

bool isEither(ElementId id, ElementId first, ElementId second) { return id == first || id == second; }

}  // namespace

Owner<RegenStep> FamilyInstance::createFamInstanceParamsStep() const {
    // The owner is empty for an instance that doesn't show a work plane elevation, so callers must
    // expect null.
    return Owner<RegenStep>(showsWorkPlaneElevation(this) ? new FamInstanceParamsStep(getId()) : nullptr);
}

// The exact opposite of the condition for creating the step above. The two must change together,
// so that an origin change reaches the parameters in one of the two ways.
bool FamilyInstance::touchesAtomInstanceParamsOnOriginChange() const { return !showsWorkPlaneElevation(this); }

void FamilyInstance::getAtomsDrivingBuiltInInstanceParam(ElementId paramId, Arr<Atom>* atoms) const {
    // Other parameters leave `atoms` as it is, so the formula step can call this for every
    // instance parameter without checking it first.
    if (paramId != INSTANCE_LENGTH_PARAM)
        return;
    atoms->append(Atom(AtomType::CurveEnd, getId(), 0));
    atoms->append(Atom(AtomType::CurveEnd, getId(), 1));
    atoms->append(Atom(AtomType::Curve, getId()));
}

void FamilyInstance::getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const {
    if (!map)
        return;
    if (m_oFamInstUserData)
        m_oFamInstUserData->getAtomsMappedToParameters_(this, map);
    // Appends to the parameter's list and creates the list on first use, so repeated calls for one
    // parameter add up. An index of -1 is passed for atoms that aren't numbered.
    auto add = [&](ElementId param, int type, int index = -1) { (*map)[param].append(Atom(type, getId(), index)); };
    if (isBeam(this)) {
        // Each end's elevation depends on its own end and on the whole curve: END0 gets CurveEnd 0
        // and Curve, END1 gets CurveEnd 1 and Curve.
        for (int end : {0, 1}) {
            const ElementId param = end ? STRUCTURAL_BEAM_END1_ELEVATION : STRUCTURAL_BEAM_END0_ELEVATION;
            add(param, AtomType::CurveEnd, end);
            add(param, AtomType::Curve);
        }
    }
    // Mapped for every instance, not just for beams.
    add(STRUCTURAL_FRAME_CUT_LENGTH, AtomType::CurveEnd, 0);
    add(STRUCTURAL_FRAME_CUT_LENGTH, AtomType::CurveEnd, 1);
    const Family* family = getFamInstFamily();
    // An instance based on a work plane gets this entry only if its family has a generic host;
    // other instances that may have a free host get it regardless.
    if (mayHaveFreeHost(this) && (!m_workPlaneBased || (family && family->hasGenericHost())))
        add(INSTANCE_FREE_HOST_PARAM, AtomType::TypeInUse);
    add(HOST_VOLUME_COMPUTED, AtomType::TypeInUse);
    // These instances get their position from something other than the associated level, so the
    // level parameter isn't mapped to that level for them.
    const bool isPlacedOtherwise = m_pCurveDriver || m_workPlaneBased || isCurtainPanel(this) || isMullion(this) ||
                                   AdaptiveComponentInstanceUtils::isAdaptiveComponentInstance(this);
    // In-place families don't count as having other level parameters, even if they hold level
    // references.
    const bool hasOtherLevelParams = hasLevelRefs(this, true) && !(family && family->isInPlace());
    if (getAssocLevelId().isValid() && !isPlacedOtherwise && !hasOtherLevelParams && getCategoryId() != OST_TitleBlocks)
        add(FAMILY_LEVEL_PARAM, AtomType::AssocLevel);
}

Err FamilyInstance::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    // The plain answer, that the value depends on the parameter's own atom. It returns success so
    // that callers can return it directly.
    const auto answerParam = [&] {
        atoms->append(Atom(AtomType::Param, getId(), paramId.getInt()));
        return Err_Success;
    };
    const Family* family = getFamInstFamily();
    // Family parameters are settled before the built-in cases below, none of which is reached for
    // them.
    if (family && family->getDefaultParams()->isInstanceParam(paramId)) {
        // The requested value and the stored one: a formula can change the stored value without a request.
        atoms->append(Atom(AtomType::InstanceParamInput, getId(), paramId.getInt()));
        return answerParam();
    }
    // Collected in a local array, so that `atoms` stays untouched when the positioning code
    // doesn't answer for this parameter.
    Arr<Atom> positioning;
    if (GeomPosUtil::isGeomJustificationEnabledForElement(this) &&
        GeomPosUtil::getParameterValueAtoms(this, paramId, &positioning)) {
        atoms->append(positioning);
        return Err_Success;
    }
    // Err_NotFound means that the user data doesn't know the parameter and the search goes on. Any
    // other result is final, including success and real errors.
    if (m_oFamInstUserData)
        if (const Err err = m_oFamInstUserData->getParameterValueAtoms_(this, paramId, atoms); err != Err_NotFound)
            return err;
    // The level offsets of a column driven by a curve don't stop here but go on to the cases
    // below.
    if (isEither(paramId, COLUMN_BASE_ATTACHMENT_OFFSET_PARAM, COLUMN_TOP_ATTACHMENT_OFFSET_PARAM) ||
        (isEither(paramId, FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM) && !isCurveDrivenColumn()))
        return answerParam();
    // There is no return here: the usage atoms are added to those that the base class appends at
    // the end.
    if (paramId == INSTANCE_STRUCT_USAGE_PARAM)
        addUsageAtoms(*this, atoms);
    const bool isHeight = isEither(paramId, INSTANCE_ELEVATION_PARAM, INSTANCE_FREE_HOST_OFFSET_PARAM);
    if (isHeight && showsWorkPlaneElevation(this)) {
        // The result can be ignored because `answerParam` just returns success. The free host
        // offset then gets the Elevation atom as well, the elevation parameter doesn't.
        answerParam();
        if (paramId == INSTANCE_FREE_HOST_OFFSET_PARAM)
            atoms->append(Atom(AtomType::Elevation, getId()));
        return Err_Success;
    }
    // If the elevation can't move or the host is a free-form wall, the base class answers instead.
    if (isEither(paramId, INSTANCE_SILL_HEIGHT_PARAM, INSTANCE_HEAD_HEIGHT_PARAM) && canMoveElevation() &&
        !isFreeFormWall(getHostElem())) {
        atoms->append(Atom(AtomType::Elevation, getId()));
        return answerParam();
    }
    // The driving point is looked up for POINT_OFFSET alone. Without such a point the base class
    // answers.
    if (const PointElement* point = paramId == POINT_OFFSET ? AdaptiveInstParamUtils::getDrivingPoint(this) : nullptr) {
        atoms->append(point->getPointAtom());
        return Err_Success;
    }
    return InsertableInst::getParameterValueAtoms_(paramId, atoms);
}
