/*
 * Finds a family's adaptive elements by id, moves them in the family's own document and compares
 * positions. The lookups read one list, taken from the loaded family's cell or else from the owner
 * family's, and supply a base point when that list has no placement points. Control goes the other
 * way in updateRef, which writes a position back to the drawn point and therefore needs the owner
 * family's cell. The position classes implement equality and ordering, and both compare locations
 * with the same tolerance.
 */
#include "Kernova/FamilyContent/AdaptiveData.h"

#include "Formex/CurveTools.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

#include <algorithm>

// Each class lists just the fields it adds itself; inherited ones are in the entry of its base
// class.
A_RECORD_DEF(AUID)
A_FIELDS(AUID, 1, A_F(m_id))
A_CLASS_DEF(AdaptiveElementData, AObject, A_ABSTRACT)
A_FIELDS(AdaptiveElementData, 1, A_F(m_id), A_F(m_elementId), A_F(m_placementNumber))
A_CLASS_DEF(AdaptivePointElementData, AdaptiveElementData, A_CREATE)
A_FIELDS(AdaptivePointElementData, 1, A_F(m_name), A_F(m_constraint), A_F(m_orientation))
A_CLASS_DEF(AdaptiveCurveElementData, AdaptiveElementData, A_CREATE)
A_FIELDS(AdaptiveCurveElementData, 1)
A_CLASS_DEF(AdaptiveGeomData, AObject, A_ABSTRACT)
A_FIELDS(AdaptiveGeomData, 1, A_F(m_location))
A_CLASS_DEF(AdaptivePointGeomData, AdaptiveGeomData, A_CREATE)
A_FIELDS(AdaptivePointGeomData, 1)
A_CLASS_DEF(AdaptiveCurveGeomData, AdaptiveGeomData, A_CREATE)
A_FIELDS(AdaptiveCurveGeomData, 1, A_F(m_oCurve))

// ---- Identifiers ---------------------------------------------------------------------------------------------------

namespace {

// The list from the cell of the loaded or the owner family; null if it has neither.
const OwnerArr<AdaptiveElementData>* getListedData(const FamilyBase* family) {
    if (const AdaptiveLoadedFamBaseCell* loaded = getAdaptiveLoadedFamBaseCell(family))
        return &loaded->getData();
    const AdaptiveOwnerFamBaseCell* owner = getAdaptiveOwnerFamBaseCell(family);
    return owner ? &owner->getData() : nullptr;
}

// Stands in for the base point, which has no entry in either cell. It has number 0 and no element,
// and is shared by all families.
const AdaptiveElementData& getBasePointData() {
    static const AdaptivePointElementData kData(AUID::getBasePoint(), ElementId(), 0);
    return kData;
}

}  // namespace

// The value is fixed, so the base point compares equal across families and documents.
AUID AUID::getBasePoint() { return AUID(GUIDvalue("6E3A0C52-9F1D-4B7E-8C24-51D70A9B3E60")); }

void AUID::dump(ADumpContext& out) const { out.printf("AUID=%s\n", m_id.toString().c_str()); }

Arr<AUID> AUID::getFamAUIDs(const FamilyBase* family) {
    Arr<AUID> ids;
    const OwnerArr<AdaptiveElementData>* all = getListedData(family);
    // Looking at the first entry is enough because placement points come before shape handles.
    // Numbers -1, -1 give three ids, the base point first; numbers 1, 2, -1 also give three, but
    // without a base point.
    if (all && (all->empty() || (*all)[0]->getPlacementNumber() < 0))
        ids.push_back(getBasePoint());
    for (int i = 0; all && i < all->size(); ++i)
        ids.push_back((*all)[i]->getAUID());
    return ids;
}

const AdaptiveElementData* AUID::getAdaptiveElementData(const FamilyBase* family) const {
    const OwnerArr<AdaptiveElementData>* all = getListedData(family);
    if (!all)
        return nullptr;
    for (const AdaptiveElementData* data : *all)
        if (data->getAUID() == *this)
            return data;
    // The base point is found only while getFamAUIDs would list it, so its id yields null once
    // there is a placement point.
    const bool hasPlacementPoints = !all->empty() && (*all)[0]->getPlacementNumber() > 0;
    return *this == getBasePoint() && !hasPlacementPoints ? &getBasePointData() : nullptr;
}

