/*
 * Works out which remaining families contain components of shared types that are about to be
 * deleted, and posts a warning with their names. The ids being deleted are first reduced to shared
 * types, and each family is then searched for placed components of them. Where to search depends
 * on whether the family has a content document record. Finding and posting are separate, so the
 * caller can look at the names before it warns.
 */
#include "TovelDB/Families/LostParts.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

namespace {

constexpr FailureDefinitionId kFamiliesLoseParts{"B4E19C52-6D07-4F3A-A1C8-7E0D25F96B13"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kFamiliesLoseParts, FailureSeverity::Warning, {"String_TovelDB_FamiliesLoseParts", 60607});

// Whether anything other than a type uses the element.
bool isPlaced(const ADocument& doc, ElementId id, ElementId familyId = ElementId()) {
    // Types and families that depend on the element don't count as placing it. With a valid
    // `familyId`, only users owned by that family count.
    const auto users = ElemDepFunctions::getChildren(&doc, id);
    return std::ranges::any_of(users, [&](ElementId user) {
        const Element* element = doc.getElement(user);
        return element && !asKindOf<const ElementType>(element) && !asKindOf<const FamilyBase>(element) &&
               (!familyId.isValid() || element->getFamilyId() == familyId);
    });
}

// Ids that aren't types, slave types and types without a shared family are dropped.
std::vector<ElementId> findSharedTypes(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    std::vector<ElementId> types;
    for (ElementId id : ids)
        if (const auto* type = doc.getElementAs<ElementType>(id);
            type && !type->isASlave() && type->getSymbolFamilyBase() && type->getSymbolFamilyBase()->isShared())
            types.push_back(id);
    return types;
}

}  // namespace

std::vector<AString> findFamiliesThatLoseParts(const ADocument& doc, const kvo::Set<ElementId>& going) {
    std::vector<AString> names;
    const std::vector<ElementId> types = findSharedTypes(doc, going);
    if (types.empty())
        return names;
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* family = doc.getElementAs<FamilyBase>(id);
        const FamilyDocument* record = family->getFamilyDocument();
        // Stays null for a family without a record, whose components are looked for in `doc`
        // itself.
        const ADocument* content =
            record ? FamilyDocument::getSmallDocCached(record->getSmallDocConstAccessor(&doc)) : nullptr;
        const auto loses = [&](ElementId type) {
            // The document's owner family is skipped here; for the others, only components that
            // belong to this family count.
            if (!record)
                return id != doc.getOwnerFamilyId() && isPlaced(doc, type, id);
            // Ids differ between the two documents: if the map leads from type 500 to 12, it is
            // element 12 that must be placed in the content document. A type missing from the map
            // isn't used by this family.
            const ForeignElemRef* own = kvo::find(record->getBig2SmallMap(), type);
            return own && content && isPlaced(*content, own->id());
        };
        // Families that are being deleted themselves aren't reported, and a family is named once
        // however many of its types are lost.
        if (!going.count(id) && std::ranges::any_of(types, loses))
            names.push_back(family->getName());
    }
    return names;
}

void postLostPartsWarning(ADocument* doc, const std::vector<AString>& families) {
    if (families.empty())
        return;
    AString list;
    for (const AString& name : families)
        list += (list.isEmpty() ? "\"" : ", \"") + name + "\"";
    Owner<FailureMessage> warning(new FailureMessage(kFamiliesLoseParts));
    warning->setMessageString(list);
    doc->postFailure(std::move(warning));
}
