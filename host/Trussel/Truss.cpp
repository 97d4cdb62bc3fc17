/*
 * Builds a truss from lines drawn in a hidden family instance, which getShape reads and getPlace
 * stretches between the ends of the truss's curve. Each place is known by the tag of its line, and
 * makeMember turns it into a beam. Once members are added, shareCorners miters the corners that
 * have no chord to end at. The ends can rest on two columns: joinToColumn records them,
 * StandOnColumnsStep pulls the ends onto their axes during regeneration, and moving, deleting or
 * copying releases those that no longer apply.
 */
#include "Trussel/Truss.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Trussel/MiterGStep.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <vector>

A_CLASS_DEF(Truss, MemberOwner, A_CREATE)
A_FIELDS(Truss, 1, A_F_OPT(m_oDriver, 1, 0, 0), A_F(m_drawingId), A_F(m_beamTypeId), A_F(m_columnIds))

Truss::Truss() : m_oDriver(new CurveDriver) { m_oDriver->setElement_(this); }
Truss::Truss(ADocument* doc) : MemberOwner(doc), m_oDriver(new CurveDriver) {
    setCategoryId(OST_Truss);
    m_oDriver->setElement_(this);
}
Truss::~Truss() = default;

namespace {

// Adds the same cell that create gives to a new truss.
const Upgrade kLevels("tieTrussesToLevels", ReleaseVersion::Release11, "57938cc0-19be-4283-a335-ac3c062296cc",
                      [](Truss& truss) {
                          truss.addCell(new LevelTie);
                          truss.markAtomTouched(AtomType::Finish);
                      });

// In old files, braces lie on their sides. Those of a truss are turned upright, unless one of them was turned before.
// All others stay: set their STRUCTURAL_BEND_DIR_ANGLE to 0.
void turnBracesUpright(Truss& truss) {
    constexpr double kOnItsSide = std::numbers::pi / 2;
    const DoubleParameterValue upright(0.0);
    std::vector<Element*> braces;
    for (const auto& [tag, id] : truss.getMembers()) {
        MemberPlace place;
        Element* member = truss.getDocument()->getElement(id);
        // A missing member, one without a place and a level one all give null here, so they
        // neither stop the upgrade nor get collected.
        const Owner<ParameterValue> angle = member && truss.getPlace(tag, &place) && place.isBrace
                                                ? member->getParameterValue(STRUCTURAL_BEND_DIR_ANGLE)
                                                : nullptr;
        // With angles of pi/2, pi/2 and 0, the third brace returns here and the first two keep
        // pi/2 as well, because nothing is written until all have been checked.
        if (angle && std::abs(angle->asDouble() - kOnItsSide) > kVecTolerance)
            return;
        if (angle)
            braces.push_back(member);
    }
    for (Element* brace : braces)
        brace->setParameterValue(STRUCTURAL_BEND_DIR_ANGLE, &upright);
}
const Upgrade kBraces("turnBracesOfTrussesUpright", ReleaseVersion::Release11, "a6d01c7e-38f4-4b95-92ce-7e10b5d4f863",
                      turnBracesUpright);

// An id that names no element type gives false, so after a positive answer the type can be used
// without a null check.
bool isTypeOf(const ADocument* doc, ElementId typeId, ElementId categoryId) {
    const auto* type = doc->getElementAs<ElementType>(typeId);
    return type && type->getCategoryId() == categoryId;
}

// Measured in plan, so height adds nothing: a line from (0, 0, 0) to (0, 0, 10) has length 0 and
// is refused, one to (0.2, 0, 10) has 0.2 and passes.
bool canCarryTruss(const XYZ& start, const XYZ& end) { return vecDist2d(start, end) > 0.1; }

}  // namespace

// The truss joins the document only once its curve and its drawing exist. Until then an Owner
// holds it, so an early return discards it.
Truss* Truss::create(ADocument* doc, ElementId trussTypeId, ElementId beamTypeId, const XYZ& start, const XYZ& end) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!module || !isTypeOf(doc, trussTypeId, OST_Truss) || !isTypeOf(doc, beamTypeId, OST_StructuralFraming) ||
        !canCarryTruss(start, end))
        return nullptr;
    Owner<Truss> made(new Truss(doc));
    made->m_beamTypeId = beamTypeId;
    if (made->m_oDriver->setCurve(made.get(), Owner<GCurve>(new GLine(start, end)), true, false))
        return nullptr;
    XYZ origin;
    Owner<Instance> drawing(
        const_cast<Instance*>(module->asInstance(module->createFamilyInstance(doc, origin.data(), trussTypeId))));
    if (!drawing)
        return nullptr;
    // The drawing is given the id of its owner, so the truss has to be in the document first.
    Truss* truss = made.release();
    doc->addElement(truss);
    module->setOwnerOfInstance(drawing.get(), truss->getId(), true);
    truss->addPart(drawing.get());
    truss->m_drawingId = doc->addElement(drawing.release());
    truss->addCell(new LevelTie);
    return truss;
}

