// The base of types whose instances are inserted into hosts. Stores the loops that an insert cuts out of its host.
#pragma once
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/ElementType.h"

class ControlledDocAccess;
class CurveLoop;

// One opening: a loop, the direction of the cut, and its target.
class InsertCut {
    A_RECORD(InsertCut)
public:
    InsertCut();
    InsertCut(Owner<CurveLoop> loop, const XYZ& dir, int referenceIdx);
    InsertCut(InsertCut&&) noexcept;
    InsertCut& operator=(InsertCut&&);
    ~InsertCut();

    const CurveLoop* getLoop() const { return m_oLoop.get(); }
    const XYZ& getDir() const { return m_dir; }
    int getReferenceIdx() const { return m_referenceIdx; }

private:
    friend class InsertableObj;

    Owner<CurveLoop> m_oLoop;
    XYZ m_dir;
    int m_referenceIdx = -1;  // an index into the instance's references; -1 is the host
};

class InsertableObj : public ElementType {
    A_CLASS(InsertableObj)
public:
    int getNumCuts() const { return m_cuts.size(); }

    // False for an invalid index. Each output may be null.
    bool getCut(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const;
    void addCut(Owner<CurveLoop> loop, const XYZ& dir, int referenceIdx);
    void setCutReferenceIdx(int index, int referenceIdx);
    void removeCut(int index);
    void clearCuts();

protected:
    InsertableObj();
    explicit InsertableObj(const ControlledDocAccess& doc);

private:
    void changeCuts();

    Arr<InsertCut> m_cuts;
};
