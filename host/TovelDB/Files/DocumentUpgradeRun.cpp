// The registries of the three kinds of upgrades, the order in which they run, and the run itself.
#include "TovelDB/Files/DocumentUpgradeRun.h"

#include "Ostrel/DD.h"
#include "Ostrel/DllStatics.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"

#include <algorithm>
#include <functional>
#include <set>

#define A_SOURCE "TovelDB\\DocumentUpgradeRun"

namespace {

// Registrations of one kind. Made on first use, as static objects of any source register themselves, and never
// destroyed, as those of unloaded modules take themselves out.
template <class Registration>
std::vector<const Registration*>& registered() {
    static auto* all = new std::vector<const Registration*>;
    return *all;
}

template <class Registration>
void enter(const Registration* registration) {
    registered<Registration>().push_back(registration);
}

template <class Registration>
void takeOut(const Registration* registration) {
    std::erase(registered<Registration>(), registration);
}

// Runs currently going on, the innermost last: an upgrade may open another document that needs upgrades too.
std::vector<DocumentUpgradeRun*>& currentRuns() {
    static thread_local std::vector<DocumentUpgradeRun*> s_runs;
    return s_runs;
}

// --- Order: prerequisites first, else the order given. The first upgrades that wait for each other go to the cycle.

template <class Registration, class Key>
class PrerequisiteOrder {
public:
    using KeyOf = std::function<Key(const Registration&)>;
    using PrerequisitesOf = std::function<std::vector<Key>(const Registration&)>;

    PrerequisiteOrder(const std::vector<const Registration*>& all, KeyOf keyOf, PrerequisitesOf prerequisitesOf)
        : m_keyOf(keyOf), m_prerequisitesOf(prerequisitesOf) {
        for (const Registration* registration : all)
            m_byKey.emplace(keyOf(*registration), registration);
        for (const Registration* registration : all)
            visit(registration);
    }

    std::vector<const Registration*> getOrdered() const { return m_ordered; }
    std::vector<const Registration*> getCycle() const { return m_cycle; }

private:
    void visit(const Registration* registration) {
        if (m_done.count(registration))
            return;
        auto onPath = std::find(m_path.begin(), m_path.end(), registration);
        if (onPath != m_path.end()) {
            if (m_cycle.empty())
                m_cycle.assign(onPath, m_path.end());
            return;
        }
        m_path.push_back(registration);
        for (const Key& key : m_prerequisitesOf(*registration)) {
            auto found = m_byKey.find(key);
            if (found != m_byKey.end())
                visit(found->second);
        }
        m_path.pop_back();
        m_done.insert(registration);
        m_ordered.push_back(registration);
    }

    KeyOf m_keyOf;
    PrerequisitesOf m_prerequisitesOf;
    std::map<Key, const Registration*> m_byKey;
    std::set<const Registration*> m_done;
    std::vector<const Registration*> m_path;
    std::vector<const Registration*> m_ordered;
    std::vector<const Registration*> m_cycle;
};

using NamedOrder = PrerequisiteOrder<RegisterDagDocumentUpgrade, AString>;
using IndependentOrder = PrerequisiteOrder<RegisterIndependentDocumentUpgrade, GUIDvalue>;

// Registration follows the order of static initialisers, which nobody controls; release and name or GUID do not.
NamedOrder orderNamed() {
    auto all = registered<RegisterDagDocumentUpgrade>();
    std::sort(all.begin(), all.end(), [](const auto* a, const auto* b) {
        return std::make_pair(a->getHandle().getRelease(), a->getHandle().getName()) <
               std::make_pair(b->getHandle().getRelease(), b->getHandle().getName());
    });
    return NamedOrder(
        all, [](const auto& upgrade) { return upgrade.getHandle().getName(); },
        [](const auto& upgrade) {
            const Arr<AString> names = upgrade.getPrerequisites();
            return std::vector<AString>(names.begin(), names.end());
        });
}

IndependentOrder orderIndependent() {
    auto all = registered<RegisterIndependentDocumentUpgrade>();
    std::sort(all.begin(), all.end(), [](const auto* a, const auto* b) {
        return std::make_pair(a->getKey().getRelease(), a->getKey().getGuid()) <
               std::make_pair(b->getKey().getRelease(), b->getKey().getGuid());
    });
    return IndependentOrder(
        all, [](const auto& upgrade) { return upgrade.getKey().getGuid(); },
        [](const auto& upgrade) { return upgrade.getPrerequisites(); });
}

void refuseCycle() {
    std::string names;
    for (const AString& name : DocumentUpgradeRun::findCycle())
        names += " " + name.str();
    if (!names.empty())
        refuseRegistration("These upgrades wait for each other:" + names);
}
const StartupCheck s_refuseCycle(refuseCycle);

}  // namespace

