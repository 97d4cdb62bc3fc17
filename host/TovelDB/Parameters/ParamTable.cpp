// Keeps one table of parameter definitions for the process and fills it on demand. Constructing a
// ParamTableInit only registers a function; ParamTable::get() later runs the functions that
// haven't been called yet, and addParam tags each definition with the owner of the function that
// is running. The destructor uses that tag to remove the definitions again. Lookups don't lock or
// fill anything themselves, so they rely on get() having been called first. An id that no function
// has defined falls back to a plain definition derived from the list of built-in parameters.
#define A_SOURCE "Param\\ParamTable"
#include "TovelDB/Parameters/ParamTable.h"

#include "Ostrel/AString.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace {

// The fill functions in order of registration, and the definitions added by each.
struct Registration {
    // Address of the ParamTableInit. It serves only as a tag to compare with and is never
    // dereferenced.
    const void* m_owner;
    // The constructors set one of the two pointers and leave the other null; get() calls the one
    // that is set.
    ParamTableInit::FillFunction m_function;
    ParamTableInit::FillProcedure m_procedure;
    bool m_isCalled = false;
};

struct Tables {
    // Recursive, because a fill function may call ParamTable::get() or register another function
    // on the same thread.
    std::recursive_mutex m_mutex;  // held while filling; the tables are read-only afterwards
    std::atomic<bool> m_isFilled = false;
    std::vector<Registration> m_registrations;
    // The second part of each entry is the owner that added it, or null if it was added while no
    // fill function was running.
    std::map<ElementId, std::pair<std::unique_ptr<ParamDef>, const void*>> m_definitions;
    const void* m_filling = nullptr;
};

Tables& getTables() {
    static Tables* s_tables = new Tables;  // never destroyed, because registrations may outlive other statics
    return *s_tables;
}

// Computed on demand.
constexpr ElementId kComputed[] = {
    CONTINUOUS_FOOTING_LENGTH,
    CONTINUOUS_FOOTING_WIDTH,
    HOST_AREA_COMPUTED,
    HOST_VOLUME_COMPUTED,
    INSTANCE_ROOM_NAME,
    INSTANCE_ROOM_NUMBER,
    SHEET_HEIGHT,
    SHEET_SCALE,
    SHEET_WIDTH,
    STRUCTURAL_ELEVATION_AT_BOTTOM,
    STRUCTURAL_ELEVATION_AT_BOTTOM_SURVEY,
    STRUCTURAL_ELEVATION_AT_TOP,
    STRUCTURAL_ELEVATION_AT_TOP_SURVEY,
    STRUCTURAL_REFERENCE_LEVEL_ELEVATION,
};

// Returns null for a storage type other than these four, and the caller then leaves the parameter
// out.
std::unique_ptr<ParamDef> makePlainDefinition(const BuiltInParam& param) {
    const std::string name = param.name;
    switch (param.storage) {
        case BuiltInParam::Integer:
            return std::make_unique<ParamDefInt>(param.id);
        case BuiltInParam::Text:
            return std::make_unique<ParamDefString>(param.id);
        case BuiltInParam::ElementId:
            return std::make_unique<ParamDefElementId>(param.id);
        case BuiltInParam::Double:
            // The allowed values must match those of user parameters, so that a family's own Width can become that of
            // its category.
            return std::make_unique<ParamDefValue>(
                param.id, static_cast<UnitType::Enum>(param.unit),
                name.ends_with("_WIDTH") || name.ends_with("_HEIGHT") ? AllowedValues::Entered : AllowedValues::Offset);
    }
    return nullptr;
}

// Stores the name derived from the constant, so that it survives copying the definition for another parameter.
void keepName(ParamDef* definition) { definition->setName_(definition->getName()); }

// Definitions of built-in parameters that aren't in the table.
const std::map<ElementId, std::unique_ptr<ParamDef>>& getPlainDefinitions() {
    static const auto* kDefinitions = [] {
        auto* definitions = new std::map<ElementId, std::unique_ptr<ParamDef>>;
        // The list ends with an entry whose name is null. The map is built once and never
        // destroyed, so pointers to these definitions stay valid until the process ends.
        for (const BuiltInParam* param = builtInParams(); param->name; ++param)
            if (std::unique_ptr<ParamDef> definition = makePlainDefinition(*param)) {
                keepName(definition.get());
                definition->setReadOnly(isOneOf(param->id, kComputed));
                definitions->emplace(param->id, std::move(definition));
            }
        return definitions;
    }();
    return *kDefinitions;
}

}  // namespace

