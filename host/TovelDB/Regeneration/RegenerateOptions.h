// Options for a regeneration. The label names the caller and is used by tests.
#pragma once

#include "Ostrel/AString.h"

class BoolCallback;

class RegenerateOptions {
public:
    explicit RegenerateOptions(const AString& label, BoolCallback* timeout = nullptr)
        : m_label(label), m_timeout(timeout) {}

    const AString& getLabel() const { return m_label; }
    // If this returns true, the regeneration stops with Err_RegenerationAborted.
    BoolCallback* getTimeoutCallback() const { return m_timeout; }
    void setTimeoutCallback(BoolCallback* timeout) { m_timeout = timeout; }
    // Set while a family is regenerated with given values. Has no effect.
    void setFamilyRegen(bool familyRegen) { m_familyRegen = familyRegen; }
    // Set for a regeneration within another one, which then runs the final checks unless they are forced here.
    bool isNestedRegen() const { return m_nestedRegen; }
    void setNestedRegen(bool nestedRegen) { m_nestedRegen = nestedRegen; }
    bool isPostRegenCheckForced() const { return m_postRegenCheckForced; }
    void setPostRegenCheckForced(bool forced) { m_postRegenCheckForced = forced; }
    // Only runs steps on touched atoms, not their followers.
    bool isPropagationSuppressed() const { return m_suppressPropagation; }
    void setSuppressAllPropagation(bool suppress) { m_suppressPropagation = suppress; }

private:
    AString m_label;
    BoolCallback* m_timeout;
    bool m_familyRegen = false;
    bool m_nestedRegen = false;
    bool m_postRegenCheckForced = false;
    bool m_suppressPropagation = false;
};
