// Columns that were pasted onto levels which lie closer together than those of their originals.
#pragma once

class ADocument;
class ElementCutting;

// One warning that shows all that became so short that nobody can have meant it.
void warnOfShortColumns(ADocument* doc, const ElementCutting& cutting);
