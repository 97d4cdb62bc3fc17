// Numbers under which a document knows its application information, its cells and the elements of which it has one.
#pragma once

struct AppInfoType {
    enum Enum : int {
        FamilyManager = 0,           // The loaded families (FamilyMgr)
        ViewInfo = 3,                // The views of the document (DBViewInfo)
        SketchPlaneInfo = 5,         // The current sketch plane of each view (SketchPlaneInfo)
        PreviewSettings = 9,         // The view that gives the preview image (DocumentPreviewSettings)
        ElementTracking = 14,        // Elements and used values by category (ElementTracking)
        ProjectPhases = 36,          // The element that lists the phases (AllProjectPhasesInfo)
        SubstitutionManager = 50,    // Replaces one element by another wherever it is named (SubstitutionManager)
        DatumTracking = 53,          // The levels and other datum planes (DatumTracking)
        UnitsTracking = 61,          // The element that holds the units (UnitsTracking)
        InEditMode = 70,             // The instance whose in-place family is being edited (InEditModeInfoMgr)
        UniqueElements = 72,         // The elements of which a document has only one (UniqueElementsTracking)
        DesignOptions = 76,          // The design options and the active one (DesignOptionMgr)
        GlobalSlaveCache = 86,       // The slave types of each master type (FamSymGlobalSlaveCache)
        PreviewElements = 116,       // Whether preview elements are being recorded (PreviewTempElementsTracking)
        StretchableTypes = 127,      // Which master types may be stretched (StretchableSymMgr)
        DefaultTypes = 1001,         // The default types and the values for new instances (SymbolIdMgr)
        FamilySymbolTracking = 164,  // Types added while another type regenerates (FamilySymbolTracking)
    };
};

struct CellSortKey {
    enum Enum : int {
        PathMembership = 300,     // Membership in a 3D path (Path3dMembership)
        ConnectorData = 400,      // The description of one family connector (ConnectorDataCell)
        ColumnAttachment = 1000,  // The attachment of one column end (ColumnAttachment)
    };
};

struct UniqueElementKind {
    enum Enum : int {
        Kind16 = 16,                    // matched by kind when a family is merged
        FamilySlaveTrackerGlobal = 68,  // map from instances to master types
        Units = 1001,                   // the document's units
        Keynotes = 1002,                // the table of keynotes
        AssemblyCodes = 1003,           // the table of assembly codes
        PenWidths = 1004,               // the widths of the pens
    };
};
