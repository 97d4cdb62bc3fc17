// Turns a changed shape handle into new parameter values and then into a move of the instance.
// propagateHandleSteps is the entry point: its first pass adds a FamInstParamRegenStep for each
// dimension that the type can describe for the handle, and its second pass aligns the instance,
// either by a step within the regeneration or by a callback after it. The steps keep ids and
// indices instead of pointers, and look up the instance and its type again when they run.
// addTypeFollowUpSteps is separate: its steps name atoms such as SettledType as parents, so they
// run after the type has been chosen.
#define A_SOURCE "Elem\\FamInstRegen"
#include "Instances/HandleSteps.h"

#include "Adaptive/FlexGeomFamRefBase.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Ref.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "Types/FamilySymbol.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <cmath>

namespace {

// ---- The distance between two handles is a value of the instance --------------------------------------------------

struct HandlePlace {
    // FamInstParamRegenStep uses the planes of handles that lie off a curve, and the two
    // parameters of handles that lie along one.
    Plane plane;
    bool isAlongCurve = false;
    double from = 0.0, to = 0.0;  // parameters on the curve, before and after the drag

    bool read(const FamilyInstance& instance, int handle) {
        return instance.getHandlePosition(handle, &plane, &isAlongCurve, &from, &to) == Err_Success;
    }
};

// Recomputes one parameter from the two handles of a dimension. The atom carries the parameter's
// id as its other data, and setValue writes to that id.
class FamInstParamRegenStep : public RegenStep {
public:
    FamInstParamRegenStep(ElementId instance, ElementId param, int dimension)
        : RegenStep(AtomType::InstanceParamInput, instance, param.getInt()), m_dimension(dimension) {}

    // With a parents array, the step only reports what it depends on, which is both handles of the
    // dimension. Without one, it does the work. A missing type, dimension or handle position ends
    // the step quietly with success, because the type may have changed since the step was added.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        ElementId param;
        int handles[2] = {-1, -1};
        XYZ direction;
        if (!type || type->getHandleDim(m_dimension, &param, &handles[0], &handles[1], direction.data()) != Err_Success)
            return Err_Success;
        if (parents) {
            for (int handle : handles)
                parents->append(Atom(AtomType::ShapeHandle, getElementId(), handle));
            return Err_Success;
        }
        HandlePlace places[2];
        if (!places[0].read(*instance, handles[0]) || !places[1].read(*instance, handles[1]))
            return Err_Success;
        // The two ways of finding the value can't be mixed: one needs a plane from both handles,
        // the other needs curve parameters from both. A mixed pair leaves the value as it was.
        if (places[0].isAlongCurve != places[1].isAlongCurve)
            A_WARN("Incompatible handles in FamInstParamRegenStep");
        else if (places[0].isAlongCurve)
            scaleValue(instance, places);
        else
            measureValue(instance, places, handles, direction);
        return Err_Success;
    }

private:
    void setValue(FamilyInstance* instance, double value) const {
        const DoubleParameterValue wanted(value);
        instance->setParameterValue(ElementId(getAtom().getOtherData()), &wanted);
    }

    void measureValue(FamilyInstance* instance, const HandlePlace (&places)[2], const int (&handles)[2],
                      const XYZ& direction) const {
        Trf trf;
        instance->computeTrf(&trf, nullptr, false);
        // The type stores the direction in its own coordinates, so it is mapped by the instance's
        // transform first. The value is the signed distance from the first handle to the second
        // along that direction. With origins (0,0,0) and (5,2,0) and a mapped direction of (1,0,0)
        // it is 5, and the sideways 2 is ignored. Swapping the handles would give -5.
        setValue(instance, vecDot(places[1].plane.getOrigin() - places[0].plane.getOrigin(), trf.mapVector(direction)));
        for (int i = 0; i < 2; ++i)
            instance->storeHandlePosition(handles[i], places[i].plane, false, 0.0, 0.0);
    }

