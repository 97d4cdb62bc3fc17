// Composes families at random out of constructions with known results: boards with holes, leaves that turn about the
// crossing of two planes, parts that turn with them, and upright parts, alone or in a ring. Then it changes their
// values and compares every corner.
//
// A failure names the fewest constructions and changes that cause it. More seeds cover more combinations, and a new
// construction is one more function that adds an entry to `all`.
#include "Formex/Edge.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "tests/Loading/Shop.h"

#include <numbers>
#include <random>

namespace {

// Angles are kept in degrees in `Values` and turned into radians where they are used or stored.
constexpr double kDegree = std::numbers::pi / 180;
constexpr double kCube = 0.5;
constexpr int kNumSizes = 4;
// `kNames`, `Values` and `Sheet::params` share one index: the four sizes first, then Tilt = 4 and
// Number = 5. An added size has to come before Tilt in all of them.
constexpr const char* kNames[] = {"A", "B", "C", "D", "Tilt", "Number"};
enum : int { Tilt = kNumSizes, Number };

using Values = std::array<double, kNumSizes + 2>;  // lengths in feet, an angle in degrees, a number
using Corners = std::vector<XYZ>;
using Solids = std::vector<Corners>;

// Converts a value to the form its parameter holds: an integer for the number, radians for the
// angle, and a length as it is. A Tilt of 90 is stored as about 1.571.
ParamStorage store(int index, double value) {
    return index == Number ? ParamStorage(static_cast<int>(value))
                           : ParamStorage(index == Tilt ? value * kDegree : value);
}

// The corners of a block with the given edges.
Corners makeBlock(const XYZ& corner, const XYZ& x, const XYZ& y, const XYZ& z) {
    Corners corners;
    // Each bit of i switches one edge on, so 0 is the corner itself and 5 is corner + x + z. The
    // edges may point in any direction, which lets turned blocks use it too.
    for (int i = 0; i < 8; ++i)
        corners.push_back(corner + (i & 1) * x + (i >> 1 & 1) * y + (i >> 2) * z);
    return corners;
}
// The nested part is a cube around its origin.
Corners makeCube(const XYZ& middle, const XYZ& x, const XYZ& y, const XYZ& z) {
    // The axes have to be perpendicular unit vectors. A middle of (1, 1, 2) with the usual axes
    // gives corners from (0.75, 0.75, 1.75) to (1.25, 1.25, 2.25).
    return makeBlock(middle - kCube / 2 * (x + y + z), kCube * x, kCube * y, kCube * z);
}

// A family document while its constructions are drawn. Along each axis, it has planes at 0, at the end of one size, and
// at the end of another one after that.
struct Sheet {
    ADocument doc;
    // It keeps a pointer to `doc`, so the document has to be declared before it.
    Drawing author{&doc};
    std::vector<ElementId> params;
    ElementId angleBetween;  // the members of a ring
    // By axis, then by position along it. They are set while the sheet is drawn, before the
    // constructions that read them.
    const RefPlane* planes[3][3];
};

// The two functions describe the same shape in separate ways: `draw` builds it once with the
// initial values, and `expect` computes its corners for whatever values are current. A mistake in
// either shows up as a difference.
struct Construction {
    std::string name;
    std::function<void(Sheet&)> draw;
    std::function<Solids(const Values&)> expect;
};

// The functions in `all` keep a pointer to the plan that created them, even in a copy of it. That
// plan must therefore outlive its copies, and its `drawn` and `sizesAlong` must not change after
// construction. Reducing a plan respects this, as it only shortens `all` and `changes`.
struct Plan {
    std::mt19937 dice;
    Values drawn;
    std::array<int, 2> sizesAlong[3];
    std::vector<Construction> all;
    std::vector<std::map<int, double>> changes;

