/*
 * Checks how a journal of geometry changes answers two questions, what an object has become and
 * what it came from, and whether the journal can be shortened without changing those answers. The
 * fixture turns compact text into journal entries and factory objects, and turns journals and
 * answers back into text, so many tests come down to comparing strings. The map of letters ties
 * these helpers together: within one test a letter names the same object, even across several
 * journals. The later tests edit, nest, copy and scan journals and ask again in between.
 */
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <sstream>

#include "FactoryGuard.h"
#include "VyrGeoFactory.h"
#include "VyrJournalScan.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "linked_object.h"

namespace {

// Objects are letters, small ones edges, capitals faces. Journals are written "21 A>e; 23 e>fg; [26 f>]", with nested
// journals in brackets, silent items after "!", and infos as "#3".
class JournalTest : public FactoryTest {
protected:
  // The object is made when its letter is first mentioned. A test that needs another kind of
  // object must fill objects_ before that.
  VyrGeometry* Object(char letter) {
    VyrGeometry*& object = objects_[letter];
    if (!object) object = Keep(new LinkedObject(factory_, {}, LinkedObject::kCell, letter >= 'a' ? 1 : 2));
    return object;
  }
  VyrListPtrVyrGeometry Objects(const std::string& letters) {
    VyrListPtrVyrGeometry list;
    for (char letter : letters) list.Append(Object(letter));
    return list;
  }
  // Keeps the order of the list, so comparing the strings also checks the order of an answer.
  std::string Letters(const VyrListPtrVyrGeometry& list) {
    std::string letters;
    for (const VyrGeometry* object : list) {
      for (const auto& [letter, known] : objects_) {
        if (known == object) letters += letter;
      }
    }
    return letters;
  }

  // Reads pairs of words, a type and its sides, so a space must follow the type and none may stand
  // within the sides. For "[21 A>b; [23 b>c]]" the stack grows to three lists, and the two
  // brackets after c bring it back to one. A "!" goes before the brackets; left behind them it
  // would reach std::stoi, which throws.
  void Write(const std::string& text, VyrKroJournalList& journal) {
    std::vector<VyrKroJournalList*> open{&journal};
    std::istringstream in(text);
    for (std::string word; in >> word;) {
      const bool isSilent = word[0] == '!';
      if (isSilent) word.erase(0, 1);
      while (word[0] == '[') {
        open.push_back(new VyrKroJournalList(nullptr, open.back()));
        word.erase(0, 1);
      }
      std::string sides;
      in >> sides;
      // Closing brackets are only counted here, because the item still belongs to the innermost
      // list and must be written before that list is popped.
      int closings = 0;
      while (sides.back() == ';' || sides.back() == ']') {
        closings += sides.back() == ']';
        sides.pop_back();
      }
      VyrKroJournalInfo* info = nullptr;
      if (const auto hash = sides.find('#'); hash != std::string::npos) {
        info = new VyrKroJournalInfo(std::stoi(sides.substr(hash + 1)));
        sides.erase(hash);
      }
      const auto middle = sides.find('>');
      open.back()->Report(std::stoi(word), Objects(sides.substr(0, middle)), Objects(sides.substr(middle + 1)), info);
      VyrKroJournal* last = nullptr;
      for (VyrKroJournal* entry = nullptr; (entry = open.back()->Next(entry));) last = entry;
      if (isSilent) last->SetActiveMode(0);
      while (closings-- > 0) open.pop_back();
    }
  }

  std::string Read(const VyrKroJournalList& journal) {
    std::string text;
    for (VyrKroJournal* entry = nullptr; (entry = journal.Next(entry));) {
      if (!text.empty()) text += "; ";
      if (VyrKroJournalList* const nested = entry->GetJournalList()) {
        text += "[" + Read(*nested) + "]";
        continue;
      }
      VyrKroJournalItem* const item = entry->GetItem();
      VyrListPtrVyrGeometry firsts, lasts;
      item->GetFirstObjs(firsts);
      item->GetLastObjs(lasts);
      text += std::to_string(item->GetType()) + " " + Letters(firsts) + ">" + Letters(lasts);
      if (item->GetAssociatedInfo()) text += "#" + std::to_string(item->GetAssociatedInfo()->GetNumber());
    }
    return text;
  }

