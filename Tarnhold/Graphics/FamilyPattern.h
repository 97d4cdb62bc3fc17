// What the faces of types and instances are made of and how they are patterned. A column that stands in a wall shows
// the wall's materials where its faces lie in the wall's.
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

    // Whether a plan has laid the face open by cutting the type.
    bool isCutFace(int faceId) const;

    // PatternHelper
    bool elementUsesDefaultsForMaterials(Arr<ElementId>*) const override { return true; }
    bool getFillPatternIfNotByMaterial(int faceId, ElementId* patternId, unsigned* colour) const override;  // never
    bool takePatternPositionFromFace() const override { return true; }
    ElementId getMaterialIdForGeometryTag(int tag) const override;
    PATTERN_HELPER_CHOICE::Enum getChoice() const override { return PATTERN_HELPER_CHOICE::FamilySymbol; }
    void addCoarseCutFacesToGRep(Owner<GNode>& solid, ElementId patternId, unsigned colour) const override;
};

// Instances without solids of their own are made of what their type is made of.
class FamilyInstancePatternHelper : public PatternHelper {
    A_CLASS(FamilyInstancePatternHelper)
public:
    explicit FamilyInstancePatternHelper(FamilyInstance* instance = nullptr);
    FamilyInstance* getFamilyInstance();
    const FamilyInstance* getFamilyInstance() const;

    // PatternHelper
    void setupSubstituteFaceMap() override;  // writes only what has changed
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

// Finds again which faces of a column lie in walls, whenever the column or a wall has changed.
class SetSubstituteFaceMapStep : public RegenStep {
public:
    explicit SetSubstituteFaceMapStep(ElementId typeOrInstance);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
