// The rebuild recomputes everything that is known about a family's constraints from its contents: which references are
// constrained by dimensions, which dimensions refer to something positioned elsewhere (drivers), what follows from the
// drivers (driven), what is stated twice (redundant), and what contradicts the rest (overconstrained).
#include "Constraints/BadFamConstrWarning.h"
#include "Constraints/DimConstrSys.h"
#include "Constraints/DimValueExprDump.h"
#include "Constraints/FamDimConstrGroup.h"
#include "Constraints/FamDimConstrMgrImpl.h"
#include "Constraints/FamDimConstrSegments.h"
#include "Constraints/GrefAndDirRegistry.h"
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/GeomRefExpr.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

// Recomputes the maps of the manager in one run of a short-lived object. It remembers the old
// result, clears the maps, gathers candidates from elements and dimensions, and enters those
// connected to a driver into a linear system of references. Constraints are entered first, then
// fixed references, then values that are only measured. What is already in the system determines
// what comes later, so the order decides which of several dependent values ends up as redundant or
// driven. Changes to the maps are announced beforehand, and a comparison with the old result tells
// the caller whether anything relevant is different.
#define A_SOURCE "Elem\\FamDimConstrImpl"

using Key = ElementIdIntPair;

namespace {

DebugModes::DebugMode s_journal("FamDimConstrJournal", 5,
                                "Write the size of the dimension constraints, and contradictions, to the journal.");

// A constraint under consideration.
struct Candidate {
    // The sign of the second part tells kinds apart. Dimensions use it from 0 up for distances and
    // below 0 for equalities; other elements use it from 0 up for internal constraints and below 0
    // for parameter expressions.
    Key key;
    GrefAndDirExpr references;
    DimConstrSys::ConstrData data;
    bool isRelevant = false;  // connected to something driven

    // The braces take requireKnownRefs before asConstraint, the reverse of the parameter order.
    // Both are bool, so a mix-up would compile without complaint.
    DimConstrSys::Options options(bool asConstraint, bool requireKnownRefs) const {
        return {!DebugModes::FamDimConstrDisableMergeDOFs, requireKnownRefs, asConstraint, data};
    }
};

}  // namespace

// Made for a single run() and then thrown away. It keeps references to the manager, the access and
// the family, so it must not outlive the call that created it.
class FamDimConstrRebuild {
public:
    // Members are initialised in the order of their declaration. m_family and m_doc have to stay
    // declared ahead of m_groups and the two systems, which are built from them.
    FamDimConstrRebuild(FamDimConstrMgrImpl& manager, const WriteAccess<FamDimConstrMgr>& access, bool loading)
        : m_mgr(manager),
          m_access(access),
          m_family(*manager.m_pFam),
          m_doc(manager.getDoc()),
          m_loading(loading),
          m_groups(m_doc, &m_family),
          m_preliminary(m_doc, &m_family),
          m_system(m_doc, &m_family) {}

    bool run();  // whether driven values or their drivers have changed

private:
    // Holds copies, because the maps they come from are cleared before the comparison.
    struct Snapshot {
        kvo::Set<ElementId> drivenDims, drivenElems;
        kvo::Set<Key> propagatedDrivers;
        FamDimConstrMgrImpl::RefMap fixedRefs, additionalFixedRefs;
    };
    Snapshot takeSnapshot() const;
    bool hasChangedSince(const Snapshot& before) const;

    void withdrawOldWarnings();
    bool canAnythingDrive() const;
    void scanContents();
    void noteConstrainedRefs(const LinearConstraint& dimension);
    void collectInternalConstraints();
    void addParamCandidates();
    void collectDimensionSegments();
    void addConstraintCandidates(const Arr<DimSegEntry>& entries, bool areDrivers);
    void addMeasuringCandidates(Arr<DimSegEntry>& entries);
    bool makeExpression(const LinearConstraint& dimension, int segment, GrefAndDirExpr* references) const;
    void storeSegData(const Candidate& candidate);
    void addDriverRefs();
    void propagateRelevance();
    void addConstraints();
    void noteDependentConstraint(const Candidate& candidate, bool isConsistent, Owner<DimValueExpr> equivalent);
    void addFixedRefs();
    void addDrivableSegments();
    void finish();
    // Call this before the first change of a map, so that families whose maps stay empty are not touched.
    FamDimConstrMgrImpl& forWrite() {
        m_access.preTouchElement();
        return m_mgr;
    }
    void reportSizes() const;
    void printKeys(const char* title, const Arr<Candidate>& candidates) const;

