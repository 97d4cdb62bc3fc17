// Fills the hole of an insert in phases in which the insert has been removed but its host still exists. It has the same
// structure as the host and occupies the space cut out by the insert; if there is none, it has no solid. Other inserts
// can be placed in it.
#pragma once

#include "Wallix/HostObj.h"

class HostInfill : public HostObj {
    A_CLASS(HostInfill)
public:
    // Null if the insert doesn't cut the host.
    static HostInfill* create(ADocument* doc, const HostObj* host, ElementId insertId);
    static HostInfill* find(const ADocument* doc, ElementId hostId, ElementId insertId);  // -1: for any insert

    ElementId getHostId() const { return m_hostId; }
    ElementId getInsertId() const { return m_insertId; }
    HostObj* getHost() const;
    void detach();                     // from its host; it keeps its last shape
    HostObj* getUltimostHost() const;  // the first host that isn't an infill; null if it has been deleted

    // HostObj
    bool isInfill_() const override { return true; }
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;
    void addBodyParents(Arr<Atom>* parents) const override;
    Owner<FillPatternPlacerBase> createCutPatternPlacer_() const override;
    bool getBodyFrame(Trf* frame) const override;

    // Element
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    ElementId getTypeId_() const override;  // the host's
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    int getFaceIdForInsertImpl(int side, const XYZ* point, const Arr<XYZ>* testPoints) const override;

private:
    HostInfill() = default;
    HostInfill(ADocument* doc, const HostObj& host, ElementId insertId);

    ElementId m_hostId;
    ElementId m_insertId;
};

// The wall to which doors and windows belong, even if they are in a filled opening: for an infill, the surrounding
// wall; for other elements, the element itself.
const Element* getWallAround(const Element* element);
// Adds an infill for the insert to the host, or removes it, depending on their phases. Walls that were drawn in place
// have no infills, so the hole of a demolished window stays open.
Err checkAddRemoveInfillDoIfNeeded(HostObj* host, const Element* insert, ADocument* doc);
// Repeats this whenever the phases of a host or its inserts change.
RegenStep* createInfillStep(const HostObj& host);
