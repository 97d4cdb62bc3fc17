#include "Kernova/Sketches/VarSketch.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LabelIndex.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/MovedCurves.h"
#include "Kernova/Sketches/SketchSystem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

A_CLASS_DEF(VarSketch, Sketch, A_CREATE)
A_FIELDS(VarSketch, 1, A_F(m_needsAutodim), A_F(m_joints), A_F(m_numJoints), A_F(m_settledTags))

namespace {
constexpr double kJoinDistance = 1e-5;  // the vertex tolerance of model geometry
constexpr int kMaxJoints = 1'000'000;

using Row = std::vector<SketchSystem::Term>;

// How firmly a dimension holds: the order in which rows enter.
enum Firmness { Held, Free, Weak, NumFirmness };

// A plane that leans towards the sketch meets it elsewhere as soon as one of them turns.
bool leansTowards(const ADocument* doc, const GeomRef& ref, const XYZ& sketchNormal) {
    const Element* element = doc->getElement(ref.getElementId());
    Plane plane;
    return element && element->getPlaneFromGeomRef(ref, &plane, nullptr) == Err_Success &&
           !vecsAreOrthogonal(plane.getNorm(), sketchNormal);
}
}  // namespace

// The positions of the sketch's joints as unknowns, and its dimensions as equations between them.
class SketchEquations {
public:
    SketchEquations(const VarSketch& sketch, const kvo::Map<int, int>& joints, int numJoints)
        : m_doc(sketch.getDocument()), m_joints(joints), m_positions(numJoints) {
        m_u = sketch.getCurveFrame().getX();
        m_v = sketch.getCurveFrame().getY();
        for (int i = 0; i < 2 * numJoints; ++i)
            m_system.addVar();
        for (const auto& [tag, id] : sketch.getCurveMap())
            if (const auto* element = m_doc->getElementAs<CurveElem>(id)) {
                m_curves.push_back({tag, element});
                m_tags.emplace(id, tag);
            }
        for (const Curve& curve : m_curves)
            for (int end = 0; end < 2; ++end)
                if (std::optional<XYZ>& at = m_positions[jointOf(curve.tag, end)]; !at)
                    at = curve.element->getCurve()->getEnd(end);
        for (const auto& [tag, id] : sketch.getPointMap())
            if (const auto* point = m_doc->getElementAs<PointElement>(id)) {
                m_points.push_back({tag, point});
                m_tags.emplace(id, tag);
                if (std::optional<XYZ>& at = m_positions[jointOf(tag, 0)]; !at)
                    at = point->getPosition();
            }
        for (ElementId id : sketch.getDimIds())
            if (const auto* dimension = m_doc->getElementAs<LinearConstraint>(id); dimension && !dimension->isRefDim())
                m_dimensions.push_back(dimension);
        for (const LinearConstraint* dimension : m_dimensions)
            if (dimension->isConstraint())
                noteTurn(dimension);
        for (ElementId id : sketch.getDimIds())
            if (const auto* angle = m_doc->getElementAs<AngularDim>(id); angle && !angle->isRefDim())
                noteAngle(*angle);
    }

    SketchSystem& system() { return m_system; }
    const std::vector<const LinearConstraint*>& getDimensions() const { return m_dimensions; }

    int jointOf(int tag, int end) const { return m_joints.find(2 * tag + end)->second; }

    // The position of a joint along a direction.
    Row along(int joint, const XYZ& dir, double factor = 1.0) const {
        Row row;
        const double u = vecDot(m_u, dir), v = vecDot(m_v, dir);
        if (std::abs(u) > kVecTolerance)
            row.push_back({2 * joint, factor * u});
        if (std::abs(v) > kVecTolerance)
            row.push_back({2 * joint + 1, factor * v});
        return row;
    }

    // Curves that were placed from outside in this regeneration stay there.
    void fixCurve(int tag, const CurveElem* element, bool atStart, bool atEnd) {
        const bool fixed[2] = {atStart, atEnd};
        for (int end = 0; end < 2; ++end)
            if (fixed[end])
                fixJoint(jointOf(tag, end), element->getCurve()->getEnd(end));
    }
    // Only where an axis-parallel line lies, not where it ends.
    void fixLine(int tag, const CurveElem* element) {
        for (const XYZ& dir : {m_u, m_v})
            if (isAcross(element, dir))
                for (int end = 0; end < 2; ++end)
                    m_system.add(along(jointOf(tag, end), dir), vecDot(element->getCurve()->getEnd(end), dir));
    }
    void fixJoint(int joint, const XYZ& point) {
        m_system.add(along(joint, m_u), vecDot(point, m_u));
        m_system.add(along(joint, m_v), vecDot(point, m_v));
    }

