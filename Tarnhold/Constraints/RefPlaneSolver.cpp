// Finds positions of the reference planes that satisfy the dimensions between them. The unknowns are the planes'
// offsets along their normals. Rows are added one by one, and dropped if they follow from earlier ones. The order is:
// fixed planes, constraints, dimensions that only measure, and finally a row for each plane to stay in place. So
// earlier rows take precedence, and in the end there are as many rows as planes. A dropped constraint is redundant if
// it is satisfied anyway; otherwise it contradicts the others. Angles are not part of the system: PlaneRotations.h
// solves them afterwards.
#include "Constraints/FamilyDocumentSteps.h"

#include "Constraints/PlaneRotations.h"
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
#include "Ostrel/LinearSystem.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/CommitRounds.h"

#include <cmath>
#include <vector>

#define A_SOURCE "Elem\\FamRegen"

namespace {

// Only the sign of the product with this vector is used. It gives planes with opposite normals a
// common sense, so that their offsets can be compared and subtracted.
constexpr XYZ Orientation(1.23, 2.34, 3.45);
DebugModes::DebugMode s_dump("FamRegenDumpRefPlanes", 5, "Print how the reference planes of a family are moved.");

// The position of a plane along its normal, independent of which way the normal points. A plane
// through (5, 0, 0) has offset 5 with the normal (1, 0, 0) and also with (-1, 0, 0), where the
// product -5 is negated.
double getDatumPlaneOffset(const DatumPlane& plane) {
    Plane geometry;
    plane.getDatumPlane(&geometry, nullptr, nullptr);
    const double offset = vecDot(geometry.getNorm(), geometry.getOrigin());
    return isOrientedAgainst(geometry.getNorm()) ? -offset : offset;
}

using Outcome = LinearSystem::Outcome;

// An equation between planes.
struct PlaneRow {
    // The sum of coefficient times offset over all terms equals the right-hand side. A distance of
    // 3 from the plane in column 0 to the one in column 1 reads -x0 + x1 = 3.
    std::vector<LinearSystem::Term> terms;
    double rhs = 0.0;
    ElementId label{};  // the parameter that determines the right-hand side
};

// One instance serves one run of solve(), test(), tryValues() or findHinges(), because columns,
// classes and rows accumulate in its members. Each of these first collects planes and dimensions
// and then classifies the dimensions; rows and groups depend on both steps. The input is held by
// reference and must outlive the solver.
class RefPlaneSolver {
public:
    RefPlaneSolver(Family* family, const RefPlaneSolveInput& input)
        : m_family(*family), m_input(input), m_doc(family->getDocument()), m_classes(0) {}

    int solve(kvo::Set<ElementId>* dimsToUnlock, kvo::Set<ElementId>* elemsToShow);
    int test(ElementId dimensionId);
    PlaneTrial tryValues(const FamilyParams& values, const kvo::Set<ElementId>& later);
    void findHinges();

private:
    void printInput() const;
    void collectPlanesAndDimensions();
    void addFixedPlaneRows(const kvo::Set<ElementId>& ids);
    void classifyDimensions();
    void classifyLinear(const LinearConstraint& dimension);
    Outcome addRow(const PlaneRow& row);
    kvo::Set<ElementId> findLabelsBehind() const;
    struct Dropped {
        PlaneRow row;
        bool isContradicting;
        ElementId dimension, planes[2];
    };
    // Held segments get their rows before measuring ones, even within one dimension, so a length
    // that is only measured gives way to one that is held.
    enum class Segments { All, Held, Measuring };
    // The references at both ends of a dimension segment.
    struct SegmentEnds {
        int columns[2] = {-1, -1};  // -1: not a plane to be solved
        ElementId ids[2];
        bool areKnown[2] = {};

