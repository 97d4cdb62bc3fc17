// Draws families at random, with planes, forms, nested parts and rows, and compares every solid with plain arithmetic.
// The result must not depend on how the family came about: drawn in one change or in several, with other values in
// between, reopened, regenerated from scratch, or loaded into a building.
//
// A layout is first made up without a document. Each of its steps knows how to draw itself, and where its solids must
// be for any sizes. More seeds cover more combinations.
#include "Formex/Edge.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "tests/Loading/Shop.h"

#include <random>
#include <set>

namespace {

using Sizes = std::vector<double>;  // values of the family's parameters, by index
using Length = std::function<double(const Sizes&)>;
using Side = FamilyInstanceReferenceType::Enum;
using Solids = std::multiset<std::string>;

// Turns a box into text with three decimals, so that solids can be compared and counted as
// strings. The shift matters for figures such as 0.1875, which may arrive as 0.18749999 or
// 0.18750001 and would print as 0.187 or 0.188. With it, both print as 0.188.
std::string say(const XYZ& low, const XYZ& high) {
    constexpr double off = 1.7e-5;  // keeps figures away from rounding limits
    return AString::format("%.3f %.3f %.3f to %.3f %.3f %.3f", low.x + off, low.y + off, low.z + off, high.x + off,
                           high.y + off, high.z + off)
        .c_str();
}

// A nested part is a box whose own sizes can differ from part to part.
constexpr double kPartSize[] = {1, 0.5, 0.75};
// By axis: X, Y, Z. drawPart creates the parameters under these names and Layout::draw finds them
// by the same names.
constexpr const char* kSizeNames[] = {"Width", "Depth", "Height"};

// The limits are functions of the sizes, so one box serves for each type of the family.
struct Box {
    Length low[3], high[3];
};

// A family document while a layout is drawn.
struct Sheet {
    ADocument doc;
    // Keeps the address of `doc`, so `doc` has to be declared before it and a Sheet must stay
    // where it was made.
    Drawing author{&doc};
    // Filled in the order in which the layout numbers its sizes, planes and boxes. A step that
    // adds a plane or an item must append it here, or the indices held by later steps point to the
    // wrong element.
    std::vector<ElementId> sizes, planes[3], items;

    RefPlane* plane(int axis, int index) const { return doc.getElementAs<RefPlane>(planes[axis][index]); }
    // Read from the document, so a step sees where the plane is now.
    double at(int axis, int index) const { return plane(axis, index)->getOrigin()[axis]; }
    LinearConstraint* measure(int axis, const std::vector<GeomRef>& refs) {
        Arr<GeomRef> all;
        for (const GeomRef& ref : refs)
            all.push_back(ref);
        // The last argument is a direction across the measured one: Y for X, Z for Y, and X for Z.
        return LinearConstraint::create(&doc, all, vecGetBasis(axis), vecGetBasis((axis + 1) % 3));
    }
    GeomRef refToPlane(int axis, int index) const { return Drawing::refTo(plane(axis, index)); }
    void lock(int axis, const GeomRef& first, const GeomRef& second) {
        // Two references make a single segment, number 0. It is locked at the length it has now.
        measure(axis, {first, second})->setSegLocked(author.evaluator, 0, true);
    }
};

// Makes up a family as pairs: whenever something is added, a formula for its position goes into
// `planes`, `boxes` or `rows`, and a step that draws it goes into `steps`. The two must describe
// the same thing, because the test compares what the steps produce with what `expect` computes.
// Steps keep copies of what they need and change only the Sheet, so one layout can be drawn
// several times. They must run in order.
struct Layout {
    // The only source of chance. An extra roll anywhere changes all that follows for the same
    // seed.
    std::mt19937 dice;
    Sizes sizes;
    std::vector<std::function<void(Sheet&)>> steps;
    std::vector<Length> planes[3], gaps;  // gaps that must stay open
    std::vector<Box> boxes;               // by item
    struct Row {
        int item, axis, count;
        // Distance from one member of the row to the next.
        Length step;
    };
    std::vector<Row> rows;
    std::string names;

