/*
 * Expresses a rotation or a reflection as a single Trf and passes it to transformWithIds, so both
 * share one path.
 */
#include "TovelDB/Helpers/WholeMoveHelper.h"

#include "Formex/Plane.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"

Err WholeMoveHelper::rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms) {
    Trf turn;
    // The turn is about the line through the axis's origin, not about the coordinate origin.
    turn.setToRotationAtPoint(axis->getOrigin(), axis->getDirection(), angle);
    return transformWithIds(turn, {ids.begin(), ids.end()}, atoms);
}

Err WholeMoveHelper::mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) {
    Trf mirrored;
    mirrored.setMirrorTrf(plane->getOrigin(), plane->getNorm());
    return transformWithIds(mirrored, {ids.begin(), ids.end()}, atoms);
}
