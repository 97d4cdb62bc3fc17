// Which dimensions of a family tie its reference planes together, and which planes may move. The steps of the family,
// the plane solver and the overconstraint test ask the same questions here.
#pragma once

#include "Constraints/FamilyDocumentSteps.h"

class ADocument;
class Element;
class Family;
class RegenStepRepository;

// The planes and levels of the family, and the dimensions that may tie them, ascending by id.
Arr<const Element*> getPlanesAndTies(const Family& family);
// Levels are solved only in families of the newer kind.
bool isSolvedPlane(const Element* element, bool isNew2010);

// With a repository, references that this regeneration moves count as fixed too, except those to what is drawn in this
// change, which may be null. The set (may be null) takes references to something else whose position is known.
bool isConstrainingDimension(ElementId id, const ADocument* doc, bool isNew2010, const RegenStepRepository* repository,
                             kvo::Set<std::pair<ElementId, int>>* knownRefs,
                             const kvo::Set<ElementId>* drawnNow = nullptr);

struct RefPlaneClasses {
    RefPlaneSolveInput solveInput;
    kvo::Set<ElementId> freePlanes;
    kvo::Set<ElementId> dummySketchPlanes;  // in the sketches of dummy references; they are fixed as well
};
RefPlaneClasses classifyFamRefPlanes(const Family* family, const RegenStepRepository* repository);
