// Before a call does its work, it brings everything up to date that depends on earlier calls of the transaction. If it
// makes other calls, these must not do the same halfway through: it has to begin with EarlierCalls::Whole. A test fails
// if it makes a call where this is missing.
#pragma once

void checkThatCallsAreWhole();
