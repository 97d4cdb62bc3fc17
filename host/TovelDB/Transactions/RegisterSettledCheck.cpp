#include "TovelDB/Transactions/RegisterSettledCheck.h"

void RegisterSettledCheck::callAll(ADocument* doc) {
    for (const RegisterSettledCheck* one : getAll())
        one->m_check(doc);
}

void RegisterSettledCheck::callThoseThatChangeMembers(ADocument* doc) {
    for (const RegisterSettledCheck* one : getAll())
        if (one->m_changes == Changes::AlsoMembers)
            one->m_check(doc);
}
