// Carries the length, set-backs and bend of a placed framing member into its type and turns them
// into positions of the family's reference planes. StructSetbackFamRef::getCookedRef reads the
// values from the member's curve driver into a StructSetbackSymFamRef, whose updateRef then places
// the planes about x = 0. Each entry describes one end, and the entry for the start also carries
// the bend. The start has to be updated before the end, because the member plane of the end is
// limited by where that of the start already is. The comparisons tell whether two stored ends
// describe the same shape, with or without the length.
#define A_SOURCE "Elem\\StructSetbackFamRef"
#include "FramingEnds/StructSetbackFamRef.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/RefPlane.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/AString.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/GeomPos.h"

#include <algorithm>
#include <iterator>

A_CLASS_DEF(StructSetbackFamRef, FamilyRef, A_CREATE)
A_FIELDS(StructSetbackFamRef, 1, A_F(m_endStructId), A_F(m_endIdx))
A_CLASS_DEF(StructSetbackSymFamRef, FamilyRef, A_CREATE)
A_FIELDS(StructSetbackSymFamRef, 4, A_F(m_oBendCurve), A_F(m_oBendDir), A_F(m_SetBack), A_F(m_Length),
         A_F(m_StickSetBack), A_F(m_endIdx), A_F(m_version), A_F(m_bUseJoinCutback), A_F(m_JoinCutback),
         A_F(m_Extension), A_F(m_bAddCutback))

// In older documents, every type with a set-back was also cut back.
void StructSetbackSymFamRef::initAddCutback(StructSetbackSymFamRef& end, const ClassUpgradeContext&) {
    // A set-back of zero or less gives false, one of 0.5 gives true.
    end.m_bAddCutback = end.m_SetBack > kVecTolerance;
}
static const DDInit kClassUpgrades([](DD& dd) {
    dd.addUpgrade("C69FB2AB-B0B9-4982-ACA2-36A1DA7F926C", &StructSetbackSymFamRef::initAddCutback);
});

namespace {

constexpr double kJoinCutback = 0.04166666666667;  // keep these digits: stored types are compared with this value

bool isNull(double value) { return std::abs(value) <= kVecTolerance; }

// The fallback also covers a parameter that exists but doesn't hold a double.
double readLength(const FamilyInstance& member, ElementId param, double fallback) {
    const Owner<ParameterValue> value = member.getParameterValue(param);
    return value && value->isDouble() ? value->asDouble() : fallback;
}

}  // namespace

// ---- Reference planes of the family --------------------------------------------------------------------------------

int getStructEndRefPlaneIndex(const RefPlane* plane) {
    // The position in this table is the returned index, and EndPlanes relies on it: even entries
    // belong to the start, odd ones to the end, and adding 2 or 4 to the end number gives its
    // member or stick plane. Keep the order.
    static constexpr FamilyPredefRef::RefName kNames[] = {
        FamilyPredefRef::Left,        FamilyPredefRef::Right,           FamilyPredefRef::MemberLeft,
        FamilyPredefRef::MemberRight, FamilyPredefRef::StickSymbolLeft, FamilyPredefRef::StickSymbolRight};
    for (int i = 0; plane && i < int(std::size(kNames)); ++i)
        if (plane->getReferenceName() == kNames[i])
            return i;
    return -1;
}

// Only the start and end planes are recognised by their reference names here. Any other plane has
// to match one of the four names below, even if its reference name would give 2 to 5.
int getStructEndRefPlaneIndexByName(const RefPlane* plane) {
    static constexpr ResourceId kNames[] = {{"String_Family_MemberLeftRef", 6086},
                                            {"String_Family_MemberRightRef", 6087},
                                            {"String_Family_StickSymbolLeftRef", 6088},
                                            {"String_Family_StickSymbolRightRef", 6089}};
    if (const int end = getStructEndRefPlaneIndex(plane); !plane || end == 0 || end == 1)
        return end;
    // The table begins with the member planes, so its positions are shifted by 2: the last name,
    // at i = 3, gives 5.
    for (int i = 0; i < int(std::size(kNames)); ++i)
        if (plane->getName() == AString::formatRes(kNames[i]))
            return i + 2;
    return -1;
}

namespace {

// The planes of one end, and the centre plane of the family, which belongs to neither.
struct EndPlanes {
    RefPlane *end = nullptr, *member = nullptr, *stick = nullptr, *spare = nullptr;

