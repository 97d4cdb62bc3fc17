// Converts curves to points, and connects, orients and measures loops of curves.
#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Formex/Profile.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <cmath>

// A line becomes one piece, an arc as many as its angle needs, and other curves follow the
// rotation of their tangent. Results are appended to the arrays without clearing them, and either
// array may be null. An unbounded curve is rejected before anything is appended.
Err tessellateCurve(const GCurve& curve, const TessellationTols& tols, Arr<XYZ>* points, Arr<double>* params) {
    if (!curve.isBounded())
        return Err_InvalidInput;
    const double range = curve.getEndParam(1) - curve.getEndParam(0);
    // Subtracting the tolerance keeps rounding from adding a piece: a quarter turn with a maxAngle
    // of an eighth gives 2 pieces even if the quotient comes out a hair above 2.
    int pieces = curve.curveType() == CurveType::Line ? 1
                 : curve.curveType() == CurveType::Arc
                     ? std::max(1, int(std::ceil(range / tols.maxAngle - kVecTolerance)))
                     : 0;
    // The angles between successive tangents are summed without sign, so the two bends of an S add
    // up instead of cancelling. The lower limit of 2 gives even a curve with no measured turn a
    // point between its ends.
    if (!pieces) {  // for other curves, from the rotation of the tangent
        double turned = 0;
        XYZ last = curve.getTangent(0);
        for (int i = 1; i <= 64; ++i) {
            XYZ tangent = curve.getTangent(i / 64.0);
            turned += vecAngle(last, tangent);
            last = tangent;
        }
        pieces = std::clamp(int(std::ceil(turned / tols.maxAngle)), 2, 1024);
    }
    for (int i = 0; i <= pieces; ++i) {
        double param = curve.rawParam(double(i) / pieces);
        if (params)
            params->push_back(param);
        if (points)
            points->push_back(curve.getPoint(param, false));
    }
    return Err_Success;
}

// Appends the second open chain to either end of the first, which keeps its direction.
static bool joinChains(CurveLoop* chain, CurveLoop* other, const TessEpsCntrl& eps) {
    const auto getEnd = [](const CurveLoop& of, int end) {
        return of.getCurve(end ? of.getNumCurves() - 1 : 0)->getEnd(end);
    };
    // The end of the chain is tried before its start, and for each the end of the other chain that
    // needs no turning comes first: start to end 1, end to start 0.
    for (const int end : {1, 0})
        for (const int otherEnd : {1 - end, end}) {
            if (!vecAlmostEqual(getEnd(*chain, end), getEnd(*other, otherEnd), eps.getVertexEps()))
                continue;
            if (otherEnd == end)
                other->flip();
            // Appending only works at the end, so a join at the start is done on the reversed
            // chain, which line by line mirrors the other case and is turned back afterwards.
            if (end == 0) {  // it must end where the first one starts
                chain->flip();
                other->flip();
            }
            // Taking the first curve each time keeps their order. The other chain is left empty,
            // and the caller discards it.
            while (other->getNumCurves() > 0)
                chain->append(other->removeCurveFromLoop(other->getCurve(0)));
            if (end == 0)
                chain->flip();
            // The join may have closed the chain, and the caller tests this before it joins more.
            chain->updateOpenStatus(eps);
            return true;
        }
    return false;
}

