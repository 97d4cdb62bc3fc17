// What waits for the next regeneration of a document: touched atoms, and steps, at most one for each atom.
//
// Two questions sound alike and are not: isAtomTouched says that the atom is marked touched or its step waits; hasStep
// only that a step waits.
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

// Chooses steps by their atoms, for a regeneration that runs only some.
class RegenStepPredicate : public kvo::Closure1<const RegenStep*, bool> {};

// The atoms touched between two moments.
class CollectedAtoms {
public:
    const kvo::Set<Atom>& markedAtoms() const { return m_atoms; }

private:
    friend class RegenStepRepository;
    kvo::Set<Atom> m_atoms;
};

class RegenStepRepository : public ReferenceableClass {
public:
    // One that stands in for another uses its memory too.
    explicit RegenStepRepository(ADocument* doc, const RegenStepRepository* replaced = nullptr);
    ~RegenStepRepository() override;
    RegenStepRepository(const RegenStepRepository&) = delete;
    RegenStepRepository& operator=(const RegenStepRepository&) = delete;

    // ---- Steps --------------------------------------------------------------------------------------------------
    // Takes the step over in any case and returns Err_Success when it will be used. An ambiguous step gives way to a
    // definite one, a second definite one is refused.
    Err addStep(RegenStep* step, const ControlledConstDocAccess& doc);
    Err addStep(Owner<RegenStep> step, const ControlledConstDocAccess& doc);
    // Err_Success when any was taken; the array is left with what was refused destroyed.
    Err addSteps(Arr<Owner<RegenStep>>& steps, const ControlledConstDocAccess& doc);
    Err addSteps(OwnerArr<RegenStep>& steps, const ControlledConstDocAccess& doc);
    // For a running step after which this one must run, even again. Any other that has run waits for the next pass, so
    // that two steps which add each other come to an end.
    void addStepToRunAgain(Owner<RegenStep> step);
    // Another object stands for the element: steps that wait are replaced by those that it makes. The atoms are those
    // of the former object's steps, which it can only name while it is in the document.
    void replaceSteps(kvo::Set<Atom> outdated, const Element& element);
    static kvo::Set<Atom> getStepAtoms(const Element& element);
    bool hasStep(const Atom& atom) const { return getStep(atom) != nullptr; }
    RegenStep* getStep(const Atom& atom) const;
    void clear();

    // ---- Touched atoms ------------------------------------------------------------------------------------------
    void markAtomTouched(const Atom& atom);
    bool isAtomTouched(const Atom& atom, const ControlledConstDocAccess& doc) const;
    // All atoms that are touched or have a waiting step, ascending.
    void getAllAtoms(kvo::Set<Atom>* atoms) const;
    bool isEmpty() const;
    // Nothing was added since the last complete regeneration; what it left waits in a ring or outside its tests.
    bool isRegenerating() const { return m_running != nullptr; }
    ElementId getRunningElementId() const;  // of the step that runs now; -1 when none does
    // Tells each run of a step from all others; the number is 0 when none runs now.
    struct StepRun {
        Atom atom;
        long number = 0;
    };
    StepRun getStepRun() const;
    const Atom& getStoppedBy() const { return m_stoppedBy; }  // the step whose result ended the last regeneration early
    bool isSettled() const { return m_isSettled || isEmpty(); }

    void startCollectingTouchedAtoms();
    Owner<CollectedAtoms> stopCollectingTouchedAtoms();  // null when nothing was being collected

    // ---- Changed dependencies -----------------------------------------------------------------------------------
    // What the steps of the element depend on has changed: they are asked again.
    void onElementParentsChanged(ElementId id, const ControlledConstDocAccess& doc, bool flag = false);
    void tellOuterRuns(ElementId id);  // a regeneration within a running step has asked the element again

    // ---- Direct manipulation: what the user is changing, and what must stay in place meanwhile -------------------
    const kvo::Set<ElementId>& getManipulatedIds() const { return m_manipulatedIds; }
    void addManipulatedId(ElementId id) { m_manipulatedIds.insert(id); }
    const OwnerArr<AObject>& getManipulatedRefs() const { return m_manipulatedRefs; }
    void addManipulatedRef(AObject* ref);
    void clearManipulation();

