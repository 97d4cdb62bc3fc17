// An aspect of an element that can change; the unit of regeneration. Changes touch atoms. Each step belongs to the atom
// that it updates, and lists the atoms that it depends on.
#pragma once

#include "Ostrel/ElementId.h"

#include <cstddef>
#include <functional>

class AString;
class ADocument;
class ARuntimeClass;

class Atom {
public:
    Atom() = default;
    Atom(int type, ElementId element, int otherData = -1) : m_type(type), m_element(element), m_other(otherData) {}
    Atom(int type, ElementId element, ElementId other) : Atom(type, element, other.getInt()) {}
    // A wildcard: this aspect of all elements of the class or a derived class.
    Atom(int type, const ARuntimeClass* elementClass, int otherData = -1)
        : m_type(type), m_other(otherData), m_class(elementClass) {}

    int getType() const { return m_type; }
    ElementId getElementId() const { return m_element; }
    // Depends on the type: an index, a parameter or a second element.
    int getOtherData() const { return m_other; }
    ElementId getOtherElementId() const { return ElementId(m_other); }

    bool isWildcard() const { return m_class != nullptr; }
    const ARuntimeClass* getWildcardClass() const { return m_class; }
    // Whether this wildcard covers the atom of an element in this document.
    bool isMatchedBy(const Atom& atom, const ADocument* doc) const;

    AString asString() const;
    void appendDbgStringForAtom(AString* text) const;

    bool operator==(const Atom& other) const {
        return m_type == other.m_type && m_element == other.m_element && m_other == other.m_other &&
               m_class == other.m_class;
    }
    bool operator!=(const Atom& other) const { return !(*this == other); }
    // Sorted by type, element and other data. Wildcards come last within their type.
    bool operator<(const Atom& other) const {
        if (m_type != other.m_type)
            return m_type < other.m_type;
        if (m_class != other.m_class)
            return isClassBefore(other);
        if (m_element != other.m_element)
            return m_element < other.m_element;
        return m_other < other.m_other;
    }

private:
    bool isClassBefore(const Atom& other) const;

    int m_type = 0;
    ElementId m_element;
    int m_other = -1;
    const ARuntimeClass* m_class = nullptr;
};

template <>
struct std::hash<Atom> {
    // Places consecutive atoms of one type next to each other, because they are often looked up in sequence.
    size_t operator()(const Atom& atom) const {
        return static_cast<size_t>(atom.getElementId().getInt()) * 1021 + static_cast<size_t>(atom.getOtherData()) +
               static_cast<size_t>(atom.getType()) * 0x9E3779B97F4A7C15ull;
    }
};
