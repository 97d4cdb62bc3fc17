// Spreads changes: each atom that joins the run is handled once per pass, and adds the steps that depend on it.
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/DeferredFollowers.h"
#include "TovelDB/Regeneration/ElementPropagationFilter.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/PropagatedAtoms.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <unordered_set>
#include <utility>

// The one bounds test covers both reads, since 12 is less than 32. From position 0, a list needs
// at least 33 nodes before anything is fetched.
template <class Nodes>
static void fetchAhead(const Nodes& nodes, size_t next) {
    if (next + 32 < nodes.size())
        RegenNode::fetchAhead(nodes[next + 32], nodes[next + 12]);
}

// Works in two stages. Nodes in m_joined are handled until none is left, and only then is a single
// atom offered for the second time. Whatever that offer adds is queued in m_joined and drained
// before the next offer, so second offers see the effects of all first ones. It ends when the
// queue is empty and the offers are used up or propagation is suppressed.
void RegenEngine::spread() {
    // The list is emptied before the loop, so an id reported during a refresh goes into the new
    // list and waits for the next call.
    for (ElementId id : std::exchange(m_parentsChanged, {})) {
        // Clearing the stamp keeps refreshSteps from taking an unchanged change count as a reason
        // to keep the old steps.
        m_nodes.getElement(id).refreshedAt = 0;
        refreshChangedElement(id);
    }
    while (true) {
        while (!m_joined.empty()) {
            fetchAhead(m_joined, 0);
            RegenNode& node = *m_joined.front();
            m_joined.pop_front();
            // Cleared before handle, because join refuses nodes that are still marked as queued.
            node.isQueued = false;
            handle(node);
        }
        if (m_numOfferedAgain == m_toOfferAgain.size() || m_options.isPropagationSuppressed())
            return;
        // Nothing new was added, so offer the atoms a second time.
        fetchAhead(m_toOfferAgain, m_numOfferedAgain);
        // The index moves on before propagate, so an atom isn't offered again when the loop
        // returns here. The reference is to the node itself, not to the list's slot, so it doesn't
        // depend on the list staying in place while it grows.
        const RegenNode& node = *m_toOfferAgain[m_numOfferedAgain++];
        if (ElementInRun* element = joinElement(*node.element))
            propagate(node, *element, true);
    }
}

void RegenEngine::join(RegenNode& node) {
    // A node is normally handled once per pass. The exception is one that spared a follower and
    // has since got a step: that step may change the atom again, so its followers must be looked
    // at once more.
    const bool isHandled = node.handledInPass == m_pass && !(node.sparesFollowers && node.hasStep());
    if (node.isQueued || isHandled || m_isEnding)
        return;
    // handle hasn't stamped a pass number yet, so this is the first time the node joins. Joining
    // in a later pass doesn't list it by type again.
    if (node.handledInPass == 0)
        m_types[node.atom.getType()].all.push_back(&node);
    node.isQueued = true;
    m_joined.push_back(&node);
    setRegenerating(node, true);
    m_hasLateChange |= m_hasRunStep;
}

// Only notes the id. The steps are queried again at the start of the next spread, and elements
// outside this run are ignored.
void RegenEngine::onRefreshedByInnerRun(ElementId id) {
    const ElementInRun* element = m_nodes.findElement(id);
    if (element && element->isInRun)
        m_parentsChanged.push_back(id);
}

void RegenEngine::onTouched(RegenNode& node) {
    if (&node == m_running)
        return;  // a step's own atom is its output
    node.isTouched = true;
    // The counter orders events: a touchedAt greater than ranAt means that the atom was touched
    // after its step last ran. It is recorded even while the run is ending, when nothing may join
    // any more.
    node.touchedAt = ++m_now;
    if (m_isEnding)
        return;
    setChanged(node);
    m_hasLateChange = true;
    if (node.hasStep())
        node.runsInAnyCase = true;
    join(node);
}

void RegenEngine::onStepAdded(RegenNode& node, bool mayRunAgainNow) {
    if (m_isEnding)
        return;
    // The step has already run in this pass and may not run again now, so it is held in
    // m_postponed and neither queued nor joined.
    if (node.ranInPass == m_pass && !mayRunAgainNow) {
        node.isHeld = true;
        m_postponed.push_back(&node);
        return;
    }
    queueStep(node);
    join(node);
}

// Called when a running step has rolled back a trial.
void RegenEngine::onForgotten(RegenNode& node) {
    if (&node == m_running)
        return;
    // Without this, addOwnStep would still see a touch that has been rolled back and could add a
    // step for it.
    node.isTouched = false;
    dropStep(node);
}