    FamDimConstrMgrImpl& m_mgr;
    const WriteAccess<FamDimConstrMgr>& m_access;
    Family& m_family;
    const ADocument* m_doc;
    const bool m_loading;

    // Keys from the previous result. The first set separates known contradictions from new ones,
    // the second puts values that were driven before at the end of the measured ones.
    kvo::Set<Key> m_wasOverconstrained, m_wasDriven;
    FamDimConstrGroupContext m_groups;
    Arr<const LinearConstraint*> m_dimensions;
    Arr<const Element*> m_elements;
    kvo::Map<GeomRef, Arr<XYZ>> m_constrainedRefs;  // with the directions constrained by dimensions
    kvo::Map<Key, GeomRefExpr> m_paramConstraints;
    GrefAndDirSet m_fixedRefs;
    // addFixedRefs() consults this to keep its keys apart from those of the elements' own
    // constraints.
    kvo::Set<Key> m_elementKeys;  // of constraints reported by elements themselves
    Arr<Candidate> m_constraints;
    Arr<Candidate> m_measured;  // measuring only: parameter expressions and free sketch segments
    // The preliminary system receives the unknowns of all internal and parameter constraints and
    // is handed to the collection of dimension segments. m_system only receives what is connected
    // to a driver, and is the one that classifies.
    DimConstrSys m_preliminary;
    DimConstrSys m_system;
    int m_numDrivers = 0;
    int m_numDriven = 0;
};

Err FamDimConstrMgrImpl::redoAllConstraints(const WriteAccess<FamDimConstrMgr>& access, bool loading, bool* changed) {
    if (changed)
        *changed = false;
    const bool hasChanged = FamDimConstrRebuild(*this, access, loading).run();
    // The rebuild object was a temporary and is already destroyed here, so it can't use the
    // registry any more.
    GrefAndDirRegistry::get().clear();
    for (const auto& [key, owner] : m_drivenDimSegs)  // new dependants, even if their dimensions haven't changed
        getDoc()->getRegenDependencyIndex().markChanged(key.getElementId());
    if (changed)
        *changed = hasChanged;
    return Err_Success;
}

bool FamDimConstrRebuild::run() {
    // The snapshot and the two key sets have to be taken before clearAllConstraints() empties the
    // maps they are read from. withdrawOldWarnings() in turn needs the first key set.
    const Snapshot before = takeSnapshot();
    for (const auto& [key, owner] : m_mgr.m_overconstrDimSegs)
        m_wasOverconstrained.insert(key);
    for (const auto& [key, owner] : m_mgr.m_drivenDimSegs)
        m_wasDriven.insert(key);
    withdrawOldWarnings();
    m_mgr.clearAllConstraints(m_access);
    GrefAndDirRegistry::get().clear();
    if (DebugModes::FamDimConstrDebug)
        dbgOut().printf("Redoing FamDimConstrMgr in family %d\n", m_family.getId().getInt());

    // The maps are already cleared at this point, so leaving early can still be a change: values
    // that were driven before are gone now.
    if (!canAnythingDrive()) {
        reportSizes();
        return hasChangedSince(before);
    }
    // Each step uses the one before. The scan notes which references are constrained, the elements
    // are asked about them, the parameter candidates come from their answers, and the dimension
    // segments are collected against the preliminary system filled on the way.
    scanContents();
    collectInternalConstraints();
    addParamCandidates();
    collectDimensionSegments();
    addDriverRefs();
    // The steps above have already stored parameter expressions and segment data. Without a driver
    // nothing can follow from them, so they are removed again.
    if (m_system.getNumDofs() == 0) {
        m_mgr.clearAllConstraints(m_access);  // there are no drivers
    } else {
        propagateRelevance();
        addConstraints();
        addFixedRefs();
        addDrivableSegments();
        finish();
    }
    reportSizes();
    return hasChangedSince(before);
}

// ---- Setup and result ---------------------------------------------------------------------------------------------

FamDimConstrRebuild::Snapshot FamDimConstrRebuild::takeSnapshot() const {
    Snapshot now;
    m_mgr.getDrivenDimSet(&now.drivenDims);
    m_mgr.getDrivenElemSet(&now.drivenElems);
    now.propagatedDrivers = m_mgr.m_propagatedDrivers;
    now.fixedRefs = m_mgr.m_fixedRefs;
    now.additionalFixedRefs = m_mgr.m_additionalFixedRefs;
    return now;
}

