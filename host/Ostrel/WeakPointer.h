// WeakPointer<T> becomes null when the object is destroyed. The object's class must be derived from ReferenceableClass.
//
// This base is destroyed last, when the rest of the object no longer exists. So before you delete an object that may be
// watched, call its breakLinks_(). Copying an object doesn't copy its links.
#pragma once

#include <memory>

class ReferenceableClass {
public:
    ReferenceableClass() = default;
    ReferenceableClass(const ReferenceableClass&) {}
    ReferenceableClass& operator=(const ReferenceableClass&) { return *this; }
    virtual ~ReferenceableClass() { breakLinks_(); }

    void breakLinks_() {
        if (m_link)
            *m_link = nullptr;
        m_link.reset();
    }

private:
    template <class T>
    friend class WeakPointer;
    using Link = std::shared_ptr<const ReferenceableClass*>;
    const Link& getLink() const {
        if (!m_link)
            m_link = std::make_shared<const ReferenceableClass*>(this);
        return m_link;
    }
    mutable Link m_link;  // created on first use
};

template <class T>
class WeakPointer {
public:
    WeakPointer() = default;
    WeakPointer(T* object) { *this = object; }
    WeakPointer& operator=(T* object) {
        m_object = object;
        m_link = object ? static_cast<const ReferenceableClass*>(object)->getLink() : nullptr;
        return *this;
    }
    T* get() const { return m_link && *m_link ? m_object : nullptr; }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }
    friend bool operator==(const WeakPointer& a, const WeakPointer& b) { return a.get() == b.get(); }
    friend bool operator==(const WeakPointer& a, const T* b) { return a.get() == b; }

private:
    T* m_object = nullptr;
    ReferenceableClass::Link m_link;
};
