/*
 * Makes a copy of a cut or joined element as if the elements absent from a view had never touched
 * it. makeHostInView collects the absent elements from the cut and join steps, then either reuses
 * graphics kept for the same set or copies the element and repeats its steps from the first
 * affected list. TypeInView lends the resulting graphics to the type of an in-place component and
 * returns the old ones in its destructor.
 */
#include "Wallix/HostInView.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/KeptGraphics.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/PairBaseGStep.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "Wallix/WallEndGStep.h"

namespace {

// The elements on which the step depends: an insert, a sketch, or the walls joined to an end. Beams have the same
// length in all views.
kvo::Set<ElementId> getOthers(const Element& host, const GeomStep& step) {
    kvo::Set<ElementId> parents, others;
    if (!asKindOf<HostObj>(&host) && !asKindOf<WallCutoutGStepBase>(&step) && !asKindOf<PairBaseGStep>(&step))
        return others;
    step.addDeletionParentsGStep(nullptr, &parents, &others);
    others.insert(parents.begin(), parents.end());
    if (const auto* end = asKindOf<WallEndGStep>(&step)) {
        Arr<EndInfo> members;
        host.getCurveDriver()->getElemsAtControlJoin(end->getEnd(), &members);
        for (const EndInfo& member : members)
            others.insert(member.getElementId());
    }
    // A step may name its own host, which must not count as something that cuts it.
    others.erase(host.getId());
    return others;
}

// Whether something remains visible when the other element is missing. The hole of an insert removed from a wall has an
// infill, and a wall that ended on the side of another isn't extended when that is removed.
bool leavesTrace(const Element& host, const GeomStep& step, ElementId id) {
    // This covers two cases: a host with a cutout step gives true, and an element that isn't a
    // host gives false for every step.
    if (!asKindOf<HostObj>(&host) || asKindOf<WallCutoutGStepBase>(&step))
        return asKindOf<HostObj>(&host);
    const auto* end = asKindOf<WallEndGStep>(&step);
    bool isOnSide = false;
    return end && host.getCurveDriver()->isAttachedAtEndTo(end->getEnd(), id, nullptr, &isOnSide) && isOnSide;
}

bool isMissing(const ADocument& doc, const DBView& view, ElementId id, bool hasTrace) {
    const Element* other = doc.getElement(id);
    if (const auto* sketch = asKindOf<const Sketch>(other))
        other = doc.getElement(sketch->getUserId());
    // An id without an element counts as present, so a stale reference doesn't cause a rebuild. A
    // demolished insert is missing only where it leaves no trace: its hole stays in a HostObj but
    // closes in other elements.
    const Presence::Enum presence = other ? getPresence(view, *other) : Presence::There;
    return presence != Presence::There && !(presence == Presence::Demolished && hasTrace);
}

}  // namespace

Owner<Element> makeHostInView(const Element& host, const DBView& view) {
    const ADocument* doc = host.getDocument();
    if (!host.hasGeomSteps() || !host.getGRep())
        return nullptr;
    kvo::Set<ElementId> missing;
    // Cuts are visited before joins, so if both a door and a corner wall are missing, Join
    // overwrites Cut and the rebuild starts there.
    int firstList = GStepType::Finish;
    for (const int list : {GStepType::Cut, GStepType::Join})
        for (const GeomStep* step : host.getGeomSteps().getGList(list))
            for (const ElementId id : getOthers(host, *step))
                if (isMissing(*doc, view, id, leavesTrace(host, *step, id))) {
                    missing.insert(id);
                    firstList = list;
                }
    if (missing.empty())
        return nullptr;

    const DetachedCopyScope detached(doc);
    const auto kept = KeptGraphics::get(*host.getGRep());
    // Only an equal set matches: graphics kept without doors 5 and 7 don't serve a view that lacks
    // only door 5.
    for (const KeptGraphics::State& state : kept ? kept->states : std::vector<KeptGraphics::State>())
        if (state.without == missing) {
            Owner<Element> copy = doc->copyElement(host.getId());
            copy->setSharedGRep(state.graphics);
            return copy;
        }
    // Stores the state, so that the copy contains it.
    GeomRebuild::getStateAfter(const_cast<Element&>(host), firstList - 1);
    Owner<Element> copy = doc->copyElement_(host.getId(), [&](ElementId id) { return missing.count(id) != 0; });
    // A failed rebuild gives null, just as if nothing were missing, and no state is kept for it.
    if (!GeomRebuild::remakeCopy(*copy, firstList))
        return nullptr;
    KeptGraphics::add(*host.getGRep(), &KeptGraphics::states, {missing, copy->getSharedGRep()});
    return copy;
}

TypeInView::TypeInView(const Element& component, const DBView& view) {
    const auto* instance = asKindOf<const Instance>(&component);
    ElementType* type = instance ? instance->getSymbol() : nullptr;
    const Owner<Element> inView = type ? makeHostInView(*type, view) : nullptr;
    if (!inView)
        return;
    m_type = type;
    // The old graphics must be saved before the swap, because the type in the document itself is
    // changed. Objects for the same type must therefore end in reverse order of their creation.
    m_graphics = type->getSharedGRep();
    type->setSharedGRep(inView->getSharedGRep());
}

TypeInView::~TypeInView() {
    if (m_type)
        m_type->setSharedGRep(m_graphics);
}
