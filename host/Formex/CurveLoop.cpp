/*
 * Keeps an ordered chain of owned curves and tests or changes it as a whole. Continuity means that
 * each curve ends where the next one starts, within the vertex tolerance; the step from the last
 * curve back to the first decides whether the loop is open. Orientation and plane both derive from
 * the signed area. The stored open flag doesn't follow removals by itself: updateOpenStatus has to
 * run after them.
 */
#include "Formex/CurveLoop.h"

#include "Formex/FaceUV.h"
#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <algorithm>

A_CLASS_DEF(CurveLoop, AObject, A_CREATE)
A_FIELDS(CurveLoop, 1, A_F_OPT(m_curves, 1, 0, 0), A_F(m_isOpen))

CurveLoop::CurveLoop(const CurveLoop& other) { *this = other; }

CurveLoop& CurveLoop::operator=(const CurveLoop& other) {
    // Copying into a separate array first keeps self-assignment correct, as the old curves stay
    // until the swap.
    OwnerArr<GCurve> curves;
    for (const GCurve* curve : other.m_curves)
        curves.append(curve->copy());
    m_curves.swap(curves);
    m_isOpen = other.m_isOpen;
    return *this;
}

// ---- Content ------------------------------------------------------------------------------------------------------

Owner<GCurve> CurveLoop::removeCurveFromLoop(const GCurve* curve) {
    // Matches by address, so an equal copy of a curve isn't found and gives null.
    for (int i = 0; i < m_curves.size(); ++i)
        if (m_curves[i] == curve) {
            Owner<GCurve> removed = m_curves.release(i);
            m_curves.removeAt(i);
            return removed;
        }
    return nullptr;
}

// ---- Continuity ---------------------------------------------------------------------------------------------------

void CurveLoop::updateOpenStatus(const TessEpsCntrl& eps) {
    m_isOpen =
        m_curves.empty() || !vecAlmostEqual(m_curves.back()->getEnd(1), m_curves[0]->getEnd(0), eps.getVertexEps());
}

bool CurveLoop::flipCurvesToMakeContinuous(const TessEpsCntrl& eps) {
    auto meet = [&](const XYZ& a, const XYZ& b) { return vecAlmostEqual(a, b, eps.getVertexEps()); };
    // With A-B followed by A-C, the end B meets neither end of the second curve, so the first
    // becomes B-A.
    if (m_curves.size() > 1) {  // the first one must end where the second starts or ends
        XYZ end = m_curves[0]->getEnd(1);
        if (!meet(end, m_curves[1]->getEnd(0)) && !meet(end, m_curves[1]->getEnd(1)))
            m_curves[0]->flip();
    }
    for (int i = 1; i < m_curves.size(); ++i) {
        XYZ end = m_curves[i - 1]->getEnd(1);
        if (meet(end, m_curves[i]->getEnd(0)))
            continue;
        // On failure, the flips made so far remain and the open flag isn't updated.
        if (!meet(end, m_curves[i]->getEnd(1)))
            return false;
        m_curves[i]->flip();
    }
    updateOpenStatus(eps);
    return !m_curves.empty();
}

bool CurveLoop::isValid(const TessEpsCntrl& eps, int openLoopType) const {
    for (int i = 0; i < m_curves.size(); ++i)
        if (!m_curves[i]->isValid() ||
            (i && !vecAlmostEqual(m_curves[i - 1]->getEnd(1), m_curves[i]->getEnd(0), eps.getVertexEps())))
            return false;
    // Type 2 tolerates a gap between last and first curve only; gaps within the chain have already
    // failed above.
    return !m_curves.empty() && (openLoopType == 2 || vecAlmostEqual(m_curves.back()->getEnd(1), m_curves[0]->getEnd(0),
                                                                     eps.getVertexEps()));
}

// ---- Orientation --------------------------------------------------------------------------------------------------

double CurveLoop::getSignedArea(const XYZ& normal) const {
    std::vector<BoundarySide> sides;
    for (const GCurve* curve : m_curves)
        sides.emplace_back(curve->getEnd(0), curve->getEnd(1), curve);
    if (!sides.empty())
        sides.emplace_back(sides.back().end, sides.front().start);  // closes an open loop
    return areaInside(sides, normal.unit());
}

bool CurveLoop::isCCW(const XYZ& normal, double eps, Err* err) const {
    double area = getSignedArea(normal);
    // The error only reports an area too small to trust; the result still follows its sign, and
    // zero gives false.
    if (err)
        *err = std::fabs(area) > eps ? Err_Success : Err_Failure;
    return area > 0;
}

Err CurveLoop::getPlane(Plane* plane) const {
    // The areas projected along the axes are the components of the normal.
    XYZ normal(getSignedArea({1, 0, 0}), getSignedArea({0, 1, 0}), getSignedArea({0, 0, 1}));
    // Fails for areas that cancel out, such as a figure eight with equal lobes.
    if (m_curves.empty() || vecUnit(&normal))
        return Err_Failure;
    const XYZ start = m_curves[0]->getEnd(0);
    // Checks samples at five parameters per curve; the negated comparison also rejects NaN.
    for (const GCurve* curve : m_curves)
        for (double t : {0.0, 0.25, 0.5, 0.75, 1.0})
            if (!(std::fabs(vecDot(curve->getPoint(t) - start, normal)) <= TessEpsCntrl().getVertexEps()))
                return Err_Failure;
    return plane->setArbitraryPlane(normal, start);
}

void CurveLoop::getBBox(Outline* box) const {
    for (const GCurve* curve : m_curves)
        curve->addToBBox(box);
}

// ---- Changes ------------------------------------------------------------------------------------------------------

void CurveLoop::flip() {
    OwnerArr<GCurve> turned;
    // Both order and directions are reversed to stay continuous: A-B, B-C becomes C-B, B-A.
    for (int i = m_curves.size(); i-- > 0;) {
        m_curves[i]->flip();
        turned.append(m_curves.release(i));
    }
    m_curves.swap(turned);
}

Err CurveLoop::transform(const Trf& trf) {
    // Tested before any curve is touched, so a refused transform leaves the loop unchanged.
    if (!trf.isConformal())
        return Err_InvalidInput;
    for (GCurve* curve : m_curves)
        curve->transform(trf);
    return Err_Success;
}

Owner<CurveLoop> CurveLoop::transformLoop(const Trf& trf) const {
    Owner<CurveLoop> result = copy();
    // Any error code other than success is nonzero and yields null.
    return result->transform(trf) ? nullptr : std::move(result);
}
