// Decides which members of an in-place family are copied with it, and repairs the types of copied
// instances. The references of the family's instance that are not copied yield the first members
// to stay behind, and `StayingMembers` spreads this to everything that depends on them.
// `addInplaceFamilyMembersToCopy` adds the rest to the ids, and `Family::addCopyChildren` combines
// them with the children from the base class. The repair at the end is registered during static
// initialization and is given the finished copies.
#define A_SOURCE "Elem\\Family"
#include "Copying/InPlaceMembers.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Transactions/PostedWarningElem.h"
#include "Types/FamilySymbol.h"

#include <unordered_map>
#include <unordered_set>

namespace {

using IdSet = kvo::Set<ElementId>;
using NumberSet = std::unordered_set<int>;  // of ids, where the order doesn't matter

// Members that aren't copied keep everything that can't exist without them; the rest can be copied. Each member is
// queried once, and checked again whenever one of its dependencies is lost.
class StayingMembers {
public:
    StayingMembers(const Family& family, const IdSet& copied) : m_family(family), m_copied(copied) {}

    // Good for one call only, because the sets and links pile up in the object, which also owns
    // the returned set. The seeds must be marked before the members are entered: `enter` records
    // links to an id outside the family only if it already stays.
    const NumberSet& find(const IdSet& seeds) {
        m_totalChildren.reserve(m_family.getContents().size());
        m_staying.reserve(m_family.getContents().size());
        for (ElementId id : seeds)
            leave(id);
        for (const auto& [id, index] : m_family.getContents())
            if (const Element* member = m_family.getDocument()->getElement(id))
                enter(*member);
            else
                A_WARN("Bad element id");
        // An id is put on the stack only when it is first marked, so the loop ends even if members
        // depend on each other in a circle.
        while (!m_toSpread.empty()) {
            const int id = m_toSpread.back();
            m_toSpread.pop_back();
            if (const auto children = m_totalChildren.find(id); children != m_totalChildren.end())
                for (int child : children->second)
                    leave(ElementId(child));
            if (const auto weights = m_weightedIn.find(id); weights != m_weightedIn.end())
                for (const auto& [set, weight] : weights->second)
                    lose(m_sets[set], weight);
        }
        return m_staying;
    }

private:
    struct Set {
        ElementId member;
        unsigned left;  // losses until the member can no longer exist
    };

    void leave(ElementId id) {
        if (m_staying.insert(id.getInt()).second)
            m_toSpread.push_back(id.getInt());
    }
    // With a threshold of 2 and two dependencies of weight 1, the first loss leaves 1 and the
    // member can still be copied; the second leaves 0 and it stays. A weight above the remainder
    // gives 0 too, where an unsigned subtraction would wrap around to a huge number.
    void lose(Set& set, unsigned weight) {
        set.left = weight < set.left ? set.left - weight : 0;
        if (set.left == 0)
            leave(set.member);
    }

    // Records the links from parents to this member, so that a later loss finds it without another
    // query. Parents outside the family that don't stay are ignored here.
    void enter(const Element& member) {
        IdSet parents;
        DependencySets dependencies;
        member.addDeletionParentsToSets(nullptr, &parents, &dependencies, nullptr);
        for (ElementId id : parents)
            if (m_family.containsElementId(id) || m_staying.count(id.getInt()))
                m_totalChildren[id.getInt()].push_back(member.getId().getInt());
        for (const DependencySets::DependencySet& set : dependencies.getSets()) {
            const int index = int(m_sets.size());
            // The links store an index and not a pointer, because the vector may move its elements
            // while it grows.
            m_sets.push_back({member.getId(), unsigned(set.threshold)});
            // A dependency in the family may still be lost, so it is linked. One outside is
            // decided at once: if it is copied nothing is lost, otherwise its weight is subtracted
            // now.
            for (const auto& [id, weight] : set.weights)
                if (m_staying.count(id.getInt()) || m_family.containsElementId(id))
                    m_weightedIn[id.getInt()].push_back({index, unsigned(weight)});
                else if (!m_copied.count(id))
                    lose(m_sets[index], unsigned(weight));
            if (set.threshold == 0)
                leave(member.getId());
        }
    }

