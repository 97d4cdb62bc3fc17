/*
 * Draws small families in documents of their own, saves them, and computes the shapes that placed
 * parts of them should have. findNestedPart calls drawNestedPart if a type is not there yet, which
 * chooses a drawing function by the name. A crate needs its content saved first, as drawBlock
 * loads it from the folder of the site. The shape functions repeat the geometry of the drawing
 * functions, so a change to one side has to be made on the other too.
 */
#include "NestedParts.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/Pick.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kKnob = 0.1;

// Forms between planes at both sides of the origin, and at the bottom and top. If there is a `content`, a part of that
// family fills the space instead.
void drawBlock(Site& site, Drawing* author, const std::string& content) {
    const auto [width, depth, height] = kPartSize;
    // Centered in plan but standing on the origin: -0.5, -0.25 and 0 for the drawn size.
    const double low[] = {-width / 2, -depth / 2, 0};
    ElementId sizes[3];
    const RefPlane* top = nullptr;
    for (const int axis : {0, 1, 2}) {
        sizes[axis] = author->addParameter(kSizeNames[axis], kPartSize[axis]);
        author->paper->getOwnerFamilyBase()->setInstanceParam(sizes[axis], true);
        const auto addSide = [&](int side) {
            // Sides count in halves of the size, so those across X are drawn at -0.5, 0 and 0.5.
            // The name 3 * axis + side is the number by which getSide finds the reference again.
            RefPlane* plane = author->addPlane(axis, low[axis] + side / 2.0 * kPartSize[axis]);
            plane->setReferenceName(static_cast<FamilyPredefRef::RefName>(3 * axis + side));
            return plane;
        };
        const RefPlane* middle = axis < 2 ? addSide(1) : nullptr;
        const GeomRef first = Drawing::refTo(addSide(0));
        // Overwritten for each axis. After the loop it is the upper plane of the height, which
        // carries the knob.
        top = addSide(2);
        const XYZ across = vecGetBasis((axis + 1) % 3);
        // Equal segments keep the middle plane halfway between the sides when the parameter
        // changes the whole. The height has no middle plane, hence the check.
        if (middle)
            LinearConstraint::create(author->paper, {first, Drawing::refTo(middle), Drawing::refTo(top)},
                                     vecGetBasis(axis), across)
                ->setSegsEqual(true);
        LinearConstraint::create(author->paper, {first, Drawing::refTo(top)}, vecGetBasis(axis), across)
            ->setSegParamId(author->evaluator, 0, sizes[axis]);
    }
    if (!content.empty()) {
        site.expect(author->load(site.pathOf(content)), "load");
        const ElementType* type = author->findType(content.c_str(), content.c_str());
        Instance* part = author->place(type, {});
        // Ties each size of the inner part to that of the crate, so that it grows along with it.
        // The crate gets no forms of its own.
        for (const int axis : {0, 1, 2})
            site.expect(PEP::bindProp(part, author->findParameter(type, kSizeNames[axis]), sizes[axis]), "bindProp");
        return;
    }
    const auto addBlock = [&](const RefPlane* base, const XYZ& low, const XYZ& high, double end) {
        return ExtrusionElem::create(author->paper,
                                     author->addSketch(author->addSketchPlane(base),
                                                       {low, {high.x, low.y, low.z}, high, {low.x, high.y, low.z}}),
                                     0, end);
    };
    const XYZ corner(low[0], low[1], height), knob(kKnob, kKnob, 0);
    auto* block = addBlock(author->addPlane(2, 0), {low[0], low[1], 0}, {-low[0], -low[1], 0}, height);
    // The upper end follows the height parameter. The knob is sketched on the top plane instead,
    // so it rides up with the block and stays 0.1 high.
    PEP::bindProp(block, block->getEndParamId(1), sizes[2]);
    addBlock(top, corner, corner + knob, kKnob);
}

