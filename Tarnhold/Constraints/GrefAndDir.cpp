// References with a direction, and the segments expressed in them.
#include "Constraints/GrefAndDir.h"

#include "Constraints/DimSegData.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

#include <cmath>

// Builds and compares the unknowns of the constraints and computes the planes behind them.
// Directions are brought to a common sign first, so that opposite ones give the same unknown.
// compareGrefAndDir then defines which unknowns are equal, and GrefAndDirExpr relies on it to add
// up their coefficients. DimSegData flattens such an expression into two parallel arrays, with one
// direction and group for all entries.
#define A_SOURCE "Elem\\FamDimConstrImpl"

namespace {

// Numbers that differ by no more than the tolerance count as equal, so rounding doesn't turn one
// direction into two unknowns.
int compareNumbers(double a, double b) { return a < b - kVecTolerance ? -1 : a > b + kVecTolerance ? 1 : 0; }

}  // namespace

// The first component outside the tolerance decides. (0, -0.6, 0.8) gives -1, and multiplying by
// that yields (0, 0.6, -0.8). A zero vector gives 1.
double getCanonicalSign(const XYZ& direction) {
    for (int axis = 0; axis < 3; ++axis) {
        if (direction[axis] < -kVecTolerance)
            return -1.0;
        if (direction[axis] >= kVecTolerance)
            return 1.0;
    }
    return 1.0;
}

GrefAndDir::GrefAndDir(const GeomRef& gref, const XYZ& direction, ElementId groupId, const ADocument* doc)
    : m_gref(gref), m_dimDir(getCanonicalSign(direction) * direction), m_groupId(groupId) {
    XYZ normal;
    // A non-zero result means that there is no plane; m_refFlip then keeps its default, NotPlanar.
    if (getGeomRefPlane(doc, m_gref, &normal, nullptr, nullptr))
        return;
    double along = vecDot(normal, m_dimDir);
    // Both vectors must have unit length for this to be the cosine of their angle. The limit
    // allows for about 0.0026 degrees; a plane tilted further counts as NotPlanar.
    m_refFlip = along > 0.999999999 ? AlongDir : along < -0.999999999 ? AgainstDir : NotPlanar;
}

// This order is the key of the registry and of GrefAndDirExpr: a result of 0 makes two references
// share one entry.
int compareGrefAndDir(const GrefAndDir& a, const GrefAndDir& b) {
    if (a.m_groupId != b.m_groupId)
        return a.m_groupId < b.m_groupId ? -1 : 1;
    if (int order = a.m_gref.compare(b.m_gref))
        return order;
    for (int axis = 0; axis < 3; ++axis) {
        if (int order = compareNumbers(a.m_dimDir[axis], b.m_dimDir[axis]))
            return order;
    }
    return 0;
}

void GrefAndDirExpr::addTerm(const GrefAndDir* reference, double coefficient) {
    if (!reference)
        return;  // the element is missing, which was already reported
    // Leaves an existing term alone and starts a new one at 0, so the addition works for both.
    // Adding 1.5 and later -1.5 leaves 0, and the term is erased.
    auto term = emplace(reference, 0.0).first;
    term->second += coefficient;
    if (std::fabs(term->second) <= kVecTolerance)
        erase(term);
}

int getGeomRefPlane(const ADocument* doc, const GeomRef& gref, XYZ* normal, XYZ* origin, Arr<Atom>* parents) {
    const Element* element = doc->getElement(gref.getElementId());
    if (!element)
        return 1;
    const auto* sketchPlane = asKindOf<SketchPlane>(element);
    if (!sketchPlane) {
        Plane plane;
        // With `parents` given, this call collects the atoms and `plane` must not be read, hence
        // the conditions below.
        if (element->getUnderlyingRefPlane(GeomSegInPlaneRef(gref), nullptr, nullptr, &plane, parents))
            return 1;
        if (!parents && normal)
            *normal = plane.getNorm();
        if (!parents && origin)
            *origin = plane.getOrigin();
        return 0;
    }
    // The plane of a sketch plane depends on a single atom, which belongs to its sketch.
    if (parents) {
        parents->append(Sketch::getPlaneModifiedAtom(sketchPlane->getSketchId_()));
        return 0;
    }
    XYZ found;
    if (sketchPlane->getNormFromPlaneRef(&found))
        return A_WARNED(1, "Invalid sketch plane");
    if (normal)
        *normal = found;
    if (origin)
        *origin = sketchPlane->getOrigin();
    return 0;
}

// ---- Segments -----------------------------------------------------------------------------------------------------

DimSegData::DimSegData(const GrefAndDirExpr* expression) {
    if (!expression) {
        A_WARN("Null pGrefAndDirExpr");
        return;
    }
    for (const auto& [reference, coefficient] : *expression) {
        // One null reference discards the entries gathered so far, so a segment is not left with
        // part of its terms.
        if (!reference) {
            A_WARN("Null pGrefAndDir");
            m_grefArr.clear();
            m_coefArr.clear();
            return;
        }
        // The first entry sets the direction and group for the whole segment. Later ones that
        // differ are reported but still appended.
        if (m_grefArr.empty()) {
            m_dimDir = reference->m_dimDir;
            m_groupId = reference->m_groupId;
        } else if (vecsAreParallel(m_dimDir, reference->m_dimDir) != 1 || m_groupId != reference->m_groupId) {
            A_WARN("Different dir or group id in DimSegData");
        }
        m_grefArr.append(reference->m_gref);
        m_coefArr.append(coefficient);
    }
}

DimSegData& DimSegData::operator=(const DimSegData& other) {
    // Needed because the arrays are cleared before `other` is read; assigning an object to itself
    // would empty it.
    if (this == &other)
        return *this;
    m_dimDir = other.m_dimDir;
    m_groupId = other.m_groupId;
    m_grefArr.clear();
    m_coefArr.clear();
    for (int i = 0; i < other.getNumGrefs(); ++i) {
        m_grefArr.append(*other.getGref(i));
        m_coefArr.append(other.getCoef(i));
    }
    return *this;
}

int DimSegData::getNumGrefs() const {
    A_ASSERT(m_grefArr.size() == m_coefArr.size());
    return m_grefArr.size();
}

double DimSegData::getCoef(int index) const {
    if (index >= 0 && index < m_coefArr.size())
        return m_coefArr[index];
    A_WARN("Invalid call to DimSegData::getCoef");
    return 0.0;
}

// The pointer leads into the array, so it is good only until the array changes.
const GeomRef* DimSegData::getGref(int index) const {
    if (index >= 0 && index < m_grefArr.size())
        return &m_grefArr[index];
    A_WARN("Invalid call to DimSegData::getGref");
    return nullptr;
}

void DimSegData::setGrefAndDir(int index, const GrefAndDir& reference) {
    if (index < 0 || index >= m_grefArr.size()) {
        A_WARN("Invalid call to DimSegData::setGrefAndDir");
        return;
    }
    if (vecsAreParallel(m_dimDir, reference.m_dimDir) != 1 || m_groupId != reference.m_groupId)
        A_WARN("Different dir or group id in setGrefAndDir");
    // Replaces just the reference. The coefficient, direction and group of the segment stay, even
    // after the warning above.
    m_grefArr[index] = reference.m_gref;
}
