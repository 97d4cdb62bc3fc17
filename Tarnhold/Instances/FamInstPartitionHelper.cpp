// Instances in design options: which element's option they follow, and which host they get when theirs is replaced.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstPartitionHelper"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Hosting/PhasedHost.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/CurveDriverSubstitution.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GCurve.h"
#include "Placement/Placing.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "Types/FamilySymbol.h"
#include "Wallix/PairBaseGStep.h"

#include <algorithm>
#include <cmath>

namespace {

// Works on the instance through m_instance, which is the same element that the base class
// receives, kept with its full type. The pointer is not owned here.
class FamilyInstancePartitionHelper : public PartitionHelper {
public:
    explicit FamilyInstancePartitionHelper(FamilyInstance* instance)
        : PartitionHelper(instance), m_instance(instance) {}

    // The super instance and the owner element are proposed for every instance, the host only for
    // grid members and members of beam systems or trusses. Invalid ids are skipped. The return
    // value is the base class's answer alone and does not tell whether a proposal was made.
    bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override {
        auto propose = [owner](ElementId id) {
            if (id.isValid())
                owner->assignOwnerIfHigherPriority(id, 8, true);
        };
        propose(m_instance->getSuperInstanceId());
        if (isGridMember(*m_instance) || isInBeamSystemOrTruss(*m_instance))
            propose(m_instance->getHostId());
        propose(m_instance->getOwnerElemId());
        return PartitionHelper::goesToPartitionOfOtherElement(owner);
    }

    bool mayHaveSubordinates() const override {
        const FamilySymbol* type = m_instance->getComputedSymbol();
        return (type && type->getOwnerInstanceId().isValid()) || m_instance->getCategoryId() == OST_TitleBlocks ||
               PartitionHelper::mayHaveSubordinates();
    }

    void OnChangeOldElementOption() override {
        if (const FamilyInstance* whole = m_instance->getSuperInstance())
            m_instance->setDesignOptionId(whole->getDesignOptionId());  // a part follows its component
        if (m_instance->getStructType() == StructuralType::Column)
            m_instance->markAtomTouched(AtomType::ColumnOptionChange);
        // Without a design property manager neither property atom is touched.
        if (m_instance->getDesignPropertyManagerForWrite())
            for (int type : {AtomType::DesignProperty0, AtomType::DesignProperty1})
                m_instance->markAtomTouched(type);
    }

    // The first valid id wins, so the order is the rule: tile pattern surface, super instance,
    // owner element, host, and last the phased host. A nested instance with super instance 12 and
    // host 40 follows 12.
    ElementId getOwnerForOption() const override {
        if (ElementId surfaceId; isTilePatternFamRef(m_instance->getFamilyRef(0), &surfaceId))
            return surfaceId;
        for (const ElementId id :
             {m_instance->getSuperInstanceId(), m_instance->getOwnerElemId(), m_instance->getHostId()})
            if (id.isValid())
                return id;
        return findPhasedHostId(*m_instance);  // whose face it is placed on
    }

    Err updateForSubstitution(ADocument* doc, ElementId oldId, const Arr<ElementId>& newIds,
                              SubstitutionData* data) override {
        // Read before the base class runs, so that the comparison with oldId further down uses the
        // host as it was on entry, whatever the base call does to it.
        const ElementId hostId = m_instance->getHostId();
        if (const Err err = PartitionHelper::updateForSubstitution(doc, oldId, newIds, data))
            return A_WARNED(err, "ASuper::PartitionHelper() had error.");
        if (data->getNodeType() != SubstitutionNodeType::Substituted)
            return Err_Success;
        PairBaseGStep::updateJoinGeometryForSubstitution(doc, m_instance, oldId, newIds);
        // The curve driver goes first because it fills the substitutions that the join cleanup
        // then takes. If it fails, the cleanup and the change of host are both skipped.
        if (m_instance->getCurveDriver()) {
            Arr<Substitution> substitutions;
            if (const Err err = updateCurveDriverForSubstitution(doc, m_instance, oldId, newIds, data, &substitutions))
                return err;
            if (m_instance->getCategoryId() == OST_StructuralFraming &&
                StructJoinCleanup::shouldHaveJoinGeometryCleaned(m_instance))
                StructJoinCleanup::updateJoinGStepsForSubstitution(m_instance, &substitutions);
        }
        // Only an instance whose host was the replaced element looks for a new one here. Curtain
        // panels, instances without a computed symbol and those whose symbol brings simple or
        // complex cuts are left out.
        const bool standsInHost = hostId == oldId && m_instance->getComputedSymbol() && !isCurtainPanel(m_instance);
        if (standsInHost && m_instance->getNumCutsFromSymbol() < 1 && m_instance->getNumComplexCutsFromSymbol() < 1)
            moveToNearestSubstitute(doc, oldId, newIds);
        return Err_Success;
    }

private:
    // Prefers a substitute that runs alongside the instance to one that ends before it.
    void moveToNearestSubstitute(const ADocument* doc, ElementId oldId, const Arr<ElementId>& newIds) {
        // One candidate host, measured from the instance's origin. An invalid id in best means
        // that no candidate has been accepted yet.
        struct Place {
            bool isBeside = false;
            double distance = 1e30, param = 0.0;
            ElementId id;
        } best;
        const XYZ point = m_instance->getComputedInstOrigin();
        for (ElementId id : newIds) {
            const Element* element = doc->getElement(id);
            const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
            const GCurve* curve = driver ? driver->getCurve() : nullptr;
            if (!curve)
                return;
            Place place;
            place.id = id;
            XYZ foot, ends[2];
            if (curve->projectPoint(point, &foot, &place.param)) {
                A_WARN("is projectErr handled properly?");
                return;
            }
            double start = 0.0, end = 0.0;
            curve->getEndParams(&start, &end);
            driver->getEnds(&ends[0], &ends[1]);
            // With end parameters 0 and 10, a foot at 4 is beside the instance and the distance is
            // measured to the foot. A foot at 12 lies past the end, so the distance to the nearer
            // end point counts instead.
            place.isBeside = start <= place.param && place.param <= end;
            place.distance = place.isBeside ? vecLength(point - foot)
                                            : std::min(vecLength(point - ends[0]), vecLength(point - ends[1]));
            // Pairs compare their first members first, and false sorts before true: a substitute
            // beside the instance at distance 5 beats one that ends before it at distance 1. The
            // comparison is strict, so on a tie the earlier entry of newIds stays.
            if (!best.id.isValid() ||
                std::pair(!place.isBeside, place.distance) < std::pair(!best.isBeside, best.distance))
                best = place;
        }
        // The old element can itself be among the substitutes; if it is the nearest, the host
        // stays as it is.
        if (!best.id.isValid() || best.id == oldId)
            return;
        m_instance->removeExtraHostId(oldId);
        m_instance->changeHost(best.id, best.param);
    }

    FamilyInstance* m_instance;
};

}  // namespace

PartitionHelper* FamilyInstance::getPartitionHelper() {
    return makeOnce<FamilyInstancePartitionHelper>(m_oPartitionHelper, this);
}

// The const overload shares the helper of the other one. The cast is needed because that helper is
// made on demand and holds a non-const pointer to the instance.
const PartitionHelper* FamilyInstance::getPartitionHelper() const {
    return const_cast<FamilyInstance*>(this)->getPartitionHelper();
}
