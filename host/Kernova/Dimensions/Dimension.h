// Dimensions measure between references and, if locked or labelled, keep them in place. Segment values are stored
// rather than measured on access: the plane solver uses them as its target, and they are updated after the planes have
// moved.
#pragma once
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ElementEvaluator;
class GArc;
class GLine;
class HostOrLinkElementId;
class Plane;
class Ref;
class SegInPlaneRef;
class Sketch;
class VarSketch;

// One segment: its value and, independently of each other, its lock, label and equality.
class DimSegInfo {
    A_RECORD(DimSegInfo)

public:
    double getValue() const { return m_value; }
    ElementId getParamId() const { return m_paramId; }
    bool isLocked() const { return m_locked; }
    bool isAmongEquals() const { return m_amongEquals; }

private:
    friend class Dimension;

    double m_value = 0.0;
    double m_lockedValue = 0.0;
    ElementId m_paramId;
    bool m_locked = false;
    bool m_amongEquals = false;
};

class Dimension : public Element {
    A_CLASS(Dimension)
public:
    ~Dimension() override;

    // Segments, numbered from 0. An invalid index causes a debug warning and returns a neutral value.
    const Arr<DimSegInfo>& getDimInfo(ElementEvaluator& evaluator) const;
    int getNumSegs(ElementEvaluator& evaluator) const;
    double getSegValue(ElementEvaluator& evaluator, int seg) const;
    double getSegLockedValue(ElementEvaluator& evaluator, int seg) const;
    bool isSegLocked(ElementEvaluator& evaluator, int seg) const;
    bool isSegLabeled(ElementEvaluator& evaluator, int seg) const;
    bool isSegAmongEquals(ElementEvaluator& evaluator, int seg) const;
    ElementId getSegParamId(ElementEvaluator& evaluator, int seg) const;
    AString getSegLabel(ElementEvaluator& evaluator, int seg) const;
    bool isLabeled(ElementEvaluator& evaluator) const;

    void setSegValue(ElementEvaluator& evaluator, int seg, double value);
    void setSegLockedValue(ElementEvaluator& evaluator, int seg, double value);
    void setSegLocked(ElementEvaluator& evaluator, int seg, bool locked);  // locks the segment at its current value
    Err setSegParamId(ElementEvaluator& evaluator, int seg, ElementId param);
    void setSegsEqual(bool equal);

    // For edits by the user: writes the value and makes the labelled parameter or the measured elements follow.
    // Err_NotApplicable if they can't.
    Err editSegValue(int seg, double value);

    // References. A linear dimension has one more than it has segments.
    virtual int getNumWitnessRefs(ElementEvaluator& evaluator) const = 0;
    virtual const Ref* getWitnessRef(ElementEvaluator& evaluator, int index) const = 0;
    virtual Ref* getWitnessRefForWrite(ElementEvaluator& evaluator, int index) = 0;
    int countVisibleWitnessRefsForElem(ElementEvaluator& evaluator, const HostOrLinkElementId& element) const;

    // The dimension's plane and its measuring direction.
    void getDimPlane(Plane* plane) const;
    XYZ getDimPlaneNormal() const;
    virtual XYZ getDimDir() const;
    // Called when the measured elements are moved or rotated. If `atoms` is given, it only lists the affected atoms.
    virtual Err transformDimension(const Trf& trf, Arr<Atom>* atoms);

    // Sketches. In a solved sketch, the dimension also belongs to the sketch's solver.
    ElementId getSketchAnyId() const { return m_sketchId; }
    Sketch* getSketchAny() const;
    VarSketch* getSketchSolver() const;
    void setSketchId(ElementId sketch);

    bool isWeak() const { return m_weak; }  // created by automatic dimensioning; yields to all others
    void setWeak(bool weak);
    bool isRefDim() const { return m_refDim; }  // only measures, never constrains
    void setRefDim(bool refDim);
    bool displayEq() const { return m_displayEq; }
    void setDisplayEq(bool display);
    bool isConstraint() const;                                  // locked, labelled or equal
    bool isConstraintElem() const { return m_constraintElem; }  // an alignment: a lock without a visible dimension
    void setConstraintElem(bool value);

    // The element that has this as its control dimension; usually -1.
    ElementId getControlledElemId() const { return m_controlledElemId; }
    void setControlledElemId(ElementId element);

    // Whether a label acts as a lock.
    bool quilletProtoLockedWhenLabeled() const;

    // The current distance or angle between the references of a segment.
    virtual Err measureSeg(int seg, double* value) const = 0;

    // Updates the stored value without notifying anything.
    void writeMeasuredValue(int seg, double value);
    // Called after the measured elements have moved.
    virtual void followReferences() {}

    static Atom valueAtom(ElementId dimension);
    static Atom refsAtom(ElementId dimension);

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    bool constrainsFamily() const override { return true; }
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;

protected:
    Dimension();
    Dimension(ADocument* doc, const Trf& frame, int numSegs);

    int getNumSegs() const { return m_segs.size(); }
    void setNumSegs(int count);
    bool isSegIndex(int seg) const;
    void constraintChanged();
    bool tiesContentToDatum(ElementEvaluator& evaluator, int seg) const;

private:
    DimSegInfo* segForWrite(int seg);
    void valueChanged();

    Trf m_frame;  // X: the measuring direction, Z: the normal of the dimension's plane
    Arr<DimSegInfo> m_segs;
    ElementId m_sketchId;
    ElementId m_controlledElemId;
    bool m_weak = false;
    bool m_refDim = false;
    bool m_displayEq = false;
    bool m_constraintElem = false;
    mutable Owner<MoveHelper> m_oMoveHelper;
};

// An entry in the list of witness references. It doesn't own the reference.
class WitnessRefInfo {
public:
    explicit WitnessRefInfo(const SegInPlaneRef* ref = nullptr) : m_pRef(ref) {}
    const SegInPlaneRef* getRefPtr() const { return m_pRef; }

private:
    const SegInPlaneRef* m_pRef;
};

// A dimension between lines in its plane.
class DimWithSegRefs : public Dimension {
    A_CLASS(DimWithSegRefs)
public:
    Arr<WitnessRefInfo> getWitnessRefs(ElementEvaluator& evaluator) const;

    // Replaces all references. A lost reference removes its segment.
    void setWitnessRefs(OwnerArr<SegInPlaneRef> refs);

    // Dimension
    int getNumWitnessRefs(ElementEvaluator& evaluator) const override;
    const Ref* getWitnessRef(ElementEvaluator& evaluator, int index) const override;
    Ref* getWitnessRefForWrite(ElementEvaluator& evaluator, int index) override;

    // Element
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void fieldsReplaced_() override;  // rejects records whose number of segments doesn't match the references

protected:
    DimWithSegRefs() = default;
    DimWithSegRefs(ADocument* doc, const Trf& frame, OwnerArr<SegInPlaneRef> refs);

    const SegInPlaneRef* getRef(int index) const;

private:
    void removeRef(int index);

    OwnerArr<SegInPlaneRef> m_refs;
};