    // A line across an axis or across the direction of a dimension stays across it.
    void keepDirections() {
        std::vector<XYZ> dirs = {m_u, m_v};
        for (const LinearConstraint* dimension : m_dimensions) {
            const XYZ dir = getDir(dimension);
            if (std::none_of(dirs.begin(), dirs.end(), [&](const XYZ& d) { return vecsAreParallel(d, dir) != 0; }))
                dirs.push_back(dir);
        }
        for (const auto& [id, dir] : m_turnedLines)
            if (std::none_of(dirs.begin(), dirs.end(), [&](const XYZ& d) { return vecsAreParallel(d, dir) != 0; }))
                dirs.push_back(dir);
        for (const Curve& curve : m_curves)
            for (const XYZ& dir : dirs)
                if (isAcross(curve.element, dir)) {
                    Row row = along(jointOf(curve.tag, 1), dir);
                    append(row, along(jointOf(curve.tag, 0), dir, -1.0));
                    m_system.add(row, 0.0);
                }
    }

    // The position of a dimension's reference: a row for a curve of the sketch, a number for what lies outside.
    bool getPosition(const LinearConstraint* dimension, const SegInPlaneRef* ref, double factor, Row* row,
                     double* constant) const {
        if (!ref)
            return false;
        const GeomRef& gref = *ref->getDefiningGeomRef();
        const XYZ dir = getDir(dimension);
        const auto found = m_tags.find(gref.getElementId());
        if (found != m_tags.end()) {
            const int tag = found->second, end = gref.getSubTag();
            const auto* element = m_doc->getElementAs<CurveElem>(gref.getElementId());
            if (element && end < 0 && !isAcross(element, dir))
                return false;
            append(*row, along(jointOf(tag, element && end == 1 ? 1 : 0), dir, factor));
            return true;
        }
        double position = 0.0;
        if ((dimension->isWeak() && leansTowards(m_doc, gref, dimension->getDimPlaneNormal())) ||
            getPositionAlongDir(m_doc, *ref, dir, dimension->getDimPlaneNormal(), &position) != Err_Success)
            return false;
        *constant += factor * position;
        return true;
    }

    // References with their factors equal a value. False when one of them cannot be placed or none is in the sketch.
    bool makeRow(const LinearConstraint* dimension, std::initializer_list<std::pair<int, double>> refs, Row* row,
                 double* constant) const {
        ElementEvaluator evaluator(dimension);
        for (const auto& [index, factor] : refs)
            if (!getPosition(dimension, asKindOf<SegInPlaneRef>(dimension->getWitnessRef(evaluator, index)), factor,
                             row, constant))
                return false;
        return !row->empty();
    }

