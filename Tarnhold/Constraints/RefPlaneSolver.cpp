// Finds positions of the reference planes that satisfy the dimensions between them. The unknowns are the planes'
// offsets along their normals. Rows are added one by one. Each is solved for one plane, and dropped if it follows from
// earlier ones. The order is: fixed planes, constraints, dimensions that only measure, and finally a row for each plane
// to stay in place. So earlier rows take precedence, and in the end there are as many rows as planes. A dropped
// constraint is redundant if it is satisfied anyway; otherwise it contradicts the others. Most rows contain two planes,
// so the cost grows with the number of rows. Angles are not part of the system: each one determines the rotation of a
// whole group.
#include "Constraints/FamilyDocumentSteps.h"

#include "Constraints/RefPlaneConstraints.h"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/CommitRounds.h"

#include <cmath>
#include <map>
#include <set>
#include <vector>

#define A_SOURCE "Elem\\FamRegen"

namespace {

constexpr XYZ Orientation(1.23, 2.34, 3.45);
DebugModes::DebugMode s_dump("FamRegenDumpRefPlanes", 5, "Print how the reference planes of a family are moved.");

double getDatumPlaneOffset(const DatumPlane& plane) {
    Plane geometry;
    plane.getDatumPlane(&geometry, nullptr, nullptr);
    const double offset = vecDot(geometry.getNorm(), geometry.getOrigin());
    return isOrientedAgainst(geometry.getNorm()) ? -offset : offset;
}

struct Rotation {
    XYZ axis;
    XYZ point;
    double angle;
    ElementId rotatedPlane;
    ElementId centrePlanes[2];  // the planes through the centre of the arc
    ElementId dimension;
};

// An equation between planes.
struct PlaneRow {
    Arr<std::pair<int, double>> terms;  // column and coefficient
    double rhs;
    ElementId label{};  // the parameter that determines the right-hand side
};

// Planes connected by linear dimensions.
struct PlaneGroup {
    // Index of a row in `solved`, and the factor with which it was subtracted.
    using Shares = std::vector<std::pair<int, double>>;
    // A row, solved for one plane that doesn't occur in later rows.
    struct Solved {
        int pivot;
        std::vector<std::pair<int, double>> terms;  // without the pivot, whose coefficient is 1
        double rhs;
        double scale;  // divisor of the row, applied after subtracting the others
        Shares takenOff;
        ElementId label;
    };
    std::vector<Solved> solved;
    kvo::Map<int, int> byPivot;  // index in `solved`
    size_t numPlanes = 0;
};

class RefPlaneSolver {
public:
    RefPlaneSolver(Family* family, const RefPlaneSolveInput& input)
        : m_family(*family), m_input(input), m_doc(family->getDocument()), m_classes(0) {}

    int solve(kvo::Set<ElementId>* dimsToUnlock, kvo::Set<ElementId>* elemsToShow);
    int test(ElementId dimensionId);
    PlaneTrial tryValues(const FamilyParams& values, const kvo::Set<ElementId>& later);

private:
    void printInput() const;
    void collectPlanesAndDimensions();
    void addFixedPlaneRows(const kvo::Set<ElementId>& ids);
    void classifyDimensions();
    void classifyLinear(const LinearConstraint& dimension);
    void formGroups();
    struct Rest {
        std::map<int, double> terms;
        double rhs;
        PlaneGroup::Shares takenOff;
    };
    static Rest takeOffKnown(const PlaneRow& row, const PlaneGroup& group);
    Err extendBasis(const PlaneRow& row);
    void addLabelsBehind(const PlaneRow& row, kvo::Set<ElementId>* labels);
    void solveGroups();
    void computeRotations();
    void computeDependentRotations();
    void followBasePlanes();
    bool isTiedToOthers(ElementId id) const;
    bool canMoveWithOthers(ElementId id) const;
    bool isBetterToTurn(ElementId id, bool isAlongAxis, ElementId other, bool isOtherAlongAxis) const;
    void computeRotation(const AngularDim& dimension, bool besideFixedOnly);
    std::pair<ElementId, ElementId> findHinge(const AngularDim& dimension, const XYZ& x, ElementId base);
    XYZ findAxis(const AngularDim& dimension, ElementEvaluator& evaluator, int segment) const;
    int chooseRotatedSide(const AngularDim& dimension, ElementEvaluator& evaluator, int segment, const XYZ& x,
                          const XYZ& y, XYZ (&directions)[2], ElementId* planeId, bool* otherIsFixed) const;
    struct Dropped {
        PlaneRow row;
        ElementId dimension, planes[2];
    };
    enum class Segments { All, Held, Measuring };
    // The references at both ends of a dimension segment.
    struct SegmentEnds {
        int columns[2] = {-1, -1};  // -1: not a plane to be solved
        ElementId ids[2];
        bool areKnown[2] = {};

