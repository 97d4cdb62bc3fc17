// The reference of an adaptive instance to the points that drive it, and the matching references of its types and of
// its nested parts.
#pragma once

#include "Adaptive/FlexGeomFamRefBase.h"

class PointElement;

// Always the first and only reference of its instance.
class FlexGeomInstFamRef : public FlexGeomInstFamRefBase {
    A_CLASS(FlexGeomInstFamRef)
public:
    FlexGeomInstFamRef(const GeomRefMap& map, ElementId csysId) : m_geomRefMap(map), m_csysId(csysId) {}

    // Assigns the points to those of the new family that have the same placement numbers, and returns the ones without
    // a match.
    void changeSymbolId(FamilyInstance* instance, ElementId newSymbolId, Arr<ElementId>* unmatchedPointIds);
    void resetDrivingGeomRefs(FamilyInstance* instance, const GeomRefMap& map);
    ElementId getCSysId() const { return m_csysId; }  // the point that carries the instance's axes
    void setCSysId(ElementId id) { m_csysId = id; }

    // FamilyRef
    void dump(ADumpContext& out) const override;
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    void addFamInstParentAtoms(const Family* family, Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;

    // FlexGeomInstFamRefBase
    int numPointReferences(const Family*) const override { return static_cast<int>(m_geomRefMap.size()); }
    Err getDrivingGeomRefMap(const Family* family, GeomRefMap* map) const override;
    Err mirror(FamilyInstance* instance, Arr<Atom>* atoms) override;

private:
    FlexGeomInstFamRef() = default;
    void onFlipped(ADocument* doc) override;
    void moveHeldPoints(ADocument* doc, const Trf& withinAxes) const;

    GeomRefMap m_geomRefMap;
    ElementId m_csysId;
};

class FlexGeomSymbFamRef : public FlexGeomSymbFamRefBase {
    A_CLASS(FlexGeomSymbFamRef)
public:
    explicit FlexGeomSymbFamRef(AdaptiveGeomDataMap&& data) : FlexGeomSymbFamRefBase(std::move(data)) {}
    explicit FlexGeomSymbFamRef(const FlexGeomSymbFamRefBase& other) : FlexGeomSymbFamRefBase(other) {}

    bool supportsFamSubInstOps() const override { return true; }
    FamilyRef* copy() const override {
        return new FlexGeomSymbFamRef(static_cast<const FlexGeomSymbFamRefBase&>(*this));
    }
    FamilyRef* createFamSubInstRef(const CreateFamSubInstRefData& data) const override;
    bool willCreateFamSubInstRefIdenticalTo(const FamilyRef& other,
                                            const CompareFamSubInstRefData& data) const override;

private:
    FlexGeomSymbFamRef() = default;
};

// A part has no points in the project: its point positions come from the type of the instance that contains it.
class FlexGeomSubInstFamRef : public FlexGeomSymbFamRefBase {
    A_CLASS(FlexGeomSubInstFamRef)
public:
    explicit FlexGeomSubInstFamRef(const FlexGeomSymbFamRefBase& other) : FlexGeomSymbFamRefBase(other) {}
    FlexGeomSubInstFamRef(const FlexGeomSubInstFamRef& other) = default;

    FamilyRef* getCookedRef(const Family*, ElementId) const override { return new FlexGeomSymbFamRef(*this); }

private:
    FlexGeomSubInstFamRef() = default;
};

void addOrUpdateFlexGeomInstRefInFamInst(ADocument* doc, ElementId instanceId, const GeomRefMap& map, ElementId csysId);
// False, with unchanged outputs, for instances without adaptive points.
bool hasFlexGeomPointElems(const FamilyInstance* instance, Arr<ElementId>* pointIds, ElementId* csysId);
// The points that place the instance, without those that are hosted on it.
Arr<PointElement*> getPointsThatPlace(const FamilyInstance* instance);
// Call this when the family is replaced: the points then depend on the new one.
void addPointStepsToRegen(const FamilyInstance* instance);

// ---- Changing types and points (FlexGeomFamRef_TypeChange.cpp) -----------------------------------------------------

// Call this before the type changes, if the old or the new one is adaptive.
void updateFlexGeomForChangeSymbolId(FamilyInstance* instance, ElementId newSymbolId);
// Call this before a family is replaced by a new version. Redrawn points have new ids there, so they are matched by
// placement number.
void updateFlexGeomForNewVersion(const Family* oldFamily, const Family* newFamily, Arr<ElementId>* unmatchedPointIds);
// The given points drive the family points with the given ids. All other points are placed relative to them, as in the
// family.
Err updateAdaptiveComponentInstance(ADocument* doc, ElementId instanceId, const AdaptiveGeomDataMap& familyData,
                                    const Arr<ElementId>& pointIds, const Arr<AUID>& auids);
