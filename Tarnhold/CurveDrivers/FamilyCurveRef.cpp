// A type of a line-based family has a certain length and two set-backs. Instances find their types by these three
// numbers; the position of the line in the project is irrelevant.
#define A_SOURCE "Elem\\FamilyCurveRef"
#include "CurveDrivers/FamilyCurveRef.h"

#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"

// Turns the curve reference of an instance into one that its type can store, and compares and
// applies such references. getCookedRef reads the curve from the owner's driver and passes it with
// two set-backs to FamilySymCurveRef::create, which accepts lines only. The resulting
// FamilySymLineRef is matched by isAppropriate and ordered by isLessForSorting. Its updateRef
// writes the same numbers into the levels of the family, so they determine both which type is
// found and how long its content is.
A_CLASS_DEF(FamilyCurveRef, FamilyElemRef, A_CREATE)
A_FIELDS(FamilyCurveRef, 1)

A_CLASS_DEF(FamilySymCurveRef, FamilyRef, A_ABSTRACT)
A_FIELDS(FamilySymCurveRef, 2, A_F(m_oCurve), A_F(m_setbacks))

A_CLASS_DEF(FamilySymLineRef, FamilySymCurveRef, A_CREATE)
A_FIELDS(FamilySymLineRef, 1)

namespace {

// The column's centre curve, and the distances of its ends from those of the curve.
Err getCenterCurveAndSetbacks(const FamilyInstance& column, Owner<GCurve>* curve, double* start, double* end) {
    // Both stay zero if nothing is computed, which the check below treats as a failure. On a curve
    // of length 10, p0 = 1 and p1 = 8 give the set-backs 1 and 2. A column that reaches past the
    // curve, with p1 = 12, gets an end set-back of -2.
    double p0 = 0.0, p1 = 0.0;  // positions along the curve
    if (Err err = SlantedColumnUtil::getColumnCurveAndEndParams(&column, curve, &p0, &p1); err != Err_Success)
        return err;
    if (!*curve || (p0 == 0.0 && p1 == 0.0))  // a failure was already posted
        return Err_Failure;
    *start = p0;
    *end = (*curve)->exactLengthSlowlyComputed() - p1;
    return Err_Success;
}

// The local curve is destroyed on return, which is fine because create stores a copy. If the ends
// can't be computed, the whole driver curve without set-backs is used instead, after a warning.
FamilyRef* cookColumnCurve(const FamilyInstance& column, const CurveDriver& driver) {
    Owner<GCurve> curve;
    double start = 0.0, end = 0.0;
    if (getCenterCurveAndSetbacks(column, &curve, &start, &end) == Err_Success)
        return FamilySymCurveRef::create(curve.get(), start, end);
    if (column.isCurveDrivenColumnVertical() && column.isTransient())
        return nullptr;  // a temporary preview; the placed column will have its curve
    A_WARN("SCU::getRefCenterCurveAndOffsets returned an error");
    return FamilySymCurveRef::create(driver.getCurve(), 0.0, 0.0);
}

// Three-way comparison in which differences up to kVecTolerance count as equal, so that rounding
// noise doesn't decide the order.
int compare(double a, double b) { return a < b - kVecTolerance ? -1 : a > b + kVecTolerance ? 1 : 0; }

}  // namespace

// ---- FamilyCurveRef --------------------------------------------------------------------------------------------

FamilyRef* FamilyCurveRef::getCookedRef(const Family* family, ElementId ownerId) const {
    // The curve is found through the owner, not through the stored id. If the owner isn't an
    // instance or has no driver, both casts below fail and the result is null with a warning.
    const FamilyInstance* instance = asKindOf<FamilyInstance>(family->getDocument()->getElement(ownerId));
    const CurveDriver* driver = instance ? instance->getCurveDriver() : nullptr;
    // The members of these families have no set-backs, so the length alone distinguishes their
    // types.
    if (asKindOf<CurveBasedFamInstCurveDriver>(driver))
        return FamilySymCurveRef::create(driver->getCurve(), 0.0, 0.0);
    if (asKindOf<StructColumnCurveDriver>(driver))
        return cookColumnCurve(*instance, *driver);
    A_WARN("Invalid FamilyCurveRef");
    return nullptr;
}

bool FamilyCurveRef::isAppropriate(const FamilyRef*, const Family*, bool) const {
    A_WARN("FamilyElemRef::isAppropriate called");
    return false;
}

