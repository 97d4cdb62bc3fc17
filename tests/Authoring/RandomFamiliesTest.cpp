// Draws families at random and checks them against rules that need no expected figures:
// - Labelled, locked and equal dimensions measure what they should, or the change is refused with a reason.
// - The family is the same whether it was drawn in one change, redone, reopened or created again.
// - It is also the same after a value was changed and restored.
// - Instances in buildings look like the family, also when mirrored.
//
// To add a way of drawing, add a row to `ways`. More seeds find more. A failure reports the shortest sequence of steps
// that causes it.
#include "Formex/Edge.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/BlendElem.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/SweepElem.h"
#include "Pictal/GArc.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "tests/Loading/Shop.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;

// The bounding box and volume of the visible solids.
struct Look {
    // The box starts inverted, so the first point replaces both corners. A volume of 0 marks a
    // Look without solids, which say and sideOf depend on.
    XYZ low{1e9, 1e9, 1e9}, high = -1 * low;
    double volume = 0;

    void add(const Element* element, const Trf& way = Trf()) {
        OwnerArr<ElemGeometry> solids;
        ElemGeometry::makeElemGeometries(element, &solids);
        for (const ElemGeometry* placed : solids) {
            const Geometry* solid = placed->getGeometry();
            volume += solid->computeVolume();
            // Each edge is sampled at its start and its middle. The middle catches the bulge of an
            // arc: the two halves of a disc give points at 0, 90, 180 and 270 degrees, and so its
            // full extent. A point goes through the solid's own placement first and through way
            // second.
            for (int edge = 0; edge < solid->getNumEdges(); ++edge)
                for (const double at : {0.0, 0.5}) {
                    XYZ point;
                    solid->getEdge(edge)->evalxyz(at, point.data());
                    addPoint(way.mapPoint(placed->getTrf().mapPoint(point)));
                }
        }
    }
    void addPoint(const XYZ& point) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
    std::string say() const {
        // Looks are compared as text, so noise must not change a digit. 0.0625 could print as
        // 0.062 or 0.063, but 0.062517 gives 0.063 either way. A tiny negative number also prints
        // as 0.000 and not as -0.000.
        constexpr double off = 1.7e-5;  // keeps figures away from rounding limits
        return volume == 0 ? "nothing"
                           : AString::format("%.3f %.3f %.3f to %.3f %.3f %.3f, volume %.3f", low.x + off, low.y + off,
                                             low.z + off, high.x + off, high.y + off, high.z + off, volume + off)
                                 .c_str();
    }
};

// Steps are plain numbers, so that each can be left out, or repeated in another document.
using Steps = std::vector<unsigned>;

// Both sides are functions, evaluated again at each check, since later steps move planes and
// change values. They hold ids and a pointer to the family that made them, so rules are only valid
// for that one family object.
struct Rule {
    std::string name;
    std::function<double()> due, found;
};
// What the test knows about the family besides its document. An undo doesn't touch it, so judge
// copies it before a change and puts it back if the change is refused.
struct Drawn {
    // The planes are listed by axis: x, y, z. The first of each list lies at the origin, and the
    // first three sizes are those made by the constructor.
    std::vector<ElementId> planes[3], sizes, forms, parts;
    std::set<std::pair<ElementId, int>> held;  // parts constrained along an axis
    std::vector<Rule> rules;
};

struct RandomFamily : FamilyDraft, Drawn {
    // The numbers of this generator are fixed by the C++ standard, and roll takes a plain
    // remainder, so a seed means the same on each platform. A standard distribution would not
    // guarantee that.
    std::mt19937 dice;
    std::string why;  // why the last change was refused, or its warnings

    explicit RandomFamily(const std::vector<AString>& partFiles) {
        change([&] {
            for (const AString& file : partFiles)
                author.load(file);
            // Gives each axis a plane at 0 and one at 3, with a size of its own as the label.
            // Later steps depend on this: planes and sizes are not empty, and sizes has at least
            // three entries, one for each axis.
            for (const int axis : {0, 1, 2}) {
                planes[axis].push_back(author.addPlane(axis, 0)->getId());
                addPlane(axis, planes[axis][0], 3, addSize(3));
            }
        });
    }

