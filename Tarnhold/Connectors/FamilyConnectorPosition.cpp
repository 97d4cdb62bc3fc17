// Works out where a connector of a placed component sits and which way its axes point. The frame
// stored in the type is carried into the model, through the component's transform if it is hosted
// and otherwise through its stored origin and axes, and is then cleaned of rounding errors.
// Surface connectors build on that result: a master takes the frame's origin, while a slave adds
// two offsets in the frame's x-y plane. Setting an origin runs this backwards and stores offsets,
// not a point.
#define A_SOURCE "Connectors\\FamilyConnectorPosition"
#include "Connectors/FamilyConnectorPosition.h"

#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "Types/FamilySymbol.h"

#include <cmath>

A_CLASS_DEF(FamilyConnectorPosition, ConnectorPositionModifier, A_CREATE)
A_FIELDS(FamilyConnectorPosition, 1)
A_CLASS_DEF(MEPFamilySurfaceConnectorPosition, FamilyConnectorPosition, A_CREATE)
A_FIELDS(MEPFamilySurfaceConnectorPosition, 1, A_F(m_xOffset), A_F(m_yOffset))

namespace {

const Trf* findTypeFrame(const FamilySymbol& type, int connectorIdx) {
    for (const ConnectorData& data : type.getConnectorData())
        if (data.getConnectorIdx() == connectorIdx)
            return &data.getConnectorTrf();
    return nullptr;
}

// Whether something else determines the position, such as a host or points. Then the transform of the component is
// more reliable than its stored origin and axes.
bool isHosted(const FamilyInstance& instance, const FamilySymbol& topType, ConnectorDomainType::Enum domain) {
    // The free host counts for electrical connectors alone. With another domain, such a component
    // keeps using its stored position unless one of the first two tests applies.
    return getPlacing(instance) != Placing::Freely || topType.getFamilyHostType(0) == FamHost::WorkPlane ||
           (instance.getFreeFamilyHostId().isValid() && domain == ConnectorDomainType::Electrical);
}

Trf getHostedFrame(const FamilyInstance& instance) {
    Trf frame = instance.getTrf();
    if (frame.isIdentity())  // not yet regenerated
        instance.computeTrf(&frame, nullptr, false);
    XYZ x, y, z, across;
    instance.getInstZAxis(&z);
    instance.getInstRefDir(&x);
    instance.getInstYAxis(&y);
    // Z cross X gives Y in a right-handed system. With z (0, 0, 1) and x (1, 0, 0) it is (0, 1,
    // 0); a stored y of (0, -1, 0) gives a negative dot product, so the frame's Y is reversed.
    if (vecCrossUnit(z, x, &across) == Err_Success && vecDot(across, y) < 0.0)
        frame.setVec(1, -frame.getY());
    return frame;
}

// The component's stored position, which lets connectors follow immediately when it is moved.
Trf getStoredFrame(const FamilyInstance& instance) {
    XYZ x, y, z, origin;
    instance.getInstRefDir(&x);
    instance.getInstYAxis(&y);
    instance.getInstZAxis(&z);
    instance.getInstanceOrigin(&origin, !instance.getAssocLevel());
    return Trf(x, y, z, origin);
}

// The origin of a type counts in plan only.
XYZ getPlanOrigin(const FamilySymbol& type) {
    XYZ origin;
    type.getOrigin(&origin);
    if (type.isMirrored()) {
        Trf mirror;
        FamilySymbol::getMirrorTrf(&mirror);
        origin = mirror.invert().mapPoint(origin);
    }
    return {origin.x, origin.y, 0.0};
}

double cleanNumber(double value) {
    const double whole = std::round(value);
    return almostEqual(value, whole) ? whole : value;
}

// X is kept, Z is rebuilt from X and Y, and Y comes last because it needs the new Z. A cross
// product that fails leaves its axis as it was.
void cleanAxes(Trf* frame) {
    for (int axis = 0; axis < 3; ++axis) {
        const XYZ v = frame->getVec(axis);
        frame->setVec(axis, {cleanNumber(v.x), cleanNumber(v.y), cleanNumber(v.z)});
    }
    if (std::abs(vecDot(frame->getX(), frame->getZ())) <= kVecTolerance)
        return;
    XYZ axis;
    if (vecCrossUnit(frame->getX(), frame->getY(), &axis) == Err_Success)
        frame->setVec(2, axis);
    if (vecCrossUnit(frame->getZ(), frame->getX(), &axis) == Err_Success)
        frame->setVec(1, axis);
}

}  // namespace

