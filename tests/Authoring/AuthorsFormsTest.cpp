// Everyday work of family authors: forms that are driven by parameters, outlines with arcs, blends, and dragging of
// labelled parts.
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/Forms/BlendElem.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Pictal/GArc.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/Authoring/AuthoredFamily.h"

#include <numbers>

namespace {

// Checks that forms drawn in a family document follow reference planes and parameters when values
// change. A test typically draws planes, labelled dimensions and a form inside draft.change, keeps
// ids and raw pointers in locals outside the lambda, changes a value in a later transaction, and
// compares boxes, volumes or curve ends with numbers worked out by hand. Where placed components
// matter, the draft gets types, is loaded into the project, and an instance is measured there.
// Planes are drawn before the dimensions on them, and outlines before the locks on their edges,
// since references need the ids of existing elements.
struct AuthorsFormsTest : AuthoredFamily {
    // Gives the extents and not the position, so a form that was merely moved compares equal.
    static XYZ boxOf(const Element* element) {
        Outline box;
        EXPECT_TRUE(element->getBBox(&box));
        return box.getSize();
    }
    // Locks an end of a curve to a plane.
    void hold(const RefPlane* plane, const CurveElem* curve, int end, int axis) {
        // The reference names one end of the curve by its index, 0 or 1, as getEnd counts them.
        // The distance is measured along one axis, so an end needs two locks, one for x and one
        // for y, to be pinned in the floor plane.
        auto* lock = LinearConstraint::create(&doc, {Drawing::refTo(plane), GeomRef(curve->getId(), -1, end)},
                                              vecGetBasis(axis), {0, 0, 1}, curve->getSketchAnyId());
        // A failed ASSERT leaves this helper and not the test that called it; the test goes on
        // with the failure recorded.
        ASSERT_TRUE(lock);
        lock->setSegLocked(author.evaluator, 0, true);
    }
};

}  // namespace

