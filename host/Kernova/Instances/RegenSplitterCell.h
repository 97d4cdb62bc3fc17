// Hands changes of an element on to what splits its regeneration from that of its host. Nothing does here, so what is
// registered has no effect.
#pragma once

#include "Ostrel/ElementId.h"

class Element;

struct RegenSplitterCell {
    static void addPropagationToSplitter(bool (*)(const Element*), int /*atomType*/, ElementId /*paramId*/) {}
};
