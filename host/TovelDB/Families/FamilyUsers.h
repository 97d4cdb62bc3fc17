// The types and components of a family depend on some of its settings, for instance on its category, without changing
// themselves. Call this after such a setting has changed, so that they are asked again.
#pragma once

class FamilyBase;

void markUsersChanged(const FamilyBase& family);
