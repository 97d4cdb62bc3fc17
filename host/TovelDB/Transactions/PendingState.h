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
              Value &ofA = static_cast<T*>(a)->*member, &ofB = static_cast<T*>(b)->*member;
              return [&ofA, &ofB, toB = ofA, toA = ofB] {
                  ofA = toA;
                  ofB = toB;
              };
          }) {}
    // For members of an object that the element owns, such as its curve driver. Undo exchanges the whole object.
    template <class T>
    explicit RegisterPendingState(void (*copyParts)(const T& from, T* to))
        : kind(T::s_GetARunTimeClass()), copy([copyParts](const Element& from, Element* to) {
              copyParts(static_cast<const T&>(from), static_cast<T*>(to));
          }) {}
    const ARuntimeClass* const kind;
    const std::function<void(const Element& from, Element* to)> copy;
    // Returns a function to be called when the stored fields have been exchanged, because that may reset these members.
    const std::function<std::function<void()>(Element*, Element*)> exchange;
};
