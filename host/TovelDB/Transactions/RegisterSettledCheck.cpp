#include "TovelDB/Transactions/RegisterSettledCheck.h"

void RegisterSettledCheck::callAll(ADocument* doc, Turn turn) {
    for (const RegisterSettledCheck* one : getAll())
        if (one->m_turn == turn)
            one->m_check(doc);
}

void RegisterSettledCheck::callThoseThatChangeMembers(ADocument* doc) {
    for (const Turn turn : {Turn::First, Turn::Last})
        for (const RegisterSettledCheck* one : getAll())
            if (one->m_turn == turn && one->m_changes == Changes::AlsoMembers)
                one->m_check(doc);
}
