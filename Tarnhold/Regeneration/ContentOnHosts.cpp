// The content of what was drawn in place stands on copies of the walls and floors around it. Its type is computed as if
// these copies were where their originals are. When that is over the content itself follows: it is what is copied, and
// what stays when a wall is deleted.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/VecOps.h"
#include "Placement/FamInstMoveHelper.h"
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
    return std::any_of(standIns.begin(), standIns.end(),
                       [&](ElementId id) { return changed.count(family.getDummysCounterpart(id)) != 0; });
}

// Of the planes that lie on walls and floors.
Arr<Trf> getFramesOnHosts(const Family& family) {
    Arr<Trf> frames;
    for (const auto& [id, index] : family.getContents())
        if (const auto* plane = family.getDocument()->getElementAs<SketchPlane>(id);
            plane && asKindOf<HostObj>(plane->getRefElem_()))
            frames.push_back(plane->getFrame());
    return frames;
}

// Where the component had moved by itself before, its own way turns with the hosts. When these go apart, it stays.
void letComponentFollow(const FamilySymbol& type, const FormerElements& changed, const Arr<Trf>& before,
                        const Arr<Trf>& now) {
    auto* instance = type.getDocument()->getElementAs<FamilyInstance>(type.getOwnerInstanceId());
    const auto* former = findFormer<FamilyInstance>(changed, *type.getDocument(), type.getOwnerInstanceId());
    if (!instance || !former || now.empty() || now.size() != before.size())
        return;
    const Trf way = now[0] * before[0].invert();
    for (int i = 1; i < now.size(); ++i)
        if (!(now[i] * before[i].invert()).isEqual(way))
            return;
    if (!way.isIdentity(kVecTolerance))
        FamilyInstanceMoveHelper(instance).followContent(way, *former);
}

void letContentFollowHosts(ADocument* doc) {
    const FormerElements changed = CommitRounds::getFormerElements(*doc);
    if (std::none_of(changed.begin(), changed.end(),
                     [doc](const auto& each) { return doc->getElementAs<HostObj>(each.first); }))
        return;
    for (const ElementId id : doc->getElementTable().getIds(Family::s_GetARunTimeClass())) {
        const auto* family = doc->getElementAs<Family>(id);
        if (!family->isInPlace() || id == doc->getOwnerFamilyId() || !standsOnAny(*family, changed))
            continue;
        const auto* type = doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId());
        if (!type || !type->isActive())
            continue;
        const Arr<Trf> before = getFramesOnHosts(*family);
        Family::regen(doc, id, *family->getDefaultParams(), type->getFamilyRefs(), nullptr, nullptr, nullptr, false);
        letComponentFollow(*type, changed, before, getFramesOnHosts(*family));
        doc->markAtomTouched(Atom(AtomType::Finish, type->getOwnerInstanceId()));  // rows repeat it with its content
    }
}
const RegisterSettledCheck kFollow(letContentFollowHosts, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
