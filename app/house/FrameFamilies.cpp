/*
 * Draws beams and posts as solids whose ends are tied to reference planes or levels. The beams
 * share one set of four planes. A rectangular beam or an I-joist is sketched from the side, with
 * both end edges dimensioned to the planes; a beam with another section is extruded from one
 * plane, with its far face locked to the other. A post is tied to its two levels in the first way.
 */
#include "FrameFamilies.h"

#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ElementTable.h"

#include <numbers>

// Half the drawn length: beams are drawn from x = -4 to 4.
static constexpr double kEnd = 4;

// Each beam moves these planes to its own ends: two for its line, and two for its solid.
static void addMemberPlanes(ADocument* doc, const RefPlane* (&planes)[4]) {
    Drawing drawing(doc);
    auto* family = asKindOf<Family>(doc->getOwnerFamilyBase());
    family->setCrvDriven(true);
    // The order of the rows fixes the indices for the callers: planes[2] and planes[3] are the
    // member planes, to which the solids are tied.
    const struct {
        FamilyPredefRef::RefName name;
        double x;
    } rows[] = {{FamilyPredefRef::Left, -kEnd},
                {FamilyPredefRef::Right, kEnd},
                {FamilyPredefRef::MemberLeft, -kEnd},
                {FamilyPredefRef::MemberRight, kEnd}};
    Arr<ElementId> ids;
    for (int i = 0; i < 4; ++i) {
        RefPlane* plane = drawing.addPlane(0, rows[i].x);
        plane->setReferenceName(rows[i].name);
        planes[i] = plane;
        ids.push_back(plane->getId());
    }
    // The centre plane isn't one of the four drawn above, so it is looked up by its reference name
    // and follows them in the list.
    for (const ElementId id : doc->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (doc->getElementAs<RefPlane>(id)->getReferenceName() == FamilyPredefRef::CenterLeftRight)
            ids.push_back(id);
    family->updateDummyRefIds(ids);
}

void drawBeam(ADocument* doc, double width, double height, double lineAboveBottom, double web) {
    const RefPlane* planes[4];
    addMemberPlanes(doc, planes);
    Drawing drawing(doc);
    const auto addPart = [&](double from, double to, double thickness) {
        const double low = from - lineAboveBottom, high = to - lineAboveBottom;
        VarSketch* side = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(1, 0)),
                                            {{-kEnd, 0, low}, {kEnd, 0, low}, {kEnd, 0, high}, {-kEnd, 0, high}});
        // Curves are counted from the first corner, so curve 3 is the edge at -kEnd and curve 1
        // the edge at kEnd.
        drawing.addDimension(planes[2], side->getCurveElem(3), {1, 0, 0}, side, true);
        drawing.addDimension(planes[3], side->getCurveElem(1), {1, 0, 0}, side, true);
        ExtrusionElem::create(doc, side, -thickness / 2, thickness / 2);
    };
    // An I-joist 300 high gets flanges of 60 with a web of 180 between them. Without a web, the
    // first part takes the full height and is the whole beam.
    const double flange = web > 0 ? height / 5 : height;
    addPart(0, flange, width);
    if (web > 0) {
        addPart(flange, height - flange, web);
        addPart(height - flange, height, width);
    }
}

// Extrudes the outline from the plane at one end to the plane at the other.
template <class Outline>
static void drawSweptBeam(ADocument* doc, Outline drawOutline) {
    const RefPlane* planes[4];
    addMemberPlanes(doc, planes);
    Drawing drawing(doc);
    ExtrusionElem* beam =
        ExtrusionElem::create(doc, drawOutline(drawing, drawing.addSketchPlane(planes[2])), 0, 2 * kEnd);
    // The near end lies in the sketch plane. The far face is only at a depth of 8, so it needs
    // this lock to follow its plane.
    const GeomRef end(beam->getId(), beam->getEndFaceId(1));
    LinearConstraint::create(doc, {Drawing::refTo(planes[3]), end}, {1, 0, 0}, {0, 0, 1})
        ->setSegLocked(drawing.evaluator, 0, true);
}

void drawBeam(ADocument* doc, const std::vector<XYZ>& section) {
    drawSweptBeam(doc, [&](Drawing& drawing, const SketchPlane* plane) {
        std::vector<XYZ> corners;
        for (const XYZ& corner : section)
            corners.push_back({-kEnd, corner.x, corner.y});
        return drawing.addSketch(plane, corners);
    });
}

void drawRoundBeam(ADocument* doc, double radius) {
    drawSweptBeam(doc, [&](Drawing& drawing, const SketchPlane* plane) {
        VarSketch* outline = drawing.draw(new VarSketch(doc, plane->getId()));
        // Two half circles, from 0 to pi and from pi to 2 pi, close the outline.
        for (const double from : {0.0, std::numbers::pi})
            outline->addCurve(
                Owner<GCurve>(new GArc({-kEnd, 0, 0}, {0, 1, 0}, {0, 0, 1}, radius, from, from + std::numbers::pi)));
        return outline;
    });
}

void drawPost(ADocument* doc, double width) {
    Drawing drawing(doc);
    const auto* family = asKindOf<Family>(doc->getOwnerFamilyBase());
    const auto* lower = doc->getElementAs<Level>(family->getDummyRefId(0));
    const auto* upper = doc->getElementAs<Level>(family->getDummyRefId(1));
    // The sketch starts at z = 0, so this elevation is the height of the post only with the lower
    // level at 0.
    const double height = upper->getElevation(), half = width / 2;
    VarSketch* side = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(1, 0)),
                                        {{-half, 0, 0}, {half, 0, 0}, {half, 0, height}, {-half, 0, height}});
    drawing.addDimension(lower, side->getCurveElem(0), {0, 0, 1}, side, true);
    drawing.addDimension(upper, side->getCurveElem(2), {0, 0, 1}, side, true);
    ExtrusionElem::create(doc, side, -half, half);
}