TEST_F(AuthorsFormsTest, MaterialsAndTextsFollowParameters) {
    ElementId wood, article;
    Text3dElem* letters = nullptr;
    draft.change([&] {
        const ElementId oak = author.draw(new MaterialElem(&doc, "Oak"))->getId(),
                        pine = author.draw(new MaterialElem(&doc, "Pine"))->getId();
        wood = add("Wood", new ParamDefMaterialBrowse, oak);
        article = add("Article", new ParamDefString, "I");
        auto* board = ExtrusionElem::create(
            &doc, author.addSketch(draft.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
        letters = Text3dElem::create(&doc, draft.floor, {0, 3, 0}, "I", 1, 0.1);
        // Board and letters share the parameter for the material, so one value per type has to
        // reach both forms; the text is bound for the letters alone.
        EXPECT_EQ(PEP::bindProp(board, FORM_MATERIAL, wood), Err_Success);
        EXPECT_EQ(PEP::bindProp(letters, FORM_MATERIAL, wood), Err_Success);
        EXPECT_EQ(PEP::bindProp(letters, FORM_TEXT, article), Err_Success);
        // This type gives no text and relies on the default "I". The type names repeat the
        // material names, which lets the loop below use one string for both.
        EXPECT_EQ(author.addType("Oak", {{wood, oak}}), Err_Success);
        EXPECT_EQ(author.addType("Pine", {{wood, pine}, {article, "III"}}), Err_Success);
    });
    ASSERT_EQ(load(draft, "Board"), Err_Success);
    double widths[2] = {};
    for (const char* name : {"Oak", "Pine"}) {
        const FamilyInstance* placed = place((std::string("Board:") + name).c_str());
        const auto& materials = placed->getComputedSymbol()->getGeomTag2MaterialIdMap();
        EXPECT_FALSE(materials.empty());
        for (const auto& [tag, id] : materials) {
            AString material;
            ASSERT_TRUE(project.getElementAs<MaterialElem>(id));
            EXPECT_EQ(project.getElement(id)->getName(&material), name);
        }
        // The index is 0 for Oak and 1 for Pine. Subtracting the board, 1 x 1 x 1, leaves the
        // volume of the letters. Height and depth of the text are the same for both types, so the
        // volumes compare like the number of letters.
        widths[*name == 'P'] = Drawing::volumeOfAll(placed) - 1;
    }
    EXPECT_NEAR(widths[1], 3 * widths[0], 1e-9) << "three letters for one";
}

// The quarter circle of a door swing.
TEST_F(AuthorsFormsTest, ArcsFollowThePlanesTheirEndsAreLockedTo) {
    ElementId width;
    CurveElem* swing = nullptr;
    draft.change([&] {
        width = draft.addLength("Width", 3);
        const RefPlane *hinge = author.addPlane(0, 0), *edge = author.addPlane(0, 3), *wall = author.addPlane(1, 0),
                       *open = author.addPlane(1, 3);
        // Both dimensions carry the same parameter, which keeps the distances in x and y equal.
        // Otherwise no circular arc around the hinge could meet the four locks.
        author.addDimension(hinge, edge, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        author.addDimension(wall, open, {0, 1, 0})->setSegParamId(author.evaluator, 0, width);
        swing = CurveElem::create(&doc,
                                  Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 3, 0, std::numbers::pi / 2)),
                                  draft.floor->getId(), CurveElem::Type::Symbolic);
        ASSERT_TRUE(swing);
        hold(edge, swing, 0, 0);
        hold(wall, swing, 0, 1);
        hold(hinge, swing, 1, 0);
        hold(open, swing, 1, 1);
    });
    for (const double size : {4.0, 2.5}) {
        give(width, size);
        EXPECT_LT(vecDist(swing->getCurve()->getEnd(0), {size, 0, 0}), 1e-6);
        EXPECT_LT(vecDist(swing->getCurve()->getEnd(1), {0, size, 0}), 1e-6);
        // Ends alone would also fit a flatter or a deeper arc. The length settles the radius: a
        // quarter circle of radius 4 is 2 * pi, about 6.283, long.
        EXPECT_NEAR(swing->getCurve()->approxLength(), size * std::numbers::pi / 2, 1e-6);
    }
}

// Some commands, such as placing something on a face, regenerate the document before the change ends.
TEST_F(AuthorsFormsTest, APipeFollowsItsPlanesAfterAnEarlyRegeneration) {
    ElementId radius;
    const ExtrusionElem* pipe = nullptr;
    draft.change([&] {
        radius = draft.addLength("Radius", 1);
        const RefPlane *left = author.addPlane(0, -1), *middle = author.addPlane(0, 0), *right = author.addPlane(0, 1);
        author.addDimension(left, middle, {1, 0, 0})->setSegParamId(author.evaluator, 0, radius);
        author.addDimension(middle, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, radius);
        auto* outline = author.draw(new VarSketch(&doc, draft.floor->getId()));
        // Two half circles, from 0 to pi and from pi to 2 * pi, close the outline. They meet at x
        // = 1 and x = -1, on the right and the left plane, without explicit locks.
        for (const double from : {0.0, std::numbers::pi})
            outline->addCurve(
                Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 1, from, from + std::numbers::pi)));
        pipe = ExtrusionElem::create(&doc, outline, 0, 1);
        // Runs while planes, dimensions and outline are still new in this transaction. The links
        // between them must survive this and work for the later change of Radius.
        doc.regenerate(RegenerateOptions("before the change ends"));
    });
    give(radius, 3.0);
    EXPECT_NEAR(Drawing::volumeOf(pipe), 9 * std::numbers::pi, 1e-6);
}

// A circle starts at its right side, which is closer to the edge than to the centre.
TEST_F(AuthorsFormsTest, ACircleStaysCentredOnItsPlate) {
    ElementId width;
    const ExtrusionElem* pipe = nullptr;
    draft.change([&] {
        width = draft.addLength("Width", 4);
        const RefPlane *middle = author.addPlane(0, 0), *left = author.addPlane(0, -2), *right = author.addPlane(0, 2);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        LinearConstraint::create(&doc, {Drawing::refTo(left), Drawing::refTo(middle), Drawing::refTo(right)}, {1, 0, 0},
                                 {0, 0, 1})
            ->setSegsEqual(true);
        auto* outline = author.draw(new VarSketch(&doc, draft.floor->getId()));
        // Radius 1.5 puts the start of the circle 0.5 from the right plane and 1.5 from the middle
        // one. Following the nearest plane from there would shift or stretch the circle when the
        // right plane moves.
        outline->addCurve(Owner<GCurve>(new GArc(GArc::circle({0, 0, 0}, {0, 0, 1}, 1.5))));
        pipe = ExtrusionElem::create(&doc, outline, 0, 1);
    });
    give(width, 8.0);
    Outline box;
    ASSERT_TRUE(pipe->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, -1.5, 1e-6);
    EXPECT_NEAR(box.getMax().x, 1.5, 1e-6);
}

