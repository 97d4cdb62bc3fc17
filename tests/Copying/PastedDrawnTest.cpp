// Elements drawn in a plane or a view are pasted at the right distance from their original, or at the same position in
// another view.
#include "Annora/TextNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Ductory/ConnectorElem.h"
#include "Formex/Geometry.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Forms/BlendElem.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Forms/SweepElem.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Ostrel/Outline.h"
#include "Placement/FreeInstCreator.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Family/BoardFamily.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/DrawnFamily.h"

#include <algorithm>
#include <functional>

namespace {

// Adds copying and pasting to whichever fixture is given as Base, which must provide doc. A test
// either calls paste for a single round, or copy once and pasteCopied several times to reuse the
// same clipboard. Because Base is a template parameter, its members have to be reached through
// this.
template <class Base>
struct Pasting : Base {
    // This destructor body runs before that of Base, so the clipboards are emptied while the
    // document they were filled from still exists.
    ~Pasting() override { clearClipboards(); }

    // Without a view in from, the elements are copied as parts of the model and not as the content
    // of a view. A failure is reported, but the test goes on.
    void copy(const Arr<ElementId>& ids, const DBView* from = nullptr) {
        EXPECT_EQ(copyToClipboard(&this->doc, from, ids), Err_Success);
    }
    // Returns the copy of this element.
    Element* pasteCopied(ElementId id, const Trf& trf, DBView* to = nullptr, ADocument* target = nullptr,
                         ElementId levelId = ElementId()) {
        // Without a target, the elements go back into the document of the fixture.
        ADocument* doc = target ? target : &this->doc;
        PasteOptions options;
        options.trf = trf;
        options.levelId = levelId;
        // It starts as a failure, so that a change which doesn't get as far as running the lambda
        // isn't taken for a successful paste.
        Err pasted = Err_Failure;
        EXPECT_EQ(World::changeIn(doc, [&] { pasted = pasteFromClipboard(doc, to, options); }), Err_Success);
        EXPECT_EQ(pasted, Err_Success);
        // Err_Success is zero, so any other result ends here, before a map is read that this paste
        // may not have filled.
        if (pasted)
            return nullptr;
        // The map leads from copies to originals, so the copy has to be searched for by its value.
        // This reads the clipboard for elements, so pastes from another clipboard can't be
        // followed with it.
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
            if (original == id)
                return doc->getElement(copy);
        // The paste succeeded without a copy of this element. Callers have to check for null, as
        // expectIn does.
        return nullptr;
    }
    // Copies and pastes in one step, moved by way. The result is the copy of the first id, so the
    // element to be examined must come first and the list can't be empty. Further ids are
    // companions that are pasted along with it.
    Element* paste(const Arr<ElementId>& ids, const XYZ& way, DBView* from = nullptr, DBView* to = nullptr,
                   ADocument* target = nullptr, ElementId levelId = ElementId()) {
        copy(ids, from);
        return pasteCopied(ids[0], Trf::translation(way), to, target, levelId);
    }

