// Cuts a column at its end planes: flush with what it is attached to, otherwise horizontal, or perpendicular to its
// axis if so set.
#pragma once

#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

struct XYZ;

class ColumnEndGStep : public GeomStep {
    A_CLASS(ColumnEndGStep)
public:
    ColumnEndGStep(Element* column, int end);

    // The column's step for an end; null if there is none.
    static const ColumnEndGStep* find(const Element* column, int end);

    // The cut style of an end, stored as an integer parameter.
    enum CutStyle { Level = 0, Square = 1 };
    static bool isSquare(const Element* column, int end);
    // Parameters for the cut style of each end, and its extension beyond the plane.
    static void addParams(Element* column);
    static void removeParams(Element* column);
    // The plane goes through the end of the driving curve, or through its intersection with the supporting beam. The
    // normal points out of the column. Fails without a driving curve.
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
