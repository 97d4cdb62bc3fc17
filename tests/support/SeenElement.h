// What is visible at a point of a picture.
#pragma once

#include "Inkwell/ViewPicture.h"

#include <algorithm>
#include <cmath>

// Counts how many outline edges a ray from the point towards larger u crosses; an odd count means
// inside. An outline within another one is therefore a hole.
inline bool isOnShape(const ViewPicture::Shape& shape, const UV& point) {
    bool isInside = false;
    for (const std::vector<UV>& outline : shape.outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            // Just one end may lie above point.v, so a corner shared by two edges isn't counted
            // twice and a level edge never divides by zero. In a square from 0 to 2, the point (1,
            // 1) crosses only the edge at u = 2.
            if ((a.v > point.v) != (b.v > point.v) && point.u < a.u + (b.u - a.u) * (point.v - a.v) / (b.v - a.v))
                isInside = !isInside;
        }
    return isInside;
}

// The element whose shape is drawn last there.
inline ElementId findSeenElement(const ViewPicture& picture, const UV& point) {
    ElementId seen;
    for (const ViewPicture::Shape& shape : picture.getShapes())
        if (isOnShape(shape, point))
            seen = shape.elementId;
    return seen;
}

// Whether a point on a line of this element is visible.
inline bool isLineVisible(const ViewPicture& picture, ElementId owner, const UV& point) {
    const auto isOnLine = [&](const std::vector<UV>& line) {
        for (size_t i = 1; i < line.size(); ++i) {
            const UV way = line[i] - line[i - 1], to = point - line[i - 1];
            // The nearest place on the segment, from 0 to 1. For (0, 0) to (4, 0) and the point
            // (5, 0), 20 / 16 is clamped to 1, which leaves a distance of 1.
            const double square = way.u * way.u + way.v * way.v,  // 0 for lines towards the viewer
                place = square > 0 ? std::clamp((way.u * to.u + way.v * to.v) / square, 0.0, 1.0) : 0;
            if (std::hypot(to.u - place * way.u, to.v - place * way.v) < 1e-4)
                return true;
        }
        return false;
    };
    // Follows the drawing order: a later filled shape hides the point, even one of the owner, and
    // a later line of the owner shows it again. Lines of other elements hide nothing.
    bool isVisible = false;
    for (const ViewPicture::Shape& shape : picture.getShapes())
        if (shape.kind != ViewPicture::Kind::Line)
            isVisible = isVisible && !isOnShape(shape, point);
        else if (shape.elementId == owner && isOnLine(shape.outlines[0]))
            isVisible = true;
    return isVisible;
}
