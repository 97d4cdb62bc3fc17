// Doors, windows and holes in walls.
#include "Buildings.h"
#include "HouseFamilies.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"

#include <algorithm>

namespace {

// Puts up to four random doors, windows and holes into the walls of the first wing, and later
// moves, resizes, retypes or rehosts one of them. addOpenings stores each opening in the House and
// adds it with two callbacks: drawOpening creates the element in its host wall, and expectOpening
// changes the wall's findings and adds those of the insert. addOpeningChange rolls one kind of
// change, whose callbacks edit the House and the document in step.
ElementType* findInsertType(const Site& site, House::Insert kind, int type) {
    return Drawing(site.doc.get()).findType(kind == House::Door ? "Door" : "Window", nameOfInsertType(type).c_str());
}

Element* drawOpening(Site& site, const House& house, const std::string& wingName, const std::string& name) {
    const House::Wing& wing = house.wings.at(wingName);
    const House::Opening& opening = wing.openings.at(name);
    VWall* host = getWall(site, wingName, opening.wall);
    const XYZ at = opening.at + XYZ(0, 0, house.getElevation(wing));
    if (!host)
        return nullptr;
    if (opening.kind != House::Hole)
        return Drawing(site.doc.get()).place(findInsertType(site, opening.kind, opening.type), at, host);
    // A hole is given by two opposite corners, so its sill and height go into the points: with a
    // sill of 3 and a height of 4 it reaches from 3 to 7 above the wing's elevation.
    const XYZ half = opening.width / 2 * wing.walls[opening.wall].getDirection(), low(0, 0, opening.sill),
              high(0, 0, opening.sill + opening.height);
    return createWallOpening(host, at - half + low, at + half + high);
}

void expectOpening(const House& house, const House::Wing& wing, const std::string& wingName, const std::string& name,
                   Findings* expected) {
    const House::Opening& opening = wing.openings.at(name);
    const House::Wall& wall = wing.walls[opening.wall];
    const std::string wallName = nameOf(wingName, nameOfWall(opening.wall));
    const double thickness = house.getThickness(wing, opening.wall), bottom = house.getElevation(wing) + opening.sill;
    const XYZ along = opening.width * wall.getDirection(), across = thickness * wall.getOutside();
    // The corners of the cut block join those of the wall's last solid, so the wall must have been
    // expected before its openings. The block is centred on opening.at both along and across the
    // wall.
    for (const XYZ& corner :
         makeBlock(opening.at - along / 2 - across / 2 + XYZ(0, 0, bottom), along, across, {0, 0, opening.height}))
        expected->solids[wallName].back().push_back(corner);
    expected->figures[wallName + ", volume"] -= thickness * opening.width * opening.height;
    // A hole only takes from its wall; it has no solids of its own and isn't counted as a
    // component.
    if (opening.kind == House::Hole)
        return;
    // The origin is at the wing's elevation without the sill, because makeInsertSolids already
    // gets the sill and it would otherwise count twice.
    const Trf place(wall.getDirection(), wall.getOutside(), {0, 0, 1},
                    opening.at + XYZ(0, 0, house.getElevation(wing)));
    for (const Corners& solid : makeInsertSolids(opening.kind, opening.width, opening.height, opening.sill))
        expected->solids[nameOf(wingName, name)].push_back(moved(solid, place));
    ++expected->figures["number of components"];
}

// ---- Changes -------------------------------------------------------------------------------------------------------

void addOpeningMove(BuildingStory* story, const std::string& wing, const std::string& name, const XYZ& way) {
    // The shift is mapped by the wall that hosts the opening in the given wing, so it follows that
    // wall in turned or mirrored wings too.
    const auto getWay = [=](const House::Wing& changed) {
        return changed.walls[changed.openings.at(name).wall].map(way);
    };
    addElementChange(
        story, wing, name, AString::format("moved by %g and raised by %g", way.x, way.z).c_str(),
        [=](const House&, House::Wing* changed) {
            House::Opening& opening = changed->openings.at(name);
            const XYZ shift = getWay(*changed);
            // The position changes only in plan. The height is kept in the sill, which takes way.z
            // below.
            opening.at += XYZ(shift.x, shift.y, 0);
            opening.sill += way.z;
            // Windows and holes must stay more than 0.2 above the floor, or the change returns
            // false. Doors start with a sill of 0 and aren't raised by addOpeningChange, so they
            // pass.
            return opening.sill > (opening.kind == House::Door ? -1 : 0.2);
        },
        [=](Site& site, const Element& opening, const House::Wing& before) {
            return transformElements(site.doc.get(), {opening.getId()}, Trf::translation(getWay(before)));
        });
}

// The parameter is looked up through the type but set on the element. Passing an insert changes
// that one alone, as for heights, while addInsertWidth passes the type itself as both.
Err setLength(Element* element, const ElementType* type, const char* param, double value) {
    const DoubleParameterValue length(value);
    return element->setParameterValue(Drawing(element->getDocument()).findParameter(type, param), &length);
}

void addInsertHeight(BuildingStory* story, const std::string& wing, const std::string& name, double height) {
    addElementChange(
        story, wing, name, AString::format("is %g high", height).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->openings.at(name).height = height;
            return true;
        },
        [=](Site& site, Element& insert, const House::Wing& before) {
            const House::Opening& opening = before.openings.at(name);
            return setLength(&insert, findInsertType(site, opening.kind, opening.type), "Height", height);
        });
}

