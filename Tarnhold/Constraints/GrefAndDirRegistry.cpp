// Searches for references with the same degree of freedom. The search runs once per reference and direction; after
// that, the registry has the result.
#include "Constraints/GrefAndDirRegistry.h"

#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Kernova/Dimensions/GeomRefExpr.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/PerThread.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GEdge.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/FamilyHelper.h"

// Finds the canonical object for a reference and direction, and turns whole expressions into sums
// of such objects. A lookup goes to the registry first; on a miss, EquivalenceSearch proposes
// related references and has each candidate canonicalized in the same way, so the search is
// recursive. Its result is registered for the next lookup. The registry and the list of running
// searches are kept per thread, so canonical pointers can be compared only within one thread.
#define A_SOURCE "Elem\\FamDimConstrImpl"

GrefAndDirRegistry& GrefAndDirRegistry::get() {
    static PerThread<GrefAndDirRegistry> s_registries;
    return s_registries.get();
}

// Deletes the canonical objects, so pointers obtained earlier must not be used afterwards. The map
// goes first because its values point to them. This also ends the updating mode, so
// setUpdating(true) has to come after it.
void GrefAndDirRegistry::clear() {
    m_canonicalOf.clear();
    m_canonicals.clear();
    m_isUpdating = false;
}

// Null means that the reference has not been looked up since the last clear, not that it has no
// equivalents.
const GrefAndDir* GrefAndDirRegistry::find(const GrefAndDir& reference) const {
    auto found = m_canonicalOf.find(reference);
    return found == m_canonicalOf.end() ? nullptr : found->second;
}

const GrefAndDir* GrefAndDirRegistry::addCanonical(const GrefAndDir& reference) {
    // Copies the reference into an object of its own, whose address stays the same when the array
    // grows. The copy is then registered as its own canonical object.
    m_canonicals.append(new GrefAndDir(reference));
    addEquivalent(reference, m_canonicals.back());
    return m_canonicals.back();
}

void GrefAndDirRegistry::addEquivalent(const GrefAndDir& reference, const GrefAndDir* canonical) {
    // If the reference is already registered, its entry is redirected to the new object.
    m_canonicalOf.insert_or_assign(reference, canonical);
}

namespace {

// Searches for the equivalents of one reference. A search that leads back to a reference already being searched ends
// there.
class EquivalenceSearch {
public:
    EquivalenceSearch(const GrefAndDir& reference, const Element& element, const ADocument* doc)
        : m_reference(reference), m_element(element), m_doc(doc) {
        // Searches are nested, so the last one entered is the first to end and pop_back removes
        // the right entry. The reference is stored by address and must outlive the search.
        getRunning().append(&m_reference);
    }
    ~EquivalenceSearch() { getRunning().pop_back(); }

    // The sources have an order of priority: a plane along a reference line replaces a related
    // internal reference, and the faces of an edge are tried if neither gave a result.
    const GrefAndDir* run() {
        const GrefAndDir* found = findRelatedInternal();
        const auto* curve = asKindOf<CurveElem>(&m_element);
        // Restricted to a reference to the line as a whole, not to one of its faces or ends.
        if (curve && curve->isReferenceLine() && m_reference.m_gref == m_element.getWholeElementGeomRef())
            findPlanesAlong(*curve, &found);
        return found ? found : findFaceOfEdge();
    }

private:
    const GrefAndDir* tryCandidate(const GeomRef& gref) const {
        GrefAndDir candidate(gref, m_reference.m_dimDir, m_reference.m_groupId, m_doc);
        // Stops endless recursion. If line L leads to plane P and P leads back to L, L is still
        // running, so P finds nothing and becomes canonical; L is then registered as its
        // equivalent.
        for (const GrefAndDir* running : getRunning()) {
            if (compareGrefAndDir(*running, candidate) == 0)
                return nullptr;
        }
        return canonicalizeGrefAndDir(candidate, m_doc);
    }

    const GrefAndDir* findRelatedInternal() const {
        const FamilyHelper* helper = m_element.getFamilyHelper();
        GeomRef related;
        // A non-zero result means that there is no related reference in this direction.
        if (!helper || helper->getRelatedInternalRef(m_reference.m_gref, m_reference.m_dimDir.data(), &related))
            return nullptr;
        return tryCandidate(related);
    }

    // A reference line represents the planes along it. The last one perpendicular to the direction counts.
    void findPlanesAlong(const CurveElem& curve, const GrefAndDir** found) const {
        for (int i = 0; i < 2; ++i) {
            Owner<Pick> pick = getPickToReferenceLineFaceAlongCurve(&curve, i);
            GeomRef gref;
            if (!pick || !curve.convertPickToGeomRef(*pick, &gref))
                continue;
            Plane plane;
            if (curve.getPlaneFromGeomRef(gref, &plane, nullptr)) {
                A_WARN("getPlaneFromGeomRef failed");
                continue;
            }
            if (!vecsAreParallel(plane.getNorm(), m_reference.m_dimDir))
                continue;
            // A candidate that is already being searched gives null and must not overwrite an
            // earlier result.
            if (const GrefAndDir* canonical = tryCandidate(gref))
                *found = canonical;
        }
    }

