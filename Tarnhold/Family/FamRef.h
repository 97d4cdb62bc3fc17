// Family references connect the placeholders of a family with elements of a project. A family has an ordered list of
// them (its dummy references). Each type and instance has a list in the same order, whose i-th entry is the actual
// element for placeholder i: the host wall, the base level, or the driving line.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/TrueFalseMaybe.h"

class ADocument;
class ADumpContext;
class Atom;
class ControlledConstDocAccess;
class ControlledDocAccess;
class DeletionParentsArgs;
class DependencySets;
class Element;
class Family;
class FamilyInstance;
class GCurve;
class GLine;
class ParameterValue;
class RegenStep;
class SymbolPredicate;
class Trf;
class UpdateForDeletionArgs;
struct CompareFamSubInstRefData;
struct CreateFamSubInstRefData;
struct SubInstFamRefData;

class FamilyRef : public AObject {
    A_CLASS(FamilyRef)
public:
    FamilyRef() = default;
    ~FamilyRef() override;
    void dump(ADumpContext& out) const override;

    // Regeneration of a type: a snapshot is taken in the project, passed to the family's content document, and applied
    // there to the dummy reference at the same index. It contains no element ids.
    virtual void updateRef(Family* family, int index) const;
    virtual Owner<FamilyRef> copy4UpdateRef(const ControlledDocAccess& doc) const;

    virtual ElementId getRefId() const = 0;  // -1 if the reference has no element

    // The cooked reference: the type's version of an instance's one. The caller owns it. Null if there is none.
    virtual FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const;

    // Creates the cooked references for sub-instances of a nested shared family.
    void cookupSubInstRefs(const SubInstFamRefData& data, OwnerArr<FamilyRef>* out) const;
    virtual bool supportsFamSubInstOps() const { return false; }
    virtual FamilyRef* copy() const;
    virtual FamilyRef* createFamSubInstRef(const CreateFamSubInstRefData& data) const;
    virtual bool willCreateFamSubInstRefIdenticalTo(const FamilyRef& other, const CompareFamSubInstRefData& data) const;

    // Selection of the type
    virtual bool forceKeepCurrentSymbol(const Family*) const { return false; }
    virtual bool suspendOnFailure(const ControlledDocAccess&) const { return false; }
    virtual bool wasSuspendedOnFail() const { return false; }
    virtual void setSuspendedOnFail(bool) {}
    virtual void addFamSymParentAtoms(const Family*, Arr<Atom>*) const {}
    virtual void addFamSymOrderAtoms(const Family*, Arr<Atom>*) const {}
    virtual void addFamInstParentAtoms(const Family*, Arr<Atom>*) const {}
    virtual void addFamInstOrderAtoms(const Family*, Arr<Atom>*) const {}
    virtual bool isAppropriate(const FamilyRef* other, const Family* family, bool) const = 0;
    virtual bool isLessForSorting(const FamilyRef* other, const Family* family) const = 0;

    // Deletion. If updateForDeletion returns true, the reference has lost its element.
    virtual void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc,
                                    kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                    kvo::Set<ElementId>* secondary) const = 0;
    virtual bool updateForDeletion(UpdateForDeletionArgs* args, ElementId ownerId,
                                   const kvo::Closure1<ElementId, bool>& isDeleted, const ControlledDocAccess& doc);

    // Position and shape
    virtual bool isActive() const { return true; }
    virtual bool isFrozenInFamRegen() const { return true; }
    virtual Err computeTrfOrGetParents(const Family*, Trf*, Arr<Atom>*) const { return Err_Success; }
    virtual bool canComputeTrf(const Family*) const { return false; }
    virtual void getRefPlaneIds(Arr<ElementId>*) const {}
    virtual Err getBendingData(GLine* line, const GCurve** curve, Trf* trf) const;
    virtual Err getStretchLine(GLine* line) const;
    virtual Err getDefaultStretchLine(const Family* family, GLine* line) const;
    virtual bool isStretchEquivalent(const FamilyRef*) const { return false; }
    virtual bool isRefDormant() const { return false; }

    // Parameters added to the owner
    virtual void listParams(const Element*, Arr<ElementId>*) const {}
    virtual Err listAdditionalParamsToCopy(const Element*, Arr<ElementId>*) const { return Err_Success; }
    virtual void listAllParams(const Element*, Arr<ElementId>*) const {}
    virtual TrueFalseMaybe isParameterModifiable(const Element* owner, ElementId paramId) const;
    virtual bool paramNeedsRegenToUpdateOtherParams(ElementId) const { return false; }
    virtual Owner<ParameterValue> getParameterValue(const Element* owner, ElementId paramId) const;
    virtual Err setParameterValue(Element* owner, ElementId paramId, const ParameterValue* value);
    virtual Owner<SymbolPredicate> getSymbolPredicate(const FamilyInstance* instance) const;

    // Steps added to the owner
    virtual void getAllAtoms(const Element*, Arr<Atom>*) const {}
    virtual void getDetermRegenSteps(const Element*, Arr<RegenStep*>*) const {}

protected:
    virtual void cookupSubInstRefsImpl(const SubInstFamRefData&, OwnerArr<FamilyRef>*) const {}
};

// A reference to an element: a host, a host type, a reference plane, a level.
class FamilyElemRef : public FamilyRef {
    A_CLASS(FamilyElemRef)
public:
    explicit FamilyElemRef(ElementId elemId) : m_elemId(elemId) {}
    void dump(ADumpContext& out) const override;

    ElementId getElemRefId() const { return m_elemId; }

    // The id stored in a type: for host objects their type, because a type doesn't depend on the particular host;
    // otherwise the element itself.
    ElementId getCookedRefId(const ControlledConstDocAccess& doc) const;

    Owner<FamilyRef> copy4UpdateRef(const ControlledDocAccess& doc) const override;
    ElementId getRefId() const override { return m_elemId; }
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    void addFamSymParentAtoms(const Family* family, Arr<Atom>* atoms) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;

protected:
    FamilyElemRef() = default;
    virtual bool isIPFRef() const { return false; }  // references of in-place families refer to the host itself

    ElementId m_elemId;
};

// A reference to a level with an offset, for one end of a column.
class FamilyLevelRef : public FamilyElemRef {
    A_CLASS(FamilyLevelRef)
public:
    FamilyLevelRef(ElementId levelId, double offset, ElementId attachedId)
        : FamilyElemRef(levelId), m_offset(offset), m_attachedId(attachedId) {}
    void dump(ADumpContext& out) const override;

    ElementId getLevelRefId() const { return m_elemId; }
    double getOffset() const { return m_offset; }
    void setOffset(double offset) { m_offset = offset; }
    ElementId getAttachedElem() const { return m_attachedId; }  // the element that this end is attached to
    void setAttachedElem(ElementId attachedId) { m_attachedId = attachedId; }

    Owner<FamilyRef> copy4UpdateRef(const ControlledDocAccess& doc) const override;
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    void addFamSymParentAtoms(const Family* family, Arr<Atom>* atoms) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;

protected:
    FamilyLevelRef() = default;

    double m_offset = 0.0;
    ElementId m_attachedId;
};
