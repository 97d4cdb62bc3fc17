// Holds an element's driving curve together with the joins at its controls and along its sides,
// and answers questions about both. Edits such as setLineEnds and transformCurve change a copy and
// pass it to setCurve, which checks it, swaps it in and touches the curve's atoms. Join queries
// read the stored member lists, in which the owner itself appears. The CDUtil functions lead from
// an element into the same edits. When elements are deleted, updateForDeletion shortens or drops
// the lists.
#define A_SOURCE "Kernova\\CurveDriver"
#include "Kernova/Curves/CurveDriver.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/InaccurateCurve.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

#include <algorithm>
#include <cmath>

A_RECORD_DEF(EndInfo)
A_FIELDS(EndInfo, 1, A_F(m_elemId), A_F(m_end), A_F(m_flag))
A_RECORD_DEF(CDJoinInfo)
A_FIELDS(CDJoinInfo, 1, A_F(m_members))
A_CLASS_DEF(CurveDriver, CellInterface, A_CREATE)
A_FIELDS(CurveDriver, 1, A_F(m_oCurve), A_F(m_controlJoins), A_F(m_sideJoins), A_F(m_midParams))

const EndInfo& CDJoinInfo::getElemAtJoin(int index) const {
    static const EndInfo none;
    if (index >= 0 && index < m_members.size())
        return m_members[index];
    A_WARN("A join has no member of that index");
    return none;
}

// The index is also the rank in the cutting order. Equality of EndInfo ignores the flag, so a
// member is found whatever its flag says.
int CDJoinInfo::find(const EndInfo& member) const {
    for (int i = 0; i < m_members.size(); ++i)
        if (m_members[i] == member)
            return i;
    return -1;
}

bool CDJoinInfo::isMidJoin() const {
    return std::any_of(m_members.begin(), m_members.end(), [](const EndInfo& member) { return member.isSide(); });
}

CurveDriver::CurveDriver() = default;
CurveDriver::~CurveDriver() = default;

// Refuses data without a curve. A newly constructed driver can still lack one until setCurve
// succeeds, so the readers below check for null.
void CurveDriver::fieldsReplaced_() {
    if (!m_oCurve)
        throw CorruptDataException("CurveDriver.m_oCurve", "The curve is missing.");
}

// ---- The curve ------------------------------------------------------------------------------------------------------

namespace {
bool isUsableCurve(const GCurve& curve) {
    return DoubleValidation::isPoint_(curve.getEnd(0)) && DoubleValidation::isPoint_(curve.getEnd(1)) &&
           curve.isValid();
}

// Line-based families, such as kerbs, can only be straight.
bool canFollow(const Element& element, const GCurve& curve) {
    const auto* type = element.getDocument()->getElementAs<ElementType>(element.getTypeId());
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    // An element without a type or family is not restricted.
    return !family || !family->isCurveBased() || asKindOf<const GLine>(&curve);
}

// Touches the curve and both of its ends; the ends carry 0 or 1 as index, so that what depends on
// one end can be told from what depends on the other. `atoms`, if given, collects the same three.
void touchCurve(Element* element, kvo::Set<Atom>* atoms) {
    const Atom changed[] = {Atom(AtomType::Curve, element->getId()), Atom(AtomType::CurveEnd, element->getId(), 0),
                            Atom(AtomType::CurveEnd, element->getId(), 1)};
    for (const Atom& atom : changed) {
        element->markAtomTouched(atom.getType(), atom.getOtherData());
        if (atoms)
            atoms->insert(atom);
    }
    // During regeneration, ends follow whatever they meet.
    if (const ADocument* doc = element->getDocument(); doc && !doc->getRegenStepRepository()->isRegenerating())
        MemberOwner::onMemberDrawn(element);
}
}  // namespace

// Lines of outlines are drawn and changed in large numbers.
static ADocument* findToSettle(const Element& element) {
    // For a CurveElem the edits below therefore pass null instead of a document to forNewLine.
    return asKindOf<CurveElem>(&element) ? nullptr : element.getDocument();
}

