/*
 * Calls the registered functions one after another, in getAll's order.
 */
#include "TovelDB/Files/RegisterPreDocLoadCallback.h"

void RegisterPreDocLoadCallback::callAll() {
    for (const RegisterPreDocLoadCallback* registration : getAll())
        registration->m_callback();
}
