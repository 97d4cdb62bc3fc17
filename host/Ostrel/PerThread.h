// One object per calling thread. Use this for statics in modules that can be unloaded, because thread-local objects
// with destructors would keep a module in memory.
#pragma once

#include <map>
#include <mutex>
#include <thread>

template <class T>
class PerThread {
public:
    T& get() {
        const std::lock_guard lock(m_mutex);
        return m_objects[std::this_thread::get_id()];
    }

private:
    std::mutex m_mutex;
    std::map<std::thread::id, T> m_objects;  // when a thread has ended, the next one with the same id reuses its object
};
