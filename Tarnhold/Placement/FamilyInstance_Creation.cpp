// Creates instances. The order of the steps matters: each setter reads what the previous ones have stored.
#define A_SOURCE "Elem\\FamInst"
#include "Annora/Leader.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "CurveDrivers/FamilyCurveRef.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Ferrox/CoverDataHelper.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/RelToGridPosInfo.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Instances/RegenSplitterElem.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

// ---- Constructors ----------------------------------------------------------------------------------------------

FamilyInstance::FamilyInstance() : m_pInstParams(new FamilyParams), m_pInputInstParams(new FamilyParams) {}

// A constructor can't return an error, so without a type or family it stops early and leaves the
// instance half set up. create() tests for both afterwards and discards such an instance. The
// origin is also an output: its height is overwritten if the family has a fixed elevation.
FamilyInstance::FamilyInstance(const ControlledDocAccess& doc, double* origin, ElementId symbolId, const double* refDir,
                               ElementId hostId, ElementId levelId, ElementId superInstanceId,
                               Owner<PointOnFaceDriver>* driver)
    : InsertableInst(doc.getDocument(), ElementId()),
      m_pInstParams(new FamilyParams),
      m_pInputInstParams(new FamilyParams),
      m_superInstanceId(superInstanceId) {
    setHostId(hostId);
    getInstanceInfoForWrite().setSymbolId(symbolId);
    FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family) {
        A_WARN(type ? "No family" : "No symbol");
        return;
    }
    if (DebugModes::FamilyInstanceTracing)
        FYI::fyiComment(
            AString::format("FamilyInstanceTracing: created a new instance with symbol %d", symbolId.getInt()));

    // Nested instances skip this choice and keep the flag as it was initialized.
    if (!superInstanceId.isValid())
        setWorkPlaneBasedInst(shouldNextOneBeWorkPlaneBasedInst(family));
    // Must follow the choice above. An instance based on a work plane isn't tied to the level,
    // which is then only noted for schedules.
    if (m_workPlaneBased)
        setScheduleOnlyLevelId(levelId, false);
    else
        setAssocLevelId(levelId);
    setMasterSymbolId(type->getMasterSymbolId());
    if (driver && *driver) {
        if (m_workPlaneBased) {
            setPointOnFaceDriver(*driver);
            m_oPOFDriver->setDeleteWithHost(nullptr, false);
        } else {
            A_WARN("PointOnFaceDriver in non-WPB instance: ignoring");
        }
    }
    // Runs before the fixed elevation replaces the height below, so m_elevation is computed from
    // the height that the caller gave.
    if (getHost())
        placeInHost(origin, levelId);
    if (origin) {
        if (family->isElevationFixed() && !m_workPlaneBased)
            origin[2] = family->getFixedElevation();
        setInstanceOrigin(origin, !m_workPlaneBased);
    }
    if (refDir)
        setRefDir(refDir);
    setZAxis({0, 0, 1});
    // Reads both the work plane flag and the driver, so it has to stay after the steps that set
    // them.
    if (useOffsetPosForSymbol(type) && type->isStandAlone() && !m_workPlaneBased && !m_oPOFDriver)
        setUseOffsetPos(true);
    if (!type->getConnectorData().empty())
        createDefaultConnectorManager()->createDefaultConnectors();
    initInstSpec();
    createDefaultDesignPropertyManager();
    const Family* ownerFamily = getOwnerFamily(doc);
    if (ownerFamily && ownerFamily->isModel())
        m_famElemVisibility = FamElemVisibility(!family->is2d());
    getOrCreatePatternHelper();
}

FamilyInstance::~FamilyInstance() = default;

void FamilyInstance::placeInHost(const double* origin, ElementId levelId) {
    if (!origin)
        A_WARN("No pnt in hosted instance");
    const XYZ point = origin ? XYZ(origin) : XYZ();
    // The host's level is only a fallback for a missing one. It has to be set before getAssocLevel
    // is called below, or the elevation would be measured from zero.
    if (!levelId.isValid())
        setAssocLevelId(getHost()->getAssocLevelId());
    if (const VWall* wall = asKindOf<VWall>(getHost())) {
        double param = 0.0;
        if (!wall->getCurve() || wall->getCurve()->closestPoint(point, nullptr, &param) != Err_Success) {
            A_WARN("is projectErr handled properly?");
            param = 0.0;
        }
        setHostParam(param);
    }
    const Level* level = getAssocLevel();
    // A point at height 12 on a level at 10 gives 2. Without a level, the height itself is stored.
    m_elevation = point.z - (level ? level->getElevation() : 0.0);
}