void RegenEngine::handle(RegenNode& node) {
    // Stamped before the calls below, which can lead back to join for this same node. It would
    // otherwise be queued again while it is being handled.
    node.handledInPass = m_pass;
    node.sparesFollowers = false;
    ElementInRun* element = joinElement(*node.element);
    if (!element) {
        dropStep(node);
        return;
    }
    // Recorded after joinElement, so a constrainer that joins there is offered only the earlier
    // atoms by joinConstrainer. It gets this one from offerToConstrainers below, if the node isn't
    // held back before that.
    m_handled.push_back(&node);
    if (element->propagates || mayPropagate(node, *element, true))
        m_toOfferAgain.push_back(&node);
    // Must come before addFollowers, which treats an atom whose step is still to run differently
    // from one that has already changed.
    addOwnStep(node, *element);
    if (m_options.isPropagationSuppressed() || node.isCutLeft)
        return;  // the followers of a cut join when it runs
    propagate(node, *element, false);
    offerToConstrainers(node);
    addFollowers(node, *element);
}

// ---- Elements ----------------------------------------------------------------------------------------------------

ElementInRun* RegenEngine::joinElement(ElementInRun& entry) {
    if (entry.hasJoined)
        return &entry;
    entry.isInRun = true;
    Element* element = m_doc->getElement(entry.id);
    if (!element)
        return nullptr;
    updateBefore(entry);
    // The family is updated too, even if none of its own atoms is in the run.
    if (const ElementId familyId = element->getFamilyId(); familyId.isValid())
        updateBefore(m_nodes.getElement(familyId));
    if (entry.hasJoined)
        return &entry;  // the update touched the element
    // Set before the remaining work, so that a nested call for the same element returns at once
    // instead of joining it twice.
    entry.hasJoined = true;
    refreshSteps(*element, entry);
    kvo::Set<ElementId> children;
    element->getNonDetermPropChildren(&children);
    entry.propagates = !children.empty();
    entry.propagatesTo.assign(children.begin(), children.end());
    joinConstrainer(*element);
    return &entry;
}

// The result can't change while no element changes.
void RegenEngine::refreshSteps(Element& element, ElementInRun& entry) {
    if (entry.steps && entry.refreshedAt == DocTransactions::changeCount())
        return;
    entry.setSteps(std::make_unique<ElementSteps>(element));
    entry.refreshedAt = DocTransactions::changeCount();
    entry.itsClass = &findClass(element.getRuntimeClass());
    // Without a PropagatedAtoms slot that holds for this element, no atom can be ruled out and all
    // of them are passed on.
    entry.needsAllAtoms = !entry.itsClass->passedOn || !entry.itsClass->passedOn->holdsFor(element);
    // getFollowers finds dependants through this index, so new steps must be stored before the
    // element's atoms look for followers.
    entry.steps->storeIn(m_doc->getRegenDependencyIndex());
}

void RegenEngine::updateBefore(ElementInRun& entry) {
    Element* element = entry.isUpdatedBefore ? nullptr : m_doc->getElement(entry.id);
    if (!element)
        return;
    // Set before the helper is called, so that a nested joinElement doesn't start the same update
    // again.
    entry.isUpdatedBefore = true;
    m_updatedBefore.push_back(entry.id);
    element->getRegenHelper()->preRegenUpdate(m_doc);
}

// Its dependencies may have changed since the last query.
void RegenEngine::refreshChangedElement(ElementId id) {
    m_repository->notifyOuterRuns(id);  // they can't find it among the changed elements any more
    if (Element* element = m_doc->getElement(id)) {
        ElementInRun& entry = m_nodes.getElement(id);
        entry.isInRun = true;
        refreshSteps(*element, entry);
    } else {
        m_doc->getRegenDependencyIndex().remove(id);
    }
}

// ---- Adding the element's own step -------------------------------------------------------------------------------

void RegenEngine::addOwnStep(RegenNode& node, ElementInRun& element) {
    if (node.hasStep()) {
        const ElementSteps::Own* own = node.isAmbiguous ? element.steps->find(node.atom) : nullptr;
        const bool givesWay = own && own->step && !own->step->isAmbiguous();
        if (!givesWay)
            return;
    } else if (!node.isTouched || node.touchedAt < node.ranAt || node.ranInPass == m_pass) {
        return;
    }
    addDeterministicStep(node, element, true);
}

void RegenEngine::addDeterministicStep(RegenNode& node, ElementInRun& element, bool runsInAnyCase) {
    ElementSteps::Own* own = element.steps->find(node.atom);
    Owner<RegenStep> step;
    // Moving the step out leaves the element's entry empty. A later call for the same atom
    // therefore falls through to the node's finished step, or adds nothing if there is none.
    if (own && own->step)
        step = std::move(own->step);
    else if (node.finished)
        step = std::move(node.finished);  // run it again
    if (!step)
        return;
    node.setParents(own ? element.steps->getParents(*own) : std::span<const Atom>());
    if (own)
        node.followsFinish = own->followsFinish;
    const bool isTouched = node.isTouched && node.touchedAt > node.ranAt;
    m_repository->putStep(node, std::move(step), runsInAnyCase || isTouched);
    node.isOwn = own != nullptr;
    queueStep(node);
    join(node);
}

