/*
 * Checks that the key-value store keeps its entries through restarts, kills, damaged files and
 * failed writes, and that the codecs give known results. Opening the same folder again stands for
 * a restart, since it reads everything back from disk. The store keeps its newest save in
 * store.json and the one before in store.before.json; damage to the first makes it fall back on
 * the second, whole or entry by entry. A damaged file is set aside under a .broken name and
 * reported as one error.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace {

using namespace engine;

TEST(Storage, KeepsEveryKindOfEntryOverARestart) {
  Folder folder;
  storage::open(folder.path());
  storage::setInt("i", -7);
  // A whole number stored as a float must come back as a float, so reading it with getInt() gives
  // the default.
  storage::setFloat("f", 2);
  storage::setText("t", "é\n");
  storage::setInt("gone", 1);
  storage::erase("gone");
  EXPECT_TRUE(storage::saveToDisk());
  storage::open(folder.path());
  EXPECT_EQ(storage::getInt("i"), -7);
  EXPECT_EQ(storage::getFloat("f"), 2);
  EXPECT_EQ(storage::getInt("f", 5), 5) << "another kind gives the default";
  EXPECT_EQ(storage::getText("t"), "é\n");
  EXPECT_FALSE(storage::has("gone"));
}

// A child process saves without pause until it is killed, and the parent then opens what is left.
// The letter in the text and the number n belong to the same save, so a mix of two saves would
// show as a mismatch.
TEST(Storage, IsNeverBrokenByAKill) {
  Folder folder;
  for (int round = 0; round < 20; ++round) {
    pid_t child = fork();
    if (child == 0) {
      storage::open(folder.path());
      for (int i = 0;; ++i) {
        // The long text makes a save take a while, so that kills can land in the middle of one.
        storage::setText("a", std::string(200000, static_cast<char>('a' + i % 26)));
        storage::setInt("n", i);
        storage::saveToDisk();
      }
    }
    // The wait grows from 3 to about 35 milliseconds, so the kills hit different moments.
    usleep(static_cast<unsigned>(3000 + round * 1700));
    kill(child, SIGKILL);
    // The child must be gone before the folder is opened here, or both would use it at once.
    waitpid(child, nullptr, 0);
    LogCatcher log;
    storage::open(folder.path());
    EXPECT_EQ(log.lines.size(), 0u);
    std::string text = storage::getText("a");
    // An early kill may come before the first save; then there is nothing to compare.
    if (!text.empty())
      EXPECT_EQ(text, std::string(200000, static_cast<char>('a' + storage::getInt("n") % 26)));
  }
}

// Every bit of it once. What was stored last, or what stood there before: never anything else.
TEST(Storage, NoChangedCharacterCostsMoreThanTheLastSave) {
  Folder folder;
  storage::open(folder.path());
  // Two saves are needed: the second, with 50, becomes store.json and leaves the first, with 49,
  // as the version to fall back on.
  for (int level : {49, 50}) {
    storage::setText("secret", "0123");
    storage::setText("2182edbe", "{\"level\":" + std::to_string(level) + "}é");
    storage::setInt("n", level);
    storage::setFloat("f", 0.1f);
    ASSERT_TRUE(storage::saveToDisk());
  }
  storage::open(folder.path());
  const Value newest = storage::exportAll();
  EXPECT_EQ(newest.asTable()->size(), 4u);
  const std::string stored = resources::readFile(folder.path() + "/store.json");
  // With the newest file gone, opening gives the older version, which is kept here for comparison.
  std::filesystem::remove(folder.path() + "/store.json");
  storage::open(folder.path());
  const Value before = storage::exportAll();
  EXPECT_EQ(before["n"].number(), 49);
  int told = 0;
  for (std::size_t bit = 0; bit < stored.size() * 8; ++bit) {
    std::string damaged = stored;
    // Flips one bit: the shift binds tighter than the xor, so bit 10 flips bit 2 of byte 1.
    damaged[bit / 8] = static_cast<char>(damaged[bit / 8] ^ 1 << bit % 8);
    folder.write("store.json", damaged);
    LogCatcher log;
    storage::open(folder.path());
    const Value now = storage::exportAll();
    const int errors = log.count(LogType::Error);
    // Either the damage is noticed, with one error and the older version, or the flip did not
    // matter and the newest content is complete.
    EXPECT_TRUE(errors == 1 ? now == before : errors == 0 && now == newest) << damaged;
    told += errors;
    // Clears the file set aside in this round, if there is one, so that they don't pile up under
    // numbered names.
    std::filesystem::remove(folder.path() + "/store.json.broken");
  }
  // Out of 8 flips per byte, more than 7 on average must be noticed.
  EXPECT_GT(told, static_cast<int>(stored.size()) * 7);
}

TEST(Storage, WhenBothVersionsAreDamagedEachEntryLosesOnlyItself) {
  // The damaged older version lacks only its closing brace, so its three entries can still be
  // read.
  const std::string sound = R"({"a": "1", "b": "1", "n": {"i": 1}})",
                    damaged = "{\n \"a\": \"1\",\n \"b\": \"1\",\n \"n\": {\n  \"i\": 1\n }\n";
  // The digits in expected stand for a, b and n when both files are damaged: "212" takes a and n
  // from the newest file and b, which is broken or missing there, from the older one.
  const struct {
    const char *newest, *expected;
  } cases[] = {
      {"{\n \"a\": \"2\",\n \"b\": {\"i\": 1e},\n \"n\": {\n  \"i\": 2\n }\n}", "212"},
      {"{\n \"a\": \"2\",\n \"b\": [],\n \"n\": {\n  \"i\": 2\n }\n}", "212"},
      {"{\n \"a\": \"2\",\n \"b\": \"2,\n \"n\": {\n  \"i\": 2\n }\n}", "212"},
      {"{\n \"a\": \"2\",\n \"b\": \"{1\"}, [2}\",\n \"n\": {\n  \"i\": 2\n }\n}", "212"},
      {"{\n \"a\": \"2\",\n \"#####,\n \"n\": {\n  \"i\": 2\n },\n \"digest\": \"0\"\n}", "212"},
      {"{\n \"a\": \"2\",\n \"n\": {\n  \"i\": 2\n },\n \"digest\": \"0\"\n}", "212"},
      {"{\n \"a\": \"2\",\n \"b\": \"2\",\n \"n\": {\n  \"i\": ", "111"},
      {"[]", "111"},
      {"", "111"},
  };
  for (const auto& [newest, expected] : cases) {
    Folder folder;
    // Joins a, b and n into one string, with "-" for a missing text and 0 for a missing number.
    // Damage to one file or to both gives a single error.
    auto read = [&] {
      LogCatcher log;
      storage::open(folder.path());
      EXPECT_EQ(log.count(LogType::Error), 1) << newest;
      EXPECT_FALSE(storage::has("digest"));
      return storage::getText("a", "-") + storage::getText("b", "-") + std::to_string(storage::getInt("n"));
    };
    folder.write("store.json", newest);
    std::string alone = read();
    // Without an older version a broken b is simply lost, giving "2-2". The file cut off inside n
    // still yields a and b, hence "220".
    EXPECT_EQ(alone, expected[0] == '2' ? "2-2" : newest[0] == '{' ? "220" : "--0") << newest;
    for (const std::string& before : {sound, damaged}) {
      folder.write("store.before.json", before);
      folder.write("store.json", newest);
      // A sound older version wins as a whole; entries are mixed only if both versions are
      // damaged.
      EXPECT_EQ(read(), before == sound ? "111" : expected) << newest;
    }
    // The three reads above each set the damaged file aside under the next free name, unchanged.
    for (const char* aside : {"/store.json.broken", "/store.json.broken2", "/store.json.broken3"})
      EXPECT_EQ(resources::readFile(folder.path() + aside), newest);
    EXPECT_TRUE(storage::saveToDisk());
    storage::open(folder.path());
    EXPECT_EQ(storage::getText("a"), expected[0] == '2' ? "2" : "1");
  }
}

TEST(Storage, LeavesAFileAloneThatCantBeReadJustNow) {
  Folder folder;
  // A directory in the file's place can't be read, which says nothing about its content: open()
  // throws, and a later save must not replace it.
  std::filesystem::create_directories(folder.path() + "/store.json");
  EXPECT_THROW(storage::open(folder.path()), InputOutputError);
  storage::setInt("a", 1);
  storage::saveToDisk();
  EXPECT_TRUE(std::filesystem::is_directory(folder.path() + "/store.json"));
}

TEST(Storage, TriesAFailedWriteAgain) {
  Folder folder;
  storage::open(folder.path());
  storage::setInt("a", 1);
  // A save first writes to this name, so a directory there makes it fail.
  std::filesystem::create_directories(folder.path() + "/store.json.new");
  {
    LogCatcher log;
    EXPECT_FALSE(storage::saveToDisk());
  }
  std::filesystem::remove(folder.path() + "/store.json.new");
  // No entry has changed since the failed save, so the store must remember that it still has
  // something to write.
  EXPECT_TRUE(storage::saveToDisk());
  storage::open(folder.path());
  EXPECT_EQ(storage::getInt("a"), 1);
}

TEST(Codecs, GiveKnownValuesAndComeBack) {
  using namespace codecs;
  EXPECT_EQ(toHex(md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(toHex(sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(toHex(hmacSha256("key", "The quick brown fox jumps over the lazy dog")),
            "f7bc83f430538424b13298e6aa6fb143ef4d59a14946175997479dbc2d1a3cd8");
  // The lengths 0 to 4 cover each amount of padding.
  for (std::string s : {"", "a", "ab", "abc", "abcd"}) EXPECT_EQ(fromBase64(toBase64(s)), s);
  EXPECT_EQ(fromBase64("a=bc"), std::nullopt);
  std::string long_(100000, 'x');
  EXPECT_EQ(gunzip(gzip(long_)), long_);
  // A stream that was cut short gives nothing at all, not the part that could be unpacked.
  EXPECT_EQ(gunzip(gzip(long_).substr(0, 50)), std::nullopt);
  EXPECT_EQ(gunzip(gzip(long_), 1000), std::nullopt) << "more than allowed";
  EXPECT_EQ(toUtf8(toUtf16("é🐟")), "é🐟");
  // Half of a surrogate pair has no character of its own and becomes the replacement character.
  EXPECT_EQ(toUtf8(u"\xD83D"), "\uFFFD");
  // In the form 8-4-4-4-12 the character at index 14 is the version digit, 4 for a random GUID.
  EXPECT_EQ(randomGuid()[14], '4');
}

}  // namespace
