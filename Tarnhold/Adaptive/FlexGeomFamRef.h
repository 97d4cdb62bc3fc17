// The reference of an adaptive instance to the points that drive it, those of its types, and those of parts that such
// an instance brings along.
#pragma once

#include "Adaptive/FlexGeomFamRefBase.h"

class PointElement;

// Always the first reference of its instance, and the only one.
class FlexGeomInstFamRef : public FlexGeomInstFamRefBase {
    A_CLASS(FlexGeomInstFamRef)
public:
    FlexGeomInstFamRef(const GeomRefMap& map, ElementId csysId) : m_geomRefMap(map), m_csysId(csysId) {}

    // The points go over to those of another family with the same placement numbers. Those that find none are named.
    void changeSymbolId(FamilyInstance* instance, ElementId newSymbolId, Arr<ElementId>* unmatchedPointIds);
    void resetDrivingGeomRefs(FamilyInstance* instance, const GeomRefMap& map);
    ElementId getCSysId() const { return m_csysId; }  // the point that carries the axes of the instance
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

// A part has no points in the project: its places come from the type of the instance that it belongs to.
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
// False, and nothing happens, for instances that are not placed by points of their own.
bool hasFlexGeomPointElems(const FamilyInstance* instance, Arr<ElementId>* pointIds, ElementId* csysId);
// Those of its points that take it along, not the ones that hang on it.
Arr<PointElement*> getPointsThatPlace(const FamilyInstance* instance);
// When another family takes the place of theirs, what the points depend on is another one too.
void addPointStepsToRegen(const FamilyInstance* instance);

// ---- Other types, other points (FlexGeomFamRef_TypeChange.cpp) -----------------------------------------------------

// Before the type changes, when the old one or the new one is adaptive.
void updateFlexGeomForChangeSymbolId(FamilyInstance* instance, ElementId newSymbolId);
// Before a new version takes the place of a family. Points that were drawn again have other names there: their numbers
// tell which is which.
void updateFlexGeomForNewVersion(const Family* oldFamily, const Family* newFamily, Arr<ElementId>* unmatchedPointIds);
// The given points drive the family's points of the given names; all others are placed with them, as the family has
// them.
Err updateAdaptiveComponentInstance(ADocument* doc, ElementId instanceId, const AdaptiveGeomDataMap& familyData,
                                    const Arr<ElementId>& pointIds, const Arr<AUID>& auids);
