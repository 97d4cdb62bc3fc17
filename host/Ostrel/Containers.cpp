// Misuse of the containers ends in an exception, never in foreign memory.
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"

#include <stdexcept>
#include <string>

void throwIndexOutOfRange(int index, int size) {
    throw std::out_of_range("index " + std::to_string(index) + " of " + std::to_string(size));
}

void throwDualOwnership() { throw std::logic_error("an object would get two owners"); }
