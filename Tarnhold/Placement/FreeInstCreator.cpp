// Turns a family symbol and a set of stored inputs into an instance in the document, either at a
// point or along a line. The family's placement type decides which inputs are accepted, which
// defaults are filled in and which of the two creation paths runs. The setters mostly just store
// values, and creation reads them later. Each path first builds the instance outside the document,
// then adds it and fills in its parameters. Finishing is static and needs only the document and
// the instance, so it doesn't depend on the creator's state.
#define A_SOURCE "Elem\\FamInstCreation"
#include "Placement/FreeInstCreator.h"

#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Parameters/FamilyParamSetUtil.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <string>

using PlacementType = FamilyPlacementType;

// ---- Placement types -------------------------------------------------------------------------------------------

FamilyPlacementType::Enum FreeInstCreator::getFamilyPlacementType(const Family* family) {
    // The first matching test wins, so the order of the tests is part of the result. A flat family
    // that is curve-based becomes CurveBasedDetail, because that test comes before the one for
    // ViewBased. A hosted family with level references becomes TwoLevelsBased, because the host
    // type is looked at last.
    if (!family)
        return PlacementType::Invalid;
    if (!isOwnerFamilyBase(family) && family->isAdaptiveComponent(nullptr))
        return PlacementType::Adaptive;
    if (family->isCrvDriven())
        return PlacementType::CurveDrivenStructural;
    if (family->isCurveBased())
        return family->is2d() ? PlacementType::CurveBasedDetail : PlacementType::CurveBased;
    if (FamilyInstance::shouldNextOneBeWorkPlaneBasedInst(family))
        return PlacementType::WorkPlaneBased;
    if (family->is2d())
        return PlacementType::ViewBased;
    if (hasLevelRefs(family))
        return PlacementType::TwoLevelsBased;
    return family->getHostType(0) >= FamHost::Wall ? PlacementType::OneLevelBasedHosted : PlacementType::OneLevelBased;
}

// A missing type is passed on as a null family, which yields Invalid. The overload for instances
// relies on this in turn.
FamilyPlacementType::Enum FreeInstCreator::getFamilyPlacementType(const FamilySymbol* type) {
    return getFamilyPlacementType(type ? type->getSymbolFamily() : nullptr);
}

FamilyPlacementType::Enum FreeInstCreator::getFamilyPlacementType(const FamilyInstance* instance) {
    return getFamilyPlacementType(instance ? instance->getComputedSymbol() : nullptr);
}

bool FreeInstCreator::isCurveBased(FamilyPlacementType::Enum type) {
    return type == PlacementType::CurveBased || type == PlacementType::CurveBasedDetail;
}

// Adaptive components count as level-based here. They therefore start on the lowest level in
// initialize, are created at height 0 and can be given a free host.
bool FreeInstCreator::isOneLevelBased(FamilyPlacementType::Enum type) {
    return type == PlacementType::OneLevelBased || type == PlacementType::OneLevelBasedHosted ||
           type == PlacementType::Adaptive;
}

// Chooses between the two creation paths. Every type not named here is placed at a point,
// including ViewBased and WorkPlaneBased.
bool FreeInstCreator::isPlacedAlongCurve() const {
    return isCurveBased(m_familyPlacementType) || m_familyPlacementType == PlacementType::CurveDrivenStructural;
}

// ---- Input -----------------------------------------------------------------------------------------------------

FreeInstCreator::FreeInstCreator(ADocument* doc, const DBView* view, ElementId symbolId, bool validate)
    : m_pDoc(doc),
      m_pView(view),
      m_symbolId(symbolId),
      m_familyPlacementType(getFamilyPlacementType(doc->getElementAs<FamilySymbol>(symbolId))),
      m_validate(validate) {}

// Removes the plane that initialize added if nothing came of it. A plane that has become
// permanent, or that something still uses, stays in the document.
FreeInstCreator::~FreeInstCreator() {
    const auto* plane = m_pDoc->getElementAs<SketchPlane>(m_initialPlaneId);
    if (plane && plane->isTransient() && !plane->isUsed_())
        m_pDoc->deleteElementAndChildren(m_initialPlaneId);
}

