// The concrete cover of structural elements. Bars keep their distance from the faces by themselves, and
// nothing stores any.
#pragma once

class ADocument;
class Element;

struct CoverDataHelper {
    static void addCoverData(ADocument*, Element*) {}
};