void drawCube(Drawing* author) {
    const ElementId size = author->addParameter("Size", kCubeSizes[0]);
    const RefPlane* sides[2][2];
    for (const int axis : {0, 1}) {
        for (const int end : {0, 1}) {
            RefPlane* side = author->addPlane(axis, end * kCubeSizes[0]);
            // Ends 0 and 1 become sides 0 and 2, since a cube has no middle planes: 0 and 2 across
            // X, 3 and 5 across Y.
            side->setReferenceName(static_cast<FamilyPredefRef::RefName>(3 * axis + 2 * end));
            sides[axis][end] = side;
        }
        author->addDimension(sides[axis][0], sides[axis][1], vecGetBasis(axis))
            ->setSegParamId(author->evaluator, 0, size);
    }
    const double end = kCubeSizes[0];
    auto* cube = ExtrusionElem::create(author->paper,
                                       author->addSketch(author->addSketchPlane(author->addPlane(2, 0)),
                                                         {{}, {end, 0, 0}, {end, end, 0}, {0, end, 0}}),
                                       0, end);
    // The same parameter drives both dimensions in plan and the height, which keeps the form a
    // cube in all types.
    PEP::bindProp(cube, cube->getEndParamId(1), size);
    for (size_t type = 0; type < kCubeSizes.size(); ++type)
        author->addType(kCubeNames[type], {{size, ParamStorage(kCubeSizes[type])}});
}

void drawSlat(Drawing* author) {
    constexpr double kDrawn = std::numbers::pi / 6;
    ADocument* doc = author->paper;
    const ElementId turn = author->addParameter(
                        "Turn", Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle)), kDrawn),
                    length = author->addParameter("Length", 1);
    for (const ElementId own : {turn, length})
        doc->getOwnerFamilyBase()->setInstanceParam(own, true);
    author->addPlane(0, 0)->setReferenceName(FamilyPredefRef::Left);
    author->addPlane(1, 0);
    author->addPlane(1, 1);
    const RefPlane* level = author->addPlane(2, 0);
    // `along` points up the slope at 30° and `hinge` along Y; together they span the plane of the
    // board.
    const XYZ along(std::cos(kDrawn), 0, std::sin(kDrawn)), hinge(0, 1, 0);
    const auto* plane = author->draw(new RefPlane(doc, ElementId(), ElementId(), hinge, {}, along));
    OwnerArr<SegInPlaneRef> refs;
    for (const RefPlane* ref : {level, plane})
        refs.append(new GeomSegInPlaneRef(Drawing::refTo(ref)));
    // Turning from X towards Z goes about -Y, hence the reversed hinge as axis.
    author->draw(new AngularDim(doc, std::move(refs), {}, 1, -1 * hinge, {1, 0, 0}))
        ->setSegParamId(author->evaluator, 0, turn);
    // Curves 0 and 2 are the two edges parallel to the hinge, so the distance between them is the
    // length of the board.
    VarSketch* outline = author->addSketch(author->addSketchPlane(plane), {{}, hinge, hinge + along, along});
    author->addDimension(outline->getCurveElem(0), outline->getCurveElem(2), along, outline)
        ->setSegParamId(author->evaluator, 0, length);
    ExtrusionElem::create(doc, outline, 0, 0.1);
}

void drawWedge(Drawing* author, int degrees) {
    const std::vector<XYZ> corners = getWedgeCorners(degrees);
    author->addPlane(0, 0)->setReferenceName(FamilyPredefRef::Left);
    // The front runs through the second and third corner, whose line is 1 away from the origin.
    // addWedge relies on that distance.
    author->draw(new RefPlane(author->paper, ElementId(), ElementId(), {0, 0, 1}, corners[1], corners[2]))
        ->setReferenceName(FamilyPredefRef::Front);
    ExtrusionElem::create(author->paper, author->addSketch(author->addSketchPlane(author->addPlane(2, 0)), corners), 0,
                          1);
}

}  // namespace

