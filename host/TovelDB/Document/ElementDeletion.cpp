// Deletion has three stages: find everything that depends on the deleted elements, let the surviving elements update
// their references, then remove the elements from the document.
#include "TovelDB/Document/ElementDeletion.h"

#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/LostParts.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

namespace {

// Holds a reference to the set, not a copy, so the set must outlive every updateForDeletion() call
// that gets this object.
class IsDeleted : public kvo::Closure1<ElementId, bool> {
public:
    explicit IsDeleted(const kvo::Set<ElementId>& going) : m_going(going) {}
    bool operator()(ElementId id) const override { return m_going.count(id) != 0; }

private:
    const kvo::Set<ElementId>& m_going;
};

constexpr FailureDefinitionId kPartsLost{"5B0C7D1E-93A4-4E0B-8D5E-2C61F7A9B384"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kPartsLost, FailureSeverity::Warning, {"String_TovelDB_PartsLost", 60605});

// The choosers can be types or other elements. A type is replaced by its remaining instances, so
// three instances of one type count as 3 in the message, not 1.
void warnAboutLostParts(ADocument* doc, const kvo::Set<ElementId>& choosers, const kvo::Set<ElementId>& going) {
    kvo::Set<ElementId> components;
    for (ElementId id : choosers) {
        if (!asKindOf<ElementType>(doc->getElement(id))) {
            components.insert(id);
            continue;
        }
        // Children can depend on a type for other reasons, so only those that have it as their own
        // type count. Those about to be deleted are left out because the warning couldn't show
        // them afterwards.
        for (ElementId user : ElemDepFunctions::getChildren(doc, id))
            if (const Element* element = doc->getElement(user);
                element && element->getTypeId() == id && !going.count(user))
                components.insert(user);
    }
    if (components.empty())
        return;
    Owner<FailureMessage> warning(new FailureMessage(kPartsLost));
    warning->setMessageString(AString::format("%d", int(components.size())));
    warning->setRefsToShow(components);
    doc->postFailure(std::move(warning));
}

}  // namespace

// Grows the visited set until no parent adds anything new. The order of the visits doesn't matter,
// because weighted children are tested again for each of their parents that is visited.
kvo::Set<ElementId> ElementDeletion::getAllToDelete(const Arr<ElementId>& ids) const {
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(m_doc);
    // An id may still have dependants although its element is long gone, for instance in a damaged document.
    kvo::Set<ElementId> visited;
    std::vector<ElementId> toVisit;
    // An id is queued only the first time it is seen, so the search ends even if elements depend
    // on each other in a circle.
    auto add = [&](ElementId id) {
        if (id.getInt() >= 0 && visited.insert(id).second)
            toVisit.push_back(id);
    };
    // Parents that were deleted earlier count, too.
    auto losesTooMuch = [&](ElementId child) {
        // One set that reaches its threshold is enough. With three parents of weight 1 and a
        // threshold of 2, losing one parent gives 1 and the child stays; losing a second gives 2
        // and the child goes.
        for (const DependencySets::DependencySet& set : dependencies.getDependencySets(child)) {
            int lost = 0;
            for (const auto& [parent, weight] : set.weights)
                if (parent.getInt() >= 0 && (visited.count(parent) || !m_doc->getElement(parent)))
                    lost += weight;
            if (lost >= set.threshold)
                return true;
        }
        return false;
    };

    for (ElementId id : ids)
        add(id);
    while (!toVisit.empty()) {
        const ElementId parent = toVisit.back();
        toVisit.pop_back();
        for (ElementId child : dependencies.getTotalChildren(parent))
            add(child);
        // A family takes along only those members that name it as their family; others in its
        // contents stay.
        if (const auto* family = m_doc->getElementAs<FamilyBase>(parent))
            for (const auto& [member, index] : family->getContents())
                if (const Element* element = m_doc->getElement(member); element && element->getFamilyId() == parent)
                    add(member);
        for (ElementId child : dependencies.getWeightedChildren(parent))
            if (losesTooMuch(child))
                add(child);
    }
    // Ids without an element were needed to find their dependants but are dropped here, since
    // exec() dereferences the element of every id in the result.
    kvo::Set<ElementId> going;
    for (ElementId id : visited)
        if (m_doc->getElement(id))
            going.insert(id);
    return going;
}

// Finding nothing to delete counts as success. The ids are added to the deleted set, which isn't
// cleared first.
Err ElementDeletion::exec(const Arr<ElementId>& ids, kvo::Set<ElementId>* deleted) {
    const kvo::Set<ElementId> going = getAllToDelete(ids);
    if (going.empty())
        return Err_Success;
    // A single element that isn't transient makes the check necessary. It comes before the first
    // change to the document.
    if (!std::all_of(going.begin(), going.end(), [&](ElementId id) { return m_doc->getElement(id)->isTransient(); }))
        m_doc->getTransactions().checkMayWrite();
    // Both lists are collected while the elements still exist, but are used only after the
    // removal.
    const std::vector<GUIDvalue> contentDocs = findOwnContentDocs(*m_doc, going);
    const std::vector<AString> incomplete = findFamiliesThatLoseParts(*m_doc, going);
    updateSurvivors(going);
    // In reverse order, so that elements can still access those they were created from.
    for (auto id = going.rbegin(); id != going.rend(); ++id)
        m_doc->removeElement_(*id);
    m_doc->getAppInfos()->onElementDeletion(Arr<ElementId>(going.begin(), going.end()));
    dropUnnamedContentDocs(m_doc, contentDocs);
    m_doc->getDocWarnings()->removeOutdated();
    postLostPartsWarning(m_doc, incomplete);
    if (deleted)
        deleted->insert(going.begin(), going.end());
    return Err_Success;
}

// Needs up-to-date dependencies, which getAllToDelete() has provided in exec(). Total children
// aren't collected because they are being deleted themselves, whereas weighted children may
// survive if their threshold wasn't reached.
void ElementDeletion::updateSurvivors(const kvo::Set<ElementId>& going) {
    const ElementDependencies& dependencies = ElemDepFunctions::getElementDependenciesNoUpdate(m_doc);
    kvo::Set<ElementId> survivors;
    for (ElementId id : going) {
        for (ElementId child : dependencies.getPartialChildren(id))
            survivors.insert(child);
        for (ElementId child : dependencies.getWeightedChildren(id))
            survivors.insert(child);
    }
    const IsDeleted isDeleted(going);
    // Shared by all survivors, so that the parts they lose end up in one warning.
    UpdateForDeletionArgs args;
    // The set holds each survivor once, so an element that refers to several deleted ones is
    // updated a single time.
    for (ElementId id : survivors)
        if (!going.count(id))
            if (Element* element = m_doc->getElement(id))
                element->updateForDeletion(&args, isDeleted, m_doc);
    warnAboutLostParts(m_doc, args.getElementsLosingParts(), going);
}