    // Planes that the family lacks stay null, so callers must check a pointer before they read
    // from it. If two planes have the same reference name, the later one wins.
    EndPlanes(const Family& family, int which) {
        for (int i = 0; i < family.getNumDummyRefs(); ++i) {
            auto* plane = family.getDocument()->getElementAs<RefPlane>(family.getDummyRefId(i));
            const int index = plane ? getStructEndRefPlaneIndex(plane) : -1;
            if (plane)
                (index == which ? end : index == which + 2 ? member : index == which + 4 ? stick : spare) = plane;
        }
    }
};

// Moves by the difference, so y and z are kept: a plane at x = 4 that should be at 10 moves by 6.
// A null plane is ignored, and one that is already in place within the tolerance isn't touched.
void moveRefPlaneToX(RefPlane* plane, double x) {
    const double way = plane ? x - plane->getOrigin().x : 0.0;
    if (!isNull(way))
        plane->move(XYZ(way, 0, 0).data(), nullptr);
}

}  // namespace

// ---- Values passed to the type -------------------------------------------------------------------------------------

namespace {

// Null, with a warning that gives the reason, if the bend isn't supported.
Owner<GCurve> getBend(const FamilyInstance& member, const FamInstCurveDriver& driver, XYZ* direction) {
    Owner<GCurve> curve;
    // A member without a bend ends here without a warning. The warnings below are for bends that
    // contradict themselves.
    if (driver.getBendCurve(&member, curve) || !curve)
        return nullptr;
    // The order of the tests matters: the direction is filled in by the second one and can only be
    // checked after that. It must be a unit vector perpendicular to X, because getBendingData uses
    // it directly as an axis of a frame.
    const char* trouble = nullptr;
    if (asKindOf<const GLine>(curve.get()))
        trouble = "FamInstCurveDriver::getBendCurve returns GLine";
    else if (driver.getBendDirection(&member, direction))
        trouble = "FamInstCurveDriver has a bend curve but no bend direction";
    else if (!isNull(direction->x) || !isNull(vecLength(*direction) - 1.0))
        trouble = "FamInstCurveDriver returns bad bend direction";
    if (!trouble) {
        if (!member.flippedY())  // the member is flipped about its own axis
            direction->y = -direction->y;
        return curve;
    }
    A_WARN(trouble);
    return nullptr;
}

}  // namespace

// `ownerId` is the placed member, looked up in the family's document. The caller owns the result.
// Null if the member has no framing driver or the end number isn't 0 or 1.
FamilyRef* StructSetbackFamRef::getCookedRef(const Family* family, ElementId ownerId) const {
    const auto* member = family->getDocument()->getElementAs<FamilyInstance>(ownerId);
    const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
    if (!A_ASSERT(driver && (m_endIdx == 0 || m_endIdx == 1)))
        return nullptr;
    const int end = m_endIdx;
    const bool isWood = member->structMaterial() == StructuralMaterialType::Wood;
    Owner<StructSetbackSymFamRef> cooked(new StructSetbackSymFamRef);
    cooked->m_endIdx = end;
    cooked->m_version = isWood ? 2 : 1;
    cooked->m_SetBack = driver->getSetBack(end);
    cooked->m_StickSetBack = driver->getStickSetback(end);
    cooked->m_bAddCutback = driver->getAddCutback(end);
    // With geometry justification the length of the insertion curve counts, which needn't be that
    // of the driver's own curve.
    cooked->m_Length = GeomPosUtil::isGeomJustificationEnabledForElement(member)
                           ? GeomPosUtil::getInsertionCurveLength(driver)
                           : driver->getLength();
    cooked->m_bUseJoinCutback = GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(member);
    // The constructor may have put the default gap here. It is cleared so that a member without
    // parameterized cut-backs doesn't store one.
    cooked->m_JoinCutback = 0.0;
    if (cooked->m_bUseJoinCutback) {
        cooked->m_JoinCutback = FamInstCurveDriver::getJoinCutback(member, end);
        cooked->m_Extension = readLength(*member, end == 0 ? START_EXTENSION : END_EXTENSION, 0.0);
    }
    // Gets the addresses of the length and the set-back and can change both, so it must come after
    // they have been read.
    driver->roundLength(member, *family, end, &cooked->m_Length, &cooked->m_SetBack);
    // Curve and direction are set together or not at all, since getBendingData reports a curve
    // without a direction as a failure. The end with index 1 leaves both null.
    if (XYZ direction; end == 0) {
        cooked->m_oBendCurve = getBend(*member, *driver, &direction);
        if (cooked->m_oBendCurve)
            cooked->m_oBendDir.reset(new XYZ(direction));
    }
    return cooked.release();
}

