// The types of views in which an element is never displayed, one flag per type.
#pragma once

class RejectedViewRules {
public:
    static constexpr int kNumViewTypes = 32;

    static bool viewTypeIsInRange(int viewType) { return viewType >= 0 && viewType < kNumViewTypes; }
    void rejectAllViewTypes() { m_rejected = ~0u; }
    bool getBit(int viewType) const { return viewTypeIsInRange(viewType) && (m_rejected >> viewType & 1u); }
    void setBit(int viewType, bool rejected) {
        if (viewTypeIsInRange(viewType))
            m_rejected = (m_rejected & ~(1u << viewType)) | unsigned(rejected) << viewType;
    }
    bool operator==(const RejectedViewRules& other) const = default;

private:
    unsigned m_rejected = 0;
};
