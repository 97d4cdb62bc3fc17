// Warns if a window is no longer completely within its wall, because the wall was shortened or lowered. The window
// itself stays in place.
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PairWarning.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/ChangedWalls.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <vector>

namespace {

constexpr FailureDefinitionId kJutsOut{"B7E05A2C-13F9-4D68-8C41-52D96F0E3A7B"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kJutsOut, FailureSeverity::Warning, {"String_Wallix_InsertJutsOut", 60507});

// Holds the insert as the first and the wall as the second element of the pair. The warning lasts
// as long as the insert still has this wall as its host and juts out of it.
class InsertJutsOutWarning : public PairWarning {
    A_CLASS(InsertJutsOutWarning)
public:
    InsertJutsOutWarning() = default;
    InsertJutsOutWarning(ElementId insert, ElementId wall) : PairWarning(insert, wall) {}

    int getWarningType() const override { return PostedWarningType::InsertJutsOut; }
    bool isWarningStillValid(const ADocument* doc) const override {
        const auto* insert = doc->getElementAs<InsertableInst>(m_first);
        const auto* wall = doc->getElementAs<VWall>(m_second);
        return insert && wall && insert->getHostId2Cut() == m_second && insertJutsOut(*insert, *wall);
    }
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override {
        // The insert is reported as the failing element and the wall as an additional one. The
        // caller receives ownership of the message.
        Owner<FailureMessage> message(new FailureMessage(kJutsOut, {m_first}));
        message->setAdditionalElements({m_second});
        return message.release();
    }
    PostedWarning* internalCopy() const override { return new InsertJutsOutWarning(m_first, m_second); }
};
A_CLASS_DEF(InsertJutsOutWarning, PairWarning, A_CREATE)
A_FIELDS(InsertJutsOutWarning, 1)

void warnAboutJuttingInserts(ADocument* doc) {
    // Candidates are the inserts in changed walls as well as changed inserts, since either side
    // can cause or end the problem. Ids that no longer belong to an insert are left out of the
    // second group.
    std::vector<ElementId> inserts;
    for (const VWall* wall : findChangedWalls(*doc))
        for (const ElementId id : wall->findInserts())
            inserts.push_back(id);
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (doc->getElementAs<InsertableInst>(id))
            inserts.push_back(id);
    // An insert can be found both ways. Sorting is necessary because unique only removes adjacent
    // duplicates: 7, 4, 7 becomes 4, 7, 7 and then 4, 7.
    std::sort(inserts.begin(), inserts.end());
    inserts.erase(std::unique(inserts.begin(), inserts.end()), inserts.end());
    // Inserts that fit are updated too, so that an earlier warning can disappear. The type is
    // checked again because walls can also list openings.
    for (const ElementId id : inserts)
        if (const auto* insert = doc->getElementAs<InsertableInst>(id))
            InsertJutsOutWarning(id, insert->getHostId2Cut()).update(doc);
}
const RegisterSettledCheck kWarnWhenSettled(warnAboutJuttingInserts, RegisterSettledCheck::Changes::Nothing);

}  // namespace
