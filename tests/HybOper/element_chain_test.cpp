/*
 * Checks the chain on which elements enter themselves when they are constructed and from which
 * they vanish when deleted. The tests read it through the serial numbers, walking it in both
 * directions.
 */
#include <gtest/gtest.h>

#include "VyrAlgoElt.h"
#include "VyrChainMaster.h"
#include "VyrErrors.h"

namespace {

class Element : public VyrAlgoElt {
public:
  explicit Element(VyrChainMaster* chain) : VyrAlgoElt(nullptr, chain) {}
  void DumpObj(VyrKroOutput&, short, short) const override {}
};

using Walk = VyrAlgoElt*(const VyrChainMaster*, const VyrAlgoElt*);
// A walk given null starts at its end of the chain, and answers null after the last element.
std::vector<unsigned> GetSerials(const VyrChainMaster& chain, Walk* walk) {
  std::vector<unsigned> serials;
  for (const VyrAlgoElt* it = walk(&chain, nullptr); it; it = walk(&chain, it)) serials.push_back(it->GetSerial());
  return serials;
}

TEST(ElementChain, HoldsWhatIsAlive) {
  // The chain keeps the first 19 characters of its name.
  VyrChainMaster chain(3, "a name of more than nineteen characters");
  EXPECT_EQ(chain.GetName(), "a name of more than");
  Element* elements[4];
  for (int i = 0; i < 4; ++i) elements[i] = new Element(&chain);
  EXPECT_EQ(GetSerials(chain, &VyrAlgoElt::NextElt), (std::vector<unsigned>{4, 3, 2, 1}));
  // Indices 1 and 3 hold the serials 2 and 4.
  for (const int i : {1, 3}) delete elements[i];
  EXPECT_EQ(GetSerials(chain, &VyrAlgoElt::NextElt), (std::vector<unsigned>{3, 1}));
  EXPECT_EQ(GetSerials(chain, &VyrAlgoElt::PrevElt), (std::vector<unsigned>{1, 3}));
  VyrAlgoElt::DeleteAllObjects(&chain);
  // Emptying the chain restarts the serials. The temporary element dies with this statement, so
  // the next line finds the chain empty.
  EXPECT_EQ(Element(&chain).GetSerial(), 1u);
  EXPECT_TRUE(GetSerials(chain, &VyrAlgoElt::PrevElt).empty());
  EXPECT_THROW(VyrAlgoElt::UnlockZtr(&chain, 4, ""), VyrTopOpIntError);
}

}  // namespace
