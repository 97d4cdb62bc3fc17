// The steps that keep the values of a type in line with those that its family has. Its geometry step follows them.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// Gives the type the parameters that its family has got since.
class RegenStepAddFamilyParam : public RegenStep {
public:
    explicit RegenStepAddFamilyParam(ElementId typeId) : RegenStep(AtomType::TypeParamAdded, typeId) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Takes over what else has changed in the family's set: parameters that are gone, kinds, formulas.
class AdjustFamilyParamsStep : public RegenStep {
public:
    explicit AdjustFamilyParamsStep(ElementId typeId) : RegenStep(AtomType::TypeParamsAdjusted, typeId) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// The faces of a wall type lose their paint.
class RegenStepFaceTypes : public RegenStep {
public:
    explicit RegenStepFaceTypes(ElementId typeId) : RegenStep(AtomType::TypeFaceTypes, typeId, 0) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