// The ends of the edge follow different planes, with or without locks.
TEST_F(AuthorsFormsTest, AnEdgeSlopesAgainAfterItWasLevel) {
    for (const bool isLocked : {true, false}) {
        ElementId low, high;
        const ExtrusionElem* wedge = nullptr;
        draft.change([&] {
            low = draft.addLength("Low", 1), high = draft.addLength("High", 3);
            const RefPlane *front = author.addPlane(1, 0), *lowEnd = author.addPlane(1, 1),
                           *highEnd = author.addPlane(1, 3);
            author.addDimension(front, lowEnd, {0, 1, 0})->setSegParamId(author.evaluator, 0, low);
            author.addDimension(front, highEnd, {0, 1, 0})->setSegParamId(author.evaluator, 0, high);
            // Edge 2 runs from (2, 3, 0) to (0, 1, 0). Its start lies on the plane for High and
            // its finish on the plane for Low.
            VarSketch* outline = author.addSketch(draft.floor, {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 1, 0}});
            if (isLocked) {
                hold(highEnd, outline->getCurveElem(2), 0, 1);
                hold(lowEnd, outline->getCurveElem(2), 1, 1);
            }
            wedge = ExtrusionElem::create(&doc, outline, 0, 1);
        });
        // Low first becomes 3, equal to High: both planes coincide and the edge is level. At that
        // moment position no longer tells which end belongs to which plane, yet at 2 and 1 the
        // ends must part again.
        for (const double size : {3.0, 2.0, 1.0}) {
            give(low, size);
            // The wedge is 2 long and 1 high with a mean depth of (size + 3) / 2, so its volume is
            // 6, 5 and 4.
            EXPECT_NEAR(Drawing::volumeOf(wedge), size + 3, 1e-6) << isLocked;
        }
        draft.change([&] {
            doc.deleteElementAndChildren(wedge->getId());
            draft.family->removeUserParam(low);
            draft.family->removeUserParam(high);
        });
    }
}