// Copies the curves, so the input stays untouched. Each loop first grows only from its end, and
// the chains still open are then joined in pairs. Closed loops are handed over as they are found,
// so they are already in the array when open chains lead to Err_Failure.
Err getCurveLoopsFromCurvesOLD(const Arr<const GCurve*>& curves, OwnerArr<CurveLoop>* loops, const TessEpsCntrl& eps,
                               bool withOpen) {
    if (!loops)
        return badInput("getCurveLoopsFromCurvesOLD");
    std::vector<const GCurve*> left;
    for (const GCurve* curve : curves)
        if (curve && !curve->isTooShort(eps.getShortCurveEps()))
            left.push_back(curve);
    auto meet = [&](const XYZ& a, const XYZ& b) { return vecAlmostEqual(a, b, eps.getVertexEps()); };
    std::vector<Owner<CurveLoop>> open;
    while (!left.empty()) {
        Owner<CurveLoop> loop(new CurveLoop);
        loop->append(left.front()->copy());
        left.erase(left.begin());
        for (bool isGrowing = true; isGrowing;) {
            loop->updateOpenStatus(eps);
            isGrowing = false;
            // A closed loop takes no more curves, even if one touches it. Where several curves
            // fit, the first in input order wins. After each find the search starts again, because
            // curves passed over may fit the new end.
            for (std::size_t i = 0; loop->isOpen() && i < left.size() && !isGrowing; ++i) {
                XYZ end = loop->getCurve(loop->getNumCurves() - 1)->getEnd(1);
                bool isTurned = !meet(end, left[i]->getEnd(0));
                if (isTurned && !meet(end, left[i]->getEnd(1)))
                    continue;
                Owner<GCurve> next = left[i]->copy();
                if (isTurned)
                    next->flip();
                loop->append(std::move(next));
                left.erase(left.begin() + i);
                isGrowing = true;
            }
        }
        if (loop->isOpen())
            open.push_back(std::move(loop));
        else
            loops->append(std::move(loop));
    }
    if (!open.empty() && !withOpen)
        return Err_Failure;
    // Needed when a chain was begun in its middle: from BC, AB the first pass grows BC at C and
    // leaves AB on its own, and this step puts AB in front.
    for (std::size_t i = 0; i < open.size(); ++i)
        for (std::size_t k = i + 1; k < open.size();) {
            const bool isJoined = open[i]->isOpen() && joinChains(open[i].get(), open[k].get(), eps);
            if (isJoined)
                open.erase(open.begin() + k);
            k = isJoined ? i + 1 : k + 1;  // start again: curves that didn't fit before may fit now
        }
    for (Owner<CurveLoop>& loop : open)
        loops->append(std::move(loop));
    return Err_Success;
}

// The remainder joins the last corner to the first, so the first must not be repeated. Three
// corners with firstTag 5 give sides tagged 5, 6 and 7, the last from corner 2 to corner 0.
Owner<CurveLoop> makePolygon(const Arr<XYZ>& corners, int firstTag) {
    Owner<CurveLoop> loop(new CurveLoop);
    for (int i = 0; i < corners.size(); ++i) {
        Owner<GCurve> side(new GLine(corners[i], corners[(i + 1) % corners.size()]));
        side->setTag(firstTag + i);
        loop->append(std::move(side));
    }
    return loop;
}

Err checkAndFlipCurveLoops(OwnerArr<CurveLoop>* loops, const XYZ& normal, const TessEpsCntrl& eps) {
    if (!loops || !isFinite(normal))
        return badInput("checkAndFlipCurveLoops");
    Profile profile;
    if (loops->empty())
        return Err_InvalidInput;
    for (CurveLoop* loop : *loops)
        if (!loop->flipCurvesToMakeContinuous(eps) || loop->isOpen())
            return Err_InvalidInput;
    if (Err err = profile.build(*loops, normal, eps))
        return err;
    // Outer loops must have a positive area about the normal and holes must not. The areas can
    // only be compared once the curves of each loop run head to tail, as ensured above.
    for (int i = 0; i < loops->size(); ++i)
        if (((*loops)[i]->getSignedArea(normal) > 0) != profile.loops[i].isOuter)
            (*loops)[i]->flip();
    return Err_Success;
}

Err estimateCurveLoopBBox(const CurveLoop& loop, Outline* box) {
    if (!box)
        return badInput("estimateCurveLoopBBox");
    // A local box leaves the caller's box unchanged on failure.
    Outline found;
    loop.getBBox(&found);
    if (found.isEmpty())
        return Err_Failure;
    *box = found;
    return Err_Success;
}
