/*
 * Builds debug text about elements and families. The structure printout walks nested families
 * depth first, and one set of printed ids is shared by the whole walk.
 */
#include "TovelDB/Families/FamilyBaseUtils.h"

#include "Ostrel/ADumpContext.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/SeparatedFamilies.h"

AString dbgElementAndMembershipInfoStrForVQTS(const Element* element) {
    if (!element)
        return "<NULL>";  // upgrades also report missing elements
    return AString::format("%d %s, family %d", element->getId().getInt(), element->debugGetClassName(),
                           element->getFamilyId().getInt());
}

namespace {

void print(const FamilyBase& family, kvo::Set<ElementId>* printed, ADumpContext& out) {
    const Arr<ElementId> members = family.getContents().getIds();
    // The count covers all members, but only nested families get lines of their own: 12 members
    // with 2 families give "12 members" and two indented entries.
    out.printf("%s, %d members\n", dbgFamilyInfoStrForVQTS(&family).c_str(), members.size());
    // A family met again gets its heading but no expansion, which also ends the recursion if
    // families contain each other.
    if (!printed->insert(family.getId()).second)
        return;
    const ADumpContext::Indent indent = out.addIndent(3);
    for (ElementId id : members)
        if (const auto* nested = family.getDocument()->getElementAs<FamilyBase>(id))
            print(*nested, printed, out);
}

}  // namespace

void FamilyBaseUtils::printFamilyStructure(const ADocument* doc, const kvo::Set<ElementId>& familyIds,
                                           ADumpContext& out) {
    kvo::Set<ElementId> printed;
    // A family already printed inside an earlier one isn't repeated at the top level.
    for (ElementId id : familyIds)
        if (const auto* family = doc->getElementAs<FamilyBase>(id); family && !printed.count(id))
            print(*family, &printed, out);
}