// A hood with a 4 x 2 base and a square or circular top.
TEST_F(AuthorsFormsTest, ABlendJoinsTwoOutlines) {
    for (const bool isRound : {false, true}) {
        SCOPED_TRACE(isRound);
        FamilyDraft hood;
        ElementId height;
        BlendElem* form = nullptr;
        const XYZ middle(2, 1, 0);
        hood.change([&] {
            height = hood.addLength("Height", 3);
            VarSketch* below = hood.author.addSketch(hood.floor, {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
            VarSketch* above = isRound ? hood.author.draw(new VarSketch(&hood.doc, hood.floor->getId()))
                                       : hood.author.addSketch(
                                             hood.floor, {{1.5, 0.5, 0}, {2.5, 0.5, 0}, {2.5, 1.5, 0}, {1.5, 1.5, 0}});
            if (isRound)
                above->addCurve(Owner<GCurve>(new GArc(middle, {1, 0, 0}, {0, 1, 0}, 0.5, 0, 2 * std::numbers::pi)));
            // Two refusals come first: the same outline used twice, and equal offsets, which leave
            // no height. The outlines must stay usable for the valid form after them.
            EXPECT_FALSE(BlendElem::create(&hood.doc, below, below, 0, 3));
            EXPECT_FALSE(BlendElem::create(&hood.doc, below, above, 3, 3));
            form = BlendElem::create(&hood.doc, below, above, 0, 3);
            ASSERT_TRUE(form);
            EXPECT_EQ(PEP::bindProp(form, BlendElem::getEndParamId(1), height), Err_Success);
        });
        ASSERT_TRUE(form && form->getGeometry());
        AString reason;
        EXPECT_TRUE(form->getGeometry()->validate({}, &reason)) << reason;
        // Straight lines connect the corners, so the cross-section changes like that of a pyramid.
        const double perHeight = (4 * 2 + 1 * 1 + (4 * 1 + 2 * 1) / 2.0) / 3;
        // At a fraction t of the height the section is 4 - 3t by 2 - t, whose integral from 0 to 1
        // is 4, the value of perHeight. The square hood thus has a volume of 12 at height 3 and 20
        // at height 5.
        const auto expectVolume = [&](double high, const char* when) {
            const double volume = Drawing::volumeOf(form);
            EXPECT_NEAR(boxOf(form).z, high, 1e-6) << when;
            if (isRound) {
                // The circle lies inside the unit square of the other case, with an area of about
                // 0.785 instead of 1, so the volume must stay somewhat below that of the square
                // hood.
                EXPECT_GT(volume, 0.9 * high * perHeight) << when;
                EXPECT_LT(volume, high * perHeight) << when;
            } else {
                EXPECT_NEAR(volume, high * perHeight, 1e-6) << when;
            }
        };
        expectVolume(3, "drawn");
        hood.change([&] { EXPECT_EQ(hood.family->setValue(height, 5.0), Err_Success); });
        expectVolume(5, "higher");
        hood.change([&] { Drawing::move(form, {1, 0, 0}); });
        expectVolume(5, "moved");
        Outline box;
        ASSERT_TRUE(form->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, 1, 1e-6);
        hood.addType("Hood");
        ASSERT_EQ(load(hood, isRound ? "Round" : "Square"), Err_Success);
        const FamilyInstance* placed = place(isRound ? "Round:Hood" : "Square:Hood");
        EXPECT_NEAR(Drawing::volumeOfAll(placed), Drawing::volumeOf(form), 1e-6);
        expectSound(hood.doc, "the hood");
    }
}

// Its outlines are drawn in one plane, in two planes in the same place, or in two planes that are apart.
TEST_F(AuthorsFormsTest, ABlendMovesWithThePlanesOfItsOutlines) {
    const Trf ways[] = {Trf::translation({1, 0, 1}), Trf::translation({0, 3, 0})};
    // -1 is a marker for a single shared plane, 0 means two planes at y = 0, and 2 puts the second
    // at y = 2. The maximum below turns the marker into y = 0.
    for (const double apart : {-1.0, 0.0, 2.0}) {
        const SketchPlane* planes[2] = {};
        BlendElem* fin = nullptr;
        BaseArray* ring = nullptr;
        const auto draw = [&] {
            planes[0] = author.addSketchPlane(author.addPlane(1, 0));
            planes[1] = apart < 0 ? planes[0] : author.addSketchPlane(author.addPlane(1, apart));
            const double y = std::max(apart, 0.0);
            VarSketch* outlines[] = {author.addSketch(planes[0], {{1, 0, 0}, {2, 0, 0}, {2, 0, 1}, {1, 0, 1}}),
                                     author.addSketch(planes[1], {{2, y, 0}, {4, y, 0}, {4, y, 3}, {2, y, 3}})};
            // The offsets are the same in the three cases, and the box expected below is 2 deep in
            // each of them. Where the second outline was drawn along y thus does not add to the
            // depth.
            fin = BlendElem::create(&doc, outlines[0], outlines[1], 0, -2);  // towards +Y
        };
        const auto expectBox = [&](const Element* form, const XYZ& min, const XYZ& max) {
            Outline box;
            ASSERT_TRUE(form->getBBox(&box));
            EXPECT_LT(vecDist(box.getMin(), min), 1e-6) << apart;
            EXPECT_LT(vecDist(box.getMax(), max), 1e-6) << apart;
        };
        // The reference matters: planes holds nulls or planes of an earlier pass here, and draw
        // assigns new ones before moved is read. A copy of the pointer would be out of date.
        for (const SketchPlane* const& moved : planes)
            for (const Trf& way : ways) {
                draft.change(draw);
                draft.change([&] { transformElements(&doc, {fin->getId(), moved->getId()}, way); });
                expectBox(fin, way.getOrigin() + XYZ(1, 0, 0), way.getOrigin() + XYZ(4, 2, 3));
                draft.change([&] { doc.deleteElementAndChildren(fin->getId()); });
            }
        draft.change([&] {
            draw();
            Trf turn;
            turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, std::numbers::pi / 2);
            ring = BaseArray::create(&doc, {fin->getId()}, turn, 4);
        });
        // A quarter turn maps (x, y) to (-y, x), so x from 1 to 4 and y from 0 to 2 become x from
        // -2 to 0 and y from 1 to 4.
        expectBox(doc.getElement(ring->getMember(1)[0]), {-2, 1, 0}, {0, 4, 3});
        expectBox(doc.getElement(ring->getMember(2)[0]), {-4, -2, 0}, {-1, 0, 3});
        draft.change([&] { doc.deleteElementsAndChildren(ring->listMembers()); });
    }
}

TEST_F(AuthorsFormsTest, DraggingAFormUpdatesItsParameters) {
    Desk desk;
    ExtrusionElem* box = nullptr;
    RefPlane* right = nullptr;
    for (const ElementId id : desk.doc.getAllElementIds()) {
        if (auto* form = desk.doc.getElementAs<ExtrusionElem>(id))
            box = form;
        if (auto* plane = desk.doc.getElementAs<RefPlane>(id);
            plane && vecsAreParallel(plane->getNrmVec(), {1, 0, 0}) && std::fabs(plane->getOrigin().x - 2) < 1e-9)
            right = plane;
    }
    ASSERT_TRUE(box && right);
    // Checks both directions at once: the size of the form, and the default value of the parameter
    // for that axis, which has to follow when geometry is dragged.
    const auto expect = [&](const XYZ& size, const char* when) {
        EXPECT_LT(vecDist(boxOf(box), size), 1e-6) << when;
        const ElementId params[] = {desk.width, desk.depth, desk.height};
        for (int axis = 0; axis < 3; ++axis) {
            ParamStorage value;
            desk.family->getDefaultParams()->getParam_(params[axis], &value);
            EXPECT_NEAR(value.getDbl(), size[axis], 1e-6) << when << ", " << axis;
        }
    };
    desk.change([&] { Drawing::move(right, {0.5, 0, 0}); });
    expect({2.5, 1, 3}, "a plane");
    desk.change([&] {
        Pick top;
        ASSERT_TRUE(box->convertGeomRefToPick(GeomRef(box->getId(), box->getEndFaceId(1)), &top));
        EXPECT_EQ(dragPick(&desk.doc, top, {0, 0, 0.25}), Err_Success);
    });
    expect({2.5, 1, 3.25}, "a face");
    desk.change([&] { EXPECT_EQ(desk.family->setValue(desk.depth, 1.5), Err_Success); });
    expect({2.5, 1.5, 3.25}, "another value");
    desk.change([&] { EXPECT_EQ(desk.family->setFormula(desk.width, "Depth * 2"), Err_Success); });
    // The formula makes Width 2 * 1.5 = 3. This drag alone would make it 3.5, but the formula
    // decides, so plane, form and parameter must end at 3 again.
    desk.change([&] { Drawing::move(right, {0.5, 0, 0}); });
    expect({3, 1.5, 3.25}, "what a formula holds comes back");
}

TEST_F(AuthorsFormsTest, ANewLampFamilyHasLightParameters) {
    FamilyDraft lamp(OST_LightingFixtures);
    for (const ElementId id : LightSrcParamIds::getParamIdSet())
        EXPECT_TRUE(lamp.family->getDefaultParams()->lookup(id)) << id.getInt();
    // Hides the give of the fixture, which changes the family in draft; this one changes the lamp.
    const auto give = [&](ElementId id, const ParamStorage& value) {
        lamp.change([&] { EXPECT_EQ(lamp.family->setValue(id, value), Err_Success); });
    };
    give(QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD, 0);
    give(QRZ_LIGHT_WATTAGE, 60.0);
    give(QRZ_LIGHT_EFFICACY, 100.0);
    ParamStorage flux;
    lamp.family->getDefaultParams()->getParam_(QRZ_LIGHT_LIMUNOUS_FLUX, &flux);
    EXPECT_NEAR(flux.getDbl(), 6000, 1e-6);

    // In all directions, in one half-space, and as a spot with a 30 degree beam.
    constexpr double pi = std::numbers::pi;
    ImposterLight* light = nullptr;
    lamp.change([&] { light = lamp.author.draw(new ImposterLight(&lamp.doc, 0, Trf())); });
    // Intensity is flux divided by solid angle. A beam of 30 degrees has a half angle of pi / 12,
    // which gives about 0.214, so for the same flux of 6000 the intensity rises from about 477 to
    // about 28000.
    for (const auto& [bits, solidAngle] : {std::pair(0, 4 * pi), {4, 2 * pi}, {8, 2 * pi * (1 - std::cos(pi / 12))}}) {
        lamp.change([&] { light->setLightSourceDefBits(bits); });
        ParamStorage intensity;
        lamp.family->getDefaultParams()->getParam_(QRZ_LIGHT_LIMUNOUS_INTENSITY, &intensity);
        EXPECT_NEAR(intensity.getDbl(), 6000 / solidAngle, 1e-6) << bits;
    }
}

// The dimensions that constrain an outline to planes are not copied.
TEST_F(AuthorsFormsTest, FormsConstrainedToPlanesCanBeCopied) {
    FamilyDraft other;
    for (ADocument* target : {&doc, &other.doc}) {
        ElementId first, copy;
        draft.change([&] {
            const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4);
            author.addDimension(left, right, {1, 0, 0})
                ->setSegParamId(author.evaluator, 0, author.addParameter("Width", 4));
            VarSketch* outline = author.addSketch(draft.floor, {{1, 0, 0}, {4, 0, 0}, {4, 1, 0}, {1, 1, 0}});
            // Locks the right edge, x = 4, to the right plane, which is not among the elements
            // copied below.
            author.addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
            first = ExtrusionElem::create(&doc, outline, 0, 1)->getId();
        });
        ASSERT_EQ(copyToClipboard(&doc, nullptr, {first}), Err_Success);
        // The target may be the other family, so the transaction is opened on it directly and not
        // through draft.
        EXPECT_EQ(World::changeIn(target,
                                  [&] {
                                      Arr<ElementId> pasted;
                                      EXPECT_EQ(pasteFromClipboard(target, nullptr, {}, &pasted), Err_Success);
                                      for (ElementId id : pasted)
                                          if (target->getElementAs<ExtrusionElem>(id))
                                              copy = id;
                                  }),
                  Err_Success);
        EXPECT_NEAR(Drawing::volumeOf(target->getElement(copy)), 3, 1e-9);
        draft.change([&] { draft.family->removeUserParam(draft.find("Width")); });
    }
    // The clipboard is not tied to a document or a fixture, so it is emptied for the tests that
    // run after this one.
    clearClipboards();
}

