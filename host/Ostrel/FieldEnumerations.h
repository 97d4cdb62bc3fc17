// What a registered field holds, as numbers.
#pragma once

struct FieldCollectionType {
    enum Enum : int {
        Single = 0,      // one value
        FixedArray = 1,  // array of fixed size
        Container = 5,   // array or map
    };
};

struct FieldDataType {
    enum Enum : int {
        Bool = 1,     // bool
        Int = 4,      // 32-bit integer and enumerations
        Double = 7,   // double
        Object = 14,  // object
    };
};

struct FieldPointerType {
    enum Enum : int {
        Value = 0,  // embedded value
        Owned = 1,  // owned object
        Owner = 3,  // pointer to the owning object
    };
};