namespace {

bool isFinite(const XYZ& point) { return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z); }

// Whether the curve is long enough and its ends are finite.
bool isUsable(const GCurve& curve) {
    // The curve is evaluated with normalized parameters, so 0 and 1 are its ends whatever its own
    // parameter range is.
    XYZ start, end;
    curve.evaluate(0.0, true, &start);
    curve.evaluate(1.0, true, &end);
    return isFinite(start) && isFinite(end) && !curve.isTooShort();
}

}  // namespace

// ---- At a point ------------------------------------------------------------------------------------------------

FamilyInstance* FamilyInstance::create(ADocument* doc, double* origin, ElementId symbolId, const double* refDir,
                                       ElementId hostId, ElementId levelId, ElementId superInstanceId,
                                       Owner<PointOnFaceDriver>* driver) {
    // A missing origin is allowed, as the version for curves passes none for curve-based families.
    // Only an origin with infinite or undefined coordinates is refused.
    if (origin && !isFinite(XYZ(origin)))
        return A_WARNED(nullptr, "Bad origin");
    XYZ direction;
    if (refDir) {
        direction = XYZ(refDir);
        // Works on a copy, so the caller's vector isn't changed: (0, 3, 0) is passed on as (0, 1,
        // 0). A zero vector has no direction and is refused.
        if (vecUnit(&direction) != Err_Success)
            return A_WARNED(nullptr, "Zero refDir");
    }
    // The instance is owned here until the release at the end, so each early return deletes it.
    Owner<FamilyInstance> instance(new FamilyInstance(doc, origin, symbolId, refDir ? direction.data() : nullptr,
                                                      hostId, levelId, superInstanceId, driver));
    FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(nullptr, "Invalid Family Symbol id");
    // No warning is needed here, since the constructor has already given one.
    if (!type->getSymbolFamily())
        return nullptr;

    const ElementId freeHost = instance->getFreeFamilyHostId();
    // Only face-based instances that aren't nested get a better sketch plane. The id is left alone
    // if the search returns the same plane.
    if (freeHost.isValid() && !superInstanceId.isValid() && instance->isFaceBasedInst()) {
        const ElementId better = getBetterSketchPlaneForWPBInstance(doc, freeHost);
        if (better != freeHost)
            instance->setFreeFamilyHostId(better);
    }
    // An instance can't outlast a temporary host, so it becomes temporary too, and this has to be
    // settled before it is added to the document.
    const Element* host = doc->getElement(hostId);
    if (host && host->isTransient())
        instance->setTransientBeforeAddingToDocument();
    // An inactive type is activated by its first instance. notByUser lives to the end of this
    // block and so covers both calls.
    if (!type->isActive()) {
        const UserChangeSetter notByUser(doc, 2);
        type->setActive(true, doc);
        type->markTouchedAfterParamChange();
    }
    // copyInstanceParams reads the type's family without a test, which is why the family is
    // checked further up.
    instance->copyInstanceParams(*type);
    const bool isColumn =
        getStructTypeFromSymbol_(instance->getMasterFamilySymbol(), instance.get()) == StructuralType::Column;
    // Has to come after the copying, which would otherwise add the parameter again from the type.
    if (isColumn)
        instance->removeParamInt(STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK);
    if (!superInstanceId.isValid())
        createFamInstUserData(instance.get(), instance->getCategoryId());
    CoverDataHelper::addCoverData(doc, instance.get());
    // Failing to create the driver only causes a warning, and the column is still returned.
    if (isColumn && StructColumnCurveDriver::areCurveDrivenVerticalColumnsEnabled()) {
        StructColumnCurveDriverCreationOptions options;
        options.columnType = SlantedOrVericalColumnType::CT_Vertical;
        if (!StructColumnCurveDriver::create(instance.get(), options))
            A_WARN("Unable to create Struct Column Curve Driver");
    }
    return instance.release();
}

