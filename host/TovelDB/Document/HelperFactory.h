// Helpers that are made on demand, by the class of the element: whoever knows the class registers a factory, and the
// nearest registered class upwards wins.
//
//     static HelperImpl::HelperFactory<FamilyNamingHelper, NamingHelper::FactorySlot>
//     s_factory(Family::s_GetARunTimeClass());
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"
#include "Ostrel/Owner.h"

#include <functional>

class ARuntimeClass;
class Element;

// Finds the element again for a helper that outlives a change of it.
using ElementGetter = std::function<Element*()>;

// The base of such helpers.
class ElementHelper {
public:
    ElementHelper(Element* element, ElementGetter getter) : m_element(element), m_getter(std::move(getter)) {}
    virtual ~ElementHelper() = default;
    Element* getElement() const { return m_getter ? m_getter() : m_element; }

private:
    Element* m_element;
    ElementGetter m_getter;
};

// One kind of factory for each kind of helper.
template <class Helper>
class HelperFactorySlot : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    virtual Owner<Helper> create(Element* element, ElementGetter getter) const = 0;
};

namespace HelperImpl {
const ARuntimeClass* getClassOf(const Element* element);  // null for null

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

// Null when no factory is registered for the element's class or one above it.
template <class Helper>
Owner<Helper> createElementHelper(Element* element) {
    const auto* factory = DetachedVirtualSlot::find<typename Helper::FactorySlot>(HelperImpl::getClassOf(element));
    return factory ? factory->create(element, nullptr) : Owner<Helper>();
}
