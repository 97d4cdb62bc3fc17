// What was set on a copy by itself, kept while that copy is made again.
#pragma once

#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

#include <functional>
#include <vector>

class OwnSettings {
public:
    // The function tells what the copy of an original was like when it was made, or last made again.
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
