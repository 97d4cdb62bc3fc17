/*
 * Finds annotations that must move along with a set of elements. In a project, NoteSearch first
 * spreads from the moved elements over members and dependents, recording annotations on the way,
 * and filters them once the moving set is complete. In a family, only dimensions whose references
 * all move are looked for. A flag per thread, set by SuppressNoteMoves, turns both off.
 */
#include "TovelDB/Helpers/NotedElements.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>
#include <utility>
#include <vector>

static thread_local bool s_isSuppressed = false;

SuppressNoteMoves::SuppressNoteMoves() : m_before(std::exchange(s_isSuppressed, true)) {}
// Restoring the earlier value instead of false lets scopes nest: when an inner one ends, the flag
// stays true until the outer one ends.
SuppressNoteMoves::~SuppressNoteMoves() { s_isSuppressed = m_before; }

namespace {

// Starts from the moved elements and follows everything that moves with them, such as group members, inserts and
// face-based components. Collects the annotations it meets.
class NoteSearch {
public:
    NoteSearch(const ADocument* doc, const kvo::Set<ElementId>& moved) : m_doc(doc) {
        for (const ElementId id : moved)
            take(id);
    }

    kvo::Set<ElementId> execute() {
        while (!m_toVisit.empty()) {
            const ElementId id = m_toVisit.back();
            m_toVisit.pop_back();
            const Element* element = m_doc->getElement(id);
            if (const GroupHelper* group = element ? element->getGroupHelper() : nullptr) {
                kvo::Set<ElementId> members;
                group->insertMemberIds(&members);
                for (const ElementId member : members)
                    take(member);
            }
            // The callback returns false throughout, so isAnyChild serves as a loop here. A child
            // that both calls report does no harm, because the sets ignore duplicates.
            m_dependencies.isAnyChild(id, [&](ElementId child) { return visit(child, id); });
            for (const ElementId child : m_dependencies.getWeightedChildren(id))
                visit(child, id);
        }
        // This has to wait for the complete moving set: a tag on A and B may be met through A
        // before B is known to move. Annotations that are already moving are dropped, or they
        // would be moved twice.
        std::erase_if(m_notes, [this](ElementId id) { return m_moving.count(id) || !refersOnlyToMoved(id); });
        return withGroupsOfNotes();
    }

private:
    // Members of a group can't move individually, so the group moves if it contains only such annotations.
    kvo::Set<ElementId> withGroupsOfNotes() const {
        kvo::Set<ElementId> all = m_notes;
        for (const ElementId id : m_notes) {
            const Element* group = m_doc->getElement(m_doc->getElement(id)->getGroupId());
            // Climbs to the outermost group, as an inner one can't move without it.
            while (const Element* outer = group ? m_doc->getElement(group->getGroupId()) : nullptr)
                group = outer;
            // Nested groups pass because their members are in the same list and are checked
            // themselves. A group with two recorded tags is added, but one wall among them keeps
            // it out.
            if (group && std::ranges::all_of(withMembersOfGroups(m_doc, {group->getId()}), [this](ElementId member) {
                    return m_notes.count(member) || m_doc->getElement(member)->getGroupHelper();
                }))
                all.insert(group->getId());
        }
        return all;
    }
    void take(ElementId id) {
        // Queues an id only the first time, which ends the search even if elements depend on each
        // other in a circle.
        if (m_moving.insert(id).second)
            m_toVisit.push_back(id);
    }
    bool visit(ElementId id, ElementId parent) {  // always false, to visit all children
        const Element* element = m_doc->getElement(id);
        if (!element)
            return false;
        // Annotations are recorded but not queued, so nothing is reached through them. Without the
        // module, only movesAlong decides about other elements.
        if (findKind(*element))
            m_notes.insert(id);
        else if ((m_module && m_module->getHostId2Cut(element) == parent) || movesAlong(*element))
            take(id);
        return false;
    }
    // Whether it is on a face of a moved element, or on a plane on such a face.
    bool movesAlong(const Element& element) const {
        // The predicate refers to the set as it is now. An element turned down here is asked again
        // when the search reaches it from another parent.
        const PickIsMemberOfElementIdSet moved(m_moving);
        SuppressGenTrfArgs args;
        if (const auto* plane = asKindOf<SketchPlane>(&element))
            return plane->getMotion(moved, args) == SketchPlane::Motion::WithReference;
        // A suppressed transformation means that the instance follows something in the moving set;
        // the null pick stands for the whole element.
        return asKindOf<Instance>(&element) && element.getMoveHelper()->shouldSuppressGenTrf(nullptr, moved, &args);
    }
    static const RegisterNotedElements* findKind(const Element& element) {
        const auto& kinds = RegisterNotedElements::getAll();
        const auto found = std::ranges::find_if(kinds, [&](const auto* each) { return element.isKindOf(each->kind); });
        // Elements without an owner view aren't treated as annotations, even if their class is
        // registered.
        return found == kinds.end() || !element.getOwnerDBViewId().isValid() ? nullptr : *found;
    }
    bool refersOnlyToMoved(ElementId id) const {
        const Element& note = *m_doc->getElement(id);
        Arr<HostOrLinkElementId> noted;
        // The kind can't be null here, since visit records only elements that have one.
        findKind(note)->find(note, &noted);
        // The check for an empty list is needed because all_of is true for one, and an annotation
        // without references would then follow any move.
        return !noted.empty() && std::ranges::all_of(noted, [this](const HostOrLinkElementId& each) {
            return m_moving.count(each.hostId()) > 0;
        });
    }