    // Planes come first, then forms and parts held by them, then rows, which repeat an item that
    // already exists. Sizes start between 2 and 4 in steps of 0.5. Each axis gets a plane at 0 and
    // one that is a size away, so there is at least one pair with enough room for findTwo.
    explicit Layout(int seed) : dice(seed) {
        for (int i = 0; i < 4; ++i)
            sizes.push_back(2 + 0.5 * roll(5));
        for (const int axis : {0, 1, 2}) {
            planes[axis].push_back([](const Sizes&) { return 0.0; });
            steps.push_back([=](Sheet& s) { s.planes[axis].push_back(s.author.addPlane(axis, 0)->getId()); });
            addSizedPlane(axis, 0, roll(4));
            for (int i = 0; i < 2; ++i)
                addPlane(axis);
        }
        for (int i = 0; i < 4; ++i)
            roll(3) ? addForm() : addPart();
        for (int i = 0; i < 2; ++i)
            roll(2) ? addRow() : addPart();
    }
    int roll(int sides) { return static_cast<int>(dice() % sides); }
    // Where the plane is for the sizes the layout is drawn with, not for those of other types.
    double at(int axis, int plane) const { return planes[axis][plane](sizes); }
    Length valueOf(int size) const {
        return [=](const Sizes& v) { return v[size]; };
    }

    // ---- Planes
    void addSizedPlane(int axis, int from, int size) {
        names += " sized";
        // The formula is copied, so it stays valid when `planes` grows.
        const Length start = planes[axis][from];
        const double drawn = sizes[size];
        planes[axis].push_back([=](const Sizes& v) { return start(v) + v[size]; });
        // The plane is drawn where its label will want it, so labelling the dimension doesn't move
        // it. The new plane is the last one on the sheet's axis.
        steps.push_back([=](Sheet& s) {
            s.planes[axis].push_back(s.author.addPlane(axis, s.at(axis, from) + drawn)->getId());
            s.measure(axis, {s.refToPlane(axis, from), s.refToPlane(axis, int(s.planes[axis].size()) - 1)})
                ->setSegParamId(s.author.evaluator, 0, s.sizes[size]);
        });
    }
    void addPlane(int axis) {
        // The new plane hangs on a random earlier one, so chains form in which one size moves
        // several planes.
        const int from = roll(int(planes[axis].size())), how = roll(3);
        if (how == 0)
            return addSizedPlane(axis, from, roll(4));
        if (how == 1) {
            names += " fixed";
            // A distance of 0.25, 0.5 or 0.75 to either side, so indices along an axis don't
            // follow the order of positions.
            const double gap = 0.25 * (1 + roll(3)) * (roll(2) ? 1 : -1);
            const Length start = planes[axis][from];
            planes[axis].push_back([=](const Sizes& v) { return start(v) + gap; });
            steps.push_back([=](Sheet& s) {
                s.planes[axis].push_back(s.author.addPlane(axis, s.at(axis, from) + gap)->getId());
                s.lock(axis, s.refToPlane(axis, from), s.refToPlane(axis, int(s.planes[axis].size()) - 1));
            });
            return;
        }
        int ends[2];
        // Without a suitable pair no plane is added.
        if (!findTwo(axis, ends))
            return;
        names += " shared";
        const Length low = planes[axis][ends[0]], high = planes[axis][ends[1]];
        const int count = 1 + roll(3), a = ends[0], b = ends[1];
        // Divides the space evenly: with planes at 0 and 4 and a count of 3, the new ones are at
        // 1, 2 and 3.
        for (int i = 1; i <= count; ++i)
            planes[axis].push_back([=](const Sizes& v) { return low(v) + (high(v) - low(v)) * i / (count + 1); });
        steps.push_back([=](Sheet& s) {
            // The references go from the low plane through the new ones to the high plane. One
            // dimension with equal segments then keeps the planes evenly spaced.
            std::vector<GeomRef> refs{s.refToPlane(axis, a)};
            for (int i = 1; i <= count; ++i) {
                const double place = s.at(axis, a) + (s.at(axis, b) - s.at(axis, a)) * i / (count + 1);
                s.planes[axis].push_back(s.author.addPlane(axis, place)->getId());
                refs.push_back(s.refToPlane(axis, int(s.planes[axis].size()) - 1));
            }
            refs.push_back(s.refToPlane(axis, b));
            s.measure(axis, refs)->setSegsEqual(true);
        });
    }
    // Two planes in ascending order with room between them.
    bool findTwo(int axis, int (&two)[2]) {
        // Gives up after 20 draws. The difference is signed, so a pair in descending order or the
        // same plane twice is refused too. On failure `two` holds the last draw and must not be
        // used.
        for (int i = 0; i < 20; ++i) {
            two[0] = roll(int(planes[axis].size())), two[1] = roll(int(planes[axis].size()));
            if (at(axis, two[1]) - at(axis, two[0]) < 0.4)
                continue;
            const Length low = planes[axis][two[0]], high = planes[axis][two[1]];
            // Only types that keep this space open are tried later, even if the caller ends up not
            // using the pair.
            gaps.push_back([=](const Sizes& v) { return high(v) - low(v); });
            return true;
        }
        return false;
    }
    // Edges that aren't locked follow the plane nearest to them.
    bool isAlone(int axis, int plane) const {
        for (int i = 0; i < int(planes[axis].size()); ++i)
            if (i != plane && std::fabs(at(axis, i) - at(axis, plane)) < 0.2)
                return false;
        return plane == 0 || std::fabs(at(axis, plane)) > 0.2;  // new families have planes at the origin
    }

