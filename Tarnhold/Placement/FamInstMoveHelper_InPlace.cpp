// An in-place family displays its content through its instance, so either can be moved. The content is moved if its
// walls or floors move, or if the family itself is selected. Otherwise only the instance is moved, as far as its hosts
// allow.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "Family/Family.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/HangingInstances.h"
#include "Placement/PlacementAdjustments.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

static constexpr FailureDefinitionId kKeepsItsDistance{"E64707B7-18AE-4089-8053-A4B813D70439"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kKeepsItsDistance, FailureSeverity::Error, {"String_Family_KeepsItsDistance", 60603});

Family* FamilyInstanceMoveHelper::getInPlaceFamily() const {
    const Family* family = m_instance->getFamInstFamily();
    return family && family->isInPlace() ? const_cast<Family*>(family) : nullptr;
}

// If so, the content is regenerated at the new position.
bool FamilyInstanceMoveHelper::isDrawnInPlanesOf(const MovePickPredicate& moved) const {
    const Family* family = getInPlaceFamily();
    const ADocument* doc = m_instance->getDocument();
    const Arr<ElementId> ids = family ? family->getContents().getIds() : Arr<ElementId>();
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        const ElementId ref = getGroundOfPart(doc->getElement(id)), host = family->getDummysCounterpart(ref);
        return ref.isValid() && moved.isMoved(host.isValid() ? host : ref);
    });
}

bool FamilyInstanceMoveHelper::moveWithContent(const Trf& trf, const kvo::Set<ElementId>& alsoMoved) {
    Family* family = getInPlaceFamily();
    if (!family)
        return false;
    const EarlierCalls::Whole withIt;
    family->transformContents(trf, alsoMoved);
    if (const auto* type = m_instance->getDocument()->getElementAs<FamilySymbol>(family->getOwnerSymbolId()))
        m_instance->getDocument()->markAtomTouched(type->getFirstGStepAtom());
    followContent(trf, *m_instance);
    return true;
}

// Returns false if only the instance is to be moved.
bool FamilyInstanceMoveHelper::moveByContent(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    Family* family = getInPlaceFamily();
    if (!family)
        return false;
    const bool isNamed = moved.isMoved(family->getId());
    Arr<ElementId> hosts;
    m_instance->getRefIds(&hosts);
    const bool hasLeftAll = FreePlacementScope::isOpen() && isUnattached(*m_instance);
    if (!isNamed && !hasLeftAll && !isDrawnInPlanesOf(moved) &&
        std::none_of(hosts.begin(), hosts.end(), [&](ElementId id) { return moved.isMoved(id); }))
        return false;
    if (atoms) {
        reportPlace(atoms);
        return true;
    }
    if (trf.det() < 0.0)
        InplaceInsertionHelper::measureFromOtherEnds(*m_instance);
    if (!isNamed) {
        kvo::Set<ElementId> all;
        moved.addKnownIds(&all);
        return moveWithContent(withoutRiseOfLevel(*m_instance, moved, trf), all);
    }
    followContent(trf, *m_instance);
    return true;
}

// If the instance had already been moved, rotated or mirrored relative to its content, that offset is transformed, too.
void FamilyInstanceMoveHelper::followContent(const Trf& trf, const FamilyInstance& former) {
    const Trf shown = getShownPlace(former), left = trf * shown * trf.invert() * shown.invert();
    transformReferencePoints(trf);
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

// On its own, the instance can slide along the levels and walls it was drawn on, but not away from them, and can't turn
// relative to the walls. Copies are exempt because they leave those behind.
bool FamilyInstanceMoveHelper::refuseToLeaveHosts(const XYZ& step, const Trf& trf) const {
    Matrix basis;
    if (getInPlaceFamily() && !FreePlacementScope::isOpen())
        m_instance->getMoveRestrictionBasis(&basis);
    if (basis.numRows() == 0 || trf.isIdentity())
        return false;
    const XYZ free = projectPerpToBasis(basis, step);
    bool isBlocked = !vecIsNull(step) && (vecIsNull(free) || std::abs(free.z - step.z) > kVecTolerance);
    if (!trf.isTranslation()) {
        isBlocked = !vecAlmostEqual(free, step, kVecTolerance);
        for (int row = 0; row < basis.numRows(); ++row)
            isBlocked |= !vecAlmostEqual(trf.mapVector(XYZ(basis[row])), XYZ(basis[row]), kVecTolerance);
    }
    if (isBlocked)
        refuse(*m_instance, kKeepsItsDistance);
    return isBlocked;
}

// It can't be tilted relative to the level it was drawn on, either.
bool FamilyInstanceMoveHelper::mustStayLevel(const Trf& trf) const {
    Matrix basis;
    if (getInPlaceFamily() && vecsAreParallel({0, 0, 1}, trf.mapVector({0, 0, 1})) != 1)
        m_instance->getMoveRestrictionBasis(&basis);
    return basis.numRows() > 0 && refusesTilt({0, 0, 1}, trf);
}
