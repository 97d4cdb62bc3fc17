/*
 * Tests a whole set of picks before it deletes their elements in one call. deletePicks settles
 * earlier calls, works out everything that would go along with the picked elements, then checks
 * each pick and finally that full set. The first refusal returns before the deletion starts.
 * setElemDeletableInFamily sets or clears the mark that the final check looks for.
 */
#include "TovelDB/Helpers/DeletePicks.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/Pick.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDeletion.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Helpers/PickPredicate.h"

#include <algorithm>
#include <utility>

namespace {

class AmongElements : public PickPredicate {
public:
    explicit AmongElements(kvo::Set<ElementId> ids) : m_ids(std::move(ids)) {}
    bool operator()(ElementId element) const override { return m_ids.count(element) > 0; }
    bool operator()(const Pick& pick) const override { return (*this)(pick.getElemId()); }

private:
    kvo::Set<ElementId> m_ids;
};

// Marks elements that users can't delete.
class KeptInFamilyCell : public Cell {
    A_CLASS(KeptInFamilyCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
};
A_CLASS_DEF(KeptInFamilyCell, Cell, A_CREATE)
A_FIELDS(KeptInFamilyCell, 1)

// An element can still be deleted together with its family.
bool isKept(const ADocument& doc, ElementId id, const kvo::Set<ElementId>& going) {
    const Element* element = doc.getElement(id);
    return element && element->getCells().getUniqueCell<KeptInFamilyCell>() && !going.count(element->getFamilyId());
}

}  // namespace

void setElemDeletableInFamily(Element* element, bool deletable) {
    // Checking the present state first keeps repeated calls from adding a second cell.
    const auto* cell = element->getCells().getUniqueCell<KeptInFamilyCell>();
    if (deletable && cell)
        element->removeCell(cell);
    else if (!deletable && !cell)
        element->addCell(new KeptInFamilyCell);
}

Err deletePicks(ADocument* doc, const Arr<Pick>& picks, AString* reason) {
    Arr<ElementId> ids;
    kvo::Set<ElementId> picked;
    for (const Pick& pick : picks)
        if (picked.insert(pick.getElemId()).second)
            ids.push_back(pick.getElemId());
    // Opened before settle(), whose regeneration asks whether holes may wait, and kept open
    // through the deletion at the end.
    const HolesMayWait waiting(doc, picked);
    EarlierCalls::settle(doc);
    // Computed after settling, because following earlier calls can change what depends on the
    // picked elements.
    const kvo::Set<ElementId> going = ElementDeletion(doc).getAllToDelete(ids);
    const AmongElements isAsked(picked), isDeleted(going);
    AString why;
    if (!reason)
        reason = &why;
    // Loops over picks instead of ids, because canDeletePick() judges the single pick and one
    // element may have several.
    for (const Pick& pick : picks) {
        const Element* element = doc->getElement(pick.getElemId());
        // With element 7 in group 20, picking 7 alone is refused unless 20 is in `going` too.
        if (element && isHeldByGroup(*element) && !isDeleted(element->getGroupId())) {
            *reason = StdMessage(ResourceId("String_TovelDB_MemberOfGroup")).getText();
            return Err_Forbidden;
        }
        if (element && DLLAccess_Replico::getInstance().restores(element, going)) {
            *reason = StdMessage(ResourceId("String_Replico_CopyFollows")).getText();
            return Err_Forbidden;
        }
        bool unused = false;
        if (element && element->canDeletePick(pick, isDeleted, isAsked, reason, doc, &unused))
            continue;
        // A pick whose element doesn't exist gives Err_InvalidInput, and no reason is written for
        // it.
        return element ? Err_Forbidden : Err_InvalidInput;
    }
    // Looks at dependents too, since deleting a picked element may take a kept one with it.
    if (std::ranges::any_of(going, [&](ElementId id) { return isKept(*doc, id, going); })) {
        *reason = StdMessage(ResourceId("String_TovelDB_FamilyNeedsIt")).getText();
        return Err_Forbidden;
    }
    return doc->deleteElementsAndChildren(ids);
}
