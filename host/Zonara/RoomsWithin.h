// Rooms that stand in others, such as a cabin in a hall: what is in them is not in the outer one, and its area is
// without them and their walls. It is without columns, too.
#pragma once

class ADocument;
class DBView;
class RoomElem;

bool standsWithin(const RoomElem& room, const RoomElem& outer);
// As a view shows the building, or as it is in the end.
double getFreeArea(const RoomElem& room, const DBView* view = nullptr);
// What shows the area of those around rooms and columns that were changed follows it.
void touchRoomsAroundChanged(ADocument* doc);
