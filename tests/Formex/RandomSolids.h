// Random solids of all kinds, for cutting, moving and mirroring.
#pragma once

#include "Samples.h"

#include <random>

// Draws that belong together are made in separate statements or inside braces, where their order
// is fixed. A seed then gives the same solid whichever order a compiler picks for the arguments of
// a call.
class SolidDice {
public:
    explicit SolidDice(unsigned seed) : m_random(seed) {}
    double number(double from, double to) { return from + (to - from) * (m_random() / double(m_random.max())); }
    // Both ends are included: count(0, 2) gives 0, 1 or 2. The range must not be reversed.
    int count(int from, int to) { return from + int(m_random() % unsigned(to - from + 1)); }
    XYZ point(double from, double to) {
        const double x = number(from, to), y = number(from, to);
        return {x, y, number(from, to)};
    }
    // A draw of exactly (0, 0, 0) has no direction. The small shift in z gives it one.
    XYZ direction() { return (point(-1, 1) + XYZ(0, 0, 1e-3)).unit(); }
    Trf turn() {
        const XYZ axis = direction();
        Trf trf;
        trf.setToRotation(axis, number(0, 6));
        return trf;
    }
    Trf mirror() {
        // The local variable hides the method of the same name, hence this->.
        const XYZ point = this->point(-2, 2);
        Trf trf;
        trf.setMirrorTrf(point, direction());
        return trf;
    }

private:
    std::mt19937 m_random;
};

// A polygon round the origin. Some of its sides can bulge outwards.
inline Owner<CurveLoop> drawOutline(SolidDice& dice, double inner, double outer, int firstTag, bool hasArcs) {
    const int count = dice.count(4, 7);
    const double first = dice.number(0, 6);
    std::vector<XYZ> corners;
    for (int i = 0; i < count; ++i) {
        // Each corner lies in the first half of its own sector, so neighbours are 0.5 to 1.5
        // sectors apart. With 4 corners that is 45 to 135 degrees, less than a half turn, so the
        // sides don't cross and the origin stays inside.
        const double angle = first + (i + dice.number(0, 0.5)) * 2 * pi / count, radius = dice.number(inner, outer);
        corners.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
    }
    Owner<CurveLoop> loop(new CurveLoop);
    for (int i = 0; i < count; ++i) {
        const XYZ a = corners[i], b = corners[(i + 1) % count];
        Owner<GCurve> curve(new GLine(a, b));
        // The corners run anticlockwise, so the cross product with z points outwards. From (2, 0)
        // to (0, 2) it is (2, 2), and the middle of the arc is moved by 0.05 to 0.15 of the side's
        // length.
        if (hasArcs && dice.count(0, 2) == 0)
            curve = GArc::throughPoints(a, 0.5 * (a + b) + dice.number(0.05, 0.15) * vecCross(b - a, {0, 0, 1}), b);
        curve->setTag(firstTag + i);
        loop->append(std::move(curve));
    }
    return loop;
}

struct DrawnSolid {
    const char* kind;
    Owner<Geometry> solid;
};

