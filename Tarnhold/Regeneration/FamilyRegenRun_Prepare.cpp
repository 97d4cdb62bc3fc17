// Writes parameter values into the content of a family: labelled dimensions, arrays, and faces offset by a type.
// Touches everything that must be regenerated as a result.
#include "Annora/FilledRegion.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/ArcLengthDim.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Regeneration/FamilyRegenRun.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemRecIterTestIdSet.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

// One walk over the given elements sorts them by class: labelled dimensions are written at once,
// while arrays, driven dimensions and newly activated types are collected in member sets. After
// the walk, prepareElements updates the driven dimensions and regenerates the activated types. The
// array counts come later through updateArrays, which relies on the set that the walk filled. The
// handle methods work separately on the handles of m_params: normals taken before a move are
// compared by position with those taken after it. Values that can't be used are posted to the
// document as errors and don't stop the run.
#define A_SOURCE "Elem\\Family"

namespace {

// While a type is regenerated, the family's sample hosts are enlarged so that no opening extends beyond them.
constexpr double kHostExtent = 1000.0;       // of walls, from the middle and above the top
constexpr double kHostSketchExtent = 100.0;  // of sketched hosts, beyond each edge

// Families drawn in a project have real hosts around them.
bool isDrawnInProject(const Family& family) { return family.isInPlace() || family.isAdHoc(); }

// Returns whether the wall was changed.
bool prepareWall(VWall* wall, const Family& family, bool isNested) {
    // The curve is touched even for walls that then return false, such as real hosts or walls of
    // another family.
    wall->markAtomTouched(AtomType::Curve);
    if (isDrawnInProject(family) || wall->getFamilyId() != family.getId())
        return false;
    const auto* line = asKindOf<GLine>(wall->getCurveDriver()->getCurve());
    const double extent = AUnits::getUniversalUnits(DisplayUnitType::WallLength, kHostExtent);
    // A run that isn't nested keeps the size of the wall and only touches its ends and height, so
    // that what depends on them is regenerated.
    if (!isNested) {
        for (int end = 0; line && end < 2; ++end)
            wall->markAtomTouched(AtomType::CurveEnd, end);
        wall->markAtomTouched(AtomType::Param, WALL_USER_HEIGHT_PARAM);
        return true;
    }
    if (line) {
        // The new ends depend only on the middle: with an extent of 1000, a wall from 0 to 20 has
        // its middle at 10 and then runs from -990 to 1010. The height below is different, as the
        // extent is added to whatever value it has now.
        const double middle = 0.5 * (line->getEndParam(0) + line->getEndParam(1));
        CDUtil::setCurveEndParams(wall, middle - extent, middle + extent);
    }
    const Owner<ParameterValue> height = wall->getParameterValue(WALL_USER_HEIGHT_PARAM);
    if (height && height->isDouble()) {
        const DoubleParameterValue raised(height->asDouble() + extent);
        wall->setParameterValue(WALL_USER_HEIGHT_PARAM, &raised);
    }
    return true;
}

// Moves the edges of a rectangular host outwards.
void enlargeSketch(Sketch* sketch) {
    // The moves are collected first and applied only when all four edges are known, so the sketch
    // is either enlarged on every side or left as it is. It also means that the directions are
    // read from the loop before anything moves.
    Arr<std::pair<CurveElem*, XYZ>> moves;
    const OwnerArr<CurveLoop>& loops = sketch->getCurveLoops();
    if (loops.size() == 1 && loops[0]->getNumCurves() == 4) {
        // The cross product of edge direction and normal points outwards for a counterclockwise
        // loop. With the normal (0, 0, 1), the bottom edge runs along (1, 0, 0) and gives (0, -1,
        // 0), which is away from the loop. In a clockwise loop the same edge runs the other way,
        // and the sign turns the result round again.
        const double side = loops[0]->isCCW(sketch->getNorm()) ? 1.0 : -1.0;
        for (const GCurve* curve : *loops[0]) {
            const auto* line = asKindOf<GLine>(curve);
            XYZ outwards = line ? side * vecCross(line->getDirection(), sketch->getNorm()) : XYZ();
            auto* element =
                sketch->getDocument()->getElementAs<CurveElem>(sketch->getCurveElementIdFromTag(curve->getTag()));
            // Scaling to unit length makes each edge move by exactly kHostSketchExtent. An edge
            // that isn't a straight line or has no curve element adds no move, and the count below
            // then rejects the whole sketch.
            if (element && vecUnit(&outwards) == Err_Success)
                moves.push_back({element, kHostSketchExtent * outwards});
        }
    }
    if (moves.size() != 4) {
        A_WARN("Expected sketch[0] to have 4 lines");
        return;
    }
    for (int i = moves.size() - 1; i >= 0; --i)
        moves[i].first->move(moves[i].second.data(), nullptr);
}

}  // namespace

