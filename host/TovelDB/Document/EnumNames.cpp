// Names of the host's enumerations that public operations check.
#include "Ostrel/EnumNames.h"
#include "TovelDB/Document/Enumerations.h"

// Lists the enumerators of shared enumerations by name, one macro call for each enumeration. The
// names must match Enumerations.h, and one added there doesn't appear here by itself. A place in a
// list isn't the value: StructuralInstanceUsage goes from 0 to 2, and SystemClassification from 26
// to 28. StructuralSectionShape leaves out Invalid, which is -1; the other lists hold all the
// enumerators of their enumeration.
A_ENUM_NAMES(AdaptivePointConstraintType, None)
A_ENUM_NAMES(AdaptivePointOrientationType, PointFrame, PointFrameUpward, VerticalInProject, ProjectAxes,
             VerticalInInstance, InstanceAxes)
A_ENUM_NAMES(AdaptivePointType, ReferencePoint, PlacementPoint, ShapeHandlePoint)
A_ENUM_NAMES(FlowDirectionType, Bidirectional, In, Out)
A_ENUM_NAMES(ProfileFamilyUsage, Any)
A_ENUM_NAMES(StructuralInstanceUsage, Undefined, Column, Rank3, Rank4, Rank5, Other, Brace, Dominant, BraceOther,
             Unset, TrussBeam, TrussBrace)
A_ENUM_NAMES(StructuralMaterialType, Undefined, Material1, Concrete, Wood, Material4, Material5, Material6, Material7)
A_ENUM_NAMES(StructuralSectionShape, Other)
A_ENUM_NAMES(StructuralType, NonStructural, Beam, Brace, Column, Footing, UnknownFraming)
A_ENUM_NAMES(SystemClassification, Undefined, SupplyAir, ReturnAir, ExhaustAir, OtherAir, Data, Power, SupplyHydronic,
             ReturnHydronic, Telephone, Security, FireAlarm, NurseCall, Controls, Communication, CondensateDrain,
             Sanitary, Vent, Storm, DomesticWaterDhw, DomesticWaterChw, Recirculation, OtherPipe, FireProtectionWet,
             FireProtectionDry, FireProtectionPreaction, FireProtectionOther, Fitting, Global, PowerBalanced,
             PowerUnbalanced, CableTrayConduit)
