// Replaces an object whose class isn't available in any loaded module. Keeps its text unchanged, so that documents with
// such objects can be opened, edited and saved. Ids within it are not remapped.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"

class UnknownObject : public AObject {
    A_CLASS(UnknownObject)
public:
    UnknownObject() = default;
    explicit UnknownObject(const AString& text) : m_text(text) {}
    const AString& getText() const { return m_text; }  // including its class, as written by ObjectWriter

private:
    AString m_text;
};
