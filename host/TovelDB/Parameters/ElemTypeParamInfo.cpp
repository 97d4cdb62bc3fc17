/*
 * Keeps the list of parameter kinds that are registered at the moment and finds them by number. A
 * RegisterElemTypeParamInfo object owns its entry: its constructor adds a pointer to the list and
 * its destructor takes it out again.
 */
#include "TovelDB/Parameters/ElemTypeParamInfo.h"

#include <algorithm>
#include <vector>

namespace {
// Created on first use and never destroyed, because registration can happen during start-up and shutdown.
std::vector<const ElemTypeParamInfo*>& getInfos() {
    static auto* infos = new std::vector<const ElemTypeParamInfo*>;
    return *infos;
}
}  // namespace

ElemTypeParamCallback::~ElemTypeParamCallback() = default;

const ElemTypeParamInfo* ElemTypeParamInfo::find(int kind) {
    // If two registrations share a kind, the earlier one is found.
    for (const ElemTypeParamInfo* info : getInfos())
        if (info->m_kind == kind)
            return info;
    return nullptr;
}

RegisterElemTypeParamInfo::RegisterElemTypeParamInfo(int kind, const ResourceId& caption, const char* name,
                                                     Owner<ElemTypeParamCallback> callback)
    : m_info{kind, caption, name, std::move(callback)} {
    getInfos().push_back(&m_info);
}

// Pointers obtained from find for this entry are invalid afterwards.
RegisterElemTypeParamInfo::~RegisterElemTypeParamInfo() { std::erase(getInfos(), &m_info); }
