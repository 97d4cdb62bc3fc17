// The definition of a failure: severity, message text and possible resolutions. Code that detects the problem posts a
// FailureMessage with the id of the definition. Definitions are registered by static objects:
//
//     static const RegisterFailureDefinition kCannotMakeType =
//         defineFailure(FamilyFailures::CannotMakeType, FailureSeverity::Error, {"String_Family_CantDrawFamily", 6149})
//             .addExtraString({"String_Tovel_FamilyName", 7370})
//             .addDeletion({"String_Family_DeleteType", 6196});
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Transactions/FailureEnumerations.h"

#include <source_location>
#include <vector>

class ARuntimeClass;
class FieldVisit;
class ObjectReader;
class ObjectWriter;

class FailureDefinitionId : public GUIDvalue {
public:
    constexpr FailureDefinitionId() = default;
    constexpr FailureDefinitionId(const GUIDvalue& guid) : GUIDvalue(guid) {}
    constexpr explicit FailureDefinitionId(const char* guid) : GUIDvalue(guid) {}
};

// Stored as a plain GUID.
template <class T>
struct FieldSerialiser;
template <>
struct FieldSerialiser<FailureDefinitionId> {
    static void write(const FailureDefinitionId& value, ObjectWriter& out);
    static void read(FailureDefinitionId& value, ObjectReader& in);
    static bool visit(FailureDefinitionId& value, FieldVisit& visit);
};

class FailureDefinition {
public:
    struct ResolutionType {
        FailureResolutionType::Enum type;
        ResourceId caption;
        const ARuntimeClass* (*resolutionClass)();  // called only after start-up, when all classes are complete
    };

    static FailureDefinition createFailureDefinition(const FailureDefinitionId& id, FailureSeverity::Enum severity,
                                                     const ResourceId& message, const char* sourceFile, int sourceLine);
    FailureDefinition&& addExtraString(const ResourceId& text) &&;
    FailureDefinition&& addResolutionType(FailureResolutionType::Enum type, const ResourceId& caption,
                                          const ARuntimeClass* (*resolutionClass)() = nullptr) &&;
    FailureDefinition&& addDeletion(const ResourceId& caption = {}) &&;  // deletes the elements displayed
    // Displays messages that differ only in their elements as one.
    FailureDefinition&& setIsMergeable_(bool mergeable) &&;

    // Null if the id isn't registered.
    static const FailureDefinition* find(const FailureDefinitionId& id);
    static int getNumRegistered();

    const FailureDefinitionId& getId() const { return m_id; }
    FailureSeverity::Enum getSeverity() const { return m_severity; }
    const ResourceId& getMessage() const { return m_message; }
    const std::vector<ResourceId>& getExtraStrings() const { return m_extraStrings; }
    const std::vector<ResolutionType>& getResolutionTypes() const { return m_resolutionTypes; }
    const ResolutionType* findResolutionType(FailureResolutionType::Enum type) const;
    bool isMergeable() const { return m_mergeable; }
    const char* getSourceFile() const { return m_sourceFile; }
    int getSourceLine() const { return m_sourceLine; }

private:
    FailureDefinitionId m_id;
    FailureSeverity::Enum m_severity = FailureSeverity::None;
    ResourceId m_message;
    std::vector<ResourceId> m_extraStrings;
    std::vector<ResolutionType> m_resolutionTypes;
    const char* m_sourceFile = "";
    int m_sourceLine = 0;
    bool m_mergeable = false;
};

// Records the caller's source location.
inline FailureDefinition defineFailure(const FailureDefinitionId& id, FailureSeverity::Enum severity,
                                       const ResourceId& message,
                                       std::source_location place = std::source_location::current()) {
    return FailureDefinition::createFailureDefinition(id, severity, message, place.file_name(), place.line());
}

// Registered until destroyed, so a module's definitions are removed when it is unloaded.
class RegisterFailureDefinition {
public:
    RegisterFailureDefinition(FailureDefinition&& definition);
    ~RegisterFailureDefinition();
    RegisterFailureDefinition(const RegisterFailureDefinition&) = delete;
    RegisterFailureDefinition& operator=(const RegisterFailureDefinition&) = delete;

private:
    FailureDefinitionId m_id;
};
