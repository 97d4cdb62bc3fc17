/*
 * Registers the failure definition of a warning and builds the message that points at its element.
 */
#include "Kernova/Sketches/SketchTooBigWarning.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(SketchTooBigWarning, BasicWarning, A_CREATE)
A_FIELDS(SketchTooBigWarning, 1)

namespace {
constexpr FailureDefinitionId kSketchTooBig{"653DF7BC-7DF4-4091-A35C-50B580399A94"};

// Initialising this object at namespace scope registers the definition, so no other code here has
// to do it.
const RegisterFailureDefinition kDefinition =
    defineFailure(kSketchTooBig, FailureSeverity::Warning, {"String_Family_SketchTooBig"});
}  // namespace

FailureMessage* SketchTooBigWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    return new FailureMessage(kSketchTooBig, {getElementId()});
}