    // Compares the lowest and highest corners with a tolerance of 1e-6. The assertion for null
    // only leaves this function, so a caller that uses the copy afterwards needs a check of its
    // own.
    static void expectIn(const Element* copy, const Outline& due) {
        ASSERT_TRUE(copy);
        const Outline box = boxOf(copy);
        for (const auto& [corner, wanted] : {std::pair(box.getMin(), due.getMin()), {box.getMax(), due.getMax()}})
            EXPECT_LT(vecDist(corner, wanted), 1e-6) << corner.x << ' ' << corner.y << ' ' << corner.z << ", not "
                                                     << wanted.x << ' ' << wanted.y << ' ' << wanted.z;
    }
    // Shifts both corners by the same vector, which is right for translations only. For mirrored
    // or turned copies, the outline has to be transformed and given to expectIn.
    static void expectFrom(const Element* copy, const Outline& original, const XYZ& way) {
        expectIn(copy, Outline(original.getMin() + way, original.getMax() + way));
    }
    // Measures an element by its defining points where it is a line, an opening, a connector or an
    // array, and by its bounding box otherwise. Original and copy are measured in the same way, so
    // the results can be compared even where they aren't the full extent of the element.
    static Outline boxOf(const Element* element) {
        Outline box;
        if (const auto* line = asKindOf<const CurveElem>(element)) {
            // The two ends are enough for the straight lines drawn here. An arc could reach beyond
            // them.
            for (const int end : {0, 1})
                box.addPoint(line->getCurve()->getEnd(end));
        } else if (const auto* opening = asKindOf<const Opening>(element)) {
            // The start points of the first four curves are the corners of a four-sided sketch. A
            // sketch with fewer curves can't be measured like this.
            for (int i = 0; i < 4; ++i)
                box.addPoint(opening->getSketch()->getCurveElem(i)->getCurve()->getEnd(0));
        } else if (const auto* connector = asKindOf<const ConnectorElem>(element)) {
            box.addPoint(connector->getFrame().getOrigin());
            // The tip of the Z axis is added to the origin, so that a connector in the right place
            // but facing the wrong way gives a different box.
            box.addPoint(connector->getFrame().getOrigin() + connector->getFrame().getZ());
        } else if (const auto* row = asKindOf<const BaseArray>(element)) {
            // Each member of the row is measured by its first element, by calling boxOf again,
            // which suits members that consist of one element.
            for (int i = 0; i < row->getCount(); ++i)
                for (const XYZ& corner : {boxOf(element->getDocument()->getElement(row->getMember(i)[0])).getMin(),
                                          boxOf(element->getDocument()->getElement(row->getMember(i)[0])).getMax()})
                    box.addPoint(corner);
        } else {
            // A null element is reported here as a failed expectation, and the outline is returned
            // without any points added.
            EXPECT_TRUE(element && element->getBBox(&box));
        }
        return box;
    }
};

// ---- In planes ---------------------------------------------------------------------------------------------------

struct OtherFamily : BoardFamily {
    // GoogleTest leaves TestBody pure virtual. Defining it lets a test create this fixture as a
    // plain object, to have a second family document to paste into.
    void TestBody() override {}
};

// All elements that can be drawn in a family.
struct PastedFormsTest : Pasting<BoardFamily> {
    // A datum plane together with a frame in it, so that the same shape can be drawn on any of the
    // planes. For example, at(1, 1) is (1, 1, 2) on the shelf and (1, 4, 1) on the front.
    struct Plane {
        const char* name;
        const DatumPlane* datum;
        // The axes are unit vectors within the plane, and x cross y is its normal. On the front
        // that is (0, -1, 0), so forms there grow towards lower y if they follow that normal.
        XYZ origin, x, y;
        XYZ at(double u, double v) const { return origin + u * x + v * y; }
    };
    // The shelf is horizontal at z = 2, and the front is upright at y = 4.
    RefPlane *shelf = nullptr, *front = nullptr;
    DBView* plan = nullptr;
    const VWall* wall = nullptr;                         // the wall cut by the openings
    const FamilySymbol *peg = nullptr, *hook = nullptr;  // the hook is work-plane-based

    // The two part families are loaded before the body runs, outside the change that draws the
    // planes, the plan and the wall.
    PastedFormsTest() : peg(addPart("Peg", false)), hook(addPart("Hook", true)) {
        change([&] {
            shelf = addPlane(2, 2);
            front = addPlane(1, 4);
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            const auto* layers = draw(new BasicWallType(&doc, 1, WallFunction::Exterior));
            // The wall stands along the front plane, at y = 4. It runs from x = 0 to 20, which
            // covers both an opening at 0 to 1 and its mirror image at 19 to 20.
            wall =
                makeNewWall(WallClass::Basic, &doc, GLine({0, 4, 0}, {20, 4, 0}), layers->getId(), floor->getId(), 9);
        });
    }
    // Loads a family with a single block of 1 by 2 by 1. The unequal sides make a quarter turn
    // visible in the bounding box, which a cube would hide. The flag decides whether instances
    // need a work plane, see place.
    const FamilySymbol* addPart(const char* name, bool isInPlane) {
        return loadDrawnFamily(&doc, name, OST_Furniture, [&](ADocument* part) {
            part->getOwnerFamilyBase()->setWorkPlaneBased(isInPlane);
            Drawing drawing(part);
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
            ExtrusionElem::create(part, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 2, 0}}), 0, 1);
        });
    }
    // Draws a square whose sides run from `from` to `from + size` along both axes of the plane.
    // With 0.25 and 0.5 it covers 0.25 to 0.75, which is centred in the unit square. Every call
    // adds a sketch plane of its own on the same datum.
    VarSketch* addSquare(const Plane& plane, double from, double size) {
        const double to = from + size;
        return addSketch(addSketchPlane(plane.datum),
                         {plane.at(from, from), plane.at(to, from), plane.at(to, to), plane.at(from, to)});
    }
    // Sweeps a unit square along a path of length 2 on the plane's x axis. The path lies in the
    // plane itself, but the profile needs a second sketch plane at right angles to it.
    Element* addSweep(const Plane& plane) {
        auto* path = draw(new VarSketch(&doc, addSketchPlane(plane.datum)->getId()));
        path->addCurve(Owner<GCurve>(new GLine(plane.at(0, 0), plane.at(2, 0))));
        // The normal of the plane, which serves as the second direction of the profile.
        const XYZ up = vecCross(plane.x, plane.y);
        // The axes of this frame are y, the normal and x, in this order. So its own normal is x,
        // the direction of the path, and the frame stays right-handed.
        auto* across = draw(new SketchPlane(
            &doc, Owner<PlaneRef>(new DummyPlaneRef(Trf(plane.y, up, plane.x, plane.origin))), ElementId()));
        return SweepElem::create(
            &doc, path, addSketch(across, {plane.at(0, 0), plane.at(0, 1), plane.at(0, 1) + up, plane.at(0, 0) + up}));
    }
    // The result is the array and not its first member, so boxOf measures the whole row and a
    // member left behind by a paste would be noticed.
    Element* addArray(const Plane& plane) {
        const Element* first = ExtrusionElem::create(&doc, addSquare(plane, 0, 1), 0, 1);
        return BaseArray::create(&doc, {first->getId()}, Trf::translation(2 * plane.x), 3);
    }
    Element* place(const FamilySymbol* type, const Plane& plane) {
        // A local variable is needed because create takes a pointer to the coordinates, and at()
        // returns a temporary.
        XYZ at = plane.at(1, 1);
        // The hook gets a new sketch plane on the datum as its work plane. The peg gets no plane,
        // just the point, even if that point is on the front.
        return draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr,
                                           type == hook ? addSketchPlane(plane.datum)->getId() : ElementId()));
    }
};

