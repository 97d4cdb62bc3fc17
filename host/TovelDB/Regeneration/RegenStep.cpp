/*
 * Holds the default behaviour of steps and the implementation of DoNothingStep. A step reaches the
 * current regeneration through its execution data, which the engine fills in, and the document's
 * repository through the document it is given.
 */
#include "TovelDB/Regeneration/RegenStep.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/AString.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <cstdlib>
#include <memory>
#include <typeinfo>

#include <cxxabi.h>

A_CLASS_DEF(IsAboutToDoNothingData, AObject, A_KIND_ONLY)
A_CLASS_DEF(RegenTempDataEntry, AObject, A_KIND_ONLY)
A_CLASS_DEF(WildcardRegenTempDataEntry, RegenTempDataEntry, A_KIND_ONLY)

IsAboutToDoNothingData::~IsAboutToDoNothingData() = default;
RegenTempDataEntry::~RegenTempDataEntry() = default;
RegenStep::~RegenStep() = default;

// `parents` must not be null, because null would make the step do its work.
Err RegenStep::getParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    return executeOrGetParents(doc, parents);
}

Owner<FailureMessage> RegenStep::getFailureMessageForCircularChain(const ControlledConstDocAccess&,
                                                                   const kvo::Set<ElementId>&, bool) const {
    return nullptr;
}

// typeid sees the actual class of the step, so subclasses needn't override this. The demangled
// name is allocated with malloc, hence std::free; if demangling fails, the raw name is used.
void RegenStep::appendStepName(AString* text) const {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, &status), std::free);
    *text += status == 0 ? name.get() : typeid(*this).name();
}

const kvo::Set<Atom>* RegenStepExecutionData::getRegeneratingAtoms() const {
    return m_engine ? &m_engine->getRegeneratingAtoms() : nullptr;
}

// Returns a shared empty set when there is no execution data or no engine, so callers needn't
// check for null.
const kvo::Set<Atom>& RegenStep::getRegeneratingAtoms() const {
    static const kvo::Set<Atom> kNone;
    return m_executionData && m_executionData->getRegeneratingAtoms() ? *m_executionData->getRegeneratingAtoms()
                                                                      : kNone;
}

void RegenStep::touchAtomsDeferred(ADocument* doc, const Arr<Atom>& atoms) {
    doc->getRegenStepRepository()->touchAtomsDeferred(atoms);
}

// Replaces the previous parents, including those from addParent().
void DoNothingStep::setParents(const Arr<Atom>& parents) { m_parents.assign(parents.begin(), parents.end()); }

// Appends to the list without clearing it. With null there is no work, and the step still succeeds
// without reporting that it did nothing.
Err DoNothingStep::executeOrGetParents(const ControlledDocAccess&, Arr<Atom>* parents) {
    if (parents) {
        for (const Atom& parent : m_parents)
            parents->append(parent);
    }
    return Err_Success;
}