    // Adds the rows of one dimension whose segments hold as firmly as asked. True when a held one contradicts.
    bool addDimension(const LinearConstraint* dimension, Firmness firmness) {
        ElementEvaluator evaluator(dimension);
        bool contradicts = false;
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
            if (firmness == Held && seg > 0 && dimension->isSegAmongEquals(evaluator, seg)) {
                Row row;
                double constant = 0.0;
                if (makeRow(dimension, {{seg - 1, 1.0}, {seg, -2.0}, {seg + 1, 1.0}}, &row, &constant))
                    contradicts |= m_system.add(row, -constant) == SketchSystem::Outcome::Contradicting;
            }
            if (getFirmness(dimension, seg) != firmness)
                continue;
            Row row;
            double constant = 0.0;
            if (!makeRow(dimension, {{seg, -1.0}, {seg + 1, 1.0}}, &row, &constant))
                continue;
            const double value = dimension->isSegLocked(evaluator, seg) ? dimension->getSegLockedValue(evaluator, seg)
                                                                        : dimension->getSegValue(evaluator, seg);
            const bool fails = m_system.add(row, value - constant) == SketchSystem::Outcome::Contradicting;
            contradicts |= fails && firmness == Held;
        }
        return contradicts;
    }

    // A weak dimension that measures nothing of its own is left out. The values play no part.
    bool addIfIndependent(const LinearConstraint* dimension) {
        Row row;
        double constant = 0.0;
        return makeRow(dimension, {{0, -1.0}, {1, 1.0}}, &row, &constant) &&
               m_system.add(row, 0.0) == SketchSystem::Outcome::Added;
    }

    void keepPositions() {
        for (size_t joint = 0; joint < m_positions.size(); ++joint)
            if (m_positions[joint])
                fixJoint(static_cast<int>(joint), *m_positions[joint]);
    }

    XYZ getSolvedPoint(int joint) {
        const XYZ& before = *m_positions[joint];
        const double du = m_system.getValue(2 * joint) - vecDot(before, m_u);
        const double dv = m_system.getValue(2 * joint + 1) - vecDot(before, m_v);
        return before + du * m_u + dv * m_v;
    }

    bool isAcross(const CurveElem* element, const XYZ& dir) const {
        const auto* line = element ? asKindOf<GLine>(element->getCurve()) : nullptr;
        const auto turned = line ? m_turnedLines.find(element->getId()) : m_turnedLines.end();
        return turned != m_turnedLines.end() ? vecsAreParallel(turned->second, dir) != 0
                                             : line && vecsAreOrthogonal(line->getDirection(), dir);
    }

    struct Curve {
        int tag;
        const CurveElem* element;
    };
    const std::vector<Curve>& getCurves() const { return m_curves; }
    struct Point {
        int tag;
        const PointElement* element;
    };
    const std::vector<Point>& getPoints() const { return m_points; }
    const XYZ& getAxis(int index) const { return index == 0 ? m_u : m_v; }

