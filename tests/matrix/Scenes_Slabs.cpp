// Floors, ceilings and roofs, with openings and other elements in them.
#include "Scene.h"

#include "Kernova/Sketches/TilePatternType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Views/PatternElem.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/ProfileRoof.h"
#include "app/house/PanelFamilies.h"
#include "tests/support/DrawnFamily.h"

namespace {

// Builds a floor hatch in a separate document, saves it as "Hatch" and returns its type "Small" as
// the scene's document knows it.
FamilySymbol* loadHatch(Scene& s) {
    ADocument family;
    initStyleSettings(&family, UnitSystem::Metric);
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    module->initNewFamilyDocument(&family, AString(), OST_SpecialityEquipment);
    change(family, [&] {
        Drawing d(&family);
        const SketchPlane* plane = d.addSketchPlane(d.addPlane(2, 0));
        const auto addOutline = [&](double x, double y) {
            // The slanted right side keeps the outline from being symmetric, so a mirrored or
            // turned copy can be told from a plain one. With 1.2 and 0.8 the corners are {-1.2,
            // -0.8}, {1.2, -0.8}, {0.96, 0.8} and {-1.2, 0.8}.
            return d.addSketch(plane, {{-x, -y, 0}, {x, -y, 0}, {0.8 * x, y, 0}, {-x, y, 0}});
        };
        const ElementId layers = d.draw(new BasicWallType(&family, 0.5, WallFunction::Exterior))->getId();
        const Element* sample = Floor::create(&family, layers, addOutline(6, 6));
        // The sample floor stands in for the host, and the hole is cut in it. The solid below uses
        // the same outline, so it fills the hole in plan.
        Opening::create(&family, sample->getId(), addOutline(1.2, 0.8));
        ExtrusionElem::create(&family, addOutline(1.2, 0.8), -0.1, 0.2);
    });
    module->initNewFamilyDocument(&family, "Template", ElementId());
    // The type has to exist before the family is saved, since the lookup at the end asks for
    // "Small".
    change(family, [&] { Drawing(&family).addType("Small"); });
    s.save(&family, "Hatch");
    return asKindOf<FamilySymbol>(s.drawing.findType("Hatch", "Small"));
}
void drawHatch(Scene& s) {
    const FamilySymbol* type = loadHatch(s);
    Floor* slab = nullptr;
    s.draw([&] { slab = s.on(s.addSlab<Floor>(s.ground)); });
    // The slab comes from the previous step, because the hatch needs it as its host.
    s.draw([&] { s.treat(s.drawing.place(type, {5, 6, 0}, slab)); });
    s.whenThicker = XYZ();
}
void drawHatchInPlace(Scene& s) {
    const FamilySymbol* type = loadHatch(s);
    // The box reaches up to 0.8, so the hatch below is placed at that height, on the top of the
    // slab.
    FamilyInstance* slab = s.on(s.drawInPlace(OST_Floors, "Slab", [&] { s.addBox({0, 0, 0}, {20, 20, 0.8}); }));
    s.draw([&] { s.treat(s.drawing.place(type, {5, 6, 0.8}, slab)); });
}
// Shared by floors, ceilings and roofs. The slab is drawn on the upper level, hence storey 1, and
// the outline of the hole lies on that same level.
template <class Host>
void drawHole(Scene& s) {
    Host* slab = nullptr;
    s.storey = 1;
    s.draw([&] { slab = s.on(s.addSlab<Host>(s.upper)); });
    s.draw([&] { s.treat(Opening::create(&s.doc, slab->getId(), s.addOutline(s.upper, {4, 5, 0}, {7, 9, 0}))); });
    s.whenThicker = XYZ();
}
void drawPitchedRoof(Scene& s) {
    s.storey = 1;
    s.draw([&] {
        const SketchPlane* plane = s.drawing.addSketchPlane(s.drawing.addPlane(1, 0));
        auto* profile = s.drawing.draw(new VarSketch(&s.doc, plane->getId()));
        // The two lines form a gable that climbs from 10 to 14 over a run of 8 and falls back to
        // 10. They are temporaries that end with the loop, so the profile is given copies.
        for (const GLine& line : {GLine({0, 0, 10}, {8, 0, 14}), GLine({8, 0, 14}, {16, 0, 10})})
            profile->addCurve(line.copy());
        s.treat(ProfileRoof::create(&s.doc, s.layers, profile, 0, 20));
    });
}
void drawHoleInSlope(Scene& s) {
    Roof* roof = nullptr;
    const SketchPlane* plane = nullptr;
    s.draw([&] {
        // The normal {-0.1, 0, 1} through {0, 0, 10} gives the height 10 + 0.1 x. The corners of
        // the roof and of the hole must satisfy it: x = 20 gives 12, and x = 4 gives 10.4.
        plane = s.drawing.addSketchPlane(
            s.drawing.draw(new RefPlane(&s.doc, ElementId(), Plane(XYZ(-0.1, 0, 1).unit(), {0, 0, 10}))));
        roof = s.on(Roof::create(&s.doc, s.layers,
                                 s.drawing.addSketch(plane, {{0, 0, 10}, {20, 0, 12}, {20, 20, 12}, {0, 20, 10}})));
    });
    s.draw([&] {
        s.treat(Opening::create(&s.doc, roof->getId(),
                                s.drawing.addSketch(plane, {{4, 5, 10.4}, {7, 5, 10.7}, {7, 7, 10.7}, {4, 8, 10.4}})));
    });
    // The hole spans y 5 to 8, so steps of 3.5 bring it to 8.5 to 11.5 and then 12 to 15, with the
    // roof's edge at 20.
    s.stepOnHost = {0, 3.5, 0};  // a row of three still fits on the roof after another move
    s.isRaised = false;
    s.storey = 1;
}
void drawTiles(Scene& s) {
    const FamilySymbol* panel = loadDrawnFamily(&s.doc, "Square", OST_GenericModel, [&](ADocument* drawn) {
        drawPanel(drawn, {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2);
    });
    Floor* slab = nullptr;
    s.draw([&] {
        slab = s.on(s.addSlab<Floor>(s.ground));
        // The pattern types have to be in the document before the next step can find number 1.
        TilePatternType::createHardcodedTilePatternTypes(&s.doc);
    });
    s.draw([&] {
        // The faces are asked for only after the earlier calls are settled, and top[0] needs the
        // slab to have at least one top face.
        EarlierCalls::settle(&s.doc);
        Arr<int> top;
        slab->getTopOrBottomFaces(true, &top);
        DividedSurface* tiles = s.treat(DividedSurface::create(&s.doc, GeomRef(slab->getId(), top[0]),
                                                               TilePatternType::find(&s.doc, 1)->getId(), 6));
        tiles->setPanelTypeId(panel->getId());
    });
    s.stepOnHost = {};
}

// Draws the plain lamp at a ceiling first, then gives that ceiling a new type with a grid pattern,
// so the lamp is already there when the type changes.
void drawLampInGrid(Scene& s) {
    s.treatOnSlab<Ceiling>(OST_LightingFixtures, Template::Ceiling, 10);
    s.draw([&] {
        auto* type = s.drawing.draw(new CeilingType(&s.doc));
        // The layers are taken over from the type in s.layers, so the new type differs from that
        // one by its pattern and not by its build-up.
        type->setCompoundStructure(s.doc.getElementAs<HostObjAttr>(s.layers)->getCompoundStructure());
        SurfacePattern grid;
        grid.m_patternId = s.drawing.draw(new FillPatternElement(&s.doc, "Grid", false, true))->getId();
        // An origin off zero and a turned angle keep the grid from lining up with the axes.
        grid.m_origin = {0.7, 0.2, 0};
        grid.m_angle = 0.3;
        type->setSurfacePattern(grid);
        // Relies on treatOnSlab having put the ceiling into s.base, which must not be empty here.
        Drawing::changeType(s.doc.getElement(*s.base.begin()), type->getId());
    });
}

}  // namespace

// Table labels each row with the name of a kind and takes a line that starts with a digit for a
// way, so no name here may start with one.
std::vector<Kind> listSlabs() {
    return {
        {"hatch", drawHatch},
        {"hatch, slab in place", drawHatchInPlace},
        {"hole in a floor", drawHole<Floor>},
        {"hole in a ceiling", drawHole<Ceiling>},
        {"hole in a roof", drawHole<Roof>},
        {"pitched roof", drawPitchedRoof},
        {"lamp at a ceiling", [](Scene& s) { s.treatOnSlab<Ceiling>(OST_LightingFixtures, Template::Ceiling, 10); }},
        {"lamp in a ceiling's grid", drawLampInGrid},
        {"lamp in a floor", [](Scene& s) { s.treatOnSlab<Floor>(OST_LightingFixtures, Template::Floor); }},
        {"chimney on a roof", [](Scene& s) { s.treatOnSlab<Roof>(OST_SpecialityEquipment, Template::Roof, 10); }},
        {"hole in a sloping roof", drawHoleInSlope},
        {"tiles on a floor", drawTiles},
    };
}
