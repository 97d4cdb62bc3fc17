/*
 * Prepares one shared building and a table of things that can be drawn in it. The setup draws
 * levels, saves small families to files and loads them, and makes types, a phase, options and a
 * plan. What is needed again is noted in the site under a name, and the drawing functions find it
 * by that name. A thing holds its own name, a kind, the names of what it needs and a function that
 * draws it in a given site. Hosts have to be drawn before what attaches to them, so the table
 * lists them first.
 */
#include "Calls.h"

#include "Annora/IndependentTag.h"
#include "Components.h"
#include "Ductory/MEPCurve.h"
#include "Formex/CurveTools.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/Grid.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Views/DBView.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "Wallix/ProfileRoof.h"
#include "Zonara/RoomElem.h"
#include "app/house/InsertFamily.h"
#include "tests/Instances/Kinds.h"
#include "tests/Mullara/CurtainFamilies.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/FittingFamily.h"
#include "tests/support/Phases.h"
#include "tests/support/TrussFamily.h"

namespace {

// ---- The empty building
void load(ADocument* doc, const char* name, ElementId category, Template kind, double deep = KindFamily::Deep) {
    // The last part of the path is the name under which findType asks for the family later, so it
    // has to match the names used below.
    KindFamily family;
    family.make(category, kind, deep);
    const TempFile file;
    const AString path = (file.folder + "/" + name).c_str();
    DocumentFile::saveAs(&family.doc, path);
    Drawing(doc).load(path);
}
void loadInsert(ADocument* doc, const char* name, ElementId category, double height, double sill) {
    const TempFile file;
    const AString path = (file.folder + "/" + name).c_str();
    ADocument family;
    change(family, [&] {
        InsertFamily drawn(&family, category, 3, height, sill, 0.2);
        drawn.addType("Small", {{drawn.width, ParamStorage(3.0)}});
        drawn.addType("Large", {{drawn.width, ParamStorage(4.0)}});
    });
    DocumentFile::saveAs(&family, path);
    Drawing(doc).load(path);
}

void loadFitting(ADocument* doc) {
    const TempFile file;
    const AString path = (file.folder + "/Elbow").c_str();
    ADocument family;
    FittingFamily{OST_PipeFitting, MEPBehaviorBits::Elbow, PartType::Elbow, {{-1, 0, 0}, {0, 1, 0}}}.draw(&family);
    DocumentFile::saveAs(&family, path);
    Drawing(doc).load(path);
}

// The loads come before the site change at the end, because the types made there look up the
// glass, the bar and the baluster by name.
void drawEmptyBuilding(Site& site) {
    drawLevels(site, {0, 10, 20, 30});
    ADocument* doc = site.doc.get();
    load(doc, "Desk", OST_Furniture, Template::Plain);
    KindFamily next;  // the new version
    // Twice as deep as the Desk loaded above. It is only saved here, at the path that the site
    // gives for Desk, so the building still holds the shallower one.
    next.make(OST_Furniture, Template::Plain, 2 * KindFamily::Deep);
    DocumentFile::saveAs(&next.doc, site.pathOf("Desk"));
    load(doc, "Sign", OST_SpecialityEquipment, Template::Face);
    load(doc, "Counter", OST_Casework, Template::Wall);
    load(doc, "Ledge", OST_Furniture, Template::Line);
    load(doc, "Downlight", OST_LightingFixtures, Template::Ceiling);
    load(doc, "Footing", OST_StructuralFoundation, Template::Plain);
    load(doc, "Baluster", OST_RailingSupport, Template::Plain, 50);
    loadInsert(doc, "Door", OST_Doors, 7, 0);
    loadInsert(doc, "Window", OST_Windows, 4, 3);
    BeamFamily{.name = "Beam"}.load(doc);
    loadDrawnFamily(doc, "Post", OST_StructuralColumns, [](ADocument* drawn) { drawPost(drawn, 1); });
    loadFitting(doc);
    CurtainFamilies::loadPanel(doc, "Glass", OST_CurtainWallPanels, 0.1);
    CurtainFamilies::loadMullion(doc, "Bar", {-0.1, 0.1}, 0.3);
    const TrussFamily truss;
    truss.draw(3);
    Drawing(doc).load(truss.path);
    site.change([&] {
        Drawing drawing(doc);
        for (const double thickness : {0.5, 0.8})
            site.note(thickness < 0.6 ? "thin" : "thick",
                      drawing.draw(new BasicWallType(doc, thickness, WallFunction::Exterior)));
        auto* front = drawing.draw(new CurtainHostAttr(doc, OST_Walls));
        front->setMemberTypeId(AUTO_PANEL_WALL, drawing.findType("Glass", "Glass")->getId());
        front->setMemberTypeId(AUTO_MULLION_LINE, drawing.findType("Bar", "Bar")->getId());
        site.note("glass", front);
        site.note("later phase", doc->getElement(addPhase(doc, "Later")));
        auto* layouts = drawing.draw(new DesignOptionSet(doc, "Layout"));
        site.note("built option", layouts->addOption("Built"));
        site.note("other option", layouts->addOption("Other"));
        site.note("plan", drawing.draw(new DBViewPlan(doc, ElementId(), site.ids["level 0"])));
        site.note("handrail",
                  BaseRailingSym::create(doc, "Handrail", drawing.findType("Baluster", "Small")->getId(), 4));
    });
    // Whatever the setup reported is dropped, so that it isn't taken for the result of a later
    // call.
    ReportSinks::clear();
    site.takeMessages();
}

// ---- Things
using Draw = std::function<const Element*(Site&)>;

// A host that was named but isn't there gives null and places nothing. Without a host name the
// component is placed with no carrier.
const Element* place(Site& site, const char* family, const XYZ& at, const char* host = nullptr) {
    Drawing drawing(site.doc.get());
    const Element* carrier = host ? site.get(host) : nullptr;
    return host && !carrier ? nullptr : drawing.place(drawing.findType(family, "Small"), at, carrier);
}
// The host's name is used twice: as the only need of the thing, and in place to find the carrier.
// The lamp needs "desk"; the chair has no host and needs nothing.
Thing component(const char* name, const char* family, const XYZ& at, const char* host = nullptr,
                Thing::Kind kind = Thing::Component) {
    return {name, kind, host ? std::set<std::string>{host} : std::set<std::string>{},
            [=](Site& site) { return place(site, family, at, host); }};
}
// The order of the points decides which side is the outside. The south wall runs from x = 20 to x
// = 0, so its left is towards negative y, away from the rooms. Swapping the ends would turn it
// inside out.
Thing wall(const char* name, const XYZ& from, const XYZ& to) {
    return {name, Thing::Wall, {}, [=](Site& site) {
                return makeNewWall(WallClass::Basic, site.doc.get(), GLine(from, to), site.ids["thin"],
                                   site.ids["level 0"], 10);
            }};
}
// Only x and y of the corners count; z comes from the level, which has to exist. For the hole, (2,
// 9) and (6, 12) on level 1 give a rectangle of 4 by 3 at height 10.
VarSketch* addOutline(const Site& site, const char* level, const XYZ& low, const XYZ& high) {
    Drawing drawing(site.doc.get());
    const auto* plane = site.get<Level>(level);
    const double z = plane->getElevation();
    return drawing.addSketch(drawing.addSketchPlane(plane),
                             {{low.x, low.y, z}, {high.x, low.y, z}, {high.x, high.y, z}, {low.x, high.y, z}});
}
// Host is the class to draw and has to offer create and setHeightAboveLevel. Both floors lie on
// their level; the ceiling is 9 above level 0, so 1 below the upper floor's level.
template <class Host>
Thing slab(const char* name, const char* level, double height, const XYZ& high = {20, 16, 0}) {
    return {name, Thing::Slab, {}, [=](Site& site) {
                Host* host = Host::create(site.doc.get(), site.ids["thin"], addOutline(site, level, {0, 0, 0}, high));
                if (height != 0)
                    host->setHeightAboveLevel(height);
                return host;
            }};
}
Thing member(const char* name, const XYZ& from, const XYZ& to) {
    return {name, Thing::Member, {}, [=](Site& site) {
                Drawing drawing(site.doc.get());
                return drawing.placeAlong(drawing.findType("Beam", "Beam"), from, to);
            }};
}
Thing post(const char* name, const XYZ& at) {
    return {name, Thing::Member, {}, [=](Site& site) {
                Drawing drawing(site.doc.get());
                auto* column = asKindOf<FamilyInstance>(drawing.place(drawing.findType("Post", "Post"), at));
                // The base level comes first. The post then reaches from 0 to 10, the height at
                // which the girder runs.
                column->setRefIds({site.ids["level 0"], site.ids["level 1"]});
                return column;
            }};
}

// On the side that faces the room, wherever the wall is now.
const Element* drawLedge(Site& site) {
    EarlierCalls::settle(site.doc.get());
    const auto* wall = site.get<VWall>("south wall");
    const auto* line = wall ? asKindOf<GLine>(wall->getCurve()) : nullptr;
    if (!line)
        return nullptr;
    // The cross product of the direction with up points to the right of the line, and half the
    // width reaches the face. An unmoved south wall runs along (-1, 0, 0), so right is (0, 1, 0)
    // and start is (20, 0.25, 3). The ledge then goes from x = 16 to x = 12.
    const XYZ along = line->getDirection(), up(0, 0, 3),
              start = line->getEnd(0) + wall->getWidth() / 2 * vecCross(along, {0, 0, 1}) + up;
    Drawing drawing(site.doc.get());
    return drawing.placeAlong(drawing.findType("Ledge", "Small"), start + 4 * along, start + 8 * along, wall);
}
// A pipe that leads to one of the elbow's connectors, or away from it.
const Element* drawPipe(Site& site, int end) {
    EarlierCalls::settle(site.doc.get());
    auto* elbow = site.get<FamilyInstance>("elbow");
    Connector* seat = elbow ? elbow->getConnectorManagerForWrite()->getAt(end) : nullptr;
    Trf frame;
    // getCoordinateSystem returns an error, zero on success, and fills the frame. Without the
    // frame there is no direction for the pipe.
    if (!seat || seat->getCoordinateSystem(&frame))
        return nullptr;
    XYZ near;
    seat->getOrigin(&near);
    // The z axis of the connector's frame points out of the elbow, so the far end lies 6 away from
    // it.
    const XYZ far = near + 6 * frame.getZ();
    auto* pipe =
        Drawing(site.doc.get())
            .draw(new MEPCurve(site.doc.get(), ConnectorDomainType::Piping, end ? near : far, end ? far : near));
    // The inlet is drawn from far to near and the outlet from near to far. The end at the elbow is
    // therefore end 1 of the inlet and end 0 of the outlet, which is 1 - end.
    pipe->getEndConnector(1 - end)->addRef(seat);
    return pipe;
}
const Element* drawFront(Site& site) {
    return makeNewWall(WallClass::Basic, site.doc.get(), GLine({0, 40, 0}, {12, 40, 0}), site.ids["glass"],
                       site.ids["level 0"], 8);
}
const Element* drawGridLine(Site& site, GridDirection::Enum direction) {
    auto* front = site.get<VWall>("front");
    return front ? CurtainGridLine::create(front, direction, 4) : nullptr;
}
// The corners lie 0.25, half a thin wall, inside the lines of the walls: 12 - 0.25 is 11.75 and 16
// - 0.25 is 15.75. They are fixed numbers and don't follow a wall that has moved.
const Element* drawRoom(Site& site) {
    return RoomElem::create(site.doc.get(),
                            makePolygon({{0.25, 0.25, 0}, {11.75, 0.25, 0}, {11.75, 15.75, 0}, {0.25, 15.75, 0}}), 8);
}
const Element* drawTruss(Site& site) {
    Drawing drawing(site.doc.get());
    return drawing.addTruss(drawing.findType("Truss", "Truss"), drawing.findType("Beam", "Beam"), {0, -20, 10},
                            {8, -20, 10});
}
const Element* drawJoists(Site& site) {
    Drawing drawing(site.doc.get());
    return drawing.addJoists(drawing.findType("Beam", "Beam"), site.get<Level>("level 1"), {0, -40, 10}, {9, -34, 10},
                             {0, 1, 0}, 3);
}
const Element* drawRailing(Site& site) {
    const Element* floor = site.get("upper floor");
    return floor ? Drawing(site.doc.get())
                       .addRailing(site.get<BaseRailingSym>("handrail"), floor, {1, 15, 10}, {13, 15, 10})
                 : nullptr;
}
const Element* drawGrid(Site& site) {
    return Drawing(site.doc.get()).draw(new Grid(site.doc.get(), {30, -10, 0}, {30, 26, 0}, "A"));
}
const Element* drawTag(Site& site) {
    const Element* desk = site.get("desk");
    return desk ? Drawing(site.doc.get())
                      .draw(new IndependentTag(site.doc.get(), site.ids["plan"], HostOrLinkElementId(desk->getId()),
                                               {5, 7, 0}, true))
                : nullptr;
}
const Element* drawHole(Site& site) {
    const Element* floor = site.get("upper floor");
    return floor ? Opening::create(site.doc.get(), floor->getId(), addOutline(site, "level 1", {2, 9, 0}, {6, 12, 0}))
                 : nullptr;
}
// The two lines are the slopes of a gable, from 20, the height of level 2, up to 25 at x = 10 and
// down again. The depths -16 and 0 are as far apart as the north and south walls.
const Element* drawPitchedRoof(Site& site) {
    Drawing drawing(site.doc.get());
    const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(1, 0));
    auto* profile = drawing.draw(new VarSketch(site.doc.get(), plane->getId()));
    // The lines live only as long as the loop, so the sketch gets copies.
    for (const GLine& line : {GLine({0, 0, 20}, {10, 0, 25}), GLine({10, 0, 25}, {20, 0, 20})})
        profile->addCurve(line.copy());
    return ProfileRoof::create(site.doc.get(), site.ids["thin"], profile, -16, 0);
}

}  // namespace

