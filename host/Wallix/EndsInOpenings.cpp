// Warns if a partition ends at a door in another wall. The warning appears once, when one of them is moved there.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PairWarning.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/ChangedWalls.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"

namespace {

constexpr FailureDefinitionId kEndsInOpening{"D96018D8-AD82-4B0F-9C06-E03ACD134571"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kEndsInOpening, FailureSeverity::Warning, {"String_Wallix_EndsInOpening", 60509});

// Several if another wall was built to replace the first.
Arr<const VWall*> findCarriers(const VWall& wall, int end) {
    // A wall without a curve has no carriers. Of the joined elements, only walls that are met at
    // their side count, so walls that share a corner are left out.
    Arr<EndInfo> joined;
    Arr<const VWall*> carriers;
    if (wall.getCurve())
        wall.getCurveDriver()->getElemsAtControlJoin(end, &joined);
    for (const EndInfo& member : joined)
        if (const auto* carrier = wall.getDocument()->getElementAs<VWall>(member.getElementId());
            carrier && carrier != &wall && member.isSide() && carrier->getCurve())
            carriers.push_back(carrier);
    return carriers;
}

// The first element of the pair is the wall that ends, the second the insert at which it ends. The
// carrier isn't stored but looked up again for each check, so the warning can survive a change of
// carrier.
class EndsInOpeningWarning : public PairWarning {
    A_CLASS(EndsInOpeningWarning)
public:
    EndsInOpeningWarning() = default;
    EndsInOpeningWarning(ElementId wall, ElementId insert) : PairWarning(wall, insert) {}

    int getWarningType() const override { return PostedWarningType::EndsInOpening; }
    bool isWarningStillValid(const ADocument* doc) const override {
        const auto* wall = doc->getElementAs<VWall>(m_first);
        const auto* insert = doc->getElementAs<InsertableInst>(m_second);
        if (!wall || !insert || !elemsCoexist(wall, insert))
            return false;
        // Both ends are checked, because the warning doesn't record which one is meant. The
        // carrier must still be cut by the insert; being joined to the wall isn't enough.
        for (const int end : {0, 1})
            for (const VWall* carrier : findCarriers(*wall, end))
                if (carrier->containsInstanceCut_(m_second, nullptr) && endsInOpening(*wall, end, *insert, *carrier))
                    return true;
        return false;
    }
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override {
        Owner<FailureMessage> message(new FailureMessage(kEndsInOpening, {m_first}));
        message->setAdditionalElements({m_second});
        return message.release();
    }
    PostedWarning* internalCopy() const override { return new EndsInOpeningWarning(m_first, m_second); }
};
A_CLASS_DEF(EndsInOpeningWarning, PairWarning, A_CREATE)
A_FIELDS(EndsInOpeningWarning, 1)

// The wall itself and walls that end on its sides.
void addPossibleEndWalls(const VWall& wall, kvo::Set<ElementId>* walls) {
    // A changed wall can play either role: it may end at a door itself, or contain the door at
    // which another wall ends. The walls joined to its sides cover the second case.
    walls->insert(wall.getId());
    const CurveDriver& driver = *wall.getCurveDriver();
    for (int i = 0; i < driver.getNumSideJoins(); ++i)
        for (const EndInfo& member : driver.getSideJoinInfo(i).getMembers())
            walls->insert(member.getElementId());
}

void updateWarnings(const VWall& wall, const VWall& carrier) {
    ADocument* doc = wall.getDocument();
    for (const ElementId id : carrier.findInserts())
        if (const auto* insert = doc->getElementAs<InsertableInst>(id)) {
            const EndsInOpeningWarning warning(wall.getId(), id);  // most doors of a corridor are far away
            // The distance is tested first, which spares the search through the joins for most
            // inserts. The update is also called with false, so a pair that no longer meets is
            // passed on as well.
            warning.updateWarning(doc, !areFarApart(&wall, insert) && warning.isStillValid(doc));
        }
}

void warnAboutEndsInOpenings(ADocument* doc) {
    // Walls can be reached through several changed elements, but the set makes each be checked
    // once.
    kvo::Set<ElementId> walls;
    for (const VWall* wall : findChangedWalls(*doc))
        addPossibleEndWalls(*wall, &walls);
    // This covers inserts that changed while their walls did not, for instance a door moved along
    // its wall. Elements that no longer exist give null and are skipped.
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (const auto* insert = doc->getElementAs<InsertableInst>(id))
            for (const ElementId host : insert->getCutElements(-1))
                if (const auto* wall = doc->getElementAs<VWall>(host))
                    addPossibleEndWalls(*wall, &walls);
    // The set may contain other elements joined to the sides, so each id is looked up as a wall
    // first. Every insert of each carrier is then compared with the wall.
    for (const ElementId id : walls)
        if (const auto* wall = doc->getElementAs<VWall>(id))
            for (const int end : {0, 1})
                for (const VWall* carrier : findCarriers(*wall, end))
                    updateWarnings(*wall, *carrier);
}
const RegisterSettledCheck kWarnWhenSettled(warnAboutEndsInOpenings, RegisterSettledCheck::Changes::Nothing);

}  // namespace
