#include "TovelDB/Transactions/RegisterCommitCheck.h"

#include <vector>

static std::vector<const RegisterCommitCheck*>& registered() {
    static auto* all = new std::vector<const RegisterCommitCheck*>;
    return *all;
}

RegisterCommitCheck::RegisterCommitCheck(Check check) : m_check(check) { registered().push_back(this); }
RegisterCommitCheck::~RegisterCommitCheck() { std::erase(registered(), this); }

void RegisterCommitCheck::callAll(ADocument* doc) {
    for (const RegisterCommitCheck* one : registered())
        one->m_check(doc);
}
