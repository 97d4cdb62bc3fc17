// Ways of copying and pasting.
#pragma once

struct ClipboardType {
    enum Enum : int {
        Elements = 1,             // what the user copies
        TransferStandards = 2,    // transfer of project standards, with progress
        ElementsToNewFamily = 6,  // elements copied into a new family document
    };
};

struct DeletionWarningMode {
    enum Enum : int {
        Default = 0,  // used when hosts are remapped
    };
};

struct DummySketchPlaneCopyMode {
    enum Enum : int {
        Off = 0,     // mode 0
        Kind1 = 1,   // mode 1
        Copied = 2,  // dummy sketch planes are copied by themselves
    };
};

struct RemapHostObjsContextType {
    enum Enum : int {
        Default = 0,    // ordinary paste
        Alternate = 4,  // alternate context of the paste
    };
};
