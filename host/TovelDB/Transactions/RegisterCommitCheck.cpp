/*
 * Runs each registered check on the document, one after the other.
 */
#include "TovelDB/Transactions/RegisterCommitCheck.h"

void RegisterCommitCheck::callAll(ADocument* doc) {
    for (const RegisterCommitCheck* one : getAll())
        one->m_check(doc);
}