// Width and height are both 3, measured between planes that are drawn and changed in a single transaction.
struct AuthorsOneChangeTest : AuthorsFormsTest {
    ElementId width, height;
    RefPlane *right = nullptr, *top = nullptr;

    // Must run inside a change and before a test reads the fields. The planes that tests move or
    // lock to are kept in fields; left and bottom stay local variables at 0.
    void drawPlanes() {
        width = author.addParameter("Width", 3), height = author.addParameter("Height", 3);
        const RefPlane *left = author.addPlane(0, 0), *bottom = author.addPlane(2, 0);
        right = author.addPlane(0, 3), top = author.addPlane(2, 3);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        author.addDimension(bottom, top, {0, 0, 1})->setSegParamId(author.evaluator, 0, height);
    }
    ExtrusionElem* drawBoard(const SketchPlane* plane, double from, double z = 0) {
        return ExtrusionElem::create(&doc, author.addSketch(plane, {{from, 0, z}, {3, 0, z}, {3, 1, z}, {from, 1, z}}),
                                     0, 1);
    }
    static void expectSpan(const Element* element, int axis, double low, double high) {
        Outline box;
        ASSERT_TRUE(element->getBBox(&box));
        EXPECT_NEAR(box.getMin()[axis], low, 1e-6);
        EXPECT_NEAR(box.getMax()[axis], high, 1e-6);
    }
};

