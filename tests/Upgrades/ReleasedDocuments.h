// The documents in tests/Upgrades/released: programs of earlier releases drew and saved them with this code, and gzip
// packed them.
#pragma once

#include <string>

// Saves "Rack", a family, and "Flats", a building. Lengths are in feet.
void drawReleasedDocuments(const std::string& folder);
