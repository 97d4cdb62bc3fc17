#include "Parameters/InstanceParam.h"

#include "Instances/FamilyInstance.h"

#include <algorithm>

const std::vector<const InstanceParam*>& InstanceParam::getAll() {
    static const std::vector<const InstanceParam*> rows = [] {
        std::vector<const InstanceParam*> answering;
        for (const Table table : {s_ofLevels, s_ofColumns, s_ofBehaviour, s_ofColumnEnds, s_ofFraming,
                                  s_ofLevelsInSchedules, s_ofFramingInSchedules})
            for (const InstanceParam& row : table)
                if (row.read)
                    answering.push_back(&row);
        return answering;
    }();
    return rows;
}

// Values are read more often than anything else is asked.
const InstanceParam* InstanceParam::find(ElementId id) {
    static const std::vector<const InstanceParam*> sorted = [] {
        std::vector<const InstanceParam*> rows = getAll();
        std::ranges::sort(rows, {}, &InstanceParam::id);
        return rows;
    }();
    const auto row = std::ranges::lower_bound(sorted, id, {}, &InstanceParam::id);
    return row != sorted.end() && (*row)->id == id ? *row : nullptr;
}

Err InstanceParam::change(FamilyInstance* instance, const ParameterValue& value) const {
    const Err err = write ? write(instance, value) : Err_NotFound;
    if (!err && repeated == Repeated::KeepsItsChoice)
        instance->setParameterStorage(id, read(*instance)->asStorage());
    return err;
}

bool InstanceParam::isChangeable(const FamilyInstance& instance) const {
    return write && (!mayChange || mayChange(instance)) && !getErrFromParameterValue(read(instance));
}

void InstanceParam::list(std::initializer_list<Table> tables, const FamilyInstance& instance, Arr<ElementId>* ids) {
    for (const Table table : tables)
        for (const InstanceParam& row : table)
            if (row.isListed && row.isListed(instance) && !ids->contains(row.id))
                ids->append(row.id);
}
