#include "TovelDB/Helpers/DeletePicks.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDeletion.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

class AmongElements : public PickPredicate {
public:
    explicit AmongElements(kvo::Set<ElementId> ids) : m_ids(std::move(ids)) {}
    bool operator()(ElementId element) const override { return m_ids.count(element) > 0; }
    bool operator()(const Pick& pick) const override { return (*this)(pick.getElemId()); }

private:
    kvo::Set<ElementId> m_ids;
};

// Whether something else than a type stands on the element.
bool isPlaced(const ADocument& doc, ElementId id, ElementId familyId = ElementId()) {
    const auto users = ElemDepFunctions::getChildren(&doc, id);
    return std::ranges::any_of(users, [&](ElementId user) {
        const Element* element = doc.getElement(user);
        return element && !asKindOf<const ElementType>(element) && !asKindOf<const FamilyBase>(element) &&
               (!familyId.isValid() || element->getFamilyId() == familyId);
    });
}

// Families that stay, and have components of shared families in them whose types go.
std::vector<AString> findFamiliesThatLoseParts(const ADocument& doc, const kvo::Set<ElementId>& going) {
    std::vector<ElementId> types;
    for (ElementId id : going)
        if (const auto* type = doc.getElementAs<ElementType>(id);
            type && !type->isASlave() && type->getSymbolFamilyBase() && type->getSymbolFamilyBase()->isShared())
            types.push_back(id);
    std::vector<AString> names;
    for (ElementId id :
         types.empty() ? std::vector<ElementId>() : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* family = doc.getElementAs<FamilyBase>(id);
        const FamilyDocument* record = family->getFamilyDocument();
        const ADocument* content =
            record ? FamilyDocument::getSmallDocCached(record->getSmallDocConstAccessor(&doc)) : nullptr;
        const auto loses = [&](ElementId type) {
            if (!record)
                return id != doc.getOwnerFamilyId() && isPlaced(doc, type, id);
            const ForeignElemRef* own = kvo::find(record->getBig2SmallMap(), type);
            return own && content && isPlaced(*content, own->id());
        };
        if (!going.count(id) && std::ranges::any_of(types, loses))
            names.push_back(family->getName());
    }
    return names;
}

void tellOfLostParts(ADocument* doc, const std::vector<AString>& families) {
    if (families.empty())
        return;
    AString list;
    for (const AString& name : families)
        list += (list.isEmpty() ? "\"" : ", \"") + name + "\"";
    Owner<FailureMessage> warning(new FailureMessage(GeneralFailures::DocumentWarning));
    warning->setMessageString("Parts of other families go with what is deleted. These need them: " + list + ".");
    doc->postFailure(std::move(warning));
}

// Its presence says that users may not delete the element.
class KeptInFamilyCell : public Cell {
    A_CLASS(KeptInFamilyCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
};
A_CLASS_DEF(KeptInFamilyCell, Cell, A_CREATE)
A_FIELDS(KeptInFamilyCell, 1)

// Families go with all that they keep.
bool isKept(const ADocument& doc, ElementId id, const kvo::Set<ElementId>& going) {
    const Element* element = doc.getElement(id);
    return element && element->getCells().getUniqueCell<KeptInFamilyCell>() && !going.count(element->getFamilyId());
}

}  // namespace

void setElemDeletableInFamily(Element* element, bool deletable) {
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
    const kvo::Set<ElementId> going = ElementDeletion(doc).getAllThatGoes(ids);
    const AmongElements isAsked(picked), isDeleted(going);
    AString why;
    if (!reason)
        reason = &why;
    for (const Pick& pick : picks) {
        const Element* element = doc->getElement(pick.getElemId());
        if (element && isHeldByGroup(*element) && !isDeleted(element->getGroupId())) {
            *reason = "Members of a group are deleted while the group is being modified.";
            return Err_Forbidden;
        }
        bool flag = false;
        if (element && element->canDeletePick(pick, isDeleted, isAsked, reason, doc, &flag))
            continue;
        return element ? Err_Forbidden : Err_InvalidInput;
    }
    if (std::ranges::any_of(going, [&](ElementId id) { return isKept(*doc, id, going); })) {
        *reason = "The family stands on it.";
        return Err_Forbidden;
    }
    const std::vector<AString> families = findFamiliesThatLoseParts(*doc, going);
    const Err result = doc->deleteElementsAndChildren(ids);
    if (result == Err_Success)
        tellOfLostParts(doc, families);
    return result;
}
