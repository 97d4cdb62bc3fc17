// Steps that keep the parameters of a type consistent with those of its family. They run before the type's geometry
// step.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// Adds parameters that are new in the family.
class RegenStepAddFamilyParam : public RegenStep {
public:
    explicit RegenStepAddFamilyParam(ElementId typeId) : RegenStep(AtomType::TypeParamAdded, typeId) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Applies all other changes to the family's parameters: deleted ones, kinds and formulas.
class AdjustFamilyParamsStep : public RegenStep {
public:
    explicit AdjustFamilyParamsStep(ElementId typeId) : RegenStep(AtomType::TypeParamsAdjusted, typeId) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Removes the paint from the faces of a wall type.
class RegenStepFaceTypes : public RegenStep {
public:
    explicit RegenStepFaceTypes(ElementId typeId) : RegenStep(AtomType::TypeFaceTypes, typeId, 0) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
