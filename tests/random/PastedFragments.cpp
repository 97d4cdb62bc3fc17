// What is copied. Each fragment is drawn in a few calls, and has changes that its neighbours follow.
#include "Ductory/MEPCurve.h"
#include "Formex/CurveTools.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Forms/Opening.h"
#include "Pasted.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"
#include "tests/support/ColumnFamily.h"

namespace {

// ---- Parts that several fragments have -----------------------------------------------------------------------------

constexpr double kWallHeight = 8;

// The line is already in the coordinates of the project: callers map its ends with plot.at first.
// The type, "layers 0.5", is 0.5 thick, and other fragments count on that when they put things on
// a face of the wall.
VWall* drawWall(const Plot& plot, const std::string& name, const GCurve& line) {
    return plot.note(name, makeNewWall(WallClass::Basic, plot.site.doc.get(), line, plot.site.ids.at("layers 0.5"),
                                       plot.getLevel()->getId(), kWallHeight));
}
VWall* drawWall(const Plot& plot, const std::string& name, const XYZ& from, const XYZ& to) {
    return drawWall(plot, name, GLine(from, to));
}

// Draws a level rectangle from its low corner to its high one. Since plot.at counts heights from
// the fragment's own level, z is the difference between the two levels: 0 for that level itself,
// and 10 for the next one if the storey is 10 high. The z of the corners given is ignored.
VarSketch* drawOutline(const Plot& plot, const Level* level, const XYZ& low, const XYZ& high) {
    Drawing drawing(plot.site.doc.get());
    const double z = level->getElevation() - plot.getLevel()->getElevation();
    return drawing.addSketch(drawing.addSketchPlane(level), {plot.at(low.x, low.y, z), plot.at(high.x, low.y, z),
                                                             plot.at(high.x, high.y, z), plot.at(low.x, high.y, z)});
}
// Slab may be any class whose create takes a document, a type and a sketch, here Floor or Ceiling.
// The slab covers 18 by 14 from the corner of the fragment, so what stands on it or hangs from it
// must be within that.
template <class Slab>
Slab* drawSlab(const Plot& plot, const std::string& name, const Level* level) {
    return plot.note(name, Slab::create(plot.site.doc.get(), plot.site.ids.at("layers 0.5"),
                                        drawOutline(plot, level, {0, 0, 0}, {18, 14, 0})));
}

// The point is one of the project, as plot.at gives it. If what is placed isn't a FamilyInstance,
// note gets null and reports the element as not drawn.
FamilyInstance* place(const Plot& plot, const std::string& name, const char* family, const char* type, const XYZ& at,
                      const Element* host = nullptr) {
    Drawing drawing(plot.site.doc.get());
    return plot.note(name, asKindOf<FamilyInstance>(drawing.place(drawing.findType(family, type), at, host)));
}

// ---- Walls ---------------------------------------------------------------------------------------------------------

void drawRoom(const Plot& plot) {
    // The order of the corners decides which wall has which number: wall 0 is at x = 0, wall 1 at
    // y = 12, wall 2 at x = 16 and wall 3 at y = 0. The hosts below and the changes in
    // getFragments count on it; moving wall 2 by 2 along x, for instance, makes the room 18 long.
    const XYZ corners[] = {plot.at(0, 0), plot.at(0, 12), plot.at(16, 12), plot.at(16, 0)};
    const VWall* walls[4];
    for (int i = 0; i < 4; ++i)
        walls[i] = drawWall(plot, "wall " + std::to_string(i), corners[i], corners[(i + 1) % 4]);
    autoJoin(plot.site.doc.get(), true, {});
    place(plot, "door", "Door", "Narrow", plot.at(5, 0), walls[3]);
    place(plot, "window", "Window", "Wide", plot.at(7, 12), walls[1]);
    // x = 0.25 is half the thickness of wall 0, so the sign is on its inner face and not at its
    // middle.
    place(plot, "sign", "Lamp", "Small", plot.at(0.25, 6, 5), walls[0]);
    // The outline follows the inner faces, a quarter inside the lines of the walls: 16 - 0.25 =
    // 15.75 and 12 - 0.25 = 11.75.
    plot.note("room", RoomElem::create(plot.site.doc.get(),
                                       makePolygon({plot.at(0.25, 0.25), plot.at(15.75, 0.25), plot.at(15.75, 11.75),
                                                    plot.at(0.25, 11.75)}),
                                       kWallHeight));
}

void drawBow(const Plot& plot) {
    const double radius = 14;
    // The centre is mapped by the plot, but the two axes are not. That is enough because fragments
    // are drawn where nothing is turned. The window at the angle 0.7 lies within the arc's 0.1 to
    // 1.4, at about (10.7, 9.0), and the sign at 1.2 is 0.25 farther out, on the outer face.
    const VWall* wall = drawWall(plot, "wall", GArc(plot.at(0, 0), {1, 0, 0}, {0, 1, 0}, radius, 0.1, 1.4));
    place(plot, "window", "Window", "Narrow", plot.at(radius * std::cos(0.7), radius * std::sin(0.7)), wall);
    place(plot, "sign", "Lamp", "Small", plot.at((radius + 0.25) * std::cos(1.2), (radius + 0.25) * std::sin(1.2), 3),
          wall);
}

// A gable is a wall with an opening above each slope.
void drawGable(const Plot& plot) {
    const VWall* wall = drawWall(plot, "wall", plot.at(16, 0), plot.at(0, 0));
    Drawing drawing(plot.site.doc.get());
    // The sketches of both openings share this upright plane, which goes through the line of the
    // wall.
    const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(1, plot.at(0, 0).y));
    // Each opening is a triangle from 4 up to the top of the wall at its end, and to the top at x
    // = 8. What is left rises from 4 at both ends to 8 in the middle. The cast keeps the decimals
    // of a double out of the names, which are "opening at 0" and "opening at 16".
    for (const double eaves : {0, 16})
        plot.note("opening at " + std::to_string(int(eaves)),
                  Opening::create(plot.site.doc.get(), wall->getId(),
                                  drawing.addSketch(plane, {plot.at(eaves, 0, 4), plot.at(8, 0, kWallHeight),
                                                            plot.at(eaves, 0, kWallHeight)})));
}

