// Rooms that stand in others, such as a cabin in a hall: what is in them is not in the outer one, and its area is
// without them and their walls.
#pragma once

class ADocument;
class DBView;
class RoomElem;

bool standsWithin(const RoomElem& room, const RoomElem& outer);
// As a view shows the building, or as it is in the end.
double getAreaWithoutRooms(const RoomElem& room, const DBView* view = nullptr);
// What shows the area of those around rooms that were changed follows it.
void touchRoomsAroundChanged(ADocument* doc);
