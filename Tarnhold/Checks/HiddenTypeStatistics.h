// How many hidden types each type has, how many of them are equal, and which nobody uses. A report for developers,
// which changes nothing.
#pragma once

class ADocument;

void dumpFamSymStats(ADocument* doc);