// About 2 to 8 units in size, near the origin.
inline DrawnSolid drawSolid(SolidDice& dice, GeomGenerator* generator = nullptr) {
    DrawnSolid drawn{"", Owner<Geometry>(new Geometry)};
    Geometry* solid = drawn.solid.get();
    solid->setGenerator(generator);
    Err err = Err_Success;
    // Sweeps with a bend and blocks with openings take two of the eight numbers each, so they are
    // twice as likely as the others.
    switch (dice.count(0, 7)) {
        case 0: {
            drawn.kind = "prism";
            OwnerArr<CurveLoop> outline = loops(drawOutline(dice, 2, 4, 11, true));
            if (dice.count(0, 1))
                outline.append(drawOutline(dice, 0.3, 0.8, 31, false));
            err = extrudeLoops(solid, outline, {0, 0, 1}, dice.number(-3, -1), dice.number(1, 3));
            break;
        }
        case 1: {
            drawn.kind = "tube";
            OwnerArr<CurveLoop> outline = loops(circle({}, 2, 11));
            // Two of three tubes get a bore. At its largest offset of 0.5 it still leaves a wall
            // of 2 - 1 - 0.5 = 0.5.
            if (dice.count(0, 2))
                outline.append(circle({0, dice.number(0, 0.5), 0}, 1, 12));
            err = extrudeLoops(solid, outline, {0, 0, 1}, -3, 3);
            break;
        }
        case 2:
        case 3: {  // along a line, a bend and a line
            // The smallest bend radius of 1.5 is larger than the thickest pipe's radius of 1.2, so
            // the inner side of the bend doesn't fold over.
            const double radius = dice.number(1.5, 4), angle = dice.number(0.5, 2);
            const GArc bend({-radius, 0, 0}, {1, 0, 0}, {0, 1, 0}, radius, 0, angle);
            const XYZ end = bend.getEnd(1);
            CurveLoop path;
            path.append(GLine({0, -2, 0}, {0, 0, 0}).copy());
            path.append(bend.copy());
            path.append(GLine(end, end + 2 * bend.getTangent(1)).copy());
            for (int i = 0; i < 3; ++i)
                path.getCurve(i)->setTag(101 + i);
            const bool isPipe = dice.count(0, 1);
            drawn.kind = isPipe ? "elbow" : "moulding";
            Owner<CurveLoop> section =
                isPipe ? circle({}, dice.number(0.5, 1.2), 11) : drawOutline(dice, 0.4, 1.2, 11, true);
            // The section is drawn in the xy plane. This stands it upright, (x, y, 0) becoming (x,
            // 0, y), so that it is perpendicular to the path, which runs along y here.
            section->transform(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {}));
            // The section stands at parameter 0 of curve 1, the start of the bend at the origin,
            // and is swept from there in both directions.
            err = createSweptSolid(solid, path, 1, 0, loops(std::move(section)));
            break;
        }
        case 4: {
            CurveLoop path;
            path.append(GArc({}, {1, 0, 0}, {0, 1, 0}, 3, 0, 2 * pi).copy());
            path.getCurve(0)->setTag(101);
            const bool isTorus = dice.count(0, 1);
            drawn.kind = isTorus ? "torus" : "ring";
            Owner<CurveLoop> section =
                isTorus ? circle({}, dice.number(0.5, 1.5), 11) : drawOutline(dice, 0.4, 1.4, 11, false);
            // Also moves the section to x = 3, where the circle starts. It reaches at most 1.5
            // from its centre, so it stays clear of the axis.
            section->transform(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {3, 0, 0}));
            err = createSweptSolid(solid, path, 0, 0, loops(std::move(section)));
            break;
        }
        case 5: {  // rotated about one of its sides: a ball or a turned shape, either whole or a section of it
            const bool isBall = dice.count(0, 1);
            drawn.kind = isBall ? "ball" : "turned post";
            CurveLoop path;
            // Only the axis and the angle of this arc matter for the shape. Its radius of 1
            // doesn't have to fit the section, which reaches the axis.
            path.append(GArc({}, {1, 0, 0}, {0, 1, 0}, 1, 0, dice.count(0, 1) ? 2 * pi : dice.number(1, 5)).copy());
            path.getCurve(0)->setTag(101);
            Owner<CurveLoop> section(new CurveLoop);
            const double radius = dice.number(1, 3);
            if (isBall)
                section->append(GArc({}, {0, -1, 0}, {1, 0, 0}, radius, 0, pi).copy());
            else
                for (const auto& [from, to] :
                     {std::pair(XYZ(0, -2, 0), XYZ(radius, -1, 0)), std::pair(XYZ(radius, -1, 0), XYZ(0.5, 1, 0)),
                      std::pair(XYZ(0.5, 1, 0), XYZ(0, 3, 0))})
                    section->append(GLine(from, to).copy());
            // Closes the profile along the axis, from the end of the last curve to the start of
            // the first. For a ball of radius 2 it runs from (0, 2) to (0, -2).
            section->append(
                GLine(section->getCurve(section->getNumCurves() - 1)->getEnd(1), section->getCurve(0)->getEnd(0))
                    .copy());
            for (int i = 0; i < section->getNumCurves(); ++i)
                section->getCurve(i)->setTag(11 + i);
            section->transform(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {}));
            err = createSweptSolid(solid, path, 0, 0, loops(std::move(section)));
            break;
        }
        default: {
            drawn.kind = "block with openings";
            err = extrudeLoops(solid, loops(rectangle(-3, -2, 3, 2)), {0, 0, 1}, -1.5, 1.5);
            // Each opening is cut from the result of the one before. The loop ends at the first
            // error, so that the check at the end reports it.
            for (int i = dice.count(1, 3); i > 0 && !err; --i) {
                Owner<Geometry> tool(new Geometry);
                LocalGeomGenerator own;
                tool->setGenerator(&own);
                const XYZ at = dice.point(-2, 2);
                err = extrudeLoops(tool.get(),
                                   loops(dice.count(0, 1) ? circle(at, dice.number(0.3, 1), 50)
                                                          : rectangle(at.x, at.y, at.x + 1, at.y + 2, 50)),
                                   {0, 0, 1}, at.z, at.z + dice.number(1, 4));
                if (dice.count(0, 1))
                    tool->transform(dice.turn());
                if (!err)
                    err = booleanSolidsCopySecondOperand(solid, *tool, BooleanOperation::Difference, BooleanOptions{i});
            }
        }
    }
    // An ASSERT would need a function that returns void. After a failure the solid is still
    // returned, and the kind in the message tells which branch drew it.
    EXPECT_EQ(err, 0) << drawn.kind;
    return drawn;
}
