// The adaptive elements of a family: the points that place and shape its instances. Each has an AUID, which is the same
// in the family's document, in the loaded family and after each reload.
#pragma once

#include "Kernova/FamilyContent/AdaptiveEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class AdaptiveElementData;
class AdaptiveGeomData;
class FamilyBase;
class GCurve;

class AUID {
    A_RECORD(AUID)
public:
    AUID() = default;  // invalid
    static AUID createNew() { return AUID(GUIDvalue::createNew()); }
    // The point at the origin that a family has as long as it has no placement points.
    static AUID getBasePoint();

    bool isValid() const { return m_id.isValid(); }
    void dump(ADumpContext& out) const;
    friend auto operator<=>(const AUID& a, const AUID& b) { return a.m_id <=> b.m_id; }
    friend bool operator==(const AUID& a, const AUID& b) { return a.m_id == b.m_id; }

    // Placement points by number, then shape handles in order of creation.
    static Arr<AUID> getFamAUIDs(const FamilyBase* family);
    const AdaptiveElementData* getAdaptiveElementData(const FamilyBase* family) const;  // null if not in the family
    // Moves the family's element to the position in `data` and detaches it from its carrier. Does nothing if the
    // element has been deleted.
    Err updateRef(FamilyBase* family, const AdaptiveGeomData* data) const;

private:
    explicit AUID(const GUIDvalue& id) : m_id(id) {}
    GUIDvalue m_id;
};

// ---- Properties defined by the family ------------------------------------------------------------------------------

class AdaptiveElementData : public AObject {
    A_CLASS(AdaptiveElementData)
public:
    virtual AdaptiveElementType::Enum getAdaptiveElementType() const = 0;
    const AUID& getAUID() const { return m_id; }
    // 1 and above for placement points, 0 for the base point, -1 for shape handles.
    int getPlacementNumber() const { return m_placementNumber; }
    void setPlacementNumber(int number) { m_placementNumber = number; }
    // In the document in which the element was drawn; -1 in a loaded family.
    ElementId getElementId() const { return m_elementId; }
    void setElementId(ElementId id) { m_elementId = id; }

protected:
    AdaptiveElementData() = default;
    AdaptiveElementData(const AUID& id, ElementId elementId, int placementNumber)
        : m_id(id), m_elementId(elementId), m_placementNumber(placementNumber) {}

private:
    AUID m_id;
    ElementId m_elementId;
    int m_placementNumber = -1;
};

class AdaptivePointElementData : public AdaptiveElementData {
    A_CLASS(AdaptivePointElementData)
public:
    AdaptivePointElementData(const AUID& id, ElementId elementId, int placementNumber)
        : AdaptiveElementData(id, elementId, placementNumber) {}

    AdaptiveElementType::Enum getAdaptiveElementType() const override { return AdaptiveElementType::Point; }
    const AString& getName() const { return m_name; }
    void setName(const AString& name) { m_name = name; }
    AdaptivePointConstraintType::Enum getConstraintType() const { return m_constraint; }
    void setConstraintType(AdaptivePointConstraintType::Enum type) { m_constraint = type; }
    AdaptivePointOrientationType::Enum getPointOrientType() const { return m_orientation; }
    void setPointOrientType(AdaptivePointOrientationType::Enum type) { m_orientation = type; }

private:
    AdaptivePointElementData() = default;

    AString m_name;
    AdaptivePointConstraintType::Enum m_constraint = AdaptivePointConstraintType::None;
    // With this setting, all instances of the same shape have the same content.
    AdaptivePointOrientationType::Enum m_orientation = AdaptivePointOrientationType::InstanceAxes;
};

// A curve that drives content. It is read from files and kept, but nothing follows it.
class AdaptiveCurveElementData : public AdaptiveElementData {
    A_CLASS(AdaptiveCurveElementData)
public:
    using AdaptiveElementData::AdaptiveElementData;
    AdaptiveElementType::Enum getAdaptiveElementType() const override { return AdaptiveElementType::Curve; }

private:
    AdaptiveCurveElementData() = default;
};

// ---- Positions -----------------------------------------------------------------------------------------------------

class AdaptiveGeomData : public AObject {
    A_CLASS(AdaptiveGeomData)
public:
    void dump(ADumpContext& out) const override;
    virtual bool isEqual(const AdaptiveGeomData& other) const = 0;
    // An ordering for sorted containers.
    virtual bool isLessForSorting(const AdaptiveGeomData& other) const = 0;
    virtual AdaptiveElementType::Enum getAdaptiveElementType() const = 0;
    virtual const Trf& getLocation() const { return m_location; }
    Owner<AdaptiveGeomData> copy() const { return Owner<AdaptiveGeomData>(copyVirtual()); }

protected:
    AdaptiveGeomData() = default;
    explicit AdaptiveGeomData(const Trf& location) : m_location(location) {}
    virtual AdaptiveGeomData* copyVirtual() const = 0;

private:
    Trf m_location;
};

class AdaptivePointGeomData : public AdaptiveGeomData {
    A_CLASS(AdaptivePointGeomData)
public:
    explicit AdaptivePointGeomData(const Trf& location) : AdaptiveGeomData(location) {}
    bool isEqual(const AdaptiveGeomData& other) const override;
    bool isLessForSorting(const AdaptiveGeomData& other) const override;
    AdaptiveElementType::Enum getAdaptiveElementType() const override { return AdaptiveElementType::Point; }

protected:
    AdaptiveGeomData* copyVirtual() const override { return new AdaptivePointGeomData(getLocation()); }

private:
    AdaptivePointGeomData() = default;
};

class AdaptiveCurveGeomData : public AdaptiveGeomData {
    A_CLASS(AdaptiveCurveGeomData)
public:
    AdaptiveCurveGeomData(const Trf& location, const GCurve* curve);  // copies the curve, which may be null
    ~AdaptiveCurveGeomData() override;
    const GCurve* getCurve() const { return m_oCurve.get(); }
    bool isEqual(const AdaptiveGeomData& other) const override;
    bool isLessForSorting(const AdaptiveGeomData& other) const override;
    AdaptiveElementType::Enum getAdaptiveElementType() const override { return AdaptiveElementType::Curve; }

protected:
    AdaptiveGeomData* copyVirtual() const override { return new AdaptiveCurveGeomData(getLocation(), getCurve()); }

private:
    AdaptiveCurveGeomData();

    Owner<GCurve> m_oCurve;
};

using AdaptiveGeomDataMap = kvo::Map<AUID, Owner<AdaptiveGeomData>>;
