/*
 * Gathers the rows of the subject tables and finds, writes, checks and lists parameters through
 * them. getAll builds the list once in table order, and find keeps its own copy sorted by id.
 * Callers look up a row and then call change or isChangeable on it, which use the row's functions.
 * list works on the tables directly, so it also reaches rows without any functions for values.
 */
#include "Parameters/InstanceParam.h"

#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/AtomType.h"

#include <algorithm>

// Excludes rows that only determine where a parameter is listed.
const std::vector<const InstanceParam*>& InstanceParam::getAll() {
    static const std::vector<const InstanceParam*> rows = [] {
        std::vector<const InstanceParam*> answering;
        for (const Table table : {s_ofTypes, s_ofMeasures, s_ofLevels, s_ofColumns, s_ofBehaviour, s_ofServices,
                                  s_ofColumnEnds, s_ofFraming, s_ofPanels, s_ofMeasuresInSchedules,
                                  s_ofLevelsInSchedules, s_ofFramingInSchedules, s_ofReachInSchedules})
            for (const InstanceParam& row : table)
                if (row.read || row.write || row.mayChange)
                    answering.push_back(&row);
        return answering;
    }();
    return rows;
}

// Sorted for fast look-up, because values are read very often.
const InstanceParam* InstanceParam::find(ElementId id) {
    static const std::vector<const InstanceParam*> sorted = [] {
        std::vector<const InstanceParam*> rows = getAll();
        std::ranges::sort(rows, {}, &InstanceParam::id);
        return rows;
    }();
    // Ids must be unique among these rows; of two equal ones, only one would ever be found.
    const auto row = std::ranges::lower_bound(sorted, id, {}, &InstanceParam::id);
    return row != sorted.end() && (*row)->id == id ? *row : nullptr;
}

Err InstanceParam::change(FamilyInstance* instance, const ParameterValue& value) const {
    if (const Err err = write ? write(instance, value) : Err_NotFound)
        return err;
    // The value is read back because the writer may have adjusted it. Such rows need a reader that
    // returns a value after a successful write.
    if (repeated == Repeated::KeepsItsChoice)
        instance->setParameterStorage(id, read(*instance)->asStorage());
    instance->markAtomTouched(AtomType::Param, id);
    return Err_Success;
}

TrueFalseMaybe InstanceParam::isChangeable(const FamilyInstance& instance) const {
    if (mayChange && !mayChange(instance))
        return TrueFalseMaybe::False;
    // The value's error distinguishes a missing value (Maybe) from a refused one (False).
    const Err err = getErrFromParameterValue(getValue(instance));
    return err == Err_NotFound || err == Err_NoValue ? TrueFalseMaybe::Maybe
           : write && !err                           ? TrueFalseMaybe::True
                                                     : TrueFalseMaybe::False;
}

void InstanceParam::list(std::initializer_list<Table> tables, const FamilyInstance& instance, Arr<ElementId>* ids) {
    for (const Table table : tables)
        for (const InstanceParam& row : table)
            if (row.isListed && row.isListed(instance) && !ids->contains(row.id))
                ids->append(row.id);
}
