// The content of what was drawn in place stands on copies of the walls and floors around it. Its type is computed as if
// these copies were where their originals are. When that is over the content itself follows: it is what is copied, and
// what stays when a wall is deleted.
#include "Family/Family.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

#include <algorithm>

namespace {

bool standsOnAny(const Family& family, const FormerElements& changed) {
    Arr<ElementId> standIns;
    family.getDummyRefIds(&standIns);
    return std::any_of(standIns.begin(), standIns.end(), [&](ElementId id) {
        const Element* const* before = kvo::find(changed, family.getDummysCounterpart(id));
        return before && *before;
    });
}

void letContentFollowHosts(ADocument* doc) {
    const FormerElements changed = CommitRounds::getFormerElements(*doc);
    if (std::none_of(changed.begin(), changed.end(), [](const auto& each) { return asKindOf<HostObj>(each.second); }))
        return;
    for (const ElementId id : doc->getElementTable().getIds(Family::s_GetARunTimeClass())) {
        const auto* family = doc->getElementAs<Family>(id);
        if (!family->isInPlace() || id == doc->getOwnerFamilyId() || !standsOnAny(*family, changed))
            continue;
        const auto* type = doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId());
        if (!type || !type->isActive())
            continue;
        Family::regen(doc, id, *family->getDefaultParams(), type->getFamilyRefs(), nullptr, nullptr, nullptr, false);
        doc->markAtomTouched(Atom(AtomType::Finish, type->getOwnerInstanceId()));  // rows repeat it with its content
    }
}
const RegisterSettledCheck kFollow(letContentFollowHosts, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
