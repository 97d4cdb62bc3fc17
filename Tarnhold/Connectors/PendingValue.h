// A value computed by an analysis. It replaces the committed one at the end of the regeneration.
#pragma once

#include "Ostrel/VecOps.h"
#include "TovelDB/Document/Element.h"

template <class T>
class PendingValue {
public:
    // False if nothing will change. The owner may be null. A rollback discards the pending value.
    bool set(const T& value, const T& committed, Element* owner) {
        if (!m_isSet && isSame(value, committed))
            return false;
        if (owner)
            owner->preTouch();
        m_isSet = !isSame(value, committed);
        if (m_isSet)
            m_value = value;
        return m_isSet;
    }
    const T& get(const T& committed) const { return m_isSet ? m_value : committed; }
    // Whether the pending value differs from the committed one.
    bool isChange(const T& committed) const { return m_isSet && !isSame(m_value, committed); }
    template <class Predicate>
    void forgetIf(const Predicate& isGone) {
        m_isSet = m_isSet && !isGone(m_value);
    }
    T take() {
        m_isSet = false;
        return m_value;
    }

private:
    static bool isSame(const T& a, const T& b) {
        if constexpr (std::is_same_v<T, double>)
            return almostEqual(a, b);
        else
            return a == b;
    }

    T m_value{};
    bool m_isSet = false;
};
