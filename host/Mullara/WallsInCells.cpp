// A panel can be replaced with an ordinary wall that fills the cell. The panel is kept, but hidden, and visible again
// when the wall is deleted. The wall follows the cell, and its inserts follow the wall.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/HostPanelInfo.h"
#include "Wallix/VWall.h"

// Where the wall of a cell belongs, derived anew from the grid by getSeat and never stored.
struct CGDriver::Seat {
    XYZ start, end;
    double height = 0.0, aboveLevel = 0.0;

    bool isSeatOf(const VWall& wall) const {
        double above = 0.0;
        wall.getHeightAboveLevel(&above);
        // Compares the ends in order, so a reversed wall doesn't match.
        return vecAlmostEqual(wall.getCurve()->getEnd(0), start) && vecAlmostEqual(wall.getCurve()->getEnd(1), end) &&
               almostEqual(wall.getHeight(), height) && almostEqual(above, aboveLevel);
    }
};

ElementId CGDriver::getWallInCell(ElementId panelId) const {
    const ElementId* id = kvo::find(m_wallIds, panelId);
    return id ? *id : ElementId();
}

Arr<ElementId> CGDriver::getWallsInCells() const {
    Arr<ElementId> ids;
    for (const auto& [panelId, wallId] : m_wallIds)
        ids.push_back(wallId);
    return ids;
}

// On false, the seat may be partly filled and must not be used: the height is requested before the
// placement is known.
bool CGDriver::getSeat(const GridPlace& place, Seat* seat) const {
    Trf placement;
    double width = 0.0;
    const auto* host = asKindOf<VWall>(getHost());
    if (!host || !m_grid.getSize(place, &width, &seat->height) || !m_grid.getPlacement(place, &placement))
        return false;
    double hostAbove = 0.0;
    host->getHeightAboveLevel(&hostAbove);
    // The cell's z is absolute, so the host's base is subtracted and its own offset added: an
    // offset of 2, a base at 12 and a cell at 15 give 2 + 15 - 12 = 5.
    seat->aboveLevel = hostAbove + placement.getOrigin().z - host->getBaseElevation_();
    // The origin lies midway between the ends: at x = 10 with a width of 4, the wall runs from 8
    // to 12.
    const XYZ half = 0.5 * width * placement.getX();
    seat->start = placement.getOrigin() - half;
    seat->end = placement.getOrigin() + half;
    seat->start.z = seat->end.z = host->getCurve()->getEnd(0).z;
    return true;
}

Err CGDriver::fillCellWithWall(const GridPlace& place, const HostObjAttr* wallType) {
    ADocument* doc = getHost()->getDocument();
    const ElementId panelId = getMemberId(place);
    const ElementId formerId = getWallInCell(panelId);
    Seat seat;
    if (!wallType) {
        if (formerId.isValid())
            doc->deleteElementAndChildren(formerId);
        return Err_Success;
    }
    // An existing wall only changes its type, so m_wallIds and the recorded frame stay as they
    // are.
    if (Element* former = doc->getElement(formerId))
        return former->changeTypeIdInternal(wallType->getId(), nullptr, false);
    if (refuseOwnOutline(*getHost()))
        return Err_Forbidden;
    VWall* wall = getSeat(place, &seat) ? makeNewWall(WallClass::Basic, doc, GLine(seat.start, seat.end),
                                                      wallType->getId(), getHost()->getAssocLevelId(), seat.height)
                                        : nullptr;
    if (!wall)
        return Err_Failure;
    wall->setHeightAboveLevel(seat.aboveLevel);
    wall->setFlipped(m_grid.isFlipped());
    wall->setHostPanelInfo(Owner<HostPanelInfo>(new HostPanelInfo(panelId, getHost()->getId())));
    addDetermStepsToRegen(wall, doc, nullptr);
    preTouchElement();
    // One frame serves all walls, so only the first sets it. Setting it again would lose a motion
    // of the grid that positionWalls hasn't yet applied to the earlier walls.
    if (m_wallIds.empty())
        m_frameOfWalls = getFrameForWalls();
    m_wallIds[panelId] = wall->getId();
    doc->getElement(panelId)->markAtomTouched(AtomType::Finish);
    return Err_Success;
}

// The Y axis points to the exterior of the curtain wall, so the walls are flipped with it.
Trf CGDriver::getFrameForWalls() const {
    Trf frame = m_grid.getFrame();
    if (m_grid.isFlipped())
        frame.setVec(1, -frame.getY());
    return frame;
}

bool CGDriver::areWallsInPlace() const {
    // A flip can leave the ends and heights as they were, so isSeatOf might miss it. It shows in
    // the sign: determinants of 1 and -1 multiply to -1, while moves and rotations keep the sign.
    if (!m_wallIds.empty() && getFrameForWalls().det() * m_frameOfWalls.det() < 0)
        return false;
    for (const auto& [lines, panelId] : m_memberIds[GridPlace::Cell]) {
        const auto* wall = getHost()->getDocument()->getElementAs<VWall>(getWallInCell(panelId));
        Seat seat;
        if (wall && (!getSeat({getHost()->getId(), GridPlace::Cell, lines}, &seat) || !seat.isSeatOf(*wall)))
            return false;
    }
    return true;
}

// First moves the walls with the grid, so that doors move as well. Then their ends are dragged to those of the cell.
void CGDriver::positionWalls() {
    ADocument* doc = getHost()->getDocument();
    preTouchElement();
    // Undoes the recorded frame, then applies the current one: if the origin went from x = 2 to 5,
    // the walls shift by 3. This must be computed before m_frameOfWalls is overwritten, or it
    // would be the identity.
    const Trf motion = getFrameForWalls() * m_frameOfWalls.invert();
    m_frameOfWalls = getFrameForWalls();
    // A copy, so the loop is unaffected if deleting a wall changes m_memberIds.
    const kvo::Map<GridPlace::Lines, ElementId> panels = m_memberIds[GridPlace::Cell];
    for (const auto& [lines, panelId] : panels) {
        auto* wall = doc->getElementAs<VWall>(getWallInCell(panelId));
        Seat seat;
        if (!wall)
            continue;
        if (!getSeat({getHost()->getId(), GridPlace::Cell, lines}, &seat)) {
            doc->deleteElementAndChildren(wall->getId());
            continue;
        }
        // If only grid lines moved, the frame is the same, and setting the ends is enough.
        if (!motion.isIdentity())
            wall->transformWall(motion);
        wall->getCurveDriverForWrite()->setLineEnds(wall, seat.start, seat.end);
        wall->setHeight(seat.height);
        wall->setHeightAboveLevel(seat.aboveLevel);
    }
}