// Removes the category prefix from the names of sizes, so that a door has a "Width" like any other family.
AString getBuiltInParamName(ElementId id) {
    const BuiltInParam* param = builtInParams();
    // An unknown id stops at the end entry and gives an empty name.
    while (param->name && !(param->id == id))
        ++param;
    std::string name = param->name ? param->name : "";
    // The suffix has to go first, because the loop below compares whole names: DOOR_WIDTH_PARAM
    // becomes DOOR_WIDTH and then WIDTH. A name like DOOR_FRAME_WIDTH matches no combination and
    // keeps its prefix.
    if (name.size() > 6 && name.ends_with("_PARAM"))
        name.resize(name.size() - 6);
    for (const char* prefix : {"FAMILY_", "DOOR_", "WINDOW_", "FURNITURE_", "CURTAIN_WALL_PANELS_"})
        for (const char* size : {"WIDTH", "HEIGHT", "THICKNESS"})
            if (name == std::string(prefix) + size)
                name = size;
    bool startsWord = true;
    // Underscores become blanks and only the first letter of each word keeps its case, so the
    // capitals in the result come from the constant itself.
    for (char& c : name) {
        if (c == '_')
            c = ' ';
        else if (!startsWord)
            c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        startsWord = c == ' ';
    }
    return AString(name.c_str());
}

// The definition is owned from the first line on, so a rejected duplicate is deleted here and the
// caller must not use its pointer after an error.
Err ParamTable::addParam(ParamDef* definition) {
    std::unique_ptr<ParamDef> owned(definition);
    if (!owned)
        return Err_InvalidInput;
    Tables& tables = getTables();
    const ElementId id = owned->getParamId();
    if (tables.m_definitions.count(id))
        return A_WARNED(Err_AlreadyPresent, AString::format("Parameter %d is defined twice", id.getInt()));
    keepName(owned.get());
    tables.m_definitions.emplace(id, std::make_pair(std::move(owned), tables.m_filling));
    return Err_Success;
}

// Definitions added by fill functions take precedence over plain ones. The result is null only if
// the id is in neither map.
const ParamDef* ParamTable::getParamDef(ElementId id) const {
    const Tables& tables = getTables();
    if (auto it = tables.m_definitions.find(id); it != tables.m_definitions.end())
        return it->second.first.get();
    auto it = getPlainDefinitions().find(id);
    return it == getPlainDefinitions().end() ? nullptr : it->second.get();
}

bool ParamTable::isDefined(ElementId id) const { return getTables().m_definitions.count(id) > 0; }
int ParamTable::getNumDefinitions() const { return static_cast<int>(getTables().m_definitions.size()); }

const ParamTable& ParamTable::get() {
    static ParamTable s_table;
    Tables& tables = getTables();
    // The flag is set only after filling has finished, so a thread that sees it set can skip the
    // lock.
    if (tables.m_isFilled)
        return s_table;
    const std::lock_guard lock(tables.m_mutex);
    const void* const outer = tables.m_filling;  // a fill function may look something up
    // The size is read again in each round, so functions registered during the filling are run as
    // well.
    for (size_t i = 0; i < tables.m_registrations.size(); ++i) {
        if (tables.m_registrations[i].m_isCalled)
            continue;
        // Marked before the call, so that a nested get() skips the function that is still running
        // instead of calling it without end.
        tables.m_registrations[i].m_isCalled = true;
        // A copy, because the function may register another one, and the growing vector would then
        // invalidate a reference.
        const Registration registration = tables.m_registrations[i];
        tables.m_filling = registration.m_owner;
        if (registration.m_function)
            registration.m_function(&s_table);
        else
            registration.m_procedure(&s_table);
        // After a nested call, the outer function goes on adding definitions, and these must carry
        // its own tag again.
        tables.m_filling = outer;
    }
    // A nested call has a non-null outer owner and leaves the flag false, since the outer function
    // hasn't finished. Only the outermost call sets it.
    tables.m_isFilled = !outer;
    return s_table;
}

namespace {
void enter(const Registration& registration) {
    Tables& tables = getTables();
    const std::lock_guard lock(tables.m_mutex);
    tables.m_registrations.push_back(registration);
    tables.m_isFilled = false;
}
}  // namespace

ParamTableInit::ParamTableInit(FillFunction fill, bool) { enter({this, fill, nullptr}); }
ParamTableInit::ParamTableInit(FillProcedure fill, bool) { enter({this, nullptr, fill}); }

// Deletes the definitions as well, so pointers to them from getParamDef must not be used any
// longer. Their ids then get the plain definition, if there is one.
ParamTableInit::~ParamTableInit() {
    Tables& tables = getTables();
    const std::lock_guard lock(tables.m_mutex);
    std::erase_if(tables.m_registrations, [this](const Registration& entry) { return entry.m_owner == this; });
    std::erase_if(tables.m_definitions, [this](const auto& entry) { return entry.second.second == this; });
}
