// Beams, columns and braces, and the elements they support.
#include "Scene.h"

#include "Ferrox/Rebar.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GArc.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "Structure/ColumnAttachment.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "tests/support/BarFamily.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/TrussFamily.h"

namespace {

// A beam from {0, 0, 10} to {12, 3, 10} spans y 0 to 3; its copy spans 9 to 12.
const XYZ kPastIt(0, 9, 0);  // there, copies of a beam don't meet it and can be rotated

// Places a beam between two points. What more does runs in a second step, once the beam is in the
// document, so it can set parameters on a finished element.
void drawBeam(Scene& s, const XYZ& from, const XYZ& to, const BeamFamily& family = {},
              const std::function<void(FamilyInstance*)>& more = {}) {
    const FamilySymbol* type = family.load(&s.doc);
    FamilyInstance* beam = nullptr;
    s.draw([&] { beam = s.treat(asKindOf<FamilyInstance>(s.drawing.placeAlong(type, from, to))); });
    if (more && beam)
        s.draw([&] { more(beam); });
    // Only the start counts: a beam from height 10 belongs to storey 1, while the upright one from
    // 0 to 10 stays on storey 0.
    s.storey = from.z < 10 ? 0 : 1;
    s.turns = true;
    s.stepOnHost = kPastIt;
}
// Like drawBeam, but for members that need a given curve, a structural use or a sketch plane. With
// isInPlane both the plane and the level come from s.upper; otherwise both ids are left at their
// default.
void drawMember(Scene& s, GCurve* curve, StructuralType::Enum use, bool isInPlane = false) {
    const FamilySymbol* type = BeamFamily().load(&s.doc);
    // The height is read before the curve is handed to FamilyInstance::create, so nothing here
    // depends on what becomes of the curve afterwards.
    s.storey = curve->getEnd(0).z < 10 ? 0 : 1;
    s.draw([&] {
        const ElementId plane = isInPlane ? s.drawing.addSketchPlane(s.upper)->getId() : ElementId();
        s.treat(s.drawing.draw(FamilyInstance::create(&s.doc, curve, type->getId(), use, plane,
                                                      isInPlane ? s.upper->getId() : ElementId())));
    });
    s.turns = true;
    s.stepOnHost = kPastIt;
}
// Goes through createFraming, whereas "lying brace" joins the same two points through drawMember.
// Keeping the ends equal lets the two be compared.
void drawBrace(Scene& s) {
    const FamilySymbol* type = BeamFamily().load(&s.doc);
    s.draw([&] {
        s.treat(DLLAccess_Tarnhold::getInstance()->createFraming(&s.doc, {1, 2, 0}, {8, 6, 9}, type->getId(), true));
    });
    s.turns = true;
}
// A bracket makes the sides of the column distinguishable.
FamilyInstance* drawColumn(Scene& s, ElementId category = OST_StructuralColumns) {
    const FamilySymbol* type = loadDrawnFamily(&s.doc, "Post", category, [](ADocument* drawn) {
        drawPost(drawn, 1);
        Drawing d(drawn);
        const auto* foot = drawn->getElementAs<Level>(asKindOf<Family>(drawn->getOwnerFamilyBase())->getDummyRefId(0));
        // The bracket lies at x 0.5 to 0.9 and y 0.1 to 0.4, off both axes, and only between
        // heights 2 and 3. A column that is mirrored, turned or upside down thus looks different.
        ExtrusionElem::create(
            drawn, d.addSketch(d.addSketchPlane(foot), {{0.5, 0.1, 0}, {0.9, 0.1, 0}, {0.9, 0.4, 0}, {0.5, 0.4, 0}}), 2,
            3);
    });
    FamilyInstance* column = nullptr;
    s.draw([&] { column = s.treat(ColumnFamily::place(&s.drawing, type, {5, 6, 0}, s.ground, s.upper)); });
    s.startsOneStoreyLower = category == OST_StructuralColumns;  // they belong to the level at their top
    // The flag becomes a number here: a structural column gets storey 1, one of another category
    // storey 0.
    s.storey = s.startsOneStoreyLower;
    s.turns = true;
    return column;
}
// Starts from an upright column, makes it driven by its end points, moves the top and only then
// switches to the kind asked for. The order matters, as the lean is made by moving an end.
void drawLeaningColumn(Scene& s, SlantedOrVericalColumnType::Enum kind) {
    FamilyInstance* column = drawColumn(s);
    s.draw([&] {
        s.set(column, SLANTED_COLUMN_TYPE_PARAM, IntegerParameterValue(SlantedOrVericalColumnType::CT_EndPointDriven));
    });
    // End 1 is the top. It goes from above {5, 6} to {8, 7}, a lean of 3 in x and 1 in y over a
    // height of 10.
    s.draw([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {8, 7, 10}); });
    // Skipped for the end-driven kind, which the first step has already set.
    if (kind != SlantedOrVericalColumnType::CT_EndPointDriven)
        s.draw([&] { s.set(column, SLANTED_COLUMN_TYPE_PARAM, IntegerParameterValue(kind)); });
}
// Draws a sloping roof, a column below it, and then attaches the column's top to the roof. Both
// must exist before addColumnAttachment can link them.
void drawAttachedColumn(Scene& s) {
    Roof* roof = nullptr;
    s.draw([&] {
        // The plane's height is 9 + 0.2 x, which gives the 9 and 13 of the roof's corners, and 10
        // above the column's centre at x = 5.
        const RefPlane* plane =
            s.drawing.draw(new RefPlane(&s.doc, ElementId(), Plane(XYZ(-0.2, 0, 1).unit(), {0, 0, 9})));
        roof = s.on(Roof::create(
            &s.doc, s.layers,
            s.drawing.addSketch(s.drawing.addSketchPlane(plane), {{0, 0, 9}, {20, 0, 13}, {20, 20, 13}, {0, 20, 9}})));
    });
    FamilyInstance* column = drawColumn(s);
    s.draw([&] {
        ColumnAttachment::addColumnAttachment(&s.doc, column, roof, FamInstBaseOrTop::Top,
                                              ColumnAttachmentCutStyle::CutColumn,
                                              ColumnAttachmentJustification::Midpoint, 0);
    });
    // These have to follow drawColumn, which sets turns to true itself.
    s.turns = false;
    s.followsBase = false;
    s.isRaised = false;
    // The roof's height depends on x alone, so a step along y leaves the column under the same
    // height of roof.
    s.stepOnHost = {0, 4, 0};
}
void drawColumnInWall(Scene& s) {
    // The wall runs along y = 6, right through the place where drawColumn puts the column, {5, 6}.
    s.draw([&] { s.on(s.addWall({0, 6, 0}, {20, 6, 0})); });
    drawColumn(s, OST_Columns);
    // Set after drawColumn, as that would otherwise turn this back to true.
    s.turns = false;
    s.followsBase = false;
}
// Two posts carry the beam under test, and a second beam meets it at x = 7. Only the first beam is
// treated; the posts and the second beam are what it is joined to.
void drawFrame(Scene& s) {
    s.storey = 1;
    s.startsOneStoreyLower = true;
    const FamilySymbol *post = ColumnFamily().load(&s.doc), *beam = BeamFamily().load(&s.doc);
    s.draw([&] {
        s.on(ColumnFamily::place(&s.drawing, post, {0, 0, 0}, s.ground, s.upper));
        s.on(ColumnFamily::place(&s.drawing, post, {15, 0, 0}, s.ground, s.upper));
        s.treat(s.drawing.placeAlong(beam, {0, 0, 10}, {15, 0, 10}));
    });
    s.draw([&] { s.on(s.drawing.placeAlong(beam, {7, 0, 10}, {7, 12, 10})); });
    // Joining comes last, since it can only consider members that are already drawn.
    s.draw([&] { autoJoin(&s.doc, true, {}); });
    s.stepOnHost = {};
}
void drawTruss(Scene& s) {
    s.storey = 1;
    TrussFamily family;
    // The family has to be drawn before loadFamily can read it from family.path.
    family.draw(3);
    const FamilySymbol *shape = loadFamily(&s.doc, family.path), *beam = BeamFamily().load(&s.doc);
    s.draw([&] { s.treat(s.drawing.addTruss(shape, beam, {0, 0, 10}, {12, 0, 10})); });
    s.turns = true;
    s.stepOnHost = {0, 12, 0};  // far enough for copies not to overlap
}
void drawJoists(Scene& s) {
    s.storey = 1;
    const FamilySymbol* beam = BeamFamily().load(&s.doc);
    s.draw([&] { s.treat(s.drawing.addJoists(beam, s.upper, {0, 0, 10}, {9, 6, 10}, {0, 1, 0}, 3)); });
    s.turns = true;
    // The joists cover x 0 to 9, so a step of 12 leaves a gap of 3 between copies.
    s.stepOnHost = {12, 0, 0};  // far enough for copies not to interleave
}
void drawBar(Scene& s) {
    s.storey = 1;
    const BarFamily family;
    family.draw(7, true);
    s.draw([&] { loadFamily(&s.doc, family.path); });
    // The beam is concrete and 2 wide to leave room for the bar inside it.
    const FamilySymbol* beam = BeamFamily{.width = 2, .material = StructuralMaterialType::Concrete}.load(&s.doc);
    s.draw([&] { s.on(s.drawing.placeAlong(beam, {0, 0, 10}, {10, 0, 10})); });
    // The bar is put 1 past the beam's start, 0.5 beside its axis and 0.5 below it. The steps of
    // 0.5 along x then move it lengthwise within the beam.
    s.draw([&] { s.treat(s.drawing.addBar("Hook", 0.05, Trf::translation({1, -0.5, 9.5}))); });
    s.stepOnHost = {0.5, 0, 0};
}
void drawRailing(Scene& s) {
    // The support is loaded first because the railing's type is created with its id.
    const FamilySymbol* support = s.load(OST_RailingSupport, Template::Plain);
    s.draw([&] {
        s.treat(s.drawing.addRailing(BaseRailingSym::create(&s.doc, "Handrail", support->getId(), 4), s.ground,
                                     {1, 2, 0}, {12, 2, 0}));
    });
    s.turns = true;
}
void drawOffsetBeam(Scene& s) {
    const FamilySymbol* type = BeamFamily().load(&s.doc);
    FamilyInstance* beam = nullptr;
    s.storey = 1;
    s.draw([&] { beam = s.treat(asKindOf<FamilyInstance>(s.drawing.placeAlong(type, {0, 0, 10}, {12, 3, 10}))); });
    s.draw([&] {
        // Three different amounts, one of them negative and one at the start only, so that swapped
        // axes, signs or ends would show. They are set in a second step, on the beam already
        // placed.
        s.set(beam, Y_OFFSET_VALUE, DoubleParameterValue(0.7));
        s.set(beam, Z_OFFSET_VALUE, DoubleParameterValue(-0.4));
        s.set(beam, START_EXTENSION, DoubleParameterValue(1.5));
    });
    s.turns = true;
    s.stepOnHost = kPastIt;
}
// The walls stand at x = 0 and x = 15, and the beam spans the whole distance between them at y =
// 6. Steps of 2 along y take it to 8 and 10, still between the walls' ends at 0 and 12.
void drawBeamOnWall(Scene& s) {
    const FamilySymbol* type = BeamFamily().load(&s.doc);
    s.draw([&] {
        s.on(s.addWall({0, 0, 0}, {0, 12, 0}));
        s.on(s.addWall({15, 0, 0}, {15, 12, 0}));
    });
    s.draw([&] { s.treat(s.drawing.placeAlong(type, {0, 6, 11}, {15, 6, 11})); });
    s.stepOnHost = {0, 2, 0};
    s.followsBase = false;  // it only follows them at right angles
}
// The post is drawn first and the footing 500 mm below the ground at its foot. The footing's point
// lies 0.5 short of the post's centre in both x and y, so the two places must be changed together.
void drawFooting(Scene& s) {
    const FamilySymbol *footing = s.load(OST_StructuralFoundation, Template::Plain, "Footing"),
                       *post = ColumnFamily().load(&s.doc);
    s.draw([&] { s.on(ColumnFamily::place(&s.drawing, post, {5, 6, 0}, s.ground, s.upper)); });
    s.draw([&] { s.treat(s.drawing.place(footing, {4.5, 5.5, -500 * kMm})); });
    s.stepOnHost = {};
}
void drawBeamInPlace(Scene& s) {
    // The element made in place is itself the subject here, so it is treated instead of being
    // registered as a base like the slab and wall made that way.
    s.treat(s.drawInPlace(OST_StructuralFraming, "Arch", [&] { s.addBox({2, 3, 0}, {12, 4, 2}); }));
    s.turns = true;
}

}  // namespace