// --- Registration

RegisterDocumentUpgrade::RegisterDocumentUpgrade(int documentNumber, int subNumber, const DocumentUpgradeStage* stages,
                                                 int numStages)
    : m_documentNumber(documentNumber), m_subNumber(subNumber), m_stages(stages, stages + numStages) {
    enter(this);
}

RegisterDocumentUpgrade::~RegisterDocumentUpgrade() { takeOut(this); }

UpgradeKey::UpgradeKey(ReleaseVersion::Enum release, const char* guid, const char* name)
    : m_release(release), m_guid(guid), m_name(name) {}

RegisterIndependentDocumentUpgrade::RegisterIndependentDocumentUpgrade(const UpgradeKey& key,
                                                                       const DocumentUpgradeStage2* stages,
                                                                       int numStages)
    : m_key(key), m_stages(stages, stages + numStages) {
    enter(this);
}

RegisterIndependentDocumentUpgrade::RegisterIndependentDocumentUpgrade(const UpgradeKey& key,
                                                                       const UpgradeKey& runsAfter,
                                                                       const DocumentUpgradeStage2* stages,
                                                                       int numStages)
    : RegisterIndependentDocumentUpgrade(key, stages, numStages) {
    m_prerequisites.push_back(runsAfter.getGuid());
}

RegisterIndependentDocumentUpgrade::~RegisterIndependentDocumentUpgrade() { takeOut(this); }

DocumentUpgradeHandle::DocumentUpgradeHandle(const char* name, ReleaseVersion::Enum release, const GUIDvalue& guid,
                                             DocUpgrades::RunOn::Enum runOn)
    : m_name(name), m_release(release), m_guid(guid), m_runOn(runOn) {}

RegisterDagDocumentUpgrade::RegisterDagDocumentUpgrade(const DocumentUpgradeHandle& handle,
                                                       PrerequisiteFunction prerequisites,
                                                       const DocumentUpgradeStage2& stage)
    : m_handle(handle), m_prerequisites(prerequisites), m_stage(stage) {
    enter(this);
}

RegisterDagDocumentUpgrade::~RegisterDagDocumentUpgrade() { takeOut(this); }

Arr<AString> RegisterDagDocumentUpgrade::getPrerequisites() const {
    Arr<AString> names;
    if (m_prerequisites)
        m_prerequisites(names);
    return names;
}

// --- The run

DocumentUpgradeState DocumentUpgradeState::current() {
    DocumentUpgradeState state;
    state.documentNumber = DocumentFile::s_documentNumber;
    state.done = DD::get().getUpgradeGuids();
    for (const auto* upgrade : registered<RegisterIndependentDocumentUpgrade>())
        state.done.insert(upgrade->getKey().getGuid());
    for (const auto* upgrade : registered<RegisterDagDocumentUpgrade>())
        state.done.insert(upgrade->getHandle().getGuid());
    return state;
}

DocumentUpgradeRun::DocumentUpgradeRun(ADocument* hostDoc, DocumentUpgradeState stored)
    : m_hostDoc(hostDoc), m_stored(std::move(stored)) {
    for (const auto* upgrade : registered<RegisterDocumentUpgrade>())
        if (upgrade->getDocumentNumber() > m_stored.documentNumber)
            m_numbered.push_back(upgrade);
    std::stable_sort(m_numbered.begin(), m_numbered.end(), [](const auto* a, const auto* b) {
        return std::make_pair(a->getDocumentNumber(), a->getSubNumber()) <
               std::make_pair(b->getDocumentNumber(), b->getSubNumber());
    });
    const IndependentOrder independent = orderIndependent();
    for (const auto* upgrade : independent.getOrdered())
        if (!m_stored.done.count(upgrade->getKey().getGuid()))
            m_independent.push_back(upgrade);
    const NamedOrder named = orderNamed();
    for (const auto* upgrade : named.getOrdered())
        if (!m_stored.done.count(upgrade->getHandle().getGuid()))
            m_named.push_back(upgrade);
    currentRuns().push_back(this);
}

DocumentUpgradeRun::~DocumentUpgradeRun() { std::erase(currentRuns(), this); }

bool DocumentUpgradeRun::isAnythingDue() const {
    return !m_numbered.empty() || !m_independent.empty() || !m_named.empty();
}