    // ---- Content
    void addForm() {
        // The outline lies in u and v: Y and Z for forms along X, X and Z for those along Y, X and
        // Y for those along Z.
        const int axis = roll(3), u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
        int across[2], up[2], along[2];
        if (!findTwo(u, across) || !findTwo(v, up) || !findTwo(axis, along))
            return;
        // An outline may go without locks only if each of its four planes is clear of others.
        // Otherwise an edge could follow the wrong plane and the expected box would not hold.
        const bool isLoose =
            roll(2) && isAlone(u, across[0]) && isAlone(u, across[1]) && isAlone(v, up[0]) && isAlone(v, up[1]);
        const int how = roll(4), size = roll(4), base = along[0], top = along[1];
        const double sign = axis == 1 ? -1 : 1;  // forms across Y are extruded towards -Y
        names += std::string(isLoose ? " loose" : " locked") + "-form-" + "xyz"[axis] + std::to_string(how);
        Box box;
        for (const int end : {0, 1}) {
            (end ? box.high : box.low)[u] = planes[u][across[end]];
            (end ? box.high : box.low)[v] = planes[v][up[end]];
        }
        const Length foot = planes[axis][base];
        Length head;
        if (how == 0)  // a fixed thickness
            head = [=](const Sizes& s) { return foot(s) + sign * 0.5; };
        else if (how == 1)  // its end follows a size
            head = [=](const Sizes& s) { return foot(s) + sign * s[size]; };
        else if (how == 2)  // its end face is locked to a plane
            head = planes[axis][top];
        else  // its end face is at a labelled distance
            head = [=](const Sizes& s) { return foot(s) + s[size]; };
        // Only a thickness or a size runs in the direction of extrusion. When a plane or a
        // labelled distance sets the end, the form lies above its base along Y as well.
        const bool isDown = sign < 0 && how < 2;
        box.low[axis] = isDown ? head : foot, box.high[axis] = isDown ? foot : head;
        boxes.push_back(box);
        const double length = std::fabs(head(sizes) - foot(sizes));
        const std::array<int, 2> a{across[0], across[1]}, b{up[0], up[1]};
        steps.push_back([=](Sheet& s) {
            const double w = s.at(axis, base);
            // Corner i along u and j along v, in the plane of the base.
            const auto point = [&](int i, int j) {
                XYZ p;
                p[axis] = w, p[u] = s.at(u, a[i]), p[v] = s.at(v, b[j]);
                return p;
            };
            VarSketch* outline = s.author.addSketch(s.author.addSketchPlane(s.plane(axis, base)),
                                                    {point(0, 0), point(1, 0), point(1, 1), point(0, 1)});
            for (int i = 0; i < 4 && !isLoose; ++i) {
                // Curves 0 and 2 run along u and are held by the v planes, curves 1 and 3 run
                // along v and are held by the u planes. In order they belong to b[0], a[1], b[1]
                // and a[0], as the four points are listed.
                const int side = i % 2 ? u : v;
                s.author.addDimension(s.plane(side, i % 2 ? a[i == 1] : b[i == 2]), outline->getCurveElem(i),
                                      vecGetBasis(side), outline, true);
            }
            // Negative only for a form along Y that must grow towards +Y. With its base at 0 and
            // its end plane at 3 this is -3, while a thickness of 0.5 towards -Y stays 0.5.
            const double end = sign * (isDown ? -length : length);
            ExtrusionElem* form = ExtrusionElem::create(&s.doc, outline, 0, end);
            // One item for each box, in the same order, as addRow and `expect` rely on equal
            // numbers.
            s.items.push_back(form->getId());
            if (how == 1) {
                EXPECT_EQ(PEP::bindProp(form, form->getEndParamId(1), s.sizes[size]), Err_Success);
            }
            // The end face already lies where the lock or label wants it, since the form was drawn
            // with its expected length.
            const GeomRef face(form->getId(), form->getEndFaceId(1));
            if (how == 2)
                s.lock(axis, s.refToPlane(axis, top), face);
            if (how == 3)
                s.measure(axis, {s.refToPlane(axis, base), face})->setSegParamId(s.author.evaluator, 0, s.sizes[size]);
        });
    }
    // How a nested part is held along an axis.
    struct Hold {
        // Free leaves the part where it was placed. Side locks one of its references to a plane,
        // Middle centres it between two planes, and Ends locks both its sides and so stretches it.
        enum How { Free, Side, Middle, Ends } how = Free;
        int from = 0, to = 0;  // planes
        int side = 0;          // 0: the lower one, 1: the middle, 2: the upper one
        int size = -1;         // the family's parameter that drives its own size; -1 if it keeps that
        double drawn = 0;      // where it is placed: its middle, or its foot along Z
    };
    // Where the part begins and ends along the axis. It is drawn in its own size.
    Hold addHold(int axis, double own, bool isStretched, Box* box) {
        Hold hold;
        // The part's origin is in its middle along X and Y, but at its foot along Z.
        const double centre = axis == 2 ? 0 : 0.5;
        int two[2];
        if (isStretched && roll(2) && findTwo(axis, two)) {
            hold.how = Hold::Ends;
            hold.from = two[0], hold.to = two[1];
            const Length near = planes[axis][two[0]], far = planes[axis][two[1]];
            // The lock keeps this distance and doesn't close it. A part of size 1 between planes
            // at 0 and 3 leaves 2, so when the far plane moves to 4 the part becomes 2 long.
            const double rest = at(axis, two[1]) - at(axis, two[0]) - own;  // between its far side and that plane
            box->low[axis] = near, box->high[axis] = [=](const Sizes& v) { return far(v) - rest; };
            // The part must keep some length, which is a stricter demand than room between the
            // planes.
            gaps.push_back([=](const Sizes& v) { return far(v) - rest - near(v); });
            hold.drawn = at(axis, two[0]) + centre * own;
            // `size` stays -1 here: the two locks already determine the length, and a parameter
            // would compete with them.
            return hold;
        }
        hold.size = roll(3) == 0 ? roll(int(sizes.size())) : -1;
        const Length width = hold.size < 0 ? Length([=](const Sizes&) { return own; }) : valueOf(hold.size);
        // Stands for a part that is held by nothing: its origin stays at 0, 1, 2 or 3 whatever the
        // sizes are.
        Length anchor = [x = 1.0 * roll(4)](const Sizes&) { return x; };
        double share = centre;  // of its width, below the anchor
        if (roll(2)) {
            hold.how = Hold::Side;
            hold.from = roll(int(planes[axis].size()));
            // Along Z only the lower and upper side can be chosen, because the part has no middle
            // plane there.
            hold.side = axis == 2 ? 2 * roll(2) : roll(3);
            // 0 puts the lower side on the plane, 0.5 the middle and 1 the upper side.
            anchor = planes[axis][hold.from], share = hold.side / 2.0;
        } else if (axis < 2 && roll(2) && findTwo(axis, two)) {
            hold.how = Hold::Middle;
            hold.from = two[0], hold.to = two[1];
            anchor = [low = planes[axis][two[0]], high = planes[axis][two[1]]](const Sizes& v) {
                return (low(v) + high(v)) / 2;
            };
        }
        // With the anchor at 3, a share of 1 and a width of 2, the part reaches from 1 to 3.
        box->low[axis] = [=](const Sizes& v) { return anchor(v) - share * width(v); };
        box->high[axis] = [=](const Sizes& v) { return anchor(v) + (1 - share) * width(v); };
        // Placed in its own size so that the held reference is already on its anchor. An upper
        // side at 3 on a part 1 wide puts the middle at 2.5.
        hold.drawn = anchor(sizes) + (centre - share) * own;
        return hold;
    }
    void addPart() {
        // Rolled once for the part, but each axis still decides for itself whether it is held at
        // both ends.
        const bool isStretched = roll(2);
        std::array<Hold, 3> holds;
        Box box;
        XYZ place;
        names += " part";
        for (const int axis : {0, 1, 2}) {
            holds[axis] = addHold(axis, kPartSize[axis], isStretched, &box);
            place[axis] = holds[axis].drawn;
            names += "-" + std::to_string(holds[axis].how);
        }
        boxes.push_back(box);
        steps.push_back([=](Sheet& s) {
            auto* part = asKindOf<FamilyInstance>(s.author.place(s.author.findType("Part", "Part"), place));
            s.items.push_back(part->getId());
            for (const int axis : {0, 1, 2})
                draw(s, part, axis, holds[axis]);
        });
    }
    static void draw(Sheet& s, FamilyInstance* part, int axis, const Hold& hold) {
        const auto sideOf = [&](int side) {
            GeomRef ref;
            // The number matches the name drawPart gave the plane: three for each axis, so the
            // upper side along Y is 5.
            part->convertPickToGeomRef(*part->getReferences(Side(3 * axis + side))[0], &ref);
            return ref;
        };
        // Made for each hold. A free part leaves both at plane 0, which exists on every axis.
        const GeomRef from = s.refToPlane(axis, hold.from), to = s.refToPlane(axis, hold.to);
        if (hold.how == Hold::Side)
            s.lock(axis, from, sideOf(hold.side));
        // Equal segments on both sides of the part's middle keep it centred.
        if (hold.how == Hold::Middle)
            s.measure(axis, {from, sideOf(1), to})->setSegsEqual(true);
        if (hold.how == Hold::Ends) {
            s.lock(axis, from, sideOf(0));
            s.lock(axis, to, sideOf(2));
        }
        const auto* type = s.doc.getElementAs<ElementType>(part->getTypeId());
        // Bound last, after the part has been placed and held in its own size.
        if (hold.size >= 0) {
            EXPECT_EQ(PEP::bindProp(part, s.author.findParameter(type, kSizeNames[axis]), s.sizes[hold.size]),
                      Err_Success);
        }
    }
    void addRow() {
        if (boxes.empty())
            return;
        const int item = roll(int(boxes.size())), axis = roll(3), count = 2 + roll(2), size = roll(3) ? roll(4) : -1;
        // An item is repeated by one row at most. `expect` adds the copies of each row to the
        // original and doesn't multiply rows with each other.
        for (const Row& row : rows)
            if (row.item == item)
                return;
        names += " row" + std::to_string(item);
        // A quarter of the rows keep a step of 3, the others follow a size.
        rows.push_back({item, axis, count, size < 0 ? Length([](const Sizes&) { return 3.0; }) : valueOf(size)});
        const double step = rows.back().step(sizes);
        steps.push_back([=](Sheet& s) {
            BaseArray* row =
                BaseArray::create(&s.doc, {s.items[item]}, Trf::translation(step * vecGetBasis(axis)), count);
            // Leaves only this step. The failure is still recorded and stops the test later.
            ASSERT_TRUE(row);
            if (size >= 0) {
                EXPECT_EQ(PEP::bindProp(row, ARRAY_DISTANCE, s.sizes[size]), Err_Success);
            }
        });
    }

