// Signs, lamps and ledges that hang in the air: their wall or ceiling is gone, or they were placed above their level.
// They go up and down with the storey in which they hang.
#pragma once

class FamilyInstance;

bool hangsInAir(const FamilyInstance& instance);
