// The built-in parameters that components handle themselves, a row each: who shows it, its value, what a change
// does, who may change it, and what becomes of it in rows and groups. All these questions go through the rows, which
// are in tables by subject. A new parameter needs its id and its text (`TovelDB/Document/BuiltInIds.h`), and a row.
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
        KeepsItsOwn,  // a member of a row keeps what was set on it; those of a group are alike
        // The same for a value that also changes by itself: what somebody chose is noted with the component, and
        // counts.
        KeepsItsChoice,
        // The first of a row decides where the others are, but heights of their own. Nobody sets it on one member of a
        // group.
        TellsPlace,
    };

    ElementId id;
    bool (*isListed)(const FamilyInstance&) = nullptr;  // null: its category lists it, if anybody does
    // Null, or a null result: the family or the element has the value.
    Value (*read)(const FamilyInstance&) = nullptr;
    // Null: it can only be read. Err_NotFound: the family or the element writes it.
    Err (*write)(FamilyInstance*, const ParameterValue&) = nullptr;
    bool (*mayChange)(const FamilyInstance&) = nullptr;  // null: wherever it has a value
    Repeated repeated = Repeated::KeepsItsOwn;

    static const InstanceParam* find(ElementId id);  // null: it is handled elsewhere
    static const std::vector<const InstanceParam*>& getAll();
    Value getValue(const FamilyInstance& instance) const { return read ? read(instance) : Value(); }
    Err change(FamilyInstance* instance, const ParameterValue& value) const;
    bool onlyTells(const FamilyInstance& instance) const { return !write && getValue(instance); }
    TrueFalseMaybe isChangeable(const FamilyInstance& instance) const;  // Maybe: the family or the element knows it

    // The tables, in the order in which users see them. What elements of all kinds have comes after the first.
    using Table = std::span<const InstanceParam>;
    static const Table s_ofTypes, s_ofMeasures, s_ofLevels, s_ofColumns, s_ofBehaviour, s_ofServices;
    static const Table s_ofColumnEnds, s_ofFraming, s_ofPanels;
    static const Table s_ofMeasuresInSchedules, s_ofLevelsInSchedules, s_ofFramingInSchedules, s_ofReachInSchedules;
    static void list(std::initializer_list<Table> tables, const FamilyInstance& instance, Arr<ElementId>* ids);

    // ---- Answers of readers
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
