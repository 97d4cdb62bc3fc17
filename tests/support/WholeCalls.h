// Before a call does its work, it brings everything up to date that depends on earlier calls of the transaction. If it
// makes other calls, these must not do the same halfway through: it has to begin with EarlierCalls::Whole. Tests fail
// where this is missing when they are run with CHECK_CALLS=1.
#pragma once

void checkThatCallsAreWhole();
