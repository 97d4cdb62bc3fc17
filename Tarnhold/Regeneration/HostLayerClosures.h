// The walls that stand in a family for the hosts of its instances.
#pragma once

class Face;
class FamSymProxy;
class FamSymRegenArgs;
class Family;
class GCurve;

// Turns such walls round, for a type whose host has its exterior on the other side.
void flipDummyHosts(Family* family);

// Finds where the layers of such walls go round an opening in a plan. The type's references to the layers are made of
// these outlines.
void computeHostLayerClosures(const Family& family, const FamSymProxy& proxy, FamSymRegenArgs* args);

// Marks the edges of a cut layer that lie at the ends of its wall.
void tagWallEnds(Face* layer, const GCurve& wallCurve);
// Adds what bounds the cut core of a straight wall between such edges.
void addCoreOutlines(const Face& core, const GCurve& wallCurve, bool isFlipped, FamSymRegenArgs* args);