// ---- Lines of the members -----------------------------------------------------------------------------------------

// As drawn in the family: X along the truss, Y up.
struct Truss::Shape {
    std::map<int, std::pair<XYZ, XYZ>> lines;  // by tag
    // Start values that any line replaces. Without lines, to - from stays negative, which getShape
    // treats like a shape too narrow to stretch.
    double from = 1e30, to = -1e30;
};

const Instance* Truss::getDrawing() const { return getDocument()->getElementAs<Instance>(m_drawingId); }

// Reads the drawing anew at each call, and returns no lines if it or its graphics are missing.
// getPlaceNumbers and getPlace both start here, so they agree on the tags.
Truss::Shape Truss::getShape() const {
    Shape shape;
    const Instance* drawing = getDrawing();
    const GRep* graphics = drawing ? drawing->getGRepFromSymbol() : nullptr;
    if (!graphics)
        return shape;
    Arr<const GNode*> found;
    Arr<Trf> trfs;
    parseForGNodes(
        graphics,
        [](const GNode* node) {
            // Any curve is taken, with its transform at the same index of trfs. Those that are not
            // lines are dropped in the loop below.
            return asKindOf<const GCurve>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &found, &trfs);
    for (int i = 0; i < found.size(); ++i) {
        const auto* line = asKindOf<const GLine>(found[i]);
        if (!line || line->isTooShort())
            continue;
        const XYZ start = trfs[i].mapPoint(line->getEnd(0)), end = trfs[i].mapPoint(line->getEnd(1));
        // If two lines have the same tag, the later one is kept, but both widen the range.
        shape.lines[line->getTag()] = {start, end};
        shape.from = std::min({shape.from, start.x, end.x});
        shape.to = std::max({shape.to, start.x, end.x});
    }
    // getPlace divides by this width. With no lines left, it returns before the division.
    if (shape.to - shape.from < 0.01)
        shape.lines.clear();  // it can't be stretched
    return shape;
}

Arr<int> Truss::getPlaceNumbers() const {
    Arr<int> tags;
    for (const auto& [tag, line] : getShape().lines)
        tags.push_back(tag);
    return tags;
}

bool Truss::getPlace(int number, MemberPlace* place) const {
    const Shape shape = getShape();
    const auto line = shape.lines.find(number);
    XYZ start, end;
    if (line == shape.lines.end() || m_oDriver->getEnds(&start, &end))
        return false;
    // X is scaled to the length, and the drawn height is added unscaled along Z. Drawn from -5 to
    // 5 and stretched from (0, 0, 10) to (20, 0, 10), the point (0, 3) gets the fraction 0.5 and
    // lands at (10, 0, 13). If one end is higher, the chords slope with the line, while posts stay
    // vertical.
    const auto stretch = [&](const XYZ& drawn) {
        return start + (drawn.x - shape.from) / (shape.to - shape.from) * (end - start) + XYZ(0.0, 0.0, drawn.y);
    };
    place->start = stretch(line->second.first);
    place->end = stretch(line->second.second);
    // Judged by the drawing, so level chords of a sloping truss are still no braces. A line from
    // height 0 to 3 is one, even if it is a sloping top chord.
    place->isBrace = std::abs(line->second.first.y - line->second.second.y) > kVecTolerance;
    return true;
}

// Lists what getPlace depends on. The truss's own TrussMember atom is that of StandOnColumnsStep,
// so places are computed after the ends have been moved onto the columns.
void Truss::getPlaceParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::Curve, getId()));
    parents->push_back(Atom(AtomType::TrussMember, getId()));
    if (const Instance* drawing = getDrawing()) {
        parents->push_back(Atom(AtomType::Finish, m_drawingId));
        parents->push_back(Atom(AtomType::Finish, drawing->getTypeId()));
    }
}