// Changes made through the returned pointer bypass setCurve: they are not checked and touch no
// atoms. Hence preTouch comes first, and the caller can follow up with touchWholeCurveAtoms.
GCurve* CurveDriver::getCurveForWrite(Element* element) {
    element->preTouch();
    return m_oCurve.get();
}

// Elements along an arc store their angle relative to the arc's x vector. When the radius changes, their direction must
// not.
static void keepDirections(const GArc* former, Owner<GCurve>* curve) {
    const auto* arc = asKindOf<GArc>(curve->get());
    // The new curve stays as it is if either curve is not an arc, if the radius is the same, or if
    // the arcs' planes are not parallel.
    if (!former || !arc || std::fabs(former->getRadius() - arc->getRadius()) < kVecTolerance ||
        !vecsAreParallel(former->getNorm(), arc->getNorm()))
        return;
    // Measures the angle from the former x vector to the new one and adds it to both end
    // parameters, so that the arc covers the same points as before. Example: if the new x vector
    // is a quarter turn ahead, turn is about 1.57, and end parameters 0 and 1 become 1.57 and
    // 2.57.
    const XYZ x = former->getX(), y = vecCross(arc->getNorm(), x);
    const double turn = std::atan2(vecDot(arc->getX(), y), vecDot(arc->getX(), x));
    Owner<GCurve> turned(
        new GArc(arc->getCenter(), x, y, arc->getRadius(), arc->getEndParam(0) + turn, arc->getEndParam(1) + turn));
    // The arc is built anew, so its tag has to be carried over.
    turned->setTag(arc->getTag());
    *curve = std::move(turned);
}

// Takes over the curve, or returns Err_InvalidInput and changes nothing but `error`. With `check`
// off, the curve's points and validity are not tested, but a missing curve or one the family
// cannot follow is still refused. With `touch` off, the curve is swapped without touching atoms or
// calling onCurveReplaced.
Err CurveDriver::setCurve(Element* element, Owner<GCurve> curve, bool check, bool touch, Err* error,
                          kvo::Set<Atom>* atoms) {
    const bool isUsable = curve && canFollow(*element, *curve) && (!check || isUsableCurve(*curve));
    const Err err = isUsable ? Err_Success : Err_InvalidInput;
    if (error)
        *error = err;
    if (err != Err_Success)
        return err;
    // A first curve, a swap without touching and a driver that is not the element's own do not
    // count as a change, and no document is passed for them.
    const bool isChange = touch && m_oCurve && element->getCurveDriver() == this;
    const auto call = EarlierCalls::Whole::forNewLine(isChange ? findToSettle(*element) : nullptr);
    // Has to come before the swap, while the former arc is still there to compare with.
    keepDirections(asKindOf<GArc>(getCurve()), &curve);
    element->preTouch();
    // From here on `curve` owns the former curve, or null if there was none. It stays alive until
    // the function returns, which the calls below rely on.
    std::swap(m_oCurve, curve);
    if (touch) {
        if (curve)
            onCurveReplaced(element, *curve);
        touchCurve(element, atoms);
        warnOfInaccurateCurve(element, curve.get());
    }
    return Err_Success;
}

void CurveDriver::touchWholeCurveAtoms(Element* element) const { touchCurve(element, nullptr); }

// Without a curve both outputs stay as they were, so callers must check the result or preset them.
Err CurveDriver::getEnds(XYZ* start, XYZ* end) const {
    const GCurve* curve = getCurve();
    if (!curve)
        return Err_Failure;
    *start = curve->getEnd(0);
    *end = curve->getEnd(1);
    return Err_Success;
}

XYZ CurveDriver::getStart() const { return getCurve() ? getCurve()->getEnd(0) : XYZ(); }

