// For project elements with copies in the content documents of families: lists the atoms that must update the copies
// when they change. Classes without an adder have no such copies.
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