    // Every random choice is made here and none while drawing, so a plan can be tried repeatedly
    // and behave the same. The rolls are taken in a fixed order; adding one shifts all later ones
    // and gives each seed a different plan.
    explicit Plan(int seed) : dice(seed) {
        // Sizes are 2.1, 2.7, 3.3 or 3.9. The angle is a multiple of 15 from 0 to 180, and the
        // number is 2 to 4.
        for (int i = 0; i < kNumSizes; ++i)
            drawn[i] = 2.1 + 0.6 * roll(4);
        drawn[Tilt] = 15 * roll(13);
        drawn[Number] = 2 + roll(3);
        for (auto& [first, second] : sizesAlong)
            first = roll(kNumSizes), second = roll(kNumSizes);
        for (int i = 0; i < 5; ++i) {
            const int kind = roll(3);
            kind == 0 ? addBoard() : kind == 1 ? addLeaf() : addUprightPart();
        }
        // A change lists only the values it sets; the others keep what earlier changes gave them.
        // It may also be empty or repeat a current value.
        for (int i = 0; i < 6; ++i) {
            std::map<int, double>& change = changes.emplace_back();
            // The factor applies to the drawn size, not to the latest one, so sizes can't drift
            // over several changes. They stay between 2.1 / 3 = 0.7 and 3.9 * 3 = 11.7, limits
            // that the holes depend on.
            for (int size = 0; size < kNumSizes; ++size)
                if (roll(3) == 0)
                    change[size] = drawn[size] * std::array{1 / 3.0, 0.5, 1.0, 1.5, 3.0}[roll(5)];
            if (roll(2))
                change[Tilt] = 15 * roll(13);
            if (roll(3) == 0)
                change[Number] = 2 + roll(5);
        }
    }
    // Gives 0 to sides - 1, so `sides` must be positive. The plain remainder is used because the
    // standard fixes the numbers of mt19937 but not those of its distributions, so a seed means
    // the same plan everywhere.
    int roll(int sides) { return static_cast<int>(dice() % sides); }

    // With sizes of 2.1 and 3.3 along an axis, its planes are at 0, 2.1 and 5.4. Both may be the
    // same size, in which case one value moves the last plane twice as far.
    double at(int axis, int plane, const Values& v) const {
        const auto& [first, second] = sizesAlong[axis];
        return plane == 0 ? 0 : plane == 1 ? v[first] : v[first] + v[second];
    }
    XYZ at(const std::array<int, 3>& planes, const Values& v) const {
        return {at(0, planes[0], v), at(1, planes[1], v), at(2, planes[2], v)};
    }

