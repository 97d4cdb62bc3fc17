// An architects' column that stands out of a wall is joined to it, so that the layers of the wall go round it.
#pragma once

class Element;

// For a column or wall that is new or comes to stand elsewhere: once it has its solid there, it is joined to what it
// meets, and leaves what it does not meet any more. A column that somebody took apart from its wall stays alone.
void joinColumnsAndWallsLater(const Element* changed);