    // Parameters on a curve needn't be lengths, so the old value is scaled by the ratio of the new
    // span to the old one. If the handles were at 0 and 2 and are now at 0 and 3, a value of 10
    // becomes 3 / 2 * 10 = 15.
    void scaleValue(FamilyInstance* instance, const HandlePlace (&places)[2]) const {
        const double before = places[1].from - places[0].from;
        // The old span is the divisor, so handles that coincided before the drag give no usable
        // ratio and the value is kept.
        if (std::abs(before) <= kVecTolerance) {
            A_WARN_SEVERITY(5, "0-length dimension in FamInstParamRegenStep");
            return;
        }
        const Owner<ParameterValue> value = instance->getParameterValue(ElementId(getAtom().getOtherData()));
        if (!value || !value->isDouble()) {
            A_WARN("Invalid parameter in FamInstParamRegenStep");
            return;
        }
        setValue(instance, (places[1].to - places[0].to) / before * value->asDouble());
    }

    // The index of the dimension in the type, as getHandleDim expects it. It is looked up again on
    // each call, for the type that the instance has at that time.
    int m_dimension;
};

// ---- With its new values, the instance moves so that the dragged handle stays where it was dropped -----------------

bool isAlongCurve(const FamilyInstance& instance, int handle, GeomRef* ref, Plane* plane = nullptr) {
    bool along = false;
    // A handle that can't be read counts as being along a curve, so that callers have a single
    // test for handles that can't be aligned by a plane.
    return instance.getHandle(handle, ref, plane, nullptr, &along) != Err_Success || along;
}

// Moves the instance only along the normal of the handle's present plane, because a shift within
// the plane wouldn't bring the handle any closer to the wanted one. With the wanted origin at
// (3,4,0), the present one at (1,1,0) and a normal of (1,0,0), the difference is (2,3,0) and the
// move is (2,0,0). Nothing is moved if the planes already agree.
void alignWithHandle(FamilyInstance* instance, int handle, const Plane& wanted) {
    GeomRef ref;
    Plane hint, present;
    if (isAlongCurve(*instance, handle, &ref, &hint) ||
        instance->getUnderlyingRefPlane(GeomSegInPlaneRef(ref), nullptr, &hint, &present, nullptr) != Err_Success)
        return;
    XYZ along, across;
    vecDecompose(wanted.getOrigin() - present.getOrigin(), present.getNorm(), &along, &across);
    if (!vecIsNull(along))
        instance->move(along.data(), nullptr);
}

// Aligns the instance after regeneration. The type of a line-based component depends on its line, and that of a window
// in an in-place host on its position, so neither can be moved until the type is known.
class AlignWithHandleCB : public AfterExecutionCallback {
public:
    AlignWithHandleCB(ElementId instance, int handle, const Plane& wanted)
        : m_instanceId(instance), m_handle(handle), m_wanted(wanted) {}
    Err operator()(ADocument* doc) const override {
        // The instance may have been deleted by the time the callback runs, which is why it is
        // held by id.
        if (auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId))
            alignWithHandle(instance, m_handle, m_wanted);
        return Err_Success;
    }
    // A later callback for the same instance and handle takes the place of an earlier one, so the
    // last wanted plane counts. The cast is unchecked and relies on being given a callback of this
    // class.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        const auto& other = static_cast<const AlignWithHandleCB&>(earlier);
        return other.m_instanceId == m_instanceId && other.m_handle == m_handle;
    }

private:
    ElementId m_instanceId;
    int m_handle;
    Plane m_wanted;
};

// Does the same alignment as the callback, but within the regeneration. Its atom is one of those
// that a move of the instance changes, so steps that depend on that atom wait for the move.
class AlignInstWithHandleStep : public RegenStep {
public:
    AlignInstWithHandleStep(const Atom& atom, ElementId instance, int handle)
        : RegenStep(atom), m_instanceId(instance), m_handle(handle) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents) {
            // The new type must be settled first, because the present position of the handle is
            // found through it.
            parents->append(Atom(AtomType::SettledType, m_instanceId));
            parents->append(Atom(AtomType::ShapeHandle, m_instanceId, m_handle));
            return Err_Success;
        }
        auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId);
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        HandlePlace wanted;
        // The index was taken from an earlier type. The type chosen since then may have fewer
        // handles, so it is checked again.
        if (type && m_handle < type->getNumHandles() && wanted.read(*instance, m_handle))
            alignWithHandle(instance, m_handle, wanted.plane);
        return Err_Success;
    }

