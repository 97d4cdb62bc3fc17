// Panels on the tiles of divided surfaces; the nodes of the tile act as their points. A tile clipped by the border gets
// a panel of its own shape if the family has enough points; otherwise it gets a full panel that is trimmed to the
// border.
#pragma once

#include "Adaptive/FlexGeomFamRefBase.h"

class DividedSurface;
class FamilyBase;

class TilePatternTileInstFamRef : public FlexGeomInstFamRefBase {
    A_CLASS(TilePatternTileInstFamRef)
public:
    TilePatternTileInstFamRef(const DividedSurface* surface, int tileTag);

    ElementId getDividedSurfaceId() const { return m_dividedSurfaceId; }
    int getTileTag() const { return m_tileTag; }
    // `loops`, which may be null, receives the border of the tile as curves of the surface.
    bool isPartialBorderTileOverhangAndCropped(const Family* family, Arr<Arr<int>>* loops) const;
    int numPointsInTile(const Family* family) const;
    double getTileArea(const ControlledDocAccess& doc) const;

    // FamilyRef
    void dump(ADumpContext& out) const override;
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    void addFamInstParentAtoms(const Family* family, Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;
    void listParams(const Element* owner, Arr<ElementId>* ids) const override;
    TrueFalseMaybe isParameterModifiable(const Element* owner, ElementId paramId) const override;
    Owner<ParameterValue> getParameterValue(const Element* owner, ElementId paramId) const override;
    Err setParameterValue(Element* owner, ElementId paramId, const ParameterValue* value) override;
    Owner<SymbolPredicate> getSymbolPredicate(const FamilyInstance* instance) const override;
    void getAllAtoms(const Element* owner, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* owner, Arr<RegenStep*>* steps) const override;

    // FlexGeomInstFamRefBase
    Err getAdaptiveGeomDataMapAndComputeTrf(const Family* family, AdaptiveGeomDataMap* map, Trf* trf) const override;
    bool hasCompatiblePointsWithFam(const Family* family, AdaptiveGeomDataMap* master,
                                    AdaptiveGeomDataMap* driving) const override;
    int numPointReferences(const Family* family) const override { return numPointsInTile(family); }
    bool usesMirroredSymbol(const ControlledDocAccess& doc) const override;
    Err getDrivingGeomRefMap(const Family* family, GeomRefMap* map) const override;
    bool allowFlip() const override { return false; }

protected:
    bool isPartialBorderTile(const ControlledDocAccess& doc, Arr<Arr<int>>* loops) const;

private:
    TilePatternTileInstFamRef() = default;

    ElementId m_dividedSurfaceId;
    int m_tileTag = -1;
    bool m_overhangAndCut = false;
};

class TilePatternTileSymbFamRef : public FlexGeomSymbFamRefBase {
    A_CLASS(TilePatternTileSymbFamRef)
public:
    explicit TilePatternTileSymbFamRef(AdaptiveGeomDataMap&& data) : FlexGeomSymbFamRefBase(std::move(data)) {}
    explicit TilePatternTileSymbFamRef(const FlexGeomSymbFamRefBase& other) : FlexGeomSymbFamRefBase(other) {}

    bool supportsFamSubInstOps() const override { return true; }
    FamilyRef* copy() const override;
    FamilyRef* createFamSubInstRef(const CreateFamSubInstRefData& data) const override;
    bool willCreateFamSubInstRefIdenticalTo(const FamilyRef& other,
                                            const CompareFamSubInstRefData& data) const override;

private:
    TilePatternTileSymbFamRef() = default;
};

class TilePatternTileSubInstFamRef : public FlexGeomSymbFamRefBase {
    A_CLASS(TilePatternTileSubInstFamRef)
public:
    explicit TilePatternTileSubInstFamRef(const FlexGeomSymbFamRefBase& other) : FlexGeomSymbFamRefBase(other) {}

    FamilyRef* getCookedRef(const Family*, ElementId) const override { return new TilePatternTileSymbFamRef(*this); }

private:
    TilePatternTileSubInstFamRef() = default;
};

bool isTilePatternFamRef(const FamilyRef* ref, ElementId* dividedSurfaceId);  // the id may be null
bool thisRefPanelIsInvisible(const ControlledDocAccess& doc, const FamilyRef* ref);
bool isCurtainPanelFamilyInstanceFromNew2010Family(const FamilyInstance* instance);
bool isFamilyInstanceFromNew2010Family(const FamilyInstance* instance, bool*, bool* isCurtainPanel);
// Whether the family has either number of placement points, and no other points.
bool familyPointCountMatches(const FamilyBase* family, int numPoints, int otherNumPoints);
// In the order of the tile's nodes; empty if any of them fails.
OwnerArr<AdaptiveGeomData> getWholeTileAdaptiveGeomData(const ControlledDocAccess& doc,
                                                        const TilePatternTileInstFamRef* ref);