// An error from a member ends the walk at once, and whatever was written for earlier members
// stays. On success, the result is that of regenerating the activated types.
Err FamilyRegenRun::prepareElements(const Arr<ElementId>& ids) {
    kvo::Set<ElementId> driven;  // in the whole family
    m_family.getDrivenDimSet(&driven);
    // Only these three sets start afresh. The sets of arrays and affected members aren't cleared
    // here, so they keep growing if there are several calls.
    m_drivenDimensions.clear();
    m_activatedTypes.clear();
    m_plainClasses.clear();
    // The host is enlarged only if it is the single dummy reference of the family; with none or
    // several, hostId stays invalid.
    const bool hasHost = !isDrawnInProject(m_family) && m_family.getNumDummyRefs() == 1 && m_family.getDummyRef(0);
    const ElementId hostId = hasHost ? m_family.getDummyRefId(0) : ElementId();
    for (ElementId id : ids) {
        Element* element = m_doc->getElement(id);
        if (!element) {
            dbgWarn(__LINE__, A_SOURCE,
                    AString::format("Null element %d in family %d", id.getInt(), m_family.getId().getInt()), "", "", 5);
            continue;
        }
        bool affected = false;
        if (const Err result = prepareMember(element, driven, &affected))
            return result;
        // This handles sketched hosts such as floors; a wall has already been extended in
        // prepareMember.
        if (id == hostId && m_options.isNested && !m_options.touchChangedOnly && asKindOf<HostObj>(element)) {
            if (const SketchHelper* sketches = element->getSketchHelper(); sketches && sketches->getSketch())
                enlargeSketch(sketches->getSketch());
        }
        const auto isView = [&] { return asKindOf<DBView>(element) != nullptr; };
        // This has to come before the group test below, so that a group member rebuilt here is
        // also noted as affected.
        if (DebugModes::NoFamilyGReps && !isView() && !m_family.isInPlace() &&
            element->getGeomSteps().hasBRepGSteps()) {
            affected = true;
            element->markAtomTouched(AtomType::GeometryRebuild);
        }
        // Members with a bound property count even if nothing was written into them. Views are
        // left out of that second check and count only when they were affected directly.
        if (element->isElementGroupMember() && (affected || (!isView() && PEP::isBoundProp(element, ElementId()))))
            m_affectedMembers.insert(id);
        if (m_family.areElemParamsDriven(id, nullptr, nullptr, nullptr))
            m_doc->markAtomTouched(AtomType::DrivenElemParams, id);
    }
    // Driven dimensions wait until the loop is done: only then is their set complete and have the
    // labelled dimensions received their values.
    ElementEvaluatorForUpdate evaluator(ElementEvaluatorKind::ForUpdate);
    updateDrivenDimensions(evaluator);
    if (m_family.areDrivenDimsEnabled())
        m_family.markAtomTouched(AtomType::DrivenDimsEval);
    return regenerateActivatedTypes();
}

