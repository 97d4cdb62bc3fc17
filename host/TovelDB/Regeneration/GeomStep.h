// A stage in creating an element's geometry, such as its base solid, a join, a cut or a painted face. The steps are in
// six lists (GStepType) that run one after the other. Each step works on the graphics left by the previous ones.
#pragma once

#include "Formex/GeomGenerator.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class DeletionParentsArgs;
class Element;
class FailureMessage;
class GBRep;
class GNode;
class GRep;
class ParallelizableExecutionData;
class ParallelizableExecutionResult;
class RegenStep;
class RegenStepExecutionData;
class UpdateForDeletionArgs;

class GeomStep : public GeomGenerator {
    A_CLASS(GeomStep)
public:
    explicit GeomStep(Element* element, unsigned version = 0);
    ~GeomStep() override;

    // ---- Identity: ids are unique in the element, start at 1, and are permanent and never reused ----------------
    int getId() const { return getGeneratorId(); }
    Element* getElement() const { return m_pElement; }
    void setElement(Element* element) { m_pElement = element; }
    Element* getOtherElement(ElementId id) const;
    ADocument* getDocument() const;
    Atom getAtom() const;
    void markMyAtomTouched() const;
    unsigned getVersion() const { return m_version; }
    void setVersion(unsigned version) { m_version = version; }
    unsigned getBitFlags() const { return m_bitFlags; }
    void assignBitFlags(unsigned flags) { m_bitFlags = flags; }

    // ---- The work -----------------------------------------------------------------------------------------------
    virtual int getGStepType() const = 0;  // the list it belongs to
    virtual void getParents(Arr<Atom>*) const {}
    virtual void getOrderOnlyParents(Arr<Atom>*) const {}
    virtual Err regen(Element*) { return Err_Success; }
    // Steps that return true are prepared, executed and stored instead (ParallelizableExecutionData.h).
    virtual bool isParallelizable(const Element*) const { return false; }
    virtual Owner<ParallelizableExecutionData> getParallelExecutionData(Element* element);
    virtual Err storeParallelExecutionResult(Element* element, ParallelizableExecutionData* data,
                                             ParallelizableExecutionResult* result);
    // True if the step must run after the others in its list.
    virtual bool runsAfterOthers() const { return false; }
    virtual bool isNecessaryParentOfFinish(const Element*) const { return true; }

    // ---- While the step runs ------------------------------------------------------------------------------------
    void setStepDidNothing(bool didNothing = true) { m_didNothing = didNothing; }
    bool didStepDoNothing() const { return m_didNothing; }
    const RegenStepExecutionData* getRegenStepExecutionData() const { return m_executionData; }

    // ---- Deletion and failures ----------------------------------------------------------------------------------
    virtual void addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>* /*parents*/,
                                         kvo::Set<ElementId>* /*referenced*/) const {}
    // True if the step no longer has a purpose and should be removed.
    virtual bool updateForDeletionGStep(UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>&, ADocument*) {
        return false;
    }
    virtual bool isFaultyStepForPostError() const { return false; }
    virtual Owner<FailureMessage> getFailureMessageForCircularChain(const kvo::Set<ElementId>& ids, bool error) const;

    // ---- Relations to the geometry of other elements -------------------------------------------------------------
    virtual void getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const;
    virtual void getGeneratingElementIds(kvo::Set<ElementId>*) const {}
    virtual bool replaceRef(int /*geomId*/, int* /*newGeomId*/, ElementId* /*newElementId*/) const { return false; }
    virtual void adjustGRepCurves(GRep*) const {}
    virtual Err checkSnapshotConstancyForGeomStep(const RegenStep* step, bool* first, bool* second) const;
    virtual Err getGeomForSnapshotConstancyCheck(Arr<const GBRep*>* geometries) const;
    Err snapshotChangeIsRemoteFromGeom(const RegenStep* step, bool* isRemote) const;
    virtual bool removeDegenFacesOnCompletion() const { return false; }
    // Whether its cuts and joins may create bodies that touch only along an edge.
    virtual bool booleansHandleNonManifoldConditions() const { return false; }

    const GeomTable& getGeomTable() const override;
    GeomTable& getGeomTableForWrite() override;

protected:
    GeomStep();  // used when a document is read

private:
    friend class GeomRebuild;

    Element* m_pElement = nullptr;  // the element that contains the step
    unsigned m_version = 0;
    unsigned m_bitFlags = 0;
    bool m_didNothing = false;
    const RegenStepExecutionData* m_executionData = nullptr;
};
