// Built-in parameters that components handle themselves, one table row each: which instances list it, how it is read
// and written, whether it can be changed, and how it behaves in arrays and groups. The tables are divided by subject.
// To add a parameter, define its id and text (`TovelDB/Document/BuiltInIds.h`) and add a row.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/TrueFalseMaybe.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <span>
#include <vector>

class FamilyInstance;

struct InstanceParam {
    using Value = Owner<ParameterValue>;
    enum class Repeated {
        KeepsItsOwn,  // members of an array keep their own values; matching members of groups share one
        // The same, for values that also change automatically: only a value chosen by the user is kept. It is marked as
        // such in the component.
        KeepsItsChoice,
        // Depends on the position. Members of an array follow the first one, but can have their own height. Can't be
        // changed on a single member of a group.
        DescribesPosition,
    };

    ElementId id;
    bool (*isListed)(const FamilyInstance&) = nullptr;  // null: only listed if the category lists it
    // If this or its result is null, the family or the element has the value.
    Value (*read)(const FamilyInstance&) = nullptr;
    // Null if it is read-only. Returns Err_NotFound if the family or the element writes it.
    Err (*write)(FamilyInstance*, const ParameterValue&) = nullptr;
    bool (*mayChange)(const FamilyInstance&) = nullptr;  // null: can be changed if it has a value
    Repeated repeated = Repeated::KeepsItsOwn;

    static const InstanceParam* find(ElementId id);  // null if it is handled elsewhere
    static const std::vector<const InstanceParam*>& getAll();
    Value getValue(const FamilyInstance& instance) const { return read ? read(instance) : Value(); }
    Err change(FamilyInstance* instance, const ParameterValue& value) const;
    bool isReadOnlyFor(const FamilyInstance& instance) const { return !write && getValue(instance); }
    TrueFalseMaybe isChangeable(const FamilyInstance& instance) const;  // Maybe: depends on the family or the element

    // The tables in display order. Parameters that all elements have come after the first one.
    using Table = std::span<const InstanceParam>;
    static const Table s_ofTypes, s_ofMeasures, s_ofLevels, s_ofColumns, s_ofBehaviour, s_ofServices;
    static const Table s_ofColumnEnds, s_ofFraming, s_ofPanels;
    static const Table s_ofMeasuresInSchedules, s_ofLevelsInSchedules, s_ofFramingInSchedules, s_ofReachInSchedules;
    static void list(std::initializer_list<Table> tables, const FamilyInstance& instance, Arr<ElementId>* ids);

    // ---- Results of read functions
    template <class T>
    static Value give(const T& value) {
        return ParameterValue::create(ParamStorage(value));
    }
    static Value give(bool value) { return give(value ? 1 : 0); }
    static Value refuse(Err err) { return Value(new SpecialParameterValue(err)); }
    template <class T>
    static Value giveUnless(Err err, const T& value) {
        return err ? refuse(err) : give(value);
    }
};
