/*
 * Decides whether two member lists describe the same assembly and which transforms map one onto
 * the other. Both lists are sorted by compatibility and compared position by position, which
 * rejects unequal lists early. Then each member narrows the caller's range to the transforms that
 * take it onto some member of the second list.
 */
#include "TovelDB/Assemblies/AssemblyMatching.h"

#include "Formex/TrfRange.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"

#include <algorithm>
#include <vector>

A_CLASS_DEF(AssemblyComponentDescriptor, AObject, A_ABSTRACT)
A_FIELDS(AssemblyComponentDescriptor, 1)

AssemblyComponentDescriptor::~AssemblyComponentDescriptor() = default;

namespace {

using Members = std::vector<const AssemblyComponentDescriptor*>;

Members sortMembers(const OwnerArr<AssemblyComponentDescriptor>& members) {
    Members sorted(members.begin(), members.end());
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const auto* a, const auto* b) { return a->isLessForCompatibilityOrdering(*b); });
    return sorted;
}

bool canBeSame(const AssemblyComponentDescriptor& a, const AssemblyComponentDescriptor& b) {
    return !a.isLessForCompatibilityOrdering(b) && !b.isLessForCompatibilityOrdering(a);
}

}  // namespace

bool matchAssemblyMembers(const OwnerArr<AssemblyComponentDescriptor>& first,
                          const OwnerArr<AssemblyComponentDescriptor>& second, TrfRange* range,
                          Owner<AssemblyMemberDifference>* difference) {
    const Members members = sortMembers(first), others = sortMembers(second);
    // Unequal counts fail without filling in the difference. Two empty lists match and leave the
    // range as it was.
    if (members.size() != others.size())
        return false;
    for (size_t i = 0; i < members.size(); ++i)
        if (!canBeSame(*members[i], *others[i])) {
            TrfRange anywhere;
            // Compares data only, with a throwaway range, just to tell the caller the difference.
            members[i]->compareAndShrinkTrfRange(*others[i], anywhere, true, false, nullptr, difference);
            return false;
        }
    // Each member may match several others. The transforms that remain possible for all members are those of the
    // assembly.
    for (size_t i = 0; i < members.size(); ++i) {
        // Collects the union over all candidates. If a member fits one place by move A and another
        // by move B, both stay until a later member rules one out.
        TrfRange ofMember(range->getTolerance());
        ofMember.setEmpty();
        for (const AssemblyComponentDescriptor* other : others) {
            TrfRange moves = *range;
            if (canBeSame(*members[i], *other) &&
                members[i]->compareAndShrinkTrfRange(*other, moves, true, true, nullptr, difference))
                ofMember.add(moves);
        }
        *range = ofMember;
        if (range->isEmpty())
            return false;
    }
    // Candidates that failed along the way may have left a difference behind.
    if (difference)
        difference->reset();
    return true;
}
