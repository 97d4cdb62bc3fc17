// Ordered containers, and callables that can also be derived from.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <type_traits>
#include <utility>

namespace kvo {

// Iterated in ascending order.
template <class T, class Less = std::less<T>>
using Set = std::set<T, Less>;
template <class K, class V, class Less = std::less<K>>
using Map = std::map<K, V, Less>;
template <class K, class V, class Less = std::less<K>>
using Multimap = std::multimap<K, V, Less>;
template <class T>
using SlowCompactSet = std::set<T>;

// A callable with the given arguments. It either wraps a function object, or a derived class overrides its call
// operator.
template <class R, class... Args>
class Closure {
public:
    Closure() = default;
    template <class F, class = std::enable_if_t<std::is_invocable_r_v<R, F&, Args...> &&
                                                !std::is_base_of_v<Closure, std::decay_t<F>>>>
    Closure(F&& function) : m_function(std::forward<F>(function)) {}
    virtual ~Closure() = default;
    virtual R operator()(Args... args) const { return m_function(std::forward<Args>(args)...); }

private:
    std::function<R(Args...)> m_function;
};

// Argument types first, result type last.
template <class R>
using Closure0 = Closure<R>;
template <class A, class R>
using Closure1 = Closure<R, A>;
template <class A, class B, class R>
using Closure2 = Closure<R, A, B>;

// The value for a key, or null.
template <class Container>
auto find(Container& map, const typename Container::key_type& key) -> decltype(&map.begin()->second) {
    auto at = map.find(key);
    return at == map.end() ? nullptr : &at->second;
}

// Tests whether a value is in a set or is a key of a map. The container must outlive the predicate.
template <class T>
class IsMemberOf : public Closure1<T, bool> {
public:
    template <class Container>
    explicit IsMemberOf(const Container& container)
        : m_container(&container), m_contains([](const void* container, const T& value) {
              return static_cast<const Container*>(container)->contains(value);
          }) {}
    bool operator()(T value) const override { return m_contains(m_container, value); }

private:
    const void* m_container;
    bool (*m_contains)(const void*, const T&);
};
template <class Container>
IsMemberOf(const Container&) -> IsMemberOf<typename Container::key_type>;

}  // namespace kvo
