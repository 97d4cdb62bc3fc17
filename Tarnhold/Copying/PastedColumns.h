// Checks columns that were pasted onto levels which are closer together than the original ones.
#pragma once

class ADocument;
class ElementCutting;

// Posts one warning for all columns that became implausibly short.
void warnOfShortColumns(ADocument* doc, const ElementCutting& cutting);
