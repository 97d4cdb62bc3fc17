// The concrete cover of structural elements. Bars lie where they are put, so nothing needs any.
#pragma once

class ADocument;
class Element;

struct CoverDataHelper {
    static void addCoverData(ADocument*, Element*) {}
};
