// A form between two outlines: straight lines connect the one at its start with the one at its end. Both are drawn in
// the form's work plane or in planes parallel to it.
#pragma once
#include "Kernova/Forms/FormBetweenEnds.h"

class BlendElem : public FormBetweenEnds {
    A_CLASS(BlendElem)
public:
    // Null if a sketch already has a user, the sketches are not parallel, or start and end are equal. Each sketch must
    // be a single loop; draw holes as separate voids.
    static BlendElem* create(ADocument* doc, Sketch* startOutline, Sketch* endOutline, double start, double end,
                             bool isVoid = false);

    Sketch* getEndSketch() const;

    // GenSweep: each side face belongs to one curve of each outline.
    int getSideFaceId(int curveTag) const override;  // one of the faces that start at the curve of the start outline
    int getCurveTagOfSideFace(int faceId) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const override;
    void addSolidParents(Arr<Atom>* atoms) const override;
    Err setWorkPlaneId(ElementId sketchPlane) override;
    Err transformForm(const Trf& trf, Arr<Atom>* atoms) override;

    // Element
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

private:
    BlendElem() = default;
    BlendElem(ADocument* doc, ElementId startOutline, ElementId endOutline, double start, double end, bool isVoid)
        : FormBetweenEnds(doc, startOutline, isVoid), m_endSketchId(endOutline), m_endParams{start, end} {}
    double& endParam(int end) override { return m_endParams[end]; }

    ElementId m_endSketchId;
    double m_endParams[2] = {0.0, 1.0};
};
