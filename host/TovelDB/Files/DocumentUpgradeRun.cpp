// Registers upgrades, determines their order and runs them.
#include "TovelDB/Files/DocumentUpgradeRun.h"

#include "Ostrel/DD.h"
#include "Ostrel/DllStatics.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/DocumentTables.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/CategoryTableInterface.h"

#include <algorithm>
#include <string_view>
#include <tuple>

namespace {

// Created on first use and never destroyed, because static objects of all modules register here and unregister when
// they are unloaded.
std::vector<const Upgrade*>& getRegister() {
    static auto* all = new std::vector<const Upgrade*>;
    return *all;
}

// Only named upgrades can be found. Null means no prerequisite or none registered with that name;
// findFault tells the two apart.
const Upgrade* findPrerequisite(const Upgrade& upgrade) {
    for (const Upgrade* other : getRegister())
        if (upgrade.getPrerequisite() && other->isNamed() &&
            other->getName() == std::string_view(upgrade.getPrerequisite()))
            return other;
    return nullptr;
}

// Defines an order that doesn't depend on static initialisation.
bool isBefore(const Upgrade* a, const Upgrade* b) {
    // Compares the parts from left to right: document number 5 with sub 2 comes before 5 with sub
    // 10, and both before 6 with sub 1.
    const auto key = [](const Upgrade& upgrade) {
        return std::make_tuple(upgrade.getNumber().document, upgrade.getNumber().sub, upgrade.getRelease(),
                               std::string_view(upgrade.getName()));
    };
    return key(*a) < key(*b);
}

// Puts prerequisites first.
std::vector<const Upgrade*> putInOrder(std::vector<const Upgrade*> upgrades) {
    std::sort(upgrades.begin(), upgrades.end(), isBefore);
    std::vector<const Upgrade*> ordered;
    for (const Upgrade* upgrade : upgrades) {
        std::vector<const Upgrade*> chain;
        // Follows prerequisites up to one that is already placed or to the end of the chain. Those
        // that aren't due are still walked through: if A needs B, B needs C and only A and C are
        // due, the chain A, B, C is reversed, B is dropped and C precedes A. A ring would make
        // this endless; findFault reports rings.
        for (; upgrade && !std::count(ordered.begin(), ordered.end(), upgrade); upgrade = findPrerequisite(*upgrade))
            chain.push_back(upgrade);
        for (auto first = chain.rbegin(); first != chain.rend(); ++first)
            if (std::count(upgrades.begin(), upgrades.end(), *first))
                ordered.push_back(*first);
    }
    return ordered;
}

void refuseFaults() {
    if (const AString fault = DocumentUpgradeRun::findFault(); !fault.isEmpty())
        refuseRegistration(fault.str());
}
const StartupCheck kRefuseFaults(refuseFaults);

// For id 12 the text is "Element 12" or, with a name, "Small (Furniture), element 12,", whose last
// comma leads on to the words that tryOrRollBack appends.
AString describe(const ADocument& doc, ElementId id) {
    const Element* element = doc.getElement(id);
    const AString name = element ? getNameForUser(*element) : AString();
    return !id.isValid() ? AString("A part of the document")
                         : name + AString::format(name.isEmpty() ? "Element %d" : ", element %d,", id.getInt());
}

// Runs an upgrade on one element or document, and undoes it if it throws.
void tryOrRollBack(const Upgrade& upgrade, ADocument& doc, ElementId id, UpgradeOutcome* outcome) {
    try {
        // The callback reports success whenever exec returns, so only an exception undoes the
        // work. Indexing `changed` adds an entry for the document before the upgrade starts, so an
        // entry alone doesn't prove a change.
        doc.getTransactions().tryOrRollBack(
            [&] {
                if (id.isValid())
                    upgrade.exec(*doc.getElement(id));
                else
                    upgrade.exec(doc);
                return Err_Success;
            },
            &outcome->changed[&doc]);
    } catch (const std::exception& error) {
        outcome->failed.push_back(describe(doc, id) + " couldn't be upgraded and is unchanged: " +
                                  DocumentTables::describe(error) + " (" + upgrade.getName() + ")");
    }
}

// The document may have been deleted with its family.
void execUpgrade(const Upgrade& upgrade, ADocument* doc, UpgradeOutcome* outcome) {
    if (!doc)
        return;
    if (!upgrade.getVisitedClass())
        return tryOrRollBack(upgrade, *doc, ElementId(), outcome);
    for (ElementId id : doc->getElementTable().getIds(upgrade.getVisitedClass()))
        if (doc->getElement(id))  // may have been deleted while upgrading another one
            tryOrRollBack(upgrade, *doc, id, outcome);
}

}  // namespace

