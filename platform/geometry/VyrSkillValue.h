#pragma once

// Last argument of the makers of operators: with the basic skill the maker runs the operator at once, with the advanced
// one the caller sets options and runs it.
enum VyrSkillValue : int { VyrSkillBasic = 0, VyrSkillAdvanced = 1 };
