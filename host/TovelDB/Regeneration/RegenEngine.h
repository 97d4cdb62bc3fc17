// One regeneration of a document: from what was touched it finds the steps that must run, runs each after everything it
// depends on, and stops when nothing changes any more.
//
// An atom is *in the run* when it was touched or when its step waits. Work goes in passes. In each pass the atoms in
// the run are handled, which brings in the steps that depend on them (RegenEngine_Spread.cpp); the steps then run in
// the order of their parents (RegenEngine_Order.cpp); what they touch joins the pass. A step that has run already and
// is reached again runs in the next pass.
//
// Whether a step has a reason to run is a matter of time: an event counter notes when each atom changed and when each
// step ran, and a step is due when one of its parents changed after it ran.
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

    // ---- Told by the repository while the regeneration runs ------------------------------------------------------
    void onTouched(RegenNode& node);
    void onStepAdded(RegenNode& node, bool mayRunAgainNow);
    void onForgotten(RegenNode& node);
    void onParentsChanged(ElementId element) { m_parentsChanged.push_back(element); }
    // Within a running step, another regeneration asked the element.
    void onAskedByAnother(ElementId element);

    // ---- Asked by the running step ------------------------------------------------------------------------------
    const kvo::Set<Atom>& getRegeneratingAtoms();
    bool isRunning(const Atom& atom) const { return m_running && m_running->atom == atom; }
    const Atom* getRunningAtom() const { return m_running ? &m_running->atom : nullptr; }  // null between steps
    void touchDeferred(ADocument* doc, const Arr<Atom>& atoms);

private:
    struct AtomsOfType {
        std::vector<RegenNode*> all;      // that ever joined
        std::vector<RegenNode*> waiting;  // in the order of adding; also some that are done
        RegenNode::Time changedAt = 0;
    };
    struct Followers {
        std::vector<Atom> steps;
        std::vector<Atom> classes;  // atoms that name a class; those who follow them are not listed one by one
    };
    // What waited before the innermost transaction began, and comes back when that is rolled back.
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
    void letRestWait();
    void end();
    void keepForRollback(const WaitedBefore& before);
    void clear();

    // ---- What joins the run (RegenEngine_Spread.cpp) --------------------------------------------------------------
    void spread();
    void join(RegenNode& node);
    void handle(RegenNode& node);
    ElementInRun* joinElement(ElementInRun& entry);  // null when there is no such element
    void askSteps(Element& element, ElementInRun& entry);
    void updateBefore(ElementInRun& entry);
    void askChangedElement(ElementId id);
    void joinConstrainer(Element& element);
    void addOwnStep(RegenNode& node, ElementInRun& element);
    static bool mayPassOn(const RegenNode& node, const ElementInRun& element, bool secondPass);
    void propagate(const RegenNode& node, const ElementInRun& element, bool secondPass);
    void offerToConstrainers(const RegenNode& node);
    static bool joinsFollowersLater(const RegenNode& node);
    const LateFollowers* findLateFollowers(const RegenNode& node) const;  // null when there are none
    void addFollowers(RegenNode& node, ElementInRun& element);
    void addFollower(RegenNode& node, const Atom& atom);
    Followers getFollowers(const RegenNode& node, ElementInRun& element);
    const ClassInRun& findClass(const ARuntimeClass* elementClass);
    void addDeterministicStep(RegenNode& node, ElementInRun& element, bool runsInAnyCase);

    // ---- In which order (RegenEngine_Order.cpp) -------------------------------------------------------------------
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
    RegenNode* takeNextStep();
    void askParents(RegenNode& node);
    bool waitForParent(RegenNode& node);
    RegenNode* findWaiting(const Atom& parent, const RegenNode& except);
    RegenNode* findWaitingGeomStep(const Atom& snapshot, const RegenNode& except);
    RegenNode* findWaitingBeforeFinish(RegenNode& finish);
    void letWaitersGo(RegenNode& node);
    bool openRings();
    void openRing(const std::vector<RegenNode*>& ring);
    std::vector<std::vector<RegenNode*>> findRings();
    void unpark(RegenNode& node);
    void takeStep(RegenNode& node);  // it does not wait any more
    void dropStep(RegenNode& node);
    void reportRing(const std::vector<RegenNode*>& ring);
    AString describe(const std::vector<RegenNode*>& nodes) const;

    // ---- Running one step (RegenEngine_Execute.cpp) ---------------------------------------------------------------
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

    // Most atoms that a node has to do with are of its own element, which need not be looked for.
    ElementInRun& getElement(ElementId id, const RegenNode& from);
    RegenNode& getNode(const Atom& atom, const RegenNode& from);
    RegenNode* findNode(const Atom& atom, const RegenNode& from) const;

    ADocument* m_doc;
    RegenStepRepository* m_repository;
    RegenNodes& m_nodes;  // of the repository
    const RegenerateOptions& m_options;
    const ElemRecIterTest* m_elementTest;
    const RegenStepPredicate* m_stepTest;

    RegenNode::Time m_now = 1;
    int m_pass = 1;
    bool m_isEnding = false;
    RegenNode::Time m_endedAt = 0;
    bool m_hasRunStep = false;     // in this pass
    bool m_hasLateChange = false;  // something joined after steps had run, so that one may have run too early

    std::vector<WaitedBefore> m_waitedBefore;
    std::vector<ElementId> m_updatedBefore;
    std::unordered_map<int, std::vector<ElementId>> m_constrainers;  // by constrained element
    std::unordered_map<const ARuntimeClass*, ClassInRun> m_classes;  // those looked for
    std::vector<ElementId> m_parentsChanged;

    std::deque<RegenNode*> m_joined;                   // to be handled, in this order
    std::unordered_map<int, AtomsOfType> m_types;      // for parents that name a class
    std::unordered_map<Atom, long> m_classesFollowed;  // in this pass: since when their followers had to know
    std::vector<RegenNode*> m_handled;                 // in this pass
    std::vector<RegenNode*> m_toAskAgain;              // of these, to be offered to propagateStep a second time
    size_t m_numAskedAgain = 0;
    std::vector<RegenNode*> m_changes;    // in this pass
    std::vector<RegenNode*> m_postponed;  // their steps wait for the next pass
    // Most steps become ready in the order in which they were added.
    std::vector<Ready> m_readyInOrder;
    size_t m_numTakenInOrder = 0;
    std::priority_queue<Ready, std::vector<Ready>, std::greater<Ready>>
        m_readyLate;      // those that had to wait for others
    int m_numParked = 0;  // steps that wait for another one
    RegenNode* m_running = nullptr;
    std::unique_ptr<RegenStepExecutionData> m_executionData;
    std::vector<std::pair<ADocument*, Atom>> m_deferredTouches;
    kvo::Set<Atom> m_regenerating;          // touched, waiting or changed, as last asked for
    std::vector<RegenNode*> m_newlyMarked;  // whose atoms have joined or left them since
    bool m_isRegeneratingRead = false;      // by the running step, which sees them change
};
