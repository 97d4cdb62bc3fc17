// Upgrades the number formats stored in an element. Element classes with such formats register a factory.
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
    // Changes a format in place. The last argument is always false.
    using Upgrader = std::function<void(const ADocument* doc, const ParamDef* definition, FormatOptions* format, bool)>;
    virtual void upgradeFormatOptions(ADocument* doc, const Upgrader& upgrader) = 0;
};

// Upgrades all formats in the document.
void upgradeAllFormatOptions(ADocument* doc, const FormatOptionsUpgradeHelper::Upgrader& upgrader);