    // ---- The family whose content is being regenerated for values; -1 when none is -------------------------------
    ElementId getRegeneratingFamilyId() const { return m_regeneratingFamilyId; }
    [[nodiscard]] TemporaryValueSetter2<RegenStepRepository, ElementId> regeneratingFamilyIdSetter(ElementId familyId) {
        return {this, &RegenStepRepository::m_regeneratingFamilyId, familyId};
    }

    // ---- Scopes -------------------------------------------------------------------------------------------------
    // While it lives, changes and additions schedule nothing.
    class NoSteps {
    public:
        explicit NoSteps(RegenStepRepository* repository) : m_repository(repository) { ++repository->m_noSteps; }
        ~NoSteps() { --m_repository->m_noSteps; }
        NoSteps(const NoSteps&) = delete;
        NoSteps& operator=(const NoSteps&) = delete;

    private:
        RegenStepRepository* m_repository;
    };
    // Regenerations in its scope run only steps of elements that pass the test too.
    class ElemTestStacker {
    public:
        ElemTestStacker(RegenStepRepository* repository, const ElemRecIterTest* test);
        ~ElemTestStacker();
        ElemTestStacker(const ElemTestStacker&) = delete;
        ElemTestStacker& operator=(const ElemTestStacker&) = delete;

    private:
        RegenStepRepository* m_repository;
    };
    // Marks code that adds steps from within a running step. It is always allowed.
    struct AllowStepAdditionDuringRegeneration {
        explicit AllowStepAdditionDuringRegeneration(const RegenStepRepository*) {}
        ~AllowStepAdditionDuringRegeneration() {}
    };
    bool areStepsSuppressed() const { return m_noSteps > 0; }

    // ---- Transactions -------------------------------------------------------------------------------------------
    // Forgets what began to wait in the transaction, and brings back what regenerations worked off in it. Answers the
    // elements that are still there although steps of theirs are forgotten.
    kvo::Set<ElementId> rollBackTo(long transaction);
    void forgetWorkedOff() { m_workedOff.clear(); }  // nothing can be rolled back any more

    // ---- Data that steps leave for each other --------------------------------------------------------------------
    RegenTempDataEntry* getTempData(const Atom& atom) const;
    void setTempData(const Atom& atom, RegenTempDataEntry* entry);  // takes over
    void clearTempData();

    // For the running step: takes effect when it has ended.
    void touchAtomsDeferred(const Arr<Atom>& atoms);

private:
    friend class RegenEngine;
    friend class RegenStepRepositorySwapper;

    struct WorkedOff {
        Atom atom;
        Owner<RegenStep> step;  // null when the atom was only touched
        long order;
        long since;
        long until;  // the last transaction that had begun
        bool isTouched;
        bool runsInAnyCase;
    };

    Err takeStep(Owner<RegenStep> step, bool mayRunAgainNow);
    void putStep(RegenNode& node, Owner<RegenStep> step, bool runsInAnyCase);
    void forget(RegenNode& node);
    void bringBack(WorkedOff& waiting);

    ADocument* m_doc;
    std::unique_ptr<RegenNodes> m_nodes;
    long m_lastOrder = 0;
    int m_noSteps = 0;
    bool m_isSettled = false;
    long m_numStepRuns = 0;
    Atom m_stoppedBy;
    std::vector<WorkedOff> m_workedOff;  // since before the innermost transaction
    std::vector<const ElemRecIterTest*> m_elemTests;
    Owner<CollectedAtoms> m_collected;
    kvo::Set<ElementId> m_manipulatedIds;
    OwnerArr<AObject> m_manipulatedRefs;
    ElementId m_regeneratingFamilyId;
    std::map<Atom, std::unique_ptr<RegenTempDataEntry>> m_tempData;
    RegenEngine* m_running = nullptr;           // the regeneration that works on this repository now
    RegenStepRepository* m_replaced = nullptr;  // the one in whose place it stands for a scope
};

// Gives the document an empty repository for a scope, and brings the old one back unchanged.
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

// ---- For all steps or atoms of an element, or of those that pass the filter --------------------------------------
using AtomFilter = kvo::Closure1<const Atom&, bool>;
void addDetermStepsToRegen(const Element* element, ADocument* doc, const AtomFilter* filter);
void markAllAtomsTouched(const Element* element, ADocument* doc, const AtomFilter* filter);
void markAllAtomsTouched(ADocument* doc);

// Scopes around code that touches atoms of other elements than its own. That is always allowed here.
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
