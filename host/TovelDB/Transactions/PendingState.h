// Members that aren't stored, but that the next regeneration depends on, such as how far an element was moved. Undo and
// rollback restore them together with the stored fields.
#pragma once

#include "Ostrel/Registered.h"

#include <functional>
#include <utility>

class ARuntimeClass;
class Element;

class RegisterPendingState : public Registered<RegisterPendingState> {
public:
    template <class T, class Value>
    explicit RegisterPendingState(Value T::*member)
        : kind(T::s_GetARunTimeClass()),
          copy([member](const Element& from, Element* to) {
              static_cast<T*>(to)->*member = static_cast<const T&>(from).*member;
          }),
          exchange([member](Element* a, Element* b) {
              std::swap(static_cast<T*>(a)->*member, static_cast<T*>(b)->*member);
          }) {}
    const ARuntimeClass* const kind;
    const std::function<void(const Element& from, Element* to)> copy;
    const std::function<void(Element*, Element*)> exchange;
};
