/*
 * Selects the structural members among the changed elements and passes them to the family module
 * in a fixed order. Ends are joined to members nearby first, then new curve joins are cleaned up,
 * and finally two passes collect and apply join cleanups and slanted column updates. If the module
 * isn't available, nothing is joined.
 */
#include "Kernova/Curves/StructuralJoins.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/StructChangedElems.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/Outline.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"

namespace {

constexpr double Reach = 1.250000001;  // distance between boxes, in feet

class StructureJoiner {
public:
    StructureJoiner(ADocument* doc, DLLAccess_Tarnhold* module, const Arr<ElementId>& changed)
        : m_doc(doc), m_module(module) {
        // Ids without an element are dropped here, so the methods below use the elements of
        // m_changed without a null check.
        for (ElementId id : changed)
            if (const Element* element = doc->getElement(id); element && isStructuralMember(*element))
                m_changed.insert(id);
    }

    void join(const Arr<CDAutoJoin>& joins) {
        joinEndsToTargets();
        for (const CDAutoJoin& join : joins)
            cleanUpNewJoin(join);
        using Module = DLLAccess_Tarnhold;
        // The second pass collects its requests after the first has been applied, so it sees the
        // cleaned-up joins.
        updateJoins(&Module::collectJoinCleanupAutoJoins, &Module::applyJoinCleanupAutoJoins);
        updateJoins(&Module::getColumnJoinInfos, &Module::updateSlantedColumnJoinGStepsForDriver);
    }

private:
    void findNear(ElementId id, kvo::Set<ElementId>* ids) const {
        // The box is enlarged by the reach on behalf of both elements; the member itself and
        // neighbours that aren't structural are left out.
        Outline box = DocumentJoinHandler::getBox(*m_doc->getElement(id));
        box.addMargin_(Reach);
        kvo::Set<ElementId> near;
        DocumentJoinHandler::get(m_doc)->findNear(box, &near);
        for (ElementId other : near)
            if (other != id && isStructuralMember(*m_doc->getElement(other)))
                ids->insert(other);
    }
    // Keeps the members that have a curve. Foundations and other members without one can be
    // targets but not framing.
    StructChangedElems getFraming(const kvo::Set<ElementId>& ids) const {
        Arr<Element*> framing;
        for (ElementId id : ids)
            if (Element* element = m_doc->getElement(id); element->getCurveDriver())
                framing.push_back(element);
        return StructChangedElems(framing);
    }

    // A changed member is joined to everything near it. Near a changed target, unchanged framing is joined, too.
    void joinEndsToTargets() {
        // Take a changed beam next to an unchanged column and an unchanged beam. All three become
        // targets. The changed beam is joined to all framing found, the other two only to the
        // changed beam, so unchanged members aren't joined to each other again. A changed member
        // without a curve adds its neighbours to the framing, but not to the targets.
        kvo::Set<ElementId> targets = m_changed, framing = m_changed;
        for (ElementId id : m_changed) {
            kvo::Set<ElementId> near;
            findNear(id, &near);
            framing.insert(near.begin(), near.end());
            if (m_doc->getElement(id)->getCurveDriver())
                targets.insert(near.begin(), near.end());
        }
        StructChangedElems changedFraming = getFraming(m_changed), allFraming = getFraming(framing);
        for (ElementId id : targets) {
            bool changed = false;
            // Each target starts with an empty set of joined ends, and neither result is used
            // afterwards.
            kvo::Set<EndInfo> joinedEnds;
            m_module->joinStructuralEnd(m_doc, ElemRecAccess(m_doc, id),
                                        m_changed.count(id) ? allFraming : changedFraming, &changed, &joinedEnds,
                                        nullptr);
        }
    }

    // Ends that have been attached to a column in the meantime have left their join.
    void cleanUpNewJoin(const CDAutoJoin& join) {
        EndInfo member = join.getFirst(), other = join.getSecond();
        Element* element = m_doc->getElement(member.getElementId());
        if (!element->getCurveDriver()->isAttachedAtEndTo(member.getEnd(), other.getElementId()))
            return;
        // The cleanup is requested for the structural side of the join. If only the second member
        // is structural, the two change places; if neither is, nothing happens.
        if (!isStructuralMember(*element)) {
            std::swap(member, other);
            element = m_doc->getElement(member.getElementId());
        }
        bool changed = false;
        if (isStructuralMember(*element))
            m_module->updateJoinCleanupAtEnd(m_doc, element, member.getEnd(), other.getElementId(), other.getEnd(),
                                             &changed);
    }

    // All requests are gathered before a single call applies them, so collecting for one member
    // isn't affected by changes made for another.
    template <class Collect, class Apply>
    void updateJoins(Collect collect, Apply apply) {
        Arr<CDAutoJoin> requests;
        for (ElementId id : m_changed)
            if (Element* element = m_doc->getElement(id); element->getCurveDriver())
                (m_module->*collect)(m_doc, element, &requests);
        bool changed = false;
        if (!requests.empty())
            (m_module->*apply)(m_doc, requests, nullptr, &changed);
    }

    ADocument* m_doc;
    DLLAccess_Tarnhold* m_module;
    kvo::Set<ElementId> m_changed;
};

}  // namespace

// A truss counts if it has a curve. For the other categories the category alone isn't enough: the
// element must also be an instance.
bool isStructuralMember(const Element& element) {
    const ElementId category = element.getCategoryId();
    if (category == OST_Truss && element.getCurveDriver())
        return true;
    return (category == OST_StructuralFraming || category == OST_StructuralColumns ||
            category == OST_StructuralFoundation) &&
           asKindOf<InsertableInst>(&element);
}

void joinStructure(ADocument* doc, const Arr<ElementId>& changed, const Arr<CDAutoJoin>& joins) {
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        StructureJoiner(doc, module, changed).join(joins);
}
