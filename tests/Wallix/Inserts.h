// Inserts for walls, floors and roofs. Their types cut either with a vertical loop like doors, with a horizontal one
// like shafts, or with their solid.
#pragma once

#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/InsertableObj.h"
#include "Kernova/Instances/PointOnFaceDriver.h"

class HostObj;

class InsertType : public InsertableObj {
    A_CLASS(InsertType)
public:
    enum Kind { Door, Shaft, Block };
    // By default, a block round its origin: three wide, four deep and seven high.
    InsertType(ADocument* doc, Kind kind, double width = 3, double height = 7);
    static Owner<CurveLoop> makeLoop(Kind kind, double width, double height);

private:
    InsertType() = default;
};

class Insert : public InsertableInst {
    A_CLASS(Insert)
public:
    Insert(ADocument* doc, ElementId type, ElementId host) : InsertableInst(doc, type) { m_hostId = host; }
    // From then on, the insert keeps its distance from the start of its wall,
    void followWall(double along);
    // or its position on a face of its host.
    Err followFace(const HostObj* host, int face, const XYZ& at);

    ElementId getHostId() const { return m_hostId; }
    const Arr<ElementId>& getExtraHostIds() const { return m_extraHostIds; }
    void setExtraHosts(const Arr<ElementId>& ids);
    void setExplicitHosts(const Arr<ElementId>& ids);

    // Element
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;

protected:
    int getNumComplexCutsFromSymbolImpl() const override { return getNumCutsFromSymbol() > 0 ? 0 : 1; }
    void getComplexCutInfoFromSymbolImpl(int, int* reference, const Geometry** geometry, const Geometry**,
                                         const kvo::Set<int>**, Arr<int>*) const override;
    Insert() = default;

private:
    friend class InsertTrfStep;
    bool m_followsWall = false;
    Owner<PointOnFaceDriver> m_seat;
};
