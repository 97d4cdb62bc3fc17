// What is known of one atom while it waits for a regeneration and during it. One table serves the repository, which adds
// to it, and the regeneration, which works it off.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <memory_resource>
#include <unordered_map>
#include <vector>

struct RegenNode {
    explicit RegenNode(const Atom& atom) : atom(atom) {}

    Atom atom;

    // ---- Between regenerations too ------------------------------------------------------------------------------
    Owner<RegenStep> step;       // the step that waits; null when none does
    long order = 0;              // of adding the step
    long since = 0;              // the transaction in which it began to wait or was touched
    bool isTouched = false;      // by something else than its own step
    bool runsInAnyCase = false;  // the step needs no changed parent
    struct Before {  // what waited when the regeneration began
        bool isTouched = false;
        bool hasStep = false;
        bool runsInAnyCase = false;
        long since = 0;
        bool hasWaited() const { return isTouched || hasStep; }
    } before;

    // ---- During a regeneration: times are counted in events, 0 means never --------------------------------------
    long touchedAt = 0;
    long changedAt = 0;  // as its followers see it: touched, or its step did something
    long ranAt = 0;      // its step ended or was skipped
    int handledInPass = 0;
    int ranInPass = 0;
    bool isQueued = false;  // its turn to be handled comes
    bool isOwn = false;     // the waiting step is the element's own, as the element made it last
    bool isListed = false;  // among the changes of this pass
    bool isHeld = false;    // a test leaves the step out, or it waits for the next pass; nobody waits for it
    bool isStuck = false;   // the step is part of a ring that could not be opened
    bool followsFinish = false;  // the finish of the element does not wait for the step
    Owner<RegenStep> finished;   // the step that ran last; it lives until the regeneration ends

    struct Parent {
        Atom atom;
        bool ordersOnly = false;
    };
    std::vector<Parent> parents;  // of the waiting step, as last told
    size_t numParentsPassed = 0;  // those before it do not wait
    std::vector<Atom> openedEdges;  // parents no longer waited for, to open a ring
    RegenNode* waitsFor = nullptr;
    Parent waitsAs;  // the parent behind waitsFor
    std::vector<RegenNode*> waiters;    // steps that wait for this one
    std::vector<RegenNode*> followers;  // steps added by hand that name the atom as parent

    bool hasStep() const { return static_cast<bool>(step); }
};

using RegenNodes = std::pmr::unordered_map<Atom, RegenNode>;
