// Objects of which a module has exactly one, destroyed when the module is unloaded:
//
//     A_SINGLETON(FamilyNameRule, s_moduleStatics)      // FamilyNameRule.cpp: defines FamilyNameRule&
//     getFamilyNameRule()
//
// The object is made on first use. Modules register theirs with their own roots, so each is gone before its code is.
#pragma once

#include <vector>

class DllRoots;

class Singleton {
public:
    virtual ~Singleton() = default;
    virtual void _registerSingleton(DllRoots* roots);
    virtual void _establishIdentity() {}
    // Runs before the destructor: whoever asks for the singleton from now on gets a new one.
    virtual void _breakIdentity() {}

    // The latest first, including any made meanwhile.
    static void _nukeAllFromOneDll(DllRoots* roots);
};

// The singletons of one module, in the order of their making.
class DllRoots {
    friend class Singleton;
    std::vector<Singleton*> m_singletons;
};

// Holds an object of a class that knows nothing of singletons.
class DllBasedSingleton : public Singleton {};

#define A_SINGLETON(X, moduleStatics)                                                                    \
    namespace {                                                                                          \
    class accessedBy_get##X final : public DllBasedSingleton {                                           \
    public:                                                                                              \
        static accessedBy_get##X* singleton() { return s_singleton ? s_singleton : singletonfactory(); } \
        static accessedBy_get##X* singletonfactory() {                                                   \
            s_singleton = new accessedBy_get##X;                                                         \
            s_singleton->_registerSingleton(moduleStatics.getRoots());                                   \
            return s_singleton;                                                                          \
        }                                                                                                \
        void _breakIdentity() override { s_singleton = nullptr; }                                        \
        X& embedded() { return m_embedded; }                                                             \
                                                                                                         \
    private:                                                                                             \
        static inline constinit accessedBy_get##X* s_singleton = nullptr;                                \
        X m_embedded;                                                                                    \
    };                                                                                                   \
    }                                                                                                    \
    X& get##X() { return accessedBy_get##X::singleton()->embedded(); }
