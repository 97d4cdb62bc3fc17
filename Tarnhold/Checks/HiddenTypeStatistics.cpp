// Sorts the computed types of a document by master and by equal values, and prints how many of
// them are duplicates or unused. All types are collected while a Statistics object is constructed,
// and dumpFamSymStats then reads the finished lists and prints them. Every group is created with
// one type in it, and both the comparison of new types and the counting rely on this.
#define A_SOURCE "Elem\\FamDebugDB"
#include "Checks/HiddenTypeStatistics.h"

#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "Types/FamilySymbol.h"
#include "Types/HiddenTypes.h"

#include <algorithm>
#include <vector>

namespace {

using Group = std::vector<const FamilySymbol*>;  // types with equal values

// Filled completely by the constructor and constant in the report. It holds plain pointers to
// types of the document, so it must not outlive them.
struct Statistics {
    // The number of groups of a master is its number of distinct types; the sum of their sizes is
    // its number of types.
    kvo::Map<ElementId, std::vector<Group>> byMaster;
    std::vector<const FamilySymbol*> unused;

    explicit Statistics(ADocument* doc) {
        FilteredElementCollector types(doc);
        // Slaves have to be let into the search explicitly, because the loop below keeps nothing
        // else.
        types.ofClass(FamilySymbol::s_GetARunTimeClass()).allowSlaveSymbols_().allowUnplacedGroupMembers_();
        for (ElementId id : types.getIds())
            if (const auto* type = doc->getElementAs<FamilySymbol>(id); type && type->isASlave())
                add(*type);
    }

private:
    // Compares the type with the first member of each group only. That is enough as long as
    // equivalence is transitive, since the others joined by matching that member.
    void add(const FamilySymbol& type) {
        std::vector<Group>& groups = byMaster[type.getMasterSymbolId()];
        const auto same = std::find_if(groups.rbegin(), groups.rend(),
                                       [&](const Group& group) { return group[0]->dbgIsEquivalent(&type); });
        if (same == groups.rend())
            groups.push_back({&type});
        else
            same->push_back(&type);
        // Independent of the grouping: a type can be a duplicate and unused at once.
        if (!isHiddenTypeInUse(type))
            unused.push_back(&type);
    }
};

int countTypes(const std::vector<Group>& groups) {
    int count = 0;
    for (const Group& group : groups)
        count += static_cast<int>(group.size());
    return count;
}

void printRedundant(const std::vector<Group>& groups, ADumpContext& out) {
    const ADumpContext::Indent title = out.addIndent(3);
    out.printf("REDUNDAND GROUPS:\n");
    const ADumpContext::Indent line = out.addIndent(3);
    // Newest group first. Groups of one type have no duplicates and are left out.
    for (auto group = groups.rbegin(); group != groups.rend(); ++group)
        for (const FamilySymbol* type : *group)
            if (group->size() > 1)
                out.printf("%d  ", type->getId().getInt());
    out.printf("\n");
}

}  // namespace

void dumpFamSymStats(ADocument* doc) {
    const Statistics statistics(doc);
    ADumpContext& out = dbgOut(true, true);
    out.printf("--- Slave Symbol Stats ---\n");
    int numTypes = 0, numUnique = 0;
    for (const auto& [masterId, groups] : statistics.byMaster) {
        const auto* master = doc->getElementAs<FamilySymbol>(masterId);
        if (!master) {
            A_WARN("No master");
            continue;
        }
        // With groups of 3, 1 and 1 types, count is 5 and unique is 3, so the groups with
        // duplicates are listed.
        const int count = countTypes(groups), unique = static_cast<int>(groups.size());
        numTypes += count;
        numUnique += unique;
        out.printf("Master Symbol: %s [%d] has %d slaves ", master->getFullName().c_str(), masterId.getInt(), count);
        if (count == unique) {
            out.printf(" and all are unique.\n");
            continue;
        }
        out.printf(", but only %d are unique!\n", unique);
        printRedundant(groups, out);
    }
    out.printf("--------\nAll in all there are %u masters with %d slaves",
               static_cast<unsigned>(statistics.byMaster.size()), numTypes);
    // No group is empty, so the sums are equal only if each counted group has exactly one type.
    if (numTypes == numUnique)
        out.printf(" and no redundancies.\n");
    else
        out.printf(", but only %d slaves are need.\n", numUnique);
    out.printf("\n-------- Number of childless/unused Slave FamSyms: %d\n", static_cast<int>(statistics.unused.size()));
    // The first id is printed without a comma, so ids 12 and 15 give "12,15".
    for (std::size_t i = 0; i < statistics.unused.size(); ++i)
        out.printf(i ? ",%d" : "%d", statistics.unused[i]->getId().getInt());
    if (!statistics.unused.empty())
        out.printf("\n");
    for (const FamilySymbol* type : statistics.unused)
        out.printf("%s\n", createElemBasicDebugInfoString(type, true).c_str());
    out.Flush();
}
