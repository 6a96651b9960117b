/*
 * Gives rib objects their serial tags, their deletion by an owner and their link to a master.
 * Interruptions, problem notices and requests for inputs are handed from master to master, whereas
 * warnings and the warning mode stand in the record of the topmost one. Owner and master are
 * independent links: only LinkForDelete makes an object delete another. The tag counter and the
 * count of failed checks are shared by all objects.
 */
#include "VyrTopRibObject.h"

#include "VyrCell.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrPoint.h"
#include "VyrSurface.h"
#include "VyrWire.h"

namespace {
unsigned int maxTag = 0;
int nbCheckKO = 0;

// Kinds are told by number, so that removed objects answer too.
template <class T>
T* Convert(VyrGeometry* object, int typeId) {
  return object && object->IsATypeOf(typeId) ? static_cast<T*>(object) : nullptr;
}
}  // namespace

// Counting starts at 1, which leaves 0 free to mean "no origin" in originTag_.
VyrTopRibObject::VyrTopRibObject() : tag_(++maxTag) {}

// A copy of object 5 may get tag 9 and origin 5, and a copy of that one again has origin 5. The
// master is shared, but owned objects are not taken over, or they would be deleted twice.
VyrTopRibObject::VyrTopRibObject(const VyrTopRibObject& other)
    : VyrKroVirtual(other), master_(other.master_), tag_(++maxTag), originTag_(other.GetFirstTag()) {}

VyrTopRibObject& VyrTopRibObject::operator=(const VyrTopRibObject& other) {
  // Assigned to itself, an object would otherwise become its own origin.
  if (this != &other) originTag_ = other.GetFirstTag();
  return *this;
}

VyrTopRibObject::~VyrTopRibObject() {
  // Otherwise the owner would delete this object a second time.
  if (owner_) std::erase(owner_->owned_, this);
  // Each object leaves the list before it is deleted, and the list is looked at afresh each time,
  // because a destructor may delete siblings that then take themselves out of it.
  while (!owned_.empty()) {
    VyrTopRibObject* const last = owned_.back();
    owned_.pop_back();
    last->owner_ = nullptr;  // it need not search for itself here
    delete last;
  }
}

void VyrTopRibObject::LinkForDelete(VyrTopRibObject* owned) {
  if (!owned || owned == this || owned->owner_ == this) return;
  // An object has one owner at most, so a new link moves it away from the former one.
  if (owned->owner_) std::erase(owned->owner_->owned_, owned);
  owned->owner_ = this;
  owned_.push_back(owned);
}

void VyrTopRibObject::Dump(VyrKroOutput& out) {
  out << GetMetaClass()->GetName() << "#" << tag_ << "\n";
}

void VyrTopRibObject::ThrowIfInterrupted(int step, int total) {
  if (master_) master_->ThrowIfInterrupted(step, total);
}

void VyrTopRibObject::NotifyProblem() {
  if (master_) master_->NotifyProblem();
}

void VyrTopRibObject::RIBThrow_InvInput() {
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}
void VyrTopRibObject::RIBThrow_BadTopo() {
  throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}
void VyrTopRibObject::ThrowInternalError() {
  throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
}

// ---- Links

void VyrTopRibObject::GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects,
                                                VyrTopCheckJournalType type, unsigned int flags) {
  status = 0;
  if (master_) master_->GetInputObjectsForJournal(status, objects, type, flags);
}

VyrOperatorRecord& VyrTopRibObject::GetRecord() const {
  // The walk ends only if the masters form no circle. Setting a master also changes which record
  // counts: warnings kept in the own record are not seen from here any more.
  const VyrTopRibObject* top = this;
  while (top->master_) top = top->master_;
  return top->record_;
}

VyrKroWarning VyrTopRibObject::GetWarningMode() const {
  return GetRecord().warningMode;
}
void VyrTopRibObject::SetWarningMode(int mode) {
  GetRecord().warningMode = static_cast<VyrKroWarning>(mode);
}

void VyrTopRibObject::AppendWarning(VyrKroDiagnosis* warning) {
  if (warning) GetRecord().warnings.emplace_back(warning);
}

VyrTopOpInError* VyrTopRibObject::GetWarning() {
  return GetRecord().TakeWarnings();
}

void VyrTopRibObject::ResetMaxTag(int) {
  maxTag = 0;
}

// ---- Checks and errors

void VyrTopRibObject::CheckKO(const char* message, int severity) const {
  ++nbCheckKO;
  VyrKroOutput::GetErr() << "CheckKO " << severity << " " << GetMetaClass()->GetName() << "#" << tag_ << " : "
                         << message << "\n";
}

int VyrTopRibObject::GetNbCheckKO() {
  return nbCheckKO;
}

int VyrTopRibObject::GetCheckOption() {
  return VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("TopRibCheckOption") : 0;
}

int VyrTopRibObject::GetTraceOption(int option) {
  return GetTopRibDebug(option) ? 1 : 0;
}

bool VyrTopRibObject::FilteredFlush(const VyrError& error) {
  // The std::string makes this a comparison of the text and not of two pointers.
  return error.GetMsgId() != std::string("MathInteruptedOperator_ERR_110");
}

// ---- Casts

VyrCell* VyrTopRibObject::ConvertToCell(VyrGeometry* object) {
  return Convert<VyrCell>(object, VyrCell::kTypeId);
}
VyrEdge* VyrTopRibObject::ConvertToEdge(VyrGeometry* object) {
  return Convert<VyrEdge>(object, VyrEdge::kTypeId);
}
VyrFace* VyrTopRibObject::ConvertToFace(VyrGeometry* object) {
  return Convert<VyrFace>(object, VyrFace::kTypeId);
}
VyrWire* VyrTopRibObject::ConvertToWire(VyrGeometry* object) {
  return Convert<VyrWire>(object, VyrWire::kTypeId);
}
VyrSurface* VyrTopRibObject::ConvertToSurface(VyrGeometry* object) {
  return Convert<VyrSurface>(object, VyrSurface::kTypeId);
}
VyrCurve* VyrTopRibObject::ConvertToCurve(VyrGeometry* object) {
  return Convert<VyrCurve>(object, VyrCurve::kTypeId);
}
VyrPoint* VyrTopRibObject::ConvertToPoint(VyrGeometry* object) {
  return Convert<VyrPoint>(object, VyrPoint::kTypeId);
}
VyrMacroPoint* VyrTopRibObject::ConvertToMacroPoint(VyrGeometry* object) {
  return Convert<VyrMacroPoint>(object, VyrMacroPoint::kTypeId);
}
