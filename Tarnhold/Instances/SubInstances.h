// A component whose family holds shared families is several instances: the one that the user placed, and a real
// instance for each shared family nested in it. The type of the outer one says what its parts look like, and the parts
// follow it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Atom;
class FamSubInstDescriptor;
class FamilyInstance;
class FamilySymbol;
class RegenStep;

// What each part looks like that stands for this instance in the content of a family.
FamSubInstDescriptor makeSubInstDescriptor(const FamilyInstance* nested);

struct SubInstPlace {
    const FamilyInstance* superInstance = nullptr;
    const FamilySymbol* superType = nullptr;
    const FamSubInstDescriptor* descriptor = nullptr;  // null: the outer instance knows no such part, or it is no part
};
// Reports what is missing, except for parts that are about to go, when the flag says so.
SubInstPlace findSubInstDescriptor(const FamilyInstance* part, bool quiet = false);
bool subInstHasGStepAdder(const FamilyInstance* part);

// New, not yet in the document; null when it cannot be made.
FamilyInstance* createSubInstFromDescriptor(const FamSubInstDescriptor& descriptor, ADocument* doc,
                                            const FamilyInstance* superInstance);

// A copy gets parts of its own in place of those that were not copied with it.
void forgetPartsOfOthers(FamilyInstance* copy);

// ---- Regeneration: the step that makes the parts of an instance, and those by which a part follows -----------------
RegenStep* makeCreateSubInstsStep(const FamilyInstance* superInstance);
void getSubInstAtoms(const FamilyInstance* part, Arr<Atom>* atoms);
void getSubInstRegenSteps(const FamilyInstance* part, Arr<RegenStep*>* steps);