    const GrefAndDir* findFaceOfEdge() const {
        const auto* edge = dynamic_cast<const GEdge*>(m_element.getGeometryFromId(m_reference.m_gref.getGeomTag()));
        const GrefAndDir* found = nullptr;
        // Without an edge the loop doesn't run. Unlike in findPlanesAlong, the first face that
        // fits ends it.
        for (int i = 0; edge && i < 2 && !found; ++i) {
            const auto* face = dynamic_cast<const Face*>(edge->getGFace(i));
            const auto* plane = face ? dynamic_cast<const Plane*>(face->getSurface()) : nullptr;
            // The tag becomes part of the new reference, so faces with a negative one are passed
            // over.
            if (plane && face->getTag() >= 0 && vecsAreParallel(plane->getNorm(), m_reference.m_dimDir))
                found = tryCandidate(GeomRef(m_reference.m_gref.getElementId(), face->getTag(), false, -1));
        }
        return found;
    }

    static Arr<const GrefAndDir*>& getRunning() {
        static PerThread<Arr<const GrefAndDir*>> s_running;
        return s_running.get();
    }
    const GrefAndDir& m_reference;
    const Element& m_element;
    const ADocument* m_doc;
};

}  // namespace

const GrefAndDir* canonicalizeGrefAndDir(const GrefAndDir& reference, const ADocument* doc, bool* inserted) {
    GrefAndDirRegistry& registry = GrefAndDirRegistry::get();
    // Set early so that the returns for a known reference and a missing element leave it false.
    if (inserted)
        *inserted = false;
    if (const GrefAndDir* known = registry.find(reference))
        return known;
    const Element* element = doc->getElement(reference.m_gref.getElementId());
    if (!element)
        return A_WARNED(nullptr,
                        AString::format("Invalid element id in GeomRef: %d", reference.m_gref.getElementId().getInt()));
    if (inserted)
        *inserted = true;
    // No search is made during an update or if the element is in another group than the one asked
    // for; the reference then stands for itself.
    if (registry.isUpdating() || element->getGroupId() != reference.m_groupId)
        return registry.addCanonical(reference);
    const GrefAndDir* found = EquivalenceSearch(reference, *element, doc).run();
    if (!found)
        return registry.addCanonical(reference);
    // Registers the shortcut, so the next lookup of this reference needs no search.
    registry.addEquivalent(reference, found);
    return found;
}

const GrefAndDir* getCanonicalGrefAndDir(const GeomRef& gref, const XYZ& direction, ElementId groupId,
                                         const ADocument* doc, bool* flipped) {
    // Has to use the direction as passed in, since the one stored in the GrefAndDir has been
    // reversed already.
    if (flipped)
        *flipped = getCanonicalSign(direction) < 0.0;
    return canonicalizeGrefAndDir(GrefAndDir(gref, direction, groupId, doc), doc);
}

int getCanonicalGrefAndDirOfGeomRef(const ADocument* doc, const GeomRef& gref, const double* direction,
                                    const GrefAndDir** result) {
    // The element may be missing. Without a direction the function then returns 1 and leaves
    // `result` untouched; with one it returns 0 and sets `*result` to null, so callers must check
    // both.
    const Element* element = doc->getElement(gref.getElementId());
    XYZ dir;
    if (direction) {
        dir = XYZ(direction);
    } else if (getGeomRefPlane(doc, gref, &dir, nullptr, nullptr)) {
        A_WARN("Undefined gref direction");
        return 1;
    }
    *result = getCanonicalGrefAndDir(gref, dir, element ? element->getGroupId() : ElementId(), doc);
    return 0;
}

GrefAndDirExpr makeGrefAndDirExpr(const GeomRefExpr& expression, ElementId groupId, const ADocument* doc) {
    GrefAndDirExpr result;
    for (int i = 0; i < expression.getNumEntries(); ++i) {
        const GeomRefExprEntry& entry = expression.getEntry(i);
        bool flipped = false;
        const GrefAndDir* reference = getCanonicalGrefAndDir(entry.getGref(), entry.getDir(), groupId, doc, &flipped);
        // Reversing the direction changes the sign of the position, which the coefficient makes up
        // for. An entry along (-1, 0, 0) with coefficient 2 becomes -2 along (1, 0, 0), and
        // cancels out with an entry of 2 there if both have the same canonical reference.
        result.addTerm(reference, flipped ? -entry.getCoef() : entry.getCoef());
    }
    return result;
}
