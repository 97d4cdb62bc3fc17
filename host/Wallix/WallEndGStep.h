// Ends a wall on the walls that it is joined to: two walls mitre in a corner, further ones there and walls that end on
// the side of another butt against it.
#pragma once

#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class VWall;

// How far the solids of walls that one is joined to reach into it from an end, along its line: fronts of glass begin
// beside them. Walls that cover no more than half of its height take no room.
double getRoomTakenAtEnd(const VWall& wall, int end);
void addParentsOfRoomTaken(const VWall& wall, Arr<Atom>* parents);  // at both ends

// The phases of the wall and of all that it is joined to at the end say which of them it meets.
void addPhasesAtEnd(const VWall& wall, int end, Arr<Atom>* parents);

class WallEndGStep : public GeomStep {
    A_CLASS(WallEndGStep)
public:
    WallEndGStep(VWall* wall, int end);
    // Gives the wall a step for the end while that is joined, and none otherwise.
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
