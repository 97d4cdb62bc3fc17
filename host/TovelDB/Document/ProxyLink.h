// A link to an element that becomes null when the element is removed from its document, even if undo still holds it.
#pragma once

#include "Ostrel/WeakPointer.h"

class Element;

class ProxyLinkBase {
public:
    ProxyLinkBase() = default;
    explicit ProxyLinkBase(Element* element);
    Element* getElement() const;

private:
    WeakPointer<Element> m_element;
};

template <class T>
class ProxyLink : private ProxyLinkBase {
public:
    ProxyLink() = default;
    ProxyLink(T* element) : ProxyLinkBase(const_cast<std::remove_const_t<T>*>(element)) {}
    T* get() const { return static_cast<T*>(getElement()); }
    T* operator->() const { return get(); }
    explicit operator bool() const { return getElement() != nullptr; }
};