    // ---- Constructions
    // Its edges are locked to planes, and its thickness follows a size. The hole keeps its distance from the edges.
    void addBoard() {
        // In x and y, the board reaches from one plane to the next, so each side is exactly one
        // size long. The z index is the same in both, which makes the outline flat.
        const std::array low{roll(2), roll(2), roll(3)}, high{low[0] + 1, low[1] + 1, low[2]};
        const int size = roll(kNumSizes);
        const bool hasHole = roll(2);
        // The smallest side is 0.7, so a hole is still 0.7 - 2 * 0.2 = 0.3 wide. A larger margin
        // or smaller factors could make it vanish.
        const XYZ margin(0.2, 0.2, 0);
        const auto draw = [=, this](Sheet& s) {
            const SketchPlane* plane = s.author.addSketchPlane(s.planes[2][low[2]]);
            const auto addOutline = [&](const XYZ& a, const XYZ& b) {
                return s.author.addSketch(plane, {a, {b.x, a.y, a.z}, b, {a.x, b.y, a.z}});
            };
            const XYZ from = at(low, drawn), to = at(high, drawn);
            VarSketch* outline = addOutline(from, to);
            for (int i = 0; i < 4; ++i) {
                const int axis = i % 2 == 0;
                s.author.addDimension(s.planes[axis][i == 0 || i == 3 ? low[axis] : high[axis]],
                                      outline->getCurveElem(i), vecGetBasis(axis), outline, true);
            }
            auto* board = ExtrusionElem::create(&s.doc, outline, 0, drawn[size]);
            EXPECT_EQ(PEP::bindProp(board, FORM_END_OFFSET, s.params[size]), Err_Success);
            // The cutter reaches from -1 to 50, beyond both faces even at the greatest thickness
            // of 11.7, so it needs no parameter. Its outline gets no dimensions here, which leaves
            // it to the sketch to keep the margin.
            if (hasHole)
                GeomCombination::create(
                    &s.doc,
                    {board->getId(),
                     ExtrusionElem::create(&s.doc, addOutline(from + margin, to - margin), -1, 50, true)->getId()});
        };
        const auto expect = [=, this](const Values& v) {
            const XYZ from = at(low, v), way = at(high, v) - from, hole = way - 2 * margin, up(0, 0, v[size]);
            // A board with a hole is one solid, so the hole's eight corners are added to the
            // board's own list. They use the same `up` because the hole goes all the way through.
            Corners corners = makeBlock(from, {way.x, 0, 0}, {0, way.y, 0}, up);
            if (hasHole)
                for (const XYZ& corner : makeBlock(from + margin, {hole.x, 0, 0}, {0, hole.y, 0}, up))
                    corners.push_back(corner);
            return Solids{corners};
        };
        all.push_back({hasHole ? "board with a hole" : "board", draw, expect});
    }
    // A leaf as long as a size, on a plane that turns about an axis. It may carry a part.
    void addLeaf() {
        // The leaf turns about axis w. The other two follow in cyclic order, so u, v and w are
        // right-handed: w = 2 gives u = 0 and v = 1. The signs of the cross products below depend
        // on that.
        const int w = roll(3), u = (w + 1) % 3, v = (w + 2) % 3, size = roll(kNumSizes);
        const double side = roll(2) ? 1 : -1;
        const bool isReversed = roll(2), hasPart = roll(2);
        std::array planes{roll(3), roll(3), roll(3)};
        if (hasPart)
            planes[w] = 0;  // along the hinge, the part stays where it is
        const XYZ axis = vecGetBasis(w);
        // The direction from the hinge to the leaf's free end. An angle of 0 points along u, or
        // against it if `side` is -1, and 90 points along v in both cases.
        const auto out = [=](const Values& values) {
            return side * std::cos(values[Tilt] * kDegree) * vecGetBasis(u) +
                   std::sin(values[Tilt] * kDegree) * vecGetBasis(v);
        };
        const auto draw = [=, this](Sheet& s) {
            const XYZ hinge = at(planes, drawn), along = out(drawn), end = hinge + drawn[size] * along;
            const RefPlane* base = s.planes[v][planes[v]];
            RefPlane* plane = s.author.draw(new RefPlane(&s.doc, ElementId(), ElementId(), axis, hinge, end));
            OwnerArr<SegInPlaneRef> refs;
            for (const RefPlane* ref : {isReversed ? plane : base, isReversed ? base : plane})
                refs.append(new GeomSegInPlaneRef(Drawing::refTo(ref)));
            // Both the axis and the starting direction must suit the order of the references. From
            // the base plane, the angle opens from side * u towards v, which is a turn about side
            // * axis. Measured from the leaf, it starts at `along` and turns the other way. With a
            // wrong sign, the dimension would describe another angle than Tilt.
            s.author
                .draw(new AngularDim(&s.doc, std::move(refs), hinge, 1, (isReversed ? -side : side) * axis,
                                     isReversed ? along : side * vecGetBasis(u)))
                ->setSegParamId(s.author.evaluator, 0, s.params[Tilt]);
            VarSketch* outline =
                s.author.addSketch(s.author.addSketchPlane(plane), {hinge, hinge + axis, end + axis, end});
            s.author.addDimension(outline->getCurveElem(0), outline->getCurveElem(2), along, outline)
                ->setSegParamId(s.author.evaluator, 0, s.params[size]);
            // The sketch's normal may point to either side of the leaf. The dot product is 1 or -1
            // and makes the thickness of 0.1 grow to the side that `across` has in the expected
            // corners.
            const double sense = vecDot(outline->getNorm(), side * vecCross(axis, along));
            ExtrusionElem::create(&s.doc, outline, 0, 0.1 * sense);
            // Placed on the leaf's own sketch plane, so that it turns with the leaf. It stays 1
            // from the hinge whatever the leaf's length is.
            if (hasPart)
                s.author.place(s.author.findType("Part", "Part"), hinge + along, outline->getSketchPlane());
        };
        const auto expect = [=, this](const Values& values) {
            const XYZ hinge = at(planes, values), along = out(values), across = side * vecCross(axis, along);
            Solids solids{makeBlock(hinge, axis, values[size] * along, 0.1 * across)};
            if (hasPart)
                solids.push_back(makeCube(hinge + along, axis, along, across));
            return solids;
        };
        all.push_back({AString::format("leaf about %c%s%s", "xyz"[w], isReversed ? ", measured from it" : "",
                                       hasPart ? ", with a part" : "")
                           .c_str(),
                       draw, expect});
    }
    // A part on an upright plane, alone or in a ring about the z axis.
    void addUprightPart() {
        const int axis = roll(2), plane = 1 + roll(2);
        const bool isRepeated = roll(2);
        // Only the coordinate along `axis` depends on the sizes; the others keep their values from
        // (1, 1, 2). Plane 0 is left out by the choice above, so the part always has a size to
        // follow.
        const auto middle = [=, this](const Values& v) {
            XYZ point(1, 1, 2);
            point[axis] = at(axis, plane, v);
            return point;
        };
        // The full circle is divided by the number: with 4, one step is 90 degrees and the third
        // member is turned by 180. Zero steps leave the part in place, which serves the part that
        // stands alone.
        const auto turn = [](const Values& v, int times) {
            Trf trf;
            trf.setToRotationAtPoint({}, {0, 0, 1}, times * 2 * std::numbers::pi / v[Number]);
            return trf;
        };
        const auto draw = [=, this](Sheet& s) {
            const Instance* part = s.author.place(s.author.findType("Part", "Part"), middle(drawn),
                                                  s.author.addSketchPlane(s.planes[axis][plane]));
            if (!isRepeated)
                return;
            // The ring is created with the spacing of the drawn number. Afterwards its count
            // follows Number and its angle follows the parameter whose formula divides 360° by
            // Number, so the members remain evenly spread.
            auto* ring = BaseArray::create(&s.doc, {part->getId()}, turn(drawn, 1), static_cast<int>(drawn[Number]));
            ring->setCountParam(s.params[Number]);
            EXPECT_EQ(PEP::bindProp(ring, ARRAY_ANGLE, s.angleBetween), Err_Success);
        };
        const auto expect = [=](const Values& v) {
            Solids solids;
            for (int i = 0; i < (isRepeated ? v[Number] : 1); ++i) {
                const Trf way = turn(v, i);
                // The axes needn't match those of the placed part: a cube has the same corners
                // when its axes are swapped or reversed.
                solids.push_back(makeCube(way.mapPoint(middle(v)), way.getX(), way.getY(), way.getZ()));
            }
            return solids;
        };
        all.push_back({isRepeated ? "ring of upright parts" : "upright part", draw, expect});
    }
};

Solids findSolids(const Element* element) {
    Solids found;
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(element, &solids);
    for (const ElemGeometry* solid : solids) {
        Corners& corners = found.emplace_back();
        // Collects both ends of each edge, so every corner occurs several times; a cube's 12 edges
        // give 24 points. The comparison allows for that.
        for (int i = 0; i < solid->getGeometry()->getNumEdges(); ++i)
            for (const int end : {0, 1})
                corners.push_back(solid->getTrf().mapPoint(solid->getGeometry()->getEdge(i)->getVertex(end)));
    }
    return found;
}
Solids findSolids(const ADocument& doc) {
    Solids all;
    for (const ElementId id : doc.getAllElementIds()) {
        const Element* element = doc.getElement(id);
        const auto* form = asKindOf<GenSweep>(element);
        // Content of loaded families is skipped, as it belongs to another family than the
        // document's own. Voids aren't solids, and a form in a combination is left out because the
        // combination is counted itself. Otherwise a board with a hole would be found twice.
        if (element->getFamilyId() == doc.getOwnerFamilyId() &&
            (form ? !form->isVoid() && !form->getCombinationId().isValid()
                  : asKindOf<GeomCombination>(element) || asKindOf<FamilyInstance>(element)))
            for (const Corners& solid : findSolids(element))
                all.push_back(solid);
    }
    return all;
}
// Compares the lists as sets of points, regardless of order and repetition. Both directions are
// needed: each corner of a plain board also occurs in the same board with a hole, but not the
// reverse.
bool isSame(const Corners& a, const Corners& b) {
    const auto contains = [](const Corners& all, const XYZ& point) {
        return std::ranges::any_of(all, [&](const XYZ& other) { return vecDist(point, other) < 1e-4; });
    };
    return std::ranges::all_of(a, [&](const XYZ& point) { return contains(b, point); }) &&
           std::ranges::all_of(b, [&](const XYZ& point) { return contains(a, point); });
}

struct RandomConstructionsTest : Shop, testing::WithParamInterface<int> {
    // Saves the nested part as a family of its own, which every sheet then loads. It is extruded
    // from -h to h about a centred square, so its origin is the cube's middle, as the expected
    // corners assume. Being work plane based lets it be placed on leaves and upright planes.
    RandomConstructionsTest() {
        FamilyDraft part;
        part.change([&] {
            part.family->setWorkPlaneBased(true);
            const double h = kCube / 2;
            ExtrusionElem::create(
                &part.doc, part.author.addSketch(part.floor, {{-h, -h, 0}, {h, -h, 0}, {h, h, 0}, {-h, h, 0}}), -h, h);
        });
        part.addType("Part");
        EXPECT_EQ(DocumentFile::saveAs(&part.doc, pathOf("Part")), Err_Success);
    }
    void draw(const Plan& plan, Sheet* s) const {
        initStyleSettings(&s->doc, UnitSystem::Metric);
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&s->doc, AString(), OST_Furniture);
        // The order in which parameters are added to `params` has to be that of the shared index:
        // sizes, Tilt, Number.
        for (int i = 0; i < kNumSizes; ++i)
            s->params.push_back(s->author.addParameter(kNames[i], plan.drawn[i]));
        const auto add = [&](const char* name, ParamDef* definition, const ParamStorage& value) {
            return s->author.addParameter(name, Owner<ParamDef>(definition), value);
        };
        s->params.push_back(
            add("Tilt", new ParamDefValue(ElementId(), UnitType::Angle), store(Tilt, plan.drawn[Tilt])));
        s->params.push_back(add("Number", new ParamDefInt, store(Number, plan.drawn[Number])));
        // This one isn't in `params`, since no change sets it directly. Its first value gives way
        // to the formula, which needs Number to exist already.
        s->angleBetween = add("Between", new ParamDefValue(ElementId(), UnitType::Angle), 1.0);
        EXPECT_EQ(s->doc.getOwnerFamilyBase()->setFormula(s->angleBetween, "360° / Number"), Err_Success);
        EXPECT_EQ(s->author.load(pathOf("Part")), Err_Success);
        for (const int axis : {0, 1, 2})
            for (int i = 0; i < 3; ++i) {
                // Each plane after the first is dimensioned to the one before it, not to the
                // origin. Moving the middle plane thus carries the last one along, as `Plan::at`
                // expects. All planes must exist before the constructions are drawn on them.
                s->planes[axis][i] = s->author.addPlane(axis, plan.at(axis, i, plan.drawn));
                if (i > 0)
                    s->author.addDimension(s->planes[axis][i - 1], s->planes[axis][i], vecGetBasis(axis))
                        ->setSegParamId(s->author.evaluator, 0, s->params[plan.sizesAlong[axis][i - 1]]);
            }
        for (const Construction& construction : plan.all)
            construction.draw(*s);
    }
    // An empty text, or what is wrong.
    static std::string compare(const Plan& plan, Solids found, const Values& values, const Trf& place = Trf()) {
        std::string text;
        for (const Construction& construction : plan.all)
            for (Corners due : construction.expect(values)) {
                for (XYZ& corner : due)
                    corner = place.mapPoint(corner);
                if (const auto same = std::ranges::find_if(found, [&](const Corners& c) { return isSame(c, due); });
                    same != found.end())
                    found.erase(same);
                else
                    text += construction.name + " differs\n";
            }
        return found.empty() || !text.empty() ? text : "something is left over\n";
    }
    template <class Work>
    static std::string change(ADocument& doc, Work work) {
        Transaction transaction({}, &doc, "Change");
        work();
        AString reason;
        return transaction.commit(&reason) ? std::string("refused: ") + reason.c_str() : takeMessages(doc);
    }
    // Changes the family and a component in a building in the same way. Returns what is wrong, or an empty text.
    std::string tryOut(const Plan& plan) const {
        Sheet sheet;
        ADocument building;
        Drawing drawing(&building);
        const Instance* component = nullptr;
        const XYZ point(40, 20, 0), up(0, 0, 1);
        Trf turn;
        turn.setToRotationAtPoint(point, up, 30 * kDegree);
        // Read from right to left: the family's origin goes to `point`, then everything turns by
        // 30 degrees about the vertical line through it. It must match how the component is placed
        // and rotated below.
        const Trf place = turn * Trf::translation(point);
        Values values = plan.drawn;
        std::string trouble;
        // After the first trouble, no further work is run and nothing is compared, so the first
        // cause is what gets reported. This also protects `component`, which is null until its
        // placement has succeeded.
        const auto tryChange = [&](ADocument& doc, const auto& work) {
            if (trouble.empty())
                trouble = change(doc, work);
            if (trouble.empty())
                trouble = &doc == &building ? compare(plan, findSolids(component), values, place)
                                            : compare(plan, findSolids(doc), values);
        };
        tryChange(sheet.doc, [&] { draw(plan, &sheet); });
        furnish(&building);
        // The family is saved before any change, so the building's type starts with the drawn
        // values, just like the sheet.
        EXPECT_EQ(DocumentFile::saveAs(&sheet.doc, pathOf("Random")), Err_Success);
        EXPECT_EQ(drawing.load(pathOf("Random")), Err_Success);
        tryChange(building, [&] {
            component = drawing.place(drawing.findType("Random", "Random"), point);
            rotateElements(&building, {component->getId()}, GLine(point, point + up), 30 * kDegree);
        });
        for (const std::map<int, double>& changed : plan.changes) {
            kvo::Map<ElementId, ParamStorage> stored;
            for (const auto& [index, value] : changed) {
                // The expected values are updated before either document changes, because both are
                // compared with them right after the change. They carry over from one change to
                // the next.
                values[index] = value;
                stored[sheet.params[index]] = store(index, value);
            }
            tryChange(sheet.doc, [&] { sheet.doc.getOwnerFamilyBase()->setValues(stored); });
            tryChange(building, [&] {
                // Parameters are looked up by name here, as the ids in `sheet.params` belong to
                // the family document. All values are set in one transaction, like those of the
                // family.
                Element* type = building.getElement(component->getTypeId());
                for (const auto& [index, value] : changed)
                    type->setParameterValue(paramOf(type, kNames[index]),
                                            ParameterValue::create(store(index, value)).get());
            });
        }
        return trouble;
    }
    // Leaves out whatever isn't needed for a failure.
    template <class Part>
    void reduce(Plan* plan, std::vector<Part> Plan::*parts) const {
        // Going backwards, an erased entry doesn't shift the ones still to be tried. An entry is
        // dropped for good if the plan still fails without it, though perhaps in another way, so
        // the plan always remains a failing one.
        for (size_t i = (plan->*parts).size(); i-- > 0;) {
            Plan less = *plan;
            (less.*parts).erase((less.*parts).begin() + i);
            if (!tryOut(less).empty())
                *plan = less;
        }
    }
};

TEST_P(RandomConstructionsTest, ConstructionsMatchTheirFormulas) {
    Plan plan(GetParam());
    if (tryOut(plan).empty())
        return;
    // Constructions are reduced first, then the changes for those that remain. The plan is tried
    // once more afterwards, as the text has to describe the reduced plan and not the original one.
    reduce(&plan, &Plan::all);
    reduce(&plan, &Plan::changes);
    std::string text = tryOut(plan) + "drawn with";
    for (int i = 0; i <= Number; ++i)
        text += AString::format(" %s=%g", kNames[i], plan.drawn[i]).c_str();
    for (const Construction& construction : plan.all)
        text += "\n" + construction.name;
    for (const auto& change : plan.changes) {
        text += "\nthen";
        for (const auto& [index, value] : change)
            text += AString::format(" %s=%g", kNames[index], value).c_str();
    }
    ADD_FAILURE() << text;
}
// The end is excluded, so the seeds are 1 to 4.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomConstructionsTest, testing::Range(1, 5));

}  // namespace