// The first call draws the building, and the names it notes make later calls skip that. Callers
// share one site, so what one of them changes stays for the next.
Site& getEmptyBuilding() {
    static Site site;
    if (site.ids.empty())
        drawEmptyBuilding(site);
    return site;
}

// Needs are matched by name. A thing that gets a new name must get it in the needs of others too,
// and in functions that look it up, as drawLedge does with "south wall".
const std::vector<Thing>& getThings() {
    static const std::vector<Thing> things{
        // Two rooms. The outsides of walls are to the left of their lines.
        wall("west wall", {0, 0, 0}, {0, 16, 0}),
        wall("north wall", {0, 16, 0}, {20, 16, 0}),
        wall("east wall", {20, 16, 0}, {20, 0, 0}),
        wall("south wall", {20, 0, 0}, {0, 0, 0}),
        wall("partition", {12, 0, 0}, {12, 16, 0}),
        {"corners",
         Thing::Other,
         {},
         [](Site& site) {
             // Joining gives no single element to return, so null is the normal result here,
             // whereas in place it can mean a missing host.
             autoJoin(site.doc.get(), true, {});
             return nullptr;
         }},
        component("door", "Door", {7, 0, 0}, "south wall", Thing::Insert),
        component("inner door", "Door", {12, 5, 0}, "partition", Thing::Insert),
        component("window", "Window", {5, 16, 0}, "north wall", Thing::Insert),
        component("sign", "Sign", {0.25, 5, 4}, "west wall"),
        component("counter", "Counter", {14, 16, 0}, "north wall"),
        {"ledge", Thing::Component, {"south wall"}, drawLedge},
        {"room", Thing::Room, {"west wall", "north wall", "south wall", "partition", "corners"}, drawRoom},
        // What is in them
        slab<Floor>("floor", "level 0", 0),
        component("desk", "Desk", {4, 4, 0}, "floor"),
        {"tag", Thing::Tag, {"desk"}, drawTag},
        component("chair", "Desk", {4, 8, 0}),
        component("lamp", "Sign", {4.5, 4.3, 500 * kMm}, "desk"),
        slab<Ceiling>("ceiling", "level 0", 9),
        component("downlight", "Downlight", {6, 10, 9}, "ceiling"),
        component("spotlight", "Sign", {9, 10, 8.5}, "ceiling"),
        // Upstairs
        slab<Floor>("upper floor", "level 1", 0),
        component("upper desk", "Desk", {4, 4, 10}, "upper floor"),
        {"hole", Thing::Other, {"upper floor"}, drawHole},
        {"railing", Thing::Other, {"upper floor"}, drawRailing},
        {"roof", Thing::Other, {}, drawPitchedRoof},
        // A frame beside the house
        {"grid line", Thing::Other, {}, drawGrid},
        post("front post", {30, 2, 0}),
        post("back post", {30, 14, 0}),
        member("girder", {30, 2, 10}, {30, 14, 10}),
        member("beam", {30, 8, 10}, {40, 8, 10}),
        component("footing", "Footing", {29.5, 1.5, -500 * kMm}, nullptr, Thing::Other),
        {"truss", Thing::Other, {}, drawTruss},
        {"joists", Thing::Other, {}, drawJoists},
        // Pipes and a glass front
        component("elbow", "Elbow", {60, 0, 3}, nullptr, Thing::Pipe),
        {"inlet", Thing::Pipe, {"elbow"}, [](Site& site) { return drawPipe(site, 0); }},
        {"outlet", Thing::Pipe, {"elbow"}, [](Site& site) { return drawPipe(site, 1); }},
        {"front", Thing::Wall, {}, drawFront},
        {"upright line",
         Thing::GridLine,
         {"front"},
         [](Site& site) { return drawGridLine(site, GridDirection::Upright); }},
        {"level line", Thing::GridLine, {"front"}, [](Site& site) { return drawGridLine(site, GridDirection::Level); }},
    };
    return things;
}
