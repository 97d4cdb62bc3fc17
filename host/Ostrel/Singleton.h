// Objects that exist once per module and are destroyed when the module is unloaded:
//
//     A_SINGLETON(FamilyNameRule, s_moduleStatics)      // FamilyNameRule.cpp: defines FamilyNameRule&
//     getFamilyNameRule()
//
// The object is created on first use. Each module has its own list of singletons, which are destroyed before its code
// is unloaded.
#pragma once

#include <vector>

class DllRoots;

class Singleton {
public:
    virtual ~Singleton() = default;
    virtual void _registerSingleton(DllRoots* roots);
    virtual void _establishIdentity() {}
    // Called before the destructor. From then on, requesting the singleton creates a new one.
    virtual void _breakIdentity() {}

    // Destroys the latest first, including any created in the meantime.
    static void _nukeAllFromOneDll(DllRoots* roots);
};

// The singletons of one module, in order of creation.
class DllRoots {
    friend class Singleton;
    std::vector<Singleton*> m_singletons;
};

// Wraps an object whose class isn't derived from Singleton.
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