    // ---- Random choices
    int roll(int sides) { return static_cast<int>(dice() % sides); }
    // An empty list gives an invalid id, which callers must expect for forms and parts.
    ElementId any(const std::vector<ElementId>& ids) {
        return ids.empty() ? ElementId() : ids[roll(static_cast<int>(ids.size()))];
    }
    template <class T>
    T* get(ElementId id) const {
        return doc.getElementAs<T>(id);
    }
    double at(int axis, ElementId plane) const { return get<RefPlane>(plane)->getOrigin()[axis]; }
    // Two planes, the lower one first. False if they coincide.
    bool anyTwo(int axis, ElementId (&two)[2]) {
        // Both picks may be the same plane, which gives a distance of 0 and thus false. Planes 0.1
        // apart or less are refused too, so that no form becomes too thin.
        two[0] = any(planes[axis]), two[1] = any(planes[axis]);
        if (at(axis, two[0]) > at(axis, two[1]))
            std::swap(two[0], two[1]);
        return at(axis, two[1]) - at(axis, two[0]) > 0.1;
    }
    double valueOf(ElementId param) const {
        ParamStorage value;
        family->getDefaultParams()->getParam_(param, &value);
        return value.getDbl();
    }
    // -1: its lower side, 0: its middle, 1: its upper side.
    double sideOf(ElementId id, int axis, int side) const {
        Look look;
        if (const Element* element = doc.getElement(id))
            look.add(element);
        // With low 1 and high 3, the sides -1, 0 and 1 give 1, 2 and 3. An element that is gone or
        // has no volume gives NAN, and findBrokenRule then passes over the rule.
        return look.volume == 0 ? NAN : 0.5 * ((1 - side) * look.low[axis] + (1 + side) * look.high[axis]);
    }
    ElementId addParam(ParamDef* definition, const ParamStorage& value) {
        // The number is the count of parameters so far, so names differ within a family, and a
        // family drawn again with the same steps gets the same names. Formulas refer to these
        // names.
        definition->setName_(AString::format("P%d", family->getDefaultParams()->listFamParams(true, true).size()));
        return family->createParam(Owner<ParamDef>(definition), value);
    }
    ElementId addSize(double value) { return sizes.emplace_back(addParam(new ParamDefValue, value)); }

