// What is waiting for the next regeneration of a document: touched atoms and steps, with at most one step per atom.
//
// Note the difference: isAtomTouched is true if the atom is touched or has a waiting step, hasStep only if it has a
// waiting step. isSettled means that nothing was added since the last complete regeneration; steps may still be waiting
// in a ring, or because a test excluded them.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/TemporaryValueSetter.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <map>
#include <memory>
#include <vector>

class ADocument;
class ControlledConstDocAccess;
class ElemRecIterTest;
class Element;
class RegenEngine;
class RegenNodes;
class RegenTempDataEntry;
struct RegenNode;

// Selects steps by their atoms, for a regeneration that only runs some of them.
class RegenStepPredicate : public kvo::Closure1<const RegenStep*, bool> {};

// The atoms touched during a period.
class CollectedAtoms {
public:
    const kvo::Set<Atom>& markedAtoms() const { return m_atoms; }

private:
    friend class RegenStepRepository;
    kvo::Set<Atom> m_atoms;
};

class RegenStepRepository : public ReferenceableClass {
public:
    // A repository that temporarily replaces another one shares its memory.
    explicit RegenStepRepository(ADocument* doc, const RegenStepRepository* replaced = nullptr);
    ~RegenStepRepository() override;
    RegenStepRepository(const RegenStepRepository&) = delete;
    RegenStepRepository& operator=(const RegenStepRepository&) = delete;

    // ---- Steps --------------------------------------------------------------------------------------------------
    // Always takes ownership; returns Err_Success if the step will be used. An ambiguous step is replaced by a definite
    // one; a second definite step is refused.
    Err addStep(RegenStep* step, const ControlledConstDocAccess& doc);
    Err addStep(Owner<RegenStep> step, const ControlledConstDocAccess& doc);
    // Err_Success if any step was accepted. Refused steps are destroyed.
    Err addSteps(Arr<Owner<RegenStep>>& steps, const ControlledConstDocAccess& doc);
    Err addSteps(OwnerArr<RegenStep>& steps, const ControlledConstDocAccess& doc);
    // For a running step that requires this one to run afterwards, even if it already has. Normally, steps that have
    // run wait for the next pass, so that steps that add each other don't loop forever.
    void addStepToRunAgain(Owner<RegenStep> step);
    // Replaces the waiting steps of an element whose object was replaced. `outdated` are the atoms of the old object's
    // steps, which it can only list while it is in the document.
    void replaceSteps(kvo::Set<Atom> outdated, const Element& element);
    static kvo::Set<Atom> getStepAtoms(const Element& element);
    bool hasStep(const Atom& atom) const { return getStep(atom) != nullptr; }
    RegenStep* getStep(const Atom& atom) const;
    void clear();

    // ---- Touched atoms ------------------------------------------------------------------------------------------
    void markAtomTouched(const Atom& atom);
    bool isAtomTouched(const Atom& atom, const ControlledConstDocAccess& doc) const;
    // Visits all atoms that are touched or have a waiting step, in no particular order.
    void visitAtoms(const kvo::Closure1<const Atom&, void>& visit) const;
    long getNumTouches() const { return m_numTouches; }  // of atoms
    bool isEmpty() const;
    bool isRegenerating() const { return m_running != nullptr; }
    ElementId getRunningElementId() const;  // the element whose step is running; -1 if none is
    // Identifies each run of a step; the number is 0 if none is running.
    struct StepRun {
        Atom atom;
        long number = 0;
    };
    StepRun getStepRun() const;
    const Atom& getStoppedBy() const { return m_stoppedBy; }  // the step whose result stopped the last regeneration
    bool isSettled() const { return (m_isSettled && !m_hasCutsLeft) || isEmpty(); }

    void startCollectingTouchedAtoms();
    Owner<CollectedAtoms> stopCollectingTouchedAtoms();  // null when nothing was being collected

    // ---- Changed dependencies -----------------------------------------------------------------------------------
    // Call this when the dependencies of the element's steps have changed, so that they are queried again.
    void onElementParentsChanged(ElementId id, const ControlledConstDocAccess& doc, bool = false);
    void notifyOuterRuns(ElementId id);  // a nested regeneration has queried the element

    // ---- Direct manipulation: what the user is changing, and what must stay in place -----------------------------
    const kvo::Set<ElementId>& getManipulatedIds() const { return m_manipulatedIds; }
    void addManipulatedId(ElementId id) { m_manipulatedIds.insert(id); }
    const OwnerArr<AObject>& getManipulatedRefs() const { return m_manipulatedRefs; }
    void addManipulatedRef(AObject* ref);
    void clearManipulation();

    // ---- The family whose content is being regenerated with given values; -1 if there is none --------------------
    ElementId getRegeneratingFamilyId() const { return m_regeneratingFamilyId; }
    [[nodiscard]] TemporaryValueSetter2<RegenStepRepository, ElementId> regeneratingFamilyIdSetter(ElementId familyId) {
        return {this, &RegenStepRepository::m_regeneratingFamilyId, familyId};
    }

