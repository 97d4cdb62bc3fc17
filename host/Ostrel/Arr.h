// The standard array type. Sizes are ints, and an index out of range throws InternalException.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <type_traits>
#include <utility>
#include <vector>

[[noreturn]] void throwIndexOutOfRange(int index, int size);

template <class T>
class Arr {
    // std::vector<bool> packs bits and can't return references, so bools are wrapped.
    struct Bool {
        bool value;
    };
    using Stored = std::conditional_t<std::is_same_v<T, bool>, Bool, T>;

public:
    using value_type = T;
    using iterator = T*;
    using const_iterator = const T*;

    Arr() = default;
    explicit Arr(int size) { resize(size); }
    Arr(int size, const T& value) { resize(size, value); }
    Arr(std::initializer_list<T> values) { append(values.begin(), values.end()); }
    template <class Iterator, class = typename std::iterator_traits<Iterator>::iterator_category>
    Arr(Iterator first, Iterator last) {
        append(first, last);
    }

    int size() const { return static_cast<int>(m_items.size()); }
    bool empty() const { return m_items.empty(); }
    T& operator[](int index) { return data()[checked(index)]; }
    const T& operator[](int index) const { return data()[checked(index)]; }
    T& front() { return (*this)[0]; }
    const T& front() const { return (*this)[0]; }
    T& back() { return (*this)[size() - 1]; }
    const T& back() const { return (*this)[size() - 1]; }
    T* data() { return reinterpret_cast<T*>(m_items.data()); }
    const T* data() const { return reinterpret_cast<const T*>(m_items.data()); }
    T* begin() { return data(); }
    T* end() { return data() + m_items.size(); }
    const T* begin() const { return data(); }
    const T* end() const { return data() + m_items.size(); }

    void append(const T& value) { push_back(value); }
    void append(T&& value) { push_back(std::move(value)); }
    void append(const Arr& other) {
        if (&other == this)
            return append(Arr(other));
        m_items.insert(m_items.end(), other.m_items.begin(), other.m_items.end());
    }
    template <class Iterator>
    void append(Iterator first, Iterator last) {
        for (; first != last; ++first)
            push_back(*first);
    }
    void push_back(const T& value) { emplace_back(value); }
    void push_back(T&& value) { emplace_back(std::move(value)); }
    template <class... Args>
    T& emplace_back(Args&&... args) {
        if constexpr (std::is_same_v<T, bool>)
            m_items.push_back(Bool{T(std::forward<Args>(args)...)});
        else
            m_items.emplace_back(std::forward<Args>(args)...);
        return *(end() - 1);
    }
    void insertAt(int index, const T& value) {
        if (index != size())
            checked(index);
        T copy(value);
        emplace_back(std::move(copy));
        std::rotate(begin() + index, end() - 1, end());
    }
    void removeAt(int index) { m_items.erase(m_items.begin() + checked(index)); }
    void pop_back() { removeAt(size() - 1); }
    void erase(const T* first, const T* last) {
        m_items.erase(m_items.begin() + (first - data()), m_items.begin() + (last - data()));
    }
    void erase(const T* position) { removeAt(static_cast<int>(position - data())); }
    // Removes the first equal value. Returns whether there was one.
    bool remove(const T& value) {
        int index = find(value);
        if (index < 0)
            return false;
        removeAt(index);
        return true;
    }
    int find(const T& value) const {  // -1 if not found
        const T* found = std::find(begin(), end(), value);
        return found == end() ? -1 : static_cast<int>(found - begin());
    }
    bool contains(const T& value) const { return find(value) >= 0; }
    void clear() { m_items.clear(); }
    void reserve(int size) { m_items.reserve(size); }
    void resize(int size) {
        if (size < 0)
            throwIndexOutOfRange(size, this->size());
        m_items.resize(size);
    }
    void resize(int size, const T& value) {
        int old = this->size();
        resize(size);
        if (size > old)
            std::fill(begin() + old, end(), value);
    }
    void swap(Arr& other) noexcept { m_items.swap(other.m_items); }
    friend void swap(Arr& a, Arr& b) noexcept { a.swap(b); }

    friend bool operator==(const Arr& a, const Arr& b) { return std::equal(a.begin(), a.end(), b.begin(), b.end()); }
    friend bool operator<(const Arr& a, const Arr& b) {
        return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end());
    }

private:
    int checked(int index) const {
        if (static_cast<std::size_t>(index) >= m_items.size())
            throwIndexOutOfRange(index, size());
        return index;
    }
    std::vector<Stored> m_items;
};
