// Tables as comma-separated text. A cell in quotes may hold commas, line ends and doubled quotes; empty lines are left
// out. Without a comma in the first line, semicolons part the cells, and numbers may have a decimal comma.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"

Arr<Arr<AString>> readCsv(std::string_view text);
