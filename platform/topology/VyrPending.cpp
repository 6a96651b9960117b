// Operations whose turn has not come.
#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrBodyInputElementAttribute.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrBoundedIterator.h"
#include "VyrCell.h"
#include "VyrCellManifoldsManager.h"
#include "VyrDomain.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrKroCheckBehavior.h"
#include "VyrKroTouchedGarbageCollector.h"
#include "VyrLiveBody.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrLyingLinks.h"
#include "VyrMathBox.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrReverseTopology.h"
#include "VyrShell.h"
#include "VyrTopCoincidentEdges.h"
#include "VyrTopHiddenSeamCellDecorator.h"
#include "VyrTopImprintCellServices.h"
#include "VyrTopJournalScanner.h"
#include "VyrTopJournalUtilities.h"
#include "VyrTopOperItf.h"
#include "VyrTopPropagationEdge.h"
#include "VyrTopResultNotes.h"
#include "VyrTopSharpness.h"
#include "VyrTopology.h"
#include "VyrUseList.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"
#include "VyrVertexInVolume.h"
#include "VyrVertexIterator.h"
#include "VyrVolume.h"
#include "VyrWire.h"
#include "VyrWireStatusExt.h"
#include "VyrqmoBodyUtil.h"
#include "VyrqmoJournalUtil.h"

