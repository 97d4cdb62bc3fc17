// Warns when inserts of a wall come to overlap: by being placed, moved, pasted or repeated, alone or with their group,
// or by becoming wider or higher because of a different type, a new value or a new version of the family. All of these
// are detected by comparing with the state before the transaction.
#include "Instances/FamilyInstance.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Placement/InsertFit.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// Compares width and height only. The depth follows the thickness of the wall.
bool isLarger(const FamilySymbol& type, const FamilySymbol& former) {
    XYZ low, high, formerLow, formerHigh;
    if (&type == &former || !type.isActive() || !former.isActive() || !type.getBBox(&low, &high) ||
        !former.getBBox(&formerLow, &formerHigh))
        return false;
    const XYZ size = high - low, formerSize = formerHigh - formerLow;
    return size.x > formerSize.x + kVecTolerance || size.z > formerSize.z + kVecTolerance;
}

bool isInsertType(const Element* element) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && !type->isStandAlone();
}

// The position along the wall's curve and the height above it. For other hosts, the origin.
XYZ getPlaceInHost(const FamilyInstance& instance, const Element* host) {
    const XYZ origin = instance.getTrf().getOrigin();
    const auto* wall = asKindOf<VWall>(host);
    XYZ onCurve;
    double along = 0.0;
    if (!wall || !wall->getCurve() || wall->getCurve()->closestPoint(origin, &onCurve, &along))
        return origin;
    return {along, 0.0, origin.z - onCurve.z};
}

class ChangedInserts {
public:
    explicit ChangedInserts(ADocument* doc) : m_doc(doc), m_former(CommitRounds::getFormerElements(*doc)) {}

    void warnOfOverlaps() const {
        for (const ElementId id : findAll()) {
            auto* instance = m_doc->getElementAs<FamilyInstance>(id);
            if (instance && isInsertType(instance->getComputedSymbol()) && occupiesNewSpace(*instance))
                placeAnInstanceUtils::warnOfOverlap(instance);
        }
    }

private:
    kvo::Set<ElementId> findAll() const {
        kvo::Set<ElementId> changed;
        for (const auto& [id, former] : m_former) {
            changed.insert(id);
            const auto *type = m_doc->getElementAs<FamilySymbol>(id), *formerType = asKindOf<FamilySymbol>(former);
            if (type && formerType && isInsertType(type) && isLarger(*type, *formerType))
                changed.merge(ElemDepFunctions::getUsers(m_doc, id));
        }
        return changed;
    }
    bool occupiesNewSpace(const FamilyInstance& instance) const {
        const auto* former = findFormer<FamilyInstance>(m_former, *m_doc, instance.getId());
        if (!former || former->getHostId2Cut() != instance.getHostId2Cut())
            return true;
        const auto* formerType = findFormer<FamilySymbol>(m_former, *m_doc, former->getComputedSymbolId());
        if (formerType && isLarger(*instance.getComputedSymbol(), *formerType))
            return true;
        const ElementId hostId = instance.getHostId2Cut();
        const Element *host = m_doc->getElement(hostId), *formerHost = findFormer(m_former, *m_doc, hostId);
        const bool goesWithHost = host != formerHost && !asKindOf<VWall>(host);
        return former != &instance && !goesWithHost &&
               vecDist(getPlaceInHost(*former, formerHost), getPlaceInHost(instance, host)) > kVecTolerance;
    }

    ADocument* m_doc;
    const FormerElements m_former;
};

void checkOverlaps(ADocument* doc) {
    if (!doc->getOwnerFamilyBase())
        ChangedInserts(doc).warnOfOverlaps();
}
const RegisterSettledCheck kWarnWhenSettled(checkOverlaps, RegisterSettledCheck::Changes::Nothing);

}  // namespace
