// The upgrades that a stored document still needs, in their order, and their run on it and on the own documents of its
// families.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/WeakPointer.h"

#include <map>
#include <vector>

class ADocument;
class Element;
class Upgrade;

// How far a document has been upgraded, as its file tells it.
struct DocumentUpgradeState {
    int documentNumber = 0;
    kvo::Set<GUIDvalue> done;  // named upgrades and those of classes

    // Of a document written now.
    static DocumentUpgradeState current();
    // Named upgrades up to the last release that gave numbers, and those of classes, have nothing to do in a document
    // with the last number, whether or not its file lists them: some came later, and only serve older documents.
    void addThoseOfLastNumber();
};

// What the upgrades did.
struct UpgradeOutcome {
    std::vector<AString> failed;  // for the user: what could not be brought up to date
    std::map<const ADocument*, kvo::Set<ElementId>> changed;
};

class DocumentUpgradeRun {
public:
    explicit DocumentUpgradeRun(const DocumentUpgradeState& stored);

    bool isAnythingDue() const { return !m_numbered.empty() || !m_named.empty(); }
    // The project first, then its families' own documents. What an upgrade can't do is taken back.
    UpgradeOutcome exec(const std::vector<WeakPointer<ADocument>>& docs) const;

    // What is wrong with the declarations; empty when nothing is.
    static AString findFault();

private:
    int m_storedNumber;
    std::vector<const Upgrade*> m_numbered;
    std::vector<const Upgrade*> m_named;
};

// "Small (Furniture)"; empty for what no user knows, such as the variants of a type that its components need.
AString getNameForUser(const Element& element);
