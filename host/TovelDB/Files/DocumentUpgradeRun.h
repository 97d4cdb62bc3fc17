// Selects the upgrades that a stored document still needs and runs them in order, on the document and on the content
// documents of its families.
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

// Which upgrades a stored document already has.
struct DocumentUpgradeState {
    int documentNumber = 0;
    kvo::Set<GUIDvalue> done;  // named upgrades, and those of element classes

    // The state of newly written documents.
    static DocumentUpgradeState current();
    // Adds all upgrades that a document with the last number doesn't need, whether or not its file lists them: those of
    // element classes, and named ones up to the last release that assigned numbers. Some were added later and only
    // apply to older documents.
    void addUpgradesOfLastNumber();
};

// The results of the upgrades.
struct UpgradeOutcome {
    std::vector<AString> failed;  // what couldn't be upgraded, described for the user
    std::map<const ADocument*, kvo::Set<ElementId>> changed;
};

class DocumentUpgradeRun {
public:
    explicit DocumentUpgradeRun(const DocumentUpgradeState& stored);

    bool isAnythingDue() const { return !m_numbered.empty() || !m_named.empty(); }
    // Runs the upgrades on the project first, then on the content documents. Failed upgrades are undone.
    UpgradeOutcome exec(const std::vector<WeakPointer<ADocument>>& docs) const;

    // Checks the declarations of all upgrades; empty if they are valid.
    static AString findFault();

private:
    int m_storedNumber;
    std::vector<const Upgrade*> m_numbered;
    std::vector<const Upgrade*> m_named;
};

// For example "Small (Furniture)". Empty for elements that users never see, such as slave types.
AString getNameForUser(const Element& element);