TEST_F(AuthorsOneChangeTest, NewShelvesFollowTheirPlaneInTheSameTransaction) {
    draft.change([&] { drawPlanes(); });
    // Before a pass the top plane is at high - 1, that is 3 and then 4. The shelf is drawn there
    // and the plane moved up by 1 before the change ends, so the shelf must start at high.
    for (const double high : {4.0, 5.0}) {
        ExtrusionElem* shelf = nullptr;
        draft.change([&] {
            shelf = drawBoard(author.addSketchPlane(top), 0, high - 1);
            Drawing::move(top, {0, 0, 1});
        });
        expectSpan(shelf, 2, high, high + 1);
    }
}

// Pasting regenerates the document in the middle of the change.
TEST_F(AuthorsOneChangeTest, PastingInTheSameTransactionKeepsBoardsConstrained) {
    ExtrusionElem* board = nullptr;
    draft.change([&] {
        drawPlanes();
        board = drawBoard(draft.floor, 0);
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {board->getId()}), Err_Success);
        Arr<ElementId> pasted;
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, {}, &pasted), Err_Success);
    });
    give(width, 5.0);
    expectSpan(board, 0, 0, 5);
    clearClipboards();
}

// This includes dimensions that don't refer to their sketch.
TEST_F(AuthorsOneChangeTest, NewLocksHoldWhenValuesChangeAtOnce) {
    ExtrusionElem *held = nullptr, *other = nullptr;
    draft.change([&] { drawPlanes(); });
    draft.change([&] {
        other = drawBoard(draft.floor, 0), held = drawBoard(draft.floor, 2);
        // Edges 1 and 3 are at x = 3 and x = 2, so the locks hold distances of 0 and 1 from the
        // right plane. At a width of 5, this board spans 4 to 5, whereas the other one, without
        // locks, stretches from 0 to 5.
        for (const int side : {1, 3})
            author.addDimension(right, held->getSketch()->getCurveElem(side), {1, 0, 0}, nullptr, true);
        EXPECT_EQ(draft.family->setValue(width, 5.0), Err_Success);
    });
    expectSpan(held, 0, 4, 5);
    expectSpan(other, 0, 0, 5);
}