void addInsertType(BuildingStory* story, const std::string& wing, const std::string& name, int type) {
    addElementChange(
        story, wing, name, "gets type " + nameOfInsertType(type),
        [=](const House& house, House::Wing* changed) {
            House::Opening& opening = changed->openings.at(name);
            opening.type = type;
            // The width belongs to the type, so it has to follow it, whereas the height stays with
            // the opening. Holes have no type here and mustn't get this change.
            opening.width = house.insertWidths[opening.kind][type];
            return true;
        },
        [=](Site& site, Element& insert, const House::Wing& before) {
            return Drawing::changeType(&insert, findInsertType(site, before.openings.at(name).kind, type)->getId());
        });
}

void addOtherHost(BuildingStory* story, const std::string& wing, const std::string& name, int wall, double share) {
    // A share of 0.3 on a wall from 0 to 40 gives 12. Walls don't change here, so both callbacks
    // find the same place.
    const auto getPlace = [=](const House::Wing& changed) {
        const House::Wall& host = changed.walls[wall];
        return host.ends[0] + share * (host.ends[1] - host.ends[0]);
    };
    addElementChange(
        story, wing, name, AString::format("moved to wall %d, at %g of its length", wall, share).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->openings.at(name).wall = wall;
            changed->openings.at(name).at = getPlace(*changed);
            return true;
        },
        [=](Site& site, Element& insert, const House::Wing& before) {
            const VWall* host = getWall(site, wing, wall);
            double param = 0;
            // The new host is given with a parameter on its curve and not with a point, so the
            // place is projected onto the curve first.
            if (!host || host->getCurve()->closestPoint(getPlace(before), nullptr, &param))
                return Err_NotFound;
            static_cast<FamilyInstance&>(insert).changeHost(host->getId(), param);
            return Err_Success;
        });
}

void addInsertWidth(BuildingStory* story, House::Insert kind, int type, double width) {
    addChange(
        story,
        AString::format("%s %ss are %g wide", nameOfInsertType(type).c_str(), kind == House::Door ? "door" : "window",
                        width)
            .c_str(),
        [=](House* house) {
            // The table is updated along with the openings, because addInsertType takes widths
            // from it later. The loops reach every wing, as the document changes the shared type.
            house->insertWidths[kind][type] = width;
            for (auto& [wingName, wing] : house->wings)
                for (auto& [name, opening] : wing.openings)
                    if (opening.kind == kind && opening.type == type)
                        opening.width = width;
            return true;
        },
        [=](Site& site, const House&) {
            ElementType* changed = findInsertType(site, kind, type);
            return setLength(changed, changed, "Width", width);
        });
}

}  // namespace