// Most members belong to a few classes that need no preparation. Those classes are remembered to skip them quickly.
Err FamilyRegenRun::prepareMember(Element* element, const kvo::Set<ElementId>& driven, bool* affected) {
    // The caller must set affected to false beforehand, because several paths return without
    // writing it.
    const ARuntimeClass* itsClass = element->getRuntimeClass();
    if (m_plainClasses.contains(itsClass))
        return Err_Success;
    const ElementId id = element->getId();
    if (auto* dimension = asKindOf<Dimension>(element)) {
        bool isLabeled = false;
        if (const Err result = prepareDimension(dimension, &isLabeled))
            return result;
        *affected = isLabeled || m_family.areDrivenDimsEnabled();
        // A label takes precedence: a dimension that is both labelled and driven gets its value
        // from the parameter and isn't updated again as a driven one.
        if (!isLabeled && driven.count(id))
            m_drivenDimensions.insert(id);
    } else if (auto* wall = asKindOf<VWall>(element)) {
        *affected = prepareWall(wall, m_family, m_options.isNested);
    } else if (auto* region = m_family.isInPlace() && m_options.isNested ? asKindOf<FilledRegion>(element) : nullptr) {
        *affected = region->getFillPatternId().isValid() && region->getGeomSteps().hasBRepGSteps();
        if (*affected)
            region->markAtomTouched(AtomType::GeometryRebuild);
    } else if (asKindOf<Text3dElem>(element)) {
        *affected = true;
        element->markAtomTouched(AtomType::Finish);
    } else if (auto* sketch = asKindOf<Sketch>(element)) {
        *affected = true;
        // The sketch is reported as affected even with touchChangedOnly, when prepareSketch
        // touches nothing.
        prepareSketch(sketch);
    } else if (DLLAccess_Replico::getInstance().isArray(element)) {
        // An array without a count parameter has a count that no parameter controls, so
        // updateArrays doesn't need to see it.
        if (DLLAccess_Replico::getInstance().getCountParam(element).isValid())
            m_arrays.insert(id);
    } else if (DLLAccess_Gathra::getInstance().isGroupElement(element)) {
        element->propagateStep(Atom(AtomType::GroupPropagation, id, 0), m_doc->getRegenStepRepository(), false, 0);
    } else if (auto* instance = asKindOf<FamilyInstance>(element)) {
        // This only activates and records the type. Its geometry follows in
        // regenerateActivatedTypes, once for all instances.
        activateTypeOf(*instance);
        detachFromForeignWorkPlane(instance);
    } else {
        // A class is remembered as soon as one element of it has failed every test above, and
        // later elements of that class are skipped unseen. A test added above must therefore give
        // the same answer for all elements of a class during one call.
        m_plainClasses.append(itsClass);
    }
    return Err_Success;
}

// ---- Dimensions ---------------------------------------------------------------------------------------------------

Err FamilyRegenRun::prepareDimension(Dimension* dimension, bool* isLabeled) {
    ElementEvaluatorForUpdate evaluator(ElementEvaluatorKind::ForUpdate, dimension);
    const Err result = updateDimensionFromParams(evaluator, dimension);
    *isLabeled = result == Err_Success;
    // Err_NotFound only says that there is no label. If it were passed on, prepareElements would
    // stop at the first dimension without one.
    return result == Err_NotFound ? Err_Success : result;
}

