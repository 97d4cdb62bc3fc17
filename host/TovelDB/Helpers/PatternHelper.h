// Materials and patterns of an element's faces. Single faces can be painted with a material, or look like the faces of
// another element, such as the outside of a column in a wall. Areas and volumes are measured on the model graphics.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ElementIdPlusIndex.h"
#include "TovelDB/Document/CellInterface.h"

class Face;
class Geometry;
class GFace;
class GFilling;
class GNode;
class Trf;
struct UV;

class PatternHelper : public Cell {
    A_CLASS(PatternHelper)
public:
    explicit PatternHelper(Element* element = nullptr) { setElement_(element); }
    ~PatternHelper() override;

    // ---- Faces --------------------------------------------------------------------------------------------------
    // An invalid material removes the paint. Has no effect on elements without a helper.
    static void setFacePaintMaterial(Element* element, int faceId, ElementId materialId);
    ElementId getFacePaintMaterial(int faceId) const;
    // The paint, or else the material of the face or its solid.
    virtual ElementId getFaceMaterial(const Geometry& solid, const GFace& face) const;
    virtual bool getFillPatternIfNotByMaterial(int /*faceId*/, ElementId* /*patternId*/, unsigned* /*colour*/) const {
        return false;
    }
    virtual bool takePatternPositionFromFace() const { return false; }
    virtual PATTERN_HELPER_CHOICE::Enum getChoice() const { return PATTERN_HELPER_CHOICE::General; }
    // The pattern displayed on the face: its own or that of its material. False if there is none.
    bool computeFillingForFace(const Face& face, GFilling* filling) const;
    // The cell size along and across the direction of the pattern, if the face shows a grid. False if the pattern
    // defines its own spacing.
    virtual bool getGridCell(const Face& /*face*/, UV* /*cell*/) const { return false; }
    // Adds the pattern that coarse plans show on cut faces. The helpers of types know which faces these are.
    virtual void addCoarseCutFacesToGRep(Owner<GNode>& /*solid*/, ElementId /*patternId*/, unsigned /*colour*/) const {}
    // The start of the pattern and the direction of its lines, in surface parameters.
    static Err getPatternGrid(const Face& face, const GFilling& filling, UV* origin, UV* direction);
    // The same in space: X follows the lines, Z points out of the face.
    static Err getPatternTrf(const Face& face, const GFilling& filling, Trf* trf);

    // The element whose faces this one continues; for instance, masonry that fills an opening looks like part of its
    // wall. Usually -1.
    virtual ElementId getContinuedElementId() const { return ElementId(); }

    // ---- Faces that look like those of another element -------------------------------------------------------------
    virtual void setupSubstituteFaceMap() {}
    virtual bool getSubstituteFaceInfo(int faceId, ElementIdPlusIndex* other) const;
    kvo::Set<ElementId> getSubstituteFaceOwners() const;  // the elements whose appearance is used
    // The material displayed on the face: that of the other element's face, if it has one. An index of 0 or more
    // selects a region painted on the face.
    ElementId getSubstitutedFaceMaterial(const Face& face, int regionIndex = -2) const;

    // ---- Materials of the whole element. `paint`: only painted materials --------------------------------------------
    virtual bool elementUsesDefaultsForMaterials(Arr<ElementId>*) const { return false; }
    virtual ElementId getMaterialIdForGeometryTag(int /*tag*/) const { return ElementId(); }
    // The material of the solid: that of its tag, or the one common to all of its faces.
    virtual ElementId getVolumeMaterial(const Geometry& solid) const;
    virtual void getMaterials(kvo::Set<ElementId>* materials, bool paint) const;
    virtual double getMaterialArea(ElementId materialId, bool paint) const {
        return calculateMaterialArea(materialId, paint);
    }
    virtual double getMaterialVolume(ElementId materialId) const { return calculateMaterialVolume(materialId); }

    // ---- Regeneration -------------------------------------------------------------------------------------------
    void addParentAtoms(Arr<Atom>* parents, int kind = 0) const { addParentAtomsInternal(parents, kind); }

    // Cell
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return PatternHelper::s_GetARunTimeClass(); }
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

protected:
    virtual void addParentAtomsInternal(Arr<Atom>*, int /*kind*/) const {}
    virtual double calculateMaterialArea(ElementId materialId, bool paint) const;
    virtual double calculateMaterialVolume(ElementId materialId) const;
    kvo::Map<int, ElementIdPlusIndex>& substituteFaceMap() { return m_substituteFaces; }

private:
    // The solids in detailed views, with the scale at which they are displayed.
    struct ShownSolid {
        const Geometry* solid;
        double scale;
    };
    Arr<ShownSolid> getSolids() const;
    ElementId getMaterialOf(const Face& face) const;

    kvo::Map<int, ElementId> m_facePaint;                 // by face id
    kvo::Map<int, ElementIdPlusIndex> m_substituteFaces;  // by face id; computed by regeneration
};