bool FamDimConstrRebuild::hasChangedSince(const Snapshot& before) const {
    const Snapshot now = takeSnapshot();
    auto areSame = [](const FamDimConstrMgrImpl::RefMap& a, const FamDimConstrMgrImpl::RefMap& b) {
        return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const auto& x, const auto& y) {
            // m_refFlip is tested on its own, so a reference that has merely been flipped also
            // counts as a change. Maps of different size are never the same, because both ends are
            // passed to std::equal.
            return x.first == y.first && compareGrefAndDir(x.second, y.second) == 0 &&
                   x.second.m_refFlip == y.second.m_refFlip;
        });
    };
    if (now.drivenDims != before.drivenDims || now.drivenElems != before.drivenElems ||
        !areSame(now.fixedRefs, before.fixedRefs) || !areSame(now.additionalFixedRefs, before.additionalFixedRefs))
        return true;
    // A driver that has come or gone only counts if its key belongs to a dimension; a parameter
    // expression on another element is not reported as a change. Both sets are sorted, as the
    // algorithm requires.
    Arr<Key> difference;
    std::set_symmetric_difference(now.propagatedDrivers.begin(), now.propagatedDrivers.end(),
                                  before.propagatedDrivers.begin(), before.propagatedDrivers.end(),
                                  std::back_inserter(difference));
    return std::any_of(difference.begin(), difference.end(),
                       [&](const Key& key) { return m_doc->getElementAs<Dimension>(key.getElementId()) != nullptr; });
}

// Every earlier warning is withdrawn first. While loading, noteDependentConstraint() raises it
// again for the segments that still contradict.
void FamDimConstrRebuild::withdrawOldWarnings() {
    for (const Key& key : m_wasOverconstrained)
        BadFamConstrWarning(key.getElementId(), key.getInt()).updateWarning(m_doc, false);
}

// ---- Contents of the family ---------------------------------------------------------------------------------------

// Drivers are dimensions outside sketches that constrain more than planes. Most families have none, however large they
// are.
bool FamDimConstrRebuild::canAnythingDrive() const {
    for (const auto& [id, index] : m_family.getContents()) {
        const auto* dimension = m_doc->getElementAs<LinearConstraint>(id);
        if (!dimension || dimension->getSketchSolver() || !m_mgr.isDimUsableAsConstraint(id))
            continue;
        ElementEvaluator evaluator(dimension);
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            const GeomRef* gref = ref && ref->getNumGeomRefs() > 0 ? ref->getGeomRef(0) : nullptr;
            // A missing reference or one to an invalid element counts as a possible driver, so a
            // doubtful dimension leads to the full rebuild and is not skipped. One such reference
            // is enough.
            if (!gref || !m_doc->isElementValid(gref->getElementId()) || !m_family.isGeomRefFixedForDimDriver(*gref))
                return true;
        }
    }
    return false;
}

void FamDimConstrRebuild::scanContents() {
    for (const auto& [id, index] : m_family.getContents()) {
        const Element* element = m_doc->getElement(id);
        const auto* dimension = asKindOf<LinearConstraint>(element);
        if (dimension && m_mgr.isDimUsableAsConstraint(id)) {
            m_dimensions.append(dimension);
            // Dimensions in a sketch are kept for later, but their references are not reported to
            // the elements as constrained.
            if (!dimension->getSketchSolver())
                noteConstrainedRefs(*dimension);
        } else if (element) {
            // This includes dimensions that can't be used as constraints. They are treated like
            // any other element and are only asked for their family helper.
            m_elements.append(element);
        }
    }
}

void FamDimConstrRebuild::noteConstrainedRefs(const LinearConstraint& dimension) {
    ElementEvaluator evaluator(&dimension);
    const XYZ direction = dimension.getDimDir();
    int next = 0;  // references before this one are already recorded
    for (int s = 0; s < dimension.getNumSegs(evaluator); ++s) {
        // A segment that is neither locked, labeled nor part of an equality only measures, and
        // constrains nothing.
        if (!dimension.isSegLocked(evaluator, s) && !dimension.isSegLabeled(evaluator, s) &&
            !dimension.isSegAmongEquals(evaluator, s))
            continue;
        // Segment s lies between the references s and s + 1, so neighbours share one. With the
        // segments 0, 1 and 3 constrained, segment 0 records the references 0 and 1, segment 1
        // only 2, and segment 3 records 3 and 4.
        for (int i = std::max(s, next); i <= s + 1; ++i) {
            if (i >= dimension.getNumWitnessRefs(evaluator)) {
                A_WARN("Dimension has fewer references than expected");
                continue;
            }
            const Ref* ref = dimension.getWitnessRef(evaluator, i);
            const GeomRef* gref = ref && ref->getNumGeomRefs() > 0 ? ref->getGeomRef(0) : nullptr;
            if (!gref || !m_doc->isElementValid(gref->getElementId()))
                continue;
            Arr<XYZ>& directions = m_constrainedRefs[*gref];
            // Several dimensions may constrain the same reference in the same direction; it is
            // listed once, within the tolerance of the comparison.
            if (std::none_of(directions.begin(), directions.end(),
                             [&](const XYZ& known) { return vecAlmostEqual(known, direction); }))
                directions.append(direction);
        }
        next = s + 2;
    }
}

