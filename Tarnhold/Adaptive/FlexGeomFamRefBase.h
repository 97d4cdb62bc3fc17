// An adaptive instance is placed by points in the project. Its reference computes from them the transform of the
// instance and the positions of its points relative to it. Each distinct set of positions gets its own type, so equal
// panels share one wherever they are.
#pragma once

#include "Family/FamRef.h"
#include "Kernova/FamilyContent/AdaptiveData.h"
#include "TovelDB/Document/GeomRef.h"
#include "Types/FamilyPointLocation.h"

class FamilySymbol;

using GeomRefMap = kvo::Map<AUID, GeomRef>;

// ---- Instances -----------------------------------------------------------------------------------------------------

class FlexGeomInstFamRefBase : public FamilyRef {
    A_CLASS(FlexGeomInstFamRefBase)
public:
    // Both outputs may be null.
    virtual Err getAdaptiveGeomDataMapAndComputeTrf(const Family* family, AdaptiveGeomDataMap* map, Trf* trf) const;
    // Fills `master` with the points drawn in the family and `driving` with those that drive them. False if the two
    // don't have the same ids.
    virtual bool hasCompatiblePointsWithFam(const Family* family, AdaptiveGeomDataMap* master,
                                            AdaptiveGeomDataMap* driving) const;
    virtual int numPointReferences(const Family* family) const = 0;
    virtual bool usesMirroredSymbol(const ControlledDocAccess&) const { return isFlipped(); }
    virtual Err getDrivingGeomRefMap(const Family* family, GeomRefMap* map) const = 0;
    virtual bool allowFlip() const { return true; }
    // If `atoms` is given, only lists what would be touched.
    virtual Err mirror(FamilyInstance* instance, Arr<Atom>* atoms);

    Err getAdaptiveGeomDataMapFromGeomRefs(const Family* family, AdaptiveGeomDataMap* map) const;
    Err getMasterAdaptiveGeomDataArr(const Family* family, AdaptiveGeomDataMap* map) const;
    Err getInstRefTrf(const Family* family, Trf* trf) const;  // the transform of the instance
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
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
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

// Empty for instances without adaptive points.
Arr<FamilyPointPlacementReference> getFamilyPointPlacementReferences(const FamilyInstance* instance);
// By default, a flipped instance is turned over and has a mirrored type. If enabled, its transform is mirrored instead.
bool enableMirrorTrfForFamInst();

// ---- Types ---------------------------------------------------------------------------------------------------------

// The point positions of a type.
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
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}

protected:
    FlexGeomSymbFamRefBase() = default;
    FlexGeomSymbFamRefBase(const FlexGeomSymbFamRefBase& other);

private:
    kvo::Map<AUID, Trf> m_locationMap;
    AdaptiveGeomDataMap m_geomDataMap_adaptiveCurveProto;  // files may also contain curves, which are kept but not used
};

// Whether a type with these references is shaped by points. Its family then has no placeholder for them.
bool isShapedByPoints(const OwnerArr<FamilyRef>& refs);
// Empty for types without adaptive points.
Arr<FamilyPointLocation> getFamilyPointLocations(const FamilySymbol* type);
