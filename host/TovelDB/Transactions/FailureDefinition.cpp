// The registry counts the registrations of each definition, because several source files may register the same one. It
// stays until the last of them is unloaded.
#include "TovelDB/Transactions/FailureDefinition.h"

#include "Ostrel/AString.h"
#include "Ostrel/DllStatics.h"
#include "Ostrel/FieldTypes.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"
#include "TovelDB/Transactions/FailureResolution.h"

#include <map>

namespace {

struct Entry {
    FailureDefinition definition;
    // Goes up with a registration and down when a RegisterFailureDefinition is destroyed. At 0 the
    // entry is erased.
    int registrations = 0;
};

std::map<FailureDefinitionId, Entry>& registry() {
    // Created on first use, because static objects in other source files may register before this
    // file's statics are initialised. It is deliberately not deleted, so that their destructors
    // can still use it at exit.
    static auto* entries = new std::map<FailureDefinitionId, Entry>;
    return *entries;
}

// The source location is left out, because the same definition registered by two files has two
// locations. Resolution types are compared by number only.
bool haveSameContent(const FailureDefinition& a, const FailureDefinition& b) {
    return a.getSeverity() == b.getSeverity() && a.getMessage() == b.getMessage() &&
           a.getExtraStrings() == b.getExtraStrings() && a.getResolutionTypes().size() == b.getResolutionTypes().size();
}

std::string describeSource(const FailureDefinition& definition) {
    return std::string(definition.getSourceFile()) + ':' + std::to_string(definition.getSourceLine());
}

}  // namespace

FailureDefinition FailureDefinition::createFailureDefinition(const FailureDefinitionId& id,
                                                             FailureSeverity::Enum severity, const ResourceId& message,
                                                             const char* sourceFile, int sourceLine) {
    FailureDefinition definition;
    definition.m_id = id;
    definition.m_severity = severity;
    definition.m_message = message;
    // Only the pointer is kept, so the text must live as long as the definition.
    definition.m_sourceFile = sourceFile;
    definition.m_sourceLine = sourceLine;
    return definition;
}

// Works on a temporary and returns a reference to that same object. The chain must therefore be
// used up within its full expression, for example by the constructor of RegisterFailureDefinition.
FailureDefinition&& FailureDefinition::addExtraString(const ResourceId& text) && {
    m_extraStrings.push_back(text);
    return std::move(*this);
}

FailureDefinition&& FailureDefinition::addResolutionType(FailureResolutionType::Enum type, const ResourceId& caption,
                                                         const ARuntimeClass* (*resolutionClass)()) && {
    m_resolutionTypes.push_back({type, caption, resolutionClass});
    return std::move(*this);
}

FailureDefinition&& FailureDefinition::addDeletion(const ResourceId& caption) && {
    // Passes the address of the function without calling it, since this runs during static
    // initialisation.
    return std::move(*this).addResolutionType(FailureResolutionType::DeleteElements, caption,
                                              &DeleteElements::s_GetARunTimeClass);
}

FailureDefinition&& FailureDefinition::setIsMergeable_(bool mergeable) && {
    m_mergeable = mergeable;
    return std::move(*this);
}

// The pointer stays valid while other ids are added or removed, because map entries don't move,
// but not after the last registration of this id has ended.
const FailureDefinition* FailureDefinition::find(const FailureDefinitionId& id) {
    auto found = registry().find(id);
    return found == registry().end() ? nullptr : &found->second.definition;
}

// Returns the first match in the order of the addResolutionType calls. If two Custom resolutions
// were added, the second can't be reached this way.
const FailureDefinition::ResolutionType* FailureDefinition::findResolutionType(FailureResolutionType::Enum type) const {
    for (const ResolutionType& resolution : m_resolutionTypes)
        if (resolution.type == type)
            return &resolution;
    return nullptr;
}

int FailureDefinition::getNumRegistered() { return static_cast<int>(registry().size()); }

// The id is copied before the definition is moved from, because the destructor needs it to find
// the entry.
RegisterFailureDefinition::RegisterFailureDefinition(FailureDefinition&& definition) : m_id(definition.getId()) {
    Entry& entry = registry()[m_id];
    // A new entry starts at 0, so the first registration stores its definition and leaves 1. A
    // second one sees 1, is only compared with the stored definition, and leaves 2.
    if (entry.registrations++ == 0)
        entry.definition = std::move(definition);
    else if (!haveSameContent(entry.definition, definition))
        refuseRegistration("Two failures have the id " + m_id.toString().str() + ": " +
                           describeSource(entry.definition) + " and " + describeSource(definition));
}

RegisterFailureDefinition::~RegisterFailureDefinition() {
    auto found = registry().find(m_id);
    // With two registrations, the first destructor goes from 2 to 1 and keeps the entry, and the
    // second reaches 0 and erases it.
    if (found != registry().end() && --found->second.registrations == 0)
        registry().erase(found);
}

void FieldSerialiser<FailureDefinitionId>::write(const FailureDefinitionId& value, ObjectWriter& out) {
    out.writeText(value.toString());
}

void FieldSerialiser<FailureDefinitionId>::read(FailureDefinitionId& value, ObjectReader& in) {
    // Only the text is checked. An id that isn't registered is read without an error, and find
    // then returns null for it.
    if (!value.parse(in.readText()))
        in.fail("not the id of a failure");
}

bool FieldSerialiser<FailureDefinitionId>::visit(FailureDefinitionId&, FieldVisit&) { return false; }
