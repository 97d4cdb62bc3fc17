// How an element takes part in regenerations: callbacks before and after, steps for constrained elements, and access to
// its geometry. Every element has a helper, created on first use.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/DetachedVirtualSlot.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Regeneration/GStepType.h"

class ADocument;
class ARuntimeClass;
class CollectedAtoms;
class ControlledConstDocAccess;
class ElemGeometry;
class Element;
class Face;
class FailureMessage;
class FamilyBase;
class GNode;
class GRep;
class OffsetPosInfo;
class RegenStep;
class RegenStepRepository;
class Trf;

class RegenHelper {
public:
    explicit RegenHelper(Element* element = nullptr) : m_element(element) {}
    virtual ~RegenHelper();
    Element* getElement() const { return m_element; }

    // ---- Before and after a regeneration ------------------------------------------------------------------------
    // Called once per run, when the first atom of the element joins.
    virtual Err preRegenUpdate(ADocument*) { return Err_Success; }
    // Called at the end of the run with the regenerated elements.
    virtual void postRegenUpdate(ADocument*, const kvo::Set<ElementId>& /*regenerated*/) {}
    virtual Err postRegenCheck(ADocument* doc, const kvo::Set<ElementId>& regenerated);  // forwards to the cells

    // ---- Constraints: elements that this one moves without being their parent ------------------------------------
    virtual void getConstrainedElements(Arr<ElementId>*) const {}
    // Called for each changed atom of the constrained elements; adds steps to the repository and returns whether it
    // added any.
    virtual bool getConstraintStepsGuessed(const Atom&, RegenStepRepository*, bool* /*out*/, int /*mode*/) {
        return false;
    }

    // ---- Selection and order of steps ---------------------------------------------------------------------------
    // By default, the steps of dummies are skipped.
    virtual bool shouldNotExecuteStep(const Atom& atom) const;
    virtual void addAppearanceParents(Arr<Atom>* parents) const;
    virtual void addOrderOnlyParents(const RegenStep*, Arr<Atom>*) const {}
    virtual void getDeferredPropagationParents(kvo::Set<ElementId>*) const {}
    virtual Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess& doc,
                                                                    const kvo::Set<ElementId>& ids, bool error) const;
    // Whether elements outside a group may change this atom on a single member of the group.
    virtual bool allowAtomToBeTouched(const ADocument* doc, const Atom& atom, const CollectedAtoms& collected) const;
    virtual bool shouldRegenerateImmediately(const Atom&) const { return false; }
    virtual bool isConstChild(const Atom&) const { return false; }
    virtual bool wildcardDependencyIsValid(const Element*) const { return false; }

    // ---- Offset positions ---------------------------------------------------------------------------------------
    virtual OffsetPosInfo* getOffsetPosInfoForWrite(int) { return nullptr; }
    virtual const OffsetPosInfo* getOffsetPosInfo(int) const { return nullptr; }
    virtual int getNumOffsetPos() const { return 0; }

    // ---- Comparing and geometry ---------------------------------------------------------------------------------
    virtual Err getControlParamTolerance(double* tolerance) const;
    virtual bool getTrf(Trf*, double* /*x*/, double* /*y*/, double* /*z*/, bool* /*flag*/) const { return false; }
    virtual bool canTakeSnapshot() const;
    // True if the finish only draws references to types and other elements. If it draws the same ones again, the
    // element isn't considered changed.
    virtual bool drawsOnlyReferences() const { return false; }
    virtual bool needToStealGRep(const RegenStepRepository*) const { return false; }
    virtual void extractGeometryForSteal(const GRep&, Arr<const GNode*>&) const {}
    virtual Err getElemGeometryData(GStepType::Enum stepType, OwnerArr<ElemGeometry>& geometries,
                                    Arr<const Face*>& faces, ElementId& typeId) const;
    virtual bool getGRepAndTrfFromElementForElemGeometryData(const GRep** grep, Trf* trf,
                                                             GStepType::Enum stepType) const;
    virtual bool isRoomBounding() const { return false; }

    virtual bool canChangeCategory() const { return false; }

private:
    Element* m_element;
};

// For all families: updates their driven dimensions before and after each regeneration.
class FamilyBaseRegenHelper : public RegenHelper {
public:
    explicit FamilyBaseRegenHelper(FamilyBase* family);
    Err preRegenUpdate(ADocument* doc) override;
    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) override;
    FamilyBase* getFamilyBase() const { return m_family; }

private:
    FamilyBase* m_family;
};

class ElementTypeRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
};

// Properties of a class rather than a single element.
class RegenHelperDetached : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    virtual bool isAlwaysInDelayedPropagation() const { return false; }
    virtual bool shouldAlwaysBePropagatedToInDP(const ARuntimeClass* /*changedClass*/) const { return false; }
    virtual bool canBePropagatedToInDP() const { return false; }
};
