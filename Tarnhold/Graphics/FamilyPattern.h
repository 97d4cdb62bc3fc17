// Materials and patterns of the faces of types and instances. Where a column's face coincides with a wall face, it
// takes the material of the wall.
#pragma once

#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;
class FamilySymbol;

class FamilySymbolPatternHelper : public PatternHelper {
    A_CLASS(FamilySymbolPatternHelper)
public:
    explicit FamilySymbolPatternHelper(FamilySymbol* type = nullptr);
    FamilySymbol* getFamilySymbol();
    const FamilySymbol* getFamilySymbol() const;

    // Whether the face was created by a plan cutting the type.
    bool isCutFace(int faceId) const;

    // PatternHelper
    bool elementUsesDefaultsForMaterials(Arr<ElementId>*) const override { return true; }
    bool getFillPatternIfNotByMaterial(int faceId, ElementId* patternId, unsigned* colour) const override;  // never
    bool takePatternPositionFromFace() const override { return true; }
    ElementId getMaterialIdForGeometryTag(int tag) const override;
    PATTERN_HELPER_CHOICE::Enum getChoice() const override { return PATTERN_HELPER_CHOICE::FamilySymbol; }
    void addCoarseCutFacesToGRep(Owner<GNode>& solid, ElementId patternId, unsigned colour) const override;
};

// Instances without their own solids have the materials of their type.
class FamilyInstancePatternHelper : public PatternHelper {
    A_CLASS(FamilyInstancePatternHelper)
public:
    explicit FamilyInstancePatternHelper(FamilyInstance* instance = nullptr);
    FamilyInstance* getFamilyInstance();
    const FamilyInstance* getFamilyInstance() const;

    // PatternHelper
    void setupSubstituteFaceMap() override;  // only writes if something has changed
    bool takePatternPositionFromFace() const override;
    void getMaterials(kvo::Set<ElementId>* materials, bool paint) const override;
    double getMaterialArea(ElementId materialId, bool paint) const override;
    double getMaterialVolume(ElementId materialId) const override;
    ElementId getMaterialIdForGeometryTag(int tag) const override;

protected:
    double calculateMaterialArea(ElementId materialId, bool paint) const override;

private:
    const PatternHelper* getHelperOfType() const;
    const Face* findFace(int faceId) const;
    int findWallFace(int faceId, ElementId wallId, int side) const;
};

// Updates the column faces that coincide with wall faces, whenever the column or a wall has changed.
class SetSubstituteFaceMapStep : public RegenStep {
public:
    explicit SetSubstituteFaceMapStep(ElementId typeOrInstance);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