int Truss::getMemberAtomType() const { return AtomType::TrussMember; }
int Truss::getOwnAtomType() const { return AtomType::TrussMember; }

Instance* Truss::makeMember(const MemberPlace& place) {
    constexpr int kByOrigin = 2;  // placed by their centre, posts would not touch their chords
    Instance* member = DLLAccess_Tarnhold::getInstance()->createFraming(getDocument(), place.start, place.end,
                                                                        m_beamTypeId, place.isBrace);
    const IntegerParameterValue justification(kByOrigin);
    if (member)
        member->setParameterValue(Z_JUSTIFICATION, &justification);
    return member;
}

// ---- Corners ------------------------------------------------------------------------------------------------------

namespace {

struct MemberEnd {
    Element* member;
    int end;
    // A unit vector from this end into the member, so the dot product of two of them is the cosine
    // of the angle between the members.
    XYZ point, inwards;
};

// Whether the member is a chord, or continues past the point.
bool carries(const MemberPlace& place, const XYZ& point) {
    // A chord counts even if it merely ends at the point. A brace from (0, 0) to (4, 2) carries
    // (2, 1), but not (4, 2).
    double distance = 0.0;
    const bool isThere = !GLine(place.start, place.end).closestPoint(point, nullptr, nullptr, false, &distance) &&
                         distance < kVecTolerance;
    return isThere && !(place.isBrace && (vecAlmostEqual(place.start, point) || vecAlmostEqual(place.end, point)));
}

// The two members that are closest to collinear share the corner, and the others end at them.
void shareCorner(const std::vector<MemberEnd>& ends) {
    // The search starts from 1, the cosine of two members lying on each other, so an end never
    // pairs with itself. At a ridge (5, 4) with slopes to (0, 0) and (10, 0) and a post straight
    // down, the slopes give -0.22 and either slope with the post 0.62, so the slopes become the
    // pair.
    const MemberEnd* pair[2] = {};
    double widest = 1.0;
    for (const MemberEnd& a : ends)
        for (const MemberEnd& b : ends)
            if (const double turn = vecDot(a.inwards, b.inwards); turn < widest - kVecTolerance) {
                pair[0] = &a, pair[1] = &b;
                widest = turn;
            }
    // One shared end is enough to leave the corner alone, so running this again after more members
    // were added makes no second miter.
    const auto isShared = [](const MemberEnd& each) { return MiterGStep::find(each.member, each.end); };
    if (pair[0] && std::ranges::none_of(ends, isShared))
        MiterGStep::make(pair[0]->member, pair[0]->end, pair[1]->member, pair[1]->end);
}

}  // namespace

// Put off, because a corner can only be judged when the other members that meet there are known.
void Truss::onMembersAdded() { callLater<&Truss::shareCorners>(*this); }

// For corners without a chord at which the members could end, such as a ridge.
void Truss::shareCorners() {
    std::vector<MemberPlace> places;
    std::vector<MemberEnd> ends;
    for (const auto& [tag, id] : getMembers()) {
        Element* member = getDocument()->getElement(id);
        MemberPlace place;
        if (!member || !getPlace(tag, &place))
            continue;
        const XYZ way = (place.end - place.start).unit();
        places.push_back(place);
        ends.push_back({member, 0, place.start, way});
        ends.push_back({member, 1, place.end, -way});
    }
    while (!ends.empty()) {
        // A copy, because the partition moves the elements of the vector around.
        const XYZ point = ends.back().point;
        // Gathers the ends at this point at the back. The last end is among them, so each pass
        // removes at least one and the loop terminates.
        const auto others = std::partition(ends.begin(), ends.end(),
                                           [&](const MemberEnd& each) { return !vecAlmostEqual(each.point, point); });
        // Tests the places of all members, not only those with an end here, since a chord may run
        // past the point.
        if (std::ranges::none_of(places, [&](const MemberPlace& place) { return carries(place, point); }))
            shareCorner({others, ends.end()});
        ends.erase(others, ends.end());
    }
}

// ---- Changes ------------------------------------------------------------------------------------------------------

Err Truss::setEnds(const XYZ& start, const XYZ& end) {
    if (!canCarryTruss(start, end))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(getDocument());
    preTouch();
    // The columns have to be released, or StandOnColumnsStep would pull the new ends back onto
    // their axes.
    for (ElementId& column : m_columnIds)
        column = ElementId();
    return CDUtil::setLineEnds(this, start, end);
}

