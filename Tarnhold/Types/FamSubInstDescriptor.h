// What a type of a family with nested shared families says about one nested instance: every placed instance of the type
// gets a real sub-instance that looks like this.
#pragma once

#include "Family/FamRef.h"
#include "Ostrel/Trf.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Parameters/FamilyParams.h"

class GCurve;

// Gives a sub-instance geometry steps of its own, and keeps them as they should be.
class FamSubInstGStepAdder : public AObject {
    A_CLASS(FamSubInstGStepAdder)
public:
    ~FamSubInstGStepAdder() override;
    virtual FamSubInstGStepAdder* clone() const = 0;  // the caller's
    virtual bool needsGSteps(const FamilyInstance* subInstance) const = 0;
    virtual void addGSteps(FamilyInstance* subInstance) const = 0;
    virtual void getGStepIds(Arr<int>* ids, const FamilyInstance* subInstance) const = 0;
    virtual bool isGStepInSync(const FamilyInstance* subInstance, int stepId) const = 0;
    virtual bool syncGStep(FamilyInstance* subInstance, int stepId) const = 0;  // true when something changed
};

class FamSubInstDescriptor {
    A_RECORD(FamSubInstDescriptor)
public:
    FamSubInstDescriptor();
    FamSubInstDescriptor(FamSubInstDescriptor&&) noexcept;
    FamSubInstDescriptor& operator=(FamSubInstDescriptor&&);
    ~FamSubInstDescriptor();

    // What the description names: the type of the part, what its values name, and its references.
    void addParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents) const;
    bool namesDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) const;  // in its values
    void updateForDeletion(UpdateForDeletionArgs* args, const ControlledDocAccess& doc, ElementId ownerId,
                           const kvo::Closure1<ElementId, bool>& isDeleted);

    // For a type that mirrors the outer one. Doing it twice changes nothing.
    void mirror(const Trf& trf);

    Owner<GCurve> m_oGCurve;  // of a curve-driven one, in the coordinates of the outer family
    Owner<FamSubInstGStepAdder> m_oGStepAdder;
    OwnerArr<FamilyRef> m_refs;  // as each sub-instance gets them
    FamilyParams m_instParams;
    Trf m_relTrf;  // relative to the outer family
    ElementId m_masterSymId;
    FamElemVisibility m_visibility;
    StructuralType::Enum m_eStructType = StructuralType::NonStructural;
    bool m_bFlippedX = false;
    bool m_bFlippedY = false;
};
