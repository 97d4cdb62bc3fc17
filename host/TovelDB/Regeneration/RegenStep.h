// A regeneration step updates one atom. It runs after the steps on its parent atoms, and only if necessary;
// ADocument::regenerate takes care of both.
//
//     class MoveWithHostStep : public RegenStep {
//     public:
//         explicit MoveWithHostStep(ElementId door) : RegenStep(AtomType::InstanceTransform, door) {}
//         Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
//             if (parents) { parents->append(hostAtom()); return Err_Success; }
//             return moveDoor(doc);
//         }
//     };
//
// Rules for writing steps:
// - Listing parents must be fast, must not change anything, and must work if an element is missing.
// - Steps, including the finish, may run several times per commit: check whether something exists before adding it.
// - Compare before writing, because a pre-touch counts as a change. Call setStepDidNothing() if nothing has changed.
// - Only touch what has really changed: touching an atom whose step has already run costs another pass, and after ten
//   passes the rest is dropped.
// - Touch existing elements; add steps only for new ones.
// - To change something that a step of another element depends on, touch an atom of that element.
// - If many steps affect one atom, let a single step depend on them all and touch the atom once, with
//   touchAtomsDeferred().
// - Steps can depend on a class, but a class can't be touched. Prefer a single step per document to one per element.
// - To try something, create a RegenStepRepositorySwapper and then an ADocUndoAndFailureSwapper; destroy them in
//   reverse order. Pass an element test to the nested regeneration, never write to the element whose step is running,
//   and post failures for the user afterwards.
// - Any result other than Err_Success stops the regeneration, and the step isn't repeated. Post a failure and return
//   Err_Success unless the other steps must not continue.
// - Steps must delete elements deferred; only callbacks may delete immediately.
// - Callbacks should store ids, check whether they are still needed, and commit any driven transactions that they
//   start.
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

// Data found by isAboutToDoNothing, kept for the execution that follows.
class IsAboutToDoNothingData : public AObject {
    A_CLASS(IsAboutToDoNothingData)
public:
    ~IsAboutToDoNothingData() override;
};

// Information about the current regeneration, available to its steps.
class RegenStepExecutionData {
public:
    // Called repeatedly by long operations; stop if it returns true.
    BoolCallback* getTimeoutCallback() const { return m_timeout; }
    // The atoms that are touched, changed or waiting.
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
    // If `parents` is given, appends the atoms that the step depends on, without changing anything; if null, does the
    // work.
    virtual Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) = 0;
    // The step runs after these atoms, but isn't triggered by them.
    virtual void getOrderOnlyParents(const ControlledConstDocAccess&, Arr<Atom>* /*parents*/) const {}
    // Return true to skip the step. `data`, which may be null, can pass intermediate results to the execution.
    // `regenerating` may be null; call getRegeneratingAtoms() if you need the atoms.
    virtual bool isAboutToDoNothing(const ControlledConstDocAccess&, const kvo::Set<Atom>* /*regenerating*/,
                                    Owner<IsAboutToDoNothingData>* /*data*/) const {
        return false;
    }
    // If true, a step that touched nothing counts as having done nothing, and its followers don't have to run.
    virtual bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const { return true; }
    // Called for the steps of a ring; the first message returned is displayed.
    virtual Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess& doc,
                                                                    const kvo::Set<ElementId>& ids, bool error) const;
    virtual void appendStepName(AString* text) const;

    // ---- Properties ---------------------------------------------------------------------------------------------
    virtual bool isBRepGeomStep() const { return false; }
    virtual bool isFaultyStepForPostError() const { return false; }
    virtual bool wildcardDependencyIsValid(const Atom&) const { return true; }
    virtual bool merge(const RegenStep*) { return false; }
    virtual bool stealGrepImmediately() const { return false; }

    // ---- Public access ------------------------------------------------------------------------------------------
    Err getParents(const ControlledDocAccess& doc, Arr<Atom>* parents);
    // Like getParents, but for a finish without the element's own atoms, which are implicit parents.
    Err getNonAutoFinishParents(const ControlledDocAccess& doc, Arr<Atom>* parents) { return getParents(doc, parents); }
    void getAllOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
        getOrderOnlyParents(doc, parents);
    }

    // ---- Set by the creator of the step -------------------------------------------------------------------------
    // If false, the step only runs if a parent has changed. If true, the default, it always runs.
    void setUserChanged(bool userChanged) { m_userChanged = userChanged; }
    bool isUserChanged() const { return m_userChanged; }
    void setStepAlwaysNonConstant(bool always = true) { m_alwaysNonConstant = always; }
    bool isStepAlwaysNonConstant() const { return m_alwaysNonConstant; }
    // The step may be dropped to open a ring.
    void setCanBeRemoved(bool canBeRemoved = true) { m_canBeRemoved = canBeRemoved; }
    bool canBeRemoved() const { return m_canBeRemoved; }
    // An ambiguous step is replaced by any other step on the same atom.
    bool isAmbiguous() const { return m_ambiguous; }

    // ---- While the step runs ------------------------------------------------------------------------------------
    void setStepDidNothing(bool didNothing = true) { m_didNothing = didNothing; }
    bool didStepDoNothing() const { return m_didNothing; }
    const kvo::Set<Atom>& getRegeneratingAtoms() const;
    const RegenStepExecutionData* getRegenStepExecutionData() const { return m_executionData; }
    // Touches the atoms when this step has finished.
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

// Does nothing except order other steps or pass changes on: its atom counts as changed if a parent has changed, or if
// it has no parents.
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

// The same for steps that determine their own parents by overriding executeOrGetParents.
class DoNothingPropagationStep : public RegenStep {
public:
    using RegenStep::RegenStep;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};