void DocumentUpgradeRun::exec(const std::vector<ADocument*>& contentDocs) {
    std::vector<ADocument*> docs{m_hostDoc};
    docs.insert(docs.end(), contentDocs.begin(), contentDocs.end());

    for (ADocument* doc : docs)
        for (const RegisterDocumentUpgrade* upgrade : m_numbered)
            for (const DocumentUpgradeStage& stage : upgrade->getStages())
                runStage(*stage.upgrader, stage.iterationOptions, stage.test, doc);
    for (const RegisterIndependentDocumentUpgrade* upgrade : m_independent)
        for (ADocument* doc : docs)
            for (const DocumentUpgradeStage2& stage : upgrade->getStages())
                runStage(stage, doc);
    for (const RegisterDagDocumentUpgrade* upgrade : m_named)
        for (ADocument* doc : docs)
            runStage(upgrade->getStage(), doc);
}

void DocumentUpgradeRun::runStage(const DocumentUpgradeStage2& stage, ADocument* doc) {
    runStage(*getOrCreateUpgrader(stage.keeper->getFactory()), stage.iterationOptions, stage.test, doc);
}

void DocumentUpgradeRun::runStage(DocumentUpgrader& upgrader, int, const ElemRecIterTest* test, ADocument* doc) {
    const DocumentUpgradeContext context(doc, m_stored.documentNumber);
    const auto control = upgrader.documentUpgrade(context);
    if (control == DocumentUpgrader::SkipElements || control == DocumentUpgrader::StopVisiting)
        return;
    if (control == DocumentUpgrader::VisitElements && test) {
        for (ElementId id : doc->getElementTable().getIds(test->getRestrictingClass())) {
            const ElemRecAccess record(doc, id);
            if (!record || !(*test)(&record))
                continue;
            const auto answer = upgrader.singleElementUpgrade(context, doc->getElement(id));
            if (Element* element = doc->getElement(id))
                upgrader.singleElementUpgradeEnd(context, element);
            if (answer == DocumentUpgrader::StopVisiting)
                break;
        }
    }
    upgrader.documentUpgradeEnd(context);
}

DocumentUpgrader* DocumentUpgradeRun::getOrCreateUpgrader(DocumentUpgradeKeeper::Factory factory) {
    std::unique_ptr<DocumentUpgrader>& upgrader = m_upgraders[factory];
    if (!upgrader)
        upgrader.reset(factory());
    return upgrader.get();
}

DocumentUpgradeRun* DocumentUpgradeRun::find(const ADocument* doc) {
    const auto& runs = currentRuns();
    for (auto run = runs.rbegin(); run != runs.rend(); ++run)
        if (doc && ((*run)->m_hostDoc == doc || (*run)->m_hostDoc == doc->getMainDocument()))
            return *run;
    return nullptr;
}

std::vector<AString> DocumentUpgradeRun::findCycle() {
    std::vector<AString> names;
    for (const auto* upgrade : orderNamed().getCycle())
        names.push_back(upgrade->getHandle().getName());
    for (const auto* upgrade : orderIndependent().getCycle())
        names.push_back(AString(upgrade->getKey().getName()));
    return names;
}

// --- Reaching the run from outside

DocumentUpgradeContext::DocumentUpgradeContext(ADocument* doc) : m_doc(doc) {
    const DocumentUpgradeRun* run = DocumentUpgradeRun::find(doc);
    m_documentVersion = run ? run->getStoredDocumentNumber() : DocumentFile::s_documentNumber;
}

DocumentUpgrader* DocumentUpgradeKeeper::getOrCreateMethodsForCurrentUpgrade(const DocUpgradeKey& key) {
    DocumentUpgradeRun* run = DocumentUpgradeRun::find(key.getHostDocument());
    return run ? run->getOrCreateUpgrader(m_factory) : nullptr;
}

DocumentUpgrader& getDocumentUpgrader(DocumentUpgradeKeeper& keeper, const DocUpgradeKey& key) {
    DocumentUpgrader* upgrader = keeper.getOrCreateMethodsForCurrentUpgrade(key);
    if (!upgrader)
        throw InternalException(FunctionId(A_SOURCE, __LINE__, "getDocumentUpgrader"),
                                "Illegal call of getDocumentUpgrader() outside of the upgrade sequence.");
    return *upgrader;
}

DocumentUpgrader& getDocumentUpgrader(DocumentUpgradeKeeper& keeper, const ClassUpgradeContext& context) {
    return getDocumentUpgrader(keeper, DocUpgradeKey(context.getDocument()));
}
