// Lets the caller of a load decide, instead of the user, what happens to a family that already exists.
#pragma once

class AString;

class IFamilyLoadOptions {
public:
    virtual ~IFamilyLoadOptions() = default;

    // Return false to keep the existing family. `overwritesValues`: whether existing types get the values of the loaded
    // ones; initially the caller's choice.
    virtual bool onFamilyFound(const AString& familyName, bool isInUse, bool* overwritesValues) = 0;
    // The same for a shared family nested in the loaded one. Set `keepsNested` to keep the existing one.
    virtual bool onSharedFamilyFound(const AString& familyName, bool isInUse, bool* keepsNested,
                                     bool* overwritesValues) = 0;
};