Owner<Trf> FamilyConnectorPosition::getCoordinateSystem_() const {
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector_());
    if (!data)
        return nullptr;
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!instance)
        return A_WARNED(nullptr, "NULL family instance pointer.");
    const FamilySymbol* type = instance->getComputedSymbol();
    const Trf* inType = type ? findTypeFrame(*type, data->getDataIndex()) : nullptr;
    if (!inType)
        return nullptr;
    const FamilyInstance* super = MEPConnectorUtils::getTopestSuperInstance(instance);
    const FamilySymbol* topType = super ? super->getComputedSymbol() : type;
    if (!topType)
        return nullptr;

    Trf frame;
    if (isHosted(*instance, *topType, data->getDomainType())) {
        if (topType->isPreview())
            return nullptr;
        frame = getHostedFrame(*instance) * *inType;
    } else {
        // Applied from right to left. With an unmirrored type origin of (2, 1, 5), a connector at
        // (3, 1, 4) moves to (1, 0, 4) before the stored frame places it.
        frame = getStoredFrame(*instance) * Trf::translation(-getPlanOrigin(*type)) * *inType;
    }
    cleanAxes(&frame);
    // A degenerate frame is left out of this check. A frame that fails it is still returned.
    if (std::abs(frame.det()) > kVecTolerance && !frame.isConformal())
        A_WARN_SEVERITY(5, "The family connector transformation is not conformal.");
    return Owner<Trf>(new Trf(frame));
}

// ---- Surface connectors ------------------------------------------------------------------------------------------

bool MEPFamilySurfaceConnectorPosition::isMaster() const {
    return getConnector_() && getConnector_()->connectorType() == ConnectorType::Surface;
}

Trf MEPFamilySurfaceConnectorPosition::getMasterCoordinateSystem() const {
    // The qualified call bypasses the override below, which would already include the slave's
    // offset.
    const Owner<Trf> frame = FamilyConnectorPosition::getCoordinateSystem_();
    return frame ? *frame : Trf();
}

// With origin (10, 0, 3), X (0, 1, 0) and Y (-1, 0, 0), offsets 2 and 1 put a slave at (9, 2, 3).
XYZ MEPFamilySurfaceConnectorPosition::offsetFromMasterOrigin(const Trf& frame) const {
    return isMaster() ? frame.getOrigin() : frame.mapPoint({m_xOffset, m_yOffset, 0.0});
}

Owner<Trf> MEPFamilySurfaceConnectorPosition::getCoordinateSystem_() const {
    Owner<Trf> frame = FamilyConnectorPosition::getCoordinateSystem_();
    if (!frame)
        return Owner<Trf>(new Trf);
    frame->setOrigin(offsetFromMasterOrigin(*frame));
    return frame;
}

XYZ MEPFamilySurfaceConnectorPosition::getOrigin_() const {
    return offsetFromMasterOrigin(getMasterCoordinateSystem());
}

// The inverse of offsetFromMasterOrigin. In the frame of its example, the point (9, 2, 3) lies
// (-1, 2, 0) from the origin, which gives offsets 2 and 1 again. The part along the frame's Z is
// dropped.
void MEPFamilySurfaceConnectorPosition::setOrigin_(const XYZ& point) {
    const Trf frame = getMasterCoordinateSystem();
    XYZ along, across;
    vecDecompose(point - frame.getOrigin(), frame.getX(), &along, &across);
    setXOffset(vecDot(frame.getX(), along));
    setYOffset(vecDot(frame.getY(), across));
}

void MEPFamilySurfaceConnectorPosition::setOffset(double MEPFamilySurfaceConnectorPosition::*member, double offset) {
    if (almostEqual(this->*member, offset))
        return;
    Element* owner = getElement_();
    // The element is told before the value changes, and the atom is marked afterwards. A connector
    // without a valid id has no index to mark.
    if (owner)
        owner->preTouch();
    this->*member = offset;
    if (owner && getConnector_()->connectorId().isValid())
        owner->markAtomTouched(AtomType::ConnectorPosition, getConnector_()->connectorId().m_index);
}