int TopoDebugTools::IntegerGetEnv(const char*) {
  VyrThrowNotImplemented();
}
bool TopoDebugTools::StringContainsField(const char*, const char*, char, const char**) {
  VyrThrowNotImplemented();
}
VyrBody* TopoDebugTools::ReadBody(VyrKroStream&) {
  VyrThrowNotImplemented();
}
void TopoDebugTools::ReadCurvesFromStream(VyrKroStream&, VyrGeoFactory*, int&, VyrCurve**&, VyrCrvLimits*&, short*&) {
  VyrThrowNotImplemented();
}
void TopoDebugTools::WriteCurvesToStream(VyrKroStream&, int, VyrCurve* const*, const VyrCrvLimits*, const short*) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrBody::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
void VyrBody::MarkPolyhedral() {
  VyrThrowNotImplemented();
}
VyrSmartBodyDuplicator* VyrBody::CreateSmartDuplicator(VyrBody*, VyrTopData*) {
  VyrThrowNotImplemented();
}
void VyrBody::Freeze(VyrKroOperator*) {
  VyrThrowNotImplemented();
}
void VyrBody::Completed(int, const char*, VyrTopData*) {
  VyrThrowNotImplemented();
}
bool VyrBody::IsHomogeneous() const {
  VyrThrowNotImplemented();
}
bool VyrBody::IsManifold() const {
  VyrThrowNotImplemented();
}
int VyrBody::GetNbCells(int) const {
  VyrThrowNotImplemented();
}
void VyrBody::CountCells(int&, int&, int&, int&) const {
  VyrThrowNotImplemented();
}
void VyrBody::GetAllDomains(VyrListPtrVyrDomain&, int, int) const {
  VyrThrowNotImplemented();
}
void VyrBody::ResetTouched() {
  VyrThrowNotImplemented();
}
const VyrKroAttrId& VyrBodyInputElementAttribute::GetId() {
  VyrThrowNotImplemented();
}
const VyrKroAttrId& VyrBodyInputElementAttribute::GetAttrId() const {
  VyrThrowNotImplemented();
}
VyrKroAttributeDef* VyrBodyInputElementAttribute::GetAttributeDef() const {
  VyrThrowNotImplemented();
}
VyrBodyInputElementAttribute* VyrBodyInputElementAttribute::GetInputElementAttribute(const VyrBody*) {
  VyrThrowNotImplemented();
}
void VyrBodyInputElementAttribute::SetJournal(VyrKroJournalList*) {
  VyrThrowNotImplemented();
}
VyrCell* VyrBorderIterator::Next(short*, VyrDomain**, bool*) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrBorderIterator::GetLink(short*, VyrCrvParam*, VyrCrvParam*) const {
  VyrThrowNotImplemented();
}
VyrDomain* VyrBoundedDomainIterator::Next(short*) {
  VyrThrowNotImplemented();
}
void VyrBoundedDomainIterator::Reset(const VyrCell*) {
  VyrThrowNotImplemented();
}
VyrCell* VyrBoundedIterator::Next(short*, VyrDomain**) {
  VyrThrowNotImplemented();
}
void VyrBoundedIterator::Reset(const VyrCell*, const VyrTopology*) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrCell::GetGeometry(short*) const {
  VyrThrowNotImplemented();
}
bool VyrCell::SetGeometry(VyrGeometry*, short) {
  VyrThrowNotImplemented();
}
short VyrCell::GetGeometryOrientation() const {
  VyrThrowNotImplemented();
}
void VyrCell::SetGeometryOrientation(short) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrCell::GetLink(const VyrCell*, short) const {
  VyrThrowNotImplemented();
}
void VyrCell::SetLink(VyrCell*, VyrGeometry*, short) {
  VyrThrowNotImplemented();
}
VyrMathPoint VyrCell::GetRepresentativePoint() const {
  VyrThrowNotImplemented();
}
bool VyrCell::IsOnSurface(const VyrSurface*) const {
  VyrThrowNotImplemented();
}
bool VyrCell::Check() const {
  VyrThrowNotImplemented();
}
void VyrCell::AddBoundingCell(VyrCell*, short, VyrGeometry*, VyrDomain*) {
  VyrThrowNotImplemented();
}
void VyrCell::RemoveBoundingCell(VyrCell*, short) {
  VyrThrowNotImplemented();
}
bool VyrCell::IsBounding(const VyrCell*, short*) const {
  VyrThrowNotImplemented();
}
int VyrCell::GetPlaceIn(const VyrCell*) const {
  VyrThrowNotImplemented();
}
void VyrCell::GetCommonCells(const VyrCell*, VyrListPtrVyrCell&, int) const {
  VyrThrowNotImplemented();
}
VyrBorderIterator* VyrCell::CreateBorderIterator() const {
  VyrThrowNotImplemented();
}
void VyrCell::GetBoundedCells(const VyrTopology*, VyrListPtrVyrCell&) const {
  VyrThrowNotImplemented();
}
int VyrCell::GetNbBoundedCells(const VyrTopology*) const {
  VyrThrowNotImplemented();
}
VyrBoundedIterator* VyrCell::CreateBoundedIterator(const VyrTopology*) const {
  VyrThrowNotImplemented();
}
VyrCell* VyrCell::GetNeighbourCell(const VyrCell*, const VyrTopology*) const {
  VyrThrowNotImplemented();
}
VyrDomain* VyrCell::GetBoundedDomain(const VyrBody*) const {
  VyrThrowNotImplemented();
}
VyrBoundedDomainIterator* VyrCell::CreateBoundedDomainIterator(const VyrBody*) const {
  VyrThrowNotImplemented();
}
VyrBody* VyrCell::GetBody() const {
  VyrThrowNotImplemented();
}
void VyrCell::GetLyingOnCells(VyrBody*, VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}
bool VyrCell::IsOnBorderOfSupport() const {
  VyrThrowNotImplemented();
}
VyrLyingLinks& VyrCell::GetLyingLinks() {
  VyrThrowNotImplemented();
}
void VyrCell::SetClosingMark(VyrTopData*, int) {
  VyrThrowNotImplemented();
}

void VyrDomain::Reverse() {
  VyrThrowNotImplemented();
}
void VyrDomain::Completed(int, const char*, VyrTopData*) {
  VyrThrowNotImplemented();
}

