/*
 * Holds the tables that describe the errors of the hybrid operators, one for wrong input and one
 * for algorithms that cannot go on. Row builds each entry at compile time from a number, a key and
 * two texts. The two GetErrorTable methods hand out the table that belongs to their class, so the
 * same number can mean different things in each.
 */
#include "VyrHybErrors.h"

#include <string_view>

namespace {

// The descriptor keeps bare pointers, so the texts must be literals: these live as long as the
// program and end with a zero. The last number of each text follows from its length, as with
// "Unexpected Geometry Input", whose 25 characters give 128 + 25 = 153. A changed text therefore
// needs no other change.
constexpr VyrErrDsc Row(int identifier, const char* key, std::string_view shortText, std::string_view longText) {
  return {identifier,
          key,
          shortText.data(),
          1,
          128 + static_cast<int>(shortText.size()),
          longText.data(),
          1,
          128 + static_cast<int>(longText.size())};
}

// Numbers run upward without gaps and must stay unique within the table. They start again at
// 0x20001 in the next one, so a number says nothing without its error class.
constexpr VyrErrDsc kInputErrors[] = {
    Row(0x20001, "UnexpectedGeometry", "Unexpected Geometry Input",
        "Treatment aborted due to invalid underlying geometry on topology input"),
    Row(0x20002, "UnexpectedOperatorInput", "Unexpected Operator Input",
        "Treatment aborted due to an invalid or NULL operator input"),
    Row(0x20003, "ClosedWireOperatorInput", "Unexpected Closed Wire Input",
        "This operator cannot be processed on Closed Wire"),
    Row(0x20004, "InvalidKindOfProjection", "Invalid kind of Projection",
        "Projection aborted due to an uncompatibility between the dimension of the two bodies"),
    Row(0x20005, "SuperimposedElementsInput", "Superimposed Elements Input",
        "Treatment aborted due to a superimposition between the topological operandes"),
    Row(0x20006, "NoIntersectionBetweenElements", "No Intersection between Elements",
        "Treatment aborted due to intersection missing between the topological operandes"),
    Row(0x20007, "OptionModeInconsistent", "Option Mode Inconsistent",
        "Treatment aborted due to an inconsistency between option mode and operandes"),
    Row(0x20008, "InvalidRunManagement", "Invalid Run() method management ",
        "Treatment aborted because Run() method can't be call twice"),
    Row(0x20009, "InvalidGetResultManagement", "Invalid GetResult() method management ",
        "Treatment aborted because Run() method must be call before GetResult() method"),
};

// The row for a failed duplication takes its number from the constant in the header, so that code
// raising the error and this table cannot drift apart. Two rows for extrapolation, 0x20006 and
// 0x20007, share the same texts and differ only in number and key.
constexpr VyrErrDsc kInternalErrors[] = {
    Row(0x20001, "TopologyContourError", "Impossible Topology met",
        "Computation lead to impossible topology, check tolerances"),
    Row(0x20002, "UnexpectedGeometry", "Unexpected Geometry",
        "Treatment aborted due to invalid underlying geometry on the current topology"),
    Row(0x20003, "EdgeMergingError", "Error while merging two edges",
        "Merge Aborted due to invalid conditions on edges"),
    Row(0x20004, "CuttingWireError", "Error during the build of Cutting Wire",
        "The Cutting Wire is invalid or cannot be computed"),
    Row(0x20005, "ProjectWireError", "Error during the projection of Cutting Wire",
        "The Cutting Wire is invalid because it generates a non-connex projection"),
    Row(0x20006, "ExtrapolWireError", "Error during the extrapolation of Cutting Wire",
        "The extrapolation cannot be done until the shell border"),
    Row(0x20007, "ExtrapolEdgeError", "Error during the extrapolation of Cutting Wire",
        "The extrapolation cannot be done until the shell border"),
    Row(VyrHybInternalError::kNoDuplicate, "DuplicateWireError", "Error during the duplication of Cutting Wire",
        "The duplication result in an empty wire"),
    Row(0x20009, "InvalidWireError", "Error during the treatment of a Wire",
        "The Computation cannot be done on an empty wire"),
    Row(0x2000A, "InvalidShellError", "Error during the treatment of a Shell",
        "The Computation cannot be done on an empty shell"),
    Row(0x2000B, "OrientationWireError", "Error during the orientation treatment of a Wire",
        "A wire cannot be oriented properly"),
};

}  // namespace

// The caller receives a pointer to static data that it must not free. The count is taken from the
// array, so a new row is included by itself.
void VyrHybInputError::GetErrorTable(int& count, const VyrErrDsc*& table) const {
  count = std::size(kInputErrors);
  table = kInputErrors;
}

void VyrHybInternalError::GetErrorTable(int& count, const VyrErrDsc*& table) const {
  count = std::size(kInternalErrors);
  table = kInternalErrors;
}
