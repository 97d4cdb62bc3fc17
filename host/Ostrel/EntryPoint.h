// The frame of a public operation. It checks the arguments in a fixed order and then calls the implementation, which
// has the same name with an underscore appended:
//
//     double GeomPositioningCell::getCutback(int idx) const {
//         static constexpr EntryPoint ep{"gensrc\\GeomPositioningCell.gen",
//                                        "double __cdecl GeomPositioningCell::getCutback(int) const"};
//         ep.check<ArgumentException>(210, isValidEndIndex_(idx), "idx", "idx must be 0 or 1");
//         return getCutback_(idx);
//     }
//
// Order: required pointers (notNull), enumeration values (named), conditions (check), each group in order of
// declaration; then output containers are cleared; then the implementation is called. If all checks pass, nothing is
// allocated.
#pragma once

#include <utility>

#include "Ostrel/EnumNames.h"
#include "Ostrel/Exceptions.h"

class EntryPoint {
public:
    // Both texts must be constants. The line numbers of the checks below are arbitrary, but increase in the order of
    // the checks.
    constexpr EntryPoint(const char* file, const char* signature) : m_file(file), m_signature(signature) {}

    template <class Pointer>
    void notNull(int line, const Pointer& pointer, const char* name) const {
        if (!pointer)
            throw ArgumentNullException(at(line), name);
    }
    template <class E>
    void named(int line, E value, const char* name) const {
        if (!Enum::getNameAsConstChar<E>(value))
            throwUnnamed(line, name, Enum::getScopeName<E>());
    }
    template <class Exception>
    void check(int line, bool holds, const char* name, const char* text) const {
        if (!holds)
            throw Exception(at(line), name, text);
    }
    // For InvalidOperationException, which doesn't refer to an argument.
    template <class Exception>
    void check(int line, bool holds, const char* text) const {
        if (!holds)
            throw Exception(at(line), text);
    }

    // Calls the implementation. Its own argument exceptions reach the caller unchanged; those of functions that it
    // calls are converted into an InternalException that names them.
    template <class Call>
    decltype(auto) translate(Call&& call) const {
        try {
            return std::forward<Call>(call)();
        } catch (const ArgumentException& exception) {
            throwIfForeign(exception);
            throw;
        } catch (const InvalidOperationException& exception) {
            if (!exception.passesEntryPoints())
                throwIfForeign(exception);
            throw;
        }
    }

    FunctionId at(int line) const;

private:
    [[noreturn]] void throwUnnamed(int line, const char* name, const char* enumeration) const;
    void throwIfForeign(const ApplicationException& exception) const;

    const char* m_file;
    const char* m_signature;
};
