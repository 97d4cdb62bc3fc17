// The base of classes whose static objects register themselves from many source files. The derived class lists all its
// objects in order of construction. Those of a module are removed when it is unloaded.
//
//     class LoadRepair : public Registered<LoadRepair> { ... };
//     for (const LoadRepair* repair : LoadRepair::getAll())
#pragma once

#include <vector>

template <class T>
class Registered {
public:
    Registered(const Registered&) = delete;
    Registered& operator=(const Registered&) = delete;
    static const std::vector<const T*>& getAll() { return all(); }

protected:
    Registered() { all().push_back(static_cast<const T*>(this)); }
    ~Registered() { std::erase(all(), static_cast<const T*>(this)); }

private:
    static std::vector<const T*>& all() {
        static auto* objects = new std::vector<const T*>;  // modules may be unloaded after all statics are destroyed
        return *objects;
    }
};
