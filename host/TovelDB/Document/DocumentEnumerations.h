// Type numbers of application information, cells and unique elements.
#pragma once

struct AppInfoType {
    enum Enum : int {
        FamilyManager = 0,           // FamilyMgr: the loaded families
        ViewInfo = 3,                // DBViewInfo: the document's views
        SketchPlaneInfo = 5,         // SketchPlaneInfo: the current sketch plane of each view
        PreviewSettings = 9,         // DocumentPreviewSettings: the view used for the preview image
        ElementTracking = 14,        // ElementTracking: elements and used values by category
        ProjectPhases = 36,          // AllProjectPhasesInfo: the element that lists the phases
        SubstitutionManager = 50,    // SubstitutionManager: replaces references to an element
        DatumTracking = 53,          // DatumTracking: levels and other datum planes
        UnitsTracking = 61,          // UnitsTracking: the element that holds the units
        InEditMode = 70,             // InEditModeInfoMgr: the in-place instance being edited
        UniqueElements = 72,         // UniqueElementsTracking: unique elements by kind
        DesignOptions = 76,          // DesignOptionMgr: the design options and the active one
        GlobalSlaveCache = 86,       // FamSymGlobalSlaveCache: the slave types of each master type
        PreviewElements = 116,       // PreviewTempElementsTracking: records preview elements
        StretchableTypes = 127,      // StretchableSymMgr: master types that can be stretched
        DefaultTypes = 1001,         // SymbolIdMgr: default types and values for new instances
        FamilySymbolTracking = 164,  // FamilySymbolTracking: types added while another type regenerates
    };
};

struct CellSortKey {
    enum Enum : int {
        PathMembership = 300,     // Path3dMembership: membership in a 3D path
        ConnectorData = 400,      // ConnectorDataCell: description of one family connector
        ColumnAttachment = 1000,  // ColumnAttachment: attachment of one column end
    };
};

struct UniqueElementKind {
    enum Enum : int {
        Kind16 = 16,                    // matched by kind when families are merged
        FamilySlaveTrackerGlobal = 68,  // maps instances to master types
        Units = 1001,
        Keynotes = 1002,       // table of keynotes
        AssemblyCodes = 1003,  // table of assembly codes
        PenWidths = 1004,
    };
};
