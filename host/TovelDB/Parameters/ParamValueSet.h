// The parameter values stored in an element itself: one set per type, sorted by parameter id.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

// Operations common to all four sets. getParam returns null for an unknown id; removeParam returns Err_NotFound.
template <class Set, class T>
class ParamValueSetOperations {
public:
    // The pointer leads to the value inside the map, so it must not be used after that entry has
    // been removed.
    const T* getParam(ElementId paramId) const {
        auto it = values().find(paramId);
        return it == values().end() ? nullptr : &it->second;
    }
    Err addParam(ElementId paramId, const T& value) {  // replaces an existing value
        values()[paramId] = value;
        return Err_Success;
    }
    // A second removal of the same id returns Err_NotFound, because erase then yields zero.
    Err removeParam(ElementId paramId) { return values().erase(paramId) ? Err_Success : Err_NotFound; }
    // Appends without clearing the array first, so one array can collect the ids of several sets.
    void listParams(Arr<ElementId>* ids) const {
        for (const auto& [id, value] : values())
            ids->append(id);
    }
    int size() const { return static_cast<int>(values().size()); }
    bool isEmpty() const { return values().empty(); }
    void clear() { values().clear(); }

private:
    // This base has no data of its own: it casts itself to the derived set and uses the map there.
    // The cast is valid only if Set is the very class that derives from this base. Since m_values
    // is private, each set must also declare the base a friend.
    kvo::Map<ElementId, T>& values() { return static_cast<Set*>(this)->m_values; }
    const kvo::Map<ElementId, T>& values() const { return static_cast<const Set*>(this)->m_values; }
};

class ParamValueSetInt : public AObject, public ParamValueSetOperations<ParamValueSetInt, int> {
    A_CLASS(ParamValueSetInt)
    friend ParamValueSetOperations;
    kvo::Map<ElementId, int> m_values;
};
class ParamValueSetDouble : public AObject, public ParamValueSetOperations<ParamValueSetDouble, double> {
    A_CLASS(ParamValueSetDouble)
    friend ParamValueSetOperations;
    kvo::Map<ElementId, double> m_values;
};
class ParamValueSetAString : public AObject, public ParamValueSetOperations<ParamValueSetAString, AString> {
    A_CLASS(ParamValueSetAString)
    friend ParamValueSetOperations;
    kvo::Map<ElementId, AString> m_values;
};
// Ids occur in two roles here: the key names the parameter, the mapped id is its value.
class ParamValueSetElementId : public AObject, public ParamValueSetOperations<ParamValueSetElementId, ElementId> {
    A_CLASS(ParamValueSetElementId)
    friend ParamValueSetOperations;
    kvo::Map<ElementId, ElementId> m_values;
};
