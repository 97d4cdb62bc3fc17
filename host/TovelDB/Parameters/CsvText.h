// Reads comma-separated text. Quoted cells may contain commas, line breaks and doubled quotes; empty lines are skipped.
// If the first line has no comma, semicolons or tabs can separate the cells; numbers may then have decimal commas. Text
// that is neither UTF-8 nor UTF-16 is read as Windows-1252.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"

Arr<Arr<AString>> readCsv(std::string_view text);