bool RegenEngine::mayPropagate(const RegenNode& node, const ElementInRun& element, bool secondPass) {
    // The order of the test matters: passedOn may be null, but then refreshSteps has set
    // needsAllAtoms and it isn't read.
    return element.needsAllAtoms || element.itsClass->passedOn->mayPropagate(node.atom.getType(), secondPass);
}

// The element's own propagateStep is subject to mayPropagate, but the children in propagatesTo are
// offered the atom whatever its type.
void RegenEngine::propagate(const RegenNode& node, const ElementInRun& element, bool secondPass) {
    if (Element* own = mayPropagate(node, element, secondPass) ? m_doc->getElement(node.atom.getElementId()) : nullptr)
        own->propagateStep(node.atom, m_repository, secondPass, 0);
    if (!element.propagates)
        return;
    for (ElementId id : element.propagatesTo) {
        if (Element* child = m_doc->getElement(id))
            child->propagateStep(node.atom, m_repository, secondPass, 0);
    }
}

// ---- Constraints: elements that move others without being their parent --------------------------------------------

void RegenEngine::joinConstrainer(Element& element) {
    Arr<ElementId> constrained;
    element.getRegenHelper()->getConstrainedElements(&constrained);
    if (constrained.size() == 0)
        return;
    const ElementId id = element.getId();
    // Drops duplicates: an element that is listed twice still gets this constrainer registered
    // once, so its atoms aren't offered to it twice.
    std::unordered_set<int> ids;
    for (int i = 0; i < constrained.size(); ++i) {
        if (ids.insert(constrained[i].getInt()).second)
            m_constrainers[constrained[i].getInt()].push_back(id);
    }
    // Also offer the atoms that were handled before.
    const std::vector<RegenNode*> handled = m_handled;
    for (const RegenNode* node : handled) {
        if (ids.count(node->atom.getElementId().getInt()))
            element.getRegenHelper()->getConstraintStepsGuessed(node->atom, m_repository, nullptr, 0);
    }
}

void RegenEngine::offerToConstrainers(const RegenNode& node) {
    if (m_constrainers.empty())
        return;
    auto found = m_constrainers.find(node.atom.getElementId().getInt());
    if (found == m_constrainers.end())
        return;
    // Copied for the same reason: another constrainer may join while a helper adds steps, and
    // joinConstrainer would then extend this list.
    const std::vector<ElementId> constrainers = found->second;
    for (ElementId id : constrainers) {
        if (Element* element = m_doc->getElement(id))
            element->getRegenHelper()->getConstraintStepsGuessed(node.atom, m_repository, nullptr, 0);
    }
}

// ---- Followers: steps that depend on an atom ---------------------------------------------------------------------

// Constraints add a step for each plane that they hold, but only move a few. So followers of a plane join after it has
// moved. Steps already in the run wait for it anyway.
bool RegenEngine::joinsFollowersLater(const RegenNode& node) {
    return node.atom.getType() == AtomType::DatumPlane && !node.isOwn && !node.isTouched;
}

const DeferredFollowers* RegenEngine::findDeferredFollowers(const RegenNode& node) const {
    const DeferredFollowers* late = node.element->itsClass ? node.element->itsClass->late : nullptr;
    const Element* element = late ? m_doc->getElement(node.atom.getElementId()) : nullptr;
    return element && late->mayExist(node.atom, *element) ? late : nullptr;
}

void RegenEngine::addFollowers(RegenNode& node, ElementInRun& element) {
    if (node.hasStep() && !node.hasOwnStep)
        refreshParents(node);  // an added step; the finish must know whether to wait for it
    if (node.hasStep() && joinsFollowersLater(node))
        return;
    const Followers followers = getFollowers(node, element);
    for (const Atom& atom : followers.steps)
        addFollower(node, atom);
    // Followers of a class have already been added for all changes up to the recorded time, or, if a step is still to
    // run, for good.
    const long since = node.hasStep() ? std::numeric_limits<long>::max() : node.changedAt;
    for (const Atom& named : followers.classes) {
        long& known = m_classesFollowed.try_emplace(named, -1).first->second;
        if (known >= since)
            continue;
        known = since;
        std::vector<Atom> dependants;
        m_doc->getRegenDependencyIndex().collectNaming(named, &dependants);
        for (const Atom& atom : dependants)
            addFollower(node, atom);
    }
}