    // ---- Expected results
    bool hasRoom(const Sizes& v) const {
        // Half of what findTwo asks for when drawing, so types may be tighter than the drawn
        // layout, but nothing may close or turn over.
        return std::ranges::all_of(gaps, [&](const Length& gap) { return gap(v) > 0.2; });
    }
    Solids expect(const Sizes& v) const {
        Solids all;
        for (int item = 0; item < int(boxes.size()); ++item) {
            XYZ low, high;
            for (int axis = 0; axis < 3; ++axis)
                low[axis] = boxes[item].low[axis](v), high[axis] = boxes[item].high[axis](v);
            all.insert(say(low, high));
            // The item itself has been added above, so copies count from 1. A row of 3 with a step
            // of 3 adds boxes shifted by 3 and by 6.
            for (const Row& row : rows)
                for (int i = 1; row.item == item && i < row.count; ++i) {
                    const XYZ way = i * row.step(v) * vecGetBasis(row.axis);
                    all.insert(say(low + way, high + way));
                }
        }
        return all;
    }
};

void addSolids(const Element* element, Solids* all, const XYZ& from = XYZ()) {
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(element, &solids);
    for (const ElemGeometry* placed : solids) {
        const Geometry* solid = placed->getGeometry();
        // Starts inside out, so the first point sets both corners.
        XYZ low(1e9, 1e9, 1e9), high = -1 * low;
        for (int edge = 0; edge < solid->getNumEdges(); ++edge) {
            XYZ point;
            solid->getEdge(edge)->evalxyz(0, point.data());
            // From the solid's own coordinates to those of the document, then relative to `from`,
            // so a placed family can be compared with figures worked out around the origin.
            point = placed->getTrf().mapPoint(point) - from;
            for (int axis = 0; axis < 3; ++axis)
                low[axis] = std::min(low[axis], point[axis]), high[axis] = std::max(high[axis], point[axis]);
        }
        all->insert(say(low, high));
    }
}
Solids lookAt(const ADocument& doc) {
    Solids all;
    // Looks only at sweeps and instances that belong to the document's own family. The forms
    // inside a nested part are counted through its instance.
    for (const ElementId id : doc.getAllElementIds())
        if (const Element* element = doc.getElement(id);
            element->getFamilyId() == doc.getOwnerFamilyId() &&
            (asKindOf<GenSweep>(element) || asKindOf<FamilyInstance>(element)))
            addSolids(element, &all);
    return all;
}
// Compares how often each box occurs, so a missing or doubled copy shows up even where another
// solid has the same limits. An empty text means that both sets are equal.
std::string describeDifference(const Solids& found, const Solids& due) {
    std::string text;
    for (const std::string& solid : found)
        if (found.count(solid) > due.count(solid))
            text += "\n  is  " + solid;
    for (const std::string& solid : due)
        if (due.count(solid) > found.count(solid))
            text += "\n  not " + solid;
    return text;
}

struct RandomLayoutsTest : Shop, testing::WithParamInterface<int> {
    AString partFile = pathOf("Part");