ElementId Truss::getTrussTypeId() const { return getDrawing() ? getDrawing()->getTypeId() : ElementId(); }

Err Truss::setTrussTypeId(ElementId typeId) {
    const EarlierCalls::Whole call(getDocument());
    Element* drawing = getDocument()->getElement(m_drawingId);
    const auto* former = getDocument()->getElementAs<ElementType>(getTrussTypeId());
    const auto* type = getDocument()->getElementAs<ElementType>(typeId);
    // The check by isTypeOf also ensures that type is not null below.
    if (!drawing || !former || !isTypeOf(getDocument(), typeId, OST_Truss))
        return Err_InvalidInput;
    if (former->getSymbolFamilyId() != type->getSymbolFamilyId())
        clearPlaces();  // the lines of the new family are unrelated
    const Err err = drawing->changeTypeIdInternal(typeId, nullptr, false);
    // Within a family the places are kept, so they are touched to follow the lines of the new
    // type.
    touchPlaces();
    return err;
}

Err Truss::setBeamTypeId(ElementId typeId) {
    const EarlierCalls::Whole call(getDocument());
    if (!isTypeOf(getDocument(), typeId, OST_StructuralFraming))
        return Err_InvalidInput;
    // Kept because changeMemberTypes needs both types after the field is overwritten.
    const ElementId former = m_beamTypeId;
    preTouch();
    m_beamTypeId = typeId;
    changeMemberTypes(former, typeId);
    return Err_Success;
}

void Truss::rejoinLater() const {
    Arr<ElementId> ids{getId()};
    for (const auto& [tag, id] : getMembers())
        if (id.isValid())
            ids.push_back(id);
    autoJoinLater(getDocument(), ids);
}

// It is detached from columns that are not moved, and joined to those at its new position.
Err Truss::transformTruss(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    // With atoms, the call only reports what a move would change.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Curve, getId()));
        return Err_Success;
    }
    // The truss must stay upright: moves, turns about a vertical axis and mirroring in a vertical
    // plane keep Z, while tilting is refused.
    if (!vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0}))
        return Err_NotApplicable;
    preTouch();
    // A vertical move keeps the columns, as the ends stay on their axes in plan: (0, 0, 3)
    // releases none, (2, 0, 0) releases those that are not moved along. Turns are tested
    // separately, since their origin may be zero.
    if (!vecIsNull2d(trf.getOrigin()) || !trf.isTranslation()) {
        for (ElementId& column : m_columnIds)
            if (!moved.isMoved(column))
                column = ElementId();
        // The members are only detached from their columns when they are updated, and can't be joined to others before
        // that.
        if (std::ranges::any_of(m_columnIds, [](ElementId column) { return !column.isValid(); }))
            callBeforeNextCall<&Truss::rejoinLater>(*this);
    }
    return CDUtil::transformCurve(this, trf);
}

namespace {

class TrussMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override { return transformWithIds(trf, {}, atoms); }
    // The ids are the elements moved together, so a column among them continues to support its
    // end.
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
    }

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        return static_cast<Truss*>(getElement())
            ->transformTruss(withoutRiseOfLevel(*getElement(), moved, trf), moved, atoms);
    }
};

}  // namespace

MoveHelper* Truss::getMoveHelper() { return makeOnce<TrussMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* Truss::getMoveHelper() const { return const_cast<Truss*>(this)->getMoveHelper(); }
// Passes no ids, so a sideways move releases both columns.
Err Truss::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(Trf::translation(XYZ(vector)), atoms);
}

// ---- Supporting columns -------------------------------------------------------------------------------------------

