// Counts the slaves of each master, and how many of them are duplicates or unused. This is a read-only report for
// developers.
#pragma once

class ADocument;

void dumpFamSymStats(ADocument* doc);