void CurveDriver::getCenterLineEnds(const Element* element, XYZ* start, XYZ* end) const {
    Owner<GCurve> center;
    // If no centre curve is available, the ends of the driving curve are used. If that fails too,
    // neither output is written.
    if (getCenterCurve(element, center, VCurveShiftDir::Enum(0), HCurveShiftDir::Enum(0)) != Err_Success) {
        getEnds(start, end);
        return;
    }
    *start = center->getEnd(0);
    *end = center->getEnd(1);
}

// Takes the curve to lie in a level plane: the result is the z direction, whatever the element.
Err CurveDriver::getNormal(const Element*, XYZ* normal) const {
    *normal = XYZ(0.0, 0.0, 1.0);
    return Err_Success;
}

Err CurveDriver::getCenterCurve(const Element* element, Owner<GCurve>& out, VCurveShiftDir::Enum vertical,
                                HCurveShiftDir::Enum horizontal) const {
    return getCenterCurveImpl(element, out, vertical, horizontal);
}

// This version ignores both shifts. The caller owns the copy and can change it without affecting
// the driving curve.
Err CurveDriver::getCenterCurveImpl(const Element*, Owner<GCurve>& out, VCurveShiftDir::Enum,
                                    HCurveShiftDir::Enum) const {
    const GCurve* curve = getCurve();
    if (!curve)
        return Err_Failure;
    out = curve->copy();
    return Err_Success;
}

// Works on a copy, so a refused edit leaves the curve unchanged.
Err CurveDriver::setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch) {
    const auto* line = asKindOf<GLine>(getCurve());
    // An arc ends up here, so setLineEnd and changeLineVec do not work on arcs either.
    if (!line)
        return Err_NotApplicable;
    // Has to be found out before setCurve, which destroys the curve that `line` points to.
    // Example: a line from (0, 0, 0) to (5, 0, 0) that is given the start (5, 0, 0) and the end
    // (0, 0, 0) is reversed. What met its left side is now on its right, so the side joins must
    // swap sides.
    const bool isReversed = vecAlmostEqual(start, line->getEnd(1)) && vecAlmostEqual(end, line->getEnd(0));
    Owner<GCurve> copy = line->copy();
    static_cast<GLine*>(copy.get())->dragEnds(start, end);
    const Err err = setCurve(element, std::move(copy), true, touch);
    if (err == Err_Success && isReversed)
        flipSideJoinSides(element, nullptr);
    return err;
}

Err CurveDriver::setLineEnd(Element* element, int end, const XYZ& point, bool touch) {
    // Lives until the function returns, so the nested setCurve runs within its scope. The next
    // four edits begin in the same way.
    const auto call = EarlierCalls::Whole::forNewLine(findToSettle(*element));
    XYZ ends[2];
    if (end < 0 || end > 1 || getEnds(&ends[0], &ends[1]) != Err_Success)
        return Err_InvalidInput;
    // The other end is passed on as it is.
    ends[end] = point;
    return setLineEnds(element, ends[0], ends[1], touch);
}

Err CurveDriver::setCurveEndParams(Element* element, double start, double end, bool touch) {
    const auto call = EarlierCalls::Whole::forNewLine(findToSettle(*element));
    const GCurve* curve = getCurve();
    // Equal parameters would leave a curve without length. The negated comparison also refuses
    // NaN, which `start >= end` would let through.
    if (!curve || !(start < end))
        return Err_InvalidInput;
    Owner<GCurve> copy = curve->copy();
    if (const Err err = copy->boundCurve(start, end))
        return err;
    return setCurve(element, std::move(copy), true, touch);
}

Err CurveDriver::setCurveEndParam(Element* element, int end, double param, bool touch) {
    const auto call = EarlierCalls::Whole::forNewLine(findToSettle(*element));
    const GCurve* curve = getCurve();
    if (!curve || end < 0 || end > 1)
        return Err_InvalidInput;
    // The other parameter comes from the present curve, so an end cannot be moved past it.
    // Example: on a curve from 0 to 10, setting end 0 to 12 asks for the range 12 to 10 and gives
    // Err_InvalidInput.
    return end == 0 ? setCurveEndParams(element, param, curve->getEndParam(1), touch)
                    : setCurveEndParams(element, curve->getEndParam(0), param, touch);
}

