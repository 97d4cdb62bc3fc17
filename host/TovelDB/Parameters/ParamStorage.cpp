/*
 * Compares, orders, hashes and prints a value whose type tag selects the one field that counts;
 * the other fields are ignored. Equality allows for rounding errors, while the order and the hash
 * use the exact number. Values without a type are equal to each other, hash to 0 and print as
 * "none".
 */
#include "TovelDB/Parameters/ParamStorage.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"

#include <cmath>

A_RECORD_DEF(ParamStorage)
A_FIELDS(ParamStorage, 0, A_F(m_type), A_F(m_int), A_F(m_double), A_F(m_id), A_F(m_string))

bool ParamStorage::isFinite() const { return std::isfinite(m_double); }

bool ParamStorage::operator==(const ParamStorage& other) const {
    if (m_type != other.m_type)
        return false;
    switch (m_type) {
        case StorageTypeEnum::STU_INT:
            return m_int == other.m_int;
        case StorageTypeEnum::STU_DOUBLE:
            // The second test is for equal infinities, whose difference is NaN and fails the
            // first. The third makes two NaNs equal, so that storing NaN again doesn't count as a
            // change.
            return std::fabs(m_double - other.m_double) <= kVecTolerance || m_double == other.m_double ||
                   (std::isnan(m_double) && std::isnan(other.m_double));
        case StorageTypeEnum::STU_STRING:
            return m_string == other.m_string;
        case StorageTypeEnum::STU_ELEMENTID:
            return m_id == other.m_id;
        default:
            return true;
    }
}

namespace {

template <class T>
int compareValues(const T& a, const T& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

}  // namespace

// Leaves out the tolerance because an order needs transitive equality. With a tolerance t, 0 would
// equal 0.8t and 0.8t would equal 1.6t, but 0 would not equal 1.6t.
int ParamStorage::compare(const ParamStorage& other) const {
    // Different types are ordered by their enum numbers, whatever the values: the integer 5 comes
    // before the double 1.0, because STU_INT is 1 and STU_DOUBLE is 2.
    if (m_type != other.m_type)
        return m_type < other.m_type ? -1 : 1;
    switch (m_type) {
        case StorageTypeEnum::STU_INT:
            return compareValues(m_int, other.m_int);
        case StorageTypeEnum::STU_DOUBLE: {
            const bool isNan = std::isnan(m_double);
            const bool otherIsNan = std::isnan(other.m_double);
            // NaN against 3.0 gives 1 - 0 = 1, the reverse gives -1, and two NaNs give 0. With <
            // alone, NaN would count as equal to every number.
            if (isNan || otherIsNan)
                return int(isNan) - int(otherIsNan);  // NaN comes after all numbers
            return compareValues(m_double, other.m_double);
        }
        case StorageTypeEnum::STU_STRING:
            return m_string.compare(other.m_string);
        case StorageTypeEnum::STU_ELEMENTID:
            return compareValues(m_id, other.m_id);
        default:
            return 0;
    }
}

std::size_t ParamStorage::computeHash() const {
    switch (m_type) {
        case StorageTypeEnum::STU_INT:
            return std::hash<int>()(m_int);
        case StorageTypeEnum::STU_DOUBLE:
            return std::hash<double>()(m_double);
        case StorageTypeEnum::STU_STRING:
            return std::hash<AString>()(m_string);
        case StorageTypeEnum::STU_ELEMENTID:
            return std::hash<ElementId>()(m_id);
        default:
            return 0;
    }
}

AString ParamStorage::asString() const {
    switch (m_type) {
        case StorageTypeEnum::STU_INT:
            return AString::format("%d", m_int);
        case StorageTypeEnum::STU_DOUBLE:
            // 17 significant digits are enough to tell any two different doubles apart.
            return AString::format("%.17g", m_double);
        case StorageTypeEnum::STU_STRING:
            return "\"" + m_string + "\"";
        case StorageTypeEnum::STU_ELEMENTID:
            return AString::format("id %d", m_id.getInt());
        default:
            return "none";
    }
}
