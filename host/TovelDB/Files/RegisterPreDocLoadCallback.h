// Registers a function that runs before any document is read, to clear caches of the previous one.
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
