// The base of all classes that are known by name at run time.
//
// A class states that in its declaration, and once in a source file what it is:
//
//     class Door : public Insert { A_CLASS(Door) public: ... };     // Door.h
//     A_CLASS_DEF(Door, Insert, A_CREATE)                           // Door.cpp, see ARuntimeClass.h
//     A_FIELDS(Door, 1, A_F(m_width), A_F(m_hostId))                // Door.cpp, see ADDTable.h
#pragma once

class ADDTable;
class ADumpContext;
class ARuntimeClass;
class ARuntimeClassInit;

class AObject {
public:
    AObject() = default;
    AObject(const AObject&) = default;
    AObject& operator=(const AObject&) = default;
    virtual ~AObject() = default;
    virtual void dump(ADumpContext& out) const;

private:
    virtual const ARuntimeClass* getRuntimeClass_() const;

public:
    // Runs after the stored fields were replaced: by reading, copying, undo or redo, inner objects first. Here a class
    // drops what it has computed from its fields, and repairs what a damaged record broke.
    virtual void fieldsReplaced_() {}

    // The document that holds the object as a whole, for the pointers that its parts keep to it.
    virtual AObject* getDocumentObject_() const { return nullptr; }

    const ARuntimeClass* getRuntimeClass() const { return getRuntimeClass_(); }
    bool isKindOf(const ARuntimeClass* kind) const;
    const char* getClassName() const;  // for messages to developers
    const char* debugGetClassName() const { return getClassName(); }
    static const ARuntimeClass* s_GetARunTimeClass() { return &_runtimeClass; }

    using AClassSelf = AObject;

private:
    static const ARuntimeClass _runtimeClass;
    static const ARuntimeClassInit _init;
};

// The object as a T when it is one, else null; null for null.
template <class T, class Object>
auto asKindOf(Object* object) -> decltype(static_cast<T*>(object)) {
    return object && object->isKindOf(T::s_GetARunTimeClass()) ? static_cast<T*>(object) : nullptr;
}
template <class T, class Object>
auto asKindOf(const Object* object) -> decltype(static_cast<const T*>(object)) {
    return object && object->isKindOf(T::s_GetARunTimeClass()) ? static_cast<const T*>(object) : nullptr;
}

// First in a class that derives from AObject or one of its subclasses. What follows it is private.
#define A_CLASS(X)      \
    A_CLASS_STATICS_(X) \
    [[maybe_unused]] const ARuntimeClass* getRuntimeClass_() const override;

// First in a plain value class, without that base, that is stored inside others.
#define A_RECORD(X) A_CLASS_STATICS_(X)

#define A_CLASS_STATICS_(X)                                                     \
public:                                                                         \
    static const ARuntimeClass* s_GetARunTimeClass() { return &_runtimeClass; } \
    using AClassSelf = X;                                                       \
                                                                                \
protected:                                                                      \
    static const ARuntimeClass* getBaseClass();                                 \
                                                                                \
private:                                                                        \
    static const ARuntimeClass _runtimeClass;                                   \
    static const ARuntimeClassInit _init;                                       \
    static void* createObject();                                                \
    static void destroyObject(void* object);                                    \
    static const ADDTable* _DataDict_is_made_by_A_FIELDS();
