// Cuts a column off at the planes that end it: flat on what it is attached to or else level, or square to its axis when
// it is set so.
#pragma once

#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

struct XYZ;

class ColumnEndGStep : public GeomStep {
    A_CLASS(ColumnEndGStep)
public:
    ColumnEndGStep(Element* column, int end);

    // The column's step for an end; null when it has none.
    static const ColumnEndGStep* find(const Element* column, int end);

    // What a column's cut style says: a whole number in the parameter of the end.
    enum CutStyle { Level = 0, Square = 1 };
    static bool isSquare(const Element* column, int end);
    // Users choose the cut style of an end, and how far it reaches beyond its plane.
    static void addParams(Element* column);
    static void removeParams(Element* column);
    // Through the end of the driving curve, or where it meets the beam that holds it; the normal points out of the
    // column. Fails without such a curve.
    static Err getPlane(const Element* column, int end, XYZ* normal, XYZ* origin);

    int getEnd() const { return m_end; }

    // GeomStep
    int getGStepType() const override { return GStepType::Join; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* column) override;

private:
    ColumnEndGStep() = default;
    int m_end = 0;
};