Err StructSetbackFamRef::getDefaultStretchLine(const Family* family, GLine* line) const {
    // The planes are looked up once per end. With a null `line` the call only tests that both
    // planes exist.
    const RefPlane *start = EndPlanes(*family, 0).end, *end = EndPlanes(*family, 1).end;
    if (!start || !end) {
        A_WARN_SEVERITY(5, AString::format("Bad FamilyRefs in StructSetbackFamRef::getDefaultStretchLine; family %d",
                                           family->getId().getInt()));
        return Err_Failure;
    }
    if (line)
        line->setEnds(XYZ(start->getOrigin().x, 0.0, 0.0), XYZ(end->getOrigin().x, 0.0, 0.0));
    return Err_Success;
}

// Only the type's version (StructSetbackSymFamRef) is ever compared.
bool StructSetbackFamRef::isAppropriate(const FamilyRef*, const Family*, bool) const {
    A_WARN("StructSetbackFamRef::isAppropriate being called");
    return false;
}

bool StructSetbackFamRef::isLessForSorting(const FamilyRef*, const Family*) const {
    A_WARN("StructSetbackFamRef::isLessForSorting being called");
    return false;
}

void StructSetbackFamRef::addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*,
                                             DependencySets*, kvo::Set<ElementId>* referenced) const {
    // An end without a valid element adds nothing.
    if (referenced && m_endStructId.isValid())
        referenced->insert(m_endStructId);  // the member is kept and gets a new set-back
}

// ---- The end as stored in the type ---------------------------------------------------------------------------------

StructSetbackSymFamRef::StructSetbackSymFamRef()
    : m_bUseJoinCutback(GeomPos::isGeomJustificationEnabled()),
      m_JoinCutback(GeomPos::isGeomJustificationEnabled() ? kJoinCutback : 0.0) {}
StructSetbackSymFamRef::~StructSetbackSymFamRef() = default;

// With parameterized cut-backs, an end that isn't cut back is lengthened by its extension instead:
// a set-back of 0.5 and an extension of 0.75 give -0.25, so the member reaches 0.25 beyond the end
// plane. Otherwise the fixed gap is added where m_bAddCutback is set, except for wood of version
// 2: 0.5 becomes about 0.5417.
double StructSetbackSymFamRef::getCut(const Family& family) const {
    const double cut = isNull(m_SetBack) ? 0.0 : m_SetBack;
    if (m_bUseJoinCutback && GeomPos::isParameterizedJoinCutbackEnabled())
        return cut + (m_bAddCutback ? m_JoinCutback : -m_Extension);
    const bool isWood = family.getStructMaterialType() == StructuralMaterialType::Wood && m_version >= 2;
    return m_bAddCutback && !isWood ? cut + kJoinCutback : cut;
}

// Both ends are measured from the middle of the member. With a length of 20, a set-back of 0.5 and
// no gap or extension, end 1 gets its end plane at 10 and its member plane at 9.5. For end 0 the
// signs are reversed.
void StructSetbackSymFamRef::updateRef(Family* family, int) const {
    if (m_endIdx != 0 && m_endIdx != 1) {
        A_WARN("Invalid End Index in StructSetbackSymFamRef::updateRef");
        return;
    }
    const EndPlanes planes(*family, m_endIdx);
    if (!planes.end) {
        A_WARN("Left and Right Reference Planes should always be defined for the structural framing family");
        return;
    }
    // An end without a stick set-back of its own uses the ordinary one. The additional 0.5 applies
    // only if the result isn't zero, so a set-back of 1 shortens the stick by 1.5 while one of 0
    // leaves it at the end plane.
    const double stick = m_version != 0 && m_StickSetBack >= kVecTolerance ? m_StickSetBack : m_SetBack;
    const double stickCut = isNull(stick) ? 0.0 : stick + 0.5;
    const double outwards = m_endIdx == 0 ? -1.0 : 1.0, half = 0.5 * m_Length;
    moveRefPlaneToX(planes.end, outwards * half);
    double place = outwards * (half - getCut(*family));
    // Reads where the start's member plane is now, so the start must have been updated before.
    // With a length of 1 and cuts of 0.75 at both ends, the start plane is at 0.25 and the end
    // plane would be at -0.25; it is put at 0.25 instead.
    if (const RefPlane* start = m_endIdx == 1 ? EndPlanes(*family, 0).member : nullptr)
        place = std::max(place, start->getOrigin().x);  // a reversed member would have no length, and is refused
    moveRefPlaneToX(planes.member, place);
    moveRefPlaneToX(planes.stick, outwards * (half - stickCut));
    if (m_endIdx == 0 && !DebugModes::FamSymStretchingOff)
        moveRefPlaneToX(planes.spare, 0.0);
}