    // ---- Scopes -------------------------------------------------------------------------------------------------
    // Prevents changes and additions from scheduling steps.
    class NoSteps {
    public:
        explicit NoSteps(RegenStepRepository* repository) : m_repository(repository) { ++repository->m_noSteps; }
        ~NoSteps() { --m_repository->m_noSteps; }
        NoSteps(const NoSteps&) = delete;
        NoSteps& operator=(const NoSteps&) = delete;

    private:
        RegenStepRepository* m_repository;
    };
    // Restricts regenerations to steps of elements that also pass this test.
    class ElemTestStacker {
    public:
        ElemTestStacker(RegenStepRepository* repository, const ElemRecIterTest* test);
        ~ElemTestStacker();
        ElemTestStacker(const ElemTestStacker&) = delete;
        ElemTestStacker& operator=(const ElemTestStacker&) = delete;

    private:
        RegenStepRepository* m_repository;
    };
    // Marks code that adds steps from within a running step. This is always allowed.
    struct AllowStepAdditionDuringRegeneration {
        explicit AllowStepAdditionDuringRegeneration(const RegenStepRepository*) {}
        ~AllowStepAdditionDuringRegeneration() {}
    };
    bool areStepsSuppressed() const { return m_noSteps > 0; }

    // ---- Transactions -------------------------------------------------------------------------------------------
    // Drops what was added in the transaction and restores what regenerations processed during it. Returns the
    // remaining elements that lost steps.
    kvo::Set<ElementId> rollBackTo(long transaction);
    void clearFinishedSteps() { m_finishedSteps.clear(); }  // call this when nothing can be rolled back any more

    // ---- Temporary data shared by steps --------------------------------------------------------------------------
    RegenTempDataEntry* getTempData(const Atom& atom) const;
    void setTempData(const Atom& atom, RegenTempDataEntry* entry);  // takes ownership
    void clearTempData();

    // For the running step; takes effect when it has finished.
    void touchAtomsDeferred(const Arr<Atom>& atoms);

private:
    friend class RegenEngine;
    friend class RegenStepRepositorySwapper;

    struct FinishedStep {
        Atom atom;
        Owner<RegenStep> step;  // null if the atom was only touched
        long order;
        long since;
        long until;  // the last transaction started by then
        bool isTouched;
        bool runsInAnyCase;
    };

    Err takeStep(Owner<RegenStep> step, bool mayRunAgainNow);
    void putStep(RegenNode& node, Owner<RegenStep> step, bool runsInAnyCase);
    void forget(RegenNode& node);
    void restoreFinishedStep(FinishedStep& waiting);

    ADocument* m_doc;
    std::unique_ptr<RegenNodes> m_nodes;
    long m_lastOrder = 0;
    int m_noSteps = 0;
    bool m_isSettled = false;
    bool m_hasCutsLeft = false;  // they waited in the last regeneration: see RegenEngine::setCutsWait
    long m_numStepRuns = 0;
    long m_numTouches = 0;
    Atom m_stoppedBy;
    std::vector<FinishedStep> m_finishedSteps;  // since before the innermost transaction
    std::vector<const ElemRecIterTest*> m_elemTests;
    Owner<CollectedAtoms> m_collected;
    kvo::Set<ElementId> m_manipulatedIds;
    OwnerArr<AObject> m_manipulatedRefs;
    ElementId m_regeneratingFamilyId;
    std::map<Atom, std::unique_ptr<RegenTempDataEntry>> m_tempData;
    RegenEngine* m_running = nullptr;           // the regeneration that is using this repository
    RegenStepRepository* m_replaced = nullptr;  // the repository that this one temporarily replaces
};

// Temporarily gives the document an empty repository, and restores the old one unchanged.
class RegenStepRepositorySwapper {
public:
    explicit RegenStepRepositorySwapper(ADocument* doc, RegenStepRepository* repository = nullptr);
    ~RegenStepRepositorySwapper();
    RegenStepRepositorySwapper(const RegenStepRepositorySwapper&) = delete;
    RegenStepRepositorySwapper& operator=(const RegenStepRepositorySwapper&) = delete;

private:
    ADocument* m_doc;
    RegenStepRepository* m_previous;
    RegenStepRepository* m_replacedBefore;
    std::unique_ptr<RegenStepRepository> m_own;
};

// ---- All steps or atoms of an element, or those that pass the filter ---------------------------------------------
using AtomFilter = kvo::Closure1<const Atom&, bool>;
void addDetermStepsToRegen(const Element* element, ADocument* doc, const AtomFilter* filter);
void markAllAtomsTouched(const Element* element, ADocument* doc, const AtomFilter* filter);
void markAllAtomsTouched(ADocument* doc);

// Marks code that touches atoms of other elements. This is always allowed here.
struct SuspendAtomVerification {
    SuspendAtomVerification(const ADocument*, const kvo::Set<ElementId>*, const kvo::Set<Atom>*) {}
    ~SuspendAtomVerification() {}
    template <class Set>
    static void untilNextRegeneration(const ADocument*, const Set&) {}
};
struct TempAllowWrongElemChangeInRegen {
    template <class... Args>
    explicit TempAllowWrongElemChangeInRegen(const Args&...) {}
    ~TempAllowWrongElemChangeInRegen() {}
};
