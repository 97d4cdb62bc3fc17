// A component whose family contains shared families consists of several instances: the one placed by the user, and a
// sub-instance (a part) for each nested shared family. The type of the outer instance describes its parts, and they are
// kept in step with it.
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

// Describes the parts that correspond to this instance in the content of a family.
FamSubInstDescriptor makeSubInstDescriptor(const FamilyInstance* nested);

struct SubInstPlace {
    const FamilyInstance* superInstance = nullptr;
    const FamilySymbol* superType = nullptr;
    const FamSubInstDescriptor* descriptor = nullptr;  // null if there is no such part
};
// Warns if anything is missing. `quiet` suppresses this for parts that are about to be deleted.
SubInstPlace findSubInstDescriptor(const FamilyInstance* part, bool quiet = false);
// Until the end of a regeneration, a component can have another type and still the parts of its former one.
bool isWaitingForParts(const FamilySymbol& type);
bool subInstHasGStepAdder(const FamilyInstance* part);
// Whether the nested part is hidden in its family, on its own or with a component that contains it.
bool isHiddenPart(const FamilyInstance& part);

// Returns a new instance that isn't in the document yet, or null on failure.
FamilyInstance* createSubInstFromDescriptor(const FamSubInstDescriptor& descriptor, ADocument* doc,
                                            const FamilyInstance* superInstance);

// Removes references to parts of the original that weren't copied. The copy then gets its own.
void forgetPartsOfOthers(FamilyInstance* copy);

// ---- Regeneration: the steps that create parts and keep them up to date ---------------------------------------------
RegenStep* makeCreateSubInstsStep(const FamilyInstance* superInstance);
void getSubInstAtoms(const FamilyInstance* part, Arr<Atom>* atoms);
void getSubInstRegenSteps(const FamilyInstance* part, Arr<RegenStep*>* steps);