private:
    ElementId m_instanceId;
    int m_handle;
};

// Returns true only if steps were added to the repository. The callback branch therefore returns
// false, although the instance will still be aligned.
bool propagateAlignInstWithHandleSteps(const FamilyInstance* instance, int handle, RegenStepRepository* repository) {
    GeomRef ref;
    const FamilySymbol* type = instance->getComputedSymbol();
    const bool isOnPoints =
        asKindOf<const FlexGeomInstFamRefBase>(instance->getFamilyRef(0));  // the points determine its position
    if (!type || isOnPoints || isAlongCurve(*instance, handle, &ref))
        return false;
    if (instance->getGenFamInstCurveDriver() || isInFreeFormHost(instance)) {
        // The wanted plane is read now and copied into the callback, so the alignment afterwards
        // aims at the position as it is at this point.
        HandlePlace wanted;
        if (wanted.read(*instance, handle))
            instance->getDocument()->postAfterExecutionCallback(
                new AlignWithHandleCB(instance->getId(), handle, wanted.plane), nullptr);
        return false;
    }
    // A move by a zero vector leaves the instance in place but collects the atoms that a real move
    // would change. The direction flags come from the geometry tag in ref, which the call to
    // isAlongCurve above has filled in.
    const double still[3] = {0.0, 0.0, 0.0};
    Arr<Atom> moved;
    const_cast<FamilyInstance*>(instance)->moveWithKnownDirFlags(still, Pick(instance->getId()),
                                                                 type->getMoveDirFlags(ref.getGeomTag()), &moved);
    if (moved.empty())
        return false;
    OwnerArr<RegenStep> steps;
    // One step does the move, and the other atoms get empty steps that depend on it. With three
    // atoms there is one aligning step and two followers, so the instance is moved once, and
    // whatever waits for any of the three atoms runs after that.
    steps.append(new AlignInstWithHandleStep(moved[0], instance->getId(), handle));
    for (int i = 1; i < moved.size(); ++i) {
        auto* follower = new DoNothingStep(moved[i]);
        follower->addParent(moved[0]);
        steps.append(follower);
    }
    return repository->addSteps(steps, instance->getDocument()) == Err_Success;
}

// ---- Steps that follow a new type --------------------------------------------------------------------------------

class FamInstInitConnectorStep : public RegenStep {
public:
    explicit FamInstInitConnectorStep(ElementId instance) : RegenStep(AtomType::ConnectorInit, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents) {
            parents->append(Atom(AtomType::SettledType, getElementId()));
            return Err_Success;
        }
        auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        if (!type) {
            A_WARN(instance ? "No symbol" : "No instance");
        } else if (ConnectorManager* connectors = instance->getConnectorManagerForWrite()) {
            // An existing manager is asked for the default connectors even if the new type has no
            // connector data. A new manager is created only if there is data for it.
            connectors->createDefaultConnectors();
        } else if (!type->getConnectorData().empty()) {
            instance->preTouch();
            instance->createDefaultConnectorManager()->createDefaultConnectors();
        }
        return Err_Success;
    }
};

