// An area filled with a pattern. Its outline is a sketch, and its type determines the fill.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/ElementType.h"

class GGroup;
class Sketch;
struct XYZ;

class FilledRegionAttributes : public ElementType {
    A_CLASS(FilledRegionAttributes)
public:
    FilledRegionAttributes(ADocument* doc, const AString& name, ElementId fillPatternId);

    // Creates the first type in a document; returns -1 if there already is one. Annotation types are filled white, to
    // hide what is below.
    static ElementId addDefault(ADocument* doc, bool isAnnotation);

    ElementId getFillPatternId() const { return m_fillPatternId; }
    void setFillPatternId(ElementId patternId);
    int getColor() const { return m_color; }  // 0x00BBGGRR
    void setColor(int color);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    FilledRegionAttributes() = default;

private:
    ElementId m_fillPatternId;
    int m_color = 0;
};

// An area with a sketch as its outline.
class SketchedRegion : public Element {
    A_CLASS(SketchedRegion)
public:
    virtual Sketch* getSketch() const = 0;
    Err getNormal(XYZ* normal) const;  // of the sketch plane

protected:
    using Element::Element;
    SketchedRegion() = default;
};

class FilledRegion : public SketchedRegion {
    A_CLASS(FilledRegion)
public:
    ~FilledRegion() override;
    // Null if the sketch belongs to another element.
    static FilledRegion* create(ADocument* doc, ElementId typeId, Sketch* outline);

    ElementId getSketchId() const { return m_sketchId; }
    Sketch* getSketch() const override;
    ElementId getFillPatternId() const;  // from its type

    // Moves the regions of a type to the same place as its symbolic curves: the side of the box closer to the viewer.
    static void shift(OwnerArr<GNode>& regions, const Outline& box, GGroup* target);

    // Whether it hides what is behind it. Only masking regions are allowed in model families.
    bool isMasking() const { return m_isMasking; }
    void setMasking(bool isMasking);

    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

protected:
    FilledRegion();
    FilledRegion(ADocument* doc, ElementId typeId, ElementId sketchId);
    // Draws the outline and the fill.
    Err finishOrGetParents(Arr<Atom>* parents) override;

private:
    ElementId m_sketchId;
    bool m_isMasking = false;
    Owner<SketchHelper> m_oSketchHelper;
    Owner<FamilyHelper> m_oFamilyHelper;
};
