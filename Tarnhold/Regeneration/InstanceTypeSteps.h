// The steps by which an instance gets the type that fits it, and those that others follow to notice its type and
// place.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstanceGoodSymbolStep : public RegenStep {
public:
    explicit FamilyInstanceGoodSymbolStep(ElementId instance) : RegenStep(AtomType::TypeChoice, instance) {}
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// The type is chosen and has its shape.
class FamInstSymbolStep : public DoNothingPropagationStep {
public:
    explicit FamInstSymbolStep(ElementId instance) : DoNothingPropagationStep(AtomType::SettledType, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// The instance stands where it belongs too, and so do its parts.
class FamInstSymbolAndTrfStep : public DoNothingPropagationStep {
public:
    explicit FamInstSymbolAndTrfStep(ElementId instance)
        : DoNothingPropagationStep(AtomType::SettledTypeAndTransform, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// The family was loaded again: what the instance keeps because of it, and whether it stands on a work plane, follow.
class FamilyInstanceUpdateForFamReloadStep : public RegenStep {
public:
    explicit FamilyInstanceUpdateForFamReloadStep(ElementId instance) : RegenStep(AtomType::FamilyReload, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// Whether the instance bounds rooms is settled. Only rooms follow it, so it is skipped where that cannot matter.
class FamilyInstanceRoomBoundingUpdateStep : public DoNothingPropagationStep {
public:
    explicit FamilyInstanceRoomBoundingUpdateStep(ElementId instance)
        : DoNothingPropagationStep(AtomType::RoomBounding, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};