        bool canHaveRow() const {
            return columns[0] >= 0 ? columns[1] >= 0 || areKnown[1] : columns[1] >= 0 && areKnown[0];
        }
    };
    SegmentEnds findEnds(const LinearConstraint& dimension, ElementEvaluator& evaluator, int segment) const;
    void addDimensionRows(const LinearConstraint& dimension, Segments which);
    bool findEqualValue(const LinearConstraint& dimension, ElementEvaluator& evaluator, double* value) const;
    void addDimRefTerm(const LinearConstraint& dimension, ElementEvaluator& evaluator, int reference, int column,
                       double coefficient);
    void takeRow(const LinearConstraint& dimension, bool isConstraining, const Arr<ElementId>& planes);
    double getValue(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const;
    bool isHeld(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const;
    bool isContradicted(const Dropped& dropped) const;
    void reportContradictions();
    void addStayRows();
    void recordMoves();
    bool getSolvedPlane(ElementId id, Plane* plane) const;
    bool findPivot(const Rotation& rotation, XYZ* pivot) const;
    void applyRotation(const Rotation& rotation, double* delta, Trf* trf) const;
    void noteHinge(const Rotation& rotation) const;
    void moveCentre(const Rotation& rotation) const;
    void printMatrix() const;

    int columnOf(ElementId id) const {
        auto found = m_columns.find(id);
        return found == m_columns.end() ? -1 : found->second;
    }
    const DatumPlane* getPlane(ElementId id) const { return m_doc->getElementAs<DatumPlane>(id); }
    bool definesOrigin(ElementId id) const {
        const auto* plane = m_doc->getElementAs<RefPlane>(id);
        return plane && plane->definesOrigin();
    }
    bool isKnownRef(const Dimension& dimension, int reference) const {
        return m_input.parentRefs.count({dimension.getId(), reference}) != 0;
    }
    PlaneGroup& groupOf(int column) { return m_groups[m_classes.findRoot(column)]; }

    Family& m_family;
    const RefPlaneSolveInput& m_input;
    ADocument* m_doc;
    const FamilyParams* m_triedValues = nullptr;  // used instead of the current label values
    kvo::Map<ElementId, int> m_columns;           // the planes to be solved
    kvo::Set<ElementId> m_levels;
    Arr<const Dimension*> m_dimensions;
    Arr<const LinearConstraint*> m_constraining, m_others;
    kvo::Set<ElementId> m_heldAsWhole;  // dimensions that were changed: none of their segments may be ignored
    Arr<const AngularDim*> m_angular;
    kvo::Set<ElementId> m_angledPlanes;              // with an angular dimension
    EquivalenceRelationTracker m_classes;            // planes connected by linear dimensions
    Arr<bool> m_anchored;                            // by class: connected to something fixed
    kvo::Map<int, Rotation> m_rotations;             // by class
    kvo::Set<std::pair<ElementId, int>> m_turnedBy;  // angle segments that rotate one of their planes
    kvo::Set<ElementId> m_driven;
    std::vector<PlaneGroup> m_groups;  // by class
    Arr<Dropped> m_dropped;            // constraints that follow from others
    Arr<PlaneRow> m_rows, m_testRows;
    Arr<double> m_positions;
    ElementId m_testDim;
    bool m_isOwnDocument = false;
    bool m_lenient = false;
    int m_status = 0;
    kvo::Set<ElementId>* m_dimsToUnlock = nullptr;
    kvo::Set<ElementId>* m_elemsToShow = nullptr;
};

int RefPlaneSolver::solve(kvo::Set<ElementId>* dimsToUnlock, kvo::Set<ElementId>* elemsToShow) {
    m_dimsToUnlock = dimsToUnlock;
    m_elemsToShow = elemsToShow;
    if (s_dump)
        printInput();
    collectPlanesAndDimensions();
    for (const auto& [id, column] : m_columns)
        m_family.getAndClearDatumPlaneOffset(id, nullptr, nullptr, true);  // left over from an aborted regeneration
    classifyDimensions();
    computeRotations();
    for (const LinearConstraint* dimension : m_constraining)
        addDimensionRows(*dimension, Segments::Held);
    for (const LinearConstraint* dimension : m_constraining)
        addDimensionRows(*dimension, Segments::Measuring);
    for (const LinearConstraint* dimension : m_others)
        addDimensionRows(*dimension, Segments::All);
    addStayRows();
    recordMoves();
    if (s_dump) {
        dbgOut(false, true).printf("==== updateDatumPlanePositions status = %d\n", m_status);
        dbgOut(false, true).Flush();
    }
    return m_status;
}

int RefPlaneSolver::test(ElementId dimensionId) {
    m_testDim = dimensionId;
    collectPlanesAndDimensions();
    classifyDimensions();
    for (const LinearConstraint* dimension : m_constraining)
        addDimensionRows(*dimension, Segments::Held);
    for (const LinearConstraint* dimension : m_others) {
        if (dimension->getId() == dimensionId)
            addDimensionRows(*dimension, Segments::All);
    }
    for (const PlaneRow& row : m_testRows) {
        if (extendBasis(row))
            return 1;
    }
    return 0;
}

PlaneTrial RefPlaneSolver::tryValues(const FamilyParams& values, const kvo::Set<ElementId>& later) {
    m_triedValues = &values;
    collectPlanesAndDimensions();
    classifyDimensions();
    for (const bool isLater : {false, true})
        for (const LinearConstraint* dimension : m_constraining)
            if ((later.count(dimension->getId()) != 0) == isLater)
                addDimensionRows(*dimension, Segments::Held);
    addStayRows();
    solveGroups();
    PlaneTrial trial;
    trial.isAnyRepeated = !m_dropped.empty();
    for (const Dropped& dropped : m_dropped) {
        addLabelsBehind(dropped.row, &trial.labelsBehind);
        if (isContradicted(dropped))
            trial.contradicting.insert(dropped.dimension);
    }
    return trial;
}

// ---- Planes and dimensions ----------------------------------------------------------------------------------------

void RefPlaneSolver::printInput() const {
    ADumpContext& out = dbgOut(false, true);
    out.printf("==== updateDatumPlanePositions of family %d\nfixedRefPlanes:", m_family.getId().getInt());
    for (ElementId id : m_input.fixedRefPlanes)
        out.printf(" %d,", id.getInt());
    out.printf("\nconstrDimIds:");
    for (ElementId id : m_input.constrDimIds)
        out.printf(" %d,", id.getInt());
    out.printf("\nparentRefs:");
    for (const auto& [id, reference] : m_input.parentRefs)
        out.printf(" (%d, %d),", id.getInt(), reference);
    out.printf("\n");
}

void RefPlaneSolver::collectPlanesAndDimensions() {
    const bool isOwnerOfHost = m_doc->getOwnerFamilyId() == m_family.getId() && !m_doc->isContentDocument();
    const bool takesLevels =
        m_family.isNew2010() || isOwnerOfHost || m_family.hasBeenLoadedAfter(FamilyVersionKey::LevelsAsPlanes);
    for (const Element* element : getPlanesAndTies(m_family)) {
        const ElementId id = element->getId();
        const bool isLevel = asKindOf<Level>(element) != nullptr;
        if (asKindOf<RefPlane>(element) || (isLevel && takesLevels)) {
            const int column = static_cast<int>(m_columns.size());
            m_columns[id] = column;
            if (isLevel)
                m_levels.insert(id);
        } else if (const auto* dimension = asKindOf<DimWithSegRefs>(element); dimension && !dimension->isRefDim()) {
            m_dimensions.append(dimension);
        }
    }
    const int numPlanes = static_cast<int>(m_columns.size());
    m_classes = EquivalenceRelationTracker(numPlanes);
    m_anchored.resize(numPlanes, false);
    addFixedPlaneRows(m_input.fixedRefPlanes);
    if (!m_family.isNew2010())
        addFixedPlaneRows(m_levels);
}

void RefPlaneSolver::addFixedPlaneRows(const kvo::Set<ElementId>& ids) {
    for (ElementId id : ids) {
        const int column = columnOf(id);
        if (column < 0)
            continue;  // not solved here
        m_rows.append({{{column, 1.0}}, getDatumPlaneOffset(*getPlane(id))});
    }
}

void RefPlaneSolver::classifyDimensions() {
    const FamRegenLeniency::Enum leniency = m_family.getRegenLeniency();
    m_isOwnDocument = m_doc->getOwnerFamilyId() == m_family.getId() && m_doc->getMainDocument() == m_doc;
    m_lenient = leniency == FamRegenLeniency::Lenient || (leniency == FamRegenLeniency::Default && !m_isOwnDocument);
    m_family.getDrivenDimSet(&m_driven);
    for (const Dimension* dimension : m_dimensions) {
        if (const auto* linear = asKindOf<LinearConstraint>(dimension)) {
            classifyLinear(*linear);
        } else if (const auto* angular = asKindOf<AngularDim>(dimension)) {
            m_angular.append(angular);
            ElementEvaluator evaluator(angular);
            for (int r = 0; r < angular->getNumWitnessRefs(evaluator); ++r)
                m_angledPlanes.insert(WitnessRefOp::getWitnessRef<AngularDim>(evaluator, *angular, r)->getElementId());
        }
    }
    for (int column = 0; column < m_anchored.size(); ++column) {
        if (m_anchored[column])
            m_anchored[m_classes.findRoot(column)] = true;
    }
    formGroups();
}

void RefPlaneSolver::formGroups() {
    m_groups.resize(m_columns.size());
    for (const auto& [id, column] : m_columns)
        ++groupOf(column).numPlanes;
    for (const PlaneRow& row : m_rows)
        extendBasis(row);
}

// Rows don't contain planes for which earlier rows were solved, so each substitution only adds later ones.
RefPlaneSolver::Rest RefPlaneSolver::takeOffKnown(const PlaneRow& row, const PlaneGroup& group) {
    Rest rest{{}, row.rhs, {}};
    for (const auto& [column, coefficient] : row.terms)
        rest.terms[column] += coefficient;
    std::set<int> places;
    const auto note = [&](int column) {
        if (auto found = group.byPivot.find(column); found != group.byPivot.end())
            places.insert(found->second);
    };
    for (const auto& [column, coefficient] : rest.terms)
        note(column);
    while (!places.empty()) {
        const int place = *places.begin();
        const PlaneGroup::Solved& known = group.solved[place];
        places.erase(places.begin());
        const double factor = rest.terms[known.pivot];
        rest.terms.erase(known.pivot);
        if (factor == 0.0)
            continue;
        rest.rhs -= factor * known.rhs;
        rest.takenOff.push_back({place, factor});
        for (const auto& [column, coefficient] : known.terms) {
            rest.terms[column] -= factor * coefficient;
            note(column);
        }
    }
    return rest;
}

// Err_Dependent if the row follows from earlier ones.
Err RefPlaneSolver::extendBasis(const PlaneRow& row) {
    if (row.terms.empty())
        return Err_Dependent;
    PlaneGroup& group = groupOf(row.terms[0].first);
    if (group.solved.size() == group.numPlanes)
        return Err_Dependent;  // all planes are determined
    Rest rest = takeOffKnown(row, group);
    int pivot = -1;
    double largest = kVecTolerance;
    for (const auto& [column, coefficient] : rest.terms)
        if (std::fabs(coefficient) > largest) {
            largest = std::fabs(coefficient);
            pivot = column;
        }
    if (pivot < 0)
        return Err_Dependent;
    const double scale = rest.terms[pivot];
    PlaneGroup::Solved solved{pivot, {}, rest.rhs / scale, scale, std::move(rest.takenOff), row.label};
    for (const auto& [column, coefficient] : rest.terms)
        if (column != pivot && std::fabs(coefficient) > 1e-14)
            solved.terms.push_back({column, coefficient / scale});
    group.byPivot[pivot] = static_cast<int>(group.solved.size());
    group.solved.push_back(std::move(solved));
    return Err_Success;
}

// Collects the labels of a dependent row and of all rows that it is a combination of.
void RefPlaneSolver::addLabelsBehind(const PlaneRow& row, kvo::Set<ElementId>* labels) {
    const PlaneGroup& group = groupOf(row.terms[0].first);
    std::vector<double> shares(group.solved.size());
    for (const auto& [place, factor] : takeOffKnown(row, group).takenOff)
        shares[place] = factor;
    labels->insert(row.label);
    for (size_t place = shares.size(); place-- > 0;) {
        const PlaneGroup::Solved& solved = group.solved[place];
        const double share = shares[place] / solved.scale;
        if (std::fabs(share) < 1e-9)
            continue;
        labels->insert(solved.label);
        for (const auto& [earlier, factor] : solved.takenOff)
            shares[earlier] -= share * factor;
    }
}

void RefPlaneSolver::classifyLinear(const LinearConstraint& dimension) {
    ElementEvaluator evaluator(&dimension);
    bool isConstraining = false;
    for (int s = 0; s < dimension.getNumSegs(evaluator) && !isConstraining; ++s)
        isConstraining = isHeld(dimension, evaluator, s);
    if (!isConstraining && m_input.constrDimIds.count(dimension.getId())) {
        isConstraining = m_lenient = true;
        m_heldAsWhole.insert(dimension.getId());
    }

    int first = -1;
    bool touchesAnchor = false;
    for (int r = 0; r < dimension.getNumWitnessRefs(evaluator); ++r) {
        const ElementId id = WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, dimension, r)->getElementId();
        const int column = columnOf(id);
        if (column < 0) {
            touchesAnchor = touchesAnchor || isKnownRef(dimension, r);
            continue;
        }
        if (first < 0)
            first = column;
        else
            m_classes.unionNodes(first, column, 0.0);
        touchesAnchor = touchesAnchor || m_input.fixedRefPlanes.count(id);
    }
    if (touchesAnchor && first >= 0)
        m_anchored[first] = true;
    (isConstraining ? m_constraining : m_others).append(&dimension);
}

// ---- Angles -------------------------------------------------------------------------------------------------------

// A rotated plane counts as fixed for the angles that depend on it, so each pass reaches one plane further.
void RefPlaneSolver::computeDependentRotations() {
    size_t numBefore = 0;
    do {
        numBefore = m_rotations.size();
        for (const AngularDim* dimension : m_angular)
            computeRotation(*dimension, true);
    } while (m_rotations.size() != numBefore);
}

void RefPlaneSolver::computeRotations() {
    computeDependentRotations();
    for (const AngularDim* dimension : m_angular) {
        const size_t numBefore = m_rotations.size();
        computeRotation(*dimension, false);
        if (m_rotations.size() != numBefore)
            computeDependentRotations();
    }
    followBasePlanes();
}

// At an angle of 0, a plane coincides with the other one, and there may be no other constraint that makes it follow.
void RefPlaneSolver::followBasePlanes() {
    for (const AngularDim* dimension : m_angular) {
        ElementEvaluator evaluator(dimension);
        const int numRefs = dimension->getNumWitnessRefs(evaluator);
        for (int s = 0; s < dimension->getNumSegs(evaluator); ++s) {
            ElementId ids[2];
            for (int k = 0; k < 2; ++k)
                ids[k] =
                    WitnessRefOp::getWitnessRef<AngularDim>(evaluator, *dimension, (s + k) % numRefs)->getElementId();
            if (!isHeld(*dimension, evaluator, s) || m_turnedBy.count({dimension->getId(), s}) ||
                columnOf(ids[0]) < 0 || columnOf(ids[1]) < 0 ||
                !vecsAreParallel(getPlane(ids[0])->getNrmVec(), getPlane(ids[1])->getNrmVec()))
                continue;
            const int free = canMoveWithOthers(ids[1]) ? 1 : canMoveWithOthers(ids[0]) ? 0 : -1;
            if (free >= 0)
                m_rotations.emplace(m_classes.findRoot(columnOf(ids[free])),
                                    Rotation{dimension->getDimPlaneNormal(),
                                             dimension->getDimArc()->getCenter(),
                                             0.0,
                                             ids[free],
                                             {ids[1 - free], ElementId()},
                                             dimension->getId()});
        }
    }
}

// By distances, not angles.
bool RefPlaneSolver::isTiedToOthers(ElementId id) const {
    const int root = const_cast<EquivalenceRelationTracker&>(m_classes).findRoot(columnOf(id));
    return m_groups[root].numPlanes > 1 || m_anchored[root];
}

bool RefPlaneSolver::canMoveWithOthers(ElementId id) const {
    return !isTiedToOthers(id) && !m_input.fixedRefPlanes.count(id) && !definesOrigin(id);
}

void RefPlaneSolver::computeRotation(const AngularDim& dimension, bool besideFixedOnly) {
    ElementEvaluator evaluator(&dimension);
    const int numSegs = dimension.getNumSegs(evaluator);
    if (numSegs == 0 || dimension.isSegAmongEquals(evaluator, 0))
        return;
    const XYZ normal = dimension.getDimPlaneNormal();
    const XYZ centre = dimension.getDimArc()->getCenter();
    for (int s = 0; s < numSegs; ++s) {
        XYZ directions[2];
        ElementId planeId;
        bool otherIsFixed = false;
        const XYZ x = findAxis(dimension, evaluator, s), y = vecCross(normal, x);
        const int side = chooseRotatedSide(dimension, evaluator, s, x, y, directions, &planeId, &otherIsFixed);
        if (side < 0 || (besideFixedOnly && !otherIsFixed) || m_turnedBy.count({dimension.getId(), s}))
            continue;
        const XYZ planeNormal = getPlane(planeId)->getNrmVec();
        const bool isAlongAxis = vecsAreParallel(planeNormal, x) || vecsAreParallel(planeNormal, y);
        double angle = dimension.getSegValue(evaluator, s) - vecAngle(directions[0], directions[1], normal);
        if (isAlongAxis && !otherIsFixed && almostEqual(angle, 0.0) && !canMoveWithOthers(planeId))
            continue;
        if (side == 0)
            angle = -angle;
        const ElementId base = WitnessRefOp::getWitnessRef<AngularDim>(
                                   evaluator, dimension, (s + 1 - side) % dimension.getNumWitnessRefs(evaluator))
                                   ->getElementId();
        const auto [first, second] = findHinge(dimension, x, base);
        const Rotation rotation{normal, centre, angle, planeId, {first, second}, dimension.getId()};
        if (m_rotations.emplace(m_classes.findRoot(columnOf(planeId)), rotation).second)
            m_turnedBy.insert({dimension.getId(), s});
    }
}

// The planes on which the dimension has its centre. A plane that coincides with its base rotates about it, wherever the
// base moves. Others may coincide by chance, above all those that rotate themselves.
std::pair<ElementId, ElementId> RefPlaneSolver::findHinge(const AngularDim& dimension, const XYZ& x, ElementId base) {
    const XYZ normal = dimension.getDimPlaneNormal(), centre = dimension.getDimArc()->getCenter();
    const FormerElements former = CommitRounds::getFormerElements(*m_doc);
    // Planes that were moved from outside have left the centre already.
    const auto isThroughCentre = [&](ElementId id) {
        const auto* before =
            m_input.fixedRefPlanes.count(id) ? asKindOf<const DatumPlane>(findFormer(former, *m_doc, id)) : nullptr;
        for (const DatumPlane* datum : {getPlane(id), before})
            if (Plane plane; datum && datum->getDatumPlane(&plane, nullptr, nullptr) == Err_Success &&
                             almostEqual(plane.signedDistance(centre), 0.0))
                return true;
        return false;
    };
    const int column = columnOf(base);
    const auto turned = column < 0 ? m_rotations.end() : m_rotations.find(m_classes.findRoot(column));
    const bool isBaseTurned = turned != m_rotations.end() && turned->second.rotatedPlane == base;
    const auto getRank = [&](ElementId id) {
        if (id == base && !isBaseTurned)
            return 3;
        if (m_angledPlanes.count(id) && canMoveWithOthers(id))
            return 0;
        return definesOrigin(id) == definesOrigin(base) ? 2 : 1;
    };
    const auto findAcross = [&](const XYZ& direction) {
        const auto isPossible = [&](ElementId id) {
            return columnOf(id) >= 0 && isThroughCentre(id) && vecsAreParallel(getPlane(id)->getNrmVec(), direction);
        };
        const Arr<ElementId>& known = dimension.getHingePlanes();
        if (const auto at = std::find_if(known.begin(), known.end(), isPossible); at != known.end())
            return *at;
        ElementId found;
        for (const auto& [id, at] : m_columns)
            if (isPossible(id) && (!found.isValid() || getRank(id) >= getRank(found)))
                found = id;
        return found;
    };
    // The joint of two arms is on planes along the axes, even if both arms are slanted.
    if (const int axis = vecGetBaseIndex(normal); axis >= 0 && vecGetBaseIndex(x) < 0) {
        const std::pair joint(findAcross(vecGetBasis((axis + 1) % 3)), findAcross(vecGetBasis((axis + 2) % 3)));
        if (joint.first.isValid() && joint.second.isValid())
            return joint;
    }
    return {findAcross(x), findAcross(vecCross(normal, x))};
}

// An angle is usually measured from a plane along an axis of the family, which may be its second reference.
XYZ RefPlaneSolver::findAxis(const AngularDim& dimension, ElementEvaluator& evaluator, int segment) const {
    const XYZ normal = dimension.getDimPlaneNormal();
    for (const int end : {0, 1}) {
        const DatumPlane* plane =
            getPlane(WitnessRefOp::getWitnessRef<AngularDim>(evaluator, dimension,
                                                             (segment + end) % dimension.getNumWitnessRefs(evaluator))
                         ->getElementId());
        for (int axis = 0; plane && axis < 3; ++axis)
            if (vecsAreParallel(plane->getNrmVec(), vecGetBasis(axis)))
                return vecCross(plane->getNrmVec(), normal);
    }
    Plane dimPlane;
    dimension.getDimPlane(&dimPlane);
    return dimPlane.getX();
}

bool RefPlaneSolver::isBetterToTurn(ElementId id, bool isAlongAxis, ElementId other, bool isOtherAlongAxis) const {
    if (definesOrigin(id) != definesOrigin(other))
        return definesOrigin(other);
    if (!isAlongAxis || !isOtherAlongAxis)
        return isOtherAlongAxis && !isAlongAxis;
    const bool isTied = isTiedToOthers(id), isOtherTied = isTiedToOthers(other);
    return isTied == isOtherTied ? other < id : isOtherTied;
}

// Decides which of the two planes rotates: the free one if the other is fixed, otherwise one that doesn't define the
// origin, then one that is slanted, then one without distances to others, then the later one.
int RefPlaneSolver::chooseRotatedSide(const AngularDim& dimension, ElementEvaluator& evaluator, int segment,
                                      const XYZ& x, const XYZ& y, XYZ (&directions)[2], ElementId* planeId,
                                      bool* otherIsFixed) const {
    const int numRefs = dimension.getNumWitnessRefs(evaluator);
    const int references[2] = {segment, (segment + 1) % numRefs};
    for (int k = 0; k < 2; ++k)
        dimension.getOrientedRefDir(evaluator, references[k], &directions[k]);
    int chosen = -1;
    bool chosenIsAlongAxis = false;
    for (int k = 0; k < 2; ++k) {
        const ElementId id =
            WitnessRefOp::getWitnessRef<AngularDim>(evaluator, dimension, references[k])->getElementId();
        const int column = columnOf(id);
        if (column < 0 && !isKnownRef(dimension, references[k]))
            break;
        const int root = column < 0 ? -1 : const_cast<EquivalenceRelationTracker&>(m_classes).findRoot(column);
        const auto turned = m_rotations.find(root);
        if (turned != m_rotations.end()) {
            Trf turn;
            turn.setToRotationAtPoint(XYZ(), turned->second.axis, turned->second.angle);
            directions[k] = turn.mapVector(directions[k]);
        }
        if (column < 0 || turned != m_rotations.end() || m_anchored[root] || m_input.fixedRefPlanes.count(id)) {
            *otherIsFixed = true;
            continue;
        }
        const XYZ normal = getPlane(id)->getNrmVec();
        const bool isAlongAxis = vecsAreParallel(normal, x) || vecsAreParallel(normal, y);
        if (!*otherIsFixed && chosen >= 0 && !isBetterToTurn(id, isAlongAxis, *planeId, chosenIsAlongAxis))
            continue;
        chosen = k;
        chosenIsAlongAxis = isAlongAxis;
        *planeId = id;
        if (*otherIsFixed)
            break;
    }
    return chosen;
}

// ---- Rows of dimensions -------------------------------------------------------------------------------------------

// The length of all segments of an equal dimension, if it is determined from outside.
bool RefPlaneSolver::findEqualValue(const LinearConstraint& dimension, ElementEvaluator& evaluator,
                                    double* value) const {
    const int numSegs = dimension.getNumSegs(evaluator);
    int first = -1, last = -1;
    for (int r = 0; r <= numSegs; ++r) {
        if (!isKnownRef(dimension, r))
            continue;
        if (first < 0)
            first = r;
        last = r;
    }
    if (first < last) {
        Plane plane;
        dimension.getDimPlane(&plane);
        const XYZ direction = dimension.getDimDir();
        GLine lines[2];
        const int ends[2] = {first, last};
        bool areFound = true;
        for (int k = 0; k < 2; ++k) {
            const SegInPlaneRef* ref = WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, dimension, ends[k]);
            areFound = !ref->getSegGivenDimDir(plane, direction, m_doc, &lines[k], ElementId()) && areFound;
        }
        if (areFound) {
            *value = vecDot(lines[1].getOrigin() - lines[0].getOrigin(), direction) / (last - first);
            return true;
        }
    }
    bool isKnown = false;
    for (int s = 0; s < numSegs; ++s) {
        double driven = 0.0;
        if (m_family.evalDrivenDimSeg(dimension.getId(), s, &driven, nullptr, nullptr))
            continue;
        *value = driven;
        isKnown = true;
    }
    return isKnown;
}

void RefPlaneSolver::addDimRefTerm(const LinearConstraint& dimension, ElementEvaluator& evaluator, int reference,
                                   int column, double coefficient) {
    if (column >= 0) {
        m_rows.back().terms.append({column, coefficient});
        return;
    }
    Plane plane;
    dimension.getDimPlane(&plane);
    GLine line;
    WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, dimension, reference)
        ->getSegGivenDimDir(plane, dimension.getDimDir(), m_doc, &line, ElementId());
    m_rows.back().rhs -= coefficient * vecDot(dimension.getDimDir(), line.getOrigin());
}

