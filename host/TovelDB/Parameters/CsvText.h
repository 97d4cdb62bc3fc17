// Reads comma-separated text. Quoted cells may contain commas, line breaks and doubled quotes; empty lines are skipped.
// Semicolons or tabs can separate the cells, too; numbers may then have decimal commas. Text that is neither UTF-8 nor
// UTF-16 is read as Windows-1252.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"

Arr<Arr<AString>> readCsv(std::string_view text, char* separator);
// Converts a number such as 900,5 or 60,5 cm, unless commas separate the cells.
AString withDecimalPoint(const AString& number, char separator);
