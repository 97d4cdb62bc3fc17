// An insert cuts its host, and what stands there as one with it: the other leaf of a cavity wall, a wall that is set
// into the first, the floor that goes on beside it. These are its extra hosts.
#pragma once

class ADocument;
class FamilyInstance;

// To be called when a host has been regenerated. Hosts are added and dropped after the regeneration, since their solids
// must be made again; a warning says so.
void adjustExtraHosts(ADocument* doc, FamilyInstance* instance);