RefPlaneSolver::SegmentEnds RefPlaneSolver::findEnds(const LinearConstraint& dimension, ElementEvaluator& evaluator,
                                                     int segment) const {
    SegmentEnds ends;
    for (int k = 0; k < 2; ++k) {
        ends.ids[k] = WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, dimension, segment + k)->getElementId();
        ends.columns[k] = columnOf(ends.ids[k]);
        ends.areKnown[k] = isKnownRef(dimension, segment + k);
    }
    return ends;
}

void RefPlaneSolver::addDimensionRows(const LinearConstraint& dimension, Segments which) {
    ElementEvaluator evaluator(&dimension);
    const int numSegs = dimension.getNumSegs(evaluator);
    if (numSegs == 0)
        return;
    double equalValue = 0.0;
    const bool isEqualValueKnown =
        dimension.isSegAmongEquals(evaluator, 0) && findEqualValue(dimension, evaluator, &equalValue);
    bool hasRowToKnownRef = false;
    const bool isReversed = isOrientedAgainst(dimension.getDimDir());
    SegmentEnds previous;

    for (int s = 0; s < numSegs; ++s) {
        if (s + 1 >= dimension.getNumWitnessRefs(evaluator)) {
            dbgWarn(__LINE__, A_SOURCE, "Dimension with too few refs", "", "6-11-01");
            continue;
        }
        const SegmentEnds ends = findEnds(dimension, evaluator, s);
        if (!ends.canHaveRow())
            continue;
        auto addDistanceRow = [&](double value, ElementId label = ElementId()) {
            m_rows.append({{}, value, label});
            addDimRefTerm(dimension, evaluator, s, ends.columns[0], -1.0);
            addDimRefTerm(dimension, evaluator, s + 1, ends.columns[1], 1.0);
        };
        bool hasRow = true;
        const bool isEqual = dimension.isSegAmongEquals(evaluator, s);
        if (which != Segments::All && isHeld(dimension, evaluator, s) != (which == Segments::Held))
            continue;
        if (!isEqual) {
            const double value = getValue(dimension, evaluator, s);
            hasRow = value >= -kVecTolerance;
            if (hasRow)
                addDistanceRow(value, dimension.getSegParamId(evaluator, s));
        } else if (isEqualValueKnown) {
            const bool touchesKnown = ends.areKnown[0] || ends.areKnown[1];
            hasRow = !(touchesKnown && hasRowToKnownRef);
            if (hasRow)
                addDistanceRow(equalValue);
            hasRowToKnownRef = hasRowToKnownRef || touchesKnown;
        } else {
            hasRow = s > 0;
            if (hasRow) {  // as long as the previous segment
                addDistanceRow(0.0);
                addDimRefTerm(dimension, evaluator, s - 1, previous.columns[0], 1.0);
                addDimRefTerm(dimension, evaluator, s, previous.columns[1], -1.0);
            }
        }
        if (hasRow) {
            if (isReversed)
                m_rows.back().rhs = -m_rows.back().rhs;
            Arr<ElementId> planes{ends.ids[0], ends.ids[1]};
            for (ElementId id : previous.ids) {
                if (id.isValid())
                    planes.append(id);
            }
            takeRow(dimension, which == Segments::Held, planes);
        }
        if (isEqual)
            previous = ends;
    }
}

