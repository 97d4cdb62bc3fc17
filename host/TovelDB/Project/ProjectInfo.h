// The element that holds a project's name, number and address. Projects have none here.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

struct ProjectInfo {
    static ElementId getProjectInfoId(const ADocument*) { return ElementId(); }
};