// Tries each kind of element on each plane with each way of pasting. The element is made and
// measured once, then for every way it is copied once, pasted twice and the pastes are undone. The
// originals stay, so the document grows from kind to kind.
TEST_F(PastedFormsTest, FormsArePastedAtTheGivenOffset) {
    using Make = std::function<Element*(const Plane&)>;
    // The functions add elements to the document, so they have to be called within a change.
    const std::pair<const char*, Make> kinds[] = {
        {"extrusion", [&](const Plane& plane) { return ExtrusionElem::create(&doc, addSquare(plane, 0, 1), 0, 1); }},
        {"blend",
         [&](const Plane& plane) {
             return BlendElem::create(&doc, addSquare(plane, 0, 1), addSquare(plane, 0.25, 0.5), 0, 1);
         }},
        {"sweep", [&](const Plane& plane) { return addSweep(plane); }},
        {"line",
         [&](const Plane& plane) { return addLine(addSketchPlane(plane.datum), plane.at(0, 0), plane.at(1, 0)); }},
        {"text",
         [&](const Plane& plane) {
             return Text3dElem::create(&doc, addSketchPlane(plane.datum), plane.at(2, 0), "A", 1, 0.1);
         }},
        {"connector",
         [&](const Plane& plane) {
             return ConnectorElem::create(&doc, addSketchPlane(plane.datum)->getId(), plane.at(1, 1),
                                          ConnectorDomainType::Piping);
         }},
        {"component", [&](const Plane& plane) { return place(peg, plane); }},
        {"component in the plane", [&](const Plane& plane) { return place(hook, plane); }},
        {"row", [&](const Plane& plane) { return addArray(plane); }},
        {"opening", [&](const Plane& plane) { return Opening::create(&doc, wall->getId(), addSquare(plane, 0, 1)); }}};
    // The axes must lie in the datum beside them, since sketches take their points from the axes
    // and their plane from the datum.
    const Plane planes[] = {{"level", floor, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
                            {"shelf", shelf, {0, 0, 2}, {1, 0, 0}, {0, 1, 0}},
                            {"front", front, {0, 4, 0}, {1, 0, 0}, {0, 0, 1}}};
    // This family lacks the shelf and the front, which were added by the constructor of
    // PastedFormsTest. Forms drawn on them have to arrive at the right place all the same.
    OtherFamily other;
    DBView* otherPlan = nullptr;
    other.change([&] { otherPlan = other.draw(new DBViewPlan(&other.doc, ElementId(), other.floor->getId())); });
    Trf mirror, turn;
    // Mirrors at the plane x = 10, so x becomes 20 - x and a square from 0 to 1 ends up at 19 to
    // 20.
    mirror.setMirrorTrf({10, 0, 0}, {1, 0, 0});
    // A quarter turn about the vertical axis through (10, 0, 0). The unit square on the level ends
    // up at x from 9 to 10 and y from -10 to -9.
    turn.setToRotationAtPoint({10, 0, 0}, {0, 0, 1}, M_PI / 2);
    const struct {
        const char* name;
        Trf trf;
        ADocument* target;
        DBView *from, *to;
    } ways[] = {{"aside", Trf::translation({5, 5, 0}), &doc, nullptr, nullptr},
                {"higher", Trf::translation({5, 5, 1}), &doc, nullptr, nullptr},
                {"mirrored", mirror, &doc, nullptr, nullptr},
                {"turned", turn, &doc, nullptr, nullptr},
                {"in a plan", Trf::translation({5, 5, 0}), &doc, plan, plan},
                {"into another family", Trf::translation({5, 5, 1}), &other.doc, nullptr, nullptr},
                {"into a plan there", Trf::translation({5, 5, 0}), &other.doc, plan, otherPlan}};
    for (const Plane& plane : planes)
        for (const auto& [kind, make] : kinds) {
            const Element* original = nullptr;
            // The init-capture gives the lambda a reference of its own to make, since C++17
            // doesn't allow a structured binding to be captured directly.
            ASSERT_EQ(change([&, &make = make] { original = make(plane); }), Err_Success);
            ASSERT_TRUE(original) << kind;
            const Outline before = boxOf(original);
            for (const auto& way : ways) {
                SCOPED_TRACE(std::string(kind) + " on the " + plane.name + ", " + way.name);
                if ((way.to && plane.datum == front) || (way.target != &doc && asKindOf<const Opening>(original)))
                    continue;  // there it is flat, or has no wall
                // Transforming the box gives the exact result here, because the ways consist of
                // shifts, a mirroring along an axis and a quarter turn, after which the sides are
                // still parallel to the axes.
                Outline due = before;
                due.transform(way.trf);
                copy({original->getId()}, way.from);
                // The second round expects the same place as the first. The transform counts from
                // the original and must not add up from paste to paste.
                for (int round = 0; round < 2; ++round) {
                    const Element* copy = pasteCopied(original->getId(), way.trf, way.to, way.target);
                    ASSERT_TRUE(copy);
                    // Takes the height from the copy itself, so that just x and y are compared for
                    // this way. The ways without a view aren't affected, as otherPlan isn't null.
                    if (way.to == otherPlan)  // it may now be in the plane of the plan, directly below
                        due = Outline({due.getMin().x, due.getMin().y, boxOf(copy).getMin().z},
                                      {due.getMax().x, due.getMax().y, boxOf(copy).getMax().z});
                    expectIn(copy, due);
                    // Pasting must leave the original where it was, also when the copy goes to the
                    // same document.
                    expectIn(original, before);
                }
                // One undo for each of the two pastes, as pasteCopied makes one change per call.
                // It has to happen in the target, which may be the other family. The next way then
                // starts without these copies.
                for (int round = 0; round < 2; ++round)
                    ASSERT_TRUE(way.target->getTransactions().undo());
            }
        }
}

// The board is copied together with the planes at its sides. Its copy must depend on the copied
// planes: moving one of them stretches the copy and leaves the original alone.
TEST_F(PastedFormsTest, PastedFormsFollowPlanesCopiedWithThem) {
    const Outline before = boxOf(board);
    const Element* copy = paste({board->getId(), left->getId(), right->getId()}, {20, 0, 0});
    expectFrom(copy, before, {20, 0, 0});
    // pasteCopied only returned the copy of the board, so the copy of the right plane is looked up
    // in the same map.
    for (const auto& [plane, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
        if (original == right->getId())
            change([&, id = plane] { move(doc.getElement(id), {1, 0, 0}); });
    // The copied right plane moved outwards by 1 while the left one stayed, so the copy is wider
    // by exactly 1.
    EXPECT_NEAR(boxOf(copy).getSize().x, before.getSize().x + 1, 1e-9);
    EXPECT_NEAR(boxOf(board).getSize().x, before.getSize().x, 1e-9);
}

// Pastes pairs of elements whose sketch planes differ or whose kinds differ, and checks both
// elements of each pair. A single shift has to hold for both, whichever of the planes is handled
// first.
TEST_F(PastedFormsTest, FormsFromDifferentPlanesArePastedTogether) {
    const Plane planes[] = {{"shelf", shelf, {0, 0, 2}, {1, 0, 0}, {0, 1, 0}},
                            {"front", front, {0, 4, 0}, {1, 0, 0}, {0, 0, 1}}};
    const Element *boxes[2] = {}, *onLevels[2] = {}, *text = nullptr;
    change([&] {
        for (const int i : {0, 1}) {
            // The new levels are at 10 and 15, apart from the other planes used here.
            const double z = 10 + 5 * i;
            boxes[i] = ExtrusionElem::create(&doc, addSquare(planes[i], 0, 1), 0, 1);
            onLevels[i] = ExtrusionElem::create(
                &doc, addSquare({"level", addLevel(z), {0, 0, z}, {1, 0, 0}, {0, 1, 0}}, 0, 1), 0, 1);
        }
        text = Text3dElem::create(&doc, addSketchPlane(shelf), {2, 0, 2}, "A", 1, 0.1);
    });
    OtherFamily other;
    // The first element of a pair also names it in the trace. The text is paired once with a box
    // on its own plane, the shelf, and once with the box on the front.
    const Arr<const Element*> selections[] = {
        {boxes[0], boxes[1]}, {onLevels[0], onLevels[1]}, {text, boxes[0]}, {text, boxes[1]}};
    for (const Arr<const Element*>& selected : selections)
        for (ADocument* target : {&doc, &other.doc})
            for (DBView* view : {static_cast<DBView*>(nullptr), plan}) {
                // The id is part of the trace because two of the selections start with the same
                // kind of form and could not be told apart by class name.
                SCOPED_TRACE(std::string(selected[0]->debugGetClassName()) + " " +
                             std::to_string(selected[0]->getId().getInt()) + (view ? ", in a plan" : "") +
                             (target == &doc ? "" : ", into another family"));
                if (selected[0] == onLevels[0] && target != &doc)
                    continue;  // there are no such levels
                copy({selected[0]->getId(), selected[1]->getId()}, view);
                // Each paste brings both elements but returns one copy, so the pair is pasted and
                // undone once for each element that is checked.
                for (const Element* original : selected) {
                    // The plan belongs to this document and can't be a destination in the other
                    // family. There, the elements copied from the plan are pasted without a view.
                    expectFrom(pasteCopied(original->getId(), Trf::translation({0, 5, 1}),
                                           target == &doc ? view : nullptr, target),
                               boxOf(original), {0, 5, 1});
                    ASSERT_TRUE(target->getTransactions().undo());
                }
            }
}

struct OtherProject : FurnishedProject {
    // Allows a second project to be created as an object within a test, like OtherFamily does for
    // families.
    void TestBody() override {}
};
struct PastedSlabsTest : Pasting<FurnishedProject> {};

// A slab is pasted once into another project without naming a level, and once onto a chosen level
// of its own project. Raising the level afterwards shows that the copy really belongs to it and
// isn't merely at its height.
TEST_F(PastedSlabsTest, PastedSlabsFollowTheirNewLevel) {
    const Floor* slab = nullptr;
    Level* upper = nullptr;
    change([&] {
        slab = addSlab({0, 0, 0}, {9, 9, 0}, addLayers(0.2), floor);
        upper = addLevel(10);
    });
    const Outline before = boxOf(slab);
    OtherProject other;
    const struct {
        FurnishedProject* project;
        Level* level;
        ElementId target;
        // The expected shift from the original. In the second row the paste itself moves by (20,
        // 0, 0), and the 10 comes from the level.
        XYZ due;
    } rows[] = {{&other, other.floor, ElementId(), {20, 0, 0}}, {this, upper, upper->getId(), {20, 0, 10}}};
    for (const auto& [project, level, target, due] : rows) {
        const Element* copy = paste({slab->getId()}, {20, 0, 0}, nullptr, nullptr, &project->doc, target);
        expectFrom(copy, before, due);
        // The elevation is absolute: the level goes from 0 to 2 in the first row and from 10 to 12
        // in the second. Both copies must therefore rise by 2.
        project->change([&, to = level] { to->setElevation_(due.z + 2); });
        expectFrom(copy, before, due + XYZ(0, 0, 2));
    }
}

// They have planes of their own, which are only copied together with other elements.
TEST_F(PastedSlabsTest, LampsWithoutAHostArePastedAtTheGivenOffset) {
    // The lamp family is work-plane-based, but the lamp is later placed by a point alone, without
    // a face or plane to hold it.
    const FamilySymbol* type = loadDrawnFamily(&doc, "Lamp", OST_LightingFixtures, [](ADocument* drawn) {
        drawn->getOwnerFamilyBase()->setWorkPlaneBased(true);
        Drawing author(drawn);
        const SketchPlane* plane = author.addSketchPlane(author.addPlane(2, 0));
        ExtrusionElem::create(drawn, author.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 2, 0}}), 0, 1);
    });
    const Element *lamp = nullptr, *slab = nullptr;
    change([&] {
        addLevel(10);
        slab = addSlab({0, 0, 0}, {9, 9, 0}, addLayers(0.2), floor);
        // The lamp is at a height of 12, which is 2 above the level added just before. The heights
        // expected below follow from this distance.
        lamp = Drawing::place(type, {3, 5, 12});
    });
    ASSERT_TRUE(lamp) << reason;
    const Outline before = boxOf(lamp);
    expectFrom(paste({lamp->getId(), slab->getId()}, {20, 0, 0}), before, {20, 0, 0});
    OtherProject other;
    // There is no level at 10 in this project. The lamp goes to the one at 11 and keeps its
    // distance of 2, so it is at 13 instead of 12.
    other.change([&] { other.addLevel(11); });
    Trf mirror;
    mirror.setMirrorTrf({10, 0, 0}, {1, 0, 0});
    Outline due = before;
    // The mirroring is applied first, then the rise by 1 that comes from the different level.
    due.transform(Trf::translation({0, 0, 1}) * mirror);
    // Pasted with the slab and alone, because the lamp's plane is copied in the first case only,
    // and the result must be the same.
    for (const Arr<ElementId>& ids : {Arr<ElementId>{lamp->getId(), slab->getId()}, {lamp->getId()}}) {
        copy(ids);
        expectIn(pasteCopied(lamp->getId(), mirror, nullptr, &other.doc), due);
        expectFrom(pasteCopied(lamp->getId(), Trf::translation({20, 0, 0}), nullptr, &other.doc), before, {20, 0, 1});
    }
    ElementId chosen;
    other.change([&] {
        // A level at the old height would be the obvious match, so the chosen one at 30 has to win
        // over it. The lamp is then at 32, which is 20 higher than the original.
        other.addLevel(10);  // at the old height
        chosen = other.addLevel(30)->getId();
    });
    expectFrom(pasteCopied(lamp->getId(), Trf(), nullptr, &other.doc, chosen), before, {0, 0, 20});
    const XYZ raised(0, 0, 3);
    // With a vertical shift in the transform, that shift alone decides the height: the lamp goes
    // from 12 to 15, although the level at 30 is chosen. The clipboard still holds the lamp from
    // the last round of the loop.
    expectFrom(pasteCopied(lamp->getId(), Trf::translation(raised), nullptr, &other.doc, chosen), before, raised);
}

