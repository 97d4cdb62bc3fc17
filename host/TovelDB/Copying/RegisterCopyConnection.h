// A function that connects copies to what their originals are connected to, and what was not copied: a branch that is
// repeated along its pipe ends on that, too. It is called when a copy is in the document, but not yet at its place.
#pragma once

#include "Ostrel/Registered.h"

class Element;

class RegisterCopyConnection : public Registered<RegisterCopyConnection> {
public:
    // The copy was made like the original before, which is null when the copy is new.
    using Connect = void (*)(const Element* before, const Element& original, const Element& copy);
    explicit RegisterCopyConnection(Connect connect) : m_connect(connect) {}

    static void callAll(const Element* before, const Element& original, const Element& copy) {
        for (const RegisterCopyConnection* one : getAll())
            one->m_connect(before, original, copy);
    }

private:
    Connect m_connect;
};
