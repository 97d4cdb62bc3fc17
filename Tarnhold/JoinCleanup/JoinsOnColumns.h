// Ends that rest on one column or foundation meet there, though no curve joins them.
#pragma once

#include "JoinCleanup/JoinRecords.h"

class Family;
class FamilyInstance;

// What carries an end; null: no column or foundation does. With an invalid end there is none.
const FamilyInstance* getColumnAtEnd(const Element* element, int end);
// How far an end of framing of this family may reach out of a column and still end in it.
double getLengthRoundoffTolerance(const Family* family);