TEST_F(PastedSlabsTest, APartitionIsJoinedToTheWallsOfTheOtherProject) {
    const VWall* partition = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.5);
        partition = addWall({5, 0, 0}, {5, 10, 0}, layers);
        for (const double y : {0.0, 10.0})
            addWall({0, y, 0}, {10, y, 0}, layers);
        // Joins the partition to both walls in the source, so it is copied in its joined state.
        autoJoin(&doc, true, {});
    });
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {partition->getId()}), Err_Success);
    OtherProject other;
    Arr<ElementId> pasted;
    other.change([&] {
        const ElementId layers = other.addLayers(0.5);
        for (const double y : {0.0, 10.0})
            other.addWall({0, y, 0}, {10, y, 0}, layers);
        // The walls of the other project are drawn in the same change, before the paste, so the
        // partition finds them when it arrives.
        EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, {}, &pasted), Err_Success);
    });
    // The list of pasted ids can hold more than the partition, such as its type, so the wall is
    // searched for.
    const auto isWall = [&](ElementId id) { return other.doc.getElementAs<VWall>(id) != nullptr; };
    const auto wall = std::ranges::find_if(pasted, isWall);
    ASSERT_NE(wall, pasted.end());
    // The partition is 10 long between the centre lines and loses half a thickness, 0.25, at
    // either end. That leaves 9.5 by 0.5 by 3, or 14.25. Without the joins it would be 15.
    EXPECT_NEAR(volumeOf(other.doc.getElement(*wall)), 9.5 * 0.5 * 3, 1e-9);
}

