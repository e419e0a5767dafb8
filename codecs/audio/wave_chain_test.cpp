/*
 * Checks PCM chains byte for byte and by reading them back, then gives the reader chains that are
 * incomplete, damaged or meant for another format. The chains are hex text: each atom has a
 * big-endian size, a type and its data.
 */
#include "codecs/audio/wave_chain.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/audio/sounds_testing.h"

namespace audio {
namespace {

constexpr std::endian kBig = std::endian::big, kLittle = std::endian::little;

TEST(WaveChain, PcmChainsTellTheByteOrder) {
  // A size counts its own four bytes and the type's four: 'frma' with a code is 12, 'enda' with
  // two bytes is 10, the end is 8.
  EXPECT_EQ(PcmWaveChain('in24', kLittle), FromHex("0000000c66726d61696e3234"
                                                   "0000000a656e64610001"
                                                   "0000000800000000"));
  for (const std::endian order : {kBig, kLittle}) {
    // Starts from the opposite order, so a reader that left it alone would fail.
    std::endian read = order == kBig ? kLittle : kBig;
    EXPECT_EQ(ReadPcmWaveChain(PcmWaveChain('fl32', order), 'fl32', read), kSuccess);
    EXPECT_EQ(read, order);
  }
}

TEST(WaveChain, RefusesWhatIsDamagedOrMeantForAnother) {
  const struct {
    const char* chain;
    Status status;
    std::endian order;
  } cases[] = {
      {"", kSuccess, kBig},
      {"0000000a656e64610001", kSuccess, kLittle},  // no end needed
      {"0000000c78787878aabbccdd"
       "0000000a656e64610001",
       kSuccess, kLittle},  // others are skipped
      {"0000000800000000"
       "0000000a656e64610001",
       kSuccess, kBig},  // the end is the end
      {"0000000a656e64610001"
       "0000000c66726d6161626364",
       kBadSoundFormat, kLittle},                // what came before counts
      {"0000000a66726d61666c", kBadAtom, kBig},  // too short for a code
      {"00000009656e646100", kBadAtom, kBig},
      {"0000000a656e64610001"
       "0000000778787878",
       kBadAtom, kLittle},
      {"0000000a656e64610001"
       "0000000978787878",
       kBadAtom, kLittle},  // beyond the bytes
      {"ffffffff656e64610001", kBadAtom, kBig},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.chain);
    // Since the order starts as big, a row with kLittle shows that an 'enda' was read before the
    // end or the failure, even where the status is an error.
    std::endian order = kBig;
    EXPECT_EQ(ReadPcmWaveChain(FromHex(c.chain), 'fl32', order), c.status);
    EXPECT_EQ(order, c.order);
  }
}

TEST(WaveChain, AShortAtomMayEndTheChainsOfFiles) {
  // The second atom has type 0 but also size 0, less than its own 8 bytes. The size is what
  // counts, or both readings would succeed.
  const std::vector<u8> chain = FromHex(
      "0000000878787878"
      "0000000000000000");
  int visited = 0;
  const auto visit = [&](const AtomView&) {
    ++visited;
    return kSuccess;
  };
  EXPECT_EQ(ReadWaveChain(chain, 'fl32', ShortAtom::kEndsChain, visit), kSuccess);
  EXPECT_EQ(ReadWaveChain(chain, 'fl32', ShortAtom::kIsDamage, visit), kBadAtom);
  // Both walks visit the first atom once, so the refusal comes after that visit, and the short
  // atom is not visited.
  EXPECT_EQ(visited, 2);
}

}  // namespace
}  // namespace audio
