// Regenerates a document: finds the steps affected by touched atoms, runs each after everything it depends on, and
// stops when nothing changes any more.
//
// An atom is *in the run* if it was touched or has a waiting step. The run consists of passes. In each pass, the atoms
// in the run are handled, which adds the steps that depend on them, their followers (RegenEngine_Spread.cpp). The steps
// then run in the order of their dependencies (RegenEngine_Order.cpp), and atoms that they touch join the pass. If a
// step that has already run is affected again, it runs in the next pass.
//
// Whether a step has to run is decided by time: an event counter records when each atom changed and when each step ran.
// A step is due if one of its parents has changed since it ran.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Regeneration/RegenNodes.h"

#include <deque>
#include <functional>
#include <memory>
#include <queue>
#include <unordered_map>
#include <vector>

class ADocument;
class ARuntimeClass;
class ElemRecIterTest;
class Element;
class FailureDefinitionId;
class RegenLog;
class RegenStepPredicate;
class RegenStepRepository;
class RegenerateOptions;

class RegenEngine {
public:
    RegenEngine(ADocument* doc, const RegenerateOptions& options, const ElemRecIterTest* elements,
                const RegenStepPredicate* steps);
    ~RegenEngine();

    Err run();
    // Until this is reset, regenerations don't cut solids again if only their cuts have changed. The cuts, and
    // everything that depends on them, wait for a later regeneration.
    static void setCutsWait(ADocument* doc, bool cutsWait);

    // ---- Called by the repository during the regeneration --------------------------------------------------------
    void onTouched(RegenNode& node);
    void onStepAdded(RegenNode& node, bool mayRunAgainNow);
    void onForgotten(RegenNode& node);
    void onParentsChanged(ElementId element) { m_parentsChanged.push_back(element); }
    // Called if a nested regeneration, started by a running step, has queried the element.
    void onRefreshedByInnerRun(ElementId element);

    // ---- Called by the running step -----------------------------------------------------------------------------
    const kvo::Set<Atom>& getRegeneratingAtoms();
    bool isRunning(const Atom& atom) const { return m_running && m_running->atom == atom; }
    const Atom* getRunningAtom() const { return m_running ? &m_running->atom : nullptr; }  // null between steps
    void touchDeferred(ADocument* doc, const Arr<Atom>& atoms);

private:
    struct AtomsOfType {
        std::vector<RegenNode*> all;      // all that have joined the run
        std::vector<RegenNode*> waiting;  // in the order of adding; may include completed steps
        RegenNode::Time changedAt = 0;
    };
    struct Followers {
        std::vector<Atom> steps;
        std::vector<Atom> classes;  // class parents; their followers aren't listed individually
    };
    // What was waiting before the innermost transaction started; restored if that is rolled back.
    struct WaitedBefore {
        RegenNode* node;
        bool isTouched, hasStep, runsInAnyCase;
        long since;
    };

    // ---- Stages (RegenEngine.cpp) -------------------------------------------------------------------------------
    void start();
    Err runPass();
    bool startNextPass();
    bool isDueAgain(RegenNode& node, std::unordered_map<Atom, long>* lastRuns);
    long getLastRun(const Atom& follower);
    void postponeRemainingSteps();
    void end();
    void keepForRollback(const WaitedBefore& before);
    void clear();

    // ---- Adding to the run (RegenEngine_Spread.cpp) ---------------------------------------------------------------
    void spread();
    void join(RegenNode& node);
    void handle(RegenNode& node);
    ElementInRun* joinElement(ElementInRun& entry);  // null if the element doesn't exist
    void refreshSteps(Element& element, ElementInRun& entry);
    void updateBefore(ElementInRun& entry);
    void refreshChangedElement(ElementId id);
    void joinConstrainer(Element& element);
    void addOwnStep(RegenNode& node, ElementInRun& element);
    static bool mayPropagate(const RegenNode& node, const ElementInRun& element, bool secondPass);
    void propagate(const RegenNode& node, const ElementInRun& element, bool secondPass);
    void offerToConstrainers(const RegenNode& node);
    static bool joinsFollowersLater(const RegenNode& node);
    const DeferredFollowers* findDeferredFollowers(const RegenNode& node) const;  // null if there are none
    void addFollowers(RegenNode& node, ElementInRun& element);
    void addFollower(RegenNode& node, const Atom& atom);
    Followers getFollowers(const RegenNode& node, ElementInRun& element);
    const ClassInRun& findClass(const ARuntimeClass* elementClass);
    void addDeterministicStep(RegenNode& node, ElementInRun& element, bool runsInAnyCase);

