// Makes sure that an adaptive instance has one point in the project for each point of its family, and one for its axes.
// This is checked when the instance is created, when its type changes, and when its family is reloaded.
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
// Creates a driving point for the instance; returns -1 on failure.
ElementId createAdaptiveDrivingPoint(ADocument* doc, ElementId instanceId, const Trf& placement);
ElementId createAdaptiveCSysPoint(const FamilyInstance& instance);  // the point for its axes

// Only checks the points: new ones are created after the regeneration.
class ManageFlexGeomFamRefStep : public RegenStep {
public:
    explicit ManageFlexGeomFamRefStep(ElementId instanceId);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
