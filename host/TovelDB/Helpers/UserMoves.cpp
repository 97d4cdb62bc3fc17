/*
 * Drags and locks single elements, with the element's MoveHelper deciding what is permitted. A
 * drag passes the refusals first, then has its vector cut down to the allowed direction, surface
 * or curve, and only then reaches movePick.
 */
#include "TovelDB/Helpers/UserMoves.h"

#include "Formex/Surface.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"

namespace {

// Limits the movement to the allowed direction, surface or curve.
Err restrictToAllowedMove(const MoveHelper& helper, const Pick& pick, XYZ* vector) {
    XYZ direction, centre;
    bool isDoor = false, hasCentre = false;
    if (helper.getElementMoveDir(&pick, direction.data(), &isDoor) == Err_Success) {
        // The direction must have length 1 before the projection: (3,4,0) along (2,0,0) becomes
        // (3,0,0), but would become (12,0,0) without this.
        const Err err = vecUnit(&direction);
        *vector = vecDot(*vector, direction) * direction;
        return err;
    }
    Owner<AObject> allowed;
    if (!helper.getMoveConstraintGeometry(&pick, &allowed, centre.data(), &hasCentre) || !hasCentre)
        return Err_Success;
    // Constrains the target point, then turns it back into a vector. From centre (0,0,5), a move
    // by (1,0,2) on the plane z=5 aims at (1,0,7), reaches (1,0,5) and leaves (1,0,0). Other
    // geometry leaves the vector as it was.
    XYZ reached = centre + *vector;
    if (const auto* surface = asKindOf<Surface>(allowed.get())) {
        UV uv;
        if (const Err err = surface->projectPntToSurf(centre + *vector, &uv, nullptr, &reached))
            return err;
    } else if (const auto* curve = asKindOf<GCurve>(allowed.get())) {
        if (const Err err = curve->closestPoint(centre + *vector, &reached))
            return err;
    }
    *vector = reached - centre;
    return Err_Success;
}

}  // namespace

Err dragPick(ADocument* doc, const Pick& pick, const XYZ& vector, Arr<Atom>* atoms) {
    const auto call = EarlierCalls::Whole::forMove(atoms ? nullptr : doc, {pick.getElemId()}, Trf::translation(vector));
    Element* element = doc->getElement(pick.getElemId());
    if (!element)
        return Err_InvalidInput;
    const MoveHelper& helper = *element->getMoveHelper();
    if (isHeldInPlace(*element) || !helper.canMovePickImpl(pick) || helper.isPickFixed(pick))
        return Err_NotApplicable;
    // Applies only to a real move of a whole element; reports and picks of a part skip it.
    if (const Err refused = atoms || !pick.isElement() ? Err_Success : refuseToMoveAlone(*element))
        return refused;
    XYZ way = vector;
    if (const Err err = restrictToAllowedMove(helper, pick, &way))
        return err;
    return element->movePick(way.data(), pick, atoms);
}

Err lockElement(ADocument* doc, ElementId id, bool lock) {
    const EarlierCalls::Whole call(doc);
    Element* element = doc->getElement(id);
    if (!element)
        return Err_InvalidInput;
    MoveHelper* helper = element->getMoveHelper();
    // True from setLocked means that the helper has dealt with the lock itself, so the element's
    // own flag is left alone.
    if (!helper->setLocked(lock) && helper->usesElementLock())
        element->setLocked_(lock);
    bool isTold = false;
    helper->notifyOnLock(doc, element, lock, &isTold);
    return Err_Success;
}