// ---- Floors and roofs ----------------------------------------------------------------------------------------------

void drawFloor(const Plot& plot) {
    const Floor* floor = drawSlab<Floor>(plot, "floor", plot.getLevel());
    plot.note("stairwell", Opening::create(plot.site.doc.get(), floor->getId(),
                                           drawOutline(plot, plot.getLevel(), {10, 3, 0}, {13, 9, 0})));
    // The desk is beside the stairwell, which takes x from 10 to 13, so it has floor under it.
    place(plot, "desk", "Desk", "Small", plot.at(3, 4), floor);
}

void drawCeiling(const Plot& plot) {
    Ceiling* ceiling = drawSlab<Ceiling>(plot, "ceiling", plot.getLevel());
    // The height is set before anything is hung up, so that the lamps below are placed at the
    // height where the ceiling already is.
    ceiling->setHeightAboveLevel(7.5);
    place(plot, "lamp", "Ceiling lamp", "Small", plot.at(4, 5, 7.5), ceiling);
    // This one is from a family for any face, while the lamp above is from one for ceilings. Both
    // have the ceiling as their host and should follow when it is lowered from 7.5 to 7.
    place(plot, "spot", "Lamp", "Small", plot.at(11, 8, 7.5), ceiling);
}

void drawUpperFloor(const Plot& plot) {
    const Floor* floor = drawSlab<Floor>(plot, "floor", plot.getLevel(1));
    // Heights count from the fragment's own level, though the floor belongs to the next one. So
    // the desk needs the full height of the storey to stand on it.
    place(plot, "desk", "Desk", "Large", plot.at(5, 6, plot.getHeight()), floor);
}

// It rests on the next level.
void drawPitchedRoof(const Plot& plot) {
    const double eaves = plot.getHeight();
    Drawing drawing(plot.site.doc.get());
    // The profile is drawn empty, in an upright plane along x, and gets its two slopes afterwards.
    // It must have both before the roof is made from it.
    auto* profile = drawing.draw(
        new VarSketch(plot.site.doc.get(), drawing.addSketchPlane(drawing.addPlane(1, plot.at(0, 0).y))->getId()));
    for (const auto& [from, to] :
         {std::pair(plot.at(0, 0, eaves), plot.at(8, 0, eaves + 4)), {plot.at(8, 0, eaves + 4), plot.at(16, 0, eaves)}})
        profile->addCurve(Owner<GCurve>(new GLine(from, to)));
    const auto* roof =
        plot.note("roof", ProfileRoof::create(plot.site.doc.get(), plot.site.ids.at("layers 0.5"), profile, -12, 0));
    // The slope rises by 4 over 8, so at x = 4 it is 2 above the eaves. The chimney stands right
    // there.
    place(plot, "chimney", "Chimney", "Small", plot.at(4, 5, eaves + 2), roof);
}

