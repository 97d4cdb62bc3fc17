// Keeps instances on the faces and work planes on which they stand, and in the phases of their hosts.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;
class RegenStepRepository;

// Brings the driver of an instance on a face up to date.
class PointOnFaceDriverRegenStep : public RegenStep {
public:
    explicit PointOnFaceDriverRegenStep(ElementId instance) : RegenStep(AtomType::PointOnFace, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// The steps that a changed atom of the instance calls for. True when any was added.
bool propagatePlacementSteps(const FamilyInstance* instance, const Atom& atom, RegenStepRepository* repository,
                             bool secondPass);
