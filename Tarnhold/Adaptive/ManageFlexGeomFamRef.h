// Sees to it that an adaptive instance has one point in the project for each point of its family, and one that carries
// its axes: when it is made, when its family is loaded again with other points, and after it got another type.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Regeneration/RegenStep.h"

class ADocument;
class FamilyInstance;
class Trf;

Err manageFlexGeomFamRef(ADocument* const& doc, ElementId instanceId);
bool isValidFamInstForFlexGeomFamRef(const FamilyInstance* instance);
bool isFlexGeomFamRefUpToDate(const FamilyInstance* instance);
// A point of the instance; -1 when there is none.
ElementId createAdaptiveDrivingPoint(ADocument* doc, ElementId instanceId, const Trf& placement);
ElementId createAdaptiveCSysPoint(const FamilyInstance& instance);  // the one that carries its axes

// Only looks: points are made after the regeneration.
class ManageFlexGeomFamRefStep : public RegenStep {
public:
    explicit ManageFlexGeomFamRefStep(ElementId instanceId);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
