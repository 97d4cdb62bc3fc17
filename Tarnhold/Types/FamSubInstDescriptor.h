// Describes a nested instance in a type of a family with nested shared families. Each placed instance of the type gets
// a real sub-instance that matches this description.
#pragma once

#include "Family/FamRef.h"
#include "Ostrel/Trf.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Parameters/FamilyParams.h"

class GCurve;

// Adds geometry steps to a sub-instance and keeps them up to date.
class FamSubInstGStepAdder : public AObject {
    A_CLASS(FamSubInstGStepAdder)
public:
    ~FamSubInstGStepAdder() override;
    virtual FamSubInstGStepAdder* clone() const = 0;  // the caller owns the result
    virtual bool needsGSteps(const FamilyInstance* subInstance) const = 0;
    virtual void addGSteps(FamilyInstance* subInstance) const = 0;
    virtual void getGStepIds(Arr<int>* ids, const FamilyInstance* subInstance) const = 0;
    virtual bool isGStepInSync(const FamilyInstance* subInstance, int stepId) const = 0;
    virtual bool syncGStep(FamilyInstance* subInstance, int stepId) const = 0;  // true if something changed
};

class FamSubInstDescriptor {
    A_RECORD(FamSubInstDescriptor)
public:
    FamSubInstDescriptor();
    FamSubInstDescriptor(FamSubInstDescriptor&&) noexcept;
    FamSubInstDescriptor& operator=(FamSubInstDescriptor&&);
    ~FamSubInstDescriptor();

    // Adds everything that the description refers to: the type of the part, elements in its values, and its references.
    void addParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents) const;
    bool namesDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) const;  // whether a value was deleted
    void updateForDeletion(UpdateForDeletionArgs* args, const ControlledDocAccess& doc, ElementId ownerId,
                           const kvo::Closure1<ElementId, bool>& isDeleted);

    // For a type that is the mirror image of the outer one.
    void mirror(const Trf& trf);

    Owner<GCurve> m_oGCurve;  // curve of a curve-driven part, in the coordinates of the outer family
    Owner<FamSubInstGStepAdder> m_oGStepAdder;
    OwnerArr<FamilyRef> m_refs;  // copied to each sub-instance
    FamilyParams m_instParams;
    Trf m_relTrf;  // relative to the outer family
    ElementId m_masterSymId;
    FamElemVisibility m_visibility;
    StructuralType::Enum m_eStructType = StructuralType::NonStructural;
    bool m_bFlippedX = false;
    bool m_bFlippedY = false;
};
