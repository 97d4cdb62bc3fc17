// Rebuilds the geometry of an element: starts from the snapshot before the first list with a step to run, then runs
// this list and all later ones, up to the finish. Whole lists must run, because each step works on the result of the
// previous ones: applying a join to an end that is already joined would extend it twice.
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
    // Runs a step together with the steps before it; starts a rebuild if necessary.
    static Err runStep(Element& element, int stepId, const RegenStepExecutionData* data, bool* didNothing);
    // Completes the graphics after the last list.
    static Err finish(Element& element, const RegenStepExecutionData* data, bool* didNothing);

    // The graphics after a list, or in the state GStepType::JoinedEnds. After a document was opened, they are
    // recomputed on a copy of the element. Null if the element has no such state.
    static const GRep* getStateAfter(Element& element, int list);
    // For a copy that is in no document and has lost some of its steps: rebuilds its graphics from this list on. False
    // if the snapshot before it is missing or the rebuild fails.
    static bool remakeCopy(Element& copy, int list);

    // Whether the element's finish is redrawing references only; this doesn't count as a change yet.
    static bool isWritingUnseen(Element& element);
    // During that time, copies for undo must contain the old graphics.
    class FormerGraphics {
    public:
        explicit FormerGraphics(Element& element);
        ~FormerGraphics();
        FormerGraphics(const FormerGraphics&) = delete;
        FormerGraphics& operator=(const FormerGraphics&) = delete;

    private:
        Element* m_element;  // null if the old graphics are in place
        SharedConst<GRep> m_redrawnGraphics;
    };

    explicit GeomRebuild(Element& element);

    // Steps can try changes and undo them. The rebuild continues, even if the trial changed the element.
    bool isRunning() const { return m_running != nullptr; }
    void keepRunningStep(Element& exchanged);  // call this after swapping the element's fields with this copy's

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
    int m_list = 1;  // the next step to run
    int m_index = 0;
    bool m_isGivenUp = false;  // the old graphics were restored and nothing more runs
    bool m_isUnseen = false;   // redrawing without having touched the element
    GeomStep* m_running = nullptr;
};
