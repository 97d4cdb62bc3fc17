/*
 * Registers observers under keys that count up from 1 and aren't reused, so the sorted map calls
 * them in order of registration.
 */
#include "TovelDB/Project/TovelApplication.h"

#include "TovelDB/Project/TovelAPIEventArgs.h"

TovelApplication* TovelApplication::getApplication_() {
    static TovelApplication s_application;
    return &s_application;
}

int TovelApplication::addObserver(Observer observer) {
    m_observers[++m_lastKey] = std::move(observer);
    return m_lastKey;
}

void TovelAPIEventArgs::raise_(AObject* raisingObject) {
    m_raisingObject = raisingObject;
    // Observers added or removed during this round only affect the next event.
    const auto observers = TovelApplication::getApplication_()->m_observers;  // a copy: one may remove itself
    for (const auto& [key, observer] : observers)
        observer(*this);
}
