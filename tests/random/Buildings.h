// The pieces and changes of random buildings, by subject. Each function adds one construction with its formula.
//
// Elements are noted by the names of their wing and of themselves, such as "house/wall 3", so that the formulas apply
// to copies, too.
#pragma once

#include "House.h"
#include "RandomStory.h"

class VWall;

// Draws an element of a wing, as the building is now.
using DrawInWing = std::function<Element*(Site&, const House&, const std::string& wingName)>;

struct BuildingStory : RandomStory<House> {
    std::map<std::string, DrawInWing> elements;  // those that may also be drawn later, by name
};

constexpr const char* kFirstWing = "house";
std::string nameOf(const std::string& wing, const std::string& element);

// Adds a piece that `expect` describes for each wing.
using ExpectInWing =
    std::function<void(const House&, const House::Wing&, const std::string& wingName, Findings* expected)>;
void addPiece(BuildingStory* story, const std::string& name, const std::set<std::string>& needs,
              const std::function<void(Site&)>& draw, const ExpectInWing& expect);
// Adds a piece that is a single element. If `isLater`, only a change draws it.
void addElement(BuildingStory* story, const std::string& name, const std::set<std::string>& needs, bool isLater,
                const DrawInWing& draw, const ExpectInWing& expect);

// Adds a change of the building. `advance` returns false if it isn't possible.
void addChange(BuildingStory* story, const std::string& name, const std::function<bool(House*)>& advance,
               const std::function<Err(Site&, const House&)>& apply);
// Adds a change within a wing, which may be a copy that doesn't always exist. Wings of the same group change together.
void addChange(BuildingStory* story, const std::string& wing, const std::string& name,
               const std::function<bool(const House&, House::Wing*)>& advance,
               const std::function<Err(Site&, const House&, const House::Wing&)>& apply);

// The same for one element, which doesn't always exist either.
void addElementChange(BuildingStory* story, const std::string& wing, const std::string& element,
                      const std::string& name, const std::function<bool(const House&, House::Wing*)>& advance,
                      const std::function<Err(Site&, Element&, const House::Wing&)>& apply);

// Buildings_Walls.cpp
void addWalls(BuildingStory* story, Dice* dice);
void addWallChange(BuildingStory* story, Dice* dice, const std::string& wing);
VWall* getWall(const Site& site, const std::string& wing, int wall);
Err setThickness(Site& site, const std::string& type, double thickness);  // of walls, floors or roofs
bool areWallsSound(const House& house, const House::Wing& wing);
std::string findPieceOfWall(int wall, const House::Wing& wing);
// Buildings_Openings.cpp
void addOpenings(BuildingStory* story, Dice* dice);
void addOpeningChange(BuildingStory* story, Dice* dice, const std::string& wing);
// Buildings_Bows.cpp
void addBow(BuildingStory* story, Dice* dice);
void addBowChange(BuildingStory* story, Dice* dice, const std::string& wing);
bool isBowSound(const House& house, const House::Wing& wing);
// Buildings_Additions.cpp
void addAddition(BuildingStory* story, Dice* dice, const std::string& wing);
void addDeletion(BuildingStory* story, Dice* dice, const std::string& wing);
bool areRoomsSound(const House::Wing& wing);
// Buildings_Slabs.cpp
void addSlabs(BuildingStory* story, Dice* dice);
void addRooms(BuildingStory* story, Dice* dice);
void addSlabChange(BuildingStory* story, Dice* dice, const std::string& wing);
// Buildings_Columns.cpp
void addColumns(BuildingStory* story, Dice* dice);
// Columns that are cut by walls are only compared by their axis and volume.
std::vector<Corners> findColumn(const std::vector<Corners>& solids, const XYZ& at, double bottom, double top,
                                double volume);
void addColumnChange(BuildingStory* story, Dice* dice, const std::string& wing);
// Buildings_Schedules.cpp
void addSchedules(BuildingStory* story);
void lookAtSchedules(const Site& site, Findings* found);
// Buildings_Copies.cpp
// Notes the elements that other groups of the type have in place of those in this wing.
void noteTwins(Site& site, const House& house, const std::string& wing);
void addMotion(BuildingStory* story, Dice* dice, const std::string& wing);
void addCopy(BuildingStory* story, Dice* dice, const std::string& wing, const std::string& copyName);
void addStorey(BuildingStory* story, const std::string& wing, const std::string& copyName);
void addGroup(BuildingStory* story, Dice* dice, const std::string& wing, const std::string& copyName);