TEST_F(PastedSlabsTest, LevelsPastedWithSlabsKeepTheirExtents) {
    Arr<ElementId> slabs;
    change([&] {
        const ElementId layers = addLayers(0.2);
        // The ends of this level are given explicitly, from x = 5 to 25 at y = 40, so that they
        // can be recognized after the paste.
        const Level* upper =
            draw(new Level(&doc, ElementId(), ElementId(), {0, 1, 0}, {5, 40, 10}, {25, 40, 10}, "Upper", 1));
        slabs = {addSlab({0, 0, 0}, {9, 9, 0}, layers, floor)->getId(),
                 addSlab({0, 0, 10}, {9, 9, 10}, layers, upper)->getId()};
    });
    OtherProject other;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, slabs), Err_Success);
    PasteOptions options;
    // The other project has one level, and with this option the missing upper one may be added.
    options.mayCreateLevels = true;
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, options), Err_Success); });
    const std::vector<ElementId> levels = other.doc.getElementTable().getIds(Level::s_GetARunTimeClass());
    // The project's own level and the new one. The lower slab must use the existing level instead
    // of bringing a second one.
    ASSERT_EQ(levels.size(), 2u);
    XYZ from, to;
    // The new level is expected last, because its id was given out after that of the existing one.
    other.doc.getElementAs<Level>(levels[1])->getDatumPlane(nullptr, &from, &to);
    // Distances can't be negative, so their sum is only this small if both ends are right.
    EXPECT_LT(vecDist(from, {5, 40, 10}) + vecDist(to, {25, 40, 10}), 1e-9) << from.x << ' ' << from.y << ' ' << to.x;
}