void RegenEngine::addFollower(RegenNode& node, const Atom& atom) {
    RegenNode& follower = getNode(atom, node);
    if (follower.hasStep() || follower.ranInPass == m_pass)
        return;
    // A follower that ran at 9 has already seen a change made at 6, so it needs no step. The flag
    // lets join accept the node again if it gets a step later.
    if (!node.hasStep() && follower.ranAt > node.changedAt) {
        node.sparesFollowers = true;  // it has seen this change, but a later step may cause another one
        return;
    }
    if (ElementInRun* owner = joinElement(*follower.element))
        addDeterministicStep(follower, *owner, false);
}

// The slots are looked up once per class and may be null, which the users of the entry test.
// Elements keep a pointer to the returned value, so m_classes must not move its values.
const ClassInRun& RegenEngine::findClass(const ARuntimeClass* elementClass) {
    const auto [known, isNew] = m_classes.try_emplace(elementClass);
    if (isNew)
        known->second = {ElementPropagationFilter::find(elementClass),
                         DetachedVirtualSlot::find<PropagatedAtoms>(elementClass),
                         DetachedVirtualSlot::find<DeferredFollowers>(elementClass)};
    return known->second;
}

// May omit the element's own steps if they are already waiting.
RegenEngine::Followers RegenEngine::getFollowers(const RegenNode& node, ElementInRun& element) {
    const RegenDependencyIndex& index = m_doc->getRegenDependencyIndex();
    const Atom& atom = node.atom;
    RegenDependencyIndex::Condition mustWait;  // empty if no follower has to
    if (const DeferredFollowers* late = findDeferredFollowers(node))
        mustWait = [&, late, waiting = std::unordered_map<int, bool>()](const Atom& follower) mutable {
            const Element* dependant = m_doc->getElement(follower.getElementId());
            if (!dependant || !late->mayWait(follower, *dependant))
                return false;
            // The answer depends on the dependant element and not on the single step, so it is
            // worked out once per element. A late element waits while the node still has a step;
            // after that, it waits only if the change doesn't concern it.
            const auto [found, isNew] = waiting.try_emplace(follower.getElementId().getInt());  // may have more steps
            if (isNew)
                found->second = late->isLate(atom, *dependant) && (node.hasStep() || !late->concerns(atom, *dependant));
            return found->second;
        };
    Followers followers;
    // Stores the current index version and compares the previous one, so the namings are searched
    // again only after the index has changed.
    if (std::exchange(element.namedAt, index.getVersion()) != index.getVersion())
        element.namings = index.findNamings(element.id);
    const auto collect = [&](const Atom& changed) {
        index.collectDependants(element.namings, changed, mustWait, &followers.steps);
        index.collectClasses(changed, &followers.classes);
    };
    collect(atom);
    // Steps can also depend on a snapshot taken after a geometry step, so a change of that step
    // counts as a change of those snapshots.
    if (atom.getType() == AtomType::GeomStep)
        for (const Atom& snapshot : getSnapshotsAfter(*m_doc, atom))
            collect(snapshot);
    const ElementPropagationFilter* filter = element.itsClass ? element.itsClass->filter : nullptr;
    if (filter && filter->isUsed() && m_doc->getElement(atom.getElementId())) {
        // The filter judges single followers, so classes are expanded into steps here. That leaves
        // the class list empty, and addFollowers doesn't apply its record of followed classes to
        // them.
        for (const Atom& named : std::exchange(followers.classes, {}))
            index.collectNaming(named, &followers.steps);
        const ARuntimeClass* lastClass = nullptr;  // thousands, but of only a few classes
        bool isLastAllowed = false;
        std::erase_if(followers.steps, [&](const Atom& follower) {
            const Element* dependant = m_doc->getElement(follower.getElementId());
            // Kept here; joinElement returns null for a missing element, so addFollower adds no
            // step for it.
            if (!dependant)
                return false;
            if (const ARuntimeClass* itsClass = dependant->getRuntimeClass();
                std::exchange(lastClass, itsClass) != itsClass)
                isLastAllowed = filter->allowsPropagation(atom, itsClass);
            // mustWait is asked again because the steps from collectNaming were collected without
            // it.
            return !isLastAllowed || !filter->concerns(atom, *dependant) || (mustWait && mustWait(follower));
        });
    }

    // Added after the filter, so neither it nor mustWait can remove these followers.
    if (node.hasFollowers)
        for (const RegenNode* follower : node.rare->followers)
            followers.steps.push_back(follower->atom);
    element.collectFollowers(*m_doc, node, &followers.steps);

    // The same atom can come from several of the sources above. Sorting brings equal atoms
    // together, which unique needs in order to remove them.
    std::sort(followers.steps.begin(), followers.steps.end());
    followers.steps.erase(std::unique(followers.steps.begin(), followers.steps.end()), followers.steps.end());
    return followers;
}
