/*
 * Creates length dimensions for straight elements and draws the labelled dimensions in previews of
 * family types. Previews take two steps: draw makes a group of a line and a text while the
 * references are at hand, and updateAndRelinquishGRep turns it into the finished picture once the
 * outline of the type is known. The second step recognizes the group by its two nodes and their
 * order, so both methods must change together.
 */
#include "Kernova/Dimensions/SelfDims.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GFilter.h"
#include "Pictal/GLine.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

Err createLengthSelfDim(ADocument* doc, ElementId viewId, OwnerArr<Dimension>* dimensions, const Element* element,
                        const GLine& line, double, double, const GeomRef& start, const GeomRef& end, const XYZ& normal,
                        int, const GView*) {
    // The line must run within the plane of the dimension, so its direction has to be
    // perpendicular to the normal.
    if (!element || !dimensions || !vecsAreOrthogonal(line.getDirection(), normal))
        return Err_InvalidInput;
    OwnerArr<SegInPlaneRef> refs;
    refs.append(new GeomSegInPlaneRef(start));
    refs.append(new GeomSegInPlaneRef(end));
    auto* dimension = new LinearConstraint(doc, std::move(refs), line.getDirection(), normal, line.getEnd(0));
    dimension->setControlledElemId(element->getId());
    dimension->setOwnerDBViewId(viewId);
    // The dimension goes to the caller's array and isn't added to the document here.
    dimensions->append(dimension);
    return Err_Success;
}

double dimOffsetSetting(int, const DBView* view) {
    constexpr double onPaper = 0.03;
    // The distance is the same on paper at every scale: at a view scale of 0.01 it is 3 in the
    // model. Without a view it is 0.
    return view ? onPaper / view->getViewScale_() : 0.0;
}

// ---- Previews ------------------------------------------------------------------------------------------------------

Owner<GNode> PreviewDimUtils::draw(const LinearConstraint& dimension, int seg, int tag) {
    ElementEvaluator evaluator;
    const XYZ along = dimension.getDimDir(), normal = dimension.getDimPlaneNormal();
    Plane plane;
    dimension.getDimPlane(&plane);
    XYZ ends[2];
    for (int end = 0; end < 2; ++end) {
        const auto* ref = asKindOf<SegInPlaneRef>(dimension.getWitnessRef(evaluator, seg + end));
        double position = 0.0;
        if (!ref || getPositionAlongDir(dimension.getDocument(), *ref, along, normal, &position) != Err_Success)
            return nullptr;
        // Positions count from the origin of the coordinates, so the part that the plane's origin
        // already covers is subtracted. With the origin at 2 and a position of 5, the end lies 3
        // further along. This needs a direction of unit length.
        ends[end] = plane.getOrigin() + (position - vecDot(plane.getOrigin(), along)) * along;
    }
    if (vecDist(ends[0], ends[1]) <= kVecTolerance)
        return nullptr;
    // This text only carries the name and the two axes to the second step, which makes a new one
    // with the real size.
    Owner<GText> name(new GText(dimension.getSegLabel(evaluator, seg), 0, 1));
    name->setOrientation(along, vecCross(normal, along));
    Owner<GGroup> drawn(new GGroup);
    drawn->setTag(tag);
    // The tag later picks the row. Consecutive tags from 0x3FFFFFFF on give rows 1, 2, 3 and 4,
    // then 1 again.
    drawn->attachSubNode(Owner<GNode>(new GLine(ends[0], ends[1])));
    drawn->attachSubNode(std::move(name));
    return drawn;
}

Owner<GGroup> PreviewDimUtils::updateAndRelinquishGRep(GNode* dimension, const Outline& outline) {
    constexpr double kLetters = 2.5 * kMm, kRow = 2.5 * kLetters;  // on paper
    const auto* drawn = asKindOf<GGroup>(dimension);
    const auto* line = drawn && drawn->numSubNodes() == 2 ? asKindOf<GLine>(drawn->getSubNode(0)) : nullptr;
    const auto* name = line ? asKindOf<GText>(drawn->getSubNode(1)) : nullptr;
    if (!name || outline.isEmpty())
        return nullptr;
    const XYZ along = name->getBaseVec(), up = name->getUpVec();
    double low = 1e30, high = -1e30;
    // The three bits of the number choose between minimum and maximum for x, y and z: corner 5 has
    // the greatest x and z and the least y. Projecting all eight corners gives the extent along
    // `up` for any direction.
    for (int corner = 0; corner < 8; ++corner) {
        const XYZ &min = outline.getMin(), &max = outline.getMax();
        const double at =
            vecDot(XYZ((corner & 1 ? max : min).x, (corner & 2 ? max : min).y, (corner & 4 ? max : min).z), up);
        low = std::min(low, at);
        high = std::max(high, at);
    }
    const double scale = getScale(outline), drawnAt = vecDot(line->getEnd(0), up);
    // The dimension goes to the side of the outline that it is closer to. With an extent from 0 to
    // 10 and a line at 3, 6 < 10 puts it below.
    const bool isBelow = 2 * drawnAt < low + high;
    const double edge = isBelow ? low : high;
    // Each dimension gets its own row, because others may run parallel.
    const double at = edge + (isBelow ? -1 : 1) * (1 + (drawn->getTag() + 1) % 4) * kRow / scale;

    Owner<GFilter> group(new GFilter);
    // The finished group depends on the view direction, because its text and ticks lie flat in one
    // plane.
    group->addCondition(Owner<GCondition>(new GConditionDir(FilterConditionType::Parallel, vecCross(along, up))));
    group->assignGInfo(*drawn);
    XYZ ends[2];
    // Each end moves out to the row and gets a slanted tick and a line back to the edge of the
    // outline.
    for (int end = 0; end < 2; ++end) {
        ends[end] = line->getEnd(end) + (at - drawnAt) * up;
        const XYZ stroke = 0.2 * kRow / scale * (along + up);
        group->attachSubNode(Owner<GNode>(new GLine(ends[end] - stroke, ends[end] + stroke)));
        group->attachSubNode(Owner<GNode>(new GLine(ends[end], ends[end] + (edge - at) * up)));
    }
    group->attachSubNode(Owner<GNode>(new GLine(ends[0], ends[1])));
    double width = 0.0, height = 0.0;
    // Sizes on paper are divided by the scale to get sizes in the model. The width is needed to
    // centre the text on the line.
    GText::measure(name->getText(), kLetters / scale, &width, &height);
    Owner<GText> text(new GText(name->getText(), kLetters, scale));
    text->setCoord(0.5 * (ends[0] + ends[1]) - 0.5 * width * along + 1.4 * kLetters / scale * up);
    text->setOrientation(along, up);
    text->setKeptReadable(true);
    group->attachSubNode(std::move(text));
    return group;
}

// A longest side of 9 m gives a scale of 0.005. An empty or tiny outline gives 1, which avoids a
// division by zero.
double PreviewDimUtils::getScale(const Outline& outline) {
    constexpr double kSize = 45 * kMm;
    const XYZ size = outline.isEmpty() ? XYZ() : outline.getSize();
    const double longest = std::max({size.x, size.y, size.z});
    return longest > kVecTolerance ? kSize / longest : 1.0;
}
