// What random trials repeat in groups and rows: furniture, walls with windows and signs, beams, pipes and others. A
// formula gives the corners of each item from its place in the room and a few values.
//
// The building has two wings, half a storey apart. Rooms may be in either of them, with items on both floors.
#pragma once

#include "Findings.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Dice;
class Element;
struct Site;

struct RoomItem {
    // The last two are a row of desks, and a group of them within that of the room.
    enum Kind { Desk, Wall, Window, Sign, Slab, Beam, Pipe, Post, Roof, Series, Pair } kind = Desk;
    int type = 0;        // of three, or of two for windows
    double value = 0;    // a size or height that can differ from item to item
    Trf place;           // in its room; x runs along walls, beams and pipes, y points out of walls, and z out of signs
    std::string wall;    // the one that contains or carries it; may be empty
    double length = 10;  // of walls, slabs, beams and pipes
    bool isNested = false;  // alone in a group within that of the room, unlike its wall
    int step = 0;           // 1 if it belongs to the next level, half a storey above the room's own

    XYZ getMiddle() const;
    bool isLike(const RoomItem& other) const;  // except for its wall
};

// A room and its copies contain the same items, but each is in its own place.
struct Room {
    Trf way;  // within its storey
    int level = 0;
    std::map<std::string, RoomItem> items;

    Trf getPlace(const std::vector<double>& levels, int step = 0) const;  // in the building
    std::vector<std::string> listInserts(const std::string& wall) const;
    bool isInWall(const std::string& name) const;            // far enough from its ends and from other inserts
    bool isOnWall(const std::string& sign) const;            // on its face, or on top of a slab
    void moveItem(const std::string& name, const Trf& trf);  // with its inserts
    void eraseItem(const std::string& name);                 // with its windows; signs stay
    void setType(const std::string& name, int type);
    void setHeight(const std::string& name, double value);  // of a wall or slab
    // New components aren't mirrored, even in a mirrored room.
    RoomItem withDrawnPlace(RoomItem item) const;
    // The solids of each item.
    Findings expect(const std::vector<double>& levels) const;
};

// The families and types of all items, levels and three phases. They are drawn once for all trials.
void prepareRooms();
void openRooms(Site& site, const std::vector<double>& levels);

constexpr int kNumLevels = 10, kLevelsPerStorey = 2;
constexpr double kHalfStorey = 10;
double rollLevel(Dice* dice, int level);  // its height
std::vector<double> rollLevels(Dice* dice, bool areStoreysEqual);

// An item of the room, near this point of the room or in the wall.
RoomItem rollItem(Dice* dice, RoomItem::Kind kind, const XYZ& at, int step = 0);
void putInWall(const Room& room, const std::string& wall, double along, RoomItem* item);
double rollValue(Dice* dice, RoomItem::Kind kind);

// Draws an item where `withDrawnPlace` says. `wall` is null for items that aren't in one.
Element* drawItem(Site& site, const Room& room, const std::vector<double>& levels, const RoomItem& item,
                  const Element* wall);
Err setValueOf(Element* element, RoomItem::Kind kind, double value);
Err setTypeOf(const Site& site, Element* element, RoomItem::Kind kind, int type);

// The element and everything that it consists of, such as the desks of a row.
std::vector<ElementId> listParts(const Element& element);
// Whether the element is one of these, and its solids. Pipes are shown as lines, so their ends stand for them.
bool isRoomItem(const Element& element);
std::vector<Corners> findItemSolids(const Element& element);
