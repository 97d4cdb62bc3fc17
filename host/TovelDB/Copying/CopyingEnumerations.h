// Modes of copying and pasting.
#pragma once

struct ClipboardType {
    enum Enum : int {
        Elements = 1,             // elements copied by the user
        TransferStandards = 2,    // project standards, with progress
        ElementsToNewFamily = 6,  // into a new family document
    };
};

struct DeletionWarningMode {
    enum Enum : int {
        Default = 0,  // used when hosts are remapped
    };
};

struct DummySketchPlaneCopyMode {
    enum Enum : int {
        Off = 0,
        Kind1 = 1,
        Copied = 2,  // copied without being selected
    };
};

struct RemapHostObjsContextType {
    enum Enum : int {
        Default = 0,  // ordinary paste
        Alternate = 4,
    };
};
