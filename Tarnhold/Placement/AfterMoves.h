// Discards the distances that an instance keeps from nearby elements, and measures them again once everything has been
// moved: those elements may be moving, too.
#pragma once

class FamilyInstance;

void measureAfterMoves(FamilyInstance* instance);
