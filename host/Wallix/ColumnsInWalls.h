// Joins architectural columns to the walls from which they protrude, so that the layers of the wall wrap round them.
#pragma once

class Element;

// Call this for a new or moved column or wall. Once its solid has been created there, it is joined to the columns or
// walls that it meets and unjoined from all others. Columns that the user has separated from their wall are ignored.
void joinColumnsAndWallsLater(const Element* changed);
