// Checks whether a family can be replaced with another version. Some changes are incompatible with existing instances,
// and the user is asked for confirmation.
#pragma once

class ADocument;
class Family;
class LoadFamAuxData;

// The user's last answers, which apply to later loads.
extern thread_local bool s_bOverwriteValuesOfLoadedFamily;    // existing types take the values of the new version
extern thread_local bool s_bOverwriteValuesOfNestedFamilies;  // the same for shared families nested in a loaded one
extern thread_local bool s_bKeepExistingNestedFamilies;       // merges the new ones into those that exist

// `outerFamily` is the loaded family if the others are nested in it, otherwise null. Every refusal is explained by a
// message.
bool canReloadFamily(ADocument* doc, Family* existing, bool isInUse, const Family* incoming, LoadFamAuxData* options,
                     const Family* outerFamily);
