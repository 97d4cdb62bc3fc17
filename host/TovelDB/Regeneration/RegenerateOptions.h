// How to regenerate. The label says who asked; tests read it.
#pragma once

#include "Ostrel/AString.h"

class BoolCallback;

class RegenerateOptions {
public:
    explicit RegenerateOptions(const AString& label, BoolCallback* timeout = nullptr)
        : m_label(label), m_timeout(timeout) {}

    const AString& getLabel() const { return m_label; }
    // The run ends with Err_RegenerationAborted when this returns true.
    BoolCallback* getTimeoutCallback() const { return m_timeout; }
    void setTimeoutCallback(BoolCallback* timeout) { m_timeout = timeout; }
    // A family is being regenerated for values. Such a run goes like any other.
    void setFamilyRegen(bool familyRegen) { m_familyRegen = familyRegen; }
    // The run happens within another: the checks after it are left to the outer one unless they are forced.
    bool isNestedRegen() const { return m_nestedRegen; }
    void setNestedRegen(bool nestedRegen) { m_nestedRegen = nestedRegen; }
    bool isPostRegenCheckForced() const { return m_postRegenCheckForced; }
    void setPostRegenCheckForced(bool forced) { m_postRegenCheckForced = forced; }
    // Only steps on touched atoms run, none that depend on them.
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
