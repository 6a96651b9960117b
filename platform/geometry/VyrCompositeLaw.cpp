/*
 * Joins several laws into one over a common parameter. It keeps two views of them: laws_ owns a
 * copy of each link and gives the breaks, while pieces_ is the flat list of their polynomials,
 * used to look for jumps. Copies, whole or in part, go back through the constructor, which builds
 * both views anew.
 */
#include "VyrCompositeLaw.h"

#include <cmath>

#include "VyrErrors.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrTolerance.h"

VyrCompositeLaw::VyrCompositeLaw(VyrGeoFactory* factory, const std::vector<const VyrLaw*>& laws) : VyrLaw(factory) {
  for (const VyrLaw* law : laws) {
    // A law of steps jumps between them: each is a law of the chain.
    if (law->GetTypeId() == VyrPiecewiseConstantLaw::kTypeId) {
      // Three steps thus become three links, so each jump between them gets its own break.
      for (const Piece& step : law->GetPolynomials()) laws_.emplace_back(law->CopyPart(nullptr, step.start, step.end));
    } else {
      laws_.emplace_back(law->Copy(nullptr));
    }
    pieces_.insert(pieces_.end(), law->GetPolynomials().begin(), law->GetPolynomials().end());
  }
  SetScaleOption(laws.front()->GetScaleOption());
}

double VyrCompositeLaw::GetBreakParameter(int index) const {
  if (index < 0 || index >= GetNumberOfBreaks()) throw VyrKroInputError("LawInBreak");
  double start, end;
  // Break 0 is the start of the first law and any other the end of the law before it: with laws
  // over 0 to 1 and 1 to 2, break 1 is 1.
  laws_[index ? index - 1 : 0]->GetParameterRange(start, end);
  return index ? end : start;
}

int VyrCompositeLaw::GetContinuityAt(int index, double tolerance) const {
  if (index <= 0 || index >= GetNumberOfBreaks() - 1) return 2;
  const Piece &before = laws_[index - 1]->GetPolynomials().back(), &after = laws_[index]->GetPolynomials().front();
  for (int order = 0; order <= 2; ++order) {
    const double jump = after.EvalDerivative(order, after.start) - before.EvalDerivative(order, before.end);
    // Equal values with slopes 1 and 2 at tolerance 0.01 pass order 0 and fail order 1, which
    // gives 0. The negation makes NaN count as a jump.
    if (!(std::abs(jump) <= tolerance)) return order - 1;
  }
  return 2;
}

bool VyrCompositeLaw::HasPointDiscontinuities() const {
  for (std::size_t i = 1; i < pieces_.size(); ++i) {
    const double jump = pieces_[i].Eval(pieces_[i].start) - pieces_[i - 1].Eval(pieces_[i - 1].end);
    if (std::abs(jump) > GetTolerance().GetResolution()) return true;
  }
  return false;
}

void VyrCompositeLaw::GetPieces(VyrRawCollPV& laws) {
  // The pointers stay owned by the chain and are valid only as long as it holds these laws.
  for (const auto& law : laws_) laws.Append(law.get());
}

void VyrCompositeLaw::Scale(double factor) {
  // pieces_ holds its own copies of the polynomials, so scaling the laws does not reach them.
  for (const auto& law : laws_) law->Scale(factor);
  VyrLaw::Scale(factor);
}

VyrLaw* VyrCompositeLaw::Copy(VyrGeoFactory* factory) const {
  std::vector<const VyrLaw*> laws;
  for (const auto& law : laws_) laws.push_back(law.get());
  auto* copy = new VyrCompositeLaw(factory, laws);
  copy->SetScaleOption(GetScaleOption());
  return copy;
}

VyrLaw* VyrCompositeLaw::CopyPart(VyrGeoFactory* factory, double from, double to) const {
  std::vector<std::unique_ptr<VyrLaw>> parts;
  for (const auto& law : laws_) {
    double start, end;
    law->GetParameterRange(start, end);
    // Strict comparisons drop laws that only touch the range. From 1 to 2.5 over laws 0 to 1, 1 to
    // 2 and 2 to 3, the first is dropped and the last cut to 2 to 2.5. The range must overlap the
    // chain, as the constructor reads the first law.
    if (end > from && start < to) parts.emplace_back(law->CopyPart(nullptr, std::max(start, from), std::min(end, to)));
  }
  std::vector<const VyrLaw*> laws;
  for (const auto& part : parts) laws.push_back(part.get());
  return new VyrCompositeLaw(factory, laws);
}