void VyrEdge::GetChildren(VyrListPtrVyrGeometry&, int) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrEdge::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
void VyrEdge::GetVertices(VyrVertex*&, VyrVertex*&) const {
  VyrThrowNotImplemented();
}
VyrVertex* VyrEdge::GetStartVertex() const {
  VyrThrowNotImplemented();
}
VyrVertex* VyrEdge::GetEndVertex() const {
  VyrThrowNotImplemented();
}
void VyrEdge::GetEndPoints(VyrPointOnEdgeCurve*&, VyrPointOnEdgeCurve*&) const {
  VyrThrowNotImplemented();
}
void VyrEdge::GetEndParams(VyrCrvParam&, VyrCrvParam&) const {
  VyrThrowNotImplemented();
}
double VyrEdge::GetLength() const {
  VyrThrowNotImplemented();
}
bool VyrEdge::GetTangent(const VyrCrvParam&, VyrMathVector&) const {
  VyrThrowNotImplemented();
}
VyrEdgeCurve* VyrEdge::GetCurve(short*) const {
  VyrThrowNotImplemented();
}
void VyrEdge::SetCurve(VyrEdgeCurve*, short, VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*) {
  VyrThrowNotImplemented();
}
void VyrEdge::AddPCurve(VyrPCurve*, short, VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*) {
  VyrThrowNotImplemented();
}
short VyrEdge::GetSideInFace(const VyrFace*) const {
  VyrThrowNotImplemented();
}
VyrPCurve* VyrEdge::GetPCurve(const VyrFace*, short, short*, VyrCrvParam*, VyrCrvParam*) const {
  VyrThrowNotImplemented();
}
void VyrEdge::SetPCurve(VyrFace*, VyrPCurve*, short, VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*) {
  VyrThrowNotImplemented();
}
double VyrEdge::EvalSharpness(VyrTopData*, const VyrCrvParam&, VyrFace*, VyrFace*, VyrTopSharpness*, double) const {
  VyrThrowNotImplemented();
}
VyrTopSharpness VyrEdge::GetSharpness(VyrTopData*, VyrFace*, VyrFace*, VyrShell*, double) const {
  VyrThrowNotImplemented();
}
void VyrEdge::SetStoredSharpness(const VyrTopSharpness&) {
  VyrThrowNotImplemented();
}
bool VyrEdge::IsSmooth() const {
  VyrThrowNotImplemented();
}
bool VyrFace::IsInfinite() const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrFace::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrLoop* VyrFace::GetDomain(int, short*) const {
  VyrThrowNotImplemented();
}
VyrSurface* VyrFace::GetSurface(short*) const {
  VyrThrowNotImplemented();
}
bool VyrFace::SetSurface(VyrSurface*, short) {
  VyrThrowNotImplemented();
}
VyrSurface* VyrFace::GetBasicSurface() const {
  VyrThrowNotImplemented();
}
void VyrFace::GetParamLimits(VyrSurLimits&) const {
  VyrThrowNotImplemented();
}
bool VyrFace::GetInnerParam(VyrSurParam&) const {
  VyrThrowNotImplemented();
}
bool VyrFace::EvalNormal(const VyrSurParam&, VyrMathVector&) const {
  VyrThrowNotImplemented();
}
VyrEdge* VyrFace::GetNeighbourEdge(const VyrEdge*, short, int) const {
  VyrThrowNotImplemented();
}
void VyrFace::GetAdjacentFaces(const VyrTopology*, VyrListPtrVyrFace&) const {
  VyrThrowNotImplemented();
}
VyrFace* VyrFace::SmartDuplicate(VyrBody*, VyrDomain*, VyrKroJournalList*, VyrDomain*) {
  VyrThrowNotImplemented();
}
int VyrKroCheckBehavior::GetDefinition() {
  VyrThrowNotImplemented();
}
void VyrKroTouchedGarbageCollector::Run() {
  VyrThrowNotImplemented();
}

VyrGeometry* VyrLoop::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrLump::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
void VyrLyingLinks::Add(const VyrLyingLink&) {
  VyrThrowNotImplemented();
}
void VyrLyingLinks::Remove(VyrCell*, VyrFace*) {
  VyrThrowNotImplemented();
}
VyrLyingLink* VyrLyingLinks::Find(VyrCell*, VyrFace*) const {
  VyrThrowNotImplemented();
}
void VyrLyingLinks::SetActive(VyrLyingLink*, bool) {
  VyrThrowNotImplemented();
}
int VyrLyingLinks::GetNbLinks() const {
  VyrThrowNotImplemented();
}
VyrLyingLink* VyrLyingLinks::GetLink(int) const {
  VyrThrowNotImplemented();
}
void VyrLyingLinks::GetGuests(VyrListPtrVyrCell&) const {
  VyrThrowNotImplemented();
}
bool VyrLyingLinks::HasActiveGuests() const {
  VyrThrowNotImplemented();
}
VyrReverseTopology* VyrReverseTopology::Create(VyrBody*) {
  VyrThrowNotImplemented();
}
void VyrReverseTopology::Run() {
  VyrThrowNotImplemented();
}
bool VyrShell::IsClosed() const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrShell::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}

