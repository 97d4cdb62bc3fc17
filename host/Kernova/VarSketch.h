// A sketch whose curves follow the dimensions between them and to the world outside.
// Solved for each direction: one unknown for each line across it, joined ends shared. Rows enter in the order outside
// references, locked or driven dimensions, other ones, weak ones, present positions; dependent rows are dropped.
#pragma once
#include "Kernova/Sketch.h"

class Dimension;
class SketchSystem;

class VarSketch : public Sketch {
    A_CLASS(VarSketch)
public:
    VarSketch() = default;
    VarSketch(ADocument* doc, ElementId sketchPlane) : Sketch(doc, sketchPlane) {}

    // Curves moved since their freedoms were last measured.
    bool needsAutodim(const ADocument* doc) const;
    void markForAutodim(ADocument* doc, bool force);

    // Leaves every remaining freedom measured by exactly one weak segment, to the nearest parallel target.
    Err updateAutodim(ADocument* doc, bool preferJoinedCurveEnds, bool keepExisting, bool touch);

    // Accepts the weak dimensions as they are.
    void acceptAutodim();

    // Moves the curves to where the dimensions hold them. 0 also when a dimension contradicts; then it is in `skipped`.
    Err solve(kvo::Set<ElementId>* skipped);

    // Element
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;

protected:
    RegenStep* createAbsorbStep() const override;

private:
    friend class SolveSketchStep;

    bool m_needsAutodim = false;
};