FamilyRef* StructSetbackSymFamRef::getCookedRef(const Family*, ElementId) const {
    A_WARN("getCookedRef unexpectedly called on FamSym ref");
    // The curve and the direction have single owners, so the copy needs its own.
    auto* copy = new StructSetbackSymFamRef;
    if (m_oBendCurve)
        copy->m_oBendCurve = m_oBendCurve->copy();
    if (m_oBendDir)
        copy->m_oBendDir.reset(new XYZ(*m_oBendDir));
    copy->m_SetBack = m_SetBack;
    copy->m_Length = m_Length;
    copy->m_endIdx = m_endIdx;
    // Version 0 ignores the stick set-back, but the copy becomes version 1, which doesn't. Taking
    // the value through getStickSetBack turns an ignored one into -1 and so keeps the meaning.
    copy->m_StickSetBack = getStickSetBack();
    copy->m_version = m_version == 2 ? 2 : 1;
    copy->m_bUseJoinCutback = false;
    copy->m_JoinCutback = 0.0;
    return copy;
}

// Reads m_version, which must therefore be set before. Wood of a lower version than 2 and the
// remaining materials keep what the constructor chose.
void StructSetbackSymFamRef::initJoinCutbackForMaterial(StructuralMaterialType::Enum material) {
    const bool isWood = material == StructuralMaterialType::Wood && m_version >= 2;
    if (material != StructuralMaterialType::Concrete && !isWood)
        return;
    // For wood the cut-back is in use but zero, so that with parameterized cut-backs enabled
    // getCut returns just the set-back.
    m_bUseJoinCutback = isWood;
    m_JoinCutback = m_Extension = 0.0;
}

// ---- Comparisons ---------------------------------------------------------------------------------------------------

bool StructSetbackSymFamRef::isSameBut(const StructSetbackSymFamRef& other, bool compareLength) const {
    // The values of the cut-back are compared only if both ends use it; otherwise they have no
    // influence on the result.
    if (m_bUseJoinCutback != other.m_bUseJoinCutback ||
        (m_bUseJoinCutback && (!almostEqual(m_JoinCutback, other.m_JoinCutback) ||
                               !almostEqual(m_Extension, other.m_Extension) || m_bAddCutback != other.m_bAddCutback)))
        return false;
    // The stick set-backs go through getStickSetBack, so that an ignored value equals a missing
    // one.
    return almostEqual(m_SetBack, other.m_SetBack) && m_endIdx == other.m_endIdx &&
           (!compareLength || almostEqual(m_Length, other.m_Length)) &&
           almostEqual(getStickSetBack(), other.getStickSetBack());
}

bool StructSetbackSymFamRef::isBentAlike(const StructSetbackSymFamRef& other) const {
    const GCurve* curves[2] = {};
    Trf frames[2];
    const Err err = getBendingData(nullptr, &curves[0], &frames[0]);
    // Two straight ends both give Err_NotApplicable and count as alike; a straight and a bent one
    // differ.
    if (err != other.getBendingData(nullptr, &curves[1], &frames[1]))
        return false;
    if (err)
        return true;
    // The frame contains half the length and the bend direction, so a difference in either ends
    // the comparison before the curves are examined.
    if (!frames[0].isEqual(frames[1]) || !vecAlmostEqual(curves[0]->getEnd(0), curves[1]->getEnd(0)) ||
        !vecAlmostEqual(curves[0]->getTangent(0), curves[1]->getTangent(0)))
        return false;
    Arr<Trf> moves;
    if (!curvesAreCongruent(*curves[0], *curves[1], TessEpsCntrl(0), &moves))
        return false;
    // Congruent curves may still lie differently, such as an arc and its mirror image. Both are in
    // the member's coordinates, so they are the same bend only if one covers the other without
    // being moved.
    for (const Trf& move : moves)
        if (move.isIdentity())
            return true;
    return false;
}

bool StructSetbackSymFamRef::isAppropriate(const FamilyRef* other, const Family*, bool) const {
    const auto* ref = asKindOf<StructSetbackSymFamRef>(other);
    return ref && isSameBut(*ref, true) && isBentAlike(*ref);
}

