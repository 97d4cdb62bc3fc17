// Members of a group are alike in all its places, and change in a modification only. What is set on a single one at
// another time would be lost with the next change of another group, so it is refused.
//
// Alike is what users set on them (TovelDB/Copying/RegisterSettings.h), where they lie, and what was drawn in place.
// What carries a member or meets it, such as a wall beside the group, is a different one in each place: it takes the
// member along there alone.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/PointElement.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

#include <algorithm>

namespace {

constexpr FailureDefinitionId kMembersAreAlike{"5C7D3F0E-2A6B-4E0B-8C1D-60B3A95E7F14"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kMembersAreAlike, FailureSeverity::Error, {"String_Gathra_MembersAreAlike", 60611});

bool isInSeveralPlaces(const ADocument& doc, ElementId groupId) {
    const auto* group = doc.getElementAs<ElementGroup>(groupId);
    for (ElemIter it(doc, ElementGroup::s_GetARunTimeClass()); group && !it.isDone(); it.increment())
        if (it.getElement() != group && it.getElement()->getTypeId() == group->getTypeId())
            return true;
    return false;
}

// Whether what carries it or meets it has changed.
bool wasTakenAlong(const Element& member, const FormerElements& changed) {
    kvo::Set<ElementId> around;
    member.addDeletionParentsToSets(nullptr, &around, nullptr, &around);
    return std::ranges::any_of(around, [&](ElementId id) { return changed.count(id) != 0; });
}

// Of walls, beams and ledges, and of points.
bool hasOtherLine(const Element& before, const Element& now) {
    const auto getPoint = [](const Element& element, double place) {
        const CurveDriver* driver = element.getCurveDriver();
        const auto* point = asKindOf<const PointElement>(&element);
        return driver && driver->getCurve() ? driver->getCurve()->getPoint(place)
               : point                      ? point->getPosition()
                                            : XYZ();
    };
    return std::ranges::any_of(std::initializer_list<double>{0.0, 0.5, 1.0}, [&](double place) {
        return !vecAlmostEqual(getPoint(before, place), getPoint(now, place));
    });
}

// What was drawn in place has a type to itself, which may change as long as there is one of it. When a type is deleted,
// all that had it get another one.
bool mayChangeAlone(const Element& before, const Element& now) {
    const ADocument& doc = *now.getDocument();
    if (asKindOf<ElementType>(&now))
        return !isInSeveralPlaces(doc, now.getGroupId());
    return before.getTypeId().isValid() && !doc.getElement(before.getTypeId());
}

void checkMembers(ADocument* doc) {
    const FormerElements changed = CommitRounds::getFormerElements(*doc);
    kvo::Set<ElementId> unlike;
    for (const auto& [id, before] : changed) {
        const Element* member = doc->getElement(id);
        const bool wasMember = before && member && before->getGroupId() == member->getGroupId();
        if (!wasMember || !isHeldByGroup(*member) || member->isInAFamily() || changed.count(member->getGroupId()) ||
            mayChangeAlone(*before, *member))
            continue;
        const bool wasLeftAlone = !wasTakenAlong(*member, changed);
        if (RegisterSettings::areOthers({*before, *member, {}, false, wasLeftAlone}) ||
            (wasLeftAlone && hasOtherLine(*before, *member)))
            unlike.insert(id);
    }
    if (!unlike.empty())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kMembersAreAlike, unlike)));
}
const RegisterCommitCheck kCheckMembers(checkMembers);

// A member that was drawn in place has been opened: what is drawn there now would be missing in the other places.
void checkOpenedMember(ADocument* doc) {
    const auto* group = doc->getElementAs<ElementGroup>(doc->getEditedGroupId());
    if (group && !group->isBeingModified() && isInSeveralPlaces(*doc, group->getId()))
        doc->postError(Owner<FailureMessage>(new FailureMessage(kMembersAreAlike, {group->getId()})));
}
const RegisterCommitCheck kCheckOpenedMember(checkOpenedMember);

}  // namespace