TEST_F(PastedSlabsTest, PlansOfPastedLevelsHaveNames) {
    Arr<ElementId> slabs;
    change([&] {
        Level* upper = addLevel(10);
        upper->setHasViews(true);
        slabs = {addSlab({0, 0, 10}, {9, 9, 10}, addLayers(0.2), upper)->getId()};
    });
    OtherProject other;
    // Without its only level, the other project has nothing that the slab could be put on, so the
    // paste must create the level.
    other.change([&] { other.doc.deleteElementAndChildren(other.floor->getId()); });
    EXPECT_EQ(copyToClipboard(&doc, nullptr, slabs), Err_Success);
    PasteOptions options;
    options.mayCreateLevels = true;
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, options), Err_Success); });
    // Without this check, the loop below would pass even if no view had been made.
    EXPECT_FALSE(other.doc.getAllDBViews().empty());
    for (const DBView* view : other.doc.getAllDBViews())
        EXPECT_FALSE(view->getName().isEmpty());
}

// The floor that it was cut from isn't copied.
TEST_F(PastedSlabsTest, APastedStairwellCutsTheSlabThere) {
    const Floor *ground = nullptr, *above = nullptr, *there = nullptr;
    Level* upper = nullptr;
    const Opening* stairwell = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.2);
        upper = addLevel(10);
        ground = addSlab({0, 0, 0}, {9, 9, 0}, layers, floor);
        above = addSlab({0, 0, 10}, {9, 9, 10}, layers, upper);
        // The opening is 2 by 3, so it takes 6 of the 81 that each slab covers.
        stairwell = Opening::create(&doc, ground->getId(),
                                    addSketch(addSketchPlane(floor), {{2, 2, 0}, {4, 2, 0}, {4, 5, 0}, {2, 5, 0}}));
    });
    OtherProject other;
    other.change([&] { there = other.addSlab({0, 0, 0}, {9, 9, 0}, other.addLayers(0.2), other.floor); });
    // There is no shift, so the chosen level alone must bring the opening to the slab at 10.
    paste({stairwell->getId()}, {}, nullptr, nullptr, nullptr, upper->getId());
    paste({stairwell->getId()}, {}, nullptr, nullptr, &other.doc);
    // The ground slab is cut by the original, the other two by the copies. Each must lose the
    // opening once: 75 times 0.2 is 15.
    for (const Floor* slab : {ground, above, there})
        EXPECT_NEAR(slab->getGeometry()->computeVolume(), (81 - 6) * 0.2, 1e-6);
}

