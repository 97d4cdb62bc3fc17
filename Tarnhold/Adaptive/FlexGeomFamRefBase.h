// An adaptive instance is placed by points of the project. From where they are, its reference computes where the
// instance stands, and where its points lie seen from there; a type is made for each such set of places. Equal panels,
// however they stand, share one.
#pragma once

#include "Family/FamRef.h"
#include "Kernova/FamilyContent/AdaptiveData.h"
#include "TovelDB/Document/GeomRef.h"
#include "Types/FamilyPointLocation.h"

class FamilySymbol;

using GeomRefMap = kvo::Map<AUID, GeomRef>;

// ---- On instances --------------------------------------------------------------------------------------------------

class FlexGeomInstFamRefBase : public FamilyRef {
    A_CLASS(FlexGeomInstFamRefBase)
public:
    // Both outputs may be null.
    virtual Err getAdaptiveGeomDataMapAndComputeTrf(const Family* family, AdaptiveGeomDataMap* map, Trf* trf) const;
    // Fills both maps: what the family has drawn, and what drives it. False when they do not name the same elements.
    virtual bool hasCompatiblePointsWithFam(const Family* family, AdaptiveGeomDataMap* master,
                                            AdaptiveGeomDataMap* driving) const;
    virtual int numPointReferences(const Family* family) const = 0;
    virtual bool usesMirroredSymbol(const ControlledDocAccess&) const { return isFlipped(); }
    virtual Err getDrivingGeomRefMap(const Family* family, GeomRefMap* map) const = 0;
    virtual bool allowFlip() const { return true; }
    // With atoms it only names what it would touch.
    virtual Err mirror(FamilyInstance* instance, Arr<Atom>* atoms);

    Err getAdaptiveGeomDataMapFromGeomRefs(const Family* family, AdaptiveGeomDataMap* map) const;
    Err getMasterAdaptiveGeomDataArr(const Family* family, AdaptiveGeomDataMap* map) const;
    Err getInstRefTrf(const Family* family, Trf* trf) const;  // where the instance stands
    void getDrivingGeomRefs(const Family* family, Arr<GeomRef>* refs) const;
    Arr<FamilyPointPlacementReference> getFamilyPointPlacementReferences(const Family* family) const;
    bool isFlipped() const;
    Err setFlipped(FamilyInstance* instance, bool flipped);
    int numPointsInFamily(const Family* family) const;
    void postCouldNotGenerateRefsError(const Family* family, ElementId elementId) const;

    // FamilyRef
    void dump(ADumpContext& out) const override;
    ElementId getRefId() const override { return ElementId(); }
    bool forceKeepCurrentSymbol(const Family* family) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool flag) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    Err computeTrfOrGetParents(const Family* family, Trf* trf, Arr<Atom>* parents) const override;
    bool canComputeTrf(const Family*) const override { return true; }
    void listParams(const Element* owner, Arr<ElementId>* ids) const override;
    TrueFalseMaybe isParameterModifiable(const Element* owner, ElementId paramId) const override;
    Owner<ParameterValue> getParameterValue(const Element* owner, ElementId paramId) const override;
    Err setParameterValue(Element* owner, ElementId paramId, const ParameterValue* value) override;

protected:
    FlexGeomInstFamRefBase() = default;
    virtual void onFlipped(ADocument*) {}
    void cookupSubInstRefsImpl(const SubInstFamRefData& data, OwnerArr<FamilyRef>* out) const override;

private:
    bool m_bFlipped = false;
};

// Empty for instances that are not placed by points.
Arr<FamilyPointPlacementReference> getFamilyPointPlacementReferences(const FamilyInstance* instance);
// As a rule a flipped instance is turned over and has a mirrored type. Otherwise its transform is mirrored.
bool enableMirrorTrfForFamInst();

// ---- On types ------------------------------------------------------------------------------------------------------

// Where the points of a type lie.
class FlexGeomSymbFamRefBase : public FamilyRef {
    A_CLASS(FlexGeomSymbFamRefBase)
public:
    explicit FlexGeomSymbFamRefBase(const AdaptiveGeomDataMap& data);

    Err getAdaptiveGeomDataMap(AdaptiveGeomDataMap* map) const;
    Arr<FamilyPointLocation> getFamilyPointLocations(const Family* family) const;
    void upgrade_geomMapData(const AdaptiveGeomDataMap& data);

    // FamilyRef
    void dump(ADumpContext& out) const override;
    void updateRef(Family* family, int index) const override;
    ElementId getRefId() const override { return ElementId(); }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool flag) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}

protected:
    FlexGeomSymbFamRefBase() = default;
    FlexGeomSymbFamRefBase(const FlexGeomSymbFamRefBase& other);

private:
    kvo::Map<AUID, Trf> m_locationMap;
    AdaptiveGeomDataMap m_geomDataMap_adaptiveCurveProto;  // files may have curves, too; they are only kept
};

// Whether a type with these references is shaped by points. Its family has no placeholder for them.
bool isShapedByPoints(const OwnerArr<FamilyRef>& refs);
// Empty for types without such points.
Arr<FamilyPointLocation> getFamilyPointLocations(const FamilySymbol* type);