// Adds the row unless it follows from earlier ones. Whether such a constraint is redundant or contradictory is decided
// at the end. Positions from outside the family are not a contradiction: the content gives way. Neither are pinned
// planes during a trial, because the user may unpin them.
void RefPlaneSolver::takeRow(const LinearConstraint& dimension, bool isConstraining, const Arr<ElementId>& planes) {
    if (m_driven.count(dimension.getId()))
        dbgWarn(__LINE__, A_SOURCE, "Driven dimension constrains ref planes", "", "10/15/2004", 5);
    const bool touchesFixed =
        std::any_of(planes.begin(), planes.end(), [&](ElementId id) { return m_input.fixedRefPlanes.count(id) != 0; });
    if (dimension.getId() == m_testDim) {
        if (!touchesFixed)
            m_testRows.append(m_rows.back());
        return;
    }
    if (!extendBasis(m_rows.back()))
        return;
    if (isConstraining && ((m_isOwnDocument && !m_triedValues) || !touchesFixed))
        m_dropped.append({m_rows.back(), dimension.getId(), {planes[0], planes[1]}});
    m_rows.pop_back();
}

bool RefPlaneSolver::isContradicted(const Dropped& dropped) const {
    double value = -dropped.row.rhs;
    for (const auto& [column, coefficient] : dropped.row.terms)
        value += coefficient * m_positions[column];
    return std::fabs(value) > 1e-6;
}

