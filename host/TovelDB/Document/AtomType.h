// The numbers of the regeneration atoms: what a change of one aspect of an element is called. AtomTypes.inc lists them
// with their meaning.
#pragma once

struct AtomType {
    enum Enum : int {
#define ATOM(name, number) name = number,
#include "TovelDB/Document/AtomTypes.inc"
#undef ATOM
    };
    // The name behind a number, or the names when several kinds of element share it; null for a number without one.
    static const char* getName(int number);
};
