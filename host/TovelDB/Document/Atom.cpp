/*
 * Names atom types, and matches, prints and orders atoms. An atom refers either to one element or,
 * as a wildcard, to a class, and each method here that handles atoms branches on that.
 */
#include "TovelDB/Document/Atom.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/AString.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"

#include <cstring>
#include <map>
#include <string>

const char* AtomType::getName(int number) {
    // Built once and kept, so the returned pointers stay valid.
    static const std::map<int, std::string> kNames = [] {
        std::map<int, std::string> names;
        const auto add = [&](const char* name, int atom) {
            // Names that share a number are joined in listing order: A and then B give "A/B".
            std::string& known = names[atom];
            known += known.empty() ? name : std::string("/") + name;
        };
#define ATOM(name, number) add(#name, number);
#include "TovelDB/Document/AtomTypes.inc"
#undef ATOM
        return names;
    }();
    const auto found = kNames.find(number);
    return found == kNames.end() ? nullptr : found->second.c_str();
}

bool Atom::isMatchedBy(const Atom& atom, const ADocument* doc) const {
    if (!isWildcard())
        return *this == atom;
    // Only the -1 of the given atom matches any other data. A wildcard with 3 covers an atom with
    // -1, but a wildcard with -1 doesn't cover an atom with 3.
    if (atom.m_type != m_type || (atom.m_other != m_other && atom.m_other != -1))
        return false;
    if (atom.isWildcard())
        return atom.m_class->isDerivedFrom(m_class);
    // The class is known only through the element, so without a document or an existing element
    // nothing matches.
    const Element* element = doc ? doc->getElement(atom.m_element) : nullptr;
    return element && element->isKindOf(m_class);
}

AString Atom::asString() const {
    if (isWildcard())
        return AString::format("(%d, %s, %d)", m_type, m_class->getName(), m_other);
    return AString::format("(%d, %d, %d)", m_type, m_element.getInt(), m_other);
}

void Atom::appendDbgStringForAtom(AString* text) const { *text += asString(); }

// Compared by name, because the order must not depend on addresses.
bool Atom::isClassBefore(const Atom& other) const {
    // An atom without a class sorts before a wildcard. operator< calls this only when the classes
    // differ, so both can't be null.
    if (!m_class || !other.m_class)
        return !m_class;
    return std::strcmp(m_class->getName(), other.m_class->getName()) < 0;
}
