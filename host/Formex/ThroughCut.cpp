#include "Formex/ConvexCut.h"
#include "Formex/CurveLoop.h"
#include "Formex/GeomEdit.h"
#include "Formex/Solids.h"

namespace {
// The corners of an outline with straight sides and no corner that points inwards; empty for any other.
std::vector<XYZ> cornersOf(const CurveLoop& outline, const XYZ& direction) {
    std::vector<XYZ> corners;
    const int count = outline.getNumCurves();
    for (int i = 0; i < count; ++i) {
        const GCurve &curve = *outline.getCurve(i), &next = *outline.getCurve((i + 1) % count);
        if (curve.curveType() != CurveType::Line ||
            !(vecVolume(curve.getTangent(1), next.getTangent(0), direction) > 1e-6) || count > 32)
            return {};
        corners.push_back(curve.getEnd(0));
    }
    return corners;
}

// The outline as a solid that reaches beyond the target on both sides. Its faces carry the tags of the curves.
Owner<Geometry> makeTool(const Geometry& target, const CurveLoop& outline, const XYZ& direction) {
    Outline box;
    target.addToBBox(&box);
    double low = 1e30, high = -1e30;
    for (int i = 0; i < 8; ++i) {
        const double height = vecDot(box.getCorner(i) - outline.getCurve(0)->getEnd(0), direction);
        low = std::min(low, height);
        high = std::max(high, height);
    }
    OwnerArr<CurveLoop> loops;
    loops.append(outline.copy());
    Owner<Geometry> tool(new Geometry(target.getEpsCntrl()));
    LocalGeomGenerator generator;
    tool->setGenerator(&generator);
    if (extrudeLoops(tool.get(), loops, direction, low - 1, high + 1))
        return nullptr;
    for (int i = 0; i < tool->getNumFaces(); ++i) {
        FaceHist history;
        generator.getFaceHistForId(tool->getFace(i)->getTag(), &history);
        tool->getFace(i)->setTag(history.getType() == FaceHistoryKind::SweepSide ? history.getKey(1) : -1);
    }
    for (int i = 0; i < tool->getNumEdges(); ++i)
        tool->getEdge(i)->setTag(-1);
    tool->setGenerator(nullptr);
    GeomEdit(*tool).finish(true);
    return tool;
}
}  // namespace

Err cutThrough(Geometry* target, const CurveLoop& given, const XYZ& direction, const BooleanOptions& options) {
    XYZ up = direction;
    if (!target || vecUnit(&up) || !given.isValid(target->getEpsCntrl()))
        return Err_InvalidInput;
    if (!target->hasFaces() || target->isGeometryOpen())
        return Err_BadOperand;
    Owner<CurveLoop> outline = given.copy();
    if (!outline->isCCW(up))
        outline->flip();
    const std::vector<XYZ> corners = options.forceKernel ? std::vector<XYZ>() : cornersOf(*outline, up);
    if (!corners.empty()) {
        ConvexCut cut(*target, corners, up);
        const ConvexCut::Outcome outcome = cut.plan();
        if (outcome != ConvexCut::Outcome::NeedsKernel) {
            std::vector<FaceHist> histories;
            for (const GCurve* curve : *outline)
                histories.emplace_back(FaceHistoryKind::CopiedFace, curve->getTag(), options.index);
            if (outcome == ConvexCut::Outcome::Cut)
                cut.apply(histories, options.keepFormerLoops);
            return Err_Success;
        }
    }
    Owner<Geometry> tool = makeTool(*target, *outline, up);
    return tool ? booleanSolidsAbsorbSecondOperand(target, std::move(tool), BooleanOperation::Difference, options) : Err_InvalidInput;
}
