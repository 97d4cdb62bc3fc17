// Ends on the same column or foundation, which meet there without their curves being joined.
#pragma once

#include "JoinCleanup/JoinRecords.h"

class Family;
class FamilyInstance;

// The column or foundation that supports an end; null if there is none, or if the end is invalid.
const FamilyInstance* getColumnAtEnd(const Element* element, int end);
// How far an end of this framing family may extend beyond a column and still count as ending in it.
double getLengthRoundoffTolerance(const Family* family);