Err CurveDriver::changeLineVec(Element* element, const XYZ& vector, bool touch) {
    const auto call = EarlierCalls::Whole::forNewLine(findToSettle(*element));
    // The start stays and the end moves. Example: with the start at (1, 0, 0), the vector (0, 5,
    // 0) puts the end at (1, 5, 0).
    const XYZ start = getStart();
    return setLineEnds(element, start, start + vector, touch);
}

Err CurveDriver::transformCurve(Element* element, const Trf& trf, bool touch) {
    const auto call = EarlierCalls::Whole::forNewLine(findToSettle(*element));
    if (!getCurve())
        return Err_InvalidInput;
    // Transforming a copy keeps the present curve intact if setCurve refuses the result.
    Owner<GCurve> copy = getCurve()->copy();
    copy->transform(trf);
    return setCurve(element, std::move(copy), true, touch);
}

Err CDUtil::setLineEnds(Element* element, const XYZ& start, const XYZ& end) {
    CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
    return driver ? driver->setLineEnds(element, start, end) : Err_NotApplicable;
}
Err CDUtil::setLineEnd(Element* element, int end, const XYZ& point) {
    CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
    return driver ? driver->setLineEnd(element, end, point) : Err_NotApplicable;
}
Err CDUtil::setCurveEndParams(Element* element, double start, double end) {
    CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
    return driver ? driver->setCurveEndParams(element, start, end) : Err_NotApplicable;
}
Err CDUtil::transformCurve(Element* element, const Trf& trf) {
    CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
    return driver ? driver->transformCurve(element, trf) : Err_NotApplicable;
}
// A move is a transformation by a translation, so it has the same checks and errors as
// transformCurve.
Err CDUtil::moveCurve(Element* element, const XYZ& vector) { return transformCurve(element, Trf::translation(vector)); }

// ---- Controls -------------------------------------------------------------------------------------------------------

void CurveDriver::getControlParamIds(Arr<int>* controls) const {
    // Ends are controls too, but their parameters come from the curve and not from m_midParams.
    // The ids are appended to what the list already holds.
    controls->push_back(0);
    controls->push_back(1);
    for (const auto& [control, param] : m_midParams)
        controls->push_back(control);
}

double CurveDriver::getMidParam(int control) const {
    const GCurve* curve = getCurve();
    if (curve && (control == 0 || control == 1))
        return curve->getEndParam(control);
    const auto found = m_midParams.find(control);
    if (found != m_midParams.end())
        return found->second;
    // The 0.0 returned here can also be a real parameter, so callers cannot recognise the failure
    // by the value. They should pass controls that getControlParamIds lists.
    A_WARN("A curve driver has no control of that index");
    return 0.0;
}

Err CurveDriver::getControlPnt(int control, XYZ* point) const {
    return getPntAndTangAtControl(control, point, nullptr, false);
}

// Each output may be null. An unknown control is not an error here: getMidParam warns, and the
// curve is evaluated at 0. If the tangent cannot be made a unit vector, that error is returned,
// but the point has been written by then.
Err CurveDriver::getPntAndTangAtControl(int control, XYZ* point, XYZ* tangent, bool unit) const {
    const GCurve* curve = getCurve();
    if (!curve)
        return Err_Failure;
    XYZ at, derivative;
    curve->evaluate(getMidParam(control), false, &at, &derivative);
    if (point)
        *point = at;
    if (tangent) {
        *tangent = derivative;
        if (unit)
            return vecUnit(tangent);
    }
    return Err_Success;
}