// Instance parameters start with the values of the type, unless the instance already has its own.
void FamilyInstance::copyInstanceParams(const FamilySymbol& type) {
    const FamilyParams& params = type.getParams();
    if (type.getSymbolFamily()->shouldHaveGeomRefHandles())
        m_pInstParams->assignGeomRefHandles(params);
    const ADocument* doc = getDocument();
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage value;
        bool isInstance = false;
        const ElementId id = params.getNamedParam(doc, i, &value, &isInstance);
        // The tests run from left to right, so addParam is reached only for instance parameters
        // that are missing here and aren't tied to reporting ones. One failure doesn't stop the
        // remaining parameters from being copied.
        if (isInstance && !m_pInstParams->lookup(id) && !params.isReportingParam(id) &&
            !params.isReportingParamRelated(id) && m_pInstParams->addParam(doc, id, value) != Err_Success)
            A_WARN("Failed to add instance param");
    }
}

// ---- Along a curve ---------------------------------------------------------------------------------------------

FamilyInstance* FamilyInstance::create(ADocument* doc, GCurve* givenCurve, ElementId symbolId,
                                       StructuralType::Enum structType, ElementId sketchPlaneId, ElementId levelId,
                                       ElementId superInstanceId, ElementId hostId) {
    // Takes ownership at once, so the curve is deleted on each early return.
    Owner<GCurve> curve(givenCurve);
    if (!curve || !isUsable(*curve))
        return A_WARNED(nullptr, "Bad curve");
    const FamilySymbol* type = doc->getElementAs<FamilySymbol>(symbolId);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family)
        return A_WARNED(nullptr, "Failed to get the family!");
    // Curve-based families and structural members get different curve drivers below, so a
    // structural use can't be combined with a curve-based family.
    if (family->isCurveBased() && structType != StructuralType::NonStructural)
        return A_WARNED(nullptr, "Attempting to create a structural curve-based family");
    // A curve-driven family qualifies with any structural type, and other families only as a
    // column. For example, a family that is neither curve-based nor curve-driven is refused below
    // if the type is NonStructural.
    const bool isStructural =
        !family->isCurveBased() && (family->isCrvDriven() || structType == StructuralType::Column);
    if (!family->isCurveBased() && !isStructural)
        return A_WARNED(nullptr, "FamilyInstance::create with curve called with wrong family");
    if (isStructural && curve->isClosed())
        return A_WARNED(nullptr, "The two ends of a structural member must be different");

    XYZ start, direction;
    // The direction needn't have unit length, since the version for points normalizes it.
    curve->evaluate(0.0, true, &start, nullptr, &direction);
    // A structural member is first placed at the start of the curve, pointing along it. A
    // curve-based instance gets no origin or direction here, only the curve set below.
    Owner<FamilyInstance> instance(
        isStructural ? create(doc, start.data(), symbolId, direction.data(), hostId, levelId, superInstanceId)
                     : create(doc, static_cast<double*>(nullptr), symbolId, nullptr, hostId, levelId, superInstanceId));
    if (!instance)
        return A_WARNED(nullptr, "No instance created");
    if (isStructural) {
        instance->setStructType(structType, true);
        // The structural type set above is expected to bring a curve driver with it. Without one,
        // nothing could hold the curve.
        if (!instance->getCurveDriver())
            return A_WARNED(nullptr, "No CurveDriver");
    } else {
        // Curve-based instances get their driver and curve reference here, as setStructType isn't
        // called for them.
        instance->acquireCurveDriver(new CurveBasedFamInstCurveDriver);
        instance->addRef(new FamilyCurveRef(ElementId()));
    }
    instance->preTouch();
    // The driver takes over the curve, so the local pointer must not be used after this.
    if (instance->getCurveDriverForWrite()->setCurve(instance.get(), std::move(curve), true, false) != Err_Success)
        return A_WARNED(nullptr, "Bad curve");
    if (sketchPlaneId.isValid())
        instance->setAssocSketchPlaneId(sketchPlaneId, true);
    // The version for points has already added cover data, but before the structural type was set,
    // so this is repeated now that the type is known.
    if (instance->getStructType() != StructuralType::NonStructural)
        CoverDataHelper::addCoverData(doc, instance.get());
    return instance.release();
}