// The base point is at the family's origin and never moves.
Err AUID::updateRef(FamilyBase* family, const AdaptiveGeomData* data) const {
    // Only the owner cell will do, since the data in a loaded family has no element ids. Null data
    // is refused even for the base point, as this check comes first.
    const AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCell(family);
    if (!cell || !data)
        return Err_InvalidInput;
    if (*this == getBasePoint())
        return Err_Success;
    const AdaptiveElementData* element = nullptr;
    for (const AdaptiveElementData* listed : cell->getData())
        if (listed->getAUID() == *this)
            element = listed;
    if (!element)  // types are updated before their instances, which may still name a deleted element
        return Err_Success;
    auto* point = family->getDocument()->getElementAs<PointElement>(element->getElementId());
    if (!point)
        return Err_Failure;
    // The reference has to go before the new position is set, and if that fails the point isn't
    // moved.
    if (point->getPointElementReference())  // otherwise it would move back to its carrier
        if (const Err err = point->setPointElementReference(nullptr, nullptr, true))
            return err;
    return point->setCoordinateSystem(data->getLocation());
}

// ---- Positions -----------------------------------------------------------------------------------------------------

namespace {

constexpr double kPlaceTolerance = kVecTolerance;  // closer positions count as equal and share their types

// Compares the 12 numbers of the transforms in turn; the first pair further apart than the
// tolerance decides. If the first numbers differ by half the tolerance and the second are 1 and 2,
// the 1 makes its frame the lesser. Frames that agree throughout are not less either way.
bool isFrameLess(const Trf& a, const Trf& b) {
    for (int i = 0; i < 12; ++i)
        if (std::abs(a.data()[i] - b.data()[i]) > kPlaceTolerance)
            return a.data()[i] < b.data()[i];
    return false;
}

}  // namespace

void AdaptiveGeomData::dump(ADumpContext& out) const {
    const XYZ origin = m_location.getOrigin();
    out.printf("%s at (%g, %g, %g)\n", getClassName(), origin.x, origin.y, origin.z);
}

bool AdaptivePointGeomData::isEqual(const AdaptiveGeomData& other) const {
    return other.getAdaptiveElementType() == getAdaptiveElementType() &&
           getLocation().isEqual(other.getLocation(), kPlaceTolerance);
}

bool AdaptivePointGeomData::isLessForSorting(const AdaptiveGeomData& other) const {
    // Different kinds sort by enum value, so points (1) come before curves (2), and the curve
    // class gives the matching answer from its side.
    if (other.getAdaptiveElementType() != getAdaptiveElementType())
        return getAdaptiveElementType() < other.getAdaptiveElementType();
    return isFrameLess(getLocation(), other.getLocation());
}

AdaptiveCurveGeomData::AdaptiveCurveGeomData() = default;
// The constructors and destructor are defined here because the header only declares GCurve, and
// deleting the owned curve needs the full type.
AdaptiveCurveGeomData::AdaptiveCurveGeomData(const Trf& location, const GCurve* curve)
    : AdaptiveGeomData(location), m_oCurve(curve ? curve->copy() : nullptr) {}
AdaptiveCurveGeomData::~AdaptiveCurveGeomData() = default;

bool AdaptiveCurveGeomData::isEqual(const AdaptiveGeomData& other) const {
    const auto* curveData = asKindOf<const AdaptiveCurveGeomData>(&other);
    if (!curveData || !getLocation().isEqual(other.getLocation(), kPlaceTolerance))
        return false;
    const GCurve *a = getCurve(), *b = curveData->getCurve();
    // If either curve is missing, the pointers are compared, which is true only when both are
    // null.
    return a && b ? arcsOrLinesAreTheSame(*a, *b) : a == b;
}

bool AdaptiveCurveGeomData::isLessForSorting(const AdaptiveGeomData& other) const {
    const auto* curveData = asKindOf<const AdaptiveCurveGeomData>(&other);
    if (!curveData)
        return getAdaptiveElementType() < other.getAdaptiveElementType();
    if (!getLocation().isEqual(other.getLocation(), kPlaceTolerance))
        return isFrameLess(getLocation(), other.getLocation());
    // At the same location, a position without a curve sorts before one with a curve.
    return !getCurve() && curveData->getCurve();
}
