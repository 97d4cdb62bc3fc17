// Changes a member of an object for the duration of a scope. If the object is destroyed in the meantime, nothing is
// restored.
#pragma once

#include <utility>

#include "Ostrel/WeakPointer.h"

template <class T, class V>
class TemporaryValueSetter2 {
public:
    TemporaryValueSetter2(T* object, V T::*member, V value)
        : m_object(object), m_member(member), m_previous(std::exchange(object->*member, value)) {}
    ~TemporaryValueSetter2() {
        if (T* object = m_object.get())
            object->*m_member = m_previous;
    }
    TemporaryValueSetter2(const TemporaryValueSetter2&) = delete;
    TemporaryValueSetter2& operator=(const TemporaryValueSetter2&) = delete;

private:
    WeakPointer<T> m_object;
    V T::*m_member;
    V m_previous;
};
