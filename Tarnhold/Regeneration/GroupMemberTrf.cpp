// Gives the place of a family instance together with the deviation allowed for its counterpart in
// another group. Instances whose place says nothing are turned away first. The others start with
// their own transform and a small base tolerance, and the host then widens that tolerance and, for
// roofs and floors, can move the origin. Each widening is added to the same m_tolerance, so the
// base value has to be set before ToleranceOfHost::add() runs.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstRegenHelper"
#include "Regeneration/GroupMemberTrf.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Formex/TessEpsCntrl.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

namespace {

constexpr double kUnbounded = 1e30;
constexpr double kGridTolerance = 2.0;

DebugModes::DebugMode s_strictInGroups("UseDoubleEPSForGroupFamInstCheck", 5,
                                       "Compare the positions of components in the copies of a group more strictly.");

bool isInGrid(const FamilyInstance& instance) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    return grids.isGridHeldPanel(&instance);
}

// Curtain grids place their members separately in each group.
bool isPlacedByGrid(const FamilyInstance& instance) {
    if (!isInGrid(instance))
        return false;
    const auto* host = asKindOf<HostObj>(instance.getHostElem());
    return !instance.getComputedSymbol() || getGridPlace(instance.getFamilyRef(0)) || (host && host->isStackedWall());
}

// With few points, the rotation of the instance isn't determined.
bool hasFewPlacementPoints(const FamilyInstance& instance) {
    using Utils = AdaptiveComponentInstanceUtils;
    if (!Utils::isAdaptiveComponentInstance(&instance))
        return false;
    // Stays at -1 when the instance can't be flipped, and -1 < 3 then excludes the instance from
    // the comparison, just as a failed count does. With 2 points the result is true, with 3 it is
    // false.
    int count = -1;
    const bool canFlip = Utils::canInstanceBeFlipped(&instance);
    if (!canFlip)
        A_WARN("Can't flip this instance");
    else if (Utils::getNumberOfPlacementPoints(&instance, &count) != Err_Success || count < 0)
        A_WARN("No placement points?");
    return count < 3;
}

bool isPlaceComparable(const FamilyInstance& instance) {
    if (hasFewPlacementPoints(instance) || instance.isElementViewSpecific() || isInPlace(&instance) ||
        isPlacedByGrid(instance))
        return false;
    // One suspended or dormant reference is enough to rule out the comparison; empty slots are
    // skipped.
    for (int i = 0; i < instance.getNumRefs(); ++i)
        if (const FamilyRef* ref = instance.getFamilyRef(i); ref && (ref->wasSuspendedOnFail() || ref->isRefDormant()))
            return false;
    return true;
}

// Hosts may differ slightly between groups, and so may the positions of their inserts.
class ToleranceOfHost {
public:
    ToleranceOfHost(const FamilyInstance& instance, const Element& host, GroupMemberTrf* result)
        : m_instance(instance), m_host(host), m_result(*result) {
        // Without a usable box the size is zero, so the terms below that depend on it add nothing.
        m_hasBox = instance.getBBox(&m_box) && !m_box.isEmpty();
        m_size = m_hasBox ? m_box.getSize() : XYZ();
    }

    void add() {
        const bool isInGrid_ = isInGrid(m_instance);
        if (isInGrid_ || isMullion(&m_instance))
            widen(kGridTolerance);
        // This comes on top of the grid tolerance added above: a panel with a diagonal of 5 gets 2
        // + 5 = 7 on each axis before its host is considered.
        if (isInGrid_ && vecLength(m_size) > kGridTolerance + kVecTolerance)
            widen(vecLength(m_size));
        if (const auto* wall = asKindOf<VWall>(&m_host))
            addForWall(*wall);
        else if (const auto* roof = asKindOf<RoofBase>(&m_host))
            addForRoof(*roof);
        else if (asKindOf<CeilingAndFloor>(&m_host))
            addForFloor();
        // Has to follow the branches above, because they set m_share and m_countsHeight. A box of
        // 4 x 2 x 1 adds (2, 1, 0) in a floor, but (0.2, 0.1, 0.05) with a host of no special
        // kind.
        if (m_hasBox)
            m_result.m_tolerance += m_share * XYZ(m_size.x, m_size.y, m_countsHeight ? m_size.z : 0);
    }

private:
    void widen(double by) { m_result.m_tolerance += XYZ(by, by, by); }

    void addForWall(const VWall& wall) {
        const bool isCurved = asKindOf<GArc>(wall.getCurve()) != nullptr;
        // Added to x and y alike, so the direction of the wall doesn't matter. The height gets no
        // allowance from a wall.
        const double across = wall.getWidth() + (isCurved ? vecLength(m_size) : 0);
        m_result.m_tolerance += XYZ(across, across, 0);
        m_countsHeight = false;
    }
    void addForRoof(const RoofBase& roof) {
        widen(roof.getThickness());
        // From here on the centre of the box is compared instead of the insertion point. Without a
        // box the origin of the instance stays.
        if (m_hasBox)
            m_result.m_trf.setOrigin(m_box.getCenter());
        m_share = 0.2;
    }
    void addForFloor() {
        if (m_hasBox)
            m_result.m_trf.setOrigin({m_box.getCenter().x, m_box.getCenter().y, m_result.m_trf.getOrigin().z});
        m_share = 0.5;
        m_countsHeight = false;
    }

    const FamilyInstance& m_instance;
    const Element& m_host;
    GroupMemberTrf& m_result;
    Outline m_box;
    XYZ m_size;
    bool m_hasBox = false;
    bool m_countsHeight = true;
    double m_share = 0.05;  // of the bounding box
};

}  // namespace

// On false, the result is left untouched. On true, both of its members have been set.
bool getGroupMemberTrf(const FamilyInstance& instance, GroupMemberTrf* result) {
    if (!isPlaceComparable(instance))
        return false;
    const double inPlan = s_strictInGroups ? kVecTolerance : TessEpsCntrl().getVertexEps();
    result->m_trf = instance.getTrf();
    result->m_tolerance = {inPlan, inPlan, kVecTolerance};
    const Family* family = instance.getFamInstFamily();
    if (const Element* host = instance.getHostElem()) {
        // Any deviation is accepted here, and the origin isn't moved because ToleranceOfHost is
        // bypassed.
        if (isMullion(&instance) && asKindOf<RoofBase>(host))
            result->m_tolerance += XYZ(kUnbounded, kUnbounded, kUnbounded);
        else
            ToleranceOfHost(instance, *host, result).add();
    } else if (family && family->isStandAlone()) {
        // Without a host, the height of a stand-alone family is ignored, while x and y are still
        // compared.
        result->m_tolerance.z = kUnbounded;
    }
    return true;
}
