// Reads comma-separated text. Quoted cells may contain commas, line breaks and doubled quotes; empty lines are skipped.
// If the first line has no comma, semicolons or tabs can separate the cells. With semicolons, numbers may have decimal
// commas. Text that isn't valid UTF-8 is read as Windows-1252.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"

Arr<Arr<AString>> readCsv(std::string_view text);
