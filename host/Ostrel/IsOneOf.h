// Usage: isOneOf(category, {OST_Doors, OST_Windows}), or with an array or container.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <ranges>

template <class T, std::ranges::input_range Values = std::initializer_list<T>>
constexpr bool isOneOf(const T& value, const Values& values) {
    return std::ranges::find(values, value) != std::ranges::end(values);
}
