// Preserves the settings that were made on a single copy while that copy is rebuilt.
#pragma once

#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

#include <functional>
#include <vector>

class OwnSettings {
public:
    // The function returns the original as it was when the copy was last built.
    OwnSettings(ADocument* doc, const TwinIds& twins, const TwinIds& ownHosts, double rise,
                const std::function<const Element*(ElementId original, ElementId twin)>& findOriginal);
    void restoreSettings() const;

private:
    struct Setting {
        ElementId id;
        Owner<Element> original, own;
        bool hasDefaultHost;
    };
    ADocument* m_doc;
    const TwinIds& m_twins;
    double m_rise;
    std::vector<Setting> m_settings;
};
