// Temporary data shared by the steps of a regeneration, stored in the document under an atom.
#pragma once

#include "Ostrel/AObject.h"
#include "TovelDB/Document/Atom.h"

class RegenTempDataEntry : public AObject {
    A_CLASS(RegenTempDataEntry)
public:
    explicit RegenTempDataEntry(bool flag) : m_flag(flag) {}
    ~RegenTempDataEntry() override;
    bool getFlag() const { return m_flag; }

private:
    bool m_flag;
};

class WildcardRegenTempDataEntry : public RegenTempDataEntry {
    A_CLASS(WildcardRegenTempDataEntry)
public:
    WildcardRegenTempDataEntry(const Atom& wildcard, bool flag) : RegenTempDataEntry(flag), m_wildcard(wildcard) {}

private:
    Atom m_wildcard;
};
