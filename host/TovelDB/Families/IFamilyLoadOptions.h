// Whoever loads a family can answer for the user what happens to the family that is there already.
#pragma once

class AString;

class IFamilyLoadOptions {
public:
    virtual ~IFamilyLoadOptions() = default;

    // False: the document keeps the family that it has. `overwritesValues`: whether the types that are there take the
    // values of the loaded ones; it holds the caller's choice.
    virtual bool onFamilyFound(const AString& familyName, bool isInUse, bool* overwritesValues) = 0;
    // The same for a shared family nested in the loaded one. `keepsNested`: the one in the document survives.
    virtual bool onSharedFamilyFound(const AString& familyName, bool isInUse, bool* keepsNested,
                                     bool* overwritesValues) = 0;
};