private:
    XYZ getDir(const LinearConstraint* dimension) const {
        const auto turned = m_turnedDims.find(dimension->getId());
        return turned == m_turnedDims.end() ? dimension->getDimDir() : turned->second;
    }

    // A plane outside that has turned takes the lines along that are held to it.
    void noteTurn(const LinearConstraint* dimension) {
        ElementEvaluator evaluator(dimension);
        const XYZ normal = dimension->getDimPlaneNormal(), before = dimension->getDimDir();
        Plane plane;
        dimension->getDimPlane(&plane);
        std::vector<ElementId> lines;
        std::optional<XYZ> turned;
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const auto* ref = asKindOf<SegInPlaneRef>(dimension->getWitnessRef(evaluator, i));
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            double position = 0.0;
            GLine line;
            if (!gref)
                return;
            if (m_tags.count(gref->getElementId())) {
                const auto* element = m_doc->getElementAs<CurveElem>(gref->getElementId());
                if (element && gref->getSubTag() < 0 && isAcross(element, before))
                    lines.push_back(element->getId());
            } else if (getPositionAlongDir(m_doc, *ref, before, normal, &position) != Err_Success &&
                       ref->getSeg(plane, m_doc, &line, ElementId()) == Err_Success) {
                const XYZ dir = vecCross(line.getDirection(), normal);
                turned = vecDot(dir, before) < 0.0 ? -dir : dir;
            }
        }
        if (!turned || lines.empty())
            return;
        m_turnedDims.emplace(dimension->getId(), *turned);
        for (const ElementId id : lines)
            m_turnedLines.emplace(id, *turned);
    }

    // Of two lines that an angle holds the one turns that no distance holds across itself, and rather one aslant. Where
    // distances hold both, these count.
    void noteAngle(const AngularDim& angle) {
        ElementEvaluator evaluator(&angle);
        for (int seg = 0; seg < angle.getNumSegs(evaluator); ++seg) {
            double measured = 0.0;
            if (getFirmness(&angle, seg) != Held || angle.measureSeg(seg, &measured) != Err_Success)
                continue;
            const double value = angle.isSegLocked(evaluator, seg) ? angle.getSegLockedValue(evaluator, seg)
                                                                   : angle.getSegValue(evaluator, seg);
            int turning = -1;
            const CurveElem* lines[2] = {};
            for (const int end : {1, 0}) {
                const Ref* ref = angle.getWitnessRef(evaluator, (seg + end) % angle.getNumWitnessRefs(evaluator));
                const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
                if (!gref || !m_tags.count(gref->getElementId()) || m_turnedLines.count(gref->getElementId()) ||
                    isHeldAcross(gref->getElementId()))
                    continue;
                lines[end] = m_doc->getElementAs<CurveElem>(gref->getElementId());
                if (lines[end] && asKindOf<GLine>(lines[end]->getCurve()) &&
                    (turning < 0 || (isAlongAxis(lines[turning]) && !isAlongAxis(lines[end]))))
                    turning = end;
            }
            if (turning < 0)
                continue;
            const XYZ normal = angle.getDimPlaneNormal();
            Trf turn;
            turn.setToRotation(normal, turning == 1 ? value - measured : measured - value);
            const XYZ across = vecCross(asKindOf<GLine>(lines[turning]->getCurve())->getDirection(), normal);
            m_turnedLines.emplace(lines[turning]->getId(), turn.mapVector(across));
        }
    }
    bool isHeldAcross(ElementId lineId) const {
        return std::any_of(m_dimensions.begin(), m_dimensions.end(), [&](const LinearConstraint* dimension) {
            ElementEvaluator evaluator(dimension);
            for (int i = 0; dimension->isConstraint() && i < dimension->getNumWitnessRefs(evaluator); ++i) {
                const Ref* ref = dimension->getWitnessRef(evaluator, i);
                const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
                if (gref && gref->getElementId() == lineId && gref->getSubTag() < 0)
                    return true;
            }
            return false;
        });
    }
    bool isAlongAxis(const CurveElem* line) const { return isAcross(line, m_u) || isAcross(line, m_v); }

    static void append(Row& row, const Row& more) { row.insert(row.end(), more.begin(), more.end()); }

    static Firmness getFirmness(const Dimension* dimension, int seg) {
        ElementEvaluator evaluator(dimension);
        const FamilyBase* family = getFamilyOf(dimension);
        double value = 0.0;
        if (dimension->isSegLocked(evaluator, seg) ||
            (dimension->isSegLabeled(evaluator, seg) && dimension->quilletProtoLockedWhenLabeled()) ||
            (family && family->evalDrivenDimSeg(dimension->getId(), seg, &value, nullptr, nullptr) == Err_Success))
            return Held;
        return dimension->isWeak() ? Weak : Free;
    }

    ADocument* m_doc;
    const kvo::Map<int, int>& m_joints;
    std::vector<std::optional<XYZ>> m_positions;  // where the joints are now
    XYZ m_u, m_v;                                 // the axes of the sketch plane
    SketchSystem m_system;
    std::vector<Curve> m_curves;
    std::vector<Point> m_points;
    std::unordered_map<ElementId, int> m_tags;
    std::vector<const LinearConstraint*> m_dimensions;
    std::unordered_map<ElementId, XYZ> m_turnedDims, m_turnedLines;  // to what they measure and lie across now
};

// ---- Solving --------------------------------------------------------------------------------------------------------

void VarSketch::fieldsReplaced_() {
    for (const auto* map : {&getCurveMap(), &getPointMap()})
        if (!map->empty() && (map->begin()->first < 0 || map->rbegin()->first > kMaxJoints))
            throw CorruptDataException("Sketch.m_curves", "The number of a curve is out of range.");
    // Joints that a damaged file numbers wrongly are found anew, from the ends that meet.
    const bool isSound = std::all_of(m_joints.begin(), m_joints.end(), [&](const auto& entry) {
        return entry.second >= 0 && entry.second < m_numJoints;
    });
    if (!isSound || m_numJoints < 0 || m_numJoints > kMaxJoints) {
        m_joints.clear();
        m_numJoints = 0;
    }
    Sketch::fieldsReplaced_();
}

