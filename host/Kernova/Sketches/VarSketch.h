// A sketch whose curves follow their dimensions to each other and to geometry outside. Each direction is solved
// separately, with one unknown per line perpendicular to it; joined ends share theirs. Equations are added in this
// order, and dependent ones are dropped: outside references, locked or driven dimensions, other dimensions, weak ones,
// current positions.
#pragma once
#include "Kernova/Sketches/Sketch.h"

class ControlledConstDocAccess;
class Dimension;
class SketchEquations;

class VarSketch : public Sketch {
    A_CLASS(VarSketch)
public:
    VarSketch() = default;
    VarSketch(ADocument* doc, ElementId sketchPlane) : Sketch(doc, sketchPlane) {}

    // Curves have changed since the automatic dimensions were last updated.
    bool needsAutodim(const ADocument* doc) const;
    void markForAutodim(ADocument* doc, bool force);

    // Creates weak dimensions so that every remaining degree of freedom is measured by exactly one segment, to the
    // nearest parallel target.
    Err updateAutodim(ADocument* doc, bool preferJoinedCurveEnds, bool keepExisting, bool touch);

    // Keeps the weak dimensions as they are.
    void acceptAutodim();

    // Whether the curves stayed as they were because a line would have had no length.
    bool lacksRoom() const { return m_lacksRoom; }

    // Sketch
    void addPlacementParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err placeCurves(const kvo::Set<Atom>& regenerating) override;
    void fieldsReplaced_() override;

private:
    void restoreCurves(const Trf& motion);
    void updateJoints();
    void applySolution(SketchEquations* equations);
    void settle(int tag);

    bool m_needsAutodim = false;
    bool m_lacksRoom = false;
    kvo::Map<int, int> m_joints;  // joint by end, where the key is twice the curve's tag plus the end
    int m_numJoints = 0;
    kvo::Set<int> m_settledTags;  // of curves and points that have been positioned before
};