// The tangent along the curve or, if not `alongCurve`, from the control into the member. They differ only at the far
// end.
Err CurveDriver::getTangAtControl(int control, XYZ* tangent, bool unit, bool alongCurve) const {
    const Err err = getPntAndTangAtControl(control, nullptr, tangent, unit);
    // Example: for a line from (0, 0, 0) to (5, 0, 0), the unit tangent at end 1 is (1, 0, 0)
    // along the curve, but (-1, 0, 0) into the member.
    if (err == Err_Success && !alongCurve && !isTangAtControlSameAsCurve(control))
        *tangent = -*tangent;
    return err;
}

Err CurveDriver::getTangAtEnd(int end, XYZ* tangent, bool unit) const {
    return getTangAtControl(end, tangent, unit, true);
}

// The point need not lie on the curve: the tangent is taken where the point projects onto it, and
// `param` receives that place.
Err CurveDriver::getTangAtPntProj(const XYZ& point, XYZ* tangent, bool unit, double* param) const {
    const GCurve* curve = getCurve();
    double at = 0.0;
    if (!curve || curve->projectPoint(point, nullptr, &at) != Err_Success)
        return Err_Failure;
    if (param)
        *param = at;
    curve->evaluate(at, false, nullptr, tangent);
    return unit ? vecUnit(tangent) : Err_Success;
}

bool CurveDriver::canSplit(const Element*, const XYZ& point, double* param) const {
    const GCurve* curve = getCurve();
    double at = 0.0;
    if (!curve || curve->projectPoint(point, nullptr, &at) != Err_Success)
        return false;
    // Written even if the answer turns out to be false.
    if (param)
        *param = at;
    const double slack = TessEpsCntrl(0, 0).getShortCurveEps();
    // Keeps a split from leaving a tiny piece at either end. Example: with end parameters 0 and 10
    // and a slack of 0.01, a projection at 0.005 is refused and one at 0.5 is accepted.
    return at > curve->getEndParam(0) + slack && at < curve->getEndParam(1) - slack;
}

// ---- Joins, read ----------------------------------------------------------------------------------------------------

void CurveDriver::getElemJoinsAtEndForJoinDragControl(ADocument*, const Element* element, int end, Arr<EndInfo>* ends,
                                                      bool) const {
    // The element itself comes first even if it has no join at this end, and earlier contents of
    // `ends` are replaced. Members joined along their side are left out, as they have no end here.
    const EndInfo self(element->getId(), end);
    *ends = {self};
    Arr<EndInfo> members;
    getElemsAtControlJoin(end, &members);
    for (const EndInfo& member : members)
        if (!(member == self) && !member.isSide())
            ends->push_back(member);
}

bool CurveDriver::isJoinedAtControl(int control) const {
    const auto join = m_controlJoins.find(control);
    // The owner is in its own list, so one member alone is not a join.
    return join != m_controlJoins.end() && join->second.numElemsAtJoin() > 1;
}

void CurveDriver::getElemsAtControlJoin(int control, Arr<EndInfo>* members, bool* midJoin) const {
    const auto join = m_controlJoins.find(control);
    // Set to false if there is no join, so the caller need not preset it. The members are appended
    // to the caller's list.
    if (midJoin)
        *midJoin = join != m_controlJoins.end() && join->second.isMidJoin();
    if (join != m_controlJoins.end())
        for (const EndInfo& member : join->second.getMembers())
            members->push_back(member);
}

Err CurveDriver::getControlJoinInfo(int control, CDJoinInfo* info) const {
    const CDJoinInfo* found = nullptr;
    const Err err = getConstControlJoinInfo(control, &found);
    if (err == Err_Success)
        *info = *found;
    return err;
}

// Hands out a pointer into the driver's own map. It must not be used after the join has been
// changed or erased; getControlJoinInfo gives a copy instead.
Err CurveDriver::getConstControlJoinInfo(int control, const CDJoinInfo** info) const {
    const auto join = m_controlJoins.find(control);
    if (join == m_controlJoins.end())
        return Err_Failure;
    *info = &join->second;
    return Err_Success;
}