// Constraints reported by elements themselves: faces that coincide with sketch lines, and parameters that are
// distances.
void FamDimConstrRebuild::collectInternalConstraints() {
    kvo::Set<GeomRef> fixed;
    kvo::Map<ElementId, Arr<GeomRefExpr>> internal;
    for (const Element* element : m_elements) {
        const FamilyHelper* helper = element->getFamilyHelper();
        if (!helper)
            continue;
        Arr<GeomRefExpr> expressions;
        // A nonzero result discards the expressions of the element, even if some were filled in.
        if (!helper->getInternalRefConstraints(m_constrainedRefs, &expressions) && !expressions.empty())
            internal[element->getId()] = expressions;
        Arr<std::pair<GeomRefExpr, ParamExpr>> params;
        if (!helper->getInternalParamConstraints(&params)) {
            for (int k = 0; k < params.size(); ++k) {
                // Counts up to -1, so three parameters get the numbers -3, -2 and -1. This keeps
                // them apart from the internal constraints of the same element, which are numbered
                // from 0.
                const Key key(element->getId(), k - params.size());
                if (!m_groups.admitsConstraint(key, element->getGroupId()))
                    continue;
                m_elementKeys.insert(key);
                m_paramConstraints[key] = params[k].first;
                // Written together with m_paramConstraints under the same key.
                // addParamCandidates() relies on finding both halves: the geometry there and the
                // expression here.
                forWrite().m_paramExprs.insert_or_assign(key, params[k].second);
            }
        }
        helper->getInternalFixedRefs(&fixed);
    }
    collectRefsOfGeomRefs(m_doc, fixed, &m_fixedRefs);

    // These candidates come before those of the dimensions in m_constraints and are entered in
    // that order. A dimension that repeats what an element already demands is therefore the one
    // found to be dependent.
    for (const auto& [id, expressions] : internal) {
        const ElementId groupId = m_doc->getElement(id)->getGroupId();
        for (int i = 0; i < expressions.size(); ++i) {
            const Key key(id, i);
            if (!m_groups.admitsConstraint(key, groupId))
                continue;
            m_elementKeys.insert(key);
            Candidate candidate{key, makeGrefAndDirExpr(expressions[i], groupId, m_doc), {}, false};
            m_preliminary.addGeomRefExprDofs(candidate.references, nullptr, nullptr);
            m_constraints.append(std::move(candidate));
        }
    }
}

void FamDimConstrRebuild::addParamCandidates() {
    for (const auto& [key, expression] : m_paramConstraints) {
        auto stored = m_mgr.m_paramExprs.find(key);
        if (stored == m_mgr.m_paramExprs.end()) {
            A_WARN("Param expression maps out of sync");
            continue;
        }
        const Element* element = m_doc->getElement(key.getElementId());
        if (!element) {
            A_WARN("No element");
            continue;
        }
        collectFixedExprRefs(m_doc, m_family, expression, &m_fixedRefs);
        Candidate candidate{key, makeGrefAndDirExpr(expression, element->getGroupId(), m_doc), {}, false};
        // The value comes from the parameters and not from measuring the geometry.
        candidate.data.m_value = stored->second.evaluate(m_doc);
        storeSegData(candidate);
        m_preliminary.addGeomRefExprDofs(candidate.references, nullptr, nullptr);
        // Goes to the measured candidates, so it never acts as a constraint; it can only turn out
        // to be driven or ignored, or extend the basis.
        m_measured.append(std::move(candidate));
    }
}

void FamDimConstrRebuild::storeSegData(const Candidate& candidate) {
    // The first data stored for a key stays; a later candidate with the same key changes nothing.
    auto [entry, isNew] = forWrite().m_dimSegDataMap.try_emplace(candidate.key);
    if (isNew)
        entry->second = DimSegData(&candidate.references);
}

