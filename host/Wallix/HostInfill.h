// Fills the hole of an insert in the phases in which the insert is gone and its host still stands. It is made like the
// host and lies where the insert cuts; it may have no solid when that is nowhere. Other inserts can stand in it.
#pragma once

#include "Wallix/HostObj.h"

class HostInfill : public HostObj {
    A_CLASS(HostInfill)
public:
    // Null unless the insert cuts the host.
    static HostInfill* create(ADocument* doc, const HostObj* host, ElementId insertId);
    static HostInfill* find(const ADocument* doc, ElementId hostId, ElementId insertId);  // -1: of any insert

    ElementId getHostId() const { return m_hostId; }
    ElementId getInsertId() const { return m_insertId; }
    HostObj* getHost() const;
    void detach();                     // from its host: it keeps its last shape
    HostObj* getUltimostHost() const;  // the first that is no infill itself; null when it is gone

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

// Doors and windows belong to their wall also where an opening was filled: its wall for masonry that fills one, and any
// other element itself.
const Element* getWallAround(const Element* element);
// Adds an infill for the insert to the host, or removes it, depending on their phases. Walls that were drawn in place
// have no infills, so the hole of a demolished window stays open.
Err checkAddRemoveInfillDoIfNeeded(HostObj* host, const Element* insert, ADocument* doc);
// Does so after every change of the phases of a host or its inserts.
RegenStep* createInfillStep(const HostObj& host);
