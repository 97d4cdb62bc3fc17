// Permission to change part of an element. Operations that take it must call preTouchElement before their first change.
#pragma once

#include "Ostrel/Owner.h"

class Element;

void preTouchForWriteAccess(Element* element);

template <class T>
class WriteAccess {
public:
    WriteAccess(Element* element, T* object) : m_element(element), m_object(object) {}
    WriteAccess(Element* element, const Owner<T>& object) : WriteAccess(element, object.get()) {}

    void preTouchElement() const { preTouchForWriteAccess(m_element); }
    Element* getElement() const { return m_element; }
    T* get() const { return m_object; }
    T* operator->() const { return m_object; }

private:
    Element* m_element;
    T* m_object;
};
