// After each regeneration an instance is held against its hosts: whether it still cuts one of them, and whether it
// still stands on its face. One that has slid off goes over to the next face in the same plane, or keeps its place
// without a host.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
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

// Ledges and the like. They stand on their plane with the middle of their line, others with their origin.
bool liesAlongLine(const FamilyInstance& instance);
XYZ getPlaceOnPlane(const FamilyInstance& instance);
// Instances on faces; with the flag only those on upper or lower faces of floors, ceilings and roofs.
bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly);
bool isInstOriginOffHostFace(const FamilyInstance* instance);
// The wall, floor, ceiling or roof that carries the instance, hung from it or on one of its faces; none for what stands
// on a plane. Where the host has ended before the instance, this keeps its place, and a warning says so.
ElementId getCarryingHostId(const FamilyInstance* instance);
// The same for the sides of a column, and for a desk or a panel.
ElementId getCarryingComponentId(const FamilyInstance* instance);

// A face of an element of the host's kind, in the plane on which the instance stands, that it stands on. For a copy,
// the instance that it was copied from tells what kind its host is of; null for others. With the flag it may also stand
// in a hole of the face. Empty when there is none, or when that is the face on which the instance stands already: then
// `isOwn`.
void findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, const FamilyInstance* source,
                                 bool ignoreHoles, Owner<GeomRef>* face, bool* isOwn = nullptr);
// The same for one of which nobody knows any more on what kind of host it stood: it has been lifted as far off its
// plane.
void findFaceInPlane(const ADocument* doc, const FamilyInstance* instance, double lifted, Owner<GeomRef>* face);
// The instance stays where it is while its work plane changes.
void changeWorkPlane(ADocument* doc, FamilyInstance* instance, ElementId planeId);
// The same for one on a work plane, which goes to that of a face, or without one to a free plane like its own, and cuts
// what it stands on from then on. Fails when no such plane can be made.
Err standOnFace(ADocument* doc, FamilyInstance* instance, const GeomRef* face);
// Looks for it after the transaction. A warning names instances that have none any more.
void postFindNewHostCallback(const FamilyInstance* instance);
