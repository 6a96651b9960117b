/*
 * Checks the output class that traces go through, and the progress bars that report percentages to
 * a callback. An output writes to a stream it is given, to a file named by its path, or to the
 * standard streams of the process, and a redirection changes its target for as long as the
 * redirection lives. The bars form a tree in which a child covers a share of its parent, so a step
 * deep inside becomes a percentage at the root, where the answer of the callback decides whether
 * the run goes on.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "VyrErrors.h"
#include "VyrFiles.h"
#include "VyrKroOutputRedirection.h"
#include "VyrKroProgressBar.h"

TEST(Output, WritesExactlyWhatItIsGiven) {
  std::ostringstream text;
  VyrKroOutput output(text);
  const unsigned char flag = 1;
  const VyrMathPoint* missing = nullptr;
  // Differs from a standard stream in places: the unsigned char comes out as the number 1 and not
  // as a character, and a null text adds nothing and does not block what follows.
  output << "\xC9tat " << static_cast<const char*>(nullptr) << flag << " " << true << 'c' << -3 << " " << 0.5 << " "
         << VyrMathPoint(1, 2.5, 3) << " " << missing << std::endl;
  EXPECT_EQ(text.str(), "\xC9tat 1 1c-3 0.5 1 2.5 3 0\n");
}

TEST(Output, ComesBackAfterASilentRunThatFails) {
  std::ostringstream text;
  VyrKroOutput output(text);
  try {
    // A null target swallows the text. The destructor runs while the exception unwinds the stack,
    // so the old target is back before the handler is entered.
    const VyrKroOutputRedirection silence(output, nullptr);
    output << "lost";
    // Code that takes the stream itself has to be silenced as well.
    output.GetStream() << "lost";
    throw 1;
  } catch (int) {
  }
  output << "kept";
  EXPECT_EQ(text.str(), "kept");
}

// Whoever develops sees the traces of the process on its standard streams without asking.
TEST(Output, OfTheProcessIsSilentUntilSomebodyAsks) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  const auto write = [](const char* text) {
    VyrKroOutput::GetOut() << text;
    VyrKroOutput::GetErr() << text;
  };
  write("not asked ");
  std::ostringstream text;
  {
    // Both outputs lead to the same text, which therefore holds the word twice.
    const VyrKroOutputRedirection traces(VyrKroOutput::GetOut(), &text), errors(VyrKroOutput::GetErr(), &text);
    write("asked ");
  }
  // The outputs have been used before this point, so the variable has to be looked at when
  // something is written, not once at the start.
  setenv("VyrDevelopmentStage", "TRUE", 1);
  write("developer");
  unsetenv("VyrDevelopmentStage");
  write("not asked");
  EXPECT_EQ(text.str(), "asked asked ");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "developer");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "developer");
}

TEST(Output, AppendsToFilesAndSurvivesMissingOnes) {
  const std::string path = VyrMakePath(VyrGetTempDirectory(), "quillon_output_test.txt");
  // Outputs append, so a file left by an earlier run would spoil the comparison.
  std::remove(path.c_str());
  VyrKroOutput(path.c_str()) << "first ";
  VyrKroOutput(path.c_str()) << "second";
  std::string line;
  std::getline(std::ifstream(path), line);
  EXPECT_EQ(line, "first second");
  std::remove(path.c_str());
  // Neither a path that cannot be opened nor a null one may throw; the text is dropped.
  VyrKroOutput("/no such folder/file") << "nothing";
  VyrKroOutput(static_cast<const char*>(nullptr)) << "nothing";
}

TEST(Output, ShowsFinishedLinesAtOnce) {
  const std::string path = VyrMakePath(VyrGetTempDirectory(), "quillon_lines_test.txt");
  std::remove(path.c_str());
  // Both stay open until the file has been read, so the lines are there in this order only if each
  // one leaves its buffer as soon as it is finished.
  VyrKroOutput first(path.c_str()), second(path.c_str());
  first << "a\n";
  second << std::string("b\n");
  first << "c" << '\n';
  std::string text;
  // The text holds no zero character, so this reads the whole file with its line breaks.
  std::getline(std::ifstream(path), text, '\0');
  EXPECT_EQ(text, "a\nb\nc\n");
  std::remove(path.c_str());
}

TEST(Progress, SharesNestAndNeverGoBack) {
  std::vector<double> reports;
  VyrKroProgressBar root([&](double percent) { return reports.push_back(percent), true; });
  VyrKroProgressBar* first = VyrKroProgressBar::OpenChild(&root, 0, 50);
  VyrKroProgressBar* inner = VyrKroProgressBar::OpenChild(first, 50, 100);
  // Shares multiply: inner covers the second half of first, which is 25 to 50 of the root. One
  // step of five gives 25 + 25 / 5 = 30.
  VyrKroProgressBar::SetProgress(inner, 1, 5);
  // Going back to 0 reports 30 once more, and far too many steps end at 50, the end of the share.
  VyrKroProgressBar::SetProgress(inner, 0);
  VyrKroProgressBar::Advance(inner, 1000);
  VyrKroProgressBar::Close(first);
  VyrKroProgressBar::Close(&root);
  EXPECT_EQ(reports, (std::vector<double>{30, 30, 50, 50, 100}));
  // A null parent is allowed, and Close has to take whatever comes of it.
  VyrKroProgressBar::Close(VyrKroProgressBar::OpenChild(nullptr, 0, 1));
}

TEST(Progress, InterruptsWithAnErrorOfItsOwn) {
  // The answer false asks for an end: 40 percent passes, and 60 makes SetProgress throw.
  VyrKroProgressBar root([](double percent) { return percent < 50; });
  VyrKroProgressBar* child = VyrKroProgressBar::OpenChild(&root, 0, 100);
  VyrKroProgressBar::SetProgress(child, 40);
  try {
    VyrKroProgressBar::SetProgress(child, 60);
    FAIL();
  } catch (const VyrKroInputError& error) {
    EXPECT_STREQ(error.GetMsgId(), "MathInteruptedOperator_ERR_110");
    EXPECT_STREQ(error.GetCatalogue(), "VyrMathematics");
  }
}

// A second run with the same share has nothing new to show.
TEST(Progress, InterruptsWhileItStandsStill) {
  bool goesOn = true;
  VyrKroProgressBar root([&](double) { return goesOn; });
  VyrKroProgressBar::Close(VyrKroProgressBar::OpenChild(&root, 0, 50));
  goesOn = false;
  // 40 percent of this share is 20, less than the 50 already reported. The callback has to be
  // asked all the same, or the run could not be stopped meanwhile.
  EXPECT_THROW(VyrKroProgressBar::SetProgress(VyrKroProgressBar::OpenChild(&root, 0, 50), 40), VyrKroInputError);
}