// Straight ends that differ only in length are equivalent here: lengths of 10 and 12 with equal
// set-backs pass, though isAppropriate refuses them. A bend on either side rules it out.
bool StructSetbackSymFamRef::isStretchEquivalent(const FamilyRef* other) const {
    const auto* ref = asKindOf<StructSetbackSymFamRef>(other);
    return ref && !m_oBendCurve && !ref->m_oBendCurve && isSameBut(*ref, false);
}

bool StructSetbackSymFamRef::isLessForSorting(const FamilyRef* other, const Family*) const {
    const auto* ref = asKindOf<StructSetbackSymFamRef>(other);
    if (!ref)  // by name, for the same order in every run
        return other && AString(getRuntimeClass()->getName()) < AString(other->getRuntimeClass()->getName());
    const GCurve *curve = nullptr, *otherCurve = nullptr;
    const Err err = getBendingData(nullptr, &curve, nullptr),
              otherErr = ref->getBendingData(nullptr, &otherCurve, nullptr);
    // Separates straight from bent ends. After this, either both curves are set or both are null,
    // and two null curves compare the same default point.
    if (err != otherErr)
        return err < otherErr;
    const XYZ end = curve ? curve->getEnd(1) : XYZ(), otherEnd = otherCurve ? otherCurve->getEnd(1) : XYZ();
    // If only one side uses cut-backs, the key for the flag has already decided, so the values are
    // replaced by zeros on both sides.
    const bool usesCutbacks = m_bUseJoinCutback && ref->m_bUseJoinCutback;
    const double keys[][2] = {{end.x, otherEnd.x},
                              {end.y, otherEnd.y},
                              {m_SetBack, ref->m_SetBack},
                              {m_Length, ref->m_Length},
                              {double(m_bUseJoinCutback), double(ref->m_bUseJoinCutback)},
                              {usesCutbacks ? m_JoinCutback : 0.0, usesCutbacks ? ref->m_JoinCutback : 0.0},
                              {usesCutbacks ? m_Extension : 0.0, usesCutbacks ? ref->m_Extension : 0.0},
                              {double(m_endIdx), double(ref->m_endIdx)},
                              {getStickSetBack(), ref->getStickSetBack()}};
    // The first key that differs by more than the tolerance decides, so the order of the table is
    // the sort order. With all else equal, a length of 10 sorts before 12.
    for (const auto& [own, theirs] : keys)
        if (!isNull(own - theirs))
            return own < theirs;
    return false;
}

// ---- Shape ---------------------------------------------------------------------------------------------------------

Err StructSetbackSymFamRef::getBendingData(GLine* line, const GCurve** curve, Trf* trf) const {
    // Each output may be null. The returned curve still belongs to this object and mustn't be
    // deleted by the caller.
    if (!m_oBendCurve)
        return Err_NotApplicable;
    if (!m_oBendDir)
        return A_WARNED(Err_Failure, "Invalid StructSetbackSymFamRef bend data");
    const double half = 0.5 * m_Length;
    if (line)
        line->setEnds(XYZ(-half, 0, 0), XYZ(half, 0, 0));
    if (curve)
        *curve = m_oBendCurve.get();
    // The origin is at the far end of the member, x runs along it and z is the bend direction. For
    // a direction of (0, 0, 1), y becomes (0, 1, 0), which makes the frame right-handed.
    if (trf)
        *trf = Trf({1, 0, 0}, vecCross(*m_oBendDir, {1, 0, 0}), *m_oBendDir, {half, 0, 0});
    return Err_Success;
}

// A bent member can't be stretched along a line. A bend curve that is itself a line doesn't count
// as a bend here.
Err StructSetbackSymFamRef::getStretchLine(GLine* line) const {
    if (m_oBendCurve && !asKindOf<const GLine>(m_oBendCurve.get()))
        return Err_NotApplicable;
    if (line)
        line->setEnds(XYZ(-0.5 * m_Length, 0, 0), XYZ(0.5 * m_Length, 0, 0));
    return Err_Success;
}

void StructSetbackSymFamRef::dump(ADumpContext& out) const {
    out.printf("StructSetbackSymFamRef: SetBack = %.9g, Length = %.9g, EndIdx = %d", m_SetBack, m_Length, m_endIdx);
    if (hasStickSetBack())
        out.printf(", StickSetBack = %.9g", m_StickSetBack);
    if (m_oBendCurve)
        out.printf(", BendCurve: = %s", m_oBendCurve->getRuntimeClass()->getName());
    if (m_oBendDir)
        out.printf(", BendDir = (%.9g, %.9g, %.9g)", m_oBendDir->x, m_oBendDir->y, m_oBendDir->z);
    out.printf("\n");
}
