// Keeps instances on their faces and work planes, and in the phases of their hosts.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;
class RegenStepRepository;

// Updates the driver of an instance on a face.
class PointOnFaceDriverRegenStep : public RegenStep {
public:
    explicit PointOnFaceDriverRegenStep(ElementId instance) : RegenStep(AtomType::PointOnFace, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Adds the steps needed for a changed atom of the instance and returns whether there were any.
bool propagatePlacementSteps(const FamilyInstance* instance, const Atom& atom, RegenStepRepository* repository,
                             bool secondPass);
