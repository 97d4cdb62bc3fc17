#pragma once

class FamilyInstance;

// Forgets how far the instance is from others, and measures it when all are where they belong: what it keeps its
// distance from may be moved with it.
void measureAfterMoves(FamilyInstance* instance);