// Call this before the setters, since it overwrites the insertion point, the direction and the
// source for copied values. CurveBased and CurveDrivenStructural get no default plane, so the
// caller must set one, or checkCurve refuses the line.
Err FreeInstCreator::initialize() {
    if (isOneLevelBased(m_familyPlacementType) || m_familyPlacementType == PlacementType::TwoLevelsBased) {
        const auto* options = asKindOf<DesignOptionMgr>(AppInfo::getAppInfo(m_pDoc, AppInfoType::DesignOptions));
        const ElementId option = options ? options->getActiveOption() : ElementId(-2);
        const ElementId lowest = findLowestLevel(m_pDoc, option, ElementId());
        // If the document has no suitable level, the level stays unset and initialize still
        // succeeds.
        if (lowest.isValid() && m_familyPlacementType == PlacementType::TwoLevelsBased)
            setColumnLevelData(lowest, ElementId(), false, 0.0);
        else if (lowest.isValid())
            setLevelId(lowest);
    } else if (m_familyPlacementType == PlacementType::WorkPlaneBased) {
        auto* plane = new SketchPlane(m_pDoc, Owner<PlaneRef>(new DummyPlaneRef(Trf())), ElementId());
        // The plane has to be marked as transient before addElement, and the destructor later
        // relies on that mark to recognize a plane it may delete.
        plane->setTransientBeforeAddingToDocument();
        plane->setDummy(true);
        m_initialPlaneId = m_pDoc->addElement(plane);
        setSketchPlaneId(m_initialPlaneId);
    } else if (m_familyPlacementType == PlacementType::CurveBasedDetail && m_pView) {
        setSketchPlaneId(getCurOrDefaultSketchPlaneIdInEnv(m_pDoc, m_pView));  // details are placed in their view
    } else if (m_familyPlacementType == PlacementType::Invalid) {
        A_WARN_SEVERITY(10, "unknown freeInstType");
    }
    m_insertionPoint = XYZ();
    m_refDir = XYZ(1, 0, 0);
    requestCopyParams(nullptr);
    return Err_Success;
}

// Without validation, every type is accepted and no warning is written. The setters then store
// whatever they are given.
bool FreeInstCreator::accepts(std::initializer_list<FamilyPlacementType::Enum> types, const char* warning) const {
    if (!validate() || std::find(types.begin(), types.end(), m_familyPlacementType) != types.end())
        return true;
    A_WARN_SEVERITY(5, warning);
    return false;
}

namespace {
constexpr const char *kRefused = "QX_FIC1 validation failed", *kRefusedForCurve = "QX_FIC2 validation failed";
}

// The flips are only stored here. They are applied at the end of creation, and a type without the
// matching flip control ignores them without an error.
Err FreeInstCreator::setFlipX(bool flip) {
    m_flipX = flip;
    return Err_Success;
}

Err FreeInstCreator::setFlipY(bool flip) {
    m_flipY = flip;
    return Err_Success;
}

Err FreeInstCreator::setLevelId(ElementId levelId) {
    if (!accepts({PlacementType::OneLevelBased, PlacementType::OneLevelBasedHosted, PlacementType::WorkPlaneBased,
                  PlacementType::Adaptive},
                 kRefused))
        return Err_InvalidInput;
    m_levelId = levelId;
    return Err_Success;
}

// Stores all four values or none. The base level shares its field with setLevelId, which refuses
// two-level families when validating, so they have to come through here.
Err FreeInstCreator::setColumnLevelData(ElementId baseLevelId, ElementId topLevelId, bool levelIsColumnTop,
                                        double height) {
    if (!accepts({PlacementType::TwoLevelsBased}, kRefused))
        return Err_InvalidInput;
    m_levelId = baseLevelId;
    m_topLevelId = topLevelId;
    m_levelIsColumnTop = levelIsColumnTop;
    m_columnHeight = height;
    return Err_Success;
}

