// Walls, slabs, roofs and components in any position, with their exact bodies.
#include "Ductory/MEPCurve.h"
#include "Formex/Plane.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictures.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"

#include <cmath>
#include <numbers>

namespace {

const XYZ kUp(0, 0, 1);
constexpr double kThickness = 0.75;  // of walls, slabs and roofs

// Rolls in steps of a quarter, both limits included: 4 to 16 has 49 outcomes. `most` must not be
// below `least`, which is why the callers keep their smallest sizes large enough.
double rollLength(Dice* dice, double least, double most) {
    return least + 0.25 * dice->roll(int(4 * (most - least)) + 1);
}
XYZ rollPlace(Dice* dice, double height) {
    // The braces fix the order of the three rolls, so the same dice give the same place.
    return {rollLength(dice, 0, 20), rollLength(dice, 0, 20), rollLength(dice, 0, height)};
}
// Half of all things are parallel to each other.
XYZ rollDirection(Dice* dice) {
    // Either a quarter turn or a multiple of 7 degrees, up to 357.
    const double angle = (dice->flip() ? 90 * dice->roll(4) : 7 * dice->roll(52)) * std::numbers::pi / 180;
    return {std::cos(angle), std::sin(angle), 0};
}
XYZ leftOf(const XYZ& direction) { return vecCross(kUp, direction); }

std::vector<XYZ> makeRectangle(const XYZ& corner, const XYZ& x, const XYZ& y) {
    return {corner, corner + x, corner + x + y, corner + y};
}

// Rolls the centre line of a wall that stands on level 0 and builds the body half a thickness to
// either side of it. The lambda that draws it copies these values, because it runs after this
// function has returned.
DrawnThing rollWall(Dice* dice) {
    const double length = rollLength(dice, 4, 16), height = rollLength(dice, 2, 9);
    const XYZ from = rollPlace(dice, 0), along = rollDirection(dice), across = kThickness * leftOf(along);
    DrawnThing wall{"wall", {{{makeRectangle(from - across / 2, length * along, across), height * kUp}}}};
    // A width of 0 means that there is no opening, which the drawing below tests too.
    double sill = -1, width = 0, top = 0;
    if (dice->flip()) {
        sill = dice->flip() ? 0 : 1;
        // The opening begins 1 from the start of the wall, so this limit leaves at least 1 at its
        // end. A wall of length 4 gets an opening 1 to 2 wide.
        width = rollLength(dice, 1, length - 2);
        top = rollLength(dice, sill + 0.75, height);
        // The hole is twice as thick as the wall and sticks out of both faces, so no thin skin is
        // left where faces would coincide.
        wall.body.holes = {
            {makeRectangle(from + along - across + sill * kUp, width * along, 2 * across), (top - sill) * kUp}};
    }
    wall.draw = [=](Site& site) {
        VWall* drawn = makeNewWall(WallClass::Basic, site.doc.get(), GLine(from, from + length * along),
                                   site.ids["layers"], site.ids["level 0"], height);
        if (width > 0)
            site.expect(createWallOpening(drawn, from + along + sill * kUp, from + (1 + width) * along + top * kUp)
                            ? Err_Success
                            : Err_Failure,
                        "drawing an opening");
        return drawn;
    };
    return wall;
}

// `height` is that of the top face. The outlines stay at height 0 for the sketches on level 0, and
// only the body uses the lowered copies.
DrawnThing rollSlab(Dice* dice) {
    const XYZ x = rollDirection(dice), y = leftOf(x);
    const double height = rollLength(dice, 0, 9), width = rollLength(dice, 3, 16), depth = rollLength(dice, 3, 16);
    const XYZ corner = rollPlace(dice, 0);
    const std::vector<XYZ> outline = makeRectangle(corner, width * x, depth * y);
    std::vector<XYZ> hole;
    // The hole keeps a margin of 1 on three sides and at least 1 on the fourth. Both sizes of the
    // slab are 3 or more, so it is never narrower than 1.
    if (dice->flip())
        hole = makeRectangle(corner + x + y, (width - 2) * x, rollLength(dice, 1, depth - 2) * y);
    // Moves points to the underside: with height 3 the body reaches from 2.25 to 3.
    const auto lower = [=](std::vector<XYZ> points) {
        for (XYZ& point : points)
            point.z += height - kThickness;
        return points;
    };
    DrawnThing slab{"slab", {{{lower(outline), kThickness * kUp}}}};
    if (!hole.empty())
        slab.body.holes = {{lower(hole), kThickness * kUp}};
    slab.draw = [=](Site& site) {
        Drawing drawing(site.doc.get());
        const auto addSketch = [&](const std::vector<XYZ>& points) {
            return drawing.addSketch(drawing.addSketchPlane(site.get<Level>("level 0")), points);
        };
        Floor* drawn = Floor::create(site.doc.get(), site.ids["layers"], addSketch(outline));
        drawn->setHeightAboveLevel(height);
        if (!hole.empty())
            Opening::create(site.doc.get(), drawn->getId(), addSketch(hole));
        return drawn;
    };
    return slab;
}

// Builds the roof from two sloping prisms that meet in the upright plane through the ridge.
// `underside` holds one eave, the ridge and the other eave, and the same three points make the
// profile that is drawn.
DrawnThing rollRoof(Dice* dice) {
    const XYZ along = rollDirection(dice), across = leftOf(along);
    const double half = rollLength(dice, 2, 8), length = rollLength(dice, 2, 8), rise = rollLength(dice, 1, 6);
    const XYZ ridge = rollPlace(dice, 3) + (3 + rise) * kUp;
    const std::vector<XYZ> underside{ridge - half * across - rise * kUp, ridge, ridge + half * across - rise * kUp};
    DrawnThing roof{"pitched roof"};
    for (const int side : {0, 1}) {
        // Index 0 or 2, the two eaves. Each slope runs up from its eave to the ridge.
        const XYZ low = underside[2 * side], slope = ridge - low;
        // Square to the slope and as long as the roof is thick. The two slopes give cross products
        // of opposite vertical sense, so one of them has to be turned upwards.
        XYZ outwards = kThickness * vecCross(slope, along).unit();
        if (outwards.z < 0)
            outwards = -outwards;
        // Where the upper faces meet, straight above the ridge. The upright distance is the
        // thickness divided by the cosine of the pitch, and `outwards.z` is the thickness times
        // that cosine. At 45 degrees it is 0.5625 / 0.53, about 1.06. `half` is at least 2, so the
        // slope is never upright and this never divides by zero.
        const XYZ top = ridge + kThickness * kThickness / outwards.z * kUp;
        roof.body.solids.push_back(
            {{low - length * along, ridge - length * along, top - length * along, low + outwards - length * along},
             2 * length * along});
    }
    roof.draw = [=](Site& site) {
        Drawing drawing(site.doc.get());
        const auto* plane = drawing.draw(new RefPlane(site.doc.get(), ElementId(), Plane(along, ridge)));
        auto* profile = drawing.draw(new Sketch(site.doc.get(), drawing.addSketchPlane(plane)->getId()));
        for (const int side : {0, 1})
            profile->addCurve(Owner<GCurve>(new GLine(underside[side], underside[side + 1])));
        // The sketch plane crosses the middle of the ridge, so the roof runs `length` both ways,
        // like the body, which starts at -length and is twice as long.
        return ProfileRoof::create(site.doc.get(), site.ids["layers"], profile, -length, length);
    };
    return roof;
}

// A block or a cylinder that is upright, lying or sloping, in a family of its own.
DrawnThing rollComponent(Dice* dice, const std::string& number) {
    const bool isRound = dice->flip();
    // One in three starts upright, the others lying. A quarter of all are then tilted or turned a
    // little.
    XYZ axis = dice->roll(3) == 0 ? kUp : rollDirection(dice);
    if (dice->roll(4) == 0)
        axis = (axis + 0.5 * dice->roll(4) * kUp + 0.25 * leftOf(rollDirection(dice))).unit();
    const XYZ x = getOrientedOrthoVecFrom(axis), at = rollPlace(dice, 7);
    // A single point makes the prism round. A block replaces it with four corners below, while a
    // cylinder keeps it as its centre.
    Prism prism{{at}, rollLength(dice, 0.5, 12) * axis};
    if (isRound)
        prism.radius = rollLength(dice, 0.25, 2);
    else
        prism.outline = makeRectangle(at, rollLength(dice, 0.25, 4) * x, rollLength(dice, 0.25, 4) * vecCross(axis, x));
    // One roll decides both flags and the category of the family, so what is expected of a plan
    // agrees with what is drawn. Furniture is neither cut nor shown above the cut.
    const bool isCut = dice->flip();
    DrawnThing component{isRound ? "cylinder" : "block", {{prism}}, isCut, isCut};
    component.draw = [=](Site& site) -> Element* {
        const std::string name = "Family " + number;
        saveFamily(site, name, isCut ? OST_GenericModel : OST_Furniture, [&](Drawing* author) {
            const auto* plane = author->draw(new RefPlane(author->paper, ElementId(), Plane(axis, at)));
            const SketchPlane* paper = author->addSketchPlane(plane);
            VarSketch* outline = isRound ? author->draw(new VarSketch(author->paper, paper->getId()))
                                         : author->addSketch(paper, prism.outline);
            if (isRound)
                outline->addCurve(Owner<GCurve>(new GArc(GArc::circle(at, axis, prism.radius))));
            // The sketch plane passes through `at` with `axis` as its normal, so this covers the
            // same stretch as `prism.way`.
            ExtrusionElem::create(author->paper, outline, 0, vecLength(prism.way));
        });
        Drawing drawing(site.doc.get());
        drawing.load(site.pathOf(name));
        // The family was drawn at its final position, hence the origin here.
        return drawing.place(drawing.findType(name.c_str(), name.c_str()), {0, 0, 0});
    };
    return component;
}

DrawnThing rollPipe(Dice* dice) {
    // Two in three are level and 2 to 16 long. The others run to a second place, usually at a
    // slope.
    const XYZ from = rollPlace(dice, 8),
              to = dice->roll(3) ? from + rollLength(dice, 2, 16) * rollDirection(dice) : rollPlace(dice, 8) + kUp;
    // The ends alone make it a pipe for `isPipe`, and its body stays empty.
    DrawnThing pipe{.name = "pipe", .ends = {from, to}};
    pipe.draw = [=](Site& site) {
        return Drawing(site.doc.get()).draw(new MEPCurve(site.doc.get(), ConnectorDomainType::Piping, from, to));
    };
    return pipe;
}

}  // namespace

// Of ten rolls, two give a wall, one each a slab, a roof and a pipe, and five a component. The
// number also names the family of a component and its file, so things in one picture need
// different numbers.
DrawnThing rollThing(Dice* dice, const std::string& number) {
    const int kind = dice->roll(10);
    DrawnThing thing = kind < 2    ? rollWall(dice)
                       : kind == 2 ? rollSlab(dice)
                       : kind == 3 ? rollRoof(dice)
                       : kind == 4 ? rollPipe(dice)
                                   : rollComponent(dice, number);
    thing.name += " " + number;
    return thing;
}
