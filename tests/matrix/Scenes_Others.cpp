// Components placed by points, in-place components, and elements that contain others.
#include "Scene.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Formex/CurveTools.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kitwise/Assembly.h"
#include "Replico/BaseArray.h"
#include "Zonara/RoomElem.h"
#include "app/house/PanelFamilies.h"
#include "tests/support/DrawnFamily.h"

namespace {

// Each corner becomes a point of the component, and no base is recorded. The family is drawn by
// the callback in its own document, and the instance is then created in the project.
void drawPanelByPoints(Scene& s, const std::vector<XYZ>& corners, bool isForGrids = false) {
    const FamilySymbol* type = loadDrawnFamily(&s.doc, "Panel", OST_GenericModel, [&](ADocument* drawn) {
        drawPanel(drawn, corners, 0.1);
        // Grids need a panel with four planes around it. They are at 0 and 4 in both directions.
        if (Drawing d(drawn); isForGrids)
            d.makePanel(d.addPlane(0, 0), d.addPlane(0, 4), d.addPlane(2, 0), d.addPlane(2, 4));
    });
    FamilyInstance* panel = nullptr;
    s.draw([&] { AdaptiveComponentInstanceUtils::createAdaptiveComponentInstance(&s.doc, type, &panel); });
    // Outside of the draw, since it only records the id, or prints that the panel is missing.
    s.treat(panel);
    s.turns = true;
    s.isRaised = false;
}
// `count` must be 1 or 2: `places` has two entries, and the post stands on the first point.
void drawPostOnPoints(Scene& s, int count) {
    const FamilySymbol* type = loadDrawnFamily(&s.doc, "Post", OST_GenericModel, [&](ADocument* drawn) {
        addAdaptiveOwnerFamCell(drawn);
        const XYZ places[] = {{0, 0, 0}, {3, 0, 0}};
        ReferencePoint* first = nullptr;
        for (int i = 0; i < count; ++i) {
            ReferencePoint* point =
                ReferencePoint::create(drawn, Trf::translation(places[i]), 0, nullptr, nullptr, ElementId());
            addNewElementToFamily(drawn, drawn->getOwnerFamilyBase(), point->getId());
            // Makes the point one that the component is placed by, instead of a fixed point within
            // the family.
            point->setFlexiblePoint(true, true);
            // Keeps the first point and passes over later ones.
            first = first ? first : point;
        }
        Drawing d(drawn);
        // The sketch lies on the plane of the first point, so the post goes where that point goes.
        // The second point carries no geometry.
        const auto* plane = d.draw(
            new SketchPlane(drawn, newGeomOnPlaneRef(GeomRef(first->getId(), PointGeomTag::PlaneXY)), ElementId()));
        ExtrusionElem::create(drawn, d.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 2, 0}}), 0, 2);
    });
    FamilyInstance* post = nullptr;
    s.draw([&] { AdaptiveComponentInstanceUtils::createAdaptiveComponentInstance(&s.doc, type, &post); });
    s.treat(post);
    s.turns = true;
    s.isRaised = false;
}
// The box is 6 x 2 x 3 and stands free, so there is no base and it can be turned.
void drawCounterInPlace(Scene& s) {
    s.treat(s.drawInPlace(OST_Casework, "Counter", [&] { s.addBox({2, 3, 0}, {8, 5, 3}); }));
    s.turns = true;
}
void drawShelfInPlace(Scene& s) {
    VWall* wall = nullptr;
    s.draw([&] { wall = s.on(s.addWall({0, 0, 0}, {20, 0, 0})); });
    s.treat(s.drawInPlace(OST_Furniture, "Shelf", [&] {
        // This is the face at y = 0.25, half of the wall's 0.5 from its line, and the outline
        // below has to lie on it.
        const GeomRef side(wall->getId(), wall->getSideFaceId(0, false));
        const auto* plane = s.drawing.draw(new SketchPlane(&s.doc, newGeomOnPlaneRef(side), ElementId()));
        VarSketch* outline = s.drawing.addSketch(plane, {{2, 0.25, 4}, {5, 0.25, 4}, {5, 0.25, 4.5}, {2, 0.25, 4.5}});
        // The sketch may face either way. The product is 1 if its normal points to +y and -1 if it
        // points to -y, so the shelf sticks out of the wall by 1 in both cases.
        ExtrusionElem::create(&s.doc, outline, 0, vecDot(outline->getNorm(), {0, 1, 0}));
    }));
}
void drawBenchInPlace(Scene& s) {
    Floor* slab = nullptr;
    s.storey = 1;
    s.draw([&] { slab = s.on(s.addSlab<Floor>(s.upper)); });
    s.treat(s.drawInPlace(OST_Furniture, "Bench", [&] {
        Arr<int> top;
        // The bench refers to the slab's top face, so the slab must have been drawn before.
        slab->getTopOrBottomFaces(true, &top);
        const GeomRef face(slab->getId(), top[0]);
        const auto* plane = s.drawing.draw(new SketchPlane(&s.doc, newGeomOnPlaneRef(face), ElementId()));
        // One corner is at y = 6 instead of 5, so the outline isn't symmetrical.
        VarSketch* outline = s.drawing.addSketch(plane, {{2, 3, 10}, {8, 3, 10}, {8, 5, 10}, {2, 6, 10}});
        // The sign of the normal makes the bench rise from 10 to 12, whichever way the sketch
        // faces.
        ExtrusionElem::create(&s.doc, outline, 0, 2 * outline->getNorm().z);
    }));
    // Takes the bench from x = 2 to 8 to x = 5 to 11, still on the slab that ends at 20.
    s.stepOnHost = {3, 0, 0};
}
void drawRoom(Scene& s) {
    s.draw([&] { s.treat(RoomElem::create(&s.doc, makePolygon({{0, 0, 0}, {12, 0, 0}, {12, 9, 0}, {0, 9, 0}}), 8)); });
    s.turns = true;
}
void drawAssembly(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain);
    s.draw([&] {
        // Unlike in a group, the desks are subjects themselves, along with the assembly.
        const Element *one = s.treat(s.drawing.place(type, {5, 5, 0})),
                      *other = s.treat(s.drawing.place(type, {5, 8, 0}));
        s.treat(s.drawing.addAssembly({one, other}));
    });
    s.turns = true;
}
void drawGroup(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain);
    s.draw([&] {
        const Element *one = s.drawing.place(type, {5, 5, 0}), *other = s.drawing.place(type, {5, 8, 0});
        // The desks exist without the group, so they are members, and only the group is a subject.
        // Scene::findHolder() leads from a desk to the group.
        s.members = {one->getId(), other->getId()};
        s.treat(ElementGroup::create(&s.doc, {one->getId(), other->getId()}, "Desks"));
    });
    s.turns = true;
}
void drawRow(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain);
    BaseArray* row = nullptr;
    s.draw([&] {
        row = s.treat(
            BaseArray::create(&s.doc, {s.drawing.place(type, {5, 5, 0})->getId()}, Trf::translation({0, 3, 0}), 3));
    });
    for (int i = 0; i < 3; ++i)
        s.members.insert(row->getMember(i)[0]);
    s.turns = true;
}
void drawGroupInGroup(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain);
    ElementGroup* inner = nullptr;
    s.draw([&] {
        const Element *one = s.drawing.place(type, {5, 5, 0}), *other = s.drawing.place(type, {5, 8, 0}),
                      *third = s.drawing.place(type, {9, 8, 0});
        s.members = {one->getId(), other->getId(), third->getId()};
        // The inner group comes first, as the outer one is made from its id. It is in none of the
        // sets: the desks are members and the outer group is the subject.
        inner = ElementGroup::create(&s.doc, {one->getId(), other->getId()}, "Inner");
        s.treat(ElementGroup::create(&s.doc, {inner->getId(), third->getId()}, "Outer"));
    });
    s.turns = true;
}

}  // namespace

