/*
 * Keeps debug data on the geometry objects themselves, as attributes under three keys: a colour, a
 * display mode and a tally of nuplets. Writers store raw bytes under a key and readers fetch the
 * same number of bytes, so both sides must agree on type and size. Dump prints an object with its
 * box, children and tally.
 */
#include "VyrKroDebug.h"

#include "VyrDevelopmentStage.h"
#include "VyrGeoFactory.h"
#include "VyrGeometry.h"
#include "VyrKroAttribute.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrMathBox.h"

namespace {
struct Color {
  unsigned char red, green, blue, unused;
};
static_assert(sizeof(Color) == 4);

int GetKey(int which) {
  // The keys are drawn once, at the first call, and stay the same for the rest of the process.
  // Drawing them anew would make stored attributes impossible to find.
  static const int keys[] = {VyrGiveUniqueAttributeKey(), VyrGiveUniqueAttributeKey(), VyrGiveUniqueAttributeKey()};
  return keys[which];
}
int GetColorKey() {
  return GetKey(0);
}
int GetModeKey() {
  return GetKey(1);
}
int GetNupletKey() {
  return GetKey(2);
}

}  // namespace

void VyrKroDebug::PutColor(VyrGeometry* object, int red, int green, int blue) {
  // Limits before narrowing: 300 becomes 15, whereas a bare cast to unsigned char would give 44.
  const auto limit = [](int value) { return static_cast<unsigned char>(std::clamp(value, 0, 15)); };
  const Color color{limit(red), limit(green), limit(blue), 0};
  if (object) object->PutAttribute(GetColorKey(), sizeof color, &color);
}

void VyrKroDebug::GetColor(const VyrGeometry* object, int& red, int& green, int& blue) {
  Color color{};
  if (object) object->GetAttribute(GetColorKey(), sizeof color, &color);
  red = color.red;
  green = color.green;
  blue = color.blue;
}

void VyrKroDebug::Show(VyrGeometry* object, int mode, const char*) {
  if (object) object->PutAttribute(GetModeKey(), sizeof mode, &mode);
}

int VyrKroDebug::GetMode(const VyrGeometry* object) {
  // Also the answer for a null object.
  int mode = kShown;
  if (object) object->GetAttribute(GetModeKey(), sizeof mode, &mode);
  return mode;
}

void VyrKroDebug::Dump(const VyrGeometry* object, VyrKroOutput& out) {
  if (!object) {
    out << "null\n";
    return;
  }
  out << object->GetTypeName() << "#" << object->GetTag();
  VyrMathBox box;
  VyrMathPoint low, high;
  // A removed object is not asked for its box, but its children are still listed.
  if (!object->IsDeleted() && object->GetBoundingBox(box) && box.GetExtremities(low, high)) {
    out << " from (" << low << ") to (" << high << ")";
  }
  VyrListPtrVyrGeometry children;
  object->MakeWhole();
  object->GetChildren(children);
  out << (children.Size() > 0 ? " on" : "");
  for (const VyrGeometry* child : children) out << " " << child->GetTypeName() << "#" << child->GetTag();
  int nuplets = 0;
  if (object->GetAttribute(GetNupletKey(), sizeof nuplets, &nuplets)) out << ", nuplets " << nuplets;
  out << "\n";
}

void VyrKroDebug::VyrTopRibNupletCell(VyrGeometry* cell, int add) {
  if (!cell || !VyrKroDebugAvailable()) return;
  int count = 0;
  cell->GetAttribute(GetNupletKey(), sizeof count, &count);
  // Any value of add other than 0 counts up: two taken and one released go 1, 2, 1.
  count += add ? 1 : -1;
  cell->PutAttribute(GetNupletKey(), sizeof count, &count);
}

VyrGeoFactory* VyrKroDebug::VyrCreateKroContainer(int scaleCategory, double resolution) {
  // The leading :: selects the free function; without it this method would call itself endlessly.
  return ::VyrCreateKroContainer(scaleCategory, resolution);
}
