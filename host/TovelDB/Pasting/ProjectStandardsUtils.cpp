/*
 * Judges an element by its class alone: an element type, named style, parameter or surrogate
 * qualifies, whatever its name or contents.
 */
#include "TovelDB/Pasting/ProjectStandardsUtils.h"

#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/NamedStyleElem.h"
#include "TovelDB/Families/Surrogate.h"
#include "TovelDB/Parameters/ParamElem.h"

bool ProjectStandardsUtils::isProjectStandardsElementForPaste(const Element* element) {
    return asKindOf<const ElementType>(element) || asKindOf<const NamedStyleElem>(element) ||
           asKindOf<const ParamElem>(element) || asKindOf<const Surrogate>(element);
}
