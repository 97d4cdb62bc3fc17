// A dimension that measures angles about the centre of its arc, counter-clockwise round its normal. Between the
// reference planes of a family, the centre is the hinge about which one of them rotates.
#pragma once
#include "Kernova/Dimensions/Dimension.h"

class AngularDim : public DimWithSegRefs {
    A_CLASS(AngularDim)
public:
    AngularDim();
    AngularDim(ADocument* doc, OwnerArr<SegInPlaneRef> refs, const XYZ& center, double radius, const XYZ& planeNormal,
               const XYZ& startDir);
    ~AngularDim() override;

    const GArc* getDimArc() const { return m_oArc.get(); }

    // The direction from the centre to a reference.
    Err getOrientedRefDir(ElementEvaluator& evaluator, int index, XYZ* dir) const;

    // Called with the value of a new label. A plane that differs from it by half a turn is already in place, because
    // planes are unbounded: only its direction changes.
    void adaptToLabel(int seg, double value);

    // The hinge of an angle that was labelled or locked: the plane that rotates about it, and up to two others that
    // intersect there. It is found when the angle is drawn; later, other planes may pass through it by chance.
    ElementId getRotatingPlane(int seg) const {
        return seg < m_rotatingPlanes.size() ? m_rotatingPlanes[seg] : ElementId();
    }
    const Arr<ElementId>& getHingePlanes() const { return m_hingePlanes; }
    void setHinge(int seg, ElementId rotatingPlane, const Arr<ElementId>& hingePlanes);

    // Dimension
    Err measureSeg(int seg, double* value) const override;
    void followReferences() override;  // keeps the centre where the references intersect
    Err transformDimension(const Trf& trf, Arr<Atom>* atoms) override;

    // Element
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

private:
    bool isPlane(int index) const;
    bool isDrawnBackwards(int index, const XYZ& startDir) const;

    Owner<GArc> m_oArc;
    Arr<int> m_backwardRefs;          // planes whose direction is opposite to that of their line
    Arr<ElementId> m_rotatingPlanes;  // by segment
    Arr<ElementId> m_hingePlanes;
};
