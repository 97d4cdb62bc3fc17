// An area of detail that is filled with a pattern. Its outline is a sketch; its type says how it is filled.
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

    // Gives a document its first type; -1 when it has one already. Annotation is filled white, to hide what it covers.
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

// An area with a sketch for its outline.
class SketchedRegion : public Element {
    A_CLASS(SketchedRegion)
public:
    virtual Sketch* getSketch() const = 0;
    Err getNormal(XYZ* normal) const;  // of the plane of the sketch

protected:
    using Element::Element;
    SketchedRegion() = default;
};

class FilledRegion : public SketchedRegion {
    A_CLASS(FilledRegion)
public:
    ~FilledRegion() override;
    // Null when the sketch has another user.
    static FilledRegion* create(ADocument* doc, ElementId typeId, Sketch* outline);

    ElementId getSketchId() const { return m_sketchId; }
    Sketch* getSketch() const override;
    ElementId getFillPatternId() const;  // of its type

    // The regions of a type go where its symbolic curves go, to the side of the box that is nearer to the viewer.
    static void shift(OwnerArr<GNode>& regions, const Outline& box, GGroup* target);

    // Hides what lies behind it. Only such a region may be drawn in a three-dimensional family.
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
    // Draws the outline with its filling.
    Err finishOrGetParents(Arr<Atom>* parents) override;

private:
    ElementId m_sketchId;
    bool m_isMasking = false;
    Owner<SketchHelper> m_oSketchHelper;
    Owner<FamilyHelper> m_oFamilyHelper;
};