// Ends that meet are one joint from then on, so that neighbours follow a curve that is moved.
void VarSketch::updateJoints() {
    struct End {
        int key;
        XYZ point;
    };
    std::vector<End> known, fresh;
    kvo::Set<int> present;
    for (const auto& [tag, id] : getCurveMap()) {
        const auto* element = getDocument()->getElementAs<CurveElem>(id);
        if (!element)
            continue;
        for (int end = 0; end < 2; ++end) {
            const int key = 2 * tag + end;
            present.insert(key);
            (m_joints.count(key) ? known : fresh).push_back({key, element->getCurve()->getEnd(end)});
        }
    }
    for (const auto& [tag, id] : getPointMap())
        if (const auto* point = getDocument()->getElementAs<PointElement>(id)) {
            present.insert(2 * tag);
            (m_joints.count(2 * tag) ? known : fresh).push_back({2 * tag, point->getPosition()});
        }
    if (fresh.empty() && present.size() == m_joints.size())
        return;
    preTouch();
    for (auto at = m_joints.begin(); at != m_joints.end();)
        at = present.count(at->first) ? std::next(at) : m_joints.erase(at);
    for (const End& end : fresh) {
        const auto met = std::find_if(known.begin(), known.end(), [&](const End& other) {
            return vecDist(other.point, end.point) < kJoinDistance;
        });
        const int joint = met == known.end() ? m_numJoints++ : m_joints.find(met->key)->second;
        m_joints.emplace(end.key, joint);
        known.push_back(end);
    }
}

// What was moved from outside keeps its place. A curve that was never solved has none to keep yet: it is only new.
// Lines first keep their place across themselves, so that neighbours which were moved apart meet again.
static void keepMovedPlaces(SketchEquations* equations, const kvo::Set<int>& settledTags,
                            const kvo::Set<Atom>& regenerating) {
    const auto isMoved = [&](const SketchEquations::Curve& curve) {
        const ElementId id = curve.element->getId();
        return regenerating.count(Atom(AtomType::Curve, id)) || regenerating.count(Atom(AtomType::CurveElemEnds, id));
    };
    for (const SketchEquations::Curve& curve : equations->getCurves())
        if (settledTags.count(curve.tag) && isMoved(curve))
            equations->fixLine(curve.tag, curve.element);
    for (const SketchEquations::Curve& curve : equations->getCurves()) {
        if (!settledTags.count(curve.tag))
            continue;
        const ElementId id = curve.element->getId();
        const bool whole = isMoved(curve);
        equations->fixCurve(curve.tag, curve.element, whole || regenerating.count(Atom(AtomType::CurveEnd, id, 0)),
                            whole || regenerating.count(Atom(AtomType::CurveEnd, id, 1)));
    }
    for (const SketchEquations::Point& point : equations->getPoints())
        if (settledTags.count(point.tag) && regenerating.count(point.element->getPointAtom()))
            equations->fixJoint(equations->jointOf(point.tag, 0), point.element->getPosition());
}

Err VarSketch::placeCurves(const kvo::Set<Atom>& regenerating) {
    followPlane();
    updateJoints();
    SketchEquations equations(*this, m_joints, m_numJoints);
    keepMovedPlaces(&equations, m_settledTags, regenerating);
    equations.keepDirections();
    kvo::Set<ElementId> contradicting;
    for (int firmness = Held; firmness < NumFirmness; ++firmness)
        for (const LinearConstraint* dimension : equations.getDimensions())
            if (equations.addDimension(dimension, static_cast<Firmness>(firmness)))
                contradicting.insert(dimension->getId());
    equations.keepPositions();

    if (!contradicting.empty())
        postContradiction(getDocument(), contradicting);

    // A line without length would have no direction to come back from.
    const auto getSolvedEnd = [&](const SketchEquations::Curve& curve, int end) {
        return equations.getSolvedPoint(equations.jointOf(curve.tag, end));
    };
    for (const SketchEquations::Curve& curve : equations.getCurves())
        if (asKindOf<GLine>(curve.element->getCurve()) &&
            vecDist(getSolvedEnd(curve, 0), getSolvedEnd(curve, 1)) < kJoinDistance) {
            Owner<FailureMessage> message(new FailureMessage(KernovaFailures::SketchLineVanishes));
            message->setMessageStrings(AString::format("%d", getId().getInt()));
            message->setRefsToShow({getId(), curve.element->getId()});
            getDocument()->postError(std::move(message));
            return Err_Success;
        }

    std::optional<XYZ> shift;  // of all curves together
    bool isShifted = getSketchPlane() != nullptr;
    for (const SketchEquations::Curve& curve : equations.getCurves()) {
        const XYZ ends[2] = {getSolvedEnd(curve, 0), getSolvedEnd(curve, 1)};
        const GCurve* now = curve.element->getCurve();
        for (const int end : {0, 1}) {
            const XYZ way = ends[end] - now->getEnd(end);
            isShifted = isShifted && vecAlmostEqual(way, shift.value_or(way), kVecTolerance);
            shift = way;
        }
        if (vecDist(ends[0], now->getEnd(0)) > kVecTolerance || vecDist(ends[1], now->getEnd(1)) > kVecTolerance)
            getDocument()
                ->getElementAs<CurveElem>(curve.element->getId())
                ->placeBySketch(moveCurveToEnds(now, ends, getNorm()));
        settle(curve.tag);
    }
    for (const SketchEquations::Point& point : equations.getPoints()) {
        const XYZ position = equations.getSolvedPoint(equations.jointOf(point.tag, 0));
        if (vecDist(position, point.element->getPosition()) > kVecTolerance)
            getDocument()->getElementAs<PointElement>(point.element->getId())->placeBySketch(position);
        settle(point.tag);
    }
    if (isShifted && shift && !vecAlmostEqual(*shift, XYZ(), kVecTolerance))
        noteMotion(Trf::translation(*shift));
    return Err_Success;
}

