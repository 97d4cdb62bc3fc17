// Whether a family of a document may give way to another version of it: some changes its users could not follow, and
// the user is asked.
#pragma once

class ADocument;
class Family;
class LoadFamAuxData;

// What the user answered last, for all later loads.
extern thread_local bool s_bOverwriteValuesOfLoadedFamily;    // types take the values of the new version
extern thread_local bool s_bOverwriteValuesOfNestedFamilies;  // the same for shared families nested in a loaded one
extern thread_local bool s_bKeepExistingNestedFamilies;       // which are merged into those that are there

// The outer family is the loaded one when the others are nested in it, else null. A message explains every refusal.
bool canReloadFamily(ADocument* doc, Family* existing, bool isInUse, const Family* incoming, LoadFamAuxData* options,
                     const Family* outerFamily);
