// For whoever checks its fields in fieldsReplaced_(): whether this thread just copies or exchanges whole objects.
// Theirs have been checked before, when they were read from a text or changed by a visitor.
#pragma once

bool areFieldsKnown();
