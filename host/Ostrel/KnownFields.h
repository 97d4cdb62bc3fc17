// Whether this thread is currently copying or swapping whole objects. fieldsReplaced_() can then skip the validation of
// fields, because they were already validated when they were read or changed.
#pragma once

bool areFieldsKnown();
