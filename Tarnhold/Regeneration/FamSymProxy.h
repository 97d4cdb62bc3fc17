// The properties of a type that its family's regeneration needs, without access to the type itself.
#pragma once

#include "Family/FamRef.h"
#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

// A project element, and whether its id is valid in the document where the family is regenerated.
class FullElementId {
    A_RECORD(FullElementId)
public:
    FullElementId() = default;
    FullElementId(ElementId id, bool isComparable) : m_elemId(id), m_bIdIsComparable(isComparable) {}

    ElementId m_elemId;
    bool m_bIdIsComparable = false;
};

class FamSymProxy {
    A_RECORD(FamSymProxy)
public:
    // Which sides of a host's core the family closes. If m_closureByHost is set, the host decides.
    bool m_closureByHost = false;
    bool m_interiorClosure = false;
    bool m_exteriorClosure = false;
    bool m_bIsHostLayersFlippedY = false;
    bool m_bShouldProcessRegenErrors = false;
    FullElementId m_unplacedOwnerFullId;
    OwnerArr<FamilyRef> m_famRefs;
};
