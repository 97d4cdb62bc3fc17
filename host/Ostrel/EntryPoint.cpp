#include "Ostrel/EntryPoint.h"

FunctionId EntryPoint::at(int line) const { return FunctionId(m_file, line, m_signature); }

void EntryPoint::throwUnnamed(int line, const char* name, const char* enumeration) const {
    throw ArgumentOutOfRangeException(at(line), name, AString::format("Please refer to %s.", enumeration));
}

void EntryPoint::throwIfForeign(const ApplicationException& exception) const {
    if (!exception.getFunctionId().isImplementationOf(m_signature))
        throw InternalException(exception.getFunctionId());
}