        // At least one end must be an unknown of the system, and the other end an unknown as well
        // or a known position. Without that, the equation would have no terms or no usable
        // constant.
        bool canHaveRow() const {
            return columns[0] >= 0 ? columns[1] >= 0 || areKnown[1] : columns[1] >= 0 && areKnown[0];
        }
    };
    SegmentEnds findEnds(const LinearConstraint& dimension, ElementEvaluator& evaluator, int segment) const;
    ElementId choosePlaneAtJoint(const SegmentEnds& ends) const;
    void addDimensionRows(const LinearConstraint& dimension, Segments which);
    // Returns false if nothing determines the length; the segments are then only set equal to each
    // other.
    bool findEqualValue(const LinearConstraint& dimension, ElementEvaluator& evaluator, double* value) const;
    void addDimRefTerm(const LinearConstraint& dimension, ElementEvaluator& evaluator, int reference, int column,
                       double coefficient, PlaneRow* row) const;
    void takeRow(const PlaneRow& row, const LinearConstraint& dimension, bool isConstraining,
                 const Arr<ElementId>& planes);
    double getValue(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const;
    bool isHeld(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const;
    void reportContradictions();
    void addStayRows();
    void recordMoves();
    void rotateDimensions(const kvo::Map<ElementId, SolvedPlane>& planes) const;
    kvo::Map<ElementId, SolvedPlane> listPlanes();
    kvo::Set<ElementId> findPlanesAtJoints() const;
    std::vector<PlaneAngle> listAngles() const;
    void printMatrix();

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
    EquivalenceRelationTracker m_classes;  // planes connected by linear dimensions
    // Complete only at the root of each class, and only after classifyDimensions().
    Arr<bool> m_anchored;                  // by class: connected to something fixed
    kvo::Set<ElementId> m_driven;
    LinearSystem m_system;
    // Accepted rows, and those of the tested dimension, which are held back until the others are
    // in.
    std::vector<PlaneRow> m_rows, m_testRows;
    std::vector<Dropped> m_dropped;  // constraints that follow from others
    ElementId m_testDim;
    bool m_isOwnDocument = false;
    // Contradictions are still reported, but don't make the solver fail.
    bool m_lenient = false;
    int m_status = 0;
    kvo::Set<ElementId>* m_dimsToUnlock = nullptr;
    kvo::Set<ElementId>* m_elemsToShow = nullptr;
};

// Returns 0, or 1 if constraints contradict each other and the family isn't lenient. The moves are
// recorded in the family in either case. Both sets may be null.
int RefPlaneSolver::solve(kvo::Set<ElementId>* dimsToUnlock, kvo::Set<ElementId>* elemsToShow) {
    m_dimsToUnlock = dimsToUnlock;
    m_elemsToShow = elemsToShow;
    if (s_dump)
        printInput();
    collectPlanesAndDimensions();
    for (const auto& [id, column] : m_columns)
        m_family.getAndClearDatumPlaneOffset(id, nullptr, nullptr, true);  // left over from an aborted regeneration
    classifyDimensions();
    // The passes go from strong to weak, because a row that disagrees with earlier ones is
    // dropped. A held segment of the last dimension still precedes a measuring segment of the
    // first.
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

// Returns 1 if the tested dimension would add nothing new as a constraint, either because its
// length already follows from the others or because it contradicts them. Nothing is moved or
// recorded.
int RefPlaneSolver::test(ElementId dimensionId) {
    m_testDim = dimensionId;
    collectPlanesAndDimensions();
    classifyDimensions();
    for (const LinearConstraint* dimension : m_constraining)
        addDimensionRows(*dimension, Segments::Held);
    // Other dimensions that only measure are left out, since they must not make the tested one
    // look redundant.
    for (const LinearConstraint* dimension : m_others) {
        if (dimension->getId() == dimensionId)
            addDimensionRows(*dimension, Segments::All);
    }
    // Each row that fits is added before the next one is tried, so segments of the tested
    // dimension are checked against each other, too.
    return std::ranges::any_of(m_testRows, [&](const PlaneRow& row) { return addRow(row) != Outcome::Added; });
}

// Only held segments take part, with the tried values in place of the current ones. No rows for
// planes that stay are added and no moves are recorded.
PlaneTrial RefPlaneSolver::tryValues(const FamilyParams& values, const kvo::Set<ElementId>& later) {
    m_triedValues = &values;
    collectPlanesAndDimensions();
    classifyDimensions();
    // Dimensions in `later` come last, so in a conflict with others it is their rows that are
    // dropped and reported.
    for (const bool isLater : {false, true})
        for (const LinearConstraint* dimension : m_constraining)
            if ((later.count(dimension->getId()) != 0) == isLater)
                addDimensionRows(*dimension, Segments::Held);
    // The labels are those behind all dropped constraints, including redundant ones that are
    // satisfied, while the second set names only the dimensions that contradict.
    PlaneTrial trial{findLabelsBehind(), {}};
    for (const Dropped& dropped : m_dropped)
        if (dropped.isContradicting)
            trial.contradicting.insert(dropped.dimension);
    return trial;
}

void RefPlaneSolver::findHinges() {
    collectPlanesAndDimensions();
    classifyDimensions();
    // The offsets are still 0 here, so hinges are sought with the planes in their present
    // position.
    kvo::Map<ElementId, SolvedPlane> planes = listPlanes();
    ::findHinges(m_doc, listAngles(), &planes);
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
            // Each plane gets its column in the order of the list. The columns also number the
            // nodes of the classes below, so all variables must exist before the tracker is
            // created.
            m_columns[id] = m_system.addVar();
            if (isLevel)
                m_levels.insert(id);
        } else if (const auto* dimension = asKindOf<DimWithSegRefs>(element); dimension && !dimension->isRefDim()) {
            m_dimensions.append(dimension);
        }
    }
    const int numPlanes = m_system.size();
    m_classes = EquivalenceRelationTracker(numPlanes);
    m_anchored.resize(numPlanes, false);
    // These are the first rows of the system, so whatever follows has to agree with the fixed
    // planes.
    addFixedPlaneRows(m_input.fixedRefPlanes);
    // Levels that take part in other families are known positions, not something to be moved.
    if (!m_family.isNew2010())
        addFixedPlaneRows(m_levels);
}

void RefPlaneSolver::addFixedPlaneRows(const kvo::Set<ElementId>& ids) {
    for (ElementId id : ids) {
        const int column = columnOf(id);
        if (column < 0)
            continue;  // not solved here
        // The plane's offset is set to its present value. The id is in the columns, so there is a
        // plane to ask.
        addRow({{{column, 1.0}}, getDatumPlaneOffset(*getPlane(id))});
    }
}

void RefPlaneSolver::classifyDimensions() {
    const FamRegenLeniency::Enum leniency = m_family.getRegenLeniency();
    m_isOwnDocument = m_doc->getOwnerFamilyId() == m_family.getId() && m_doc->getMainDocument() == m_doc;
    // By default, only a family that is edited in its own main document is strict; elsewhere
    // contradictions are tolerated.
    m_lenient = leniency == FamRegenLeniency::Lenient || (leniency == FamRegenLeniency::Default && !m_isOwnDocument);
    m_family.getDrivenDimSet(&m_driven);
    for (const Dimension* dimension : m_dimensions) {
        if (const auto* linear = asKindOf<LinearConstraint>(dimension))
            classifyLinear(*linear);
        else if (const auto* angular = asKindOf<AngularDim>(dimension))
            m_angular.append(angular);
    }
    // Flags were set at the first plane of a dimension, and later dimensions may have joined its
    // class to another one. They are therefore carried over to the roots only after all dimensions
    // have been classified.
    for (int column = 0; column < m_anchored.size(); ++column) {
        if (m_anchored[column])
            m_anchored[m_classes.findRoot(column)] = true;
    }
}

// The rows in m_rows are exactly those that the system accepted, so they are independent of each
// other.
Outcome RefPlaneSolver::addRow(const PlaneRow& row) {
    const Outcome outcome = m_system.add(row.terms, row.rhs, 1e-6);
    if (outcome == Outcome::Added)
        m_rows.push_back(row);
    return outcome;
}

// The labels of all dropped rows and of the rows that they are combinations of. These are the rows that occur in a sum
// in which all planes cancel out, so the equations below leave their shares undetermined.
kvo::Set<ElementId> RefPlaneSolver::findLabelsBehind() const {
    if (m_dropped.empty())
        return {};
    std::vector<const PlaneRow*> rows;
    for (const PlaneRow& row : m_rows)
        rows.push_back(&row);
    for (const Dropped& dropped : m_dropped)
        rows.push_back(&dropped.row);
    // Each row gets an unknown share, and for each plane the shares times its coefficients must
    // add up to 0. Take x1 - x0 = 3, x2 - x1 = 4 and a dropped x2 - x0 = 8. Their shares must be
    // a, a and -a with any a, so they are undetermined and all three labels are returned. A
    // further row to a plane x3 alone would need the share 0 and is left out.
    LinearSystem shares;
    std::vector<std::vector<LinearSystem::Term>> sums(m_columns.size());  // by plane
    for (const PlaneRow* row : rows) {
        const int share = shares.addVar();
        for (const auto& [column, coefficient] : row->terms)
            sums[column].push_back({share, coefficient});
    }
    for (const auto& sum : sums)
        shares.add(sum, 0.0);
    kvo::Set<ElementId> labels;
    for (int share = 0; share < shares.size(); ++share)
        if (rows[share]->label.isValid() && !shares.isDetermined(share))
            labels.insert(rows[share]->label);
    return labels;
}

void RefPlaneSolver::classifyLinear(const LinearConstraint& dimension) {
    ElementEvaluator evaluator(&dimension);
    bool isConstraining = false;
    // One held segment makes the whole dimension constraining; its other segments get their rows
    // in the measuring pass.
    for (int s = 0; s < dimension.getNumSegs(evaluator) && !isConstraining; ++s)
        isConstraining = isHeld(dimension, evaluator, s);
    // The caller lists this dimension as changed although none of its segments is held. It is then
    // enforced as a whole, and the entire run becomes lenient, so a conflict with it doesn't fail.
    if (!isConstraining && m_input.constrDimIds.count(dimension.getId())) {
        isConstraining = m_lenient = true;
        m_heldAsWhole.insert(dimension.getId());
    }

    // All planes of a dimension join one class, even across segments that are only measured.
    // Planes of a class later rotate together, which keeps them parallel.
    int first = -1;
    bool touchesAnchor = false;
    for (int r = 0; r < dimension.getNumWitnessRefs(evaluator); ++r) {
        const ElementId id = WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, dimension, r)->getElementId();
        const int column = columnOf(id);
        if (column < 0) {
            // A reference that isn't solved anchors the class only if its position is known.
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
    // Two known references fix the length of all segments. If references 0 and 3 are 12 apart,
    // each of the three segments is 4 long. The distance is signed along the dimension's
    // direction.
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
    // Otherwise a driven segment gives the length for all. A segment whose value can't be
    // evaluated is skipped, and if there are several, the last one counts.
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
                                   int column, double coefficient, PlaneRow* row) const {
    // A solved plane contributes an unknown.
    if (column >= 0) {
        row->terms.push_back({column, coefficient});
        return;
    }
    Plane plane;
    dimension.getDimPlane(&plane);
    GLine line;
    WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, dimension, reference)
        ->getSegGivenDimDir(plane, dimension.getDimDir(), m_doc, &line, ElementId());
    // A known reference is a constant and changes sides in the equation. If it is at 10 and a
    // plane follows at distance 3, its coefficient is -1, the right-hand side becomes 3 + 10, and
    // the row says x = 13.
    row->rhs -= coefficient * vecDot(dimension.getDimDir(), line.getOrigin());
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
    // Used only when the equal length is known. A row to one known reference places the chain, and
    // a row to a second one would follow from the others: with ends at 0 and 12 and length 4, the
    // planes are at 4 and 8, and the last segment needs no row.
    bool hasRowToKnownRef = false;
    // Distances run along the dimension, but offsets run along the common sense of the normals,
    // which may be opposite.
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
        PlaneRow row;
        // Position of the second reference minus position of the first equals the value. It starts
        // from an empty row, so terms that are added before it would be lost.
        auto setDistance = [&](double value, ElementId label = ElementId()) {
            row = {{}, value, label};
            addDimRefTerm(dimension, evaluator, s, ends.columns[0], -1.0, &row);
            addDimRefTerm(dimension, evaluator, s + 1, ends.columns[1], 1.0, &row);
        };
        bool hasRow = true;
        const bool isEqual = dimension.isSegAmongEquals(evaluator, s);
        if (which != Segments::All && isHeld(dimension, evaluator, s) != (which == Segments::Held))
            continue;
        if (!isEqual) {
            const double value = getValue(dimension, evaluator, s);
            // A negative value beyond the tolerance gives no row, so the segment leaves its planes
            // free.
            hasRow = value >= -kVecTolerance;
            if (hasRow)
                setDistance(value, dimension.getSegParamId(evaluator, s));
        } else if (isEqualValueKnown) {
            const bool touchesKnown = ends.areKnown[0] || ends.areKnown[1];
            hasRow = !(touchesKnown && hasRowToKnownRef);
            if (hasRow)
                setDistance(equalValue);
            hasRowToKnownRef = hasRowToKnownRef || touchesKnown;
        } else {
            // The first segment has nothing to be compared with and is only remembered.
            hasRow = s > 0;
            if (hasRow) {  // as long as the previous segment
                // Subtracts the length of the previous segment. For three planes this gives x0 - 2
                // x1 + x2 = 0, so with the outer ones at 0 and 10, the middle one is at 5. The
                // shared plane occurs in two terms of the same column.
                setDistance(0.0);
                addDimRefTerm(dimension, evaluator, s - 1, previous.columns[0], 1.0, &row);
                addDimRefTerm(dimension, evaluator, s, previous.columns[1], -1.0, &row);
            }
        }
        if (hasRow) {
            // Only the right-hand side changes: a second plane 3 further along a reversed
            // dimension has an offset that is 3 smaller, so -x0 + x1 = 3 becomes -x0 + x1 = -3.
            if (isReversed)
                row.rhs = -row.rhs;
            // The segment's own ends come first, because a dropped row reports exactly the first
            // two. Those of the previous equal segment are only needed to see whether a fixed
            // plane is involved.
            Arr<ElementId> planes{ends.ids[0], ends.ids[1]};
            for (ElementId id : previous.ids) {
                if (id.isValid())
                    planes.append(id);
            }
            // Rows of the other passes are not constraining, so they are dropped without a report.
            takeRow(row, dimension, which == Segments::Held, planes);
        }
        if (isEqual)
            previous = ends;
    }
}

// Adds the row unless it follows from earlier ones. Positions from outside the family are not a contradiction: the
// content gives way. Neither are pinned planes during a trial, because the user may unpin them.
void RefPlaneSolver::takeRow(const PlaneRow& row, const LinearConstraint& dimension, bool isConstraining,
                             const Arr<ElementId>& planes) {
    if (m_driven.count(dimension.getId()))
        dbgWarn(__LINE__, A_SOURCE, "Driven dimension constrains ref planes", "", "10/15/2004", 5);
    const bool touchesFixed =
        std::any_of(planes.begin(), planes.end(), [&](ElementId id) { return m_input.fixedRefPlanes.count(id) != 0; });
    // The tested dimension is held back until all other constraints are in. Rows that touch a
    // fixed plane aren't tested at all.
    if (dimension.getId() == m_testDim) {
        if (!touchesFixed)
            m_testRows.push_back(row);
        return;
    }
    const Outcome outcome = addRow(row);
    // A dropped row at a fixed plane is noted only in the family's own main document and outside a
    // trial. Redundant rows are noted as well, since findLabelsBehind() needs them.
    if (outcome != Outcome::Added && isConstraining && ((m_isOwnDocument && !m_triedValues) || !touchesFixed))
        m_dropped.push_back({row, outcome == Outcome::Contradicting, dimension.getId(), {planes[0], planes[1]}});
}

void RefPlaneSolver::reportContradictions() {
    // The dimension and the ends of its segment are passed on even if the run is lenient; only the
    // status depends on that.
    for (const Dropped& dropped : m_dropped) {
        if (!dropped.isContradicting)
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
    // A label without a tried value, or a segment without a label, keeps its current value.
    return label.isValid() && m_triedValues->getParam_(label, &tried) == Err_Success
               ? tried.getDbl()
               : dimension.getSegValue(evaluator, segment);
}

// Equal and locked segments are held, and so are driven ones. A label alone isn't enough; the
// dimension must also be one that is locked when labelled. For changed dimensions, every segment
// counts.
bool RefPlaneSolver::isHeld(const Dimension& dimension, ElementEvaluator& evaluator, int segment) const {
    return dimension.isSegAmongEquals(evaluator, segment) || dimension.isSegLocked(evaluator, segment) ||
           (dimension.getSegParamId(evaluator, segment).isValid() && dimension.quilletProtoLockedWhenLabeled()) ||
           m_family.isDimSegDriven(dimension.getId(), segment) || m_heldAsWhole.count(dimension.getId());
}

// ---- The solution -------------------------------------------------------------------------------------------------

// Planes that define the origin stay in place first, then the others in the order in which they were drawn.
void RefPlaneSolver::addStayRows() {
    // A row for a plane whose position is already determined is dropped. With planes at 0 and 5
    // and a new distance of 8, the first keeps 0, the row for 5 contradicts the distance, and the
    // second plane moves by 3.
    for (const bool atOrigin : {true, false})
        for (const auto& [id, column] : m_columns) {
            if (m_input.fixedRefPlanes.count(id) || definesOrigin(id) != atOrigin)
                continue;
            addRow({{{column, 1.0}}, getDatumPlaneOffset(*getPlane(id))});
        }
}

void RefPlaneSolver::printMatrix() {
    ADumpContext& out = dbgOut(false, true);
    auto printNumbers = [&](const double* numbers, int count) {
        for (int i = 0; i < count; ++i)
            out.printf(" %.6g,", numbers[i]);
        out.printf("\n");
    };
    Arr<double> rhs, positions;
    out.printf("matrix[%d][%d]\n", static_cast<int>(m_rows.size()), m_system.size());
    for (const PlaneRow& row : m_rows) {
        Arr<double> coefficients(m_system.size());
        // Coefficients are added up because a row of equal segments can name the same column
        // twice.
        for (const auto& [column, coefficient] : row.terms)
            coefficients[column] += coefficient;
        printNumbers(coefficients.data(), coefficients.size());
        rhs.append(row.rhs);
    }
    out.printf("rhs[%d]\n", rhs.size());
    printNumbers(rhs.data(), rhs.size());
    for (int column = 0; column < m_system.size(); ++column)
        positions.append(m_system.getValue(column));
    out.printf("positions[%d]\n", positions.size());
    printNumbers(positions.data(), positions.size());
}

void RefPlaneSolver::recordMoves() {
    if (m_columns.empty())
        return;
    if (s_dump)
        printMatrix();
    // Contradictions don't stop the moves, because the accepted rows still have a solution.
    reportContradictions();
    kvo::Map<ElementId, SolvedPlane> planes = listPlanes();
    // The rows for planes that stay have completed the system, so each column has a value. The
    // difference is the way to move in the common sense, not along the plane's own normal.
    for (auto& [id, plane] : planes)
        plane.offset = m_system.getValue(columnOf(id)) - getDatumPlaneOffset(*plane.datum);
    // This needs the solved offsets and may change them together with the rotations, so it must
    // come after the loop above and before moves are recorded.
    rotatePlanes(m_doc, listAngles(), &planes);
    rotateDimensions(planes);
    for (const auto& [id, plane] : planes) {
        const bool isTurned = !plane.rotation.isIdentity(kVecTolerance);
        // Planes that stay within the tolerance get no entry in the family.
        if (std::fabs(plane.offset) <= kVecTolerance && !isTurned)
            continue;
        m_family.addDatumPlaneOffset(id, plane.offset, plane.rotation);
        if (!s_dump)
            continue;
        ADumpContext& out = dbgOut(false, true);
        out.printf("moving %d by %.6g; ", id.getInt(), plane.offset);
        const double* n = plane.rotation.data();
        if (isTurned)
            out.printf("trf (%.6g, %.6g, %.6g), (%.6g, %.6g, %.6g), (%.6g, %.6g, %.6g), (%.6g, %.6g, %.6g)\n", n[0],
                       n[1], n[2], n[3], n[4], n[5], n[6], n[7], n[8], n[9], n[10], n[11]);
        else
            out.printf("no trf\n");
    }
}

// Distances between planes that rotate keep their sense, even after half a turn.
void RefPlaneSolver::rotateDimensions(const kvo::Map<ElementId, SolvedPlane>& planes) const {
    for (const Arr<const LinearConstraint*>* dimensions : {&m_constraining, &m_others})
        for (const LinearConstraint* dimension : *dimensions) {
            ElementEvaluator evaluator(dimension);
            // The first reference speaks for the others, because all solved planes of a linear
            // dimension are in one class and get the same rotation. If it isn't a solved plane,
            // the dimension is left alone.
            const auto plane =
                planes.find(WitnessRefOp::getWitnessRef<LinearConstraint>(evaluator, *dimension, 0)->getElementId());
            if (plane != planes.end() && !plane->second.rotation.isTranslation())
                m_doc->getElementAs<LinearConstraint>(dimension->getId())
                    ->transformDimension(plane->second.rotation, nullptr);
        }
}

kvo::Map<ElementId, SolvedPlane> RefPlaneSolver::listPlanes() {
    const kvo::Set<ElementId> atJoints = findPlanesAtJoints();
    // Indexed by the root column of a class; the entries of other columns remain 0.
    std::vector<int> sizes(m_columns.size());  // by group
    for (const auto& [id, column] : m_columns)
        ++sizes[m_classes.findRoot(column)];
    kvo::Map<ElementId, SolvedPlane> planes;
    for (const auto& [id, column] : m_columns) {
        const int group = m_classes.findRoot(column);
        const bool isAnchored = m_anchored[group];
        // A plane is tied if its class has other members or an anchor, so a single plane without
        // dimensions is neither tied nor fixed. Offset and rotation keep their defaults and are
        // filled in later.
        planes.emplace(id, SolvedPlane{getPlane(id), group, sizes[group] > 1 || isAnchored,
                                       isAnchored || m_input.fixedRefPlanes.count(id) != 0, atJoints.count(id) != 0});
    }
    return planes;
}

// Arms are drawn outwards from their hinge, so the later plane is at the joint, even if it defines the origin. If both
// were drawn in the same place, the one that defines the origin is at the hinge.
ElementId RefPlaneSolver::choosePlaneAtJoint(const SegmentEnds& ends) const {
    // The greater id belongs to the plane that was drawn later.
    const auto& [earlier, later] = std::minmax(ends.ids[0], ends.ids[1]);
    // Both ends must be solved planes before their offsets are read; a known reference has no
    // column and may not be a plane.
    const bool coincide = ends.columns[0] >= 0 && ends.columns[1] >= 0 &&
                          almostEqual(getDatumPlaneOffset(*getPlane(earlier)), getDatumPlaneOffset(*getPlane(later)));
    return coincide && definesOrigin(later) ? earlier : later;
}

// Only needed to find new hinges.
kvo::Set<ElementId> RefPlaneSolver::findPlanesAtJoints() const {
    kvo::Set<ElementId> angles, planes;
    bool isAnyNew = false;
    for (const AngularDim* dimension : m_angular) {
        ElementEvaluator evaluator(dimension);
        for (int s = 0; s < dimension->getNumSegs(evaluator); ++s) {
            angles.insert(dimension->getSegParamId(evaluator, s));
            // A segment without a remembered rotating plane still needs a hinge. If there is none,
            // the search through the parameters below is skipped and the result is empty.
            isAnyNew |= !dimension->getRotatingPlane(s).isValid();
        }
    }
    for (int i = 0; isAnyNew && i < m_constraining.size(); ++i) {
        ElementEvaluator evaluator(m_constraining[i]);
        for (int s = 0; s < m_constraining[i]->getNumSegs(evaluator); ++s) {
            const ElementId label = m_constraining[i]->getSegParamId(evaluator, s);
            kvo::Set<ElementId> inputs;
            if (label.isValid())
                FamilyParamsUtil::getRelatedParameters(&m_family, {label}, &inputs);
            const SegmentEnds ends = findEnds(*m_constraining[i], evaluator, s);
            // The distance is computed from the label of an angle, so one of its ends is where an
            // arm is joined to the next.
            if (std::ranges::any_of(inputs, [&](ElementId id) { return angles.count(id) != 0; }))
                planes.insert(choosePlaneAtJoint(ends));
        }
    }
    return planes;
}

// Outlines follow planes, so an angle that belongs to one doesn't rotate any.
std::vector<PlaneAngle> RefPlaneSolver::listAngles() const {
    std::vector<PlaneAngle> angles;
    for (const AngularDim* dimension : m_angular) {
        ElementEvaluator evaluator(dimension);
        const int numSegs = dimension->getNumSegs(evaluator), numRefs = dimension->getNumWitnessRefs(evaluator);
        // Equal angles have no value of their own to be reached, so they are left out like those
        // in sketches.
        if (numSegs == 0 || dimension->isSegAmongEquals(evaluator, 0) || dimension->getSketchAnyId().isValid())
            continue;
        for (int s = 0; s < numSegs; ++s) {
            PlaneAngle angle{
                dimension, s, dimension->isSegLabeled(evaluator, s) || isHeld(*dimension, evaluator, s), {}, {}};
            for (const int end : {0, 1}) {
                // The last segment of a closed dimension ends at its first reference. With four
                // segments and four references, segment 3 goes from 3 to (3 + 1) % 4 = 0.
                const int ref = (s + end) % numRefs;
                const ElementId id =
                    WitnessRefOp::getWitnessRef<AngularDim>(evaluator, *dimension, ref)->getElementId();
                // Each end is described in one of two ways: a solved plane by its id, anything
                // else by an invalid id and whether its position is known.
                if (columnOf(id) >= 0)
                    angle.planes[end] = id;
                else
                    angle.isOtherKnown[end] = isKnownRef(*dimension, ref);
            }
            angles.push_back(angle);
        }
    }
    return angles;
}

}  // namespace

// A direction at a right angle to the constant gives 0 and counts as not reversed.
bool isOrientedAgainst(const XYZ& direction) { return vecDot(direction, Orientation) < 0.0; }

int updateDatumPlanePositions(Family* family, const RefPlaneSolveInput& input, kvo::Set<ElementId>* dimsToUnlock,
                              kvo::Set<ElementId>* elemsToShow, ElementId testDim) {
    const AllowUnplacedElemAccess access(family->getDocument());
    RefPlaneSolver solver(family, input);
    // A negative id means that nothing is tested: the planes are solved and their moves recorded.
    // Otherwise the result tells whether the dimension would be redundant or contradicting, and
    // the two sets aren't used.
    return testDim.getInt() < 0 ? solver.solve(dimsToUnlock, elemsToShow) : solver.test(testDim);
}

PlaneTrial tryPlanesWithValues(Family* family, const RefPlaneSolveInput& input, const FamilyParams& values,
                               const kvo::Set<ElementId>& later) {
    const AllowUnplacedElemAccess access(family->getDocument());
    return RefPlaneSolver(family, input).tryValues(values, later);
}

void findHingesOfPlanes(Family* family) {
    // Without angular dimensions in the document there are no hinges, which spares most of the
    // work for other families.
    if (family->getDocument()->getElementTable().getIds(AngularDim::s_GetARunTimeClass()).empty())
        return;
    const AllowUnplacedElemAccess access(family->getDocument());
    // There is no repository outside a regeneration step, so only planes that are fixed by
    // themselves anchor the others.
    const RefPlaneSolveInput input = classifyFamRefPlanes(family, nullptr).solveInput;
    RefPlaneSolver(family, input).findHinges();
}

void moveDatumPlaneAlongNormal(DatumPlane* plane, double offset) {
    if (!A_ASSERT(plane))
        return;
    const XYZ normal = plane->getNrmVec();
    // The offset is given in the common sense and must be turned to the plane's own normal. For
    // the normal (-1, 0, 0) and offset 2, the vector is -2 times the normal, which is (2, 0, 0).
    const XYZ vector = (isOrientedAgainst(normal) ? -offset : offset) * normal;
    plane->move(vector.data(), nullptr);
}
