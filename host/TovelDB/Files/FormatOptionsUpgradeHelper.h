// Brings the number formats that an element keeps up to date. An element class that keeps some registers a factory.
#pragma once

#include "TovelDB/Document/HelperFactory.h"

#include <functional>

class ADocument;
class FormatOptions;
class ParamDef;

class FormatOptionsUpgradeHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<FormatOptionsUpgradeHelper>;
    using ElementHelper::ElementHelper;
    // Adjusts a format in place. The last argument is always false.
    using Upgrader =
        std::function<void(const ADocument* doc, const ParamDef* definition, FormatOptions* format, bool flag)>;
    virtual void upgradeFormatOptions(ADocument* doc, const Upgrader& upgrader) = 0;
};

// Every format of the document that a helper knows.
void upgradeAllFormatOptions(ADocument* doc, const FormatOptionsUpgradeHelper::Upgrader& upgrader);
