// Adds a phase after the existing ones.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/AllProjectPhases.h"

inline ElementId addPhase(ADocument* doc, const char* name = "Phase") {
    const ElementId id = doc->addElement(new ProjectPhase(doc, name));
    AllProjectPhases::getOrCreate(doc)->appendPhase(id);
    return id;
}
