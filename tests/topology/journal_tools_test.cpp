/*
 * Checks the tools that rewrite, share out, follow and verify the journal of an operation. Each
 * letter stands for one face throughout a test, so a journal can be written as a short text,
 * turned into entries by Write, passed to the tools and turned back by Read. Bodies made from the
 * same letters tell the tools which faces were given and which are in the result.
 */
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "BareCells.h"
#include "FactoryGuard.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopJournalSpy.h"
#include "VyrTopJournalTools.h"

namespace {

// Faces are letters: a, b, c of the body that is cut, k of the cutter, w, x of a working copy, others where they are
// named. Journals are written "23 a>w; 24 w>rs".
class JournalToolsTest : public FactoryTest {
protected:
  VyrFace* Face(char letter) {
    // The reference goes into the map itself, so a letter used for the first time stores its new
    // face and later uses find the same one.
    VyrFace*& face = faces_[letter];
    if (!face) face = Keep(loose_->CreateFace());
    return face;
  }
  VyrListPtrVyrGeometry Faces(const std::string& letters) {
    VyrListPtrVyrGeometry list;
    for (char letter : letters) list.Append(Face(letter));
    return list;
  }
  VyrBody* Body(const std::string& letters) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrShell* const shell = body->CreateShell();
    for (char letter : letters) shell->AddCell(Face(letter));
    body->AddDomain(shell);
    return body;
  }
  void Write(const std::string& text, VyrKroJournalList& journal) {
    std::istringstream in(text);
    int type = 0;
    for (std::string sides; in >> type >> sides;) {
      if (sides.back() == ';') sides.pop_back();
      // Either side may be empty: "26 b>" gives an entry without last objects, "21 >r" one without
      // first objects.
      const auto middle = sides.find('>');
      journal.Report(type, Faces(sides.substr(0, middle)), Faces(sides.substr(middle + 1)));
    }
  }
  std::string Read(const VyrKroJournalList& journal) {
    const auto letters = [&](const VyrListPtrVyrGeometry& list) {
      std::string text;
      for (const VyrGeometry* object : list) {
        for (const auto& [letter, face] : faces_) {
          // A face without a letter adds nothing to the text.
          if (face == object) text += letter;
        }
      }
      return text;
    };
    std::string text;
    // Starting from null gives the first entry, and null comes back after the last.
    for (VyrKroJournal* entry = nullptr; (entry = journal.Next(entry));) {
      VyrListPtrVyrGeometry firsts, lasts;
      entry->GetItem()->GetFirstObjs(firsts);
      entry->GetItem()->GetLastObjs(lasts);
      text +=
          (text.empty() ? "" : "; ") + std::to_string(entry->GetType()) + " " + letters(firsts) + ">" + letters(lasts);
    }
    return text;
  }

  VyrBody* loose_ = Keep(factory_->CreateBody());
  std::map<char, VyrFace*> faces_;
};

TEST_F(JournalToolsTest, JournalsAreRewrittenInTermsOfInputsAndResult) {
  struct Case {
    void (*rewrite)(VyrTopJournalTools&);
    const char *journal, *result, *after;
  };
  const auto replace = [](VyrTopJournalTools& tools) { tools.ReplaceOperandes(); };
  const auto correct = [](VyrTopJournalTools& tools) {
    tools.CorrectOutputs({.reportsKept = true, .reportsLost = true});
  };
  const auto drop = [](VyrTopJournalTools& tools) { tools.CorrectOutputs({}); };
  const auto trim = [](VyrTopJournalTools& tools) { tools.TrimJournal(1, 1); };
  // In the second case w is the working copy, so a>w and w>rs join into a>rs. In the first case
  // with drop, s and t are not in the result: the entry of a keeps only r and changes from 24 to
  // 23, and the entry of k goes altogether. The trim case keeps one entry of five: b>b and k>k map
  // a face to itself, and z belongs to no given body.
  const Case cases[] = {
      {replace, "23 a>w; 21 wk>r", "r", "21 ak>r"},  // the working copy itself is no result
      {replace, "23 a>w; 24 w>rs; 26 b>", "rs", "24 a>rs; 26 b>"},
      {replace, "21 z>r", "r", "21 z>r"},  // of a body that was not given
      {replace, "", "r", ""},
      {replace, "21 a>r", "", ""},
      {drop, "24 a>rs; 21 k>t", "r", "23 a>r"},
      {correct, "24 a>rs", "rb", "23 a>r; 27 b>b; 26 c>"},            // the cutter loses nothing
      {correct, "21 a>r; 21 bk>s", "rs", "21 a>r; 21 bk>s; 26 bc>"},  // a has become r
      {trim, "23 a>w; 23 w>r; 27 b>b; 23 z>s; 21 k>k", "rbsk", "23 a>r"},
  };
  for (const Case& it : cases) {
    VyrKroJournalList journal;
    Write(it.journal, journal);
    VyrTopJournalTools tools(&journal, Body(it.result));
    tools.AddInputCopyBody(Body("abc"));
    tools.AddInputNoCopyBody(Body("k"));
    it.rewrite(tools);
    EXPECT_EQ(it.after, Read(journal)) << it.journal << " with " << it.result;
  }
}

