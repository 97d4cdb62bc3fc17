// Deactivates unused types, so that their geometry isn't regenerated.
#pragma once

class ADocument;

// Only affects masters, and only kinds for which FamilySymbol::canDeactivate is true. Types are activated again when
// they are used. The debug mode "FamSymDumpDeactivatedMasters" lists deactivated types, and the reasons why others were
// kept.
void deactivateUnusedFamSyms(ADocument* doc);