void CurveDriver::getControlJoinIds(Arr<int>* controls) const {
    for (const auto& [control, join] : m_controlJoins)
        controls->push_back(control);
}

const CDJoinInfo& CurveDriver::getSideJoinInfo(int index) const {
    static const CDJoinInfo none;
    if (index >= 0 && index < m_sideJoins.size())
        return m_sideJoins[index];
    A_WARN("A curve driver has no side join of that index");
    return none;
}

// Element and end must both match, because the two ends of one element can belong to different
// side joins.
int CurveDriver::findSideJoinIndexForGroup(ElementId other, int otherEnd) const {
    for (int i = 0; i < m_sideJoins.size(); ++i)
        if (m_sideJoins[i].find(EndInfo(other, otherEnd)) >= 0)
            return i;
    return -1;
}

// Reports the first member other than the owner that is joined along its side. If there is none,
// the outputs stay untouched.
bool CurveDriver::isEndAtSideJoin(int end, ElementId* other, int* side) const {
    const auto join = m_controlJoins.find(end);
    if (join == m_controlJoins.end())
        return false;
    for (const EndInfo& member : join->second.getMembers())
        if (member.isSide() && member.getElementId() != ownerId()) {
            if (other)
                *other = member.getElementId();
            // Turns the position into an index that starts at 0: LeftSide is 2 and gives 0,
            // RightSide is 3 and gives 1.
            if (side)
                *side = member.getEnd() - 2;
            return true;
        }
    return false;
}

bool CurveDriver::isAttachedAtEndTo(int end, ElementId other, int* otherEnd, bool* atSide) const {
    const auto join = m_controlJoins.find(end);
    // The owner is in its own list and would otherwise be reported as attached to itself.
    if (join == m_controlJoins.end() || other == ownerId())
        return false;
    for (const EndInfo& member : join->second.getMembers())
        if (member.getElementId() == other) {
            if (otherEnd)
                *otherEnd = member.getEnd();
            if (atSide)
                *atSide = member.isSide();
            return true;
        }
    return false;
}

bool CurveDriver::isEndJoinFirst(const Element* element, int end) const {
    const auto join = m_controlJoins.find(end);
    // Earlier members cut later ones, so index 0 is the member that no other one cuts. An end
    // without a join counts as first as well.
    return join == m_controlJoins.end() || join->second.find(EndInfo(element->getId(), end)) == 0;
}

// The owner is skipped because its own lists contain it. The set takes care of elements that are
// met at several joins.
void CurveDriver::addJoinedElemIds(kvo::Set<ElementId>* ids) const {
    for (const auto& [control, join] : m_controlJoins)
        for (const EndInfo& member : join.getMembers())
            if (member.getElementId() != ownerId())
                ids->insert(member.getElementId());
    for (const CDJoinInfo& join : m_sideJoins)
        for (const EndInfo& member : join.getMembers())
            if (member.getElementId() != ownerId())
                ids->insert(member.getElementId());
}

bool CurveDriver::isEndDetermByNbrs(const Element* element, int end, Arr<ElementId>* neighbors) const {
    const auto join = m_controlJoins.find(end);
    bool determined = false;
    // Goes on after the first match, because `neighbors` is to receive each one that determines
    // the end. An element with two positions in the join is added twice.
    if (join != m_controlJoins.end())
        for (const EndInfo& member : join->second.getMembers())
            if (member.getElementId() != element->getId() && isEndDetermByNbrsImpl(element, end, member)) {
                determined = true;
                if (neighbors)
                    neighbors->push_back(member.getElementId());
            }
    return determined;
}

// Since higher priorities win, this ranks elements of the same runtime class before others. A null
// element gives -1 too.
int CurveDriver::getAutoJoinPriority(const Element* element, const Element* other) const {
    return element && other && element->getRuntimeClass() == other->getRuntimeClass() ? 0 : -1;
}

