// Rooms inside other rooms, such as a cabin in a hall: their content doesn't count as being in the outer room, whose
// area excludes them, their walls, and columns.
#pragma once

class ADocument;
class DBView;
class RoomElem;

bool standsWithin(const RoomElem& room, const RoomElem& outer);
// For a view, or for the final state of the building.
double getFreeArea(const RoomElem& room, const DBView* view = nullptr);
// Touches everything that displays the area of rooms around changed rooms and columns.
void touchRoomsAroundChanged(ADocument* doc);
