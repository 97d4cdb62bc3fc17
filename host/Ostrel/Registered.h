// For what many sources contribute to, each with a static object of its own: the class that derives from this one knows
// all of its objects, in the order in which they were made. Those of a module go when it is unloaded.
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
        static auto* objects = new std::vector<const T*>;  // modules may leave after all other static objects
        return *objects;
    }
};
