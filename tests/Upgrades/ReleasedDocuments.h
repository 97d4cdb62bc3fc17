// The documents in tests/Upgrades/released: programs of earlier releases drew and saved them with this code, and gzip
// packed them. Their folders are named after the day and hour of the release.
#pragma once

#include <string>

// Saves "Rack", a family, and "Flats", "Hall", "Signs" and "Storeys", four buildings. Lengths are in feet.
void drawReleasedDocuments(const std::string& folder);