Err FreeInstCreator::setSketchPlaneId(ElementId sketchPlaneId) {
    if (!accepts({PlacementType::WorkPlaneBased, PlacementType::CurveBased, PlacementType::CurveBasedDetail,
                  PlacementType::CurveDrivenStructural},
                 kRefused))
        return Err_InvalidInput;
    m_sketchPlaneId = sketchPlaneId;
    return Err_Success;
}

Err FreeInstCreator::setFreeFamilyHostId(ElementId hostId) {
    if (!accepts({PlacementType::OneLevelBased, PlacementType::OneLevelBasedHosted, PlacementType::Adaptive}, kRefused))
        return Err_InvalidInput;
    m_freeFamilyHostId = hostId;
    return Err_Success;
}

// Setting the current value again succeeds for every placement type, so a caller can pass
// NonStructural, the default, without checking the family first. For a OneLevelBased family, any
// other value gives Err_InvalidInput when validating.
Err FreeInstCreator::setStructType(StructuralType::Enum type) {
    if (type == m_structType)
        return Err_Success;
    if (!accepts({PlacementType::CurveDrivenStructural}, kRefusedForCurve))
        return Err_InvalidInput;
    m_structType = type;
    return Err_Success;
}

// The curve is stored before it is checked, so the creator owns it even when it is refused. A
// refused curve stays stored until the next call replaces it.
Err FreeInstCreator::setCurve(GCurve* curve) {
    m_oCurve.reset(curve);
    if (!validate())
        return Err_Success;
    const bool fits = isPlacedAlongCurve() && asKindOf<GLine>(curve);
    // The length is only asked for if the curve is a line, so the order of the two conditions
    // keeps a null curve from being dereferenced.
    if (!fits || curve->isTooShort(TessEpsCntrl().getShortCurveEps())) {
        A_WARN_SEVERITY(5, fits ? "QX_FIC2 validation failed: degenerate line" : kRefusedForCurve);
        return Err_InvalidInput;
    }
    return Err_Success;
}

// Only the pointer is kept, so the source must stay alive until createFamilyInstance has returned.
void FreeInstCreator::requestCopyParams(FamilyInstance* source) {
    m_copyParams = true;
    m_pCopyParamsSource = source;
}

// Changes which setters accept input from here on. When validating, setColumnLevelData has to be
// called before this, while setCurve, setSketchPlaneId and setStructType only work after it.
void FreeInstCreator::allowSlantedColumnCreation() {
    if (m_familyPlacementType == PlacementType::TwoLevelsBased)
        m_familyPlacementType = PlacementType::CurveDrivenStructural;
}

// ---- Creating the instance -------------------------------------------------------------------------------------

namespace {

// Writes each line to the journal only once per process, because commands can place thousands of instances in the same
// way.
class JournalLines {
public:
    // The whole text is the key. A thousand placements with the same type, status and result give
    // one line, but the first one that fails with a new error code still gets its own.
    void write(const AString& line) {
        {
            // The lock covers only the set and is released before the journal is written, so
            // threads don't wait for each other's output.
            const std::lock_guard lock(m_mutex);
            if (!m_written.insert(line).second)
                return;
        }
        FYI::fyiComment(line);
    }

private:
    std::mutex m_mutex;
    std::set<AString> m_written;
};

}  // namespace

// The inner method sets the output to null before anything can fail, so it can be read here for
// the journal line after any result.
Err FreeInstCreator::createFamilyInstance(FamilyInstance** out, ElementStatus status) {
    const EarlierCalls::Whole call(m_pDoc);
    static JournalLines lines;
    const Err err = createFamilyInstance_(out, status);
    lines.write(AString::format("QX_FIC createFamilyInstance: freeInstType(DB):%d, es:%d, famInst:%d, err:%d\n",
                                int(m_familyPlacementType), int(status), *out ? 1 : 0, int(err)));
    return err;
}

Err FreeInstCreator::createFamilyInstance(WeakPointer<FamilyInstance>* out, ElementStatus status) {
    FamilyInstance* instance = nullptr;
    const Err err = createFamilyInstance(&instance, status);
    *out = instance;
    return err;
}

