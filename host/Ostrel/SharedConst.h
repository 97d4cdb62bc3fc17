// A shared reference to an object that nobody changes: copies cost nothing. Whoever wants to write replaces it by a
// changed copy. Heavy content such as solids and graphics trees is shared in this way.
#pragma once

#include <memory>
#include <type_traits>

template <class T>
class SharedConst {
public:
    SharedConst() = default;
    SharedConst(std::nullptr_t) {}
    explicit SharedConst(T* object) : m_object(object) {}  // takes it over
    const T* get() const { return m_object.get(); }
    const T* operator->() const { return m_object.get(); }
    const T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    bool isShared() const { return m_object.use_count() > 1; }
    void reset(T* object = nullptr) { m_object.reset(object); }
    friend bool operator==(const SharedConst&, const SharedConst&) = default;  // the same object

private:
    std::shared_ptr<const T> m_object;
};
