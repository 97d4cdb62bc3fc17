// Determines which dimensions constrain the reference planes of a family, and which planes may move. Used by the
// family's steps, the plane solver and the overconstraint check.
#pragma once

#include "Constraints/FamilyDocumentSteps.h"

class ADocument;
class Element;
class Family;
class RegenStepRepository;

// The planes and levels of the family and the dimensions that may constrain them, sorted by id.
Arr<const Element*> getPlanesAndTies(const Family& family);
// Levels are only solved in the newer kind of family.
bool isSolvedPlane(const Element* element, bool isNew2010);

// With a repository, references moved by this regeneration count as fixed, too, except those to elements drawn in this
// change (`drawnNow`, may be null). `knownRefs`, which may be null, receives references to other elements with a known
// position.
bool isConstrainingDimension(ElementId id, const ADocument* doc, bool isNew2010, const RegenStepRepository* repository,
                             kvo::Set<std::pair<ElementId, int>>* knownRefs,
                             const kvo::Set<ElementId>* drawnNow = nullptr);

struct RefPlaneClasses {
    RefPlaneSolveInput solveInput;
    kvo::Set<ElementId> freePlanes;
    kvo::Set<ElementId> dummySketchPlanes;  // in the sketches of dummy references; these are fixed, too
};
RefPlaneClasses classifyFamRefPlanes(const Family* family, const RegenStepRepository* repository);
