// Components on faces and planes, or along a line on them.
#include "Scene.h"

namespace {

// The host gets a draw of its own, because it must exist before the component can be placed on it.
// `at` has to lie on the face that is meant: a wall along y = 0 with layers of 0.5 has its faces
// at y = -0.25 and 0.25.
void drawOnFace(Scene& s, const std::function<Element*()>& drawHost, const XYZ& at,
                ElementId category = OST_LightingFixtures) {
    const FamilySymbol* type = s.load(category, Template::Face);
    Element* host = nullptr;
    s.draw([&] { host = s.on(drawHost()); });
    s.draw([&] { s.treat(s.drawing.place(type, at, host)); });
}
void drawOnDesk(Scene& s) {
    const FamilySymbol *desk = s.load(OST_Furniture, Template::Plain, "Desk"),
                       *lamp = s.load(OST_LightingFixtures, Template::Face);
    Element* host = nullptr;
    s.draw([&] { host = s.on(s.drawing.place(desk, {5, 5, 0})); });
    // The desk is 500 mm high, so this point is on its top.
    s.draw([&] { s.treat(s.drawing.place(lamp, {5.5, 5.2, 500 * kMm}, host)); });
    // The default step of 4 would carry the lamp off such a small top.
    s.stepOnHost = {0.3, 0, 0};
}
void drawOnPlane(Scene& s) {
    const FamilySymbol* type = s.load(OST_LightingFixtures, Template::Face);
    s.draw([&] {
        // The plane is the base, not the sketch plane made on it. It stands at y = 0, and so does
        // the point.
        s.treat(s.drawing.place(type, {5, 0, 4}, s.drawing.addSketchPlane(s.on(s.drawing.addPlane(1, 0, "Front")))));
    });
    s.isRaised = false;
}
void drawLedge(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Line);
    VWall* wall = nullptr;
    s.draw([&] { wall = s.on(s.addWall({0, 0, 0}, {20, 0, 0})); });
    s.draw([&] { s.treat(s.drawing.placeAlong(type, {12, -0.25, 4}, {5, -0.25, 4}, wall)); });
    // The wall grows on both sides of its line: from 0.5 to 1 its face goes from y = -0.25 to
    // -0.5, and the ledge with it.
    s.whenThicker = {0, -0.25, 0};
}
void drawKerb(Scene& s) {
    const FamilySymbol* type = s.load(OST_Site, Template::Line);
    // Has no host, so the base stays empty and the kerb can be turned alone.
    s.draw([&] { s.treat(s.drawing.placeAlong(type, {1, 2, 0}, {9, 5, 0})); });
    s.turns = true;
}
void drawRaisedWall(Scene& s) {
    const FamilySymbol* type = s.load(OST_LightingFixtures, Template::Face);
    VWall* wall = nullptr;
    s.draw([&] {
        wall = s.on(s.addWall({0, 0, 0}, {20, 0, 0}));
        // The wall now starts at 2, so the sign at 4 is only 2 above its foot.
        wall->setHeightAboveLevel(2);
    });
    s.draw([&] { s.treat(s.drawing.place(type, {8, -0.25, 4}, wall)); });
}
void drawOnSlopingCeiling(Scene& s) {
    const FamilySymbol* type = s.load(OST_LightingFixtures, Template::Face);
    Ceiling* ceiling = nullptr;
    s.draw([&] {
        // The normal (-0.1, 0, 1) makes the plane rise by 0.1 for each unit of x: 8 at x = 0 and
        // 10 at x = 20, which the corners of the sketch must match.
        const RefPlane* plane =
            s.drawing.draw(new RefPlane(&s.doc, ElementId(), Plane(XYZ(-0.1, 0, 1).unit(), {0, 0, 8})));
        ceiling = s.on(Ceiling::create(
            &s.doc, s.layers,
            s.drawing.addSketch(s.drawing.addSketchPlane(plane), {{0, 0, 8}, {20, 0, 10}, {20, 20, 10}, {0, 20, 8}})));
    });
    s.draw([&] { s.treat(s.drawing.place(type, {5, 6, 8}, ceiling)); });
    // Along y the ceiling keeps its height. The default step along x would need a rise of 0.4 to
    // stay on it.
    s.stepOnHost = {0, 4, 0};
    s.isRaised = false;
}

}  // namespace

std::vector<Kind> listFaces() {
    return {
        {"sign on a wall",
         [](Scene& s) {
             drawOnFace(s, [&] { return s.addWall({0, 0, 0}, {20, 0, 0}); }, {8, -0.25, 4});
             s.whenThicker = {0, -0.25, 0};
         }},
        {"lamp on a ceiling's face",
         [](Scene& s) {
             // The slab belongs to the upper storey at 10, and the lamp's 9.5 is that less the 0.5
             // of the layers.
             s.storey = 1;
             drawOnFace(s, [&] { return s.addSlab<Ceiling>(s.upper); }, {5, 6, 9.5});
             // A zero step is an expectation too: the lamp must stay where it is. Leaving the
             // optional empty would mean that no move is defined.
             s.whenThicker = XYZ();
         }},
        {"socket on a floor's face",
         [](Scene& s) {
             drawOnFace(s, [&] { return s.addSlab<Floor>(s.ground); }, {5, 6, 0});
             s.whenThicker = XYZ();
         }},
        {"lamp on a desk", drawOnDesk},
        {"sign on a plane", drawOnPlane},
        {"ledge on a wall", drawLedge},
        {"kerb", drawKerb},
        {"sign on a raised wall", drawRaisedWall},
        {"lamp on a sloping ceiling", drawOnSlopingCeiling},
    };
}
