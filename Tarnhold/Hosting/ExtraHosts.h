// An insert also cuts elements that form a single construction with its host: the other leaf of a cavity wall, a wall
// embedded in the host, the floor that continues next to it. These are its extra hosts.
#pragma once

class ADocument;
class FamilyInstance;

// Call this when a host has been regenerated. Hosts are added and removed after the regeneration, with a warning,
// because their solids must be rebuilt.
void adjustExtraHosts(ADocument* doc, FamilyInstance* instance);
