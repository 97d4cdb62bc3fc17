// Incorrect use of the containers throws an exception instead of accessing invalid memory.
#define A_SOURCE "Ostrel\\Containers"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementIdSetWrapperClass.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/IntSetWrapper.h"
#include "Ostrel/Owner.h"

#include "Ostrel/ADDTable.h"

void throwIndexOutOfRange(int index, int size) {
    throw InternalException(A_FUNCTION_ID, AString::format("index %d of %d", index, size));
}

void throwDualOwnership() { throw DualOwnership(A_FUNCTION_ID); }

A_CLASS_DEF(IntSetWrapper, AObject, A_CREATE)
A_FIELDS(IntSetWrapper, 1, A_F(m_set))

A_CLASS_DEF(ElementIdSetWrapperClass, AObject, A_CREATE)
A_FIELDS(ElementIdSetWrapperClass, 1, A_F(m_set))