    // Every drawing loads this part from its file, so it has to be saved before the test body
    // runs.
    RandomLayoutsTest() {
        ADocument doc;
        change("the part", doc, [&] { drawPart(&doc); });
        EXPECT_EQ(DocumentFile::saveAs(&doc, partFile), Err_Success);
    }
    // Does the work in a transaction of its own. The commit must succeed without leaving any
    // message, so a mere warning fails the test too.
    template <class Work>
    static void change(const std::string& what, ADocument& doc, Work work) {
        Transaction transaction({}, &doc, "Change");
        work();
        AString reason;
        EXPECT_EQ(transaction.commit(&reason), Err_Success) << what << ": " << reason;
        EXPECT_EQ(takeMessages(doc), "") << what;
    }
    static Family* start(ADocument* doc) {
        initStyleSettings(doc, UnitSystem::Metric);
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), OST_Furniture);
        return asKindOf<Family>(doc->getOwnerFamilyBase());
    }
    static void drawPart(ADocument* doc) {
        Family* family = start(doc);
        Drawing author(doc);
        const double x = kPartSize[0] / 2, y = kPartSize[1] / 2, z = kPartSize[2], low[] = {-x, -y, 0};
        // Overwritten for each axis. After the loop it holds the height, which the box is bound to
        // below.
        ElementId size;
        for (int axis = 0; axis < 3; ++axis) {
            size = author.addParameter(kSizeNames[axis], kPartSize[axis]);
            // Lets parts of the same type differ in size, as the holds in a layout need.
            EXPECT_EQ(family->setInstanceParam(size, true), Err_Success);
            Arr<GeomRef> refs;
            for (const int side : {1, 0, 2}) {  // the middle first, because it stays in place
                if (side == 1 && axis == 2)
                    continue;
                RefPlane* plane = author.addPlane(axis, low[axis] + side / 2.0 * kPartSize[axis]);
                plane->setReferenceName(FamilyPredefRef::RefName(3 * axis + side));
                refs.push_back(Drawing::refTo(plane));
            }
            // Keeps both sides at equal distance from the middle when the size changes. Along Z
            // there are only two planes, and the part grows from its foot.
            if (axis < 2)
                LinearConstraint::create(doc, refs, vecGetBasis(axis), {0, 0, 1})->setSegsEqual(true);
            // The last two references are the lower and the upper side on each axis, whether or
            // not a middle plane comes before them.
            const int last = refs.size() - 1;
            LinearConstraint::create(doc, {refs[last - 1], refs[last]}, vecGetBasis(axis), vecGetBasis((axis + 1) % 3))
                ->setSegParamId(author.evaluator, 0, size);
        }
        ExtrusionElem* box = ExtrusionElem::create(doc,
                                                   author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                                                    {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}}),
                                                   0, z);
        EXPECT_EQ(PEP::bindProp(box, box->getEndParamId(1), size), Err_Success);
    }
    // Draws the layout in a single change, or in one per step.
    void draw(const Layout& layout, Sheet* sheet, bool isAtOnce) const {
        const auto begin = [&] {
            start(&sheet->doc);
            // The ids are stored by the layout's index, and the part is loaded here because steps
            // look up its type.
            for (size_t i = 0; i < layout.sizes.size(); ++i)
                sheet->sizes.push_back(sheet->author.addParameter(AString::format("Size %d", int(i)), layout.sizes[i]));
            EXPECT_EQ(sheet->author.load(partFile), Err_Success);
        };
        const auto drawAll = [&] {
            begin();
            for (const auto& step : layout.steps)
                step(*sheet);
        };
        if (isAtOnce)
            return change("drawn at once", sheet->doc, drawAll);
        change("begun", sheet->doc, begin);
        // Each step is committed before the next begins, so later steps attach to elements that
        // have already been regenerated.
        for (size_t i = 0; i < layout.steps.size(); ++i)
            change("step " + std::to_string(i), sheet->doc, [&] { layout.steps[i](*sheet); });
    }
    static std::vector<Sizes> chooseTypes(Layout& layout) {
        // The drawn sizes come first. Up to five variants follow, in which about half the sizes
        // are replaced by 0.5 to 5. Variants that would close a gap are dropped, so the list may
        // hold just the first entry.
        std::vector<Sizes> types{layout.sizes};
        for (int i = 0; i < 5; ++i) {
            Sizes other = layout.sizes;
            for (double& size : other)
                if (layout.roll(2))
                    size = 0.5 + 0.5 * layout.roll(10);
            if (layout.hasRoom(other))
                types.push_back(other);
        }
        return types;
    }
    static kvo::Map<ElementId, ParamStorage> valuesOf(const Sheet& sheet, const Sizes& sizes) {
        kvo::Map<ElementId, ParamStorage> values;
        for (size_t i = 0; i < sizes.size(); ++i)
            values[sheet.sizes[i]] = sizes[i];
        return values;
    }

    // ---- Checks
    static void checkValues(const Layout& layout, Sheet& sheet, const Sizes& sizes) {
        std::string what = "with";
        for (const double size : sizes)
            what += AString::format(" %g", size).c_str();
        change(what, sheet.doc,
               [&] { EXPECT_EQ(sheet.doc.getOwnerFamilyBase()->setValues(valuesOf(sheet, sizes)), Err_Success); });
        // The expected solids come from the sizes alone and know nothing of the values set before.
        EXPECT_EQ(describeDifference(lookAt(sheet.doc), layout.expect(sizes)), "") << what;
    }
    void saveWithTypes(Sheet& sheet, const std::vector<Sizes>& types) const {
        for (size_t i = 0; i < types.size(); ++i)
            change("a type", sheet.doc, [&] {
                EXPECT_EQ(sheet.author.addType(AString::format("%d", int(i)), valuesOf(sheet, types[i])), Err_Success);
            });
        // The file must be saved with the drawn sizes in force, because checkFile compares it with
        // those.
        change("the first type", sheet.doc,
               [&] { EXPECT_EQ(sheet.doc.getOwnerFamilyBase()->setCurrentType(0), Err_Success); });
        EXPECT_EQ(DocumentFile::saveAs(&sheet.doc, pathOf("Random")), Err_Success);
    }
    void checkFile(const Layout& layout) const {
        const Owner<ADocument> opened = DocumentFile::open(pathOf("Random")).document;
        ASSERT_TRUE(opened);
        // Touching everything makes the commit build each solid anew instead of keeping those read
        // from the file.
        change("regenerated from scratch", *opened, [&] { markAllAtomsTouched(opened.get()); });
        EXPECT_EQ(describeDifference(lookAt(*opened), layout.expect(layout.sizes)), "") << "regenerated from scratch";
    }
    void checkBuilding(const Layout& layout, const std::vector<Sizes>& types) const {
        ADocument building;
        furnish(&building);
        Drawing drawing(&building);
        ASSERT_EQ(drawing.load(pathOf("Random")), Err_Success);
        claimReport("Uugh - could not find a preview-worthy view");
        for (size_t i = 0; i < types.size(); ++i) {
            // Instances stand 40 apart. addSolids takes `place` off again, so the figures expected
            // in the family apply unchanged.
            const XYZ place(40.0 * i, 50, 0);
            const Instance* component = nullptr;
            change("placed", building, [&] {
                component = drawing.place(drawing.findType("Random", AString::format("%d", int(i))), place);
            });
            ASSERT_TRUE(component) << drawing.reason;
            Solids found;
            addSolids(component, &found, place);
            EXPECT_EQ(describeDifference(found, layout.expect(types[i])), "") << "type " << i << " in a building";
        }
    }
};

