// For what can be told only when an instance stands where it belongs, with the type that it has there.
#pragma once

class FamilyInstance;

// At the end of the regeneration; each update runs once.
void updateAfterMoves(FamilyInstance* instance, void (*update)(FamilyInstance*));
// Forgets how far the instance is from others. What it keeps its distance from may be moved with it.
void measureAfterMoves(FamilyInstance* instance);