void FamDimConstrRebuild::collectDimensionSegments() {
    DimSegLists lists;
    kvo::Set<Key> none;
    // The segments of all dimensions are collected before any is added. Their precedence then
    // follows from the kind of segment and not from the position of a dimension in the family.
    for (const LinearConstraint* dimension : m_dimensions)
        collectDimSegments(*dimension, m_family, &none, m_preliminary, &lists, &m_fixedRefs);
    addConstraintCandidates(lists.listed, false);
    addConstraintCandidates(lists.drivers, true);
    addConstraintCandidates(lists.constraints, false);
    addMeasuringCandidates(lists.sketchSegs);
    addMeasuringCandidates(lists.weakSketchSegs);
}

void FamDimConstrRebuild::addConstraintCandidates(const Arr<DimSegEntry>& entries, bool areDrivers) {
    for (const DimSegEntry& entry : entries) {
        const Key key(entry.dimension->getId(), entry.segment);
        GrefAndDirExpr references;
        if (!m_groups.admitsConstraint(key, entry.dimension->getGroupId()) ||
            !makeExpression(*entry.dimension, entry.segment, &references))
            continue;
        const bool isLabeled = entry.labelParamId.getInt() >= 0;
        // Drivers start out as relevant, and propagateRelevance() spreads from them. Other
        // constraints become relevant only by a shared reference.
        m_constraints.append({key, references, {entry.labelParamId, entry.value, areDrivers, isLabeled}, areDrivers});
    }
}

// Earlier entries are kept and determine the later ones, so short distances take precedence over long ones. Values that
// were driven before come last, even if they measure something else now; otherwise the two sides of a board could swap
// roles.
void FamDimConstrRebuild::addMeasuringCandidates(Arr<DimSegEntry>& entries) {
    if (!m_family.isNew2010()) {
        // The pair is compared by its first part, 0 or 1, and then by length. Of the values 5, 8
        // and 3, with 5 driven before, the order becomes 3, 8, 5. The stable sort leaves equal
        // ranks as they were collected.
        const auto rankOf = [&](const DimSegEntry& entry) {
            return std::pair(m_wasDriven.count(Key(entry.dimension->getId(), entry.segment)), entry.value);
        };
        std::stable_sort(entries.begin(), entries.end(),
                         [&](const DimSegEntry& a, const DimSegEntry& b) { return rankOf(a) < rankOf(b); });
    }
    for (const DimSegEntry& entry : entries) {
        const Key key(entry.dimension->getId(), entry.segment);
        GrefAndDirExpr references;
        if (!m_groups.admitsConstraint(key, entry.dimension->getGroupId()) ||
            !makeExpression(*entry.dimension, entry.segment, &references))
            continue;
        m_measured.append({key, references, {ElementId(), entry.value, false, false}, false});
        storeSegData(m_measured.back());
    }
}

// A segment is the distance between two references, an equality the difference of two adjacent segments.
bool FamDimConstrRebuild::makeExpression(const LinearConstraint& dimension, int segment,
                                         GrefAndDirExpr* references) const {
    static constexpr double distance[] = {-1.0, 1.0};
    static constexpr double equality[] = {1.0, -2.0, 1.0};
    const bool isEquality = segment < 0;
    // Equality -1 starts at reference 0 and uses 0, 1 and 2; equality -2 starts at 1. With
    // positions 0, 4 and 10 the coefficients give 0 - 8 + 10 = 2, the difference of the lengths 6
    // and 4, which is zero only for equal segments.
    const int first = isEquality ? -segment - 1 : segment;
    ElementEvaluator evaluator(&dimension);
    for (int i = 0; i < (isEquality ? 3 : 2); ++i) {
        const int index = first + i;
        const Ref* ref =
            index < dimension.getNumWitnessRefs(evaluator) ? dimension.getWitnessRef(evaluator, index) : nullptr;
        const GeomRef* gref = ref && ref->getNumGeomRefs() > 0 ? ref->getGeomRef(0) : nullptr;
        // Terms added so far stay in references when this fails, so callers have to drop the
        // expression if the result is false.
        if (!gref)
            return A_WARNED(false, "Unimplemented reference");
        bool flipped = false;
        const GrefAndDir* reference =
            getCanonicalGrefAndDir(*gref, dimension.getDimDir(), dimension.getGroupId(), m_doc, &flipped);
        if (!reference)
            return false;  // the rest would constrain a position, not a distance
        // A flipped canonical reference runs against the direction of the dimension, so its
        // position enters with the opposite sign. The second end of a distance then gets -1
        // instead of 1.
        const double coefficient = (isEquality ? equality : distance)[i];
        references->addTerm(reference, flipped ? -coefficient : coefficient);
    }
    return true;
}

// ---- Constraints connected to the drivers -------------------------------------------------------------------------