  std::string Lasts(const VyrKroJournalList& journal, char letter, int request = 0) {
    VyrListPtrVyrGeometry lasts;
    journal.FindLasts(Object(letter), lasts, request);
    return Letters(lasts);
  }
  std::string Firsts(const VyrKroJournalList& journal, char letter, int request = 0) {
    VyrListPtrVyrGeometry firsts;
    journal.FindFirsts(Object(letter), firsts, request);
    return Letters(firsts);
  }

  std::map<char, VyrGeometry*> objects_;
};

// An unchanged object answers with itself, a deleted one with nothing. In the first case a becomes
// b and b is split into c and d, so the lasts of a are cd and the first origin of d is a, skipping
// b.
TEST_F(JournalTest, SearchesFollowItemsAsAGraph) {
  struct Case {
    const char* journal;
    const char* lasts;   // "a=bc": the last images of a are b and c
    const char* firsts;  // the same for the first origins
  };
  const Case cases[] = {
      {"23 a>b; 24 b>cd", "a=cd b=cd c=c", "c=a d=a a=a"},
      {"23 b>c; [23 a>b]", "a=c", "c=a"},  // the later journal comes before
      {"[21 A>b; [23 b>c]]; 23 c>d; !23 d>e", "b=d d=d A=A", "d=A e=e"},
      {"24 a>ab; 24 a>ac", "a=bac", "b=a c=a a=a"},  // a stands in the last item on both sides
      {"24 a>ab; 23 a>c", "a=bc", "b=a"},
      {"26 a>; 23 b>c; 26 b>; 27 d>d; 26 d>", "a= b=c d=", "c=b d=d"},
      {"21 A>e; 21 A>f; 21 e>g; 21 AB>C", "A=A e=g B=B", "g=A C=AB"},  // one creation alone reads like a change
      {"21 >e; 27 e>e; 25 ef>g", "e=g", "e= g=f"},
      {"23 a>b; 23 b>a", "a=a b=a", "a=a b=a"},  // made from each other
      {"25 ab>a", "a=a b=a", "a=ab"},
      {"40 A>B; 22 a>b", "A=A a=a", "B=B b=b"},
  };
  for (const Case& it : cases) {
    VyrKroJournalList journal;
    Write(it.journal, journal);
    std::string word;
    for (std::istringstream in(it.lasts); in >> word;) {
      EXPECT_EQ(word.substr(2), Lasts(journal, word[0])) << it.journal << ", lasts of " << word[0];
    }
    for (std::istringstream in(it.firsts); in >> word;) {
      EXPECT_EQ(word.substr(2), Firsts(journal, word[0])) << it.journal << ", firsts of " << word[0];
    }
  }
}

// Request 4 follows creations: A becomes B, e is created from B and turns into f, while g is
// deleted again, which leaves f. For origins, 1 alone leaves out an object that nothing made, and
// adding 4 brings back A itself.
TEST_F(JournalTest, RequestsAskForCreatedAndForMadeObjects) {
  VyrKroJournalList journal;
  Write("23 A>B; 21 B>e; 23 e>f; 21 A>g; 26 g>", journal);
  EXPECT_EQ("f", Lasts(journal, 'A', 4));
  EXPECT_EQ("", Lasts(journal, 'e', 4));
  EXPECT_EQ("", Firsts(journal, 'A', 1));
  EXPECT_EQ("A", Firsts(journal, 'A', 5));
  EXPECT_EQ("A", Firsts(journal, 'f', 1));
}

// Objects made and used up on the way drop out, and a second Tass must change nothing more. Of
// several infos on one way the first met from the origin stays: in the case ending in "24 g>hi", a
// passes c without info, then e with 4 and g with 5, and gets 4, while f enters at g and gets 5.
TEST_F(JournalTest, TassWritesOneStepFromBeforeToAfter) {
  const std::pair<const char*, const char*> cases[] = {
      {"23 a>b; [23 b>c#4]", "23 a>c#4"},
      {"21 A>e#3; 23 e>f#4; 21 >g; 26 g>", "21 A>f#3"},
      {"23 a>b; 21 b>c", "21 a>c"},  // which is what was created from a, and what has become of it
      {"24 a>bc; 26 b>; 23 c>d; !21 A>e", "23 a>d"},
      {"23 a>c; 27 x>x; 23 b>c; 26 yz>", "25 ab>c; 27 x>x; 26 yz>"},
      {"21 AB>e; 21 e>E; 21 >f; 21 f>F", "21 AB>e; 21 AB>E; 21 >f; 21 f>F"},
      {"41 A>B; 23 a>b; 26 b>", "41 A>B; 26 a>"},
      {"25 ab>c; 25 cd>e#4; 25 ef>g#5; 24 g>hi", "24 a>hi#4; 24 b>hi#4; 24 d>hi#4; 24 f>hi#5"},
      {"21 A>a; 24 a>bc; 24 c>de#4; 24 e>fg#5; 21 g>B", "21 A>b; 21 A>d#4; 21 A>f#4; 21 A>g#4; 21 A>B"},
      {"23 x>a; 23 a>b; 23 b>c; 23 c>a", "23 x>a"},
      {"21 AB>e; 25 ef>g", "21 AB>g; 23 f>g"},                    // one origin of each kind
      {"21 >e; 21 e>F; 21 F>g; 26 e>", "21 >F; 21 F>g"},          // e must not look as if it had been there before
      {"21 >e; 21 >f; 21 ef>g; 26 f>", "21 >e; 21 e>g; 27 e>e"},  // nor as if it had become g
      {"21 >e#1; 21 >f#2; 21 Ae>g; 21 Af>h; 26 ef>", "21 A>g#1; 21 A>h#2"},  // all that tells g from h
  };
  for (const auto& [before, after] : cases) {
    VyrKroJournalList journal;
    Write(before, journal);
    journal.Tass();
    EXPECT_EQ(after, Read(journal)) << before;
    journal.Tass();
    EXPECT_EQ(after, Read(journal)) << before << ", again";
  }
}

// A history in which each object is made once, by steps of all kinds, some of them in nested journals.
TEST_F(JournalTest, TassKeepsWhatTheJournalSays) {
  // The same histories come back in each run, because the seed is fixed and the standard
  // prescribes the numbers of mt19937, though not those of its distributions.
  std::mt19937 random(7);
  const auto pick = [&](int count) { return static_cast<int>(random() % count); };
  for (int round = 0; round < 3000; ++round) {
    VyrKroJournalList journal;
    std::string there = "ABcd";
    const std::string before = there;
    VyrKroJournalList* into = &journal;
    for (char next = 'e'; next < 'p'; ++next) {
      if (pick(4) == 0) into = new VyrKroJournalList(nullptr, &journal);
      // Without this stop pick would be called with 0 and divide by zero.
      if (there.empty()) break;
      const char one = there[pick(there.size())], other = there[pick(there.size())];
      // A letter drawn twice counts once. Otherwise case 3 would call leave twice for it, and the
      // second find would give npos, on which erase throws.
      const std::string parents = one == other ? std::string(1, one) : std::string{one, other};
      const auto leave = [&](char letter) { there.erase(there.find(letter), 1); };
      switch (pick(7)) {
        case 0:
          into->Report(21, Objects(parents), Objects({next}));
          break;
        case 1:
          into->Report(23, Objects({one}), Objects({next}));
          leave(one);
          break;
        case 2:
          into->Report(24, Objects({one}), Objects({one, next}));
          break;
        case 3:
          into->Report(25, Objects(parents), Objects({next}));
          for (char parent : parents) leave(parent);
          break;
        case 4:
          into->ReportDeletion(Objects({one}));
          leave(one);
          continue;
        case 5:
          into->ReportKeeping(Object(one));
          continue;
        case 6:
          into->ReportCreation({}, Object(next));
          break;
      }
      there += next;
    }
    // What a single creation has turned into something else counts as gone.
    std::erase_if(there, [&](char letter) { return Lasts(journal, letter).find(letter) == std::string::npos; });
    const std::string text = Read(journal);
    // Lasts are told in their own order but firsts sorted, so Tass may reorder the origins without
    // failing the comparison.
    const auto tell = [&] {
      std::string told;
      for (char letter : before) told += std::string(" ") + letter + "=" + Lasts(journal, letter);
      for (char letter : there) {
        std::string firsts = Firsts(journal, letter);
        std::sort(firsts.begin(), firsts.end());
        told += std::string(" ") + letter + "<" + firsts;
      }
      return told;
    };
    // Both directions must agree: a letter names an origin exactly when that origin lists the
    // letter, either as what it became or, under request 4, as created from it.
    for (const char letter : there) {
      for (const char origin : before) {
        const bool isOrigin = Firsts(journal, letter).find(origin) != std::string::npos;
        const std::string images = Lasts(journal, origin) + Lasts(journal, origin, 4);
        ASSERT_EQ(isOrigin, images.find(letter) != std::string::npos) << origin << " and " << letter << " of " << text;
      }
    }
    const std::string told = tell();
    journal.Tass();
    const std::string compact = Read(journal);
    ASSERT_EQ(told, tell()) << text << "\nbecame " << compact;
    journal.Tass();
    ASSERT_EQ(compact, Read(journal)) << text;
  }
}

// Questions stand between the changes, so an answer remembered from before a change would show up
// as wrong.
TEST_F(JournalTest, AnswersFollowEveryChangeOfNestedJournals) {
  VyrKroJournalList journal;
  auto* const first = new VyrKroJournalList(nullptr, &journal);
  auto* const second = new VyrKroJournalList(nullptr, &journal);
  second->ReportModification(Objects("b"), Objects("c"));
  EXPECT_EQ("a", Lasts(journal, 'a'));
  first->ReportModification(Objects("a"), Objects("b"));  // in the middle
  EXPECT_EQ("c", Lasts(journal, 'a'));
  second->ReportModification(Objects("c"), Objects("de"));  // at the end
  EXPECT_EQ("de", Lasts(journal, 'a'));
  VyrKroJournal* const last = second->Next(second->Next(nullptr));
  last->SetActiveMode(0);
  EXPECT_EQ("c", Lasts(journal, 'a'));
  last->SetActiveMode(1);
  first->SetActiveMode(0);
  EXPECT_EQ("a", Lasts(journal, 'a'));
  first->SetActiveMode(1);
  // The item now starts from b instead of c, so b leads to c by one item and to d and e by the
  // other.
  last->GetItem()->SetFirstObjs(Objects("b"));
  EXPECT_EQ("cde", Lasts(journal, 'a'));
  second->RemoveReport(last->GetItem());
  last->Release();
  EXPECT_EQ("c", Lasts(journal, 'a'));
  journal.ForgetObjects(Objects("c"));
  EXPECT_EQ("b", Lasts(journal, 'a'));
  EXPECT_EQ("[23 a>b]; []", Read(journal));
}

// Repeated insertion, the list itself, null and the way back from inner to outer have no effect.
// If inner did take in outer, Read would recurse without end.
TEST_F(JournalTest, JournalsAreInsertedOnceAndNeverIntoThemselves) {
  auto* const outer = new VyrKroJournalList;
  auto* const inner = new VyrKroJournalList;
  inner->ReportKeeping(Object('a'));
  outer->InsertJournal(inner);
  outer->InsertJournal(inner);
  outer->InsertJournal(outer);
  outer->InsertJournal(nullptr);
  inner->InsertJournal(outer);
  EXPECT_EQ("[27 a>a]", Read(*outer));
  inner->Release();
  // The copy is flat, without the brackets of the nested list, and is read after outer has been
  // released, so it must hold its entries by itself.
  VyrKroJournalList* const copy = outer->Duplicate();
  outer->Release();
  EXPECT_EQ("27 a>a", Read(*copy));
  copy->Duplicate(copy);
  EXPECT_EQ("27 a>a; 27 a>a", Read(*copy));
  copy->Release();
}

TEST_F(JournalTest, AJournalThatArrivesOnTwoWaysSpeaksOnce) {
  VyrKroJournalList journal;
  // shared hangs below journal twice, through the unnamed list made here and through the one in
  // the next statement, so its single report can be reached on two ways but must be counted once.
  auto* const shared = new VyrKroJournalList(nullptr, new VyrKroJournalList(nullptr, &journal));
  (new VyrKroJournalList(nullptr, &journal))->InsertJournal(shared);
  EXPECT_EQ("a", Lasts(journal, 'a'));
  shared->ReportModification(Objects("a"), Objects("b"));
  VyrListPtrVyrKroJournal reports;
  EXPECT_EQ(1, journal.SearchReportsAbout(Object('a'), reports));
}

// inner is still the last entry of outer after the first TakeEntries, so it was not added again.
// The second call would put inner into itself; nothing moves then, not even 23 a>b.
TEST_F(JournalTest, EntriesThatChangeJournalNestNothingTwiceOrInItself) {
  VyrKroJournalList outer, other;
  const auto inner = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  Write("23 a>b", outer);
  outer.InsertJournal(inner.get());
  other.InsertJournal(inner.get());
  outer.TakeEntries(other);
  ASSERT_EQ(nullptr, outer.Next(inner.get()));
  inner->TakeEntries(outer);
  EXPECT_EQ("23 a>b; []", Read(outer));
}

TEST_F(JournalTest, AScanTakesItemsOutAtAnyDepth) {
  constexpr int kVertex = 0x8010005;
  // Both are made before Write, as Object would otherwise create them as cells of dimension 1.
  for (char letter : {'v', 'w'}) objects_[letter] = Keep(new LinkedObject(factory_, {}, kVertex, 0));
  VyrKroJournalList journal;
  Write("23 v>w; 23 a>b; [21 a>v; 26 v>; 27 w>w; 24 c>bd]; 26 e>", journal);
  // The items that name nothing but vertices go, on both levels; 21 a>v stays although v is one.
  VyrScanItems(&journal, 3, VyrTestVertex);
  EXPECT_EQ("23 a>b; [21 a>v; 24 c>bd]; 26 e>", Read(journal));
  for (char letter : {'b', 'v', 'e'}) factory_->Remove(Object(letter));
  // Items whose results have all been removed go, such as 21 a>v. 24 c>bd stays whole with d still
  // there, and so does 26 e>, which names no result.
  VyrScanItems(&journal, 0, VyrTestTildaResult);
  EXPECT_EQ("[24 c>bd]; 26 e>", Read(journal));
}

// The edge belongs to a container that is closed before the journal is asked. The journal must
// keep the edge itself alive, as its type and its deleted state are still read afterwards.
TEST_F(JournalTest, ReportsOutliveWhatTheyName) {
  VyrKroJournalList journal;
  VyrGeoFactory* const closed = VyrCreateKroContainer();
  VyrGeometry* const edge = objects_['a'] = new LinkedObject(closed, {}, LinkedObject::kCell, 1);
  closed->Remove(edge, 1, &journal);
  VyrCloseKroContainer(closed);
  VyrListPtrVyrKroJournal reports;
  EXPECT_EQ(1, journal.SearchReportsAbout(LinkedObject::kCell, reports));
  EXPECT_EQ("26 a>", Read(journal));
  EXPECT_TRUE(edge->IsDeleted());
}

}  // namespace
