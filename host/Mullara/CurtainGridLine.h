// A line that divides the curtain grid of its host from edge to edge. Its distance is measured from the host's frame,
// so it stays in place when an end of the host is dragged.
#pragma once

#include "Mullara/GridPlace.h"
#include "TovelDB/Document/Element.h"

class HostObj;

class CurtainGridLine : public Element {
    A_CLASS(CurtainGridLine)
public:
    // Null if the host has no grid, or no room for another line there.
    static CurtainGridLine* create(HostObj* host, GridDirection::Enum direction, double distance);

    ElementId getHostId() const { return m_hostId; }
    GridDirection::Enum getDirection() const { return m_direction; }
    double getDistance() const { return m_distance; }  // along the host's frame, or upwards
    // Err_InvalidInput, without changes, if the line would pass one of its neighbours.
    Err setDistance(double distance);
    int getFullGCurveTag() const;  // -1 before the first regeneration

    // Element
    bool isVisible(const DBView* view) const override;  // visible if its host is
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;  // it is moved with its host
    const MoveHelper* getMoveHelper() const override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    void fieldsReplaced_() override;

private:
    CurtainGridLine() = default;
    CurtainGridLine(const HostObj* host, GridDirection::Enum direction, double distance);
    bool hasRoomAt(double distance) const;

    ElementId m_hostId;
    GridDirection::Enum m_direction = GridDirection::Upright;
    double m_distance = 0.0;
};