void FamDimConstrRebuild::printKeys(const char* title, const Arr<Candidate>& candidates) const {
    dbgOut().printf("%s", title);
    for (const Candidate& candidate : candidates) {
        // Before the propagation only the drivers are relevant, so the same function prints the
        // drivers first and the connected constraints later.
        if (candidate.isRelevant)
            dbgOut().printf("  (%d, %d)\n", candidate.key.getElementId().getInt(), candidate.key.getInt());
    }
}

// Enters only the references of the drivers, not yet their constraints. run() takes a system that
// is still empty after this as a sign that there are no drivers.
void FamDimConstrRebuild::addDriverRefs() {
    for (const Candidate& candidate : m_constraints) {
        if (candidate.data.m_isDriver)
            m_system.addGeomRefExprDofs(candidate.references, nullptr, nullptr);
    }
    if (DebugModes::FamDimConstrDebug) {
        printKeys("Driver constraint expressions:\n", m_constraints);
        dbgOut().printf("propagating from drivers\n");
    }
}

// A constraint is relevant if it shares an unknown with a relevant one.
void FamDimConstrRebuild::propagateRelevance() {
    // At least one candidate is a driver and relevant from the start. With four candidates, at
    // most three passes can mark another one and the fourth finds nothing, so a larger count means
    // that something is wrong.
    const int limit = m_constraints.size() + m_measured.size();
    auto visit = [&](Arr<Candidate>& candidates) {
        bool marked = false;
        for (Candidate& candidate : candidates) {
            if (candidate.isRelevant || !m_system.hasKnownGref(candidate.references))
                continue;
            candidate.isRelevant = marked = true;
            // The references are added at once, so later candidates in the same pass can already
            // connect through them. Chains that run against the order of the list need further
            // passes.
            m_system.addGeomRefExprDofs(candidate.references, nullptr, nullptr);
        }
        return marked;
    };
    for (int pass = 0;; ++pass) {
        if (pass >= limit) {
            if (limit > 0)
                dbgWarn(__LINE__, A_SOURCE, "Infinite loop", "", "", 10);
            break;
        }
        // Two separate calls, because a single || would skip the measured candidates whenever a
        // constraint had been marked. Connections can run through either list.
        const bool a = visit(m_constraints);
        const bool b = visit(m_measured);
        if (!a && !b)
            break;
    }
    if (DebugModes::FamDimConstrDebug) {
        printKeys("Relevant constraint expressions:\n", m_constraints);
        printKeys("Relevant non-constraint expressions: \n", m_measured);
        m_system.dumpSizes(dbgOut());
        dbgOut().printf("Adding constraints\n");
    }
}

// ---- Classification -----------------------------------------------------------------------------------------------

void FamDimConstrRebuild::addConstraints() {
    // Goes through the list in the order of collection: internal constraints, then the listed
    // segments, the drivers and the other constraints. Of two that say the same, the earlier one
    // enters the system and the later one is reported as dependent.
    for (const Candidate& candidate : m_constraints) {
        if (!candidate.isRelevant)
            continue;
        Owner<DimValueExpr> equivalent;
        bool isConsistent = false;
        Err result = m_system.addDimConstr(candidate.key, candidate.references, candidate.options(true, false),
                                           &equivalent, &isConsistent);
        if (result == Err_Success) {
            // Adds 1 for a driver and 0 otherwise. The count is only used for reporting.
            m_numDrivers += candidate.data.m_isDriver;
        } else if (result == Err_Dependent) {
            noteDependentConstraint(candidate, isConsistent, std::move(equivalent));
        } else {
            A_WARN("Invalid constraint in redoAllConstraints");
            if (DebugModes::FamDimConstrDebug)
                dbgOut().printf("Invalid constraint in family %d\n", m_family.getId().getInt());
        }
    }
}

