// Cupboards and sockets on walls are mounted at the height drawn in their family, plus their own elevation. When the
// drawn height changes, because of another type or a new value, they move up or down with it. Doors and windows aren't
// affected.
#pragma once

class FamilyInstance;
class FamilySymbol;

// Does so if the latest change was one of the drawn height.
void followDrawnHeight(FamilyInstance* instance);
// How much higher the component is in its wall than it would be with the other type. 0 if it isn't in a wall.
double getRiseInWall(const FamilyInstance& instance, const FamilySymbol& otherType);
