// Steps that choose the type of an instance, and steps that others depend on to be notified about its type and
// position.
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

// Marks the point when the type has been chosen and has its geometry.
class FamInstSymbolStep : public DoNothingPropagationStep {
public:
    explicit FamInstSymbolStep(ElementId instance) : DoNothingPropagationStep(AtomType::SettledType, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Marks the point when the instance and its parts have also been positioned.
class FamInstSymbolAndTrfStep : public DoNothingPropagationStep {
public:
    explicit FamInstSymbolAndTrfStep(ElementId instance)
        : DoNothingPropagationStep(AtomType::SettledTypeAndTransform, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Runs after the family was reloaded. Updates the instance's data that depend on it, and whether it is on a work plane.
class FamilyInstanceUpdateForFamReloadStep : public RegenStep {
public:
    explicit FamilyInstanceUpdateForFamReloadStep(ElementId instance) : RegenStep(AtomType::FamilyReload, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// Marks the point when it is known whether the instance bounds rooms. Only rooms depend on it, so it is skipped if it
// can't affect them.
class FamilyInstanceRoomBoundingUpdateStep : public DoNothingPropagationStep {
public:
    explicit FamilyInstanceRoomBoundingUpdateStep(ElementId instance)
        : DoNothingPropagationStep(AtomType::RoomBounding, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};
