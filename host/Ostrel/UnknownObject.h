// An object of a class that no loaded module brings, where any object may be: its text is kept as it was read, so
// that a program can open, change and save what others have made. Ids within it are not followed.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"

class UnknownObject : public AObject {
    A_CLASS(UnknownObject)
public:
    UnknownObject() = default;
    explicit UnknownObject(const AString& text) : m_text(text) {}
    const AString& getText() const { return m_text; }  // with its class, as ObjectWriter wrote it

private:
    AString m_text;
};