    // ---- Ways to draw; false if the family lacks what they need
    bool addPlane(int axis, ElementId from, double gap, ElementId label) {
        // The plane is drawn where the dimension will hold it, so gap must equal the label's
        // present value. Without a label the dimension is locked at gap instead.
        const ElementId to = author.addPlane(axis, at(axis, from) + gap)->getId();
        LinearConstraint* held =
            author.addDimension(get<RefPlane>(from), get<RefPlane>(to), vecGetBasis(axis), nullptr, !label.isValid());
        if (label.isValid())
            held->setSegParamId(author.evaluator, 0, label);
        planes[axis].push_back(to);
        // With a label the rule follows the size, so it still holds after another value is set.
        // From a plane at 2, a size that changes from 3 to 1.5 moves the expected place from 5 to
        // 3.5.
        rules.push_back({"a plane", [=, this] { return at(axis, from) + (label.isValid() ? valueOf(label) : gap); },
                         [=, this] { return at(axis, to); }});
        return true;
    }
    bool drawPlane() {
        // The roll picks among a locked distance, an existing size as the label, a new size with a
        // formula, and a new size without one.
        const int axis = roll(3), how = roll(4);
        const ElementId from = any(planes[axis]), other = any(sizes);
        if (how == 0)
            return addPlane(axis, from, 1 + roll(3), ElementId());
        if (how == 1)
            return addPlane(axis, from, valueOf(other), other);
        const ElementId size = addSize(1 + roll(3));
        AString name;
        // The formula is set before the size is read for the gap, so the plane is drawn at the
        // calculated distance. A nonzero result means that the formula was refused.
        if (how == 2 && family->setFormula(size, doc.getElement(other)->getName(&name) + " / 2 + 100 mm"))
            return false;
        return addPlane(axis, from, valueOf(size), size);
    }
    bool drawMiddle() {
        const int axis = roll(3);
        ElementId ends[2];
        if (!anyTwo(axis, ends))
            return false;
        const ElementId from = ends[0], to = ends[1],
                        middle = author.addPlane(axis, (at(axis, from) + at(axis, to)) / 2)->getId();
        // The references run from one end over the middle to the other, which gives the two
        // segments that are set equal.
        LinearConstraint::create(&doc,
                                 {Drawing::refTo(get<RefPlane>(from)), Drawing::refTo(get<RefPlane>(middle)),
                                  Drawing::refTo(get<RefPlane>(to))},
                                 vecGetBasis(axis), vecGetBasis((axis + 1) % 3))
            ->setSegsEqual(true);
        planes[axis].push_back(middle);
        rules.push_back({"a plane in the middle", [=, this] { return (at(axis, from) + at(axis, to)) / 2; },
                         [=, this] { return at(axis, middle); }});
        return true;
    }
    // Its upper end may be driven by a size.
    bool note(FormBetweenEnds* form, ElementId foot) {
        // About half of the forms get a size for their height; the others keep the end they were
        // created with and are checked at the foot only.
        const ElementId id = form->getId(), height = roll(2) ? any(sizes) : ElementId();
        forms.push_back(id);
        rules.push_back(
            {"the foot of a form", [=, this] { return at(2, foot); }, [=, this] { return sideOf(id, 2, -1); }});
        if (!height.isValid())
            return true;
        rules.push_back({"the top of a form", [=, this] { return at(2, foot) + valueOf(height); },
                         [=, this] { return sideOf(id, 2, 1); }});
        // The bound end counts from the sketch at the foot, hence the sum in the rule above.
        // Binding returns nonzero on failure, and the whole step is then refused.
        return !PEP::bindProp(form, form->getEndParamId(1), height);
    }
    void expectBetween(ElementId form, int axis, const ElementId (&ends)[2]) {
        const ElementId from = ends[0], to = ends[1];
        for (const int side : {-1, 1})
            rules.push_back({"a side of a form",
                             [=, this] {
                                 // The ends were in order when the form was drawn, but another
                                 // value can move one plane past the other. The lower side is
                                 // therefore looked up at each check.
                                 const double a = at(axis, from), b = at(axis, to);
                                 return side < 0 ? std::min(a, b) : std::max(a, b);
                             },
                             [=, this] { return sideOf(form, axis, side); }});
    }
    // Locks a line, or one of its ends, to a plane.
    void lock(ElementId plane, const GeomRef& line, int axis, const VarSketch* sketch, bool isNamed = true) {
        LinearConstraint::create(&doc, {Drawing::refTo(get<RefPlane>(plane)), line}, vecGetBasis(axis),
                                 sketch->getNorm(), isNamed ? sketch->getId() : ElementId())
            ->setSegLocked(author.evaluator, 0, true);
    }
    VarSketch* drawOutline(const SketchPlane* plane, double z, const ElementId (&x)[2], const ElementId (&y)[2]) {
        const double left = at(0, x[0]), right = at(0, x[1]), front = at(1, y[0]), back = at(1, y[1]);
        // The corners run front left, front right, back right, back left, so curves 0 to 3 are the
        // front, right, back and left sides. The list of planes below must keep that order.
        VarSketch* outline =
            author.addSketch(plane, {{left, front, z}, {right, front, z}, {right, back, z}, {left, back, z}});
        const ElementId sides[] = {y[0], x[1], y[1], x[0]};
        // Curves 0 and 2 run along x and are held in y; curves 1 and 3 run along y and are held in
        // x.
        for (int i = 0; i < 4; ++i)
            lock(sides[i], Drawing::refTo(outline->getCurveElem(i)), i % 2 ? 0 : 1, outline);
        return outline;
    }
    bool drawBoard() {
        ElementId x[2], y[2];
        const ElementId foot = any(planes[2]);
        if (!anyTwo(0, x) || !anyTwo(1, y))
            return false;
        const SketchPlane* plane = author.addSketchPlane(get<RefPlane>(foot));
        const double z = at(2, foot);
        VarSketch* outline = drawOutline(plane, z, x, y);
        // Two boards in three are extrusions, the rest blends. A blend gets the same outline at
        // both ends, so it has the same shape and the same rules apply. The cast gives both
        // branches a common type.
        FormBetweenEnds* form = roll(3) ? static_cast<FormBetweenEnds*>(ExtrusionElem::create(&doc, outline, 0, 1))
                                        : BlendElem::create(&doc, outline, drawOutline(plane, z, x, y), 0, 1);
        expectBetween(form->getId(), 0, x);
        expectBetween(form->getId(), 1, y);
        return note(form, foot);
    }
    bool drawDisc() {
        ElementId x[2];
        const ElementId y = any(planes[1]);
        if (!anyTwo(0, x))
            return false;
        const double radius = (at(0, x[1]) - at(0, x[0])) / 2;
        VarSketch* outline = author.draw(new VarSketch(&doc, floor->getId()));
        for (const int half : {0, 1}) {
            // Half 0 goes from 0 to pi, from the right end to the left; half 1 returns from pi to
            // 2 pi.
            const CurveElem* arc = outline->addCurve(Owner<GCurve>(new GArc(
                {at(0, x[0]) + radius, at(1, y), 0}, {1, 0, 0}, {0, 1, 0}, radius, half * kPi, (half + 1) * kPi)));
            for (const int end : {0, 1})
                for (const int axis : {0, 1})
                    lock(axis ? y : x[end == half], GeomRef(arc->getId(), -1, end), axis, outline, false);
        }
        FormBetweenEnds* disc = ExtrusionElem::create(&doc, outline, 0, 1);
        const ElementId id = disc->getId();
        expectBetween(id, 0, x);
        rules.push_back(
            {"the middle of a disc", [=, this] { return at(1, y); }, [=, this] { return sideOf(id, 1, 0); }});
        return note(disc, planes[2][0]);
    }
    bool drawRail() {
        ElementId x[2], y[2], z[2];
        if (!anyTwo(0, x) || !anyTwo(1, y) || !anyTwo(2, z))
            return false;
        VarSketch* path = author.draw(new VarSketch(&doc, floor->getId()));
        const double left = at(0, x[0]), front = at(1, y[0]), back = at(1, y[1]), low = at(2, z[0]), high = at(2, z[1]);
        // The path runs along the front plane on the floor, from the left plane to the right one.
        // Its ends are locked to those planes, so the rail's length follows them.
        const CurveElem* line = path->addCurve(Owner<GCurve>(new GLine({left, front, 0}, {at(0, x[1]), front, 0})));
        lock(y[0], Drawing::refTo(line), 1, path);
        for (const int end : {0, 1})
            lock(x[end], GeomRef(line->getId(), -1, end), 0, path);
        // The profile stands on the left plane, where the path begins, at right angles to it. Its
        // curves are the bottom, back, top and front, which is the order of the planes in sides.
        VarSketch* profile =
            author.addSketch(author.addSketchPlane(get<RefPlane>(x[0])),
                             {{left, front, low}, {left, back, low}, {left, back, high}, {left, front, high}});
        const ElementId sides[] = {z[0], y[1], z[1], y[0]};
        // Here curves 0 and 2 are level and are held in z, while curves 1 and 3 are upright and
        // are held in y.
        for (int i = 0; i < 4; ++i)
            lock(sides[i], Drawing::refTo(profile->getCurveElem(i)), i % 2 ? 1 : 2, profile);
        const ElementId id = forms.emplace_back(SweepElem::create(&doc, path, profile)->getId());
        expectBetween(id, 0, x);
        expectBetween(id, 1, y);
        expectBetween(id, 2, z);
        return true;
    }
    // A lid tilted by an angle.
    bool drawLid() {
        ElementId y[2];
        const ElementId base = any(planes[2]);
        if (!anyTwo(1, y))
            return false;
        // 10 to 50 degrees in steps of 10. The parameter is not added to sizes, so later steps
        // don't change it, and the rule below may use the angle as a constant.
        const double angle = (1 + roll(5)) * kPi / 18;
        const ElementId label = addParam(new ParamDefValue(ElementId(), UnitType::Angle), angle);
        // The joint is the line where the lid meets its base plane. From there the lid extends 3
        // along the slope and, in y, from one plane to the other.
        const XYZ joint(0, at(1, y[0]), at(2, base)), along(3 * std::cos(angle), 0, 3 * std::sin(angle)),
            across(0, at(1, y[1]) - at(1, y[0]), 0);
        const RefPlane* plane =
            author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 1, 0}, joint, joint + along));
        OwnerArr<SegInPlaneRef> refs;
        refs.append(new GeomSegInPlaneRef(Drawing::refTo(get<RefPlane>(base))));
        refs.append(new GeomSegInPlaneRef(Drawing::refTo(plane)));
        author.draw(new AngularDim(&doc, std::move(refs), joint, 1, {0, -1, 0}, {1, 0, 0}))
            ->setSegParamId(author.evaluator, 0, label);
        VarSketch* outline = author.addSketch(author.addSketchPlane(plane),
                                              {joint, joint + along, joint + along + across, joint + across});
        // Curves 0 and 2 run up the slope, one at each y plane; curves 1 and 3 join them.
        for (const int side : {0, 1})
            lock(y[side], Drawing::refTo(outline->getCurveElem(2 * side)), 1, outline);
        const ElementId id = ExtrusionElem::create(&doc, outline, 0, 0.5)->getId();
        expectBetween(id, 1, y);
        // The slope of length 3 rises by its sine, and the thickness of 0.5, at right angles to
        // it, adds its cosine. At 30 degrees that is 1.5 + 0.433 = 1.933. The rule compares a
        // difference of heights, so it holds even if the base plane moves.
        rules.push_back({"the rise of a lid", [=] { return 3 * std::sin(angle) + 0.5 * std::cos(angle); },
                         [=, this] { return sideOf(id, 2, 1) - sideOf(id, 2, -1); }});
        return true;
    }
    bool cutHole() {
        ElementId x[2], y[2];
        const ElementId form = any(forms);
        // A form that already belongs to a combination is not cut again.
        if (!form.isValid() || GeomCombination::getContainingGeomCombination(get<Element>(form)) || !anyTwo(0, x) ||
            !anyTwo(1, y))
            return false;
        const Element* hole = ExtrusionElem::create(&doc, drawOutline(floor, 0, x, y), -1, 0.5, true);
        // This looks at names only and drops such rules for the whole family, not just for the
        // form that is cut. The name given to a new rule therefore decides whether it survives a
        // hole.
        std::erase_if(rules,
                      [](const Rule& rule) { return rule.name.ends_with("form"); });  // the void may remove all of it
        return GeomCombination::create(&doc, {form, hole->getId()});
    }
    bool addSwitch() {
        // If the parameter starts as 0, the element is hidden, and visit leaves it out of the
        // look.
        const ElementId what = any(roll(2) ? forms : parts);
        return what.isValid() &&
               !PEP::bindProp(get<Element>(what), IS_VISIBLE_PARAM, addParam(new ParamDefYesNo, roll(2)));
    }
    bool placePart() {
        const ElementId id =
            author
                .place(author.findType(roll(2) ? "Block" : "Peg", "K"), {1.0 + roll(4), 1.0 + roll(4), 1.0 * roll(2)})
                ->getId();
        parts.push_back(id);
        // One part in three is mirrored at the plane x = 2, which takes a part from x = 1 to x =
        // 3.
        return roll(3) || !mirrorElements(&doc, {id}, Plane({1, 0, 0}, {2, 0, 0}));
    }
    bool bindPart() {
        const ElementId id = any(parts), size = any(sizes);
        // Axis 0 is the width and axis 2 the height. The depth is not bound here; drawPart creates
        // it without the extra flag that the other two get.
        const int axis = 2 * roll(2);
        if (!id.isValid() || PEP::isBoundProp(get<Element>(id), ElementId()))
            return false;
        rules.push_back({"the size of a part", [=, this] { return valueOf(size); },
                         [=, this] { return sideOf(id, axis, 1) - sideOf(id, axis, -1); }});
        const auto* type = get<ElementType>(get<Element>(id)->getTypeId());
        return !PEP::bindProp(get<Element>(id), author.findParameter(type, axis ? "Height" : "Width"), size);
    }
    // Constrains one of its sides or its middle to a plane, or to a labelled distance from it.
    bool holdPart() {
        const ElementId id = any(parts), size = any(sizes);
        // The height has no middle reference, as drawPart names only its two ends, so only 0 or 2
        // is possible there.
        const int axis = roll(3), which = axis == 2 ? 2 * roll(2) : roll(3);
        const ElementId plane = any(planes[axis]);
        auto* part = get<FamilyInstance>(id);
        // A second constraint along the same axis would compete with the first, so it is refused.
        // If the step fails later on, judge restores held with the rest of Drawn.
        if (!part || !held.insert({id, axis}).second)
            return false;
        // The number must match those that drawPart assigns: three for each axis, for the lower
        // side, the middle and the upper side. Axis 1 with which 2 gives 5, the upper side in y.
        const auto kind = static_cast<FamilyInstanceReferenceType::Enum>(3 * axis + which);
        GeomRef side;
        part->convertPickToGeomRef(*part->getReferences(kind)[0], &side);
        LinearConstraint* lock = LinearConstraint::create(&doc, {Drawing::refTo(get<RefPlane>(plane)), side},
                                                          vecGetBasis(axis), vecGetBasis((axis + 1) % 3));
        const double gap = lock->getSegValue(author.evaluator, 0);
        // Only the middle gets a label, and only at a positive distance, as a size cannot stand
        // for 0. Otherwise the part is locked at the distance where it happens to be.
        const bool isLabelled = which == 1 && gap > 0 && roll(2);
        if (isLabelled)
            lock->setSegParamId(author.evaluator, 0, size);
        else
            lock->setSegLocked(author.evaluator, 0, true);
        const int seen = which - 1;
        rules.push_back({"the place of a part", [=, this] { return isLabelled ? valueOf(size) : gap; },
                         [=, this] {  // a mirrored part has its sides swapped
                             // Measures both the chosen side and the opposite one, and takes the
                             // one closer to the gap. With a gap of 1 and distances of 1.5 and 1,
                             // the index is 1 and the result 1. For the middle both are the same.
                             const double far[] = {std::fabs(sideOf(id, axis, seen) - at(axis, plane)),
                                                   std::fabs(sideOf(id, axis, -seen) - at(axis, plane))};
                             return far[std::fabs(far[1] - gap) < std::fabs(far[0] - gap)];
                         }});
        return true;
    }
    bool exchangePart() {
        auto* part = get<FamilyInstance>(any(parts));
        // The part's type now comes from a new parameter, which starts with type L of either
        // family, so a Block may turn into a Peg.
        return part && !PEP::bindSymbol(part, addParam(new ParamDefFamType(ElementId(), OST_Furniture),
                                                       author.findType(roll(2) ? "Block" : "Peg", "L")->getId()));
    }
    bool drawRow() {
        const ElementId what = any(roll(2) ? forms : parts);
        // The array starts with 2 or 3 members, 4 apart upwards. Its distance is then bound to a
        // size, which replaces the 4.
        BaseArray* row =
            what.isValid() ? BaseArray::create(&doc, {what}, Trf::translation({0, 0, 4}), 2 + roll(2)) : nullptr;
        if (!row)
            return false;
        row->setCountParam(addParam(new ParamDefInt, row->getCount()));
        return !PEP::bindProp(row, ARRAY_DISTANCE, any(sizes));
    }
    bool giveValue() { return !family->setValue(any(sizes), 1 + 0.5 * roll(6)); }
    bool addType() {
        // Only the constructor's three sizes are used, as they exist in each family. The type
        // gives one of them 3, 3.5 or 4.
        return !author.addType(AString::format("T%d", family->getFamilyTypeTable()->size()),
                               {{sizes[roll(3)], 3 + 0.5 * roll(3)}});
    }

    struct Way {
        const char* name;
        bool (RandomFamily::*draw)();
    };
    // A way that is listed twice is drawn twice as often. The remainder of a step selects the row:
    // with 18 rows, step 24 selects row 6, the lid. Adding or moving a row therefore changes what
    // the existing seeds draw.
    static constexpr Way ways[] = {
        {"plane", &RandomFamily::drawPlane},    {"middle", &RandomFamily::drawMiddle},
        {"board", &RandomFamily::drawBoard},    {"board", &RandomFamily::drawBoard},
        {"disc", &RandomFamily::drawDisc},      {"rail", &RandomFamily::drawRail},
        {"lid", &RandomFamily::drawLid},        {"hole", &RandomFamily::cutHole},
        {"switch", &RandomFamily::addSwitch},   {"part", &RandomFamily::placePart},
        {"part", &RandomFamily::placePart},     {"part's size", &RandomFamily::bindPart},
        {"hold", &RandomFamily::holdPart},      {"hold", &RandomFamily::holdPart},
        {"other", &RandomFamily::exchangePart}, {"row", &RandomFamily::drawRow},
        {"value", &RandomFamily::giveValue},    {"type", &RandomFamily::addType},
    };
    static const Way& wayOf(unsigned step) { return ways[step % std::size(ways)]; }
    bool draw(unsigned step) {
        // Seeding with the step makes its choices depend only on that number and on the family as
        // it is. Leaving out another step doesn't shift the random numbers of this one.
        dice.seed(step);
        return (this->*wayOf(step).draw)();
    }

    // ---- Changes and their results
    bool attempt(const std::function<bool()>& work) {
        // Messages of earlier changes must go first, or they would count as warnings of this one.
        doc.getFailures()->clearShown();
        Transaction transaction({}, &doc, "Change");
        // This text stands if the work itself returns false; a failed commit is handed the same
        // variable for its own reason. A commit that succeeds returns 0, and why then holds the
        // warnings, or nothing.
        AString reason("There is nothing to draw it with");
        const bool isDone = work() && !transaction.commit(&reason);
        why = isDone ? Shop::takeMessages(doc) : reason.c_str();
        return isDone;
    }
    std::string findBrokenRule() const {
        for (const Rule& rule : rules)
            if (const double due = rule.due(), found = rule.found();
                std::fabs(due - found) > 1e-5)  // not if the form is gone
                return AString::format("%s is at %g, not %g", rule.name.c_str(), found, due).c_str();
        return "";
    }
    // Visits forms and parts as they appear in components. Authors also see hidden elements, voids, and members of
    // combinations.
    template <class Work>
    static void visit(const ADocument& from, Work work) {
        for (const ElementId id : from.getAllElementIds()) {
            const Element* element = from.getElement(id);
            const auto* form = asKindOf<GenSweep>(element);
            const auto* whole = asKindOf<GeomCombination>(element);
            // Elements of nested families have another family id and are skipped; they are seen
            // through the instance that contains them. A combination stands in for its members, so
            // their volume isn't counted twice.
            if (element->getFamilyId() != from.getOwnerFamilyId() ||
                !(form || whole || asKindOf<FamilyInstance>(element)) ||
                (form && (form->isVoid() || GeomCombination::getContainingGeomCombination(form))))
                continue;
            // For a combination, the first solid tells whether it is visible. An element without
            // this parameter counts as visible, and so does one whose value is not an integer.
            const Owner<ParameterValue> shown =
                (whole ? whole->getFirstSolid() : element)->getParameterValue(IS_VISIBLE_PARAM);
            if (!shown || !shown->isInteger() || shown->asInteger())
                work(element);
        }
    }
    std::string look() const { return measureLooks(doc); }
    static std::string measureLooks(const ADocument& from) {
        // Sorted, because ids and the order of elements may differ between documents that look the
        // same. Two equal elements still give two lines.
        std::multiset<std::string> all;
        visit(from, [&](const Element* element) {
            Look look;
            look.add(element);
            all.insert(look.say());
        });
        std::string text;
        for (const std::string& line : all)
            text += "\n  " + line;
        return text;
    }
};