// `end` can be any control: updateForDeletion passes each one whose join has changed.
void CurveDriver::updateAfterJoinChange(Element* element, int end) {
    element->markAtomTouched(AtomType::CurveControl, end);
}

// Here each neighbour in the join counts as determining the end.
bool CurveDriver::isEndDetermByNbrsImpl(const Element*, int, const EndInfo&) const { return true; }

void CurveDriver::appendEndParamByIntStepParents(const ControlledConstDocAccess&, ElementId, int,
                                                 const Arr<ElementId>& neighbors, Arr<Atom>* parents) const {
    // Makes the step depend on the neighbours' whole curves and not just on their ends.
    for (ElementId neighbor : neighbors)
        parents->push_back(Atom(AtomType::Curve, neighbor));
}

bool CurveDriver::addGeomJoined(Element* element, int end, ElementId other, int otherEnd, bool joinGeometry, bool skip,
                                kvo::Map<EndInfo, kvo::Set<EndInfo>>* removed) const {
    return addGeomJoinedImpl(element, end, other, otherEnd, joinGeometry, skip, removed);
}
bool CurveDriver::removeGeomJoined(Element* element, int end, const EndInfo* joined,
                                   kvo::Map<int, Arr<ElementId>>* kept, bool onlyUnattached,
                                   kvo::Map<EndInfo, kvo::Set<EndInfo>>* named) const {
    return removeGeomJoinedImpl(element, end, joined, kept, onlyUnattached, named);
}

Err CurveDriver::getAllowedMovePlaneForJoinDragControl(const Element* element, int end, const DBView*, double* point,
                                                       double* normal, bool*) const {
    XYZ at, across;
    // An index other than 1 is taken as end 0. Both values must be available before either output
    // is written. The plane passes through the end, at right angles to the result of getNormal.
    if (getControlPnt(end == 1 ? 1 : 0, &at) != Err_Success || getNormal(element, &across) != Err_Success)
        return Err_Failure;
    XYZOut{point} = at;
    XYZOut{normal} = across;
    return Err_Success;
}

// ---- References and picks -------------------------------------------------------------------------------------------

SegInPlaneRef* CurveDriver::createRef(const Element* element, int index) const {
    // An index other than 0 or 1 refers to the whole element. The caller has to delete the result;
    // getAppropriatePick leaves that to an Owner.
    GeomRef ref = element->getWholeElementGeomRef();
    if (index == 0 || index == 1)
        ref.setSubTag(index);
    return new CurveSegInPlaneRef(ref);
}

Err CurveDriver::getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const {
    const Owner<SegInPlaneRef> ref(createRef(element, index));
    Owner<Pick> found(new Pick);
    // The caller's pick is replaced only after a successful conversion.
    if (!element->convertGeomRefToPick(*ref->getDefiningGeomRef(), found.get()))
        return Err_Failure;
    *pick = std::move(found);
    return Err_Success;
}

bool CurveDriver::isEndPick(const Element* element, const Pick& pick, int* end) const {
    GeomRef ref;
    // The sub tag is where createRef stores the end, so this reads back what was set there.
    if (!element->convertPickToGeomRef(pick, &ref) || ref.getSubTag() < 0)
        return false;
    if (end)
        *end = ref.getSubTag();
    return true;
}

// ---- Element queries ------------------------------------------------------------------------------------------------

void CurveDriver::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    // Gives five atoms: the curve, then two types for each of the ends 0 and 1.
    atoms->push_back(Atom(AtomType::Curve, element->getId()));
    for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            atoms->push_back(Atom(type, element->getId(), end));
}

// The curve's own step has no parents. If it is pending, the curve was moved from outside.
void CurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    steps->push_back(new DoNothingStep(AtomType::Curve, element->getId()));
}

bool CurveDriver::propagateStep(const Element*, const Atom&, RegenStepRepository*, bool, int) const { return false; }

