// Filters for FilteredElementCollector. Quick filters only read the element's record. Slow filters read the element
// itself and run last.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/ElementRecord.h"

#include <functional>
#include <vector>

// Base of all filters. Callers use passesFilter_(), which applies the inversion in one place,
// while derived classes only implement the plain condition.
class ElementFilter : public AObject {
    A_CLASS(ElementFilter)
public:
    // An inverted filter accepts what it would normally reject.
    explicit ElementFilter(bool inverted = false) : m_inverted(inverted) {}
    ~ElementFilter() override;

    // Comparing with the flag flips the result when it is set: a match gives true != true, which
    // is false, and a mismatch gives false != true, which is true.
    bool passesFilter_(const ElementRecord& record) const { return passesImpl_(record) != m_inverted; }
    // Returns a new object that the caller owns. The collector stores such copies, so a clone must
    // carry over the inversion and all criteria.
    virtual ElementFilter* clone_() const = 0;
    // Fast filters run first.
    virtual int getFilterSpeed_() const = 0;
    bool isInverted() const { return m_inverted; }

protected:
    // Must ignore the inversion, which would otherwise be applied twice.
    virtual bool passesImpl_(const ElementRecord& record) const = 0;

private:
    bool m_inverted;
};

class ElementQuickFilter : public ElementFilter {
    A_CLASS(ElementQuickFilter)
public:
    using ElementFilter::ElementFilter;
    // Lower numbers run earlier; slow filters return 1.
    int getFilterSpeed_() const override { return 0; }

protected:
    virtual bool filterElementImpl_(const ElementRecord& record) const = 0;
    bool passesImpl_(const ElementRecord& record) const final { return filterElementImpl_(record); }
};

class ElementSlowFilter : public ElementFilter {
    A_CLASS(ElementSlowFilter)
public:
    // Derived classes that override quickPrefilterImpl_() must pass true for the second argument,
    // or their override is never called.
    explicit ElementSlowFilter(bool inverted = false, bool hasQuickPrefilter = false)
        : ElementFilter(inverted), m_hasQuickPrefilter(hasQuickPrefilter) {}
    int getFilterSpeed_() const override { return 1; }

protected:
    virtual bool quickPrefilterImpl_(const ElementRecord&) const { return true; }
    virtual bool filterElementImpl_(const Element* element) const = 0;
    // A failed prefilter spares the slow test. The inversion applies to the combined result, so an
    // inverted filter accepts elements that the prefilter turned away.
    bool passesImpl_(const ElementRecord& record) const final {
        return (!m_hasQuickPrefilter || quickPrefilterImpl_(record)) && filterElementImpl_(record.getElement());
    }

private:
    bool m_hasQuickPrefilter;
};

// A slow filter for elements of one class; rejects all others.
class TypedElementSlowFilter : public ElementSlowFilter {
    A_CLASS(TypedElementSlowFilter)
public:
    // Turns the prefilter on, so filterElementImpl_() in derived classes only receives elements of
    // this class and may cast them. When inverted, the filter lets elements of other classes
    // through.
    TypedElementSlowFilter(bool inverted, const ARuntimeClass* elementClass)
        : ElementSlowFilter(inverted, true), m_elementClass(elementClass) {}

protected:
    bool quickPrefilterImpl_(const ElementRecord& record) const override { return record.isOfType(m_elementClass); }

private:
    const ARuntimeClass* m_elementClass;
};

// Accepts elements that belong to at least one of the classes.
class ElementMulticlassFilter : public ElementQuickFilter {
    A_CLASS(ElementMulticlassFilter)
public:
    explicit ElementMulticlassFilter(std::vector<const ARuntimeClass*> classes, bool inverted = false)
        : ElementQuickFilter(inverted), m_classes(std::move(classes)) {}
    // Passes the inversion on explicitly, since the constructor would default to false.
    ElementFilter* clone_() const override { return new ElementMulticlassFilter(m_classes, isInverted()); }

protected:
    bool filterElementImpl_(const ElementRecord& record) const override;

private:
    std::vector<const ARuntimeClass*> m_classes;
};

// A list with a single class. The inherited clone_() returns an ElementMulticlassFilter, which
// filters identically but no longer has this type.
class ElementClassFilter : public ElementMulticlassFilter {
    A_CLASS(ElementClassFilter)
public:
    explicit ElementClassFilter(const ARuntimeClass* elementClass, bool inverted = false)
        : ElementMulticlassFilter({elementClass}, inverted) {}
};

class ElementMulticategoryFilter : public ElementQuickFilter {
    A_CLASS(ElementMulticategoryFilter)
public:
    explicit ElementMulticategoryFilter(kvo::Set<ElementId> categories, bool inverted = false)
        : ElementQuickFilter(inverted), m_categories(std::move(categories)) {}
    ElementFilter* clone_() const override { return new ElementMulticategoryFilter(m_categories, isInverted()); }

protected:
    // The count is 0 or 1 and converts to bool; an empty set therefore matches nothing.
    bool filterElementImpl_(const ElementRecord& record) const override {
        return m_categories.count(record.getCategoryId());
    }

private:
    kvo::Set<ElementId> m_categories;
};

// Wraps a function as a quick filter, for conditions not worth a class of their own.
class ElementQuickFilterCustom : public ElementQuickFilter {
    A_CLASS(ElementQuickFilterCustom)
public:
    using Test = std::function<bool(const ElementRecord&)>;
    // The function must not be empty, because calling an empty std::function throws. Clones copy
    // it, so anything it captures by reference must outlive them too.
    explicit ElementQuickFilterCustom(Test test, bool inverted = false)
        : ElementQuickFilter(inverted), m_test(std::move(test)) {}
    ElementFilter* clone_() const override { return new ElementQuickFilterCustom(m_test, isInverted()); }

protected:
    bool filterElementImpl_(const ElementRecord& record) const override { return m_test(record); }

private:
    Test m_test;
};

// Counterpart for functions that need the element. It has no prefilter, so the function is called
// for each element that reaches this filter.
class ElementSlowFilterCustom : public ElementSlowFilter {
    A_CLASS(ElementSlowFilterCustom)
public:
    using Test = std::function<bool(const Element*)>;
    explicit ElementSlowFilterCustom(Test test, bool inverted = false)
        : ElementSlowFilter(inverted), m_test(std::move(test)) {}
    ElementFilter* clone_() const override { return new ElementSlowFilterCustom(m_test, isInverted()); }

protected:
    bool filterElementImpl_(const Element* element) const override { return m_test(element); }

private:
    Test m_test;
};
