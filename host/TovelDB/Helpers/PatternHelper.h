// What the faces of an element are made of and how they are patterned: materials painted on single faces, and faces
// that are drawn like those of another element, such as the shell of a column in a wall. Areas and volumes are measured
// on the element's model graphics.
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
    // An invalid material removes the paint. Elements without a helper cannot be painted.
    static void setFacePaintMaterial(Element* element, int faceId, ElementId materialId);
    ElementId getFacePaintMaterial(int faceId) const;
    // The paint, the face's own material, or that of its solid.
    virtual ElementId getFaceMaterial(const Geometry& solid, const GFace& face) const;
    virtual bool getFillPatternIfNotByMaterial(int /*faceId*/, ElementId* /*patternId*/, unsigned* /*colour*/) const {
        return false;
    }
    virtual bool takePatternPositionFromFace() const { return false; }
    virtual PATTERN_HELPER_CHOICE::Enum getChoice() const { return PATTERN_HELPER_CHOICE::General; }
    // The pattern that the face shows: its own, or that of its material. False when it shows none.
    bool computeFillingForFace(const Face& face, GFilling* filling) const;
    // The sides of the cells, along the direction of the pattern and across it, where the face shows a grid. False
    // where the pattern itself says how far its lines are apart.
    virtual bool getGridCell(const Face& /*face*/, UV* /*cell*/) const { return false; }
    // In coarse plans, what a cut has laid open shows the pattern. The helpers of types know which faces that are.
    virtual void addCoarseCutFacesToGRep(Owner<GNode>& /*solid*/, ElementId /*patternId*/, unsigned /*colour*/) const {}
    // Where the pattern starts, and the direction of its lines, in the parameters of the face's surface.
    static Err getPatternGrid(const Face& face, const GFilling& filling, UV* origin, UV* direction);
    // The same in space: X along the lines, and Z out of the face.
    static Err getPatternTrf(const Face& face, const GFilling& filling, Trf* trf);

    // Whose faces go on in those of the element: masonry that fills a hole is seen as a part of its wall. -1 for most.
    virtual ElementId getContinuedElementId() const { return ElementId(); }

    // ---- Faces that look like those of another element -------------------------------------------------------------
    virtual void setupSubstituteFaceMap() {}
    virtual bool getSubstituteFaceInfo(int faceId, ElementIdPlusIndex* other) const;
    kvo::Set<ElementId> getElementsLookedLike() const;  // those others
    // The material that the face shows: that of the other element's face where it has one. From 0 on, the index tells a
    // region painted on the face.
    ElementId getSubstitutedFaceMaterial(const Face& face, int regionIndex = -2) const;

    // ---- Materials of the whole element; the flag asks for painted ones only ----------------------------------------
    virtual bool elementUsesDefaultsForMaterials(Arr<ElementId>*) const { return false; }
    virtual ElementId getMaterialIdForGeometryTag(int /*tag*/) const { return ElementId(); }
    // What the solid is filled with: the material of its tag, or the one that all its faces have.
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
    // What a detailed view shows, each with the scale at which it stands there.
    struct ShownSolid {
        const Geometry* solid;
        double scale;
    };
    Arr<ShownSolid> getSolids() const;
    ElementId getMaterialOf(const Face& face) const;

    kvo::Map<int, ElementId> m_facePaint;                 // by face id
    kvo::Map<int, ElementIdPlusIndex> m_substituteFaces;  // by face id; made by regeneration
};
