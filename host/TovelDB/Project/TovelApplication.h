// The running application, where observers of document events are registered.
#pragma once

#include "Ostrel/AObject.h"

#include <functional>
#include <map>

class TovelAPIEventArgs;

class TovelApplication : public AObject {
public:
    using Observer = std::function<void(TovelAPIEventArgs&)>;

    static TovelApplication* getApplication_();

    int addObserver(Observer observer);  // returns the key for removeObserver
    void removeObserver(int key) { m_observers.erase(key); }

private:
    friend class TovelAPIEventArgs;
    std::map<int, Observer> m_observers;  // in order of registration
    int m_lastKey = 0;
};
