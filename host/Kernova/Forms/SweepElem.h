// A profile moved along a path. Both are sketches; the profile's plane is perpendicular to the path.
#pragma once
#include "Kernova/Forms/GenSweep.h"
#include "Ostrel/Trf.h"

class SweepElem : public GenSweep {
    A_CLASS(SweepElem)
public:
    // Null if a sketch already has a user or the profile's plane doesn't intersect the path at a right angle.
    static SweepElem* create(ADocument* doc, Sketch* path, Sketch* profile, bool isVoid = false);

    Sketch* getPathSketch() const;

    // GenSweep: each side face belongs to one curve of the profile and one of the path.
    int getSideFaceId(int profileTag) const override;  // along the first curve of the path
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const override;
    void getDrivableParams(Arr<ElementId>*) const override {}
    void getEndPlane(int end, Plane* plane) const override;
    void addEndAtoms(int end, Arr<Atom>* atoms) const override;
    void addSolidParents(Arr<Atom>* atoms) const override;

    void keepFormerEndAxes();  // for files from before end axes were stored

    Err transformForm(const Trf& trf, Arr<Atom>* atoms) override;

    // Element
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

protected:
    Err moveEnd(int end, double distance, Arr<Atom>* atoms) override;

private:
    SweepElem() = default;
    SweepElem(ADocument* doc, ElementId path, ElementId profile, bool isVoid)
        : GenSweep(doc, profile, isVoid), m_pathSketchId(path) {}

    ElementId m_pathSketchId;
    Trf m_endAxes;  // the axes of the ends relative to the path, apart from its motion
};
