#pragma once

class FamilyInstance;

// Discards the distances that the instance keeps from nearby elements, and measures them again once everything has been
// moved: those elements may be moving, too.
void measureAfterMoves(FamilyInstance* instance);
