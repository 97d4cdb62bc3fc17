// A shared reference to an immutable object, so copying is cheap. To modify the object, replace it by a changed copy.
// Used for large content such as solids and graphics.
#pragma once

#include <memory>
#include <type_traits>

template <class T>
class SharedConst {
public:
    SharedConst() = default;
    SharedConst(std::nullptr_t) {}
    explicit SharedConst(T* object) : m_object(object) {}  // takes ownership
    const T* get() const { return m_object.get(); }
    const T* operator->() const { return m_object.get(); }
    const T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    bool isShared() const { return m_object.use_count() > 1; }
    void reset(T* object = nullptr) { m_object.reset(object); }
    friend bool operator==(const SharedConst&, const SharedConst&) = default;  // whether both refer to the same object

private:
    std::shared_ptr<const T> m_object;
};