Err FreeInstCreator::createFamilyInstance_(FamilyInstance** out, ElementStatus status) {
    *out = nullptr;
    // This check comes before anything is built, so a refusal leaves the stored curve in place.
    if (const auto* type = m_pDoc->getElementAs<FamilySymbol>(m_symbolId); type && type->isInplaceFamSym())
        return Err_Forbidden;  // in-place families have only one instance
    Owner<FamilyInstance> made;
    // Until addElement, the instance belongs to the local owner. If this step fails, the instance
    // is destroyed and the output stays null. Errors further down leave it in the document, and
    // the output points to it.
    if (const Err err = isPlacedAlongCurve() ? makeAlongCurve(status, &made) : makeAtPoint(&made))
        return err;
    // The status must be set before the instance is added. Dummy instances are transient too, so
    // they get both marks.
    if (status != Permanent)
        made->setTransientBeforeAddingToDocument();
    if (status == Dummy)
        made->setDummy(true);
    FamilyInstance* instance = made.release();
    m_pDoc->addElement(instance);
    *out = instance;

    if (isPlacedAlongCurve())
        fillAlongCurve(instance);
    else if (const Err err = fillAtPoint(instance))
        return err;
    const FamilySymbol* type = instance->getComputedSymbol();
    // Flipping comes after the parameters have been filled in, and only if the type has the
    // control.
    if (m_flipX && type->hasFlipXControl())
        instance->flipX();
    if (m_flipY && type->hasFlipYControl())
        instance->flipY();
    if (FamInstUserData* data = instance->getFamInstUserData(); data && status == Dummy)
        data->setRegenerateEvenIfIsDummy(true, FamInstUserData::Access(instance, data));
    return Err_Success;
}

// ---- At a point

Err FreeInstCreator::makeAtPoint(Owner<FamilyInstance>* made) {
    // Works on a copy, so the caller's height survives in m_insertionPoint. With an input of (2,
    // 3, 5), a level-based instance is created at (2, 3, 0), while the stored z is still 5.
    XYZ point = m_insertionPoint;
    if (isOneLevelBased(m_familyPlacementType) || m_familyPlacementType == PlacementType::TwoLevelsBased)
        point.z = 0.0;  // the height comes from the level
    Owner<FamilyInstance> instance(FamilyInstance::create(m_pDoc, point.data(), m_symbolId, nullptr, m_sketchPlaneId,
                                                          ElementId(), ElementId(), &m_oPointOnFaceDriver));
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return Err_Failure;
    if (!vecIsNull(m_refDir)) {
        XYZ normal;
        instance->getPlacementNormal(&normal);
        // A direction along the normal has no component in the placement plane and can't orient
        // the instance. The default direction (1, 0, 0) is therefore refused on a plane with the
        // normal (1, 0, 0), and the caller has to set another.
        if (validate() && vecsAreParallel(m_refDir, normal)) {
            A_WARN_SEVERITY(5, "QX_FIC1 validation failed: incorrect direction");
            return Err_InvalidInput;
        }
        instance->setRefDir(m_refDir);
    }
    const Family* family = type->getSymbolFamily();
    // The instance already exists at this point, so this only changes the stored point that
    // getUpdatedInsertionPoint returns. Older journals get the height used for creation. Otherwise
    // a fixed elevation is added, so z = 5 with an elevation of 1.5 becomes 6.5.
    if (JournalData::filePlayingIsOlderThan("1.531"))
        m_insertionPoint.z = point.z;
    else if (family->isElevationFixed())
        m_insertionPoint.z += family->getFixedElevation();
    if (isOneLevelBased(m_familyPlacementType) && m_freeFamilyHostId != instance->getFreeFamilyHostId())
        instance->setFreeFamilyHostId(m_freeFamilyHostId);
    *made = std::move(instance);
    return Err_Success;
}

// Does nothing unless copying was requested. Without a source, the defaults are looked up by a key
// derived from the instance, and if the document has no SymbolIdMgr, the instance keeps its
// values.
void FreeInstCreator::copyStartValues(FamilyInstance* instance, const FamilyInstance* source) const {
    if (!m_copyParams)
        return;
    if (source) {
        copyParams(source, instance);
    } else if (const SymbolIdMgr* defaults = getSymbolIdMgr(m_pDoc)) {
        copyParams(m_pDoc, defaults->getParamSet(getParamSetKeyForFamInst(instance)), instance);
    }
}

