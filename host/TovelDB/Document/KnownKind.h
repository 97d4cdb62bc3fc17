// Defines classes that only need to be recognised. The header listing them is included once with
// A_REGISTERS_KNOWN_KINDS defined, by the source file that registers them.
#pragma once

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/Element.h"

#ifdef A_REGISTERS_KNOWN_KINDS
#define A_REGISTER_KNOWN_KIND_(X, Base) A_CLASS_DEF(X, Base, A_KIND_ONLY)
#else
#define A_REGISTER_KNOWN_KIND_(X, Base)
#endif

#define A_KNOWN_KIND(X, Base) \
    class X : public Base {   \
        A_CLASS(X)            \
    protected:                \
        using Base::Base;     \
    };                        \
    A_REGISTER_KNOWN_KIND_(X, Base)