TEST_F(JournalToolsTest, EachResultHasItsShareOfTheJournal) {
  auto* const first = new VyrKroJournalList;
  auto* const second = new VyrKroJournalList;
  Write("24 a>rs; 26 b>", *first);
  // Both journals start with the same entries, and each is then cut down to its own result: a>rs
  // becomes a>r in one and a>s in the other, while the loss of b stays in both.
  first->Duplicate(second);
  VyrTopJournalTools tools(nullptr, nullptr);
  tools.AddInputBody(Body("ab"));
  tools.CorrectMultiOutputs({Body("r"), Body("s")}, {first, second}, 1, 1);
  EXPECT_EQ("23 a>r; 26 b>", Read(*first));
  EXPECT_EQ("23 a>s; 26 b>", Read(*second));
  // These two were made with plain new and are held by no VyrRef, so the test releases them
  // itself.
  first->Release();
  second->Release();
}

TEST_F(JournalToolsTest, CellsAreFollowedIntoTheResult) {
  VyrKroJournalList journal;
  Write("23 a>w; 24 w>rs; 21 k>t; 26 b>", journal);
  VyrBody* const result = Body("rtc");
  const VyrTopJournalTools tools(&journal, result);
  // a gets there by way of w and r, and c is in the result without any entry. s is in the journal
  // but not in the result, so it does not count.
  for (const auto& [letter, isIn] : std::map<char, int>{{'a', 1}, {'c', 1}, {'b', 0}, {'s', 0}, {'t', 1}}) {
    EXPECT_EQ(isIn, tools.IsInBody(Face(letter), result)) << letter;
  }
  VyrListPtrVyrCell created, before, after;
  VyrTopJournalSpy::GetCreatedCells(&journal, 2, created);
  VyrTopJournalSpy::GetModifiedCells(&journal, 2, before, after);
  EXPECT_EQ(VyrListPtrVyrCell{Face('t')}, created);
  // The lists run in pairs, a to r and a to s, which is why a stands twice; the step over w does
  // not appear.
  EXPECT_EQ((VyrListPtrVyrCell{Face('a'), Face('a')}), before);
  EXPECT_EQ((VyrListPtrVyrCell{Face('r'), Face('s')}), after);
}

TEST_F(JournalToolsTest, TheCheckFindsCellsOfUnknownOrigin) {
  // The result holds r and b. b is a face of an input and needs no entry, so the answer hangs on
  // r: it must come from a face of a given body, which an empty left side or the unknown z does
  // not provide.
  const std::pair<const char*, int> cases[] = {{"23 a>r", 0}, {"21 k>r", 0}, {"", 1}, {"21 >r", 1}, {"21 z>r", 1}};
  for (const auto& [text, answer] : cases) {
    VyrKroJournalList journal;
    Write(text, journal);
    const VyrTopData data(nullptr, &journal);
    VyrTopCheckJournal check(nullptr, factory_, &data, Body("rb"));
    check.AddInputBody(Body("ab"), 33);
    check.AddInputBody(Body("k"), 32);
    EXPECT_EQ(answer, check.Check()) << text;
  }
}

}  // namespace