    const Family& m_family;
    const IdSet& m_copied;
    NumberSet m_staying;
    std::vector<int> m_toSpread;
    std::vector<Set> m_sets;
    std::unordered_map<int, std::vector<int>> m_totalChildren;
    std::unordered_map<int, std::vector<std::pair<int, unsigned>>> m_weightedIn;
};

// Null for an ad hoc family and, with a warning, if the type has no instance. The caller then has
// no references to start from.
const FamilyInstance* findOwnerInstance(const Family& family) {
    const ADocument* doc = family.getDocument();
    const auto* type = family.isAdHoc() ? nullptr : doc->getElementAs<const FamilySymbol>(family.getOwnerSymbolId());
    const auto* instance = type ? doc->getElementAs<const FamilyInstance>(type->getOwnerInstanceId()) : nullptr;
    if (type && !instance)
        A_WARN("No instance for inplace family!");
    return instance;
}

}  // namespace

void addInplaceFamilyMembersToCopy(const Family& family, kvo::Set<ElementId>* ids, const kvo::Set<ElementId>& copied,
                                   bool useInstanceRefs, bool copyAll) {
    const ADocument* doc = family.getDocument();
    const FamilyInstance* instance = findOwnerInstance(family);
    IdSet placeholders;  // for elements that are not copied
    // Reference i of the instance corresponds to placeholder i of the family. With the references
    // 40 and 41, of which only 40 is copied, placeholder 1 becomes a seed and the members that
    // need it stay. The smaller count protects against lists of different lengths.
    for (int i = 0; useInstanceRefs && instance && i < std::min(instance->getNumRefIds(), family.getNumDummyRefs());
         ++i)
        if (!copied.count(instance->getRefId(i)))
            placeholders.insert(family.getDummyRefId(i));
    StayingMembers members(family, copied);
    const NumberSet& staying = members.find(placeholders);
    for (const auto& [id, index] : family.getContents())
        if (!staying.count(id.getInt()) && (copyAll || family.alwaysCopyWithInplaceFamily(id)) &&
            !doc->getElementAs<const PostedWarningElem>(id))
            ids->insert(ids->end(), id);  // contents are sorted
}

void Family::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                             const kvo::Set<ElementId>& copied) const {
    if (!isInPlace()) {
        FamilyBase::addCopyChildren(args, children, copied);
        return;
    }
    addInplaceFamilyMembersToCopy(*this, children, copied, true, true);
    kvo::Set<ElementId> others;
    // The base class doesn't know which members have to stay, so its result is collected
    // separately and members of this family are dropped from it. Otherwise they would get back in.
    FamilyBase::addCopyChildren(args, &others, copied);
    for (ElementId id : others)
        if (const Element* element = getDocument()->getElement(id); element && element->getFamilyId() != getId())
            children->insert(id);
}

// Dimensions that only measure to another family would have nothing to measure.
bool Family::alwaysCopyWithInplaceFamily(ElementId memberId) const {
    const ADocument* doc = getDocument();
    const auto* dimension = doc->getElementAs<const Dimension>(memberId);
    // Created before the null check, so it is also given null for members that are not dimensions.
    ElementEvaluator evaluator(ElementEvaluatorKind::Nested, dimension);
    if (!dimension || dimension->isLabeled(evaluator))
        return true;
    // A single reference to an element with another family id is enough to leave the dimension
    // out. References that lead to no element are ignored.
    for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
        const Ref* ref = dimension->getWitnessRef(evaluator, i);
        const GeomRef* geomRef = ref ? ref->getDefiningGeomRef() : nullptr;
        const Element* element = geomRef ? doc->getElement(geomRef->getElementId()) : nullptr;
        if (element && element->getFamilyId() != getId())
            return false;
    }
    return true;
}

void Family::getMoveRestrictionsWithIds(Matrix* basis, const PickPredicate& accepts) const {
    if (!isInPlace())
        return;
    if (const auto* type = getDocument()->getElementAs<const FamilySymbol>(getOwnerSymbolId()))
        type->getMoveRestrictionsWithIds(basis, accepts);
    else
        A_WARN("No symbol");
}

// A mirrored component uses a slave of its family. Its copy has its own family and gets a type there.
static void useTypesOfOwnFamily(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies) {
        auto* copy = doc->getElementAs<FamilyInstance>(id);
        const FamilySymbol* shown = copy ? copy->getComputedSymbol() : nullptr;
        const FamilySymbol* own = copy ? copy->getMasterFamilySymbol() : nullptr;
        // Nothing to do if the type shown already belongs to the instance's own family, which is
        // the case for components that are not mirrored.
        if (!shown || !own || shown->getSymbolFamilyId() == own->getSymbolFamilyId())
            continue;
        copy->getInstanceInfoForWrite().setSymbolId(own->getId());
        copy->markAtomTouched(AtomType::TypeChoice);
    }
}
// Nothing refers to this object, but its constructor registers the function, which has no other
// caller here.
static const RegisterCopyRepair kUseTypesOfOwnFamily(useTypesOfOwnFamily);
