// Owner<T> owns and deletes an object; plain pointers don't own anything. OwnerArr<T> owns many. An object can't have
// two owners: giving an owner the object that it already holds throws DualOwnership and changes nothing.
#pragma once

#include "Ostrel/Arr.h"

#include <cstddef>
#include <type_traits>
#include <utility>

// Keeps heap objects under a single deleting pointer, alone in an Owner or as a sequence in an
// OwnerArr. Ownership moves by emptying the source with release(); assignment and reset(T*) then
// store the pointer through take(), which refuses the object already held and deletes the previous
// one. OwnerArr builds on these moves, so inserting and taking over shift pointers without copying
// objects, while its iterators and index operator hand out plain pointers that own nothing.
[[noreturn]] void throwDualOwnership();

template <class T>
class Owner {
public:
    Owner() = default;
    Owner(std::nullptr_t) {}
    explicit Owner(T* object) : m_object(object) {}
    Owner(Owner&& other) noexcept : m_object(other.release()) {}
    // Accepts owners of derived classes. Deletion then runs through a T*, so T needs a virtual
    // destructor if U is a different class.
    template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
    Owner(Owner<U>&& other) noexcept : m_object(other.release()) {}
    Owner(const Owner&) = delete;
    ~Owner() { delete m_object; }

    Owner& operator=(Owner&& other) {
        if (this != &other)
            take(other.release());
        return *this;
    }
    template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
    Owner& operator=(Owner<U>&& other) {
        take(other.release());
        return *this;
    }
    Owner& operator=(const Owner&) = delete;
    Owner& operator=(std::nullptr_t) {
        reset();
        return *this;
    }

    T* get() const { return m_object; }
    // Neither this nor operator* checks for null, so test the owner first if it may be empty.
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    friend bool operator==(const Owner& owner, std::nullptr_t) { return !owner.m_object; }

    // The caller becomes responsible for deleting the result.
    T* release() noexcept { return std::exchange(m_object, nullptr); }
    // The member is already null while the destructor runs, so code reached from there doesn't
    // find the dying object in this owner.
    void reset() { delete std::exchange(m_object, nullptr); }
    void reset(T* object) { take(object); }
    void swap(Owner& other) noexcept { std::swap(m_object, other.m_object); }
    friend void swap(Owner& a, Owner& b) noexcept { a.swap(b); }

private:
    void take(T* object) {
        // Must come before the deletion: otherwise the held object would be deleted and its
        // dangling pointer stored again. Null passes and just empties the owner.
        if (object && object == m_object)
            throwDualOwnership();
        delete std::exchange(m_object, nullptr);
        m_object = object;
    }
    T* m_object = nullptr;
};

// An array that owns its objects. May contain nulls.
template <class T>
class OwnerArr {
public:
    // Yields pointers by value, so a loop can change the objects but can't replace an entry;
    // ownerAt gives access for that.
    class iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = T*;
        using difference_type = std::ptrdiff_t;
        using pointer = T* const*;
        using reference = T*;
        iterator() = default;
        explicit iterator(const Owner<T>* at) : m_at(at) {}
        T* operator*() const { return m_at->get(); }
        iterator& operator++() {
            ++m_at;
            return *this;
        }
        iterator operator++(int) { return iterator(m_at++); }
        bool operator==(const iterator&) const = default;

    private:
        const Owner<T>* m_at = nullptr;
    };
    using value_type = Owner<T>;

    OwnerArr() = default;
    explicit OwnerArr(int size) { resize(size); }
    OwnerArr(OwnerArr&&) noexcept = default;
    OwnerArr& operator=(OwnerArr&&) noexcept = default;
    OwnerArr(const OwnerArr&) = delete;
    OwnerArr& operator=(const OwnerArr&) = delete;

    int size() const { return m_items.size(); }
    bool empty() const { return m_items.empty(); }
    T* operator[](int index) const { return m_items[index].get(); }
    T* back() const { return m_items.back().get(); }
    iterator begin() const { return iterator(m_items.begin()); }
    iterator end() const { return iterator(m_items.end()); }
    Owner<T>& ownerAt(int index) { return m_items[index]; }
    const Owner<T>& ownerAt(int index) const { return m_items[index]; }

    // The pointer is wrapped before the array grows, so the object is deleted if growing throws.
    void append(T* object) { append(Owner<T>(object)); }
    void append(Owner<T> object) { m_items.push_back(std::move(object)); }
    void set(int index, Owner<T> object) { m_items[index] = std::move(object); }
    void insertAt(int index, Owner<T> object) {
        // An index equal to the size is allowed and appends. The check precedes any change to the
        // array, but the object was passed by value and is deleted if this throws.
        if (index < 0 || index > size())
            throwIndexOutOfRange(index, size());
        m_items.push_back(std::move(object));
        // Brings the new last entry to its place and keeps the order of the others: inserting X at
        // 1 into A, B, C gives A, B, C, X and then A, X, B, C.
        std::rotate(&m_items[index], m_items.end() - 1, m_items.end());
    }
    Owner<T> release(int index) { return std::move(m_items[index]); }  // leaves a null in its place
    void removeAt(int index) { m_items.removeAt(index); }
    void removeNulls() {
        // The remaining owners move forward in their existing order, so A, null, B becomes A, B.
        m_items.erase(std::remove_if(m_items.begin(), m_items.end(), [](const Owner<T>& o) { return !o; }),
                      m_items.end());
    }
    void resize(int size) { m_items.resize(size); }
    void reserve(int size) { m_items.reserve(size); }
    void clear() { m_items.clear(); }
    void swap(OwnerArr& other) noexcept { m_items.swap(other.m_items); }
    friend void swap(OwnerArr& a, OwnerArr& b) noexcept { a.swap(b); }
    // Moves the objects here. The source keeps its length, filled with nulls.
    void takeOver(OwnerArr const& source) {
        if (this == &source)
            return;
        // Collects the objects in a separate array first, so the old contents stay in place until
        // the swap and are deleted when this local array goes out of scope. Taking over A, B into
        // an array holding C leaves A, B here and two nulls in the source, and deletes C.
        Arr<Owner<T>> taken;
        taken.reserve(source.size());
        for (Owner<T>& object : const_cast<OwnerArr&>(source).m_items)
            taken.push_back(std::move(object));
        m_items.swap(taken);
    }

private:
    Arr<Owner<T>> m_items;
};