// Removes handles on faces that the in-place family no longer has. The type is then chosen again.
class UpdateFamGeomRefHandlesRegenStep : public RegenStep {
public:
    explicit UpdateFamGeomRefHandlesRegenStep(ElementId instance)
        : RegenStep(AtomType::GeomRefHandleUpdate, instance) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        // This check comes before the parents are listed, so a step whose instance or type is gone
        // reports no parents.
        if (!instance || !instance->getComputedSymbol())
            return A_WARNED(Err_Success,
                            instance ? "Family instance's master symbol is gone." : "Family instance is gone.");
        if (parents) {
            parents->append(Atom(AtomType::SettledType, getElementId()));
            return Err_Success;
        }
        const Family* family = instance->getFamInstFamily();
        if (!family || !family->isInPlace())
            return A_WARNED(Err_Success, "Family is gone or is not an inplace one.");
        if (!instance->getInstanceParams().hasGeomRefHandles())
            return Err_Success;
        kvo::Set<int> members;
        family->getContents().getIndices(&members);
        // A copy is kept for comparison, because the type needs to be chosen again only if the
        // clean-up really removed something.
        const FamilyParams before = instance->getInstanceParams();
        instance->getInstanceParamsForWrite()->cleanUpStaleGeomRefs(kvo::IsMemberOf<int>(members));
        // This step itself runs after SettledType, so the new choice of type is requested through
        // a callback, once execution is over.
        if (!instance->getInstanceParams().areGeomRefHandlesEqual(before))
            doc->postAfterExecutionCallback(new TouchAtomCallback(Atom(AtomType::TypeChoice, getElementId())), nullptr);
        return Err_Success;
    }

    // Repeats the early exits of the execution without changing anything. The two must stay in
    // agreement, or a step with work to do could be skipped.
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                            Owner<IsAboutToDoNothingData>*) const override {
        const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        const Family* family = instance ? instance->getFamInstFamily() : nullptr;
        if (!family)
            A_WARN(instance ? "Family is gone." : "Family instance is gone.");
        return !family || !family->isInPlace() || !instance->getInstanceParams().hasGeomRefHandles();
    }
};

// Rooms must be updated when the position or shape of the instance changes.
RegenStep* makeRoomBoundsStep(const FamilyInstance& instance) {
    // The step has no work of its own. It only passes changes on, so that whatever depends on
    // RoomBoundsChange follows both the instance's type and position and the shape of the type.
    auto* step = new DoNothingStep(AtomType::RoomBoundsChange, instance.getId());
    step->addParent(Atom(AtomType::SettledTypeAndTransform, instance.getId()));
    if (const FamilySymbol* type = instance.getComputedSymbol())
        step->addParent(GeomStepList::snapshotAtom(type->getId(), 3));
    return step;
}

}  // namespace

// The array holds plain pointers and nothing here deletes the steps, so they are left to the
// caller.
void addTypeFollowUpSteps(const FamilyInstance& instance, Arr<RegenStep*>* steps) {
    if (DLLAccess_Zonara::getInstance().mayBoundRooms(&instance))
        steps->append(makeRoomBoundsStep(instance));
    const FamilyBase* family = instance.getFamInstFamilyBase();
    if (family && family->isInPlace())
        steps->append(new UpdateFamGeomRefHandlesRegenStep(instance.getId()));
    steps->append(new FamInstInitConnectorStep(instance.getId()));
}

bool propagateHandleSteps(const FamilyInstance* instance, const Atom& atom, RegenStepRepository* repository,
                          bool secondPass) {
    if (atom.getType() != AtomType::ShapeHandle || atom.getElementId() != instance->getId())
        return false;
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || instance->getSuperInstanceId().isValid())
        return false;
    // The first pass changes values and the second moves the instance. The order matters, because
    // new values can lead to another type and so shift the handle that is to be aligned.
    if (secondPass)
        return propagateAlignInstWithHandleSteps(instance, atom.getOtherData(), repository);
    const Arr<int>* dimensions = nullptr;
    type->getHandleDims(atom.getOtherData(), &dimensions);
    bool added = false;
    for (int i = 0; dimensions && i < dimensions->size(); ++i) {
        ElementId param;
        int first, second;
        XYZ direction;
        if (type->getHandleDim((*dimensions)[i], &param, &first, &second, direction.data()) == Err_Success)
            added = repository->addStep(new FamInstParamRegenStep(instance->getId(), param, (*dimensions)[i]),
                                        instance->getDocument()) == Err_Success ||
                    added;
    }
    return added;
}