// Returns Err_NotFound if no segment has a label.
Err FamilyRegenRun::updateDimensionFromParams(ElementEvaluator& evaluator, Dimension* dimension) {
    // Missing parameters only cause a warning. The segments are still visited, but no value is
    // written into them.
    if (!m_params)
        A_WARN("No pParams");
    if (!dimension->isLabeled(evaluator))
        return Err_NotFound;  // the usual case
    const bool staysUnlocked = allowDirectManipulationOfFamilyParamsForElement(dimension);
    // An angle may be negative, but an arc length is a length like any other, so it is excluded
    // here.
    const bool mayBeNegative = asKindOf<AngularDim>(dimension) && !asKindOf<ArcLengthDim>(dimension);
    Err result = Err_NotFound;
    for (int s = 0; s < dimension->getDimInfo(evaluator).size(); ++s) {
        const ElementId paramId = dimension->getSegParamId(evaluator, s);
        if (!paramId.isValid())
            continue;
        // One labelled segment is enough for success, even if its value is refused below. The
        // refusal is posted as an error, so the other segments and dimensions are still processed.
        result = Err_Success;
        // A reporting parameter gets its value from the dimension, so this case must leave the
        // loop before the code that locks the segment and writes a value.
        if (m_params && m_params->isReportingParam(paramId)) {
            dimension->setSegLocked(evaluator, s, false);  // it was locked before it became a reporting dimension
            dimension->markAtomTouched(AtomType::DimensionRefs);  // measured again; a fixed value would hold the planes
            continue;
        }
        ParamStorage stored;
        const bool hasValue = m_params && !m_params->getParam(m_doc, paramId, &stored) &&
                              stored.getStorageType() == StorageTypeEnum::STU_DOUBLE;
        // The 0.0 only stands in for a missing or non-double value during the check below;
        // hasValue keeps it from being written into the segment.
        const double value = hasValue ? stored.getDbl() : 0.0;
        // Values below zero by no more than the tolerance pass as rounding. A value of -0.5 is
        // refused for a linear dimension when the tolerance is smaller than that, but goes on to
        // the range check for an angular one.
        if ((value < -kVecTolerance && !mayBeNegative) || !DoubleValidation::isLength_(value)) {
            Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::InvalidParameterValue));
            AString text = dimension->getSegLabel(evaluator, s);
            // A value outside the valid range isn't formatted, and the message then shows the
            // label alone.
            if (DoubleValidation::isLength_(value))
                text += " = " + formatValue(UnitType::Length, *getAUnits(m_doc), value);
            failure->setMessageString(text);
            failure->setRefsToShow(dimension->getId());
            m_doc->postError(std::move(failure));
            continue;
        }
        // Locking comes before the test for unchanged values, so a segment that already has the
        // right value is locked as well.
        if (!dimension->isSegLocked(evaluator, s) && !staysUnlocked)
            dimension->setSegLocked(evaluator, s, true);
        if (hasValue) {
            // Both values must match. If the segment shows 3.0 but is locked at 2.5, and the
            // parameter is 3.0, it isn't skipped and both are written.
            if (m_options.touchChangedOnly && almostEqual(dimension->getSegValue(evaluator, s), value) &&
                almostEqual(dimension->getSegLockedValue(evaluator, s), value))
                continue;
            dimension->setSegValue(evaluator, s, value);
            dimension->setSegLockedValue(evaluator, s, value);
        }
        dimension->markAtomTouched(AtomType::DimensionRefs);
        dimension->markAtomTouched(AtomType::DimensionValue);
        // With touchChangedOnly, prepareSketch leaves sketches alone, so a changed dimension has
        // to touch the result of its own sketch here.
        if (m_options.touchChangedOnly && dimension->getSketchAnyId().isValid())
            m_doc->markAtomTouched(Sketch::getResultAtom(dimension->getSketchAnyId()));
    }
    return result;
}

// Works on the set collected by prepareMember. As with labelled dimensions, the sketch is touched
// here only with touchChangedOnly, since otherwise prepareSketch does it.
void FamilyRegenRun::updateDrivenDimensions(ElementEvaluator& evaluator) {
    for (ElementId id : m_drivenDimensions) {
        bool pending = false;
        if (m_family.updateDrivenDimension(evaluator, id, nullptr, &pending)) {
            m_doc->markAtomTouched(AtomType::DimensionValue, id);
            const auto* dimension = m_options.touchChangedOnly ? m_doc->getElementAs<Dimension>(id) : nullptr;
            if (dimension && dimension->getSketchAnyId().isValid())
                m_doc->markAtomTouched(Sketch::getResultAtom(dimension->getSketchAnyId()));
        }
        // A dimension that is still pending asks for another evaluation through this atom, whether
        // or not its value was updated just now.
        if (pending && m_family.areDrivenDimsEnabled())
            m_family.markAtomTouched(AtomType::DrivenDimsRedo);
    }
}

void FamilyRegenRun::prepareSketch(Sketch* sketch) {
    // In this mode a sketch is touched only through a dimension in it whose value was written or
    // updated.
    if (m_options.touchChangedOnly)
        return;
    m_doc->markAtomTouched(Sketch::getResultAtom(sketch->getId()));
    m_doc->markAtomTouched(sketch->atom());
    m_doc->markAtomTouched(Sketch::getAbsorbedCurvesAtom(sketch->getId()));
}