// Each layout is drawn twice, and both drawings go through the same checks: as drawn, with other
// values, saved and regenerated, and placed in a building.
TEST_P(RandomLayoutsTest, RandomLayoutsMatchPlainArithmetic) {
    Layout layout(GetParam());
    SCOPED_TRACE(layout.names);
    const std::vector<Sizes> types = chooseTypes(layout);
    for (const bool isAtOnce : {true, false}) {
        SCOPED_TRACE(isAtOnce ? "in one change" : "in several changes");
        Sheet sheet;
        draw(layout, &sheet, isAtOnce);
        EXPECT_EQ(describeDifference(lookAt(sheet.doc), layout.expect(layout.sizes)), "") << "as drawn";
        // Goes to each other type and back to the drawn sizes, so that a change which can't be
        // undone shows up. Type 0 is the drawn layout and has been checked above.
        for (size_t i = 1; i < types.size() && !HasFailure(); ++i)
            for (const Sizes& sizes : {types[i], layout.sizes})
                checkValues(layout, sheet, sizes);
        // Helpers that fail return only from themselves, so the test looks for failures here
        // before it saves a family that is already wrong.
        if (HasFailure())
            return;
        saveWithTypes(sheet, types);
        checkFile(layout);
        checkBuilding(layout, types);
    }
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomLayoutsTest, testing::Values(3, 8, 16));

}  // namespace