void addOpenings(BuildingStory* story, Dice* dice) {
    House::Wing& wing = story->start.wings[kFirstWing];
    // The order must match the values of House::Insert, which index this array.
    constexpr const char* kNames[] = {"door", "window", "hole"};
    for (int i = 0; i < 4; ++i) {
        House::Opening opening;
        opening.kind = static_cast<House::Insert>(dice->roll(3));
        opening.wall = dice->roll(static_cast<int>(wing.walls.size()));
        const House::Wall& wall = wing.walls[opening.wall];
        // The centre lies at 0.1 to 0.9 of the wall's length, so it is never at an end.
        opening.at = wall.ends[0] + 0.1 * (1 + dice->roll(9)) * (wall.ends[1] - wall.ends[0]);
        opening.type = dice->roll(2);
        opening.width =
            opening.kind == House::Hole ? 1 + dice->roll(4) : story->start.insertWidths[opening.kind][opening.type];
        opening.height = opening.kind == House::Door ? kDoorHeight : kWindowHeight;
        opening.sill = opening.kind == House::Door ? 0 : kWindowSill;
        const std::string name = kNames[opening.kind] + (" " + std::to_string(i));
        wing.openings[name] = opening;
        // The opening is already in the wing, because the check looks at the wing as a whole, and
        // is taken out again if the walls don't pass. Its number is then skipped, so fewer than
        // four may remain. An opening whose wall the wing lacks isn't checked.
        if (wing.hasWall(opening.wall) && !areWallsSound(story->start, wing)) {
            wing.openings.erase(name);
            continue;
        }
        // The piece of the host wall is passed along, since both drawing and expecting the opening
        // build on that wall.
        addElement(
            story, name, {findPieceOfWall(opening.wall, wing)}, !wing.hasWall(opening.wall) || dice->roll(5) == 0,
            [=](Site& site, const House& house, const std::string& wingName) {
                return drawOpening(site, house, wingName, name);
            },
            [=](const House& house, const House::Wing& changed, const std::string& wingName, Findings* expected) {
                expectOpening(house, changed, wingName, name, expected);
            });
    }
}

void addOpeningChange(BuildingStory* story, Dice* dice, const std::string& wing) {
    const auto& openings = story->start.wings[kFirstWing].openings;
    if (openings.empty())
        return;
    const auto& [name, opening] = *std::next(openings.begin(), dice->roll(static_cast<int>(openings.size())));
    // Holes can only be moved. For doors and windows, 0, 1, 2 and 6 select the special changes,
    // and the other four of the eight values also mean a move.
    const int type = dice->roll(2), change = opening.kind == House::Hole ? 3 : dice->roll(8);
    const bool isDoor = opening.kind == House::Door;
    // Widths range from 2 to 5. The rolled type needn't be that of the chosen opening, so this may
    // widen other inserts of its kind.
    if (change == 0)
        addInsertWidth(story, opening.kind, type, 2 + 0.25 * dice->roll(13));
    else if (change == 1)
        addInsertType(story, wing, name, type);
    else if (change == 6)
        addOtherHost(story, wing, name, dice->roll(static_cast<int>(story->start.wings[kFirstWing].walls.size())),
                     0.1 * (1 + dice->roll(9)));
    else if (change == 2)
        addInsertHeight(story, wing, name, (isDoor ? 6 : 3) + 0.25 * dice->roll(7));
    else
        addOpeningMove(story, wing, name, {0.5 * dice->roll(13) - 3, 0, isDoor ? 0 : 0.25 * dice->roll(9) - 1});
}