// ---- Nested types: an inactive one that is used again needs its geometry ------------------------------------------

void FamilyRegenRun::activateTypeOf(const FamilyInstance& instance) {
    const FamilySymbol* master = instance.getMasterFamilySymbol();
    auto* type = m_doc->getElementAs<FamilySymbol>(master ? master->getId() : ElementId());
    // Since an activated type returns here, further instances of the same type cost nothing and
    // don't activate it again.
    if (!type || type->isActive())
        return;
    type->setActive(true, m_doc);
    // In a document that isn't its own main document, every type activated here is queued. In a
    // main document, the type is queued only if its family is also that of the instance.
    if (m_doc->getMainDocument() != m_doc || instance.getFamilyId() == type->getFamilyId())
        m_activatedTypes.insert(type->getId());
}

// In a group that follows another one, members can't be on work planes of that other group.
void FamilyRegenRun::detachFromForeignWorkPlane(FamilyInstance* instance) {
    ElementId groupId, planeGroupId;
    if (!instance->isWorkPlaneBasedInst() || !instance->isElementGroupMember(false, &groupId) ||
        !DLLAccess_Gathra::getInstance().followsOtherGroup(instance))
        return;
    // If there is no host, or the host is in no group, planeGroupId stays without a group and the
    // instance is detached too. An instance in group 12 thus keeps its plane only if the plane is
    // also in group 12.
    if (const Element* plane = m_doc->getElement(instance->getFreeFamilyHostId()))
        plane->isElementGroupMember(false, &planeGroupId);
    if (planeGroupId != groupId)
        instance->detachFromWorkPlane(true);
}

Err FamilyRegenRun::regenerateActivatedTypes() {
    if (m_activatedTypes.empty())
        return Err_Success;
    // The swap comes before the touches, so that they and the regeneration below work within the
    // same repository. It lasts until the function returns.
    const RegenStepRepositorySwapper swapper(m_doc);
    for (ElementId id : m_activatedTypes) {
        if (auto* type = m_doc->getElementAs<FamilySymbol>(id))
            type->markTouchedAfterParamChange();
        else
            A_WARN("null FamilySymbol");
    }
    RegenerateOptions options(AString::format("prepareElementsForFamilyRegeneration-%d", m_family.getId().getInt()));
    options.setFamilyRegen(true);
    options.setNestedRegen(true);
    // Limits the regeneration to the types just activated, as the rest of the family is
    // regenerated by the later passes.
    const ElemRecIterTestIdSet test(m_activatedTypes);
    return m_doc->regenerate(options, &test);
}

// ---- Arrays -------------------------------------------------------------------------------------------------------

bool FamilyRegenRun::updateArrays(ElementId groupId) {
    DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    bool changed = false;
    for (ElementId id : m_arrays) {
        Element* array = m_doc->getElement(id);
        ElementId itsGroup;
        // The ids were collected earlier, so each one is looked up again and checked before use.
        if (!array || !m_params || !arrays.isArray(array))
            continue;
        array->isElementGroupMember(false, &itsGroup, nullptr);
        ParamStorage stored;
        // An invalid groupId selects the arrays of all groups. A parameter that can't be read,
        // isn't an integer or equals the present count leaves the array alone without an error.
        if ((groupId.isValid() && itsGroup != groupId) ||
            m_params->getParam(m_doc, arrays.getCountParam(array), &stored) ||
            stored.getStorageType() != StorageTypeEnum::STU_INT || arrays.getCount(array) == stored.getInt())
            continue;
        // A count below 2 is never passed to setCount: with a stored value of 1 and a present
        // count of 3, the array keeps 3 and the error below is posted. For 2 or more, changed is
        // set before the call, so an attempt that fails is posted as an error and still reported
        // as a change.
        if (stored.getInt() >= 2) {
            changed = true;
            if (!arrays.setCount(array, m_doc, stored.getInt()))
                continue;
        }
        Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::InvalidParameterValue));
        failure->setMessageString(arrays.getBadCountText(array));
        failure->setRefsToShow(id);
        m_doc->postError(std::move(failure));
    }
    return changed;
}

