// A function that runs before any document is read, to empty what code gathered from the document read before.
#pragma once

#include "Ostrel/Registered.h"

class RegisterPreDocLoadCallback : public Registered<RegisterPreDocLoadCallback> {
public:
    using Callback = void (*)();
    explicit RegisterPreDocLoadCallback(Callback callback) : m_callback(callback) {}

    static void callAll();

private:
    Callback m_callback;
};
