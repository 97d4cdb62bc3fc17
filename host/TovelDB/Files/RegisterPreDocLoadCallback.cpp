#include "TovelDB/Files/RegisterPreDocLoadCallback.h"

#include <vector>

namespace {

std::vector<const RegisterPreDocLoadCallback*>& registered() {
    static auto* all = new std::vector<const RegisterPreDocLoadCallback*>;
    return *all;
}

}  // namespace

RegisterPreDocLoadCallback::RegisterPreDocLoadCallback(Callback callback) : m_callback(callback) {
    registered().push_back(this);
}

RegisterPreDocLoadCallback::~RegisterPreDocLoadCallback() { std::erase(registered(), this); }

void RegisterPreDocLoadCallback::callAll() {
    for (const RegisterPreDocLoadCallback* registration : registered())
        registration->m_callback();
}