void drawNestedPart(Site& site, const std::string& name) {
    ADocument doc;
    Drawing author(&doc);
    // "rate" matches both "Crate" and "Shared crate", whatever the case of the C.
    const bool isShared = name.starts_with("Shared"), isCrate = name.ends_with("rate");
    const std::string content = !isCrate ? "" : isShared ? "Shared part" : "Part";
    // Comes before the change below, in which drawBlock loads the saved content. The recursion
    // ends after one step, because neither name of a content ends like a crate's.
    if (isCrate)
        drawNestedPart(site, content);
    site.change(
        [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            const bool isCube = name == "Cube";
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(),
                                                                     isCube ? kCubeCategory : OST_GenericModel);
            doc.getOwnerFamilyBase()->setWorkPlaneBased(name == "Plate");
            doc.getOwnerFamilyBase()->setShared(isShared);
            // The angle follows the six characters of "Wedge ", so "Wedge -40" gives -40.
            if (name.starts_with("Wedge"))
                return drawWedge(&author, std::stoi(name.substr(6)));
            isCube ? drawCube(&author) : name == "Slat" ? drawSlat(&author) : drawBlock(site, &author, content);
        },
        &doc);
    site.expect(DocumentFile::saveAs(&doc, site.pathOf(name)), "saveAs");
}

ElementType* findNestedPart(Site& site, Drawing* drawing, const std::string& name) {
    // The type is looked up under the name of its family, but a cube has named types, of which the
    // first stands for it.
    const AString type = name == "Cube" ? kCubeNames[0] : name.c_str();
    if (!drawing->findType(name.c_str(), type)) {
        drawNestedPart(site, name);
        site.expect(drawing->load(site.pathOf(name)), "load");
    }
    return drawing->findType(name.c_str(), type);
}

ElementId findCubeType(const ADocument& doc, const FamilyBase* family, int size) {
    kvo::Set<ElementId> types;
    // Types are told apart by their displayed text, such as "Cube : Large". The result is an
    // invalid id if none matches.
    ParamDefFamType::addPossibleValues(&doc, family, kCubeCategory, &types, false);
    for (const ElementId type : types)
        if (AString text; ParamDefFamType().getValueText(&doc, type, &text) &&
                          text == (std::string("Cube : ") + kCubeNames[size]).c_str())
            return type;
    return ElementId();
}

ExpectedShape getPartShape(const std::array<double, 3>& size) {
    const auto [width, depth, height] = size;
    const XYZ low(-width / 2, -depth / 2, 0), knob = low + XYZ(0, 0, height);
    return {{makeBox(low, {width / 2, depth / 2, height}), makeBox(knob, knob + XYZ(kKnob, kKnob, kKnob))}, {}};
}

ExpectedShape getSlatShape(double turn, double length) {
    const XYZ along(std::cos(turn), 0, std::sin(turn)), hinge(0, 1, 0);
    // The thickness points along the normal (-sin, 0, cos), which is up for a flat board: at 30°
    // it is (-0.05, 0, 0.087).
    return {{makeBlock({}, hinge, length * along, 0.1 * vecCross(along, hinge))}, {}};
}

std::vector<XYZ> getWedgeCorners(int degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    // Where the line x * cos + y * sin = 1 meets the axes: at 30° (1.155, 0) and (0, 2), at -40°
    // the last one is (0, -1.556). The angle must not be a multiple of 90°, as one of the corners
    // would then run off towards infinity.
    return {{}, {1 / std::cos(angle), 0, 0}, {0, 1 / std::sin(angle), 0}};
}

GeomRef getSide(const FamilyInstance& part, int axis, int side) {
    // Stays as constructed if the part has no such reference.
    GeomRef ref;
    const auto found = part.getReferences(static_cast<FamilyInstanceReferenceType::Enum>(3 * axis + side));
    if (found.size())
        part.convertPickToGeomRef(*found[0], &ref);
    return ref;
}