TEST_F(AuthorsOneChangeTest, PartsCanBeResizedAndLockedInOneTransaction) {
    FamilyDraft rod;
    rod.change([&] {
        const ElementId length = rod.addLength("Length", 1, true);
        RefPlane *start = rod.author.addPlane(0, 0), *end = rod.author.addPlane(0, 1);
        end->setReferenceName(FamilyPredefRef::Right);
        rod.author.addDimension(start, end, {1, 0, 0})->setSegParamId(rod.author.evaluator, 0, length);
        ExtrusionElem::create(&rod.doc, rod.author.addSketch(rod.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
                              0, 1);
    });
    rod.addType("K");
    ASSERT_EQ(load(&doc, rod.doc, "Rod"), Err_Success);
    FamilyInstance* part = nullptr;
    draft.change([&] {
        drawPlanes();
        const FamilySymbol* type = findType(doc, "Rod:K");
        part = asKindOf<FamilyInstance>(author.place(type, {1, 5, 0}));
        // The part starts at x = 1 and is 1 long; bound to Width, it becomes 3 long and ends at 4.
        // The lock comes before the change ends and must hold the end there, 1 beyond the right
        // plane. A distance taken from the old end at 2 would drag the start of the part to -1.
        EXPECT_EQ(PEP::bindProp(part, paramOf(type, "Length"), width), Err_Success);
        GeomRef end;
        ASSERT_TRUE(part->convertPickToGeomRef(*part->getReferences(FamilyInstanceReferenceType::Right)[0], &end));
        LinearConstraint::create(&doc, {Drawing::refTo(right), end}, {1, 0, 0}, {0, 0, 1})
            ->setSegLocked(author.evaluator, 0, true);
    });
    expectSpan(part, 0, 1, 4);
}

// 1 from both sides, so a width of 2 leaves nothing between.
TEST_F(AuthorsFormsTest, AnOutlineWithoutRoomKeepsItsDistancesForLater) {
    ElementId width;
    const ExtrusionElem* board = nullptr;
    draft.change([&] {
        width = draft.addLength("Width", 4);
        author.addDimension(author.addPlane(0, 0), author.addPlane(0, 4), {1, 0, 0})
            ->setSegParamId(author.evaluator, 0, width);
        board = ExtrusionElem::create(&doc, author.addSketch(draft.floor, {{1, 0, 0}, {3, 0, 0}, {3, 1, 0}, {1, 1, 0}}),
                                      0, 1);
    });
    takeMessages(doc);
    for (const double next : {5.0, 4.0}) {
        // At 2, both edges would be at x = 1 and the outline has no width. It must report this and
        // still remember the distance of 1 on both sides, so that 5 gives a board 3 wide and 4
        // gives 2.
        give(width, 2.0);
        EXPECT_NE(takeMessages(doc).find("no length"), std::string::npos);
        give(width, next);
        EXPECT_NEAR(boxOf(board).x, next - 2, 1e-6);
    }
}

// The lines are separate elements that take the appearance of their category.
TEST_F(AuthorsFormsTest, LinesCanUseTheStyleOfTheirComponent) {
    draft.change([&] {
        for (const double y : {0.0, 1.0}) {
            CurveElem* line = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, y, 0}, {1, y, 0})),
                                                draft.floor->getId(), CurveElem::Type::Symbolic);
            if (y > 0)
                line->setCategoryId(OST_InstanceDrivenLineStyle);
        }
    });
    draft.addType("K");
    ASSERT_EQ(load(draft, "Lines"), Err_Success);
    place("Lines:K");
    const GRep* graphics = findType("Lines:K")->getGRep();
    ASSERT_GE(graphics->numSubNodes(), 2);
    const auto isStyled = [&](int group) { return graphics->getSubNode(group)->getGStyleId().isValid(); };
    // One group must name a style and the other must not. The test leaves open which comes first.
    EXPECT_NE(isStyled(0), isStyled(1));
}

