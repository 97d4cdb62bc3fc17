// The base of all classes with run-time type information.
//
// A class is declared with A_CLASS and defined in one source file:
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
    // Called after the stored fields were replaced by reading, copying, undo or redo; inner objects first. Override
    // this to drop cached values and to repair damaged data.
    virtual void fieldsReplaced_() {}

    // The document that contains the object, for pointers in its parts that refer to the document.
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

// Returns the object as a T, or null if it isn't one. Null for null.
template <class T, class Object>
auto asKindOf(Object* object) -> decltype(static_cast<T*>(object)) {
    return object && object->isKindOf(T::s_GetARunTimeClass()) ? static_cast<T*>(object) : nullptr;
}
template <class T, class Object>
auto asKindOf(const Object* object) -> decltype(static_cast<const T*>(object)) {
    return object && object->isKindOf(T::s_GetARunTimeClass()) ? static_cast<const T*>(object) : nullptr;
}

// Must come first in every class derived from AObject. Members after it are private.
#define A_CLASS(X)      \
    A_CLASS_STATICS_(X) \
    [[maybe_unused]] const ARuntimeClass* getRuntimeClass_() const override;

// The same for value classes without that base that are stored in other objects.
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