namespace {

// Keeps the ends above the axes of the supporting columns.
class StandOnColumnsStep : public RegenStep {
public:
    explicit StandOnColumnsStep(ElementId truss) : RegenStep(AtomType::TrussMember, truss) {}
    // Called in two ways: with parents it lists the transforms of the columns, so that moving one
    // runs the step, and without them it moves the ends.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* truss = doc->getElementAs<Truss>(getElementId());
        XYZ ends[2];
        if (!truss || truss->getCurveDriver()->getEnds(&ends[0], &ends[1]))
            return Err_Success;
        bool isMoved = false;
        for (int end : {0, 1}) {
            const auto* column = doc->getElementAs<Instance>(truss->getColumnId(end));
            if (column && parents)
                parents->push_back(Atom(AtomType::InstanceTransform, column->getId()));
            if (!column || parents)
                continue;
            // Only the plan position comes from the column. An end at (0, 0, 3) with an axis at
            // (0.5, 0, 0) becomes (0.5, 0, 3).
            const XYZ axis = column->getTrf().getOrigin();
            isMoved = isMoved || vecDist2d(axis, ends[end]) > kVecTolerance;
            ends[end] = {axis.x, axis.y, ends[end].z};
        }
        // If the columns stand too close together to carry a truss, the curve is left as it is.
        if (isMoved && canCarryTruss(ends[0], ends[1]))
            truss->getCurveDriverForWrite()->setLineEnds(truss, ends[0], ends[1]);
        else if (!parents)
            setStepDidNothing();
        return Err_Success;
    }
};

}  // namespace

bool Truss::joinToColumn(const Instance& column, int* joinedEnd) {
    XYZ ends[2];
    Outline box;
    // A column that already supports one end can't take the other as well.
    if (restsOn(column.getId()) || m_oDriver->getEnds(&ends[0], &ends[1]) || !column.getBBox(&box))
        return false;
    for (int end : {0, 1}) {
        // The height is clamped to that of the column, so only the plan position decides: with a
        // column from 0 to 3, an end at height 3.5 is tested at 3.
        const XYZ foot(ends[end].x, ends[end].y, std::clamp(ends[end].z, box.getMin().z, box.getMax().z));
        // An end that already has a column keeps it, and end 0 is tried first.
        if (m_columnIds[end].isValid() || !box.contains(foot))
            continue;
        preTouch();
        m_columnIds[end] = column.getId();
        touchPlaces();
        *joinedEnd = end;
        return true;
    }
    return false;
}

// ---- Element ------------------------------------------------------------------------------------------------------

const CurveDriver* Truss::getCurveDriver() const { return m_oDriver.get(); }
// Calls preTouch on behalf of the caller, which StandOnColumnsStep relies on.
CurveDriver* Truss::getCurveDriverForWrite() {
    preTouch();
    return m_oDriver.get();
}

void Truss::getAllAtoms(Arr<Atom>* atoms) const {
    MemberOwner::getAllAtoms(atoms);
    m_oDriver->getAllAtoms(this, atoms);
}

void Truss::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    MemberOwner::getDetermRegenSteps(steps);
    m_oDriver->getDetermRegenSteps(this, steps);
    steps->push_back(new StandOnColumnsStep(getId()));
}

void Truss::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                               kvo::Set<ElementId>* referenced) const {
    // The truss can't exist without its beam type and its drawing. Columns are only referenced:
    // when one is deleted, updateForDeletion clears its id.
    parents->insert(m_beamTypeId);
    parents->insert(m_drawingId);
    if (referenced)
        for (ElementId column : m_columnIds)
            if (column.isValid())
                referenced->insert(column);
    m_oDriver->addDeletionParents(this, args, parents, dependencies, referenced);
    MemberOwner::addDeletionParents(args, parents, dependencies, referenced);
}

void Truss::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                              ADocument* doc) {
    preTouch();
    // The end stays where it is, since StandOnColumnsStep skips ends without a column.
    for (ElementId& column : m_columnIds)
        if (column.isValid() && isDeleted(column))
            column = ElementId();
    m_oDriver->updateForDeletion(this, args, isDeleted, doc);
    MemberOwner::updateForDeletion(args, isDeleted, doc);
}

void Truss::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                            const kvo::Set<ElementId>& copied) const {
    // getShape reads the drawing, so a copy needs one of its own.
    children->insert(m_drawingId);
    MemberOwner::addCopyChildren(args, children, copied);
}

// A copy is only supported by copies of its columns.
struct TrussCopies {
    static void removeForeignColumns(ADocument* doc, const kvo::Set<ElementId>& copies) {
        for (ElementId id : copies)
            if (auto* truss = doc->getElementAs<Truss>(id); truss) {
                truss->preTouch();
                // Each end is judged by itself: if only one of two columns was copied too, that
                // end keeps its support.
                for (ElementId& column : truss->m_columnIds)
                    if (!copies.count(column))
                        column = ElementId();
            }
    }
};
static const RegisterCopyRepair kLeaveColumns(&TrussCopies::removeForeignColumns);
