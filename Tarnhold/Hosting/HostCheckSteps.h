// After each regeneration an instance is held against its hosts: whether it still cuts one of them, and whether it
// still stands on its face. One that has slid off goes over to the next face in the same plane, or keeps its place
// without a host.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;

// For inserts in several hosts; each host looks at a single insert by itself.
class CheckMultiHostCutStep : public RegenStep {
public:
    explicit CheckMultiHostCutStep(ElementId instance) : RegenStep(AtomType::MultiHostCutCheck, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isFaultyStepForPostError() const override { return true; }
};

class CheckPositionWRTHostStep : public RegenStep {
public:
    explicit CheckPositionWRTHostStep(ElementId instance) : RegenStep(AtomType::HostPositionCheck, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Instances on faces; with the flag only those on upper or lower faces of floors, ceilings and roofs.
bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly);
bool isInstOriginOffHostFace(const FamilyInstance* instance);

// A face of another element of the host's kind, in the plane of the host's face, on which the instance stands. With the
// flag it may also stand in a hole of the face. False when there is none.
bool findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, bool ignoreHoles, GeomRef* face);
// Looks for it after the transaction, and tells the user that the instance had left its host.
void postFindNewHostCallback(const FamilyInstance* instance);