TEST_F(AuthorsFormsTest, RepeatedVoidsCutTheirBoardUnlessSwitchedOff) {
    ElementId number, areOpen;
    const GeomCombination* whole = nullptr;
    draft.change([&] {
        number = add("Holes", new ParamDefInt, 3);
        areOpen = add("Open", new ParamDefYesNo, 1);
        const auto addBlock = [&](double x, double y, double dx, double dy, bool isVoid) {
            const std::vector<XYZ> corners{{x, y, 0}, {x + dx, y, 0}, {x + dx, y + dy, 0}, {x, y + dy, 0}};
            return ExtrusionElem::create(&doc, author.addSketch(draft.floor, corners), 0, 0.1, isVoid);
        };
        const ExtrusionElem* board = addBlock(0, 0, 6, 1, false);
        ExtrusionElem* hole = addBlock(0.2, 0.3, 0.5, 0.4, true);
        // The combination is made from the board and the first hole, before the array exists. The
        // holes that the array adds must therefore cut the board without being named here.
        whole = GeomCombination::create(&doc, {board->getId(), hole->getId()});
        ASSERT_TRUE(whole);
        BaseArray::create(&doc, {hole->getId()}, Trf::translation({1, 0, 0}), 3)->setCountParam(number);
        EXPECT_EQ(PEP::bindProp(hole, IS_VISIBLE_PARAM, areOpen), Err_Success);
    });
    // Switches the holes off and on within one transaction, which must leave the same cuts as if
    // they had stayed on: 4 holes of 0.5 x 0.4 leave (6 - 0.8) * 0.1 = 0.52.
    draft.change([&] {
        EXPECT_EQ(draft.family->setValues({{number, 4}, {areOpen, 0}}), Err_Success);
        EXPECT_EQ(draft.family->setValue(areOpen, 1), Err_Success);
    });
    EXPECT_NEAR(whole->getGeometry()->computeVolume(), (6 - 4 * 0.5 * 0.4) * 0.1, 1e-6);
    // Sets the number back to 3, because type Three lists no values and relies on the current one.
    give(number, 3);
    draft.addType("Three");
    draft.addType("Five", {{number, 5}});
    draft.addType("None", {{areOpen, 0}});
    ASSERT_EQ(load(draft, "Board"), Err_Success);
    for (const auto& [type, holes] : {std::pair("Board:Three", 3), {"Board:Five", 5}, {"Board:None", 0}})
        EXPECT_NEAR(Drawing::volumeOfAll(place(type)), (6 - holes * 0.5 * 0.4) * 0.1, 1e-6) << type;
}
