/*
 * Keeps the floor as three plan vectors and derives each joist's place from its number, so no
 * joist positions are stored. Changes of shape go through setLayout, which checks everything
 * before it writes. The public setters then let go of places that no longer exist and rejoin the
 * ends that moved. setCorners and setDirection both split the diagonal of the rectangle into a
 * part along the joists and the remainder across them.
 */
#include "Trussel/BeamSystem.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"

#include <cmath>

A_CLASS_DEF(BeamSystem, LevelMemberOwner, A_CREATE)
A_FIELDS(BeamSystem, 1, A_F(m_from), A_F(m_along), A_F(m_across), A_F(m_spacing), A_F(m_beamTypeId))

namespace {

constexpr double kShortest = 0.01;  // minimum length of a joist, and minimum gap

XYZ inPlan(const XYZ& vector) { return {vector.x, vector.y, 0.0}; }

}  // namespace

BeamSystem::BeamSystem(ADocument* doc) : LevelMemberOwner(doc) { setCategoryId(OST_StructuralFraming); }

BeamSystem* BeamSystem::create(ADocument* doc, ElementId typeId, ElementId levelId, const XYZ& from, const XYZ& to,
                               const XYZ& direction, double spacing) {
    Owner<BeamSystem> system(new BeamSystem(doc));
    system->m_spacing = spacing;
    // setCorners takes the direction from m_along and the spacing from m_spacing, so both are set
    // before it is called below. Its length doesn't matter yet.
    system->m_along = inPlan(direction);
    system->m_beamTypeId = typeId;
    // setCorners returns an error code, so a value other than zero means failure, and the owner
    // then discards the new system. The call counts as following.
    if (!doc->getElementAs<Level>(levelId) || !doc->getElement(typeId) || system->setCorners(from, to, true))
        return nullptr;
    system->setAssocLevelId_Internal(levelId);
    doc->addElement(system.get());
    return system.release();
}

// ---- Shape --------------------------------------------------------------------------------------------------------

Err BeamSystem::setLayout(const XYZ& from, const XYZ& along, const XYZ& across, double spacing, bool isFollowing) {
    // The spacing is checked before the places are counted with it, so the count never works with
    // a spacing below the minimum. A zero width is allowed here, but a joist shorter than the
    // minimum isn't.
    if (!DoubleValidation::isPoint_(from) || !DoubleValidation::isPoint_(from + along + across) ||
        !DoubleValidation::isLength_(spacing) || spacing < kShortest || vecLength(along) < kShortest ||
        countPlaces(vecLength(across), spacing) > kMaxMembers)
        return Err_InvalidInput;
    const bool isSame = vecAlmostEqual(from, m_from) && vecAlmostEqual(along, m_along) &&
                        vecAlmostEqual(across, m_across) && almostEqual(spacing, m_spacing);
    // A layout that is the same within tolerance is let through, and so is one that follows
    // something else. Only a real change made directly can be refused.
    if (!isFollowing && !isSame && refuseOwnOutline(*this))
        return Err_Forbidden;
    preTouch();
    m_from = from;
    m_along = along;
    m_across = across;
    m_spacing = spacing;
    touchPlaces();
    return Err_Success;
}

Err BeamSystem::setCorners(const XYZ& from, const XYZ& to, bool isFollowing) {
    XYZ way = m_along;
    if (vecUnit(&way))
        return Err_InvalidInput;
    // The projection on the joists' direction gives `along`, the rest `across`. With corners (0,
    // 0) and (10, 6) and joists along x, they are (10, 0) and (0, 6).
    const XYZ diagonal = inPlan(to - from), along = vecDot(diagonal, way) * way;
    // Taken before setLayout overwrites the fields, to tell afterwards which ends have moved.
    const XYZ before[] = {m_from, m_from + m_along};
    if (const Err err = setLayout(inPlan(from), along, diagonal - along, m_spacing, isFollowing))
        return err;
    leaveFormerPlaces();
    const XYZ now[] = {m_from, m_from + m_along};
    // Only movement along the joists matters here. If the far corner goes from (10, 6) to (12, 6)
    // with joists along x, end 1 has moved by 2 and is rejoined, while end 0 is left alone.
    for (const int end : {0, 1})
        if (std::abs(vecDot(now[end] - before[end], way)) > kVecTolerance)
            rejoinEnds(end);
    return Err_Success;
}

Err BeamSystem::setDirection(const XYZ& direction) {
    XYZ way = inPlan(direction);
    if (vecUnit(&way))
        return Err_InvalidInput;
    // The diagonal stays, so the corners do too. For (10, 6), turning the joists from x to y makes
    // `along` (0, 6) and `across` (10, 0).
    const XYZ diagonal = m_along + m_across, along = vecDot(diagonal, way) * way;
    if (const Err err = setLayout(m_from, along, diagonal - along, m_spacing, false))
        return err;
    leaveFormerPlaces();
    // A new direction changes what both ends meet, so neither is compared first.
    for (const int end : {0, 1})
        rejoinEnds(end);
    return Err_Success;
}

Err BeamSystem::setSpacing(double spacing) {
    if (const Err err = setLayout(m_from, m_along, m_across, spacing, false))
        return err;
    leaveFormerPlaces();
    return Err_Success;
}

Err BeamSystem::transformPlan(const Trf& trf) {
    // The start is mapped as a point but the two sides as vectors, which a translation must not
    // shift.
    return setLayout(inPlan(trf.mapPoint(m_from)), trf.mapVector(m_along), trf.mapVector(m_across), m_spacing, true);
}

Err BeamSystem::setBeamTypeId(ElementId typeId) {
    const EarlierCalls::Whole call(getDocument());
    if (!getDocument()->getElement(typeId))
        return Err_InvalidInput;
    const ElementId former = m_beamTypeId;
    preTouch();
    m_beamTypeId = typeId;
    changeMemberTypes(former, typeId);
    return Err_Success;
}

// ---- Joists -------------------------------------------------------------------------------------------------------

Arr<int> BeamSystem::getPlaceNumbers() const { return countUp(countPlaces(vecLength(m_across), m_spacing)); }

bool BeamSystem::getPlace(int number, MemberPlace* place) const {
    // Place 0 needs no direction, so it exists even if the width is zero. Later places need a unit
    // vector: with a spacing of 2, number 3 starts 6 from the first joist.
    XYZ way = m_across;
    if (number > 0 && vecUnit(&way))
        return false;
    place->start = m_from + number * m_spacing * way + XYZ(0.0, 0.0, getBase());
    place->end = place->start + m_along;
    return true;
}

int BeamSystem::getMemberAtomType() const { return AtomType::BeamSystemMember; }
int BeamSystem::getOwnAtomType() const { return AtomType::BeamSystemLock; }

Instance* BeamSystem::makeMember(const MemberPlace& place) {
    return DLLAccess_Tarnhold::getInstance()->createFraming(getDocument(), place.start, place.end, m_beamTypeId, false);
}

void BeamSystem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The base class doesn't know the beam type, so it is added here.
    parents->insert(m_beamTypeId);
    LevelMemberOwner::addDeletionParents(args, parents, dependencies, referenced);
}