// Sorts a constraint that follows from earlier ones. Consistent dimensions are stored as
// redundant. Contradictions are posted as an error if they are new, or stored if they were known
// before or the family is being loaded. Contradictions in a rebar shape are tolerated without a
// trace in the maps, and constraints of other elements only give a debug warning.
void FamDimConstrRebuild::noteDependentConstraint(const Candidate& candidate, bool isConsistent,
                                                  Owner<DimValueExpr> equivalent) {
    const Key& key = candidate.key;
    auto printIgnored = [&](const char* kind) {
        if (!DebugModes::FamDimConstrDebug)
            return;
        dbgOut().printf("Ignoring %s (%d, %d): equivalent to", kind, key.getElementId().getInt(), key.getInt());
        if (equivalent)
            dumpDimValueExpr(dbgOut(), *equivalent);
        dbgOut().printf("\n");
    };
    if (!m_doc->getElementAs<LinearConstraint>(key.getElementId())) {
        dbgWarn(__LINE__, A_SOURCE, "Contradicting internal constraints", "", "", 5);
        printIgnored("internal constraint");
        return;
    }
    printIgnored(isConsistent ? "redundant" : "overconstrained");
    // setDimValueExpr() would erase the key if it got a null owner. An empty expression keeps it
    // in the map.
    if (!equivalent)
        equivalent = Owner<DimValueExpr>(new DimValueExpr);
    if (isConsistent) {
        setDimValueExpr(&forWrite().m_redundantConstrs, key, std::move(equivalent));
        return;
    }
    if (m_family.isRebarShape()) {
        m_numDrivers += candidate.data.m_isDriver;
        return;
    }
    // A new contradiction outside of loading is not stored, only posted as a failure, if one could
    // be created.
    if (!m_loading && !m_wasOverconstrained.count(key)) {
        if (DebugModes::FamDimConstrDebug)
            dbgOut().printf("Overconstrained family %d\n", m_family.getId().getInt());
        if (s_journal)
            JournalData::fyiComment(AString::format("KW_FDC: Overconstrained family %d", m_family.getId().getInt()));
        if (FailureMessage* failure = createOverconstraintFailure(m_doc, key.getElementId(), key.getInt()))
            m_family.getDocument()->postError(failure);
        return;
    }
    // The next rebuild reads this map into m_wasOverconstrained, so a contradiction accepted once
    // doesn't post an error the next time.
    setDimValueExpr(&forWrite().m_overconstrDimSegs, key, std::move(equivalent));
    if (m_loading)
        BadFamConstrWarning(key.getElementId(), key.getInt()).updateWarning(m_doc, true);
}

void FamDimConstrRebuild::addFixedRefs() {
    if (DebugModes::FamDimConstrDebug) {
        m_system.dumpSizes(dbgOut());
        dbgOut().printf("Adding fixed references\n");
    }
    for (const GrefAndDir* reference : m_fixedRefs) {
        const ElementId id = reference->m_gref.getElementId();
        // The tag of the geometry serves as the number of the key. If another reference or an
        // internal constraint already has it, 65536 is added until a free number is found: a taken
        // 3 becomes 65539, then 131075.
        Key key(id, reference->m_gref.getGeomTag());
        bool isNew = false;
        while (!isNew) {
            // An element's own constraints have the same kind of key, and so does a reference to the whole element.
            if (!m_elementKeys.count(key)) {
                auto [entry, inserted] = forWrite().m_fixedRefs.try_emplace(key, *reference);
                isNew = inserted;
                // The same reference is already stored, so the search ends with isNew still false
                // and the duplicate is skipped below.
                if (!inserted && compareGrefAndDir(entry->second, *reference) == 0)
                    break;
            }
            if (!isNew)
                key = Key(id, key.getInt() + 65536);
        }
        // A reference refused by the group context stays in m_fixedRefs and is only kept out of
        // the system.
        if (!isNew || !m_groups.admitsConstraint(key, reference->m_groupId))
            continue;
        GrefAndDirExpr expression;
        // A single term fixes the position of the reference itself, where a distance would have
        // two terms.
        expression.addTerm(reference, 1.0);
        // Known references are required here, so fixed geometry that no driver is connected to
        // doesn't enlarge the system. A result other than success is not an error; it is only
        // printed.
        const Err result = m_system.addDimConstr(
            key, expression, {!DebugModes::FamDimConstrDisableMergeDOFs, true, true, {ElementId(), 0.0, false, true}},
            nullptr, nullptr);
        if (DebugModes::FamDimConstrDebug)
            dbgOut().printf("Adding fixed references: (%d, -1) %s\n", id.getInt(),
                            result == Err_Success ? "added to basis" : "ignored");
    }
}