void VarSketch::settle(int tag) {
    if (m_settledTags.count(tag))
        return;
    preTouch();
    m_settledTags.insert(tag);
}

void VarSketch::addPlacementParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    Sketch::addPlacementParents(doc, parents);
    for (ElementId id : getDimIds()) {
        parents->push_back(Dimension::valueAtom(id));
        const auto* dimension = doc->getElementAs<Dimension>(id);
        if (!dimension)
            continue;
        ElementEvaluator evaluator(dimension);
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            if (gref && getTagOfCurveElement(gref->getElementId()) < 0)
                ref->addRefAtoms(parents, doc);
        }
    }
}

// ---- Automatic dimensions -------------------------------------------------------------------------------------------

// What came or went since the curves were last placed has freedoms that nobody has measured.
bool VarSketch::needsAutodim(const ADocument* doc) const {
    return (m_needsAutodim && !DLLAccess_Replico::getInstance().isCopyInArray(this)) ||
           doc->getRegenStepRepository()->isAtomTouched(getAbsorbedCurvesAtom(getId()), doc);
}

void VarSketch::markForAutodim(ADocument*, bool) {
    if (m_needsAutodim)
        return;
    preTouch();
    m_needsAutodim = true;
}

void VarSketch::acceptAutodim() {
    if (!m_needsAutodim)
        return;
    preTouch();
    m_needsAutodim = false;
}

