// More scopes that mark in the code what an operation relies on, beside those in ADocument.h. None changes anything.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

struct AllowExpansionSpecificFamilysElements {
    explicit AllowExpansionSpecificFamilysElements(ElementId /*family*/, const ADocument* = nullptr) {}
    ~AllowExpansionSpecificFamilysElements() {}
};
struct TempSuspendCheckOnChangeSetter {
    explicit TempSuspendCheckOnChangeSetter(const ADocument*) {}
    ~TempSuspendCheckOnChangeSetter() {}
};
struct ThrowOnCancelScope {
    explicit ThrowOnCancelScope(int) {}
    ~ThrowOnCancelScope() {}
};
struct SetNativeCallerOverrideScope {
    SetNativeCallerOverrideScope() {}
    ~SetNativeCallerOverrideScope() {}
};
struct IgnoreNewElementsInGroupMode {
    explicit IgnoreNewElementsInGroupMode(ADocument*) {}
    ~IgnoreNewElementsInGroupMode() {}
};
struct ObsoleteGElementAttaching {
    ObsoleteGElementAttaching() {}
    ~ObsoleteGElementAttaching() {}
};
struct ElementUtil {
    struct SuspendWhileMakingConsistent {
        explicit SuspendWhileMakingConsistent(const ADocument*) {}
        ~SuspendWhileMakingConsistent() {}
    };
};
// Elements may look at others while they are asked for their parents, and while others are deleted.
struct AddDeletionParentsGetElementCheck {
    struct Exemption {
        Exemption() {}
        ~Exemption() {}
    };
};
struct UpdateForDeletionGetElementCheck {
    struct Exemption {
        Exemption() {}
        ~Exemption() {}
    };
};
