// Operations whose turn has not come.
#include "CellHashTableAssocList.h"
#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrBodyInputElementAttribute.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrBoundedIterator.h"
#include "VyrBoundedWalk.h"
#include "VyrCell.h"
#include "VyrCellManifoldsManager.h"
#include "VyrCrvLimits.h"
#include "VyrCrvParam.h"
#include "VyrDomain.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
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
#include "VyrSimplifyManager.h"
#include "VyrTopCoincidentEdges.h"
#include "VyrTopHiddenSeamCellDecorator.h"
#include "VyrTopImprintCellServices.h"
#include "VyrTopJournalScanner.h"
#include "VyrTopJournalUtilities.h"
#include "VyrTopOperItf.h"
#include "VyrTopPropagationEdge.h"
#include "VyrTopResultNotes.h"
#include "VyrTopSharpness.h"
#include "VyrTopUpwardLinksManager.h"
#include "VyrTopology.h"
#include "VyrTouchMarks.h"
#include "VyrTrail.h"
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

void CellHashTableAssocList::Associate(VyrCell*, VyrCell*) {
  VyrThrowNotImplemented();
}
VyrListPtrVyrCell* CellHashTableAssocList::GetAssociated(const VyrCell*, int) {
  VyrThrowNotImplemented();
}
void CellHashTableAssocList::Dump(VyrKroOutput&) const {
  VyrThrowNotImplemented();
}
CellHashTableAssocList* CellHashTableAssocList::CreateFromTopology(const VyrTopology*, bool, bool, bool, bool, bool) {
  VyrThrowNotImplemented();
}
CellHashTableAssocList* CellHashTableAssocList::CreateFromTopology(const VyrListPtrVyrBody&, bool, bool, bool, bool,
                                                                   bool) {
  VyrThrowNotImplemented();
}
CellHashTableAssocList* CellHashTableAssocList::CreateFromTopology(const VyrCellHashTable&, bool, bool, bool, bool,
                                                                   bool) {
  VyrThrowNotImplemented();
}
void CellHashTableAssocList::FillFromJournal(VyrKroJournalList*, CellHashTableAssocList*, CellHashTableAssocList*,
                                             int) {
  VyrThrowNotImplemented();
}
void CellHashTableAssocList::FillFromJournalItems(const VyrListPtrVyrKroJournal&, CellHashTableAssocList*&, bool, bool,
                                                  bool, bool) {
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

bool VyrCell::IsOnBorderOfSupport() const {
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


VyrReverseTopology* VyrReverseTopology::Create(VyrBody*) {
  VyrThrowNotImplemented();
}
void VyrReverseTopology::Run() {
  VyrThrowNotImplemented();
}
void VyrSimplifyManager::SetResultStatus(int, int) {
  VyrThrowNotImplemented();
}
void VyrSimplifyManager::WriteReport(VyrKroJournalList*, int, int) {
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

HashTableAssocList* VyrTopUpwardLinksManager::GetBodiesOfCell() {
  VyrThrowNotImplemented();
}
HashTableAssocList* VyrTopUpwardLinksManager::GetUpwardCells() {
  VyrThrowNotImplemented();
}
HashTableAssocList* VyrTopUpwardLinksManager::GetBodyLinks(VyrBody*) {
  VyrThrowNotImplemented();
}
bool VyrTopUpwardLinksManager::IsFreeEdge(VyrEdge*, VyrListPtrVyrBody*) {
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
VyrCrvParam VyrWireStatusExt::GetFirstParamOnEdgeCurve() const {
  VyrThrowNotImplemented();
}
VyrCrvParam VyrWireStatusExt::GetLastParamOnEdgeCurve() const {
  VyrThrowNotImplemented();
}
VyrCrvParam VyrWireStatusExt::GetVertexParamOnEdgeCurve(int, VyrCrvParam*) const {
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
