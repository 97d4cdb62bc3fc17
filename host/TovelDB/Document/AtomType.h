// The numbers of the regeneration atoms, each standing for one aspect of an element. AtomTypes.inc lists them with
// their meaning.
#pragma once

struct AtomType {
    enum Enum : int {
#define ATOM(name, number) name = number,
#include "TovelDB/Document/AtomTypes.inc"
#undef ATOM
    };
    // The name of a number, or all names if several element classes share it; null if it is unused.
    static const char* getName(int number);
};
