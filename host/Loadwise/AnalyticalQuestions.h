// Functions for the application's analysis tools; most of them are never called here. By default, a model has no
// options, and nothing in it is detected, adjusted or approximated.
#pragma once

#include "Loadwise/AnalyticalEnumerations.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Pick;

// The defaults form a complete implementation, so a derived class overrides just the groups it
// supports. Nothing is stored here: setters drop their argument, and a getter without an override
// goes on returning its default after a call to the setter. Getters and setters therefore have to
// be overridden together, as AnalyticalModel does for the datum planes and the rigid links option.
class AnalyticalQuestions {
public:
    using Selector = AnalyticalElementSelector::Enum;
    using Direction = AnalyticalDirection::Enum;
    using Projection = AnalyticalProjectionType::Enum;
    using RigidLinks = AnalyticalRigidLinksOption::Enum;
    using Elements = kvo::Set<ElementId>;
    // The values are passed as plain int by getAnalyzeAs_ and setAnalyzeAs_. They have gaps, so a
    // range check from 0 to 8 would also admit numbers that have no name here.
    enum AnalyzeAs : int { ByKind = 0, NotAnalysed = 7, AsDrawn = 8 };

    // Virtual, so that deleting a model through a pointer to this interface also runs the derived
    // destructor.
    virtual ~AnalyticalQuestions() = default;

    virtual bool isElementFullySupported_() const { return true; }
    // Remains true after enable_(false) unless both functions are overridden.
    virtual bool isEnabled_() const { return true; }
    virtual void enable_(bool) {}
    virtual int getAnalyzeAs_() const { return ByKind; }
    virtual void setAnalyzeAs_(int) {}
    // False even for ByKind, which getAnalyzeAs_ returns: without an override there is a value but
    // no choice.
    virtual bool isAnalyzeAsValid_(int) const { return false; }
    virtual bool isSingleCurve_() const { return false; }
    // Returned by value, so the caller can change the set without affecting the model.
    virtual Elements getAnalyticalModelSupports_() const { return {}; }

    // ---- Projection planes of the line ----------------------------------------------------------------------------
    virtual bool isValidDirectionForProjection_(Direction) const { return false; }
    virtual bool isValidProjectionType_(Selector, Direction, Projection) const { return false; }
    virtual bool isValidProjectionDatumPlane_(Direction, ElementId /*plane*/) const { return false; }
    // Uses the virtual direction check, so overriding that function changes this answer too. Other
    // selectors are refused before the direction is looked at, and with the default check the
    // whole element is refused as well.
    virtual bool isValidSelectorAndDirection_(Selector selector, Direction direction) const {
        return selector == AnalyticalElementSelector::WholeElement && isValidDirectionForProjection_(direction);
    }
    virtual Projection getProjectionType_(Direction) const { return AnalyticalProjectionType::NotStored; }
    virtual void setProjectionType_(Direction, Projection) {}
    virtual ElementId getProjectionDatumPlane_(Direction) const { return ElementId(); }
    virtual void setProjectionDatumPlane_(Direction, ElementId /*plane*/) {}
    // Converts the value to be stored for a direction.
    virtual ElementId translateAndMigrateAnalyticalProjection_(Direction, ElementId plane) { return plane; }
    // For a part of the model.
    virtual Projection getAnalyticalProjectionType_(Selector, Direction) const {
        // The same answer as getProjectionType_, but neither function calls the other, so a class
        // that overrides one has to keep the other consistent itself.
        return AnalyticalProjectionType::NotStored;
    }
    virtual void setAnalyticalProjectionType_(Selector, Direction, Projection) {}

    // ---- Alignment --------------------------------------------------------------------------------------------------
    virtual bool isValidDirectionForAlignment_(Direction) const { return false; }
    // False for method 0 as well, although getAlignmentMethod_ reports 0, the value of the single
    // item in AnalyticalParamDefAlignmentMethod.
    virtual bool isValidAlignmentMethod_(Direction, int /*method*/) const { return false; }
    virtual int getAlignmentMethod_(Direction) const { return 0; }
    virtual void setAlignmentMethod_(Direction, int /*method*/) {}

    // ---- Rigid links to adjacent members ---------------------------------------------------------------------------
    virtual bool canHaveRigidLinks_() const { return false; }
    // False for Disabled too, the value that the default getter returns.
    virtual bool isValidRigidLinksOption_(RigidLinks) const { return false; }
    virtual RigidLinks getRigidLinksOption_() const { return AnalyticalRigidLinksOption::Disabled; }
    virtual void setRigidLinksOption_(RigidLinks) {}
    virtual bool hasRigidLinksWith_(ElementId) const { return false; }

    // ---- Automatically detected neighbours --------------------------------------------------------------------------
    virtual bool isValidDirectionForAutoDetect_(Direction) const { return false; }
    virtual bool canDisableAutoDetect_() const { return false; }
    virtual bool isAutoDetectEnabled_(Direction) const { return false; }
    virtual void enableAutoDetect_(Direction, bool) {}
    virtual Elements getAutoDetectMatchedElements_(Direction) const { return {}; }

    // ---- Manual adjustments -----------------------------------------------------------------------------------------
    virtual bool supportsManualAdjustment_() const { return false; }
    virtual bool isValidManualAdjustmentSource_(const Pick&) const { return false; }
    virtual bool isValidManualAdjustmentTarget_(const Pick&) const { return false; }
    virtual bool isValidForManualAdjustment_(const Pick& /*source*/, const Pick& /*target*/) const { return false; }
    // The result tells whether an adjustment was made; false leaves the model as it was.
    virtual bool manuallyAdjust_(const Pick& /*source*/, const Pick& /*target*/) { return false; }
    virtual bool resetManualAdjustment_() { return false; }
    virtual bool isManuallyAdjusted_() const { return false; }
    virtual Elements getManualAdjustmentMatchedElements_() const { return {}; }
    virtual bool isTargetPickEndpoint_(const Pick&) const { return false; }

    // ---- Approximation of curves by straight segments ---------------------------------------------------------------
    virtual bool canApproximate_() const { return false; }
    virtual bool isApproximated_() const { return false; }
    virtual void approximate_(bool) {}
    // Goes with isApproximated_ being false: the curve isn't replaced by segments, so there is
    // nothing to deviate from.
    virtual double getApproximationDeviation_() const { return 0.0; }
    virtual void setApproximationDeviation_(double) {}
    virtual bool canUseHardPoints_() const { return false; }
    virtual bool usesHardPoints_() const { return false; }
    virtual void setUsesHardPoints_(bool) {}
};