// ---- Structure -----------------------------------------------------------------------------------------------------

FamilyInstance* drawPost(const Plot& plot, const std::string& name, const XYZ& at) {
    // The post reaches from the fragment's level to the next one, so its length follows the
    // storey. Its symbol is looked up in the site and not in the plot, since it belongs to the
    // project and has no fragment's name in front.
    Drawing drawing(plot.site.doc.get());
    return plot.note(name, ColumnFamily::place(&drawing, plot.site.get<FamilySymbol>("post"), at, plot.getLevel(),
                                               plot.getLevel(1)));
}
FamilyInstance* drawBeam(const Plot& plot, const std::string& name, const XYZ& from, const XYZ& to) {
    return plot.note(name, asKindOf<FamilyInstance>(
                               Drawing(plot.site.doc.get()).placeAlong(plot.site.get<FamilySymbol>("beam"), from, to)));
}

void drawFrame(const Plot& plot) {
    const double top = plot.getHeight();
    drawPost(plot, "left post", plot.at(2, 2));
    drawPost(plot, "right post", plot.at(16, 2));
    drawBeam(plot, "girder", plot.at(2, 2, top), plot.at(16, 2, top));
    // The joist starts at the middle of the girder, (2 + 16) / 2 = 9. Joining comes last, when
    // posts and beams are all there.
    drawBeam(plot, "joist", plot.at(9, 2, top), plot.at(9, 13, top));
    autoJoin(plot.site.doc.get(), true, {});
}

// ---- Pipes ---------------------------------------------------------------------------------------------------------

void drawPipes(const Plot& plot) {
    const XYZ corner = plot.at(9, 1, 3);
    const auto* elbow = place(plot, "elbow", "Elbow", "Small", corner);
    // These must be in the order in which drawElbow creates its connectors, left and then back,
    // because pipe i is tied to connector i. They aren't mapped by the plot, which is enough where
    // nothing is turned.
    const XYZ ways[] = {{-1, 0, 0}, {0, 1, 0}};
    for (const int i : {0, 1}) {
        // The connectors are 0.5 from the middle of the elbow, so the pipes begin there: pipe 0
        // goes from (8.5, 1, 3) to (2, 1, 3), and pipe 1 from (9, 1.5, 3) to (9, 8, 3).
        auto* pipe = new MEPCurve(plot.site.doc.get(), ConnectorDomainType::Piping, corner + 0.5 * ways[i],
                                  corner + 7 * ways[i]);
        plot.note("pipe " + std::to_string(i), Drawing(plot.site.doc.get()).draw(pipe));
        // End 0 is the one at the elbow. Without this reference the pipes would merely touch it,
        // and nothing would tie them to it when it moves.
        pipe->getEndConnector(0)->addRef(elbow->getConnectorManager()->getAt(i));
    }
}

void drawUpperPipe(const Plot& plot) {
    const double height = plot.getHeight() + 2;
    plot.note("pipe", Drawing(plot.site.doc.get())
                          .draw(new MEPCurve(plot.site.doc.get(), ConnectorDomainType::Piping, plot.at(3, 4, height),
                                             plot.at(9, 5, height))));
}

// ---- Rows and others -----------------------------------------------------------------------------------------------

void drawRow(const Plot& plot, const FamilyInstance* first, const XYZ& step, int count) {
    // The array is made of a single element, so each member has one element too, at index 0.
    const auto* row =
        plot.note("row", BaseArray::create(plot.site.doc.get(), {first->getId()}, Trf::translation(step), count));
    // Member 0 is the first element, which has been noted under its own name. If there is no row,
    // note has reported that and there are no members to look for.
    for (int i = 1; row && i < count; ++i)
        plot.note("member " + std::to_string(i), plot.site.doc->getElement(row->getMember(i)[0]));
}

