/*
 * Tests how samples get into a media, by reference, as data or from a table, and how they read
 * back through the host's routines. Most tests use CountingMedia, where each byte equals its own
 * offset, so an expected value also says where it was read. The sound tests build movies of their
 * own.
 */
#include "host/handle_bytes.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"

namespace {

using MediaSamples = HostTest;
using Samples = std::vector<TestSamples>;

// A media over bytes that count from 0 to 99.
struct CountingMedia {
  CountingMedia() {
    const PointerDataRef pointer{bytes.data(), 100};
    const OwnedHandle reference =
        NewHandle({reinterpret_cast<const u8*>(&pointer), sizeof pointer});
    media = HostTrackCreateMedia(track, 'vide', 600, reference.Get(), 'ptr ');
  }

  // Declared before the movie and so destroyed after it, because the media reads from this memory
  // for as long as it exists.
  const std::vector<u8> bytes = CountingBytes(0, 100);
  const OwnedHandle description = NewHandle(TestImageDescription('rpza', 4, 4, 16));
  const OwnedMovie movie = NewTestMovie();
  const Track track = HostMovieAddTrack(movie.get(), 0, 0, 0);
  Media media;
};

TEST_F(MediaSamples, ReadingGoesOnWhileSamplesAreAlike) {
  const CountingMedia m;
  // The size is that of a whole reference: 4 bytes for 2 samples make 2 bytes each. The second
  // reference, 2 bytes for 1 sample, is therefore alike and joins the first in one read of 3
  // samples.
  const SampleReference references[] = {{0, 4, 10, 2, 0},
                                        {50, 2, 10, 1, 0},  // alike, though apart
                                        {52, 3, 10, 1, 0},  // another size
                                        {55, 3, 20, 1, 0},  // duration
                                        {58, 3, 20, 1, kSampleNotKeyFrame}};
  ASSERT_EQ(HostMediaAddSampleReferences(m.media, m.description.Get(), 5, references, nullptr), 0);
  EXPECT_EQ(SamplesOf(m.track, 9), (Samples{{{0, 1, 2, 3, 50, 51}, 10, 3},
                                            {CountingBytes(52, 3), 10},
                                            {CountingBytes(55, 3), 20},
                                            {CountingBytes(58, 3), 20, 1, kSampleNotKeyFrame}}));
  EXPECT_EQ(HostMediaGetSampleCount(m.media), 6);
  EXPECT_EQ(HostMediaGetSyncSampleCount(m.media), 5);

  i32 number, time, duration;
  // The samples begin at 0, 10, 20, 30, 40 and 60. Time 59 is the last unit of the fifth, and 80
  // is the end, which belongs to no sample.
  ASSERT_EQ(HostMediaTimeToSample(m.media, 59, &number, &time, &duration), kSuccess);
  EXPECT_EQ(std::tuple(number, time, duration), std::tuple(5, 40, 20));
  EXPECT_EQ(HostMediaTimeToSample(m.media, 80, &number, &time, &duration), kBadTime);

  u8 buffer[5] = {};
  i64 sampleTime;
  const auto read = [&](u32 room) {
    return HostMediaGetSample64(m.media, buffer, room, nullptr, 15, &sampleTime, nullptr, nullptr,
                                nullptr, nullptr, 9, &number, nullptr);
  };
  EXPECT_EQ(read(1), kBadParameter);
  // Time 15 lies in the second sample, which begins at 10. Room for 5 bytes holds two samples of 2
  // bytes, though 9 were asked for, and the fifth byte stays 0. Room for 1 byte holds no sample,
  // so that read is refused.
  ASSERT_EQ(read(5), kSuccess);
  EXPECT_EQ(std::tuple(sampleTime, number), std::tuple(10, 2));
  EXPECT_EQ(std::vector(buffer, buffer + 5), (std::vector<u8>{2, 3, 50, 51, 0}));
}

TEST_F(MediaSamples, FramesOfCompressedSoundReadBackInWholePackets) {
  const OwnedMovie movie = NewTestMovie();
  // A packet has 34 bytes for 64 frames, so 102 bytes are 192 frames.
  const Track track =
      AddTrackOf(movie.get(), 'soun', 8000, TestSoundDescription('ima4', 1, 16, 8000),
                 {{CountingBytes(0, 102), 1, 192}, {CountingBytes(102, 34), 1, 64}});
  // A limit of 128 frames is two packets, or 68 bytes. The second read joins the last packet of
  // the first run to the only one of the second.
  EXPECT_EQ(SamplesOf(track, 128),
            (Samples{{CountingBytes(0, 68), 1, 128}, {CountingBytes(68, 68), 1, 128}}));
}

TEST_F(MediaSamples, MissingBytesAreNotTheEndOfTheTrack) {
  const CountingMedia m;
  // Bytes 90 to 100 are asked of a place that ends at 99, so just one is missing. The next sample
  // claims far more than there is. Adding takes both, and only reading finds out.
  HostMediaAddSamples(m.media, 90, 11, 1, m.description.Get(), 1, 0, nullptr);
  HostMediaAddSamples(m.media, 0, 0x7F000000, 1, m.description.Get(), 1, 0, nullptr);
  const OwnedHandle data(HostHandleNewA(0));
  for (const i32 time : {0, 1})
    EXPECT_EQ(HostMediaGetSample(m.media, data.Get(), 0, nullptr, time, nullptr, nullptr, nullptr,
                                 nullptr, 1, nullptr, nullptr),
              kReadFailed);
  // The handle has not grown, so the claimed size was checked before room was made for it.
  EXPECT_EQ(HostHandleSize(data.Get()), 0u);
}

TEST_F(MediaSamples, EqualDescriptionsShareAnIndex) {
  const CountingMedia m;
  const OwnedHandle other = NewHandle(TestImageDescription('jpeg', 4, 4, 24));
  HostMediaGetSampleDescription(m.media, 1, other.Get());
  EXPECT_EQ(HostMovieError(), kNoSampleDescription);
  i32 time = 0;
  for (const Handle description : {m.description.Get(), other.Get(), m.description.Get()}) {
    // Gives each description another data size, 10, 11 and then 16. The first and third must still
    // count as equal.
    DescriptionOf(description).dataSize = 10 + time;
    ASSERT_EQ(HostMediaAddSamples(m.media, 0, 1, 5, description, 1, 0, &time), kSuccess);
    ++time;
  }
  // The call gives the time at which the sample was added: 0, 5 and 10, each raised by one in the
  // loop, which leaves 11.
  EXPECT_EQ(time, 11);
  EXPECT_EQ(HostMediaGetSampleDescriptionCount(m.media), 2);
  // Equal to a fresh description, so the data size set above is not kept.
  EXPECT_EQ(SampleDescriptionOf(m.track), TestImageDescription('rpza', 4, 4, 16));

  // Replacing does not merge: index 2 can still be asked for, though both descriptions are now
  // equal.
  ASSERT_EQ(HostMediaSetSampleDescription(m.media, 1, other.Get()), kSuccess);
  EXPECT_EQ(SampleDescriptionOf(m.track), SampleDescriptionOf(m.track, 2));
  EXPECT_EQ(HostMediaSetSampleDescription(m.media, 3, other.Get()), kNoSampleDescription);
}

TEST_F(MediaSamples, WhatIsRefusedAddsNothing) {
  const CountingMedia m;
  const Handle description = m.description.Get();
  // The first entry of `sound` is good and the second has no samples, so the good one must not be
  // kept. `tooMany` adds up to 2^32 samples, and the duration of `tooLong` is close to 2^64, more
  // than an i64 holds.
  const SampleReference32 sound[] = {{0, 1, 1, 1, 0}, {0, 1, 1, 0, 0}},
                          tooMany[] = {{0, 1, 1, UINT32_MAX, 0}, {0, 1, 1, 1, 0}},
                          tooLong[] = {{0, 1, UINT32_MAX, UINT32_MAX, 0}};
  EXPECT_EQ(HostMediaAddSampleReferences32(m.media, description, 2, sound, nullptr), kBadParameter);
  EXPECT_EQ(HostMediaAddSampleReferences32(m.media, description, 2, tooMany, nullptr),
            kBadParameter);
  EXPECT_EQ(HostMediaAddSampleReferences32(m.media, description, 1, tooLong, nullptr),
            kBadParameter);
  // Passes only the good first entry, so the refusal can come from the description alone.
  EXPECT_EQ(HostMediaAddSampleReferences32(m.media, NewHandle(CountingBytes(0, 85)).Get(), 1, sound,
                                           nullptr),
            kBadSampleDescription);
  EXPECT_EQ(HostMediaAddSamples(m.media, -1, 1, 1, description, 1, 0, nullptr), kBadParameter);
  EXPECT_EQ(HostMediaAddSampleData(m.media, "a", 1, 1, 0, description, 1, 0, nullptr),
            kBadParameter)
      << "edits are not open";
  HostMediaEditsOpen(m.media);
  // Edits are open now, so the range is what is refused. The description serves as the data here,
  // and 80 + 7 runs past its end.
  EXPECT_EQ(
      HostMediaAddSampleDataFromHandle(m.media, description, 80, 7, 1, description, 1, 0, nullptr),
      kBadParameter);
  EXPECT_EQ(HostMediaGetSampleCount(m.media), 0);
  // A refused call must not leave its description behind either.
  EXPECT_EQ(HostMediaGetSampleDescriptionCount(m.media), 0);
}

TEST_F(MediaSamples, DataGoToAHandleThatMovesAndStaysTheClients) {
  OwnedHandle place = NewHandle(CountingBytes(9, 1));
  const OwnedHandle source = NewHandle(CountingBytes(0, 20));
  const OwnedHandle description = NewHandle(TestSoundDescription('raw ', 1, 8, 8000));
  const OwnedMovie movie = NewTestMovie();
  // Has to come before the media is made, which has no reference of its own and takes its place
  // from this default.
  ASSERT_EQ(HostMovieSetDefaultDataRef(movie.get(), ReferenceTo(place.Get()).Get(), 'hndl'), 0);
  const Track track = HostMovieAddTrack(movie.get(), 0, 0, 0);
  const Media media = HostTrackCreateMedia(track, 'soun', 8000, nullptr, 0);
  HostMediaEditsOpen(media);
  for (const u32 offset : {10, 14})
    HostMediaAddSampleDataFromHandle(media, source.Get(), offset, 4, 1, description.Get(), 4, 0,
                                     nullptr);
  // The byte 9 that was there stays in front, followed by 10 to 13 and 14 to 17 from the two
  // calls. The handle grew from 1 byte to 9, so its memory may have moved, and the media must find
  // it through the handle.
  EXPECT_TRUE(std::ranges::equal(HandleBytes(place.Get()), CountingBytes(9, 9)));
  EXPECT_EQ(SamplesOf(track, 99), (Samples{{CountingBytes(10, 8), 1, 8}}));
  // The media has no copy of its own: once the client disposes of the handle, the samples cannot
  // be read.
  place.Reset(nullptr);
  EXPECT_ANY_THROW(SamplesOf(track));
}

TEST_F(MediaSamples, DataForAPlaceThatIsOnlyReadStayWithTheHost) {
  const CountingMedia m;
  HostMediaAddSamples(m.media, 7, 1, 1, m.description.Get(), 1, 0, nullptr);
  HostMediaEditsOpen(m.media);
  ASSERT_EQ(HostMediaAddSampleData(m.media, "a", 1, 1, 0, m.description.Get(), 1, 0, nullptr), 0);
  // The first sample still comes from the client's memory and the second from the host's. They are
  // read apart, though alike in size and duration.
  EXPECT_EQ(SamplesOf(m.track), (Samples{{{7}}, {{'a'}}}));
}

TEST_F(MediaSamples, ATableHandsOverARangeOfItsSamples) {
  const CountingMedia m;
  SampleTable table;
  ASSERT_EQ(HostSampleTableNew(nullptr, 600, 0, &table), kSuccess);
  u32 index = 0;
  i64 number = 0;
  // Index 1 is refused while the table has no description.
  EXPECT_EQ(HostSampleTableAddReferences(table, 0, 1, 1, 0, 1, 0, 1, &number),
            kNoSampleDescription);
  HostSampleTableAddDescription(table, m.description.Get(), 0, &index);
  HostSampleTableAddReferences(table, 10, 8, 20, 0, 4, 0, index, &number);
  HostSampleTableAddReferences(table, 30, 3, 25, -20, 1, kSampleNotKeyFrame, index, &number);
  // The number is that of the first sample added: four came before, so this is the fifth.
  EXPECT_EQ(number, 5);
  // The samples lay at 10, 12, 14, 16 and 30. Without the second, number 2 is at 14 and number 4
  // is the one of 3 bytes.
  ASSERT_EQ(HostSampleTableRemoveSamples(table, 2, 1), kSuccess);
  EXPECT_EQ(HostSampleTableCount(table), 4);
  EXPECT_EQ(HostSampleTableDataOffset(table, 2), 14);
  EXPECT_EQ(HostSampleTableDataSize(table, 4), 3u);
  EXPECT_EQ(HostSampleTableDataSize(table, 5), 0u);
  // From sample 3 on only two are left, so a range of three is refused whole.
  EXPECT_EQ(HostMediaAddSampleTable(m.media, table, 3, 3, nullptr), kBadParameter);
  ASSERT_EQ(HostMediaAddSampleTable(m.media, table, 3, 2, nullptr), kSuccess);
  // Released before the samples are read, since the media must not depend on the table.
  HostSampleTableRelease(table);

  EXPECT_EQ(SamplesOf(m.track),
            (Samples{{{16, 17}, 20}, {{30, 31, 32}, 25, 1, kSampleNotKeyFrame}}));
  i64 displayOffset = 0;
  HostMediaGetSample64(m.media, nullptr, 0, nullptr, 20, nullptr, nullptr, &displayOffset, nullptr,
                       nullptr, 1, nullptr, nullptr);
  EXPECT_EQ(displayOffset, -20);
}

}  // namespace
