// Ends a wall at the walls to which it is joined: two walls form a mitred corner, any others there and walls that end
// on a side are butted.
#pragma once

#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class VWall;

// The distance by which the solids of joined walls extend into this one from an end, along its line. Glazed walls start
// beside them. Walls that cover no more than half of its height don't count.
double getOccupiedLengthAtEnd(const VWall& wall, int end);
void addParentsOfOccupiedLength(const VWall& wall, Arr<Atom>* parents);  // for both ends

// Adds the phases of the wall and of everything joined at the end, because they determine which walls meet.
void addPhasesAtEnd(const VWall& wall, int end, Arr<Atom>* parents);

class WallEndGStep : public GeomStep {
    A_CLASS(WallEndGStep)
public:
    WallEndGStep(VWall* wall, int end);
    // Adds a step for the end if it is joined; otherwise removes it.
    static void update(VWall* wall, int end);

    int getEnd() const { return m_end; }

    // GeomStep
    int getGStepType() const override { return GStepType::Join; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

private:
    WallEndGStep() = default;
    int m_end = 0;
};
