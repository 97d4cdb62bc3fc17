// A sketch whose curves follow the dimensions between them and to the world outside.
// Solved for each direction: one unknown for each line across it, joined ends shared. Rows enter in the order outside
// references, locked or driven dimensions, other ones, weak ones, present positions; dependent rows are dropped.
#pragma once
#include "Kernova/Sketches/Sketch.h"

class ControlledConstDocAccess;
class Dimension;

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

    // Sketch
    void addPlacementParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err placeCurves(const kvo::Set<Atom>& regenerating) override;
    void fieldsReplaced_() override;

private:
    void updateJoints();
    void settle(int tag);

    bool m_needsAutodim = false;
    kvo::Map<int, int> m_joints;  // twice the tag of a curve plus its end, to the joint that the end is part of
    int m_numJoints = 0;
    kvo::Set<int> m_settledTags;  // of curves and points that were placed before
};
