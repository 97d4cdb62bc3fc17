// Creates helpers on demand, depending on the class of the element. Modules register a factory for a class; the factory
// of the closest base class is used:
//
//     static HelperImpl::HelperFactory<FamilyNamingHelper, NamingHelper::FactorySlot>
//     s_factory(Family::s_GetARunTimeClass());
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"
#include "Ostrel/Owner.h"

#include <functional>

class ARuntimeClass;
class Element;

// Looks up the element again for helpers that may outlive a change to it.
using ElementGetter = std::function<Element*()>;

// Base class of these helpers.
class ElementHelper {
public:
    ElementHelper(Element* element, ElementGetter getter) : m_element(element), m_getter(std::move(getter)) {}
    virtual ~ElementHelper() = default;
    Element* getElement() const { return m_getter ? m_getter() : m_element; }

private:
    Element* m_element;
    ElementGetter m_getter;
};

// Each helper class has its own kind of factory.
template <class Helper>
class HelperFactorySlot : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    virtual Owner<Helper> create(Element* element, ElementGetter getter) const = 0;
};

namespace HelperImpl {
const ARuntimeClass* getClassOf(const Element* element);  // null for a null element

template <class Helper, class Slot>
class HelperFactory : public Slot {
public:
    using Slot::Slot;
    decltype(std::declval<Slot>().create(nullptr, nullptr)) create(Element* element,
                                                                   ElementGetter getter) const override {
        return decltype(std::declval<Slot>().create(nullptr, nullptr))(new Helper(element, std::move(getter)));
    }
};
}  // namespace HelperImpl

// Null if neither the element's class nor any base class has a factory.
template <class Helper>
Owner<Helper> createElementHelper(Element* element) {
    const auto* factory = DetachedVirtualSlot::find<typename Helper::FactorySlot>(HelperImpl::getClassOf(element));
    return factory ? factory->create(element, nullptr) : Owner<Helper>();
}
