// What a family document that was made from a template still needs.
#pragma once

class ADocument;
class Family;

// Brings the family's flags in line with the template's content, and makes the template's sample hosts and planes the
// placeholders of what instances attach to. The content itself stays.
void adoptFamilyTemplate(ADocument* doc, Family* family);