void FamDimConstrRebuild::addDrivableSegments() {
    if (DebugModes::FamDimConstrDebug) {
        m_system.dumpSizes(dbgOut());
        dbgOut().printf("Adding drivable dimensions\n");
    }
    // A measured value that is independent joins the basis and helps to determine later ones. With
    // a driver of 10 for the whole and a first part of 4, the second part follows as 10 - 4 = 6
    // and is driven, while the first stays free. This is why the order of m_measured matters.
    for (const Candidate& candidate : m_measured) {
        if (!candidate.isRelevant)
            continue;
        Owner<DimValueExpr> equivalent;
        const Err result =
            m_system.addDimConstr(candidate.key, candidate.references, candidate.options(false, true), &equivalent);
        const char* verdict = result == Err_NotFound ? "irrelevant" : "added to basis";
        // Depending on something isn't enough to be driven: the expression must contain a driver.
        // A total of two free parts depends only on measured values and goes to the ignored ones.
        if (result == Err_Dependent && m_system.exprHasDriver(equivalent.get())) {
            setDimValueExpr(&forWrite().m_drivenDimSegs, candidate.key, std::move(equivalent));
            ++m_numDriven;
            verdict = "added to driven";
        } else if (result == Err_Dependent) {
            if (!equivalent)
                equivalent = Owner<DimValueExpr>(new DimValueExpr);
            setDimValueExpr(&forWrite().m_ignoredDimValueExprs, candidate.key, std::move(equivalent));
            // Err_NotFound is an expected answer for a value whose references are not known to the
            // system, and is passed over without a warning.
            verdict = "depends on non-drivers; ignored";
        } else if (result != Err_Success && result != Err_NotFound) {
            A_WARN("Invalid constraint in redoAllConstraints");
            continue;
        }
        if (DebugModes::FamDimConstrDebug)
            dbgOut().printf("Adding dimensions: (%d, %d) %s\n", candidate.key.getElementId().getInt(),
                            candidate.key.getInt(), verdict);
    }
}

void FamDimConstrRebuild::finish() {
    // Comes first, since pruneParamExprsAndFixedRefs() reads the references of the segment data.
    // It also announces the write for the direct changes of the manager below.
    m_system.syncDimSegData(&forWrite().m_dimSegDataMap);
    kvo::Set<Key> drivers, used;
    m_system.getDriverKeys(&drivers);
    addExprKeys(m_mgr.m_drivenDimSegs, &used);
    m_mgr.m_propagatedDrivers.clear();
    // Keeps only drivers that a driven value really uses; one that nothing depends on is left out.
    // Both sets are sorted, as the algorithm requires.
    std::set_intersection(drivers.begin(), drivers.end(), used.begin(), used.end(),
                          std::inserter(m_mgr.m_propagatedDrivers, m_mgr.m_propagatedDrivers.end()));
    // Needs the final driven and ignored values, as it drops the expressions and references that
    // neither of them names. The groups are handled after that, on the pruned maps.
    m_mgr.pruneParamExprsAndFixedRefs();
    FamDimConstrGroupPropagation(m_mgr, m_groups).run();
    if (DebugModes::FamDimConstrDebug)
        m_system.dump(dbgOut());
    if (s_journal)
        m_system.journalSizes();
}

void FamDimConstrRebuild::reportSizes() const {
    if (DebugModes::FamDimConstrDebug) {
        ADumpContext& out = dbgOut();
        out.printf("Number of drivers: %d; number of driven: %d\n", m_numDrivers, m_numDriven);
        m_system.dumpSizes(out);
        m_mgr.dump(out);
        out.Flush();
    }
    // Takes the size of the map and not m_numDriven, which was counted before the groups were
    // handled and is not reset if the maps are cleared.
    if (s_journal)
        JournalData::fyiComment(AString::format("KW_FDC: %d driven dimensions and param expressions in family %d",
                                                static_cast<int>(m_mgr.m_drivenDimSegs.size()),
                                                m_family.getId().getInt()));
}

// ---- Related operations -------------------------------------------------------------------------------------------

void FamDimConstrMgrImpl::clearAllConstraints(const WriteAccess<FamDimConstrMgr>& access) {
    auto empty = [&](auto& map) {
        if (map.empty())
            return;
        access.preTouchElement();
        map.clear();
    };
    empty(m_paramExprs);
    empty(m_drivenDimSegs);
    empty(m_ignoredDimValueExprs);
    empty(m_overconstrDimSegs);
    empty(m_fixedRefs);
    empty(m_redundantConstrs);
    empty(m_propagatedDrivers);
    empty(m_dimSegDataMap);
    empty(m_additionalParamExprs);
    empty(m_additionalFixedRefs);
}

// Reports to the journal and the debug output, each under its own switch, and changes no map. The
// expression is only used with debugging on, and must not be null then.
void FamDimConstrMgrImpl::reportOverconstrainedParamExpr(ElementId id, ParamExpr* expression, double value,
                                                         double driverValue) {
    if (s_journal)
        JournalData::fyiComment(AString::format("KW_FDC: Overconstrained param expression in element %d", id.getInt()));
    if (!DebugModes::FamDimConstrDebug)
        return;
    ADumpContext& out = dbgOut();
    out.printf("Overconstrained param expression in element %d:\n  ", id.getInt());
    expression->dump(out);
    out.printf("\n  expression value = %g; driver value = %g\n", value, driverValue);
    out.Flush();
}
