/*
 * Sorts a document's own types and families by whether anything refers to them, using the element
 * dependencies. The constructor does all the work, and its order matters: it first takes each
 * candidate family as unused, then strikes out a family when one of its types proves to be used,
 * and collects the unused types. keepLastOfEachClass needs the finished type set to pick those
 * that must stay. The results don't follow later changes of the document.
 */
#include "TovelDB/Project/PurgeUnusedUtility.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementRecord.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/SlaveTrackerCell.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>

namespace {

bool isSlaveOf(const ElementType& type, ElementId masterId) {
    kvo::Set<ElementId> masters;
    type.getAllMasterIds(&masters);
    return type.isASlave() && masters.count(masterId);
}

class Usage {
public:
    // Brings the dependencies up to date once and keeps a reference to them, so one Usage serves
    // the whole search.
    explicit Usage(const ADocument* doc)
        : m_doc(doc), m_dependencies(ElemDepFunctions::updateAndGetElementDependencies(doc)) {}

    bool isUsed(const ElementType& type) const { return isUsed(type.getId(), type.getId()); }

private:
    // Whether anything refers to the type, except its family and trackers. Slave types only count if they are used
    // themselves.
    bool isUsed(ElementId id, ElementId masterId) const {
        const auto uses = [&](ElementId childId) {
            const Element* child = childId == id ? nullptr : m_doc->getElement(childId);
            if (!child || asKindOf<const FamilyBase>(child) || child->getCells().getUniqueCell<SlaveTrackerCell>())
                return false;
            const auto* type = asKindOf<const ElementType>(child);
            // A slave counts only if it has a user of its own. With type 10, its slave 11 and a
            // wall 12 that refers to 11, isUsed(10, 10) meets 11, calls isUsed(11, 10), finds 12
            // and returns true. In that second call id differs from masterId, so further slaves of
            // 10 don't count and the recursion ends there.
            return !type || !isSlaveOf(*type, masterId) || (id == masterId && isUsed(childId, masterId));
        };
        return m_dependencies.isAnyChild(id, uses);
    }

    const ADocument* m_doc;
    const ElementDependencies& m_dependencies;
};

}  // namespace

PurgeUnusedUtility::PurgeUnusedUtility(const ADocument* doc) : m_doc(doc) {
    const Usage usage(doc);
    const ElementId owner = doc->getOwnerFamilyId();
    const auto isOwn = [&](ElementId id) { return !ElementRecord(doc, doc->getElement(id)).isFromNonOwnerFamily_(); };
    // Rebar uses the shape of a family, but none of its types.
    const auto hasBars = [&](ElementId familyId) {
        const auto* family = doc->getElementAs<FamilyBase>(familyId);
        const auto* shape =
            family && family->isRebarShape() ? doc->getElementAs<ElementType>(family->getOwnerSymbolId()) : nullptr;
        return shape && usage.isUsed(*shape);
    };
    // Must come before the loop over the types, which erases the families in use.
    for (ElementId id : doc->getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
        if (id != owner && isOwn(id) && !hasBars(id))
            m_families.insert(id);
    for (ElementId id : doc->getElementTable().getIds(ElementType::s_GetARunTimeClass())) {
        const auto* type = doc->getElementAs<ElementType>(id);
        const ElementId familyId = type->getSymbolFamilyId();
        if (type->isASlave() || type->getPurging() == ElementType::Purging::Never || !isOwn(id) ||
            (familyId.isValid() && (familyId == owner || hasBars(familyId))))
            continue;
        if (usage.isUsed(*type))
            m_families.erase(familyId);
        else
            m_types.insert(id);
    }
    keepLastOfEachClass();
}

void PurgeUnusedUtility::keepLastOfEachClass() {
    kvo::Map<const ARuntimeClass*, ElementId> candidates;
    for (ElementId id : m_types) {
        const auto* type = m_doc->getElementAs<ElementType>(id);
        if (type->getPurging() == ElementType::Purging::ButTheLast)
            candidates[type->getRuntimeClass()] = id;
    }
    for (const auto& [typeClass, candidate] : candidates) {
        const auto ids = m_doc->getElementTable().getIds(typeClass);
        // If all three types of such a class are unused, one has to stay; if one of them is used,
        // none has to. The candidate remains in m_types too, so whoever deletes those types must
        // leave out m_toStay.
        if (std::all_of(ids.begin(), ids.end(), [&](ElementId id) { return m_types.count(id); }))
            m_toStay.insert(candidate);
    }
}