// The screed is on the slab, and closer to the plane of the stairwell.
TEST_F(PastedSlabsTest, AStairwellCopiedSidewaysCutsTheSameSlab) {
    const Floor* screed = nullptr;
    Floor* slab = nullptr;
    const Opening* stairwell = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.2);
        screed = addSlab({0, 0, 0}, {9, 9, 0}, layers, floor);
        slab = addSlab({0, 0, 0}, {9, 9, 0}, layers, floor);
        // Lowers the slab by its own thickness, so that the screed fits on top without overlapping
        // it.
        slab->setHeightAboveLevel(-0.2);
        stairwell = Opening::create(&doc, slab->getId(),
                                    addSketch(addSketchPlane(floor), {{2, 2, 0}, {3, 2, 0}, {3, 5, 0}, {2, 5, 0}}));
    });
    // The copy covers x from 6 to 7 and the original from 2 to 3, so they don't overlap and both
    // are within the slab.
    paste({stairwell->getId()}, {4, 0, 0});
    // Two openings of 3 each are missing from the slab, while the screed must keep its full 16.2.
    EXPECT_NEAR(slab->getGeometry()->computeVolume(), (81 - 6) * 0.2, 1e-6);
    EXPECT_NEAR(screed->getGeometry()->computeVolume(), 81 * 0.2, 1e-6);
}

// The family holds one extrusion, and there must still be just one after each of three pastes,
// through either clipboard. A new project for each clipboard keeps the two counts independent.
TEST_F(PastedSlabsTest, PastingAFamilyAgainDoesNotDuplicateItsContent) {
    const FamilySymbol* type = addFamily("Box", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    for (const ClipboardType::Enum clipboard : {ClipboardType::Elements, ClipboardType::TransferStandards}) {
        OtherProject other;
        for (const int round : {1, 2, 3}) {
            // The family is copied again in every round, so recognizing it can't depend on the
            // clipboard staying the same.
            EXPECT_EQ(copyToClipboard(&doc, nullptr, {type->getSymbolFamilyId()}, nullptr, clipboard), Err_Success);
            other.change(
                [&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, {}, nullptr, clipboard), Err_Success); });
            EXPECT_EQ(other.doc.getElementTable().getIds(ExtrusionElem::s_GetARunTimeClass()).size(), 1u) << round;
        }
    }
}

// ---- In views ----------------------------------------------------------------------------------------------------

struct PastedDetailsTest : Pasting<FurnishedProject> {
    // Creates a section whose view plane goes through origin, with right as its horizontal
    // direction and Z pointing up.
    DBView* addSection(const XYZ& origin, const XYZ& right) {
        const XYZ up(0, 0, 1);
        auto* section =
            draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        return section;
    }
};

