// Scopes that the application's own documents require: code must open them before it accesses elements or changes them
// in unusual ways. The documents of this host allow everything, so the scopes have no effect here.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

struct AllowExpansionForReason {
    explicit AllowExpansionForReason(int /*reason*/ = 0, int /*type*/ = 0, const void* /*context*/ = nullptr) {}
    ~AllowExpansionForReason() {}
};
struct ExcludePretouchesFromUndoNecessityCheck {
    explicit ExcludePretouchesFromUndoNecessityCheck(const ADocument*) {}
    ~ExcludePretouchesFromUndoNecessityCheck() {}
};
struct AllowUnplacedElemAccess {
    explicit AllowUnplacedElemAccess(const ADocument*) {}
    ~AllowUnplacedElemAccess() {}
};
struct AllowClearGraphicCacheInUpdateAllViews {
    explicit AllowClearGraphicCacheInUpdateAllViews(const ADocument* = nullptr) {}
    ~AllowClearGraphicCacheInUpdateAllViews() {}
};
struct UserChangeSetter {
    UserChangeSetter(const ADocument*, int /*cause*/) {}
    ~UserChangeSetter() {}
};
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
// Elements are allowed to access others while listing their parents and during deletion.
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
