// What was drawn in place shows its content where that was drawn, by way of its instance. So either may move: the
// content when the walls and floors that it was drawn on are moved with it, or when it was named itself; else the
// instance alone, as far as those let it.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/HangingInstances.h"
#include "Placement/PlacementAdjustments.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

Family* FamilyInstanceMoveHelper::getInPlaceFamily() const {
    const Family* family = m_instance->getFamInstFamily();
    return family && family->isInPlace() ? const_cast<Family*>(family) : nullptr;
}

// Then it is made again where these are.
bool FamilyInstanceMoveHelper::isDrawnInPlanesOf(const MovePickPredicate& moved) const {
    const Family* family = getInPlaceFamily();
    const ADocument* doc = m_instance->getDocument();
    const Arr<ElementId> ids = family ? family->getContents().getIds() : Arr<ElementId>();
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        const ElementId host = plane ? family->getDummysCounterpart(plane->getRefElemId_()) : ElementId();
        return host.isValid() && moved.isMoved(host);
    });
}

bool FamilyInstanceMoveHelper::moveWithContent(const Trf& trf) {
    Family* family = getInPlaceFamily();
    if (!family)
        return false;
    const EarlierCalls::Whole withIt;
    family->transformContents(trf);
    if (const auto* type = m_instance->getDocument()->getElementAs<FamilySymbol>(family->getOwnerSymbolId()))
        m_instance->getDocument()->markAtomTouched(type->getFirstGStepAtom());
    followContent(trf, *m_instance);
    return true;
}

// False: the instance moves alone.
bool FamilyInstanceMoveHelper::moveByContent(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    Family* family = getInPlaceFamily();
    if (!family)
        return false;
    const bool isNamed = moved.isMoved(family->getId());
    Arr<ElementId> hosts;
    m_instance->getRefIds(&hosts);
    const bool hasLeftAll = FreePlacementScope::isOpen() && hangsInAir(*m_instance);
    if (!isNamed && !hasLeftAll &&
        std::none_of(hosts.begin(), hosts.end(), [&](ElementId id) { return moved.isMoved(id); }))
        return false;
    if (atoms) {
        reportPlace(atoms);
        return true;
    }
    if (!isNamed)
        return moveWithContent(trf);
    followContent(trf, *m_instance);
    return true;
}

// Where the instance had moved, turned or been mirrored by itself before, its own way turns as well.
void FamilyInstanceMoveHelper::followContent(const Trf& trf, const FamilyInstance& former) {
    const Trf shown = getShownPlace(former), left = trf * shown * trf.invert() * shown.invert();
    carryMarks(trf);
    if (left.isIdentity(kVecTolerance))
        return;
    XYZ origin, direction, axis;
    m_instance->getInstanceOrigin(&origin);
    m_instance->getNonModifiedRefDir(&direction);
    m_instance->getZAxis(&axis);
    m_instance->moveInstanceOrigin(left.mapPoint(origin) - origin);
    m_instance->setRefDir(left.mapVector(direction).unit(), false);
    m_instance->setZAxis(left.mapVector(axis).unit());
    touchPlace();
}

// Alone it slides along the levels and walls that it was drawn on. Away from them it does not go, unless it is a copy
// that leaves them behind.
bool FamilyInstanceMoveHelper::isHeldBack(const XYZ& step) const {
    Matrix basis;
    if (getInPlaceFamily() && !FreePlacementScope::isOpen())
        m_instance->getMoveRestrictionBasis(&basis);
    if (basis.numRows() == 0 || vecIsNull(step))
        return false;
    const XYZ free = projectPerpToBasis(basis, step);
    return vecIsNull(free) || std::abs(free.z - step.z) > kVecTolerance;
}

// Nor does it lean away from the level that it was drawn on.
bool FamilyInstanceMoveHelper::isKeptLevel(const Trf& trf) const {
    Matrix basis;
    if (getInPlaceFamily() && vecsAreParallel({0, 0, 1}, trf.mapVector({0, 0, 1})) != 1)
        m_instance->getMoveRestrictionBasis(&basis);
    return basis.numRows() > 0 && isKeptFromLeaning({0, 0, 1}, trf);
}
