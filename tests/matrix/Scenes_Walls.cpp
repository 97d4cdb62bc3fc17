// Walls and their inserts.
#include "Scene.h"

#include "Formex/CurveTools.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Mullara/CGDriver.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Pictal/GArc.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethodToDivideVolumes.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "Zonara/RoomElem.h"
#include "app/house/InsertFamily.h"
#include "tests/Mullara/CurtainFamilies.h"

namespace {

// Draws a door or window family in its own document, saves it as "Insert" and returns its type
// "Small". Windows get the handle too, as it is drawn for either category.
FamilySymbol* loadInsert(Scene& s, ElementId category) {
    ADocument family;
    const bool isDoor = category == OST_Doors;
    change(family, [&] {
        InsertFamily drawn(&family, category, 3, isDoor ? 7 : 4, isDoor ? 0 : 3, 0.2);
        // A handle makes the sides of the door distinguishable.
        ExtrusionElem::create(&family,
                              drawn.addSketch(drawn.addSketchPlane(drawn.addPlane(2, 0)),
                                              {{0.2, -0.6, 0}, {0.5, -0.6, 0}, {0.5, -0.3, 0}, {0.2, -0.3, 0}}),
                              3.5, 3.6);
        // The two types differ in width alone, 3 against 4. The names must stay in step with the
        // lookup below, which asks for "Small".
        drawn.addType("Small", {{drawn.width, ParamStorage(3.0)}});
        drawn.addType("Large", {{drawn.width, ParamStorage(4.0)}});
    });
    s.save(&family, "Insert");
    return asKindOf<FamilySymbol>(s.drawing.findType("Insert", "Small"));
}
// Draws the wall through the callback, then places the insert in it. The callback is run inside
// s.draw, so it may change the document, and the wall it returns becomes the base and the host.
void placeInsert(Scene& s, ElementId category, const std::function<Element*()>& drawWall, const XYZ& at = {8, 0, 0}) {
    const FamilySymbol* type = loadInsert(s, category);
    Element* wall = nullptr;
    s.draw([&] { wall = s.on(drawWall()); });
    s.draw([&] { s.treat(s.drawing.place(type, at, wall)); });
}
void drawInsert(Scene& s, ElementId category) {
    placeInsert(s, category, [&] { return s.addWall({0, 0, 0}, {20, 0, 0}); });
}
void drawFlippedDoor(Scene& s) {
    drawInsert(s, OST_Doors);
    s.draw([&] {
        // Works because placeInsert treats nothing but the insert: the first subject is the door,
        // while the wall is kept as a base.
        auto* door = s.doc.getElementAs<FamilyInstance>(*s.subject.begin());
        door->flipX();
        door->flipY();
    });
}
void drawInRoundWall(Scene& s) {
    placeInsert(s, OST_Windows,
                [&] {
                    // The wall follows an arc of radius 20 about the origin, from angle 0 to 1.5.
                    // The window's point uses the same radius at angle 0.7, about {15.3, 12.9}, so
                    // it lies on the wall's line. Change the radius in both places.
                    return makeNewWall(WallClass::Basic, &s.doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 20, 0, 1.5),
                                       s.layers, s.ground->getId(), 10);
                },
                {20 * std::cos(0.7), 20 * std::sin(0.7), 0});
    s.stepOnHost = {};
}
void drawInWallInPlace(Scene& s, ElementId category) {
    const FamilySymbol* type = loadInsert(s, category);
    // The box is 0.5 thick, so y = 0.25 below puts the insert in the middle of the wall.
    FamilyInstance* wall = s.on(s.drawInPlace(OST_Walls, "Wall", [&] { s.addBox({0, 0, 0}, {20, 0.5, 10}); }));
    s.draw([&] { s.treat(s.drawing.place(type, {8, 0.25, 0}, wall)); });
}
void drawHoleInWall(Scene& s) {
    VWall* wall = nullptr;
    s.draw([&] { wall = s.on(s.addWall({0, 0, 0}, {20, 0, 0})); });
    s.draw([&] {
        // The hole is 3 high at x = 8 but 5 high at x = 5. Its slanted top shows whether a copy
        // was mirrored.
        s.treat(Opening::create(&s.doc, wall->getId(),
                                s.drawing.addSketch(s.drawing.addSketchPlane(s.drawing.addPlane(1, 0)),
                                                    {{5, 0, 2}, {8, 0, 2}, {8, 0, 5}, {5, 0, 7}})));
    });
    s.whenThicker = XYZ();
}
void drawAtWall(Scene& s) {
    const FamilySymbol* type = s.load(OST_Casework, Template::Wall);
    VWall* wall = nullptr;
    s.draw([&] { wall = s.on(s.addWall({0, 0, 0}, {20, 0, 0})); });
    s.draw([&] { s.treat(s.drawing.place(type, {8, 0, 0}, wall)); });
    s.whenThicker = XYZ();
}
// Goes in three steps, each needing the one before: a type that names its panel and mullion, a
// wall of that type, then the grid lines on the wall.
void drawFront(Scene& s) {
    const FamilySymbol* glass = CurtainFamilies::loadPanel(&s.doc, "Glass", OST_CurtainWallPanels, 0.1);
    const FamilySymbol* bar = CurtainFamilies::loadMullion(&s.doc, "Bar", {-0.1, 0.1}, 0.3);
    CurtainHostAttr* type = nullptr;
    VWall* front = nullptr;
    s.draw([&] {
        type = s.drawing.draw(new CurtainHostAttr(&s.doc, OST_Walls));
        type->setMemberTypeId(AUTO_PANEL_WALL, glass->getId());
        type->setMemberTypeId(AUTO_MULLION_LINE, bar->getId());
    });
    s.draw([&] {
        front = s.treat(
            makeNewWall(WallClass::Basic, &s.doc, GLine({0, 0, 0}, {12, 0, 0}), type->getId(), s.ground->getId(), 8));
    });
    s.draw([&] {
        // The lines split the front, 12 long and 8 high, into widths of 4 and 8 and heights of 5
        // and 3. The four cells all differ in size.
        CurtainGridLine::create(front, GridDirection::Upright, 4);
        CurtainGridLine::create(front, GridDirection::Level, 5);
    });
    s.turns = true;
}
// The second wall starts where the first ends, and the third starts halfway along the first, which
// gives a corner and a T. All three are subjects, so there is no base.
void drawCorner(Scene& s) {
    s.draw([&] {
        s.treat(s.addWall({0, 0, 0}, {20, 0, 0}));
        s.treat(s.addWall({20, 0, 0}, {20, 15, 0}));
        s.treat(s.addWall({10, 0, 0}, {10, 10, 0}));
        // Runs after the last wall is added, since it has to find all the ends that meet.
        autoJoin(&s.doc, true, {});
    });
    s.stepOnHost = {};
}
void drawDoorInFront(Scene& s) {
    const FamilySymbol *glass = CurtainFamilies::loadPanel(&s.doc, "Glass", OST_CurtainWallPanels, 0.1),
                       *door = CurtainFamilies::loadPanel(&s.doc, "Door", OST_Doors, 0.3);
    CurtainHostAttr* type = nullptr;
    VWall* front = nullptr;
    s.draw([&] {
        type = s.drawing.draw(new CurtainHostAttr(&s.doc, OST_Walls));
        type->setMemberTypeId(AUTO_PANEL_WALL, glass->getId());
    });
    s.draw([&] {
        front = s.treat(
            makeNewWall(WallClass::Basic, &s.doc, GLine({0, 0, 0}, {12, 0, 0}), type->getId(), s.ground->getId(), 8));
    });
    // A single upright line at 4 leaves two cells, 4 and 8 wide. The door goes into the narrow one
    // at the left.
    s.draw([&] { CurtainGridLine::create(front, GridDirection::Upright, 4); });
    s.draw([&] {
        // The panels follow from the grid line drawn in the step before, so the earlier calls are
        // settled before a panel is looked up.
        EarlierCalls::settle(&s.doc);
        Element* panel = s.doc.getElement(front->getCGDriverByTag_(0)->getMemberId(
            {front->getId(), GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom}}));
        // The panel is unlocked first, then changed to the door's type.
        lockElement(&s.doc, panel->getId(), false);
        Drawing::changeType(panel, door->getId());
    });
    s.turns = true;
}
void drawRoomInWalls(Scene& s) {
    s.draw([&] {
        const XYZ corners[] = {{0, 0, 0}, {14, 0, 0}, {14, 10, 0}, {0, 10, 0}};
        // The remainder closes the ring: the fourth wall runs from {0, 10, 0} back to the first
        // corner.
        for (int i = 0; i < 4; ++i)
            s.on(s.addWall(corners[i], corners[(i + 1) % 4]));
        autoJoin(&s.doc, true, {});
    });
    s.draw([&] {
        // The room's outline is given, not found from the walls. It keeps 0.25 inside their lines
        // on each side, as in 14 - 0.25 = 13.75, so moving a wall means changing it too.
        s.treat(RoomElem::create(
            &s.doc, makePolygon({{0.25, 0.25, 0}, {13.75, 0.25, 0}, {13.75, 9.75, 0}, {0.25, 9.75, 0}}), 8));
    });
    s.stepOnHost = {};
}
void drawWallParts(Scene& s) {
    VWall* wall = nullptr;
    s.draw([&] { wall = s.on(s.addWall({0, 0, 0}, {20, 0, 0})); });
    s.draw([&] {
        // The plane at x = 6 cuts the wall, 20 long, into parts of 6 and 14. It is registered as a
        // base along with the wall, because the division depends on both.
        const RefPlane* plane = s.on(s.drawing.addPlane(0, 6, "Joint"));
        auto* method = new PartMakerMethodToDivideVolumes;
        method->addDivider(plane);
        // The maker is added to the document first and given its source wall afterwards.
        s.treat(s.drawing.draw(new PartMaker(&s.doc, method)))
            ->addToSourceElements_(HostOrLinkElementId(wall->getId()));
    });
    s.stepOnHost = {};
}

}  // namespace

std::vector<Kind> listWalls() {
    return {
        {"door", [](Scene& s) { drawInsert(s, OST_Doors); }},
        {"flipped door", drawFlippedDoor},
        {"window", [](Scene& s) { drawInsert(s, OST_Windows); }},
        {"window, round wall", drawInRoundWall},
        {"window, wall in place", [](Scene& s) { drawInWallInPlace(s, OST_Windows); }},
        {"door, wall in place", [](Scene& s) { drawInWallInPlace(s, OST_Doors); }},
        {"hole in a wall", drawHoleInWall},
        {"counter at a wall", drawAtWall},
        {"glass front", drawFront},
        {"walls that meet", drawCorner},
        {"door in a glass front", drawDoorInFront},
        {"room between walls", drawRoomInWalls},
        {"parts of a wall", drawWallParts},
    };
}