void drawDesks(const Plot& plot) { drawRow(plot, place(plot, "desk", "Desk", "Small", plot.at(1, 4)), {4, 0, 0}, 4); }
void drawSigns(const Plot& plot) {
    // The signs are on the face at y = -0.25, at x = 2, 6 and 10, well within the 18 of the wall.
    const VWall* wall = drawWall(plot, "wall", plot.at(0, 0), plot.at(18, 0));
    drawRow(plot, place(plot, "sign", "Lamp", "Small", plot.at(2, -0.25, 4), wall), {4, 0, 0}, 3);
}

// The lamps have no host, unlike the signs of the same family. The change moves just the first, so
// the low one must stay where it is.
void drawLamps(const Plot& plot) {
    place(plot, "lamp", "Lamp", "Small", plot.at(4, 4, 7));
    place(plot, "low lamp", "Lamp", "Small", plot.at(9, 4, 2));
}

// ---- Changes -------------------------------------------------------------------------------------------------------

Fragment::Change byMoving(const char* name, const char* element, const XYZ& way) {
    return {name, [=](const Plot& plot) { return plot.move(element, way); }};
}
// The height replaces the one that the slab has and isn't added to it. SketchedHost serves floors,
// ceilings and roofs alike.
Fragment::Change byRaising(const char* name, const char* slab, double height) {
    return {name, [=](const Plot& plot) {
                auto* raised = plot.get<SketchedHost>(slab);
                return raised ? raised->setHeightAboveLevel(height) : Err_NotFound;
            }};
}
Fragment::Change bySpacing(const char* name, double spacing) {
    return {name, [=](const Plot& plot) {
                // The parameter is set through a pointer, so the value must live until the call
                // returns. It takes the place of the step of 4 with which the rows are drawn.
                const DoubleParameterValue value(spacing);
                Element* row = plot.get("row");
                return row ? row->setParameterValue(ARRAY_DISTANCE, &value) : Err_NotFound;
            }};
}

}  // namespace

// The way is given in the directions of the fragment. mapVector turns it with the copy but doesn't
// shift it: in a copy turned by a quarter to the left, (2, 0, 0) becomes (0, 2, 0), so the copy
// changes just as the fragment did.
Err Plot::move(const std::string& element, const XYZ& way) const {
    const Element* moved = get(element);
    return moved ? transformElements(site.doc.get(), {moved->getId()}, Trf::translation(place.mapVector(way)))
                 : Err_NotFound;
}

// The list is built at the first call and stays, so references to its fragments remain valid.
// findExpected needs that, as it remembers results by the address of a fragment. Changes are known
// by their index within a fragment.
const std::vector<Fragment>& getFragments() {
    static const std::vector<Fragment> fragments{
        {"floor", drawFloor, {byRaising("is raised", "floor", 0.5)}},
        {"room",
         drawRoom,
         {byMoving("gets longer", "wall 2", {2, 0, 0}), byMoving("gets wider", "wall 3", {0, -1.5, 0}),
          byMoving("has its sign moved", "wall 0", {-1, 0, 0})}},
        {"bow", drawBow, {byMoving("moves", "wall", {1, 2, 0})}},
        {"gable", drawGable, {byMoving("moves", "wall", {1, 2, 0})}},
        {"ceiling", drawCeiling, {byRaising("is lowered", "ceiling", 7)}},
        {"upper floor", drawUpperFloor, {byRaising("is raised", "floor", 0.5)}, true},
        {"pitched roof", drawPitchedRoof, {byRaising("is raised", "roof", 0.5)}, true},
        {"frame", drawFrame, {byMoving("gets longer", "right post", {2, 0, 0})}, true},
        {"pipes", drawPipes, {byMoving("get longer", "elbow", {1, 0, 0})}},
        {"upper pipe", drawUpperPipe, {byMoving("moves", "pipe", {1, 2, 0})}, true},
        {"desks", drawDesks, {byMoving("move", "desk", {0, 1.5, 0}), bySpacing("move apart", 4.5)}},
        {"signs", drawSigns, {byMoving("move with their wall", "wall", {0, 2, 0}), bySpacing("move apart", 4.5)}},
        {"lamps", drawLamps, {byMoving("move", "lamp", {0, 2, 0})}},
    };
    return fragments;
}
