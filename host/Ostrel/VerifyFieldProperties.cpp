/*
 * Runs through the field tables of all registered classes and refuses registration for duplicate
 * names, mismatching value types or too many entries. The check is handed to StartupCheck by a
 * constant, so nothing here calls it directly.
 */
#include "Ostrel/VerifyFieldProperties.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DllStatics.h"

#include <set>
#include <string>

bool VerifyFieldProperties::verify(const ARuntimeClass* itsClass, std::size_t size, std::size_t alignment) {
    // A class alignment of 0 means that it isn't known, so only the size is compared.
    return itsClass->getSize() == size && (!itsClass->getAlignment() || itsClass->getAlignment() == alignment);
}

namespace {
void verifyAllTables() {
    for (const ARuntimeClass* itsClass : ARuntimeClass::getAllClasses()) {
        const ADDTable* table = itsClass->getFields();
        if (!table)
            continue;
        const auto refuse = [&](const char* field, const char* why) {
            refuseRegistration(std::string("The field ") + itsClass->getName() + '.' + field + ' ' + why);
        };
        // Shared by the three lists, so a current field can't reuse the name of an obsolete one.
        std::set<std::string_view> names;
        const auto check = [&](const char* name, const FieldType* type) {
            if (!names.insert(name).second)
                refuse(name, "is listed twice.");
            if (type && !type->verify())
                refuse(name, "contains objects whose size differs from that of their class: rebuild the module.");
        };
        for (const ADDEntry& entry : table->getEntries())
            check(entry.name, entry.type);
        for (const ADetached& detached : table->getDetached())
            check(detached.name, detached.type);
        // Obsolete fields have no type to verify, only a name to reserve.
        for (const ADDObsolete& obsolete : table->getObsolete())
            check(obsolete.name, nullptr);
        // Names the first entry beyond the limit, which exists because the size is greater.
        if (table->getEntries().size() > ADDTable::kMaxEntries)
            refuse(table->getEntries()[ADDTable::kMaxEntries].name, "exceeds the maximum number of fields.");
    }
}
const StartupCheck kCheck(verifyAllTables);
}  // namespace
