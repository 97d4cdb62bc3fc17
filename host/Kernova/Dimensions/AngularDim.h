// A dimension that measures angles about the centre of its arc.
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

    // Called with the value of a new label. A plane that was drawn on both sides of the centre already has an angle
    // that differs by half a turn.
    void adaptToLabel(int seg, double value);

    // The planes on which its centre was drawn. Others may pass through it later by chance.
    const Arr<ElementId>& getHingePlanes() const { return m_hingePlanes; }
    void setHingePlanes(const Arr<ElementId>& planes);

    // Dimension
    Err measureSeg(int seg, double* value) const override;
    void followReferences() override;  // keeps the centre where the references intersect
    Err transformDimension(const Trf& trf, Arr<Atom>* atoms) override;

private:
    bool isDrawnBackwards(int index, const XYZ& startDir) const;
    int getDrawnSide(int index, const XYZ& dir) const;

    Owner<GArc> m_oArc;
    Arr<int> m_backwardRefs;  // planes through the centre that were drawn in the opposite direction
    Arr<ElementId> m_hingePlanes;
};