void CurveDriver::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                     kvo::Set<ElementId>* referenced) const {
    // Joined elements are reported as referenced, and the other outputs are left alone. The joins
    // themselves are adjusted in updateForDeletion.
    if (referenced)
        addJoinedElemIds(referenced);
}

// Ends that meet on the side of another member can be moved apart along it. Once that member is gone, ends that are
// apart are no longer joined.
static void removeDistantEnds(const ADocument& doc, const Element& element, const XYZ& own, Arr<EndInfo>* members) {
    constexpr double reach = 0.1;
    // Runs backwards because removing a member shifts those behind it.
    for (int i = members->size() - 1; i >= 0; --i) {
        const EndInfo& member = (*members)[i];
        const Element* other = doc.getElement(member.getElementId());
        const GCurve* curve = other && other->getCurveDriver() ? other->getCurveDriver()->getCurve() : nullptr;
        // The element itself, members joined along their side and members without a curve stay.
        // Example: if the own end is at x = 5, an end at 5.05 stays and one at 5.3 is removed.
        if (curve && other != &element && !member.isSide() && vecDist(curve->getEnd(member.getEnd()), own) > reach)
            members->removeAt(i);
    }
}

bool CurveDriver::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                    const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    // Keeps the survivors in their order, because the order decides which member cuts which.
    const auto without = [&](const CDJoinInfo& join) {
        Arr<EndInfo> left;
        for (const EndInfo& member : join.getMembers())
            if (!isDeleted(member.getElementId()))
                left.push_back(member);
        return left;
    };
    Arr<int> changed;
    for (auto at = m_controlJoins.begin(); at != m_controlJoins.end();) {
        Arr<EndInfo> left = without(at->second);
        // No member was deleted, so this join gives no reason to call preTouch on the element.
        if (left.size() == at->second.numElemsAtJoin()) {
            ++at;
            continue;
        }
        // Asks the stored list and not `left`, which may already have lost the member that was
        // joined along its side.
        if (doc && at->second.isMidJoin() && getCurve() && (at->first == 0 || at->first == 1))
            removeDistantEnds(*doc, *element, getCurve()->getEnd(at->first), &left);
        element->preTouch();
        changed.push_back(at->first);
        // The element is in the list itself, so a single survivor is joined to nothing. Example:
        // if B is deleted from A, B and C, A and C remain a join; if C is deleted too, the join is
        // erased.
        if (left.size() > 1) {
            at->second.setMembers(left);
            ++at;
        } else {
            // erase returns the next entry, so the loop header must not advance.
            at = m_controlJoins.erase(at);
        }
    }
    // Runs backwards so that erasing an entry does not shift those still to be visited.
    for (int i = m_sideJoins.size() - 1; i >= 0; --i) {
        const Arr<EndInfo> left = without(m_sideJoins[i]);
        if (left.size() == m_sideJoins[i].numElemsAtJoin())
            continue;
        element->preTouch();
        if (left.size() > 1)
            m_sideJoins[i].setMembers(left);
        else
            m_sideJoins.erase(m_sideJoins.begin() + i);
    }
    // Waits until both loops are done, so that the control joins are no longer being walked and
    // the lists are final. Changed side joins are not reported here.
    for (int control : changed)
        updateAfterJoinChange(element, control);
    return false;
}

void CurveDriver::dumpCurveDriver(ADumpContext& out) const {
    XYZ start, end;
    // A driver without a curve prints nothing.
    if (getEnds(&start, &end) == Err_Success)
        out.printf("curve from (%g, %g, %g) to (%g, %g, %g)\n", start.x, start.y, start.z, end.x, end.y, end.z);
}

// Accepts null, so it can be called for an element without a driver.
void CurveDriver::dumpMe(ADumpContext& out, const CurveDriver* driver) {
    if (driver)
        driver->dumpCurveDriver(out);
}
