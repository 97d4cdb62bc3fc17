// The parameter values that an element keeps itself: one set for each kind, ascending by parameter id.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

// Stores values of one type by parameter id, and the four subclasses fix that type to int, double,
// AString or ElementId. Each set has its own map, so a caller must know a parameter's kind to ask
// the right one.
template <class T>
class ParamValueSet : public AObject {
public:
    // The pointer leads into the map, so it must not be used once the entry is removed or the set
    // is cleared.
    const T* getParam(ElementId paramId) const {  // null when the id is not there
        auto it = m_values.find(paramId);
        return it == m_values.end() ? nullptr : &it->second;
    }
    Err addParam(ElementId paramId, const T& value) {  // replaces
        m_values[paramId] = value;
        return Err_Success;
    }
    Err removeParam(ElementId paramId) { return m_values.erase(paramId) ? Err_Success : static_cast<Err>(11); }
    // Appends to what the array already holds, so pass an empty one to get just this set's ids.
    void listParams(Arr<ElementId>* ids) const {
        for (const auto& [id, value] : m_values)
            ids->append(id);
    }
    int size() const { return static_cast<int>(m_values.size()); }
    bool isEmpty() const { return m_values.empty(); }
    void clear() { m_values.clear(); }

protected:
    kvo::Map<ElementId, T> m_values;
};

class ParamValueSetInt : public ParamValueSet<int> {
    A_CLASS(ParamValueSetInt)
};
class ParamValueSetDouble : public ParamValueSet<double> {
    A_CLASS(ParamValueSetDouble)
};
class ParamValueSetAString : public ParamValueSet<AString> {
    A_CLASS(ParamValueSetAString)
};
class ParamValueSetElementId : public ParamValueSet<ElementId> {
    A_CLASS(ParamValueSetElementId)
};
