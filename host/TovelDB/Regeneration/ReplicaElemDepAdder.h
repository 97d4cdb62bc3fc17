// For elements of a project whose copies stand in a family's own document: the atoms that must bring the copies up to
// date when they change. A class without an adder has no such copies.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/DetachedVirtualSlot.h"
#include "Ostrel/ElementId.h"

class Atom;
class ControlledConstDocAccess;

class ReplicaElemDepAdder : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    static void addAtoms(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* atoms);

protected:
    virtual void addAtomsImpl(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* atoms) const = 0;
};