// ---- Handles ------------------------------------------------------------------------------------------------------

// Handles refer to members by index, so that they can also be used by types.
bool FamilyRegenRun::resolveMember(GeomRef* ref) {
    // Negative ids hold the bitwise complement of a member index: -1 stands for index 0 and -4 for
    // index 3. Ids from 0 upwards are already element ids. If the lookup fails, the reference
    // keeps its negative id.
    if (ref->getElementId().getInt() >= 0)
        return true;
    ElementId id;
    if (!m_family.getContents().lookupId(~ref->getElementId().getInt(), &id, &m_memberCache))
        return false;
    ref->setElementId(id);
    return true;
}

// Needs m_params to be set. The result has one entry for each handle, in the order of the handles.
Arr<XYZ> FamilyRegenRun::getHandleNormals() {
    Arr<XYZ> normals;
    for (const auto& [handle, offset] : m_params->getGeomRefHandles().getHandles()) {
        GeomRef ref(handle);
        XYZ normal;
        // A handle that can't be evaluated gets a zero vector instead of being left out, as
        // noteFlippedHandles matches the normals by position.
        if (!resolveMember(&ref) || FamGeomRefHandles::evalGeomRefHandle(m_doc, ref, &normal))
            normal = XYZ();
        normals.append(normal);
    }
    return normals;
}

// Returns whether a move was requested for at least one handle. Handles without an offset, or that
// can't be resolved or evaluated, are passed over and don't stop the others.
bool FamilyRegenRun::moveHandles() {
    bool changed = false;
    for (const auto& [handle, offset] : m_params->getGeomRefHandles().getHandles()) {
        if (std::fabs(offset) < kVecTolerance)
            continue;
        GeomRef ref(handle);
        const bool isResolved = resolveMember(&ref);
        if (DebugModes::DebugFamGeomRefHandles && !isResolved)
            dbgOut(7).printf("Invalid FamGeomRefHandle gref: (%d, %d, %d)\n", ref.getElementId().getInt(),
                             ref.getGeomTag(), ref.getSubTag());
        if (!isResolved)
            continue;
        if (DebugModes::DebugFamGeomRefHandles)
            dbgOut(7).printf("adjustFamForGeomRefHandles: (%d, %d, %d) to %.7g\n", ref.getElementId().getInt(),
                             ref.getGeomTag(), ref.getSubTag(), offset);
        XYZ direction;
        if (FamGeomRefHandles::evalGeomRefHandle(m_doc, ref, &direction))
            continue;
        Element* element = m_doc->getElement(ref.getElementId());
        Pick pick;
        if (!element || !element->convertGeomRefToPick(ref, &pick)) {
            A_WARN("Invalid gref");
            continue;
        }
        // The sign of the offset counts: -0.5 along (0, 0, 1) moves the face by (0, 0, -0.5).
        const XYZ vector = offset * direction;
        element->movePick(vector.data(), pick, nullptr);
        changed = true;
    }
    return changed;
}

// Expects normals that getHandleNormals returned before the change, for the same handles in the
// same order. The option flippedRefs must be set.
void FamilyRegenRun::noteFlippedHandles(const Arr<XYZ>& before) {
    const Arr<XYZ> after = getHandleNormals();
    if (after.size() != before.size())
        A_WARN("normArr out of sync");
    int i = 0;
    for (const auto& [handle, offset] : m_params->getGeomRefHandles().getHandles()) {
        if (i >= before.size())
            break;
        // Normals (0, 0, 1) and (0, 0, -1) give -1, so the handle is noted; a turn by a right
        // angle gives 0 and isn't. A zero vector on either side, from a failed evaluation, is
        // never taken for a flip. The handle is stored in its original form, with the member index
        // if it had one.
        if (vecLength(before[i]) >= kVecTolerance && vecDot(before[i], after[i]) < -kVecTolerance)
            m_options.flippedRefs->insert(handle);
        ++i;
    }
}
