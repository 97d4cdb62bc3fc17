// Names elements whose pointers are used again after a regeneration. Elements keep their addresses, so there is nothing to
// put right; whoever expects that an element may go asks the document for it again.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

class ElementPtrSaver {
public:
    explicit ElementPtrSaver(const ADocument*) {}
    ~ElementPtrSaver() {}
    template <class T>
    void push(T*&, ElementId) {}
};