struct RandomFamiliesTest : Shop, testing::WithParamInterface<int> {
    std::vector<AString> partFiles;

    // Makes the two parts that families nest. Peg is shared and Block is not, so both kinds of
    // nesting are tested. Type K keeps the drawn sizes, and type L has a depth of 0.75.
    RandomFamiliesTest() {
        for (const char* name : {"Block", "Peg"}) {
            FamilyDraft part;
            part.change([&] { part.family->setShared(*name == 'P'); });
            part.change([&] { drawPart(&part, *name == 'B' ? XYZ(1, 0.5, 1) : XYZ(0.5, 0.5, 2)); });
            part.addType("K");
            part.addType("L", {{part.find("Depth"), 0.75}});
            EXPECT_EQ(DocumentFile::saveAs(&part.doc, partFiles.emplace_back(pathOf(name))), Err_Success);
        }
    }
    // Centred on the origin, at ground level.
    static void drawPart(FamilyDraft* part, const XYZ& size) {
        Drawing& author = part->author;
        const RefPlane* planes[3][2];
        // Width and Height get the flag that Depth lacks, and they are the two that bindPart binds
        // on a placed part.
        const ElementId params[] = {part->addLength("Width", size.x, true), part->addLength("Depth", size.y),
                                    part->addLength("Height", size.z, true)};
        const auto name = [](RefPlane* plane, int ref) {
            plane->setReferenceName(static_cast<FamilyPredefRef::RefName>(ref));
            return plane;
        };
        for (int axis = 0; axis < 3; ++axis) {
            const RefPlane* middle = axis < 2 ? name(author.addPlane(axis, 0), 3 * axis + 1) : nullptr;
            // Width and depth are spread around 0, while the height starts at 0: a width of 1
            // gives planes at -0.5 and 0.5, a height of 2 gives planes at 0 and 2.
            const double low = axis < 2 ? -size[axis] / 2 : 0;
            for (const int end : {0, 1})
                planes[axis][end] = name(author.addPlane(axis, low + end * size[axis]), 3 * axis + 2 * end);
            author.addDimension(planes[axis][0], planes[axis][1], vecGetBasis(axis))
                ->setSegParamId(author.evaluator, 0, params[axis]);
            // Equal segments keep the middle plane centred when the size changes, and holdPart
            // refers to that plane.
            if (middle)
                LinearConstraint::create(
                    &part->doc,
                    {Drawing::refTo(planes[axis][0]), Drawing::refTo(middle), Drawing::refTo(planes[axis][1])},
                    vecGetBasis(axis), {0, 0, 1})
                    ->setSegsEqual(true);
        }
        const double x = size.x / 2, y = size.y / 2;
        VarSketch* outline = author.addSketch(part->floor, {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}});
        // In the order of the outline's curves: front, right, back, left. Each curve is locked to
        // its plane, so the outline follows the sizes.
        const RefPlane* sides[] = {planes[1][0], planes[0][1], planes[1][1], planes[0][0]};
        for (int i = 0; i < 4; ++i)
            author.addDimension(sides[i], outline->getCurveElem(i), vecGetBasis(i % 2 ? 0 : 1), outline, true);
        ExtrusionElem* form = ExtrusionElem::create(&part->doc, outline, 0, size.z);
        PEP::bindProp(form, form->getEndParamId(1), params[2]);
    }

    // Returns the first problem, or an empty text. Changes that cause warnings are undone, as a careful user would do.
    std::string judge(const Steps& steps) const {
        // The first family is drawn step by step, the second with the accepted steps in a single
        // change.
        RandomFamily family(partFiles), atOnce(partFiles);
        DocTransactions& history = family.doc.getTransactions();
        std::string look = family.look();
        const auto isAccepted = [&](const std::function<bool()>& work) {
            // Copies only the Drawn part, and the assignment below restores only that. The
            // document is restored by the failed transaction, or by the undo if the change went
            // through with warnings.
            const Drawn before = family;
            const bool isDone = family.attempt(work);
            if (isDone && family.why.empty())
                return true;
            if (isDone)
                history.undo();
            static_cast<Drawn&>(family) = before;
            return false;
        };
        Steps accepted;
        for (const unsigned step : steps) {
            // The look is updated only for accepted steps, so after a refusal it still describes
            // the last good state and shows anything left behind. Rules are checked in either
            // case.
            if (isAccepted([&] { return family.draw(step); })) {
                accepted.push_back(step);
                look = family.look();
            } else if (family.why.empty() || family.look() != look) {
                return "A refused change leaves something, or gives no reason: " + family.why + family.look();
            }
            if (const std::string broken = family.findBrokenRule(); !broken.empty())
                return broken;
        }
        // One undo for each accepted step leads back to the start, and as many redos must lead to
        // the same look.
        for (const bool isBack : {true, false})
            for (size_t i = 0; i < accepted.size(); ++i)
                isBack ? history.undo() : history.redo();
        if (family.look() != look)
            return "Redone it is" + family.look() + "\nnot" + look;
        // Repeats the steps without a commit between them, so each one has to find the positions
        // and values that the previous ones left. The first step that fails stops the sequence.
        if (!atOnce.attempt(
                [&] { return std::ranges::all_of(accepted, [&](unsigned s) { return atOnce.draw(s); }); }) ||
            atOnce.look() != look)
            return "In one change it is" + atOnce.look() + "\nnot" + look + "\n" + atOnce.why;

        for (const ElementId size : family.sizes) {
            const double value = family.valueOf(size);
            for (const double other : {value / 2, value + 1}) {
                // A value may be refused, and that is not a problem in itself. If it is accepted,
                // the rules must hold, and the old value must be accepted again and bring back the
                // same look.
                if (!isAccepted([&] { return !family.family->setValue(size, other); }))
                    continue;
                if (const std::string broken = family.findBrokenRule(); !broken.empty())
                    return "With another value " + broken;
                if (!isAccepted([&] { return !family.family->setValue(size, value); }) || family.look() != look)
                    return "After another value it is" + family.look() + "\nnot" + look + "\n" + family.why;
            }
        }
        return judgeFile(&family, look);
    }
    std::string judgeFile(RandomFamily* family, const std::string& look) const {
        const TempFile file;
        DocumentFile::saveAs(&family->doc, file.path);
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        if (!opened || RandomEdits::textOf(*opened) != RandomEdits::textOf(family->doc))
            return "The file does not hold the same";
        // Marking everything as touched makes the document compute its geometry again, so this
        // compares newly made shapes and not the ones read from the file.
        World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
        if (RandomFamily::measureLooks(*opened) != look)
            return "Made anew it is" + RandomFamily::measureLooks(*opened) + "\nnot" + look;

        // The constructor's three sizes grow by 0.5 each. The type Drawn keeps the present values.
        kvo::Map<ElementId, ParamStorage> larger;
        for (int axis = 0; axis < 3; ++axis)
            larger[family->sizes[axis]] = family->valueOf(family->sizes[axis]) + 0.5;
        ADocument building;
        furnish(&building);
        // The order matters, as the types are found by their place at the end of the table below.
        // If a type is refused or causes a warning, the family is not tried in a building, and
        // this isn't reported as a problem.
        for (const char* name : {"Drawn", "Larger"})
            if (!family->attempt(
                    [&] { return !family->author.addType(name, *name == 'L' ? larger : decltype(larger)()); }))
                return "";
        if (!family->why.empty())
            return "";
        if (load(&building, family->doc, "Random"))
            return "It can't be loaded";
        const int numTypes = family->family->getFamilyTypeTable()->size();
        for (const char* name : {"Larger", "Drawn"}) {
            // Larger was added last and Drawn just before it: with 4 types they have the indices 3
            // and 2. The family must show the same type as the placed instance, or the two looks
            // could not agree.
            family->attempt([&] { return !family->family->setCurrentType(numTypes - (*name == 'L' ? 1 : 2)); });
            const Element* placed = nullptr;
            Trf way = Trf::translation({20, 30, 0}), mirror, turn;
            mirror.setMirrorTrf({25, 0, 0}, {1, 0, 0});
            turn.setToRotationAtPoint({10, 10, 0}, {0, 0, 1}, 0.7);
            // The first pass places the instance and the second mirrors and turns it. Both passes
            // compare it with the family.
            for (const bool isTreated : {false, true}) {
                World::changeIn(&building, [&] {
                    if (!isTreated) {
                        placed = Drawing(&building).place(findType(building, (std::string("Random:") + name).c_str()),
                                                          {20, 30, 0});
                        return;
                    }
                    mirrorElements(&building, {placed->getId()}, Plane({1, 0, 0}, {25, 0, 0}));
                    transformElements(&building, {placed->getId()}, turn);
                    // Applied from right to left, in the order of the two calls above: placed,
                    // mirrored, turned. The insertion point (20, 30) goes to (30, 30) in the
                    // mirror at x = 25 and is then turned by 0.7 around (10, 10).
                    way = turn * mirror * way;
                });
                Look due, found;
                RandomFamily::visit(family->doc, [&](const Element* element) { due.add(element, way); });
                if (!placed)
                    return "It can't be placed";
                // A shared part such as Peg is an element of its own in the building, so its
                // solids are not found in the placed instance itself.
                Arr<ElementId> pieces{placed->getId()};  // and shared parts
                placed->getSubComponentIds(&pieces);
                for (const ElementId id : pieces)
                    found.add(building.getElement(id));
                if (due.say() != found.say())
                    return std::string(name) + (isTreated ? ", mirrored and turned," : "") +
                           " it is in a building\n  " + found.say() + "\nnot\n  " + due.say();
            }
        }
        return "";
    }
};

TEST_P(RandomFamiliesTest, RandomFamiliesObeyTheRules) {
    std::mt19937 dice(GetParam());
    Steps steps(12);
    // The seed determines all 12 steps, so a failing seed fails again in the same way.
    std::ranges::generate(steps, dice);
    std::string wrong = judge(steps);
    // Leaves out one step at a time, from the last to the first, and keeps the shorter list if it
    // still shows a problem, even a different one. Going backwards keeps the index valid after a
    // removal. With no problem the loop doesn't run.
    for (size_t i = steps.size(); !wrong.empty() && i-- > 0;) {
        Steps fewer = steps;
        fewer.erase(fewer.begin() + i);
        if (const std::string still = judge(fewer); !still.empty())
            steps = fewer, wrong = still;
    }
    std::string names;
    for (const unsigned step : steps)
        names += std::string(names.empty() ? "" : ", ") + RandomFamily::wayOf(step).name;
    EXPECT_EQ(wrong, "") << "after: " << names;
}
// Each number is a seed and becomes a test of its own.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomFamiliesTest, testing::Values(6, 18, 30, 111));

}  // namespace
