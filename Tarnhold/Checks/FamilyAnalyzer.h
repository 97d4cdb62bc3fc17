// What stands outside a loaded family and needs something inside it: that keeps the family from being saved or
// separated. A report for developers, which changes nothing.
#pragma once

class ADocument;
class ADumpContext;

void analyzeAllLoadedFamiliesToContext(const ADocument* doc, ADumpContext& out);