// Details keep their place relative to the frame of their section. The line goes from 1 to 4
// sideways and from 1 to 2 upwards in the first section, and must do so in the others, wherever
// these stand in the model.
TEST_F(PastedDetailsTest, PastedDetailsLookTheSameInEverySection) {
    DBView *from = nullptr, *across = nullptr, *behind = nullptr;
    CurveElem* line = nullptr;
    FamilyInstance* brick = nullptr;
    const FamilySymbol* type = addFamily("Brick", OST_DetailComponents, [&](Family* family) {
        family->setIs2d(true);
        draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {1, 0, 0})), addSketchPlane(addPlane(2, 0))->getId(),
                          CurveElem::Type::Symbolic);
    });
    change([&] {
        from = addSection({0, 0, 0}, {1, 0, 0});
        across = addSection({10, 0, 0}, {0, 1, 0});
        behind = addSection({0, 3, 0}, {1, 0, 0});
        // The line lies at y = 0, in the plane of the section that becomes its owner.
        line = CurveElem::create(&doc, Owner<GCurve>(new GLine({1, 0, 1}, {4, 0, 2})),
                                 addSketchPlane(addPlane(1, 0))->getId(), CurveElem::Type::Detail);
        line->setOwnerDBView(from);
        // The brick is placed at the start of the line, so one expected point can serve for both.
        EXPECT_EQ(FreeInstCreator::create2dInstanceAtPoint(&doc, from, type->getId(), {1, 0, 1}, &brick), Err_Success);
    });
    const struct {
        DBView* view;
        // The shift is in model directions and applied after the change of views. In the third
        // row, (0, 1, 0) moves the line along the section across, from y = 1 to 4 to y = 2 to 5.
        XYZ way, low, high;
    } rows[] = {{from, {0, 0, 2}, {1, 0, 3}, {4, 0, 4}},
                {across, {}, {10, 1, 1}, {10, 4, 2}},
                {across, {0, 1, 0}, {10, 2, 1}, {10, 5, 2}},
                {behind, {}, {1, 3, 1}, {4, 3, 2}}};
    for (const auto& [view, way, low, high] : rows) {
        const Element* copy = paste({line->getId()}, way, from, view);
        ASSERT_TRUE(copy);
        const Outline box = boxOf(copy);
        EXPECT_EQ(copy->getOwnerDBViewId(), view->getId());
        EXPECT_LT(vecDist(box.getMin(), low), 1e-6) << box.getMin().x << ' ' << box.getMin().y << ' ' << box.getMin().z;
        EXPECT_LT(vecDist(box.getMax(), high), 1e-6);
        const auto* other = asKindOf<FamilyInstance>(paste({brick->getId()}, way, from, view));
        ASSERT_TRUE(other);
        // The line rises to the right, so its start is the lowest corner of its box, and that is
        // where the brick must be.
        EXPECT_LT(vecDist(other->getTrf().getOrigin(), low), 1e-6);
    }
}

TEST_F(PastedDetailsTest, NotesArePastedIntoTheChosenLevelsPlan) {
    const Level* upper = nullptr;
    DBView *plan = nullptr, *above = nullptr;
    TextNote* note = nullptr;
    change([&] {
        upper = addLevel(10);
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        const auto* type = draw(new TextNoteAttributes(&doc, "Small", 0.01));
        note = draw(new TextNote(&doc, type->getId(), "Kitchen", {1, 2, 0}));
        note->setOwnerDBView(plan);
    });
    copy({note->getId()}, plan);
    PasteOptions options;
    options.levelId = upper->getId();
    // A note needs a view, and the chosen level has none yet, so the paste must report an error
    // instead of leaving the note without an owner.
    change([&] { EXPECT_NE(pasteFromClipboard(&doc, nullptr, options), Err_Success) << "it has no plan"; });
    change([&] { above = draw(new DBViewPlan(&doc, ElementId(), upper->getId())); });
    // The clipboard is used again after the failed paste. The shift already contains the 10 to the
    // upper level, and the level must not add it once more: the note goes from (1, 2, 0) to (1, 7,
    // 10).
    const auto* copy =
        asKindOf<TextNote>(pasteCopied(note->getId(), Trf::translation({0, 5, 10}), nullptr, nullptr, upper->getId()));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getOwnerDBViewId(), above->getId());
    EXPECT_TRUE(vecAlmostEqual(copy->getOrigin(), {1, 7, 10}));
}

// With neither a view nor a level given, a note returns to its own plan in the same document. In
// another document it goes to the plan of the level at the same height.
TEST_F(PastedDetailsTest, NotesArePastedIntoTheirPlanByDefault) {
    const auto addPlan = [](ADocument* to, const Level* level) {
        return Drawing(to).draw(new DBViewPlan(to, ElementId(), level->getId()));
    };
    // A bare document has no level or plan, so both are added here after its styles are set up.
    ADocument other;
    const DBView* planThere = nullptr;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        planThere = addPlan(&other, Drawing(&other).addLevel(0));
    });
    const DBView* plan = nullptr;
    const VWall* wall = nullptr;
    TextNote* note = nullptr;
    change([&] {
        plan = addPlan(&doc, floor);
        wall = addWall({0, 0, 0}, {9, 0, 0}, addLayers(0.3));
        const auto* type = draw(new TextNoteAttributes(&doc, "Small", 0.01));
        note = draw(new TextNote(&doc, type->getId(), "Kitchen", {1, 2, 0}));
        note->setOwnerDBView(plan);
    });
    // The note is copied alone and along with a wall, as model elements in the selection must not
    // change which plan it goes to.
    for (const auto& ids : {Arr<ElementId>{note->getId()}, Arr<ElementId>{note->getId(), wall->getId()}})
        for (ADocument* target : {&doc, &other}) {
            copy(ids);
            const auto* pasted =
                asKindOf<TextNote>(pasteCopied(note->getId(), Trf::translation({0, 5, 0}), nullptr, target));
            ASSERT_TRUE(pasted) << ids.size() << (target == &doc);
            EXPECT_EQ(pasted->getOwnerDBViewId(), (target == &doc ? plan : planThere)->getId());
            EXPECT_TRUE(vecAlmostEqual(pasted->getOrigin(), {1, 7, 0}));
        }
}

}  // namespace