    // ---- Order of the steps (RegenEngine_Order.cpp) ---------------------------------------------------------------
    struct Ready {
        long order;
        RegenNode* node;
        bool operator>(const Ready& other) const { return order > other.order; }
        bool operator<(const Ready& other) const { return order < other.order; }
    };
    void pushReady(RegenNode& node);
    bool takeReady(Ready* next);
    void queueStep(RegenNode& node);
    void queueWaitingStep(RegenNode& node);
    bool isLeftOut(const RegenNode& node) const;
    bool isCutOfKnownSolid(const RegenNode& node) const;
    bool areOnlyCutsWaiting() const;
    RegenNode* takeNextStep();
    void refreshParents(RegenNode& node);
    bool waitForParent(RegenNode& node);
    RegenNode* findWaiting(const Atom& parent, const RegenNode& except);
    RegenNode* findWaitingGeomStep(const Atom& snapshot, const RegenNode& except);
    RegenNode* findWaitingBeforeFinish(RegenNode& finish);
    void releaseWaitingSteps(RegenNode& node);
    bool openRings();
    void openRing(const std::vector<RegenNode*>& ring);
    std::vector<std::vector<RegenNode*>> findRings();
    void unpark(RegenNode& node);
    void takeStep(RegenNode& node);  // so that it no longer waits
    void dropStep(RegenNode& node);
    void reportRing(const std::vector<RegenNode*>& ring);
    AString describe(const std::vector<RegenNode*>& nodes) const;

    // ---- Running a step (RegenEngine_Execute.cpp) -----------------------------------------------------------------
    Err execute(RegenNode& node);
    bool isSkipped(RegenNode& node);
    bool hasChangedParent(const RegenNode& node) const;
    bool hasChangedSince(const Atom& atom, const RegenNode& follower) const;
    void addToLog(RegenLog& log, const RegenNode& node) const;
    void setChanged(RegenNode& node);
    void stepEnded(RegenNode& node, bool didNothing);
    void reportFailure(const FailureDefinitionId& id, const RegenNode& node, const AString& reason);
    void takeUpDeferredTouches();

    void setRegenerating(RegenNode& node, bool isRegenerating);

    // Shortcuts for atoms of the same element, which are the most common.
    ElementInRun& getElement(ElementId id, const RegenNode& from);
    RegenNode& getNode(const Atom& atom, const RegenNode& from);
    RegenNode* findNode(const Atom& atom, const RegenNode& from) const;

    ADocument* m_doc;
    RegenStepRepository* m_repository;
    RegenNodes& m_nodes;  // owned by the repository
    const RegenerateOptions& m_options;
    const ElemRecIterTest* m_elementTest;
    const RegenStepPredicate* m_stepTest;

    RegenNode::Time m_now = 1;
    int m_pass = 1;
    bool m_isEnding = false;
    bool m_cutsWait = false;
    RegenNode::Time m_endedAt = 0;
    bool m_hasRunStep = false;     // in this pass
    bool m_hasLateChange = false;  // a step may have run too early: in a ring, or before an atom joined

    std::vector<WaitedBefore> m_waitedBefore;
    std::vector<ElementId> m_updatedBefore;
    std::unordered_map<int, std::vector<ElementId>> m_constrainers;  // by constrained element
    std::unordered_map<const ARuntimeClass*, ClassInRun> m_classes;  // those looked up so far
    std::vector<ElementId> m_parentsChanged;

    std::deque<RegenNode*> m_joined;                   // to be handled, in this order
    std::unordered_map<int, AtomsOfType> m_types;      // for class parents
    std::unordered_map<Atom, long> m_classesFollowed;  // by class parent: see addFollowers
    std::vector<RegenNode*> m_handled;                 // in this pass
    std::vector<RegenNode*> m_toOfferAgain;            // a subset of these, for the second call of propagateStep
    size_t m_numOfferedAgain = 0;
    std::vector<RegenNode*> m_changes;    // in this pass
    std::vector<RegenNode*> m_postponed;  // their steps wait for the next pass
    std::vector<RegenNode*> m_cutsLeft;   // their steps wait for the next regeneration
    // Most steps become ready in the order in which they were added.
    std::vector<Ready> m_readyInOrder;
    size_t m_numTakenInOrder = 0;
    std::priority_queue<Ready, std::vector<Ready>, std::greater<Ready>> m_readyLate;  // those that had to wait
    int m_numParked = 0;                                                              // steps waiting for another one
    RegenNode* m_running = nullptr;
    std::unique_ptr<RegenStepExecutionData> m_executionData;
    std::vector<std::pair<ADocument*, Atom>> m_deferredTouches;
    kvo::Set<Atom> m_regenerating;          // touched, waiting or changed, as of the last request
    std::vector<RegenNode*> m_newlyMarked;  // nodes that have changed in this respect since then
    bool m_isRegeneratingRead = false;      // the running step holds the set, so it must be kept up to date
};