Err FreeInstCreator::fillAtPoint(FamilyInstance* instance) {
    instance->markAtomTouched(AtomType::InstanceTransform);
    if (instance->getCategoryId() == OST_TitleBlocks)
        instance->markAtomTouched(AtomType::TitleBlockSchedules);
    for (int axis = 0; axis < 3; ++axis)
        instance->markAtomTouched(AtomType::OriginCoordinate, axis);
    instance->markAtomTouched(AtomType::RefDirection);

    // The snapshot connects the two passes: the first fills it and the second reads it. Copying
    // must stay between them, or the copied values would replace the view-dependent ones for good.
    ParamSet snapshot;
    if (const Err err = updateNewElemParams(m_pDoc, m_pView, instance, false, nullptr, &snapshot))
        return err;
    copyStartValues(instance, m_pCopyParamsSource);
    if (m_copyParams && instance->isCurveDrivenColumnVertical())
        StructColumnCurveDriver::updateCurveForVerticalColumns(instance, m_pCopyParamsSource);
    return updateNewElemParams(m_pDoc, m_pView, instance, true, &snapshot, nullptr);
}

// ---- Along a curve

// Lines must be parallel to the work plane.
Err FreeInstCreator::checkCurve() const {
    // Reading the origin or normal returns an error code, so a nonzero result counts as a missing
    // plane.
    const auto* sketchPlane = m_pDoc->getElementAs<SketchPlane>(m_sketchPlaneId);
    XYZ origin, normal;
    if (!sketchPlane || sketchPlane->getOriginFromPlaneRef(&origin) || sketchPlane->getNormFromPlaneRef(&normal)) {
        A_WARN_SEVERITY(5, "QX_FIC2 no good sp on creation");
        return Err_InvalidInput;  // otherwise the instance would be placed at the origin
    }
    const Plane plane(normal, origin);
    const auto* line = asKindOf<GLine>(m_oCurve.get());
    // Tests the direction only. For a plane through the origin with the normal (0, 0, 1), a line
    // from (0, 0, 0) to (5, 0, 5) fails here. A line from (0, 0, 3) to (5, 0, 3) passes, but is
    // refused below because it runs above the plane.
    if (line && !vecsAreOrthogonal(line->getTangent(0.0), plane.getNorm())) {
        A_WARN_SEVERITY(5, "QX_FIC2 validation failed: line is not parallel to the plane");
        return Err_InvalidInput;
    }
    bool lies = false;
    if (!m_oCurve || curveLiesInPlane(*m_oCurve, plane, &lies) || !lies) {
        A_WARN_SEVERITY(5, "QX_FIC2 validation failed: line is not in the plane");
        return Err_InvalidInput;
    }
    return Err_Success;
}

Err FreeInstCreator::makeAlongCurve(ElementStatus status, Owner<FamilyInstance>* made) {
    if (m_structType != StructuralType::NonStructural && status != Dummy)
        A_WARN_SEVERITY(10, "QX_FIC2 non-dummy structural types are not implemented!");
    // Must run before the curve is handed over below, because it reads m_oCurve. Dummies skip it,
    // so a placeholder can be shown while its line doesn't fit the plane yet.
    if (validate() && status != Dummy)
        if (const Err err = checkCurve())
            return err;
    // Gives the curve away, so each further creation needs another setCurve, even if a later step
    // here fails.
    Owner<FamilyInstance> instance(
        FamilyInstance::create(m_pDoc, m_oCurve.release(), m_symbolId, m_structType, m_sketchPlaneId));
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return Err_Failure;
    if (type->getSymbolFamilyBase()->is2d() && needsOwnerView(m_pDoc, instance.get())) {
        if (!m_pView) {
            A_WARN_SEVERITY(5, "QX_FIC validation failed: NULL dbview for a view-specific type!");
            return Err_InvalidInput;
        }
        instance->setOwnerDBView(m_pView);
    }
    *made = std::move(instance);
    return Err_Success;
}