namespace {
// The nearest plane or wall face that a position along a direction can be measured from.
struct AutodimTarget {
    GeomRef ref;
    double position;
    bool isLabeled = false;  // a parameter moves it
};

// The planes that parameters move.
kvo::Set<ElementId> findLabeledPlanes(ADocument* doc, const FamilyBase* family) {
    kvo::Set<ElementId> planes;
    for (const ElementId paramId : family->getDefaultParams()->listFamParams(true, true))
        for (const ElementId id : LabelIndex::get(doc)->find(paramId)) {
            const auto* dimension = doc->getElementAs<LinearConstraint>(id);
            ElementEvaluator evaluator(dimension);
            for (int i = 0; dimension && i < dimension->getNumWitnessRefs(evaluator); ++i)
                if (const GeomRef* ref = dimension->getWitnessRef(evaluator, i)->getDefiningGeomRef();
                    ref && doc->getElementAs<RefPlane>(ref->getElementId()))
                    planes.insert(ref->getElementId());
        }
    return planes;
}

std::vector<AutodimTarget> findTargets(ADocument* doc, const FamilyBase* family, const kvo::Set<ElementId>& labeled,
                                       const XYZ& dir, const XYZ& normal) {
    Arr<GeomRef> refs;
    for (ElementId id : doc->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (const auto* plane = doc->getElementAs<RefPlane>(id); plane->getFamilyId() == family->getId())
            refs.push_back(plane->getGeomRef());
    family->getRefsForAutodim(*doc, &refs);
    std::vector<AutodimTarget> targets;
    for (const GeomRef& ref : refs) {
        double position = 0.0;
        if (!leansTowards(doc, ref, normal) &&
            getPositionAlongDir(doc, GeomSegInPlaneRef(ref), dir, normal, &position) == Err_Success)
            targets.push_back({ref, position, labeled.count(ref.getElementId()) != 0});
    }
    return targets;
}

// Of two at one place the one that a parameter moves.
const AutodimTarget& findNearest(const std::vector<AutodimTarget>& targets, double position) {
    const auto distance = [&](const AutodimTarget& target) { return std::abs(target.position - position); };
    return *std::min_element(targets.begin(), targets.end(), [&](const AutodimTarget& a, const AutodimTarget& b) {
        return almostEqual(distance(a), distance(b)) ? a.isLabeled && !b.isLabeled : distance(a) < distance(b);
    });
}

// Whether a parameter has come to move another plane at the place from which the dimension measures.
bool isOutdone(const LinearConstraint& weak, const std::vector<AutodimTarget>& targets) {
    ElementEvaluator evaluator(&weak);
    const GeomRef* ref = weak.getWitnessRef(evaluator, 0)->getDefiningGeomRef();
    const auto own = std::find_if(targets.begin(), targets.end(), [&](const AutodimTarget& target) {
        return ref && target.ref.getElementId() == ref->getElementId();
    });
    return own != targets.end() && !own->isLabeled &&
           std::any_of(targets.begin(), targets.end(), [&](const AutodimTarget& target) {
               return target.isLabeled && almostEqual(target.position, own->position);
           });
}
}  // namespace

Err VarSketch::updateAutodim(ADocument* doc, bool, bool, bool) {
    const FamilyBase* family = getFamilyOf(this);
    if (!family)
        return Err_Success;
    // A copy is held by what it follows, not by the planes nearby. Some day it may stand alone.
    if (DLLAccess_Replico::getInstance().isCopyInArray(this)) {
        markForAutodim(doc, false);
        return Err_Success;
    }
    if (isTooLargeForAutodim(nullptr)) {
        acceptAutodim();
        return Err_Success;
    }
    updateJoints();
    SketchEquations equations(*this, m_joints, m_numJoints);
    equations.keepDirections();
    for (Firmness firmness : {Held, Free})
        for (const LinearConstraint* dimension : equations.getDimensions())
            if (!dimension->isWeak())
                equations.addDimension(dimension, firmness);

    const kvo::Set<ElementId> labeled = findLabeledPlanes(doc, family);
    std::vector<AutodimTarget> targetsOf[2];
    for (int axis = 0; axis < 2; ++axis)
        targetsOf[axis] = findTargets(doc, family, labeled, equations.getAxis(axis), getNorm());

    // Weak dimensions stay while they still measure something of their own.
    Arr<ElementId> redundant;
    for (const LinearConstraint* dimension : equations.getDimensions())
        if (dimension->isWeak() &&
            (isOutdone(*dimension, targetsOf[vecsAreParallel(dimension->getDimDir(), equations.getAxis(1)) != 0]) ||
             !equations.addIfIndependent(dimension)))
            redundant.push_back(dimension->getId());

    for (int axis = 0; axis < 2; ++axis) {
        const XYZ dir = equations.getAxis(axis);
        const std::vector<AutodimTarget>& targets = targetsOf[axis];
        if (targets.empty())
            continue;
        std::vector<SketchEquations::Curve> curves = equations.getCurves();
        // Sides across the direction come first, each as a whole: a constraint on a side from outside holds that, not
        // an end of the line that it meets.
        std::stable_partition(curves.begin(), curves.end(), [&](const SketchEquations::Curve& curve) {
            return equations.isAcross(curve.element, dir);
        });
        for (const SketchEquations::Curve& curve : curves)
            for (int end = 0; end < 2; ++end) {
                const Row row = equations.along(equations.jointOf(curve.tag, end), dir);
                const double position = vecDot(curve.element->getCurve()->getEnd(end), dir);
                if (equations.system().add(row, position) != SketchSystem::Outcome::Added)
                    continue;
                const AutodimTarget& target = findNearest(targets, position);
                GeomRef ref = curve.element->getWholeElementGeomRef();
                if (!equations.isAcross(curve.element, dir))
                    ref.setSubTag(end);
                LinearConstraint* weak = LinearConstraint::create(doc, {target.ref, ref}, dir, getNorm(), getId());
                if (!weak)
                    return Err_Failure;
                weak->setWeak(true);
            }
    }
    if (!redundant.empty())
        doc->deleteElementsAndChildren(redundant);
    acceptAutodim();
    return Err_Success;
}
