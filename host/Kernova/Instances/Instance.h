// An occurrence of a type. It shows the type's graphics through its own transform.
#pragma once
#include "Ostrel/Trf.h"
#include "Pictal/InstanceInfo.h"
#include "TovelDB/Document/Element.h"

class CurveLoop;
class ElementType;
class FamInstUserData;
class Geometry;

class Instance : public Element {
    A_CLASS(Instance)
public:
    const InstanceInfo& getInstanceInfo() const { return m_info; }
    InstanceInfo& getInstanceInfoForWrite();
    const Trf& getTrf() const { return m_info.getTrf(); }
    Trf getTotalTrf() const { return getTotalTrf_(); }
    void setTrf(const Trf& trf) { setTrf_(trf); }
    Trf* getTrfForWrite() { return getTrfForWrite_(); }

    // The type whose graphics are shown; null if it has been deleted.
    ElementType* getSymbol() const;
    bool hasActiveSymbol() const { return hasActiveSymbolImpl(); }

    // The type's graphics and cuts. Instances that modify them return the modified ones.
    const GRep* getGRepFromSymbol() const { return getGRepFromSymbolImpl(); }
    int getNumCutsFromSymbol() const { return getNumCutsFromSymbolImpl(); }
    int getNumComplexCutsFromSymbol() const { return getNumComplexCutsFromSymbolImpl(); }
    bool getCutFromSymbol(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const {
        return getCutFromSymbolImpl(index, loop, dir, referenceIdx);
    }
    // Returns the void, the sample host that it cut in the family, the faces that it cut there, and the faces on which
    // inserts were placed. Each output may be null.
    void getComplexCutInfoFromSymbol(int index, int* referenceIdx, const Geometry** geometry,
                                     const Geometry** dummyHost = nullptr, const kvo::Set<int>** cutFaces = nullptr,
                                     Arr<int>* insertionFaces = nullptr) const {
        getComplexCutInfoFromSymbolImpl(index, referenceIdx, geometry, dummyHost, cutFaces, insertionFaces);
    }

    // The tag of the node for the type's graphics within the instance's graphics.
    static constexpr int kGInstanceId = 0;
    int getGInstanceId() const { return kGInstanceId; }

    // Category-specific data. Takes ownership, or deletes the data if the instance doesn't support any.
    virtual void setFamInstUserData(FamInstUserData* data);

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    bool getInstanceTrf(Trf* trf) const override;
    bool convertPickToGeomRef(const Pick& pick, GeomRef* ref) const override;
    bool convertGeomRefToPick(const GeomRef& ref, Pick* pick) const override;
    GRep* generateGRep(const DBView* view, bool* visible) override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void dumpElem(ADumpContext& out, bool full) const override;

protected:
    Instance() = default;
    Instance(ADocument* doc, ElementId type);

    virtual Trf getTotalTrf_() const { return getTrf(); }
    virtual void setTrf_(const Trf& trf);
    virtual Trf* getTrfForWrite_();
    // Completes and returns the element's stored graphics; null if it stores none. Solids created by geometry steps are
    // already included.
    virtual GRep* generateInstanceModelGRep();
    virtual bool cutPlanGrepAtViewBottom() const { return false; }
    virtual bool hasActiveSymbolImpl() const { return getSymbol() != nullptr; }
    virtual const GRep* getGRepFromSymbolImpl() const;
    virtual int getNumCutsFromSymbolImpl() const;
    virtual int getNumComplexCutsFromSymbolImpl() const { return 0; }
    virtual bool getCutFromSymbolImpl(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const;
    virtual void getComplexCutInfoFromSymbolImpl(int, int*, const Geometry**, const Geometry**, const kvo::Set<int>**,
                                                 Arr<int>*) const {}

    // Element: changes only the computed type, not the stored type id.
    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;
    ElementId getTypeId_() const override { return m_info.getSymbolId(); }
    ElementId getGeomRefSymbolIdImpl_() const override { return m_info.getSymbolId(); }

private:
    InstanceInfo m_info;
};

// Whether an element has solids other than those of its type.
bool instanceHasOwnGeometry(const Element* element, const void* options = nullptr);
