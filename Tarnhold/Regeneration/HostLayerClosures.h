// The sample walls in a family, which represent the hosts of its instances.
#pragma once

class Face;
class FamSymProxy;
class FamSymRegenArgs;
class Family;
class GCurve;

// Flips the sample walls, for a type whose host has its exterior on the other side.
void flipDummyHosts(Family* family);

// Finds the outlines where the layers of the sample walls wrap round an opening in plan. The type's references to the
// layers are derived from them.
void computeHostLayerClosures(const Family& family, const FamSymProxy& proxy, FamSymRegenArgs* args);

// Marks the edges of a cut layer that are at the ends of its wall.
void tagWallEnds(Face* layer, const GCurve& wallCurve);
// Adds the outlines of a straight wall's core between these edges.
void addCoreOutlines(const Face& core, const GCurve& wallCurve, bool isFlipped, FamSymRegenArgs* args);
