// Types that nobody uses need no geometry: while they are inactive, nothing regenerates them.
#pragma once

class ADocument;

// Masters only, and no kinds that others look for by themselves (FamilySymbol::canDeactivate). A type comes back when
// it is used again. The switch "FamSymDumpDeactivatedMasters" tells which went, and what kept the others.
void deactivateUnusedFamSyms(ADocument* doc);
