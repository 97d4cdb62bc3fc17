// An element's side of a regeneration: what happens around it, steps for what it constrains, and answers about its
// geometry. Every element has one, made on first request.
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

    // ---- Around a regeneration ----------------------------------------------------------------------------------
    // Once a run, when the element's first atom joins it.
    virtual Err preRegenUpdate(ADocument*) { return Err_Success; }
    // At the end of the run, with the elements that were regenerated.
    virtual void postRegenUpdate(ADocument*, const kvo::Set<ElementId>& /*regenerated*/) {}
    virtual Err postRegenCheck(ADocument* doc, const kvo::Set<ElementId>& regenerated);  // asks the cells

    // ---- Constraints: elements that this one moves without being their parent ------------------------------------
    virtual void getConstrainedElements(Arr<ElementId>*) const {}
    // Offered each changed atom of those elements; adds steps to the repository and returns whether it did.
    virtual bool getConstraintStepsGuessed(const Atom&, RegenStepRepository*, bool* /*out*/, int /*mode*/) {
        return false;
    }

    // ---- Which steps run, and after what ------------------------------------------------------------------------
    // The base skips the steps of dummies.
    virtual bool shouldNotExecuteStep(const Atom& atom) const;
    virtual void addAppearanceParents(Arr<Atom>* parents) const;
    virtual void addOrderOnlyParents(const RegenStep*, Arr<Atom>*) const {}
    virtual void getDeferredPropagationParents(kvo::Set<ElementId>*) const {}
    virtual Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess& doc,
                                                                    const kvo::Set<ElementId>& ids, bool error) const;
    // Whether something outside of the group that holds the element may change this of it alone.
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
    // True: all that the finish draws are references to types and other elements. When it draws the same again, nobody
    // has written to the element.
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

// For all families: prepares and ends the work of their driven dimensions around each regeneration.
class FamilyBaseRegenHelper : public RegenHelper {
public:
    explicit FamilyBaseRegenHelper(FamilyBase* family);
    Err preRegenUpdate(ADocument* doc) override;
    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) override;
    FamilyBase* getFamilyBase() const { return m_family; }

private:
    FamilyBase* m_family;
};

// For all types.
class ElementTypeRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
};

// Answers that belong to a class and not to one element.
class RegenHelperDetached : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    virtual bool isAlwaysInDelayedPropagation() const { return false; }
    virtual bool shouldAlwaysBePropagatedToInDP(const ARuntimeClass* /*changedClass*/) const { return false; }
    virtual bool canBePropagatedToInDP() const { return false; }
};