// The line starts at the origin and runs along X for the default value of the length parameter.
// With a null line, the call just tells whether the parameter exists.
Err FamilyCurveRef::getDefaultStretchLine(const Family* family, GLine* line) const {
    ParamStorage length;
    if (family->getDefaultParams()->getParam(family->getDocument(), FAMILY_LINE_LENGTH_PARAM, &length, nullptr) !=
        Err_Success) {
        A_WARN("No FAMILY_LINE_LENGTH_PARAM in line-based family");
        return Err_NotApplicable;
    }
    if (line)
        line->setEnds(XYZ(0, 0, 0), XYZ(length.getDbl(), 0, 0));
    return Err_Success;
}

// ---- FamilySymCurveRef -----------------------------------------------------------------------------------------

FamilySymCurveRef::FamilySymCurveRef() = default;
// Dereferences the curve without a check; create rejects null before it gets here. The copy keeps
// the type independent of later changes to the instance's curve.
FamilySymCurveRef::FamilySymCurveRef(const GCurve* curve, double startSetback, double endSetback)
    : m_oCurve(curve->copy()), m_setbacks{startSetback, endSetback} {}
FamilySymCurveRef::~FamilySymCurveRef() = default;

FamilyRef* FamilySymCurveRef::create(const GCurve* curve, double startSetback, double endSetback) {
    if (!curve)
        return A_WARNED(nullptr, "No curve in FamilySymCurveRef::create");
    if (!asKindOf<GLine>(curve))
        return A_WARNED(nullptr, "Curve type not supported");
    return new FamilySymLineRef(curve, startSetback, endSetback);
}

// ---- FamilySymLineRef ------------------------------------------------------------------------------------------

void FamilySymLineRef::updateRef(Family* family, int) const {
    if (family->isCurveBased())
        return;  // its content is driven by the length parameter
    // The family must have exactly two dummy references, and both must lead to levels. Otherwise
    // neither level is moved.
    ADocument* doc = family->getDocument();
    Level* levels[2] = {};
    if (family->getNumDummyRefs() == 2)
        for (int i : {0, 1})
            if (const FamilyElemRef* dummy = asKindOf<FamilyElemRef>(family->getDummyRef(i)))
                levels[i] = asKindOf<Level>(doc->getElement(dummy->getElemRefId()));
    if (!levels[0] || !levels[1] || !m_oCurve) {
        A_WARN("FamilySymLineRef in a symbol of inappropriate family");
        return;
    }
    // The levels are placed as if the line started at height 0. A length of 10 with set-backs 1
    // and 2 puts them at 1 and 8.
    levels[0]->setElevation_(m_setbacks[0]);
    levels[1]->setElevation_(m_oCurve->exactLengthSlowlyComputed() - m_setbacks[1]);
}

bool FamilySymLineRef::isAppropriate(const FamilyRef* other, const Family*, bool) const {
    const FamilySymLineRef* otherRef = asKindOf<FamilySymLineRef>(other);
    if (!otherRef)
        return false;
    if (!m_oCurve || !otherRef->m_oCurve)
        return A_WARNED(false, "No curve");
    // The set-backs are compared in order: a type with 1 and 2 doesn't fit an instance with 2 and
    // 1.
    return almostEqual(m_oCurve->exactLengthSlowlyComputed(), otherRef->m_oCurve->exactLengthSlowlyComputed()) &&
           almostEqual(m_setbacks[0], otherRef->m_setbacks[0]) && almostEqual(m_setbacks[1], otherRef->m_setbacks[1]);
}

// Sorts by length, then start set-back, then end set-back; a later number counts only if the
// earlier ones are equal. With equal lengths, set-backs 1 and 2 come before 1 and 3.
bool FamilySymLineRef::isLessForSorting(const FamilyRef* other, const Family*) const {
    if (!other)
        return false;
    const FamilySymLineRef* otherRef = asKindOf<FamilySymLineRef>(other);
    if (!otherRef)  // by name, to get the same order in every run
        return AString(getRuntimeClass()->getName()) < AString(other->getRuntimeClass()->getName());
    if (!m_oCurve || !otherRef->m_oCurve)
        return A_WARNED(false, "No curve");
    if (int order = compare(m_oCurve->exactLengthSlowlyComputed(), otherRef->m_oCurve->exactLengthSlowlyComputed()))
        return order < 0;
    if (int order = compare(m_setbacks[0], otherRef->m_setbacks[0]))
        return order < 0;
    return compare(m_setbacks[1], otherRef->m_setbacks[1]) < 0;
}

// A null line is allowed and just asks whether there is a stretch line.
Err FamilySymLineRef::getStretchLine(GLine* line) const {
    if (!asKindOf<GLine>(m_oCurve.get()))
        return Err_NotApplicable;
    if (line)
        line->setEnds(XYZ(0, 0, 0), XYZ(m_oCurve->exactLengthSlowlyComputed(), 0, 0));
    return Err_Success;
}
