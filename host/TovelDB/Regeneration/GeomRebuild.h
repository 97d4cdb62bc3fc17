// The geometry of one element is made again: from the state before the first list in which a step runs, through that
// list and all later ones, to the finish. Steps run whole lists because each works on what the ones before it left: a
// join applied to an end that is joined already would extend it twice.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/SharedConst.h"
#include "TovelDB/Document/GeomSnapshots.h"

#include <memory>

class Element;
class GRep;
class GeomStep;
class RegenStepExecutionData;

class GeomRebuild {
public:
    // Runs the step in its place: starts a rebuild if none has come so far.
    static Err runStep(Element& element, int stepId, const RegenStepExecutionData* data, bool* didNothing);
    // Completes the graphics, from the state after the last list.
    static Err finish(Element& element, const RegenStepExecutionData* data, bool* didNothing);

    // The graphics as they stood after a list, or in the state GStepType::JoinedEnds. After opening a document that is
    // not known and is worked out again, on a copy of the element. Null when it has no such state.
    static const GRep* getStateAfter(Element& element, int list);
    // For a copy that is in no document and has lost some of its steps: makes its graphics again, from the list on.
    // False when the state before is not known, or nothing comes of it.
    static bool remakeCopy(Element& copy, int list);

    // While the finish of an element draws references only, it has not written to the element yet.
    static bool isWritingUnseen(Element& element);
    // What is copied meanwhile, for undo, has the graphics that were there before.
    class FormerGraphics {
    public:
        explicit FormerGraphics(Element& element);
        ~FormerGraphics();
        FormerGraphics(const FormerGraphics&) = delete;
        FormerGraphics& operator=(const FormerGraphics&) = delete;

    private:
        Element* m_element;  // null when they are in their place
        SharedConst<GRep> m_drawnAnew;
    };

    explicit GeomRebuild(Element& element);

    // A step tries something and takes it back: the rebuild goes on, even if the trial changed the element.
    bool isRunning() const { return m_running != nullptr; }
    void keepRunningStep(Element& exchanged);  // the element's fields were exchanged with those of this copy

private:
    static Err finishReferences(Element& element);
    void startBefore(int list, int index);
    Err runUpTo(int list, int index, const RegenStepExecutionData* data, bool* didNothing);
    Err runOne(GeomStep& step, const RegenStepExecutionData* data);
    void listEnded(int list);
    void keepJoinedEnds();
    void giveUp();

    Element& m_element;
    SharedConst<GRep> m_oldGRep;
    GeomSnapshots m_oldSnapshots;
    int m_list = 1;  // the next step to run is here
    int m_index = 0;
    bool m_isGivenUp = false;  // the old graphics are back; nothing more runs
    bool m_isUnseen = false;   // nobody knows yet that the graphics are drawn again
    GeomStep* m_running = nullptr;
};