std::vector<Kind> listOthers() {
    return {
        {"panel by 4 points",
         [](Scene& s) {
             // The third corner is 1 higher than the others, so the panel isn't flat.
             drawPanelByPoints(s, {{0, 0, 0}, {4, 0, 0}, {4, 5, 1}, {0, 5, 0}});
         }},
        {"panel by 3 points",
         [](Scene& s) {
             // Three points lie in one plane, so this panel is flat, though tilted.
             drawPanelByPoints(s, {{0, 0, 0}, {4, 0, 0}, {1, 5, 1}});
         }},
        {"curtain panel by 4 points",
         [](Scene& s) {
             // The same corners as in the first panel, so that only the planes for grids differ.
             drawPanelByPoints(s, {{0, 0, 0}, {4, 0, 0}, {4, 5, 1}, {0, 5, 0}}, true);
         }},
        {"post on a point", [](Scene& s) { drawPostOnPoints(s, 1); }},
        {"post on 2 points", [](Scene& s) { drawPostOnPoints(s, 2); }},
        {"counter in place", drawCounterInPlace},
        {"shelf in place", drawShelfInPlace},
        {"bench in place", drawBenchInPlace},
        {"room", drawRoom},
        {"assembly", drawAssembly},
        {"group", drawGroup},
        {"row of desks", drawRow},
        {"group in a group", drawGroupInGroup},
    };
}