    const ADocument* m_doc;
    DLLAccess_Tarnhold* const m_module = DLLAccess_Tarnhold::getInstance();
    // Must stay declared after `m_doc`, which its initializer uses.
    const ElementDependencies& m_dependencies = ElemDepFunctions::updateAndGetElementDependencies(m_doc);
    kvo::Set<ElementId> m_moving, m_notes;
    std::vector<ElementId> m_toVisit;
};

}  // namespace

// Otherwise, the first reference would end up on the wrong side of the second one.
static kvo::Set<ElementId> findDimensionsWithin(const ADocument& doc, const kvo::Set<ElementId>& moved) {
    // An element in a sketch also counts as moved if the user of that sketch is.
    const auto isMoved = [&](const Element* element) {
        const auto* sketch = doc.getElementAs<Sketch>(findSketchOf(element));
        return element && (moved.count(element->getId()) || (sketch && moved.count(sketch->getUserId())));
    };
    kvo::Set<ElementId> within;
    for (const ElementId id : doc.getElementTable().getIds(Dimension::s_GetARunTimeClass())) {
        const auto* dimension = doc.getElementAs<Dimension>(id);
        ElementEvaluator evaluator(dimension);
        // Skips dimensions that are moved anyway and those that belong to a sketch.
        bool areAllMoved = !moved.count(id) && !dimension->getSketchAnyId().isValid();
        for (int i = 0; areAllMoved && i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const GeomRef* ref = dimension->getWitnessRef(evaluator, i)->getDefiningGeomRef();
            // A witness without a geometric reference counts as staying, so its dimension isn't
            // included.
            areAllMoved = ref && isMoved(doc.getElement(ref->getElementId()));
        }
        if (areAllMoved)
            within.insert(id);
    }
    return within;
}

kvo::Set<ElementId> findFollowingAnnotations(const ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& trf) {
    // Tested first, so that no dependencies are fetched when there is nothing to do.
    if (s_isSuppressed || moved.empty())
        return {};
    if (doc->getOwnerFamilyBase())  // dimensions drive families, and needn't follow when everything is shifted
        return trf.isTranslation() ? kvo::Set<ElementId>() : findDimensionsWithin(*doc, moved);
    return NoteSearch(doc, moved).execute();
}