void Upgrade::enter() { getRegister().push_back(this); }
// DocumentUpgradeRun keeps plain pointers to registered upgrades, so an upgrade must outlive each
// run that selected it.
Upgrade::~Upgrade() { std::erase(getRegister(), this); }

DocumentUpgradeState DocumentUpgradeState::current() {
    DocumentUpgradeState state;
    state.documentNumber = DocumentFile::kDocumentNumber;
    state.done = DD::get().getUpgradeGuids();
    // Counts the named upgrades registered now as done, so that none of them is due when a
    // DocumentUpgradeRun is made from this state.
    for (const Upgrade* upgrade : getRegister())
        if (upgrade->isNamed())
            state.done.insert(upgrade->getGuid());
    return state;
}

void DocumentUpgradeState::addUpgradesOfLastNumber() {
    const kvo::Set<GUIDvalue>& ofClasses = DD::get().getUpgradeGuids();
    done.insert(ofClasses.begin(), ofClasses.end());
    for (const Upgrade* upgrade : getRegister())
        if (upgrade->isNamed() && upgrade->getRelease() <= ReleaseVersion::Release10)
            done.insert(upgrade->getGuid());
}

DocumentUpgradeRun::DocumentUpgradeRun(const DocumentUpgradeState& stored) : m_storedNumber(stored.documentNumber) {
    // Named upgrades are due by GUID, numbered ones by document number alone: with 40 stored, 41
    // is due and 40 isn't, whatever its sub number.
    for (const Upgrade* upgrade : getRegister())
        if (upgrade->isNamed() && !stored.done.count(upgrade->getGuid()))
            m_named.push_back(upgrade);
        else if (!upgrade->isNamed() && upgrade->getNumber().document > stored.documentNumber)
            m_numbered.push_back(upgrade);
    m_numbered = putInOrder(std::move(m_numbered));
    m_named = putInOrder(std::move(m_named));
}

UpgradeOutcome DocumentUpgradeRun::exec(const std::vector<WeakPointer<ADocument>>& docs) const {
    UpgradeOutcome outcome;
    // The documents get the stored number before the first upgrade runs, so an upgrade can also
    // read it from a document whose turn comes later.
    for (const WeakPointer<ADocument>& doc : docs)
        getUpgradeNotes<StoredDocumentNumber>(doc.get()).value = m_storedNumber;
    // Numbered upgrades finish one document before the next; a named one finishes all documents
    // before the next upgrade starts. Documents P and F give 1P 2P 1F 2F, then aP aF bP bF. The
    // weak pointers are read again for each step, since an upgrade may delete a document.
    for (const WeakPointer<ADocument>& doc : docs)
        for (const Upgrade* upgrade : m_numbered)
            execUpgrade(*upgrade, doc.get(), &outcome);
    for (const Upgrade* upgrade : m_named)
        for (const WeakPointer<ADocument>& doc : docs)
            execUpgrade(*upgrade, doc.get(), &outcome);
    return outcome;
}

AString DocumentUpgradeRun::findFault() {
    kvo::Set<GUIDvalue> guids;
    for (const Upgrade* upgrade : getRegister()) {
        // With a shared GUID, one upgrade listed as done would make the constructor skip the other
        // as well.
        if (upgrade->isNamed() && !guids.insert(upgrade->getGuid()).second)
            return AString(upgrade->getName()) + " has the GUID of another upgrade.";
        if (upgrade->getPrerequisite() && !findPrerequisite(*upgrade))
            return AString(upgrade->getName()) +
                   " must run after an upgrade that doesn't exist: " + upgrade->getPrerequisite();
        // A chain without a ring meets each registered upgrade at most once. With three
        // registered, a fourth step proves a ring, even if this upgrade only leads into it.
        size_t numWaiting = 0;
        for (const Upgrade* first = upgrade; first; first = findPrerequisite(*first))
            if (++numWaiting > getRegister().size())
                return AString(upgrade->getName()) + " must run after itself.";
    }
    return {};
}

AString getNameForUser(const Element& element) {
    const auto* type = asKindOf<const ElementType>(&element);
    AString name;
    // getName fills `name`, and is reached only for elements that have a category and aren't slave
    // types.
    if ((type && type->isASlave()) || !element.getCategoryId().isValid() || element.getName(&name).isEmpty())
        return {};
    const AString category = CategoryTableInterface(element.getDocument()).getCategoryName(element.getCategoryId());
    return category.isEmpty() ? name : name + " (" + category + ")";
}