void RefPlaneSolver::reportContradictions() {
    for (const Dropped& dropped : m_dropped) {
        if (!isContradicted(dropped))
            continue;
        if (m_dimsToUnlock)
            m_dimsToUnlock->insert(dropped.dimension);
        if (m_elemsToShow)
            m_elemsToShow->insert({dropped.dimension, dropped.planes[0], dropped.planes[1]});
        if (!m_lenient)
            m_status = 1;
    }
}

double RefPlaneSolver::getValue(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const {
    ParamStorage tried;
    const ElementId label = m_triedValues ? dimension.getSegParamId(evaluator, segment) : ElementId();
    return label.isValid() && m_triedValues->getParam_(label, &tried) == Err_Success
               ? tried.getDbl()
               : dimension.getSegValue(evaluator, segment);
}

bool RefPlaneSolver::isHeld(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const {
    return dimension.isSegAmongEquals(evaluator, segment) || dimension.isSegLocked(evaluator, segment) ||
           (dimension.getSegParamId(evaluator, segment).isValid() && dimension.quilletProtoLockedWhenLabeled()) ||
           m_family.isDimSegDriven(dimension.getId(), segment) || m_heldAsWhole.count(dimension.getId());
}

// ---- The solution -------------------------------------------------------------------------------------------------

// Planes that define the origin stay in place first, then the others in the order in which they were drawn.
void RefPlaneSolver::addStayRows() {
    for (const bool atOrigin : {true, false})
        for (const auto& [id, column] : m_columns) {
            if (m_input.fixedRefPlanes.count(id) || definesOrigin(id) != atOrigin)
                continue;
            const PlaneRow row{{{column, 1.0}}, getDatumPlaneOffset(*getPlane(id))};
            if (!extendBasis(row))
                m_rows.append(row);
        }
}

void RefPlaneSolver::solveGroups() {
    m_positions.resize(static_cast<int>(m_columns.size()));
    for (const PlaneGroup& group : m_groups)
        for (auto row = group.solved.rbegin(); row != group.solved.rend(); ++row) {
            double position = row->rhs;
            for (const auto& [column, coefficient] : row->terms)
                position -= coefficient * m_positions[column];
            m_positions[row->pivot] = position;
        }
}

void RefPlaneSolver::printMatrix() const {
    ADumpContext& out = dbgOut(false, true);
    auto printNumbers = [&](const double* numbers, int count) {
        for (int i = 0; i < count; ++i)
            out.printf(" %.6g,", numbers[i]);
        out.printf("\n");
    };
    Arr<double> rhs;
    out.printf("matrix[%d][%d]\n", m_rows.size(), m_positions.size());
    for (const PlaneRow& row : m_rows) {
        Arr<double> coefficients(m_positions.size());
        for (const auto& [column, coefficient] : row.terms)
            coefficients[column] += coefficient;
        printNumbers(coefficients.data(), coefficients.size());
        rhs.append(row.rhs);
    }
    out.printf("rhs[%d]\n", rhs.size());
    printNumbers(rhs.data(), rhs.size());
    out.printf("positions[%d]\n", m_positions.size());
    printNumbers(m_positions.data(), m_positions.size());
}

void RefPlaneSolver::recordMoves() {
    if (m_columns.empty())
        return;
    solveGroups();
    if (s_dump)
        printMatrix();
    reportContradictions();
    for (const auto& [id, column] : m_columns) {
        double delta = m_positions[column] - getDatumPlaneOffset(*getPlane(id));
        Trf trf;
        auto rotation = m_rotations.find(m_classes.findRoot(column));
        if (rotation != m_rotations.end())
            applyRotation(rotation->second, &delta, &trf);
        const bool isTurned = !trf.isIdentity(kVecTolerance);
        if (std::fabs(delta) <= kVecTolerance && !isTurned)
            continue;
        m_family.addDatumPlaneOffset(id, delta, trf);
        if (!s_dump)
            continue;
        ADumpContext& out = dbgOut(false, true);
        out.printf("moving %d by %.6g; ", id.getInt(), delta);
        const double* n = trf.data();
        if (isTurned)
            out.printf("trf (%.6g, %.6g, %.6g), (%.6g, %.6g, %.6g), (%.6g, %.6g, %.6g), (%.6g, %.6g, %.6g)\n", n[0],
                       n[1], n[2], n[3], n[4], n[5], n[6], n[7], n[8], n[9], n[10], n[11]);
        else
            out.printf("no trf\n");
    }
    for (const auto& [root, rotation] : m_rotations) {
        noteHinge(rotation);
        moveCentre(rotation);
    }
}

bool RefPlaneSolver::getSolvedPlane(ElementId id, Plane* plane) const {
    const DatumPlane* datum = id.isValid() ? getPlane(id) : nullptr;
    if (!datum || datum->getDatumPlane(plane, nullptr, nullptr))
        return false;
    const XYZ oriented = isOrientedAgainst(plane->getNorm()) ? -plane->getNorm() : plane->getNorm();
    const XYZ origin = m_positions[columnOf(id)] * oriented;
    plane->setVecs(nullptr, nullptr, nullptr, &origin);
    return true;
}

// The point where the two centre planes will intersect. If there is only one of them, the centre moves perpendicular to
// it.
bool RefPlaneSolver::findPivot(const Rotation& rotation, XYZ* pivot) const {
    Plane p1, p2;
    const bool isFirst = getSolvedPlane(rotation.centrePlanes[0], &p1);
    const bool isSecond = getSolvedPlane(rotation.centrePlanes[1], &p2);
    if (!isFirst || !isSecond) {
        const Plane& only = isFirst ? p1 : p2;
        if (isFirst || isSecond)
            *pivot = rotation.point - only.signedDistance(rotation.point) * only.getNorm();
        return isFirst || isSecond;
    }
    const double c = vecDot(p1.getNorm(), p2.getNorm());
    if (almostEqual(c * c, 1.0))
        return false;
    const XYZ along = p2.getNorm() - c * p1.getNorm();
    const double t = vecDot(p2.getOrigin() - p1.getOrigin(), p2.getNorm()) / (1.0 - c * c);
    *pivot = p1.getOrigin() + t * along;
    return true;
}

// The hinge takes the plane and everything drawn on it to the pivot. A plane beside its hinge is first moved through
// it.
void RefPlaneSolver::applyRotation(const Rotation& rotation, double* delta, Trf* trf) const {
    XYZ pivot = rotation.point;
    if (Plane turned; findPivot(rotation, &pivot) && getSolvedPlane(rotation.rotatedPlane, &turned)) {
        const double distance = turned.signedDistance(rotation.point);
        *delta += isOrientedAgainst(turned.getNorm()) ? -distance : distance;
    }
    trf->setToRotationAtPoint(rotation.point, rotation.axis, rotation.angle);
    trf->setOrigin(trf->getOrigin() + pivot - rotation.point);
}

void RefPlaneSolver::noteHinge(const Rotation& rotation) const {
    Arr<ElementId> planes;
    for (const ElementId id : rotation.centrePlanes)
        if (id.isValid() && id != rotation.rotatedPlane)
            planes.append(id);
    auto* dimension = m_doc->getElementAs<AngularDim>(rotation.dimension);
    if (planes.size() > dimension->getHingePlanes().size())
        dimension->setHingePlanes(planes);
}

// Planes that coincide don't show where their hinge is, so the dimension must be there before they do.
void RefPlaneSolver::moveCentre(const Rotation& rotation) const {
    XYZ pivot;
    if (findPivot(rotation, &pivot) && vecDist(pivot, rotation.point) > kVecTolerance)
        m_doc->getElementAs<AngularDim>(rotation.dimension)
            ->transformDimension(Trf::translation(pivot - rotation.point), nullptr);
}

}  // namespace

bool isOrientedAgainst(const XYZ& direction) { return vecDot(direction, Orientation) < 0.0; }

int updateDatumPlanePositions(Family* family, const RefPlaneSolveInput& input, kvo::Set<ElementId>* dimsToUnlock,
                              kvo::Set<ElementId>* elemsToShow, ElementId testDim) {
    const AllowUnplacedElemAccess access(family->getDocument());
    RefPlaneSolver solver(family, input);
    return testDim.getInt() < 0 ? solver.solve(dimsToUnlock, elemsToShow) : solver.test(testDim);
}

PlaneTrial tryPlanesWithValues(Family* family, const RefPlaneSolveInput& input, const FamilyParams& values,
                               const kvo::Set<ElementId>& later) {
    const AllowUnplacedElemAccess access(family->getDocument());
    return RefPlaneSolver(family, input).tryValues(values, later);
}

void moveDatumPlaneAlongNormal(DatumPlane* plane, double offset) {
    if (!A_ASSERT(plane))
        return;
    const XYZ normal = plane->getNrmVec();
    const XYZ vector = (isOrientedAgainst(normal) ? -offset : offset) * normal;
    plane->move(vector.data(), nullptr);
}
