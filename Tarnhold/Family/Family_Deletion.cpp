// Determines which elements a family can't exist without, and removes references to others when they are deleted.
#include "Family/FamDimConstrMgr.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>

#define A_SOURCE "Elem\\Family"

void Family::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                kvo::Set<ElementId>* referenced) const {
    for (const FamilyRef* ref : m_refs) {
        if (!ref)
            continue;
        kvo::Set<ElementId> itsParents;
        // Parents and referenced elements are collected in one set, because the loop below sorts
        // them by its own rule.
        ref->addDeletionParents(args, getDocument(), &itsParents, dependencies, &itsParents);
        for (ElementId id : itsParents) {
            // For example, if placeholder 40 is not among the contents, it becomes a parent, while
            // a level 7 reported with it is merely referenced. Without a set for referenced
            // elements, the level is dropped.
            if (id == ref->getRefId() && !containsElementId(id))
                parents->insert(id);  // a placeholder outside the family
            else if (referenced)
                referenced->insert(id);
        }
    }
    if (referenced) {
        for (ElementId id : m_outOfFamilyRefs) {
            // Members of the family are left out here, whereas the hosts below are added without
            // this test.
            if (!containsElementId(id))
                referenced->insert(id);
        }
        getAllDimDriverIds(referenced, false);
        referenced->insert(m_outOfFamilyHostIds.begin(), m_outOfFamilyHostIds.end());
        for (const GeomRef& gref : m_outOfFamilyHostGrefs)
            referenced->insert(gref.getElementId());
    }
    parents->insert(m_surrogateId);
    FamilyBase::addDeletionParents(args, parents, dependencies, referenced);
}

void Family::addDeletionParentsToDummyRef(const Element* dummy, kvo::Set<ElementId>* parents,
                                          kvo::Set<ElementId>*) const {
    const ElementId counterpart = getDummysCounterpart(dummy->getId());
    // A dummy without a valid counterpart adds no parent.
    if (counterpart.isValid())
        parents->insert(counterpart);
}

void Family::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                               ADocument* doc) {
    const bool ownsRefs = !getFamilyDocument();
    // Families placed between two levels have one type id for both, which remains until both are deleted.
    const bool areParallel = m_refs.size() == m_refTypeIds.size() && !hasLevelRefs(this);
    // Going backwards keeps the positions of the entries still to be visited. The lengths were
    // compared before the loop because it changes them: two references with one type id would
    // become one and one after the first removal, and would then look parallel.
    for (int i = m_refs.size() - 1; i >= 0; --i) {
        if (!m_refs[i] || !m_refs[i]->updateForDeletion(args, getId(), isDeleted, doc))
            continue;
        // This has to precede the removal, and is reached only if the reference really goes.
        doc->preTouchElement(this);
        m_refs.removeAt(i);
        if (ownsRefs && areParallel)
            m_refTypeIds.removeAt(i);
        if (ownsRefs && m_refs.empty())
            m_bHasAnyDummyRefs = false;
    }
    // The second argument gets the element id from an entry, so lists of ids and of geometry
    // references can share the loop. Erasing already yields the next entry, so the iterator is
    // advanced only past entries that stay.
    auto forget = [&](auto& ids, const auto& elementOf) {
        for (auto entry = ids.begin(); entry != ids.end();) {
            if (!isDeleted(elementOf(*entry))) {
                ++entry;
                continue;
            }
            doc->preTouchElement(this);
            entry = ids.erase(entry);
        }
    };
    const auto itself = [](ElementId id) { return id; };
    forget(m_outOfFamilyRefs, itself);
    forget(m_outOfFamilyHostIds, itself);
    forget(m_outOfFamilyHostGrefs, [](const GeomRef& gref) { return gref.getElementId(); });
    if (m_oFamDimConstrMgr)
        m_oFamDimConstrMgr->removeIdsFromDimDriver(isDeleted);
    const Arr<ElementId> members = getContents().getIds();
    if (isParametric() && std::any_of(members.begin(), members.end(), [&](ElementId id) { return isDeleted(id); }))
        markAtomTouched(AtomType::FamilyParametricity);  // the rest may not need parameters
    FamilyBase::updateForDeletion(args, isDeleted, doc);
}

// Collects dimensions of an in-place family that depend on a deleted element outside it. They are
// added to what the set already contains; for other families nothing is added.
void Family::getDeletableElemIdsWithRefsToOutside(const kvo::Set<ElementId>& deleted, kvo::Set<ElementId>* out) const {
    if (!isInPlace())
        return;
    if (!out) {
        A_WARN("bad call to Family::getDeletableElemIdsWithRefsToOutside");
        return;
    }
    Arr<ElementId> dummyIds;
    getDummyRefIds(&dummyIds);
    ADocument* doc = getDocument();
    auto isOutside = [&](const Atom& atom) {
        const ElementId id = atom.getElementId();
        // A dummy counts as outside even if the family contains it.
        return deleted.count(id) && (!containsElementId(id) || dummyIds.contains(id));
    };
    for (ElementId id : m_outOfFamilyRefs) {
        const auto* dimension = dummyIds.contains(id) ? nullptr : doc->getElementAs<Dimension>(id);
        // Weak dimensions matter only if they are constraints.
        if (!dimension || (dimension->isWeak() && !dimension->isConstraint()))
            continue;
        const OwnerArr<RegenStep> steps = dimension->getDetermRegenStepsPublic();
        for (RegenStep* step : steps) {
            Arr<Atom> parents;
            if (step->getAtom().getType() != AtomType::Appearance)
                step->getNonAutoFinishParents(doc, &parents);
            // Steps for the appearance leave the list empty and so never match. If a dimension 70
            // depends on member 60 and on wall 50 outside the family, deleting 50 reports 70, but
            // deleting only 60 doesn't.
            if (std::any_of(parents.begin(), parents.end(), isOutside))
                out->insert(id);
        }
    }
}
