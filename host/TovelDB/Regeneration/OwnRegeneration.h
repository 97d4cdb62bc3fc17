// Some calls regenerate the document themselves, or only change what needs no regeneration, such as membership in a
// group. What follows their changes once everything is up to date still has to do so before the next call of the
// transaction (EarlierCalls.h).
#pragma once

class ADocument;

namespace OwnRegeneration {

void note(ADocument* doc);
bool isNoted(const ADocument& doc);  // since the last call of forget, in this transaction
void forget(ADocument* doc);

}  // namespace OwnRegeneration
