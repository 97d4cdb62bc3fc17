// Signs, lamps and ledges that hang in the air: their wall or ceiling is gone, or they were placed above their level.
// So does what was drawn in place and has left all that it stood on. They go up and down with the storey in which they
// hang.
#pragma once

class FamilyInstance;

bool hangsInAir(const FamilyInstance& instance);