void FreeInstCreator::fillAlongCurve(FamilyInstance* instance) {
    instance->markAtomTouched(AtomType::Curve);
    createFamInstUserData(instance, instance->getCategoryId());
    instance->createAnalyticalModelElement();
    copyStartValues(instance, nullptr);
}

// ---- Finishing -------------------------------------------------------------------------------------------------

Err FreeInstCreator::finishFamilyInstance(ADocument* doc, WeakPointer<FamilyInstance> instance, ElementStatus status,
                                          bool suppressRegen) {
    // The journal line is written after finishing. If the instance is gone by then, the weak
    // pointer is null and the type is reported as Invalid.
    const EarlierCalls::Whole call(doc);
    static JournalLines lines;
    const Err err = finishFamilyInstance_(doc, instance, status, suppressRegen);
    lines.write(AString::format("QX_FIC finishFamilyInstance: freeInstType(DB):%d, es:%d, err:%d\n",
                                int(getFamilyPlacementType(instance.get())), int(status), int(err)));
    return err;
}

namespace {

// Marks the type choice on every instance that addAllInstances collects, not just on the one being
// finished.
void makePermanent(ADocument* doc, FamilyInstance* instance) {
    FamInstUtil::makeFamInstPermanent(doc, instance);
    Arr<const FamilyInstance*> withParts;
    instance->addAllInstances(nullptr, &withParts);
    for (const FamilyInstance* one : withParts)
        one->markAtomTouched(AtomType::TypeChoice);
}

// Replaces the transient plane used for placement with a permanent one, reusing an equal plane if there is one.
Err settleWorkPlane(ADocument* doc, FamilyInstance* instance) {
    ElementId planeId;
    const bool hasPlane = WorkPlaneInterface::hasWorkPlaneParam(instance, &planeId);
    const auto* plane = hasPlane ? doc->getElementAs<SketchPlane>(planeId) : nullptr;
    // Instances without a work plane, or whose plane is already permanent, need no change and
    // count as success.
    if (!plane || !plane->isTransient())
        return Err_Success;
    Owner<SketchPlane> clone = cloneSketchPlane(plane);
    ElementId chosen;
    // Only face-based instances that aren't part of another instance look for a better existing
    // plane first. All others, and those that find none, go through chooseSketchPlane.
    if (!instance->getSuperInstanceId().isValid() && instance->isFaceBasedInst())
        chosen = FamilyInstance::getBetterSketchPlaneForWPBInstance(doc, clone.get());
    if (!chosen.isValid())
        chosen = chooseSketchPlane(doc, 2, ElementId(), clone, true, instance);
    if (!doc->getElementAs<SketchPlane>(chosen) || WorkPlaneInterface::setWorkPlaneParam(instance, doc, chosen))
        return Err_Failure;
    return Err_Success;
}

}  // namespace

// The order matters: the permanent status and work plane are settled first, then the instance is
// made consistent, and only then is the document regenerated. Transient and dummy instances skip
// the first step and keep their temporary plane.
Err FreeInstCreator::finishFamilyInstance_(ADocument* doc, const WeakPointer<FamilyInstance>& instance,
                                           ElementStatus status, bool suppressRegen) {
    if (!instance)
        return Err_Failure;
    if (status == Permanent) {
        makePermanent(doc, instance.get());
        if (const Err err = settleWorkPlane(doc, instance.get()))
            return err;
    }
    if (const Err err = instance->makeConsistent(doc))
        return err;
    if (suppressRegen) {
        // An instance with an offset position has to be regenerated, because updateOffsetPos runs
        // after regeneration. The request to suppress it is then overridden with a warning.
        if (!instance->useOffsetPos())
            return Err_Success;
        A_WARN_SEVERITY(5, "can't suppressRegen because the instance useOffsetPos");
    }
    if (const Err err = doc->regenerate(RegenerateOptions("FreeInstCreator::finishFamilyInstance_")))
        return err;
    // Regeneration can delete the instance, so the weak pointer is checked again before it is
    // used.
    if (!instance)
        return Err_Failure;
    instance->updateOffsetPos(doc, false, nullptr);
    return Err_Success;
}
