// An object for each thread that asks. For statics of modules that come and go: thread-local objects with destructors
// would keep a module in memory.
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
    std::map<std::thread::id, T> m_objects;  // that of a thread which has ended serves the next one with its number
};
