// A regeneration step brings one atom up to date. It runs after the steps on the atoms that it names as parents, and
// only if it has a reason to: ADocument::regenerate decides both.
//
//     class MoveWithHostStep : public RegenStep {
//     public:
//         explicit MoveWithHostStep(ElementId door) : RegenStep(AtomType::InstanceTransform, door) {}
//         Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
//             if (parents) { parents->add(hostAtom()); return Err_Success; }
//             return moveDoor(doc);
//         }
//     };
//
// For those who write steps:
// - Listing parents is quick, changes nothing, and copes with a missing element.
// - A step may run several times in a commit, and so may the finish: find what you added before, and don't add it
// twice.
// - Compare before you write, since a pre-touch counts as a change. Say setStepDidNothing() when nothing came of it.
// - Touch only what really changed: a touch of something that has run costs another pass, and after ten passes the rest
//   is dropped.
// - Touch existing elements; add steps only for new ones.
// - Whoever changes what the step of another element depends on touches an atom of that element.
// - Where many steps lead to one atom, one step follows them all and touches it once, with touchAtomsDeferred().
// - A class can be followed but not touched, and better by one step of the document than by one of each element.
// - To try something, make a RegenStepRepositorySwapper and then an ADocUndoAndFailureSwapper; they end in reverse.
//   Give the regeneration within an element test, never write to the element whose step is running, and post what is
//   to be seen afterwards.
// - A result other than Err_Success ends the run, and the step is not repeated. Post a failure and return Err_Success,
//   unless the others must not go on.
// - A step deletes deferred; only a callback deletes at once.
// - A callback holds ids, looks again whether it is still needed, and commits the driven transactions that it opens.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

#include <vector>

class ADocument;
class BoolCallback;
class ControlledConstDocAccess;
class ControlledDocAccess;
class FailureMessage;
class RegenEngine;

// What the question "are you about to do nothing?" found out, kept for the execution that follows it.
class IsAboutToDoNothingData : public AObject {
    A_CLASS(IsAboutToDoNothingData)
public:
    ~IsAboutToDoNothingData() override;
};

// What a step can learn about the regeneration in which it runs.
class RegenStepExecutionData {
public:
    // Asked from time to time by long work; true means stop.
    BoolCallback* getTimeoutCallback() const { return m_timeout; }
    // The atoms that are touched, changed or still waiting.
    const kvo::Set<Atom>* getRegeneratingAtoms() const;
    const IsAboutToDoNothingData* getIsAboutToDoNothingData() const { return m_doNothingData.get(); }

private:
    friend class RegenEngine;
    BoolCallback* m_timeout = nullptr;
    RegenEngine* m_engine = nullptr;
    Owner<IsAboutToDoNothingData> m_doNothingData;
};

class RegenStep {
public:
    explicit RegenStep(const Atom& atom) : m_atom(atom) {}
    RegenStep(int atomType, ElementId element, int otherData = -1) : m_atom(atomType, element, otherData) {}
    RegenStep(const RegenStep&) = delete;
    RegenStep& operator=(const RegenStep&) = delete;
    virtual ~RegenStep();

    const Atom& getAtom() const { return m_atom; }
    ElementId getElementId() const { return m_atom.getElementId(); }

    // ---- The work -----------------------------------------------------------------------------------------------
    // With an array: appends the atoms that the step depends on, changing nothing. Without: does the work.
    virtual Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) = 0;
    // Atoms after which the step runs, although their change is no reason to run it.
    virtual void getOrderOnlyParents(const ControlledConstDocAccess&, Arr<Atom>* /*parents*/) const {}
    // True skips the step. What was found out on the way can be handed to the execution; data may be null. So may the
    // atoms: a regeneration leaves it to the step to ask for them with getRegeneratingAtoms().
    virtual bool isAboutToDoNothing(const ControlledConstDocAccess&, const kvo::Set<Atom>* /*regenerating*/,
                                    Owner<IsAboutToDoNothingData>* /*data*/) const {
        return false;
    }
    // True: a step that neither pre-touched nor touched anything did nothing, and its followers need not run.
    virtual bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const { return true; }
    // Asked of the steps of a ring; the first message given is shown.
    virtual Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess& doc,
                                                                    const kvo::Set<ElementId>& ids, bool error) const;
    virtual void appendStepName(AString* text) const;

    // ---- What kind of step it is --------------------------------------------------------------------------------
    virtual bool isBRepGeomStep() const { return false; }
    virtual bool isFaultyStepForPostError() const { return false; }
    virtual bool wildcardDependencyIsValid(const Atom&) const { return true; }
    virtual bool merge(const RegenStep*) { return false; }
    virtual bool stealGrepImmediately() const { return false; }

    // ---- Asked from outside -------------------------------------------------------------------------------------
    Err getParents(const ControlledDocAccess& doc, Arr<Atom>* parents);
    // As getParents; for a finish without the element's own atoms, which are its parents by themselves.
    Err getNonAutoFinishParents(const ControlledDocAccess& doc, Arr<Atom>* parents) { return getParents(doc, parents); }
    void getAllOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
        getOrderOnlyParents(doc, parents);
    }

    // ---- Said by whoever makes the step -------------------------------------------------------------------------
    // False: the step runs only if one of its parents changed. True, the default, is itself a reason to run.
    void setUserChanged(bool userChanged) { m_userChanged = userChanged; }
    bool isUserChanged() const { return m_userChanged; }
    void setStepAlwaysNonConstant(bool always = true) { m_alwaysNonConstant = always; }
    bool isStepAlwaysNonConstant() const { return m_alwaysNonConstant; }
    // The step may be dropped to open a ring.
    void setCanBeRemoved(bool canBeRemoved = true) { m_canBeRemoved = canBeRemoved; }
    bool canBeRemoved() const { return m_canBeRemoved; }
    // An ambiguous step gives way to any other step on its atom.
    bool isAmbiguous() const { return m_ambiguous; }

    // ---- While the step runs ------------------------------------------------------------------------------------
    void setStepDidNothing(bool didNothing = true) { m_didNothing = didNothing; }
    bool didStepDoNothing() const { return m_didNothing; }
    const kvo::Set<Atom>& getRegeneratingAtoms() const;
    const RegenStepExecutionData* getRegenStepExecutionData() const { return m_executionData; }
    // Takes effect when this step has ended.
    void touchAtomsDeferred(ADocument* doc, const Arr<Atom>& atoms);

private:
    friend class AmbiguousRegenStepAccess;
    friend class RegenEngine;

    Atom m_atom;
    bool m_userChanged = true;
    bool m_alwaysNonConstant = false;
    bool m_canBeRemoved = false;
    bool m_ambiguous = false;
    bool m_didNothing = false;
    const RegenStepExecutionData* m_executionData = nullptr;
};

class AmbiguousRegenStepAccess {
public:
    static void setAmbiguous(RegenStep* step, bool ambiguous = true) { step->m_ambiguous = ambiguous; }
};

// Does no work and only orders others, or passes a change on: its atom counts as changed when a parent changed. Without
// parents it says that its atom changed.
class DoNothingStep : public RegenStep {
public:
    using RegenStep::RegenStep;

    void addParent(const Atom& parent) { m_parents.push_back(parent); }
    void setParents(const Arr<Atom>& parents);
    bool hasParents() const { return !m_parents.empty(); }

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    std::vector<Atom> m_parents;
};

// The same for steps that know their parents by themselves: a subclass overrides executeOrGetParents.
class DoNothingPropagationStep : public RegenStep {
public:
    using RegenStep::RegenStep;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};