void VyrTopJournalScanner::GetAllGeometriesInJournal(const VyrKroJournalList*) {
  VyrThrowNotImplemented();
}
bool VyrTopJournalUtilities::IsABordingTopology(const VyrCell*, const VyrBody*) {
  VyrThrowNotImplemented();
}
void VyrTopJournalUtilities::RemoveJournalsWhollyAboutCells(VyrKroJournalList*, const VyrCellHashTable*) {
  VyrThrowNotImplemented();
}

bool VyrTopology::IsInfinite() const {
  VyrThrowNotImplemented();
}
bool VyrTopology::GetBoundingBox(VyrMathBox&) const {
  VyrThrowNotImplemented();
}
void VyrTopology::Touch(VyrBody*) {
  VyrThrowNotImplemented();
}
int VyrTopology::IsTouched(const VyrBody*) const {
  VyrThrowNotImplemented();
}
VyrCellHashTable* VyrTopology::CreateCellTable(int) const {
  VyrThrowNotImplemented();
}
int VyrTopology::IsLyingOn(VyrTopology*) {
  VyrThrowNotImplemented();
}

VyrGeometry* VyrVertex::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrPoint* VyrVertex::GetPoint() const {
  VyrThrowNotImplemented();
}
void VyrVertex::SetPoint(VyrPoint*) {
  VyrThrowNotImplemented();
}
VyrMathPoint VyrVertex::GetMathPoint() const {
  VyrThrowNotImplemented();
}
VyrPointOnEdgeCurve* VyrVertex::GetPointOnEdge(const VyrEdge*, short) const {
  VyrThrowNotImplemented();
}
void VyrVertex::SetPointOnEdge(VyrEdge*, VyrPointOnEdgeCurve*, short) {
  VyrThrowNotImplemented();
}
bool VyrVertex::GetParamOnEdge(const VyrEdge*, VyrCrvParam&, short) const {
  VyrThrowNotImplemented();
}
short VyrVertex::GetSide(const VyrEdge*) const {
  VyrThrowNotImplemented();
}
int VyrVertex::GetContinuity(VyrEdge*, VyrEdge*, double, double*, int*) const {
  VyrThrowNotImplemented();
}
VyrVertexIterator* VyrVertex::CreateRadialIterator(VyrTopology*, VyrTopData*) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrVertexInFace::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrVertexInVolume::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrCell* VyrVertexIterator::Next(VyrDomain**, short*) {
  VyrThrowNotImplemented();
}
void VyrVertexIterator::StartAt(VyrEdge*, VyrFace*) {
  VyrThrowNotImplemented();
}
void VyrVertexIterator::Reset(VyrVertex*, VyrTopology*) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrVolume::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrShell* VyrVolume::GetDomain(int, short*) const {
  VyrThrowNotImplemented();
}
void VyrVolume::ReplaceShell(VyrShell*, VyrShell*) {
  VyrThrowNotImplemented();
}
bool VyrWire::IsClosed() const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrWire::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
void VyrWire::GetExtremities(VyrVertex*&, VyrVertex*&, VyrMathVector*, VyrMathVector*) const {
  VyrThrowNotImplemented();
}
VyrVertex* VyrWire::GetVertex(int) const {
  VyrThrowNotImplemented();
}
int VyrWire::GetVertexPosition(const VyrVertex*) const {
  VyrThrowNotImplemented();
}
void VyrWire::SetStartVertex(const VyrVertex*) {
  VyrThrowNotImplemented();
}
VyrEdge* VyrWireStatusExt::GetFirstEdge(short*) const {
  VyrThrowNotImplemented();
}
VyrEdge* VyrWireStatusExt::GetLastEdge(short*) const {
  VyrThrowNotImplemented();
}
VyrVertex* VyrWireStatusExt::GetFirstVertex() const {
  VyrThrowNotImplemented();
}
VyrVertex* VyrWireStatusExt::GetVertex(int) const {
  VyrThrowNotImplemented();
}
VyrVertex* VyrWireStatusExt::GetLastVertex() const {
  VyrThrowNotImplemented();
}
VyrMathPoint VyrWireStatusExt::GetFirstCoord() const {
  VyrThrowNotImplemented();
}
VyrMathPoint VyrWireStatusExt::GetVertexCoord(int) const {
  VyrThrowNotImplemented();
}
VyrMathPoint VyrWireStatusExt::GetLastCoord() const {
  VyrThrowNotImplemented();
}
VyrMathVector VyrWireStatusExt::GetFirstTangent() const {
  VyrThrowNotImplemented();
}
VyrMathVector VyrWireStatusExt::GetLastTangent() const {
  VyrThrowNotImplemented();
}
VyrMathVector VyrWireStatusExt::GetTangent(int, VyrMathVector*) const {
  VyrThrowNotImplemented();
}
double VyrWireStatusExt::GetLength() const {
  VyrThrowNotImplemented();
}
VyrMathBox VyrWireStatusExt::GetBoundingBox() const {
  VyrThrowNotImplemented();
}
VyrMathBox VyrWireStatusExt::GetBoundingBox(int) const {
  VyrThrowNotImplemented();
}
double VyrWireStatusExt::GetMaxDimension() const {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::GetAllDomains(const VyrBody*, VyrListPtrVyrDomain&) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::GetDomainsFromDimension(const VyrBody*, int, VyrListPtrVyrDomain&) {
  VyrThrowNotImplemented();
}
int VyrqmoBodyUtil::GetBodyLowDimension(const VyrBody*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::StreamBody(VyrKroStream&, const VyrBody*, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::StreamCell(VyrKroStream&, const VyrCell*, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::StreamCellList(VyrKroStream&, const VyrListPtrVyrCell&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::StreamDomainList(VyrKroStream&, const VyrListPtrVyrDomain&, const char*) {
  VyrThrowNotImplemented();
}
VyrBody* VyrqmoBodyUtil::UnStreamBody(VyrKroStream&, VyrGeoFactory*, const char*) {
  VyrThrowNotImplemented();
}
VyrCell* VyrqmoBodyUtil::UnStreamCell(VyrKroStream&, VyrGeoFactory*, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::UnStreamCellList(VyrKroStream&, VyrGeoFactory*, VyrListPtrVyrCell&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::UnStreamCellHashTable(VyrKroStream&, VyrGeoFactory*, VyrCellHashTable&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoBodyUtil::UnStreamDomainList(VyrKroStream&, VyrGeoFactory*, VyrListPtrVyrDomain&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoEdgeUtil::UnStreamEdgeList(VyrKroStream&, VyrGeoFactory*, VyrListPtrVyrEdge&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoFaceUtil::UnStreamFaceList(VyrKroStream&, VyrGeoFactory*, VyrListPtrVyrFace&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoUtilDebug::DumpList(VyrKroOutput&, const VyrListPtrVyrCell&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoUtilDebug::DumpList(VyrKroOutput&, const VyrListPtrVyrDomain&, const char*) {
  VyrThrowNotImplemented();
}
void VyrqmoUtilDebug::DumpHashTable(VyrKroOutput&, const VyrCellHashTable&, const char*) {
  VyrThrowNotImplemented();
}
int VyrqmoJournalUtil::AreGeometricalyEqual(VyrFace*, VyrFace*, VyrGeoFactory*, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}
void VyrqmoJournalUtil::ChangeJournalType1ToType2(VyrKroJournalList*, int, int, VyrKroJournalList*, int) {
  VyrThrowNotImplemented();
}
void VyrqmoJournalUtil::ResultCellListFromCreationOrModification(VyrKroJournalList*, VyrListPtrVyrCell&, int) {
  VyrThrowNotImplemented();
}
