// The content of an in-place family is placed on dummies, which are copies of the surrounding walls and floors. Its
// type is computed as if the dummies were at the positions of the originals. Afterwards the content itself is moved,
// too, because it is what gets copied, and what remains when a wall is deleted.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "Placement/FamInstMoveHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>

namespace {

bool standsOnAny(const Family& family, const FormerElements& changed) {
    Arr<ElementId> standIns;
    family.getDummyRefIds(&standIns);
    return std::any_of(standIns.begin(), standIns.end(),
                       [&](ElementId id) { return changed.count(family.getDummysCounterpart(id)) != 0; });
}

// The frames of the content's sketch planes on walls and floors, by host id.
kvo::Map<ElementId, Trf> getFramesOnHosts(const Family& family) {
    kvo::Map<ElementId, Trf> frames;
    for (const auto& [id, index] : family.getContents())
        if (const auto* plane = family.getDocument()->getElementAs<SketchPlane>(id))
            if (const ElementId host = family.getDummysCounterpart(plane->getRefElemId_()); host.isValid())
                frames.emplace(host, plane->getFrame());
    return frames;
}

// Computes how the host was moved. Returns false if it is new or has no frame.
bool findHostTransform(const ADocument& doc, ElementId hostId, const FormerElements& changed, Trf* way) {
    const auto *now = doc.getElementAs<HostObj>(hostId), *before = findFormer<HostObj>(changed, doc, hostId);
    const auto* slab = asKindOf<SketchedHost>(now);
    const Sketch *outline = slab ? slab->getSketch() : nullptr,
                 *former = outline ? findFormer<Sketch>(changed, doc, outline->getId()) : nullptr;
    Trf from, to;
    if (former)
        *way = outline->getPlaceFrame() * former->getPlaceFrame().invert();
    else if (now && before && !slab && before->getBodyFrame(&from) && now->getBodyFrame(&to))
        *way = to * from.invert();
    else
        return false;
    return true;
}

// If the component had been moved relative to its content, that offset is transformed, too. If its hosts moved
// differently from each other, the component stays.
void moveComponent(const FamilySymbol& type, const FormerElements& changed, const kvo::Map<ElementId, Trf>& before,
                   const kvo::Map<ElementId, Trf>& now) {
    const ADocument& doc = *type.getDocument();
    auto* instance = doc.getElementAs<FamilyInstance>(type.getOwnerInstanceId());
    const auto* former = findFormer<FamilyInstance>(changed, doc, type.getOwnerInstanceId());
    Trf way;
    if (!instance || !former || now.empty() || !findHostTransform(doc, now.begin()->first, changed, &way) ||
        way.isIdentity(kVecTolerance))
        return;
    const bool haveGone = std::ranges::all_of(now, [&](const auto& frame) {
        const Trf* was = kvo::find(before, frame.first);
        Trf own;
        return was && findHostTransform(doc, frame.first, changed, &own) && own.isEqual(way, kVecTolerance) &&
               (way * *was).isEqual(frame.second, kVecTolerance);
    });
    if (haveGone)
        FamilyInstanceMoveHelper(instance).followContent(way, *former);
}

void moveContentWithHosts(ADocument* doc) {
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
        const kvo::Map<ElementId, Trf> before = getFramesOnHosts(*family);
        Family::regen(doc, id, *family->getDefaultParams(), type->getFamilyRefs(), nullptr, nullptr, nullptr, false);
        moveComponent(*type, changed, before, getFramesOnHosts(*family));
        doc->markAtomTouched(Atom(AtomType::Finish, type->getOwnerInstanceId()));  // updates copies in arrays
    }
}
const RegisterSettledCheck kFollow(moveContentWithHosts, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