std::vector<Kind> listStructure() {
    using Form = SlantedOrVericalColumnType;
    return {
        {"beam",
         [](Scene& s) {
             drawBeam(s, {0, 0, 10}, {12, 3, 10});
         }},
        {"beam in a plane",
         [](Scene& s) {
             drawMember(s, new GLine({0, 0, 10}, {12, 3, 10}), StructuralType::Beam, true);
         }},
        {"sloping beam",
         [](Scene& s) {
             drawBeam(s, {0, 0, 10}, {12, 3, 13});
         }},
        {"upright beam",
         [](Scene& s) {
             drawBeam(s, {3, 2, 0}, {3, 2, 10});
         }},
        {"bent beam",
         [](Scene& s) {
             // The arc has its centre at {0, 0, 10} and a radius of 12, so it starts at {12, 0,
             // 10}. That height puts it on storey 1.
             drawMember(s, new GArc({0, 0, 10}, {1, 0, 0}, {0, 1, 0}, 12, 0, 1.5), StructuralType::Beam);
         }},
        {"justified beam",
         [](Scene& s) {
             drawBeam(s, {0, 0, 10}, {12, 3, 10}, {}, [&s](FamilyInstance* beam) {
                 s.set(beam, Y_JUSTIFICATION, IntegerParameterValue(YJustification::Left));
                 s.set(beam, Z_JUSTIFICATION, IntegerParameterValue(ZJustification::Bottom));
             });
         }},
        {"turned beam",
         [](Scene& s) {
             drawBeam(s, {0, 0, 10}, {12, 3, 10}, {}, [&s](FamilyInstance* beam) {
                 s.set(beam, STRUCTURAL_BEND_DIR_ANGLE, DoubleParameterValue(0.4));
             });
         }},
        {"L beam",
         [](Scene& s) {
             // The legs of the L differ: one is 1 long and 0.2 thick, the other 1.2 long and 0.3
             // thick. A section that is mirrored or turned can therefore be recognised.
             drawBeam(s, {0, 0, 10}, {12, 3, 10},
                      {.section = {{-0.3, -0.2, 0}, {0.7, -0.2, 0}, {0.7, 0, 0}, {0, 0, 0}, {0, 1, 0}, {-0.3, 1, 0}},
                       .name = "Angle"});
         }},
        {"upright L beam",
         [](Scene& s) {
             drawBeam(s, {3, 2, 0}, {3, 2, 10},
                      {.section = {{-0.3, -0.2, 0}, {0.7, -0.2, 0}, {0.7, 0, 0}, {0, 0, 0}, {0, 1, 0}, {-0.3, 1, 0}},
                       .name = "Angle"});
         }},
        {"steel beam",
         [](Scene& s) {
             drawBeam(s, {0, 0, 10}, {12, 3, 10}, {.material = StructuralMaterialType::Material1});
         }},
        {"concrete beam",
         [](Scene& s) {
             drawBeam(s, {0, 0, 10}, {12, 3, 10}, {.material = StructuralMaterialType::Concrete});
         }},
        {"brace", drawBrace},
        {"lying brace",
         [](Scene& s) {
             // No plane is passed, so the brace is created from its line alone.
             drawMember(s, new GLine({1, 2, 0}, {8, 6, 9}), StructuralType::Brace);
         }},
        {"column", [](Scene& s) { drawColumn(s); }},
        {"column leaning by its ends", [](Scene& s) { drawLeaningColumn(s, Form::CT_EndPointDriven); }},
        {"column keeping its angle", [](Scene& s) { drawLeaningColumn(s, Form::CT_AngleDriven); }},
        {"attached column", drawAttachedColumn},
        {"architect's column", [](Scene& s) { drawColumn(s, OST_Columns); }},
        {"column in a wall", drawColumnInWall},
        {"beam between posts", drawFrame},
        {"truss", drawTruss},
        {"joists", drawJoists},
        {"bar", drawBar},
        {"railing", drawRailing},
        {"beam with offsets", drawOffsetBeam},
        {"beam on walls", drawBeamOnWall},
        {"footing", drawFooting},
        {"beam in place", drawBeamInPlace},
    };
}
