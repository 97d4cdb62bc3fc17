// The concrete cover of structural elements. No cover is stored, because bars keep their distance from the faces
// anyway.
#pragma once

class ADocument;
class Element;

struct CoverDataHelper {
    static void addCoverData(ADocument*, Element*) {}
};
