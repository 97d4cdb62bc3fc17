// Completes a family document that was created from a template.
#pragma once

class ADocument;
class Family;

// Updates the family's flags to match the template's content, and records the template's sample hosts and planes as
// dummy references. The content itself is not changed.
void adoptFamilyTemplate(ADocument* doc, Family* family);
