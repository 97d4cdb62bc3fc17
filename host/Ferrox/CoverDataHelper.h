// The concrete cover of structural elements. There is no reinforcement here, so nothing needs any.
#pragma once

class ADocument;
class Element;

struct CoverDataHelper {
    static void addCoverData(ADocument*, Element*) {}
};
