/*
 * Tests movies, tracks, media and user data through the host calls, on small movies built by the
 * test helpers. The tests read answers back and, where a failure answers a bare zero, ask
 * HostMovieError for the reason. Covered are objects that are gone, ids and searches, the box,
 * properties, the sound summary, media handlers and text items.
 */
#include "host/handle_bytes.h"
#include "host/media_handler_calls.h"
#include "host/sound.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"

namespace {

using Movies = HostTest;

std::string TextIn(const OwnedHandle& handle) {
  return {HandleBytes(handle.Get()).begin(), HandleBytes(handle.Get()).end()};
}

TEST_F(Movies, WhatIsGoneAnswersZeroAndLeavesItsError) {
  OwnedMovie owner = NewTestMovie();
  const Movie movie = owner.get();
  const Track track = AddPictureTrack(movie);
  const Media media = HostTrackMedia(track);
  // A live movie passed as a track is refused too, so the kind of an object counts and not merely
  // whether it lives.
  EXPECT_EQ(HostTrackGetId(reinterpret_cast<Track>(movie)), 0);
  // The track and media go with their movie, so all three handles are stale from here.
  owner.reset();
  EXPECT_EQ(HostMovieGetDuration(movie), 0);
  EXPECT_EQ(HostMovieError(), kNoMovie);
  EXPECT_EQ(HostMovieGetVolume(movie), 0);
  EXPECT_EQ(HostTrackMapTimeToMedia(0, track), 0);
  EXPECT_EQ(HostMovieError(), kNoTrack);
  EXPECT_EQ(HostMediaEditsClose(media), kBadParameter);
  EXPECT_EQ(HostMediaEditsClose(nullptr), kBadParameter);
  owner = NewTestMovie();
  EXPECT_EQ(HostMovieError(), kSuccess);
}

TEST_F(Movies, TracksKeepTheirIdsAndAreFoundByWhatTheyHold) {
  const OwnedMovie owner = NewTestMovie();
  const Movie movie = owner.get();
  const Track first = AddPictureTrack(movie), sound = AddSoundTrack(movie, TestTone(100)),
              text = AddTrackOf(movie, 'text', 600, std::vector<u8>(16), {{{1}, 600}});
  HostTrackSetEnabled(first, 0);
  const auto find = [movie](i32 index, FourCC code, u32 flags) {
    return HostMovieTrackWithCharacteristic(movie, index, code, flags);
  };
  EXPECT_EQ(find(1, 'eyes', kTrackByCharacteristic), first);
  // The picture track is disabled and passed over, so the text is now the first match.
  EXPECT_EQ(find(1, 'eyes', kTrackByCharacteristic | kTrackEnabledOnly), text);
  EXPECT_EQ(find(1, 'ears', kTrackByCharacteristic), sound);
  EXPECT_EQ(find(1, 'eyes', kTrackByMediaType), nullptr);
  EXPECT_EQ(find(2, 'vide', kTrackByMediaType), nullptr);

  StandInAddTrackReference(sound, 'chap', first);
  StandInAddTrackReference(sound, 'chap', text);
  // Removing the picture also takes it out of the sound's references, so the text moves up to 1
  // there. The sound moves up to place 1 in the movie, while the text keeps id 3.
  HostMovieRemoveTrack(first);
  EXPECT_EQ(HostTrackReferenceCount(sound, 'chap'), 1);
  EXPECT_EQ(HostTrackGetReference(sound, 'chap', 1), text);
  EXPECT_EQ(HostMovieGetTrackAt(movie, 1), sound);
  EXPECT_EQ(HostMovieGetTrackAt(movie, 3), nullptr);
  EXPECT_EQ(HostMovieTrackById(movie, 3), text);
  HostMovieRemoveTrack(text);
  // Id 3 was freed a moment ago and was the highest, yet it is not given out again.
  EXPECT_EQ(HostTrackGetId(HostMovieAddTrack(movie, 0, 0, 0)), 4);
}

TEST_F(Movies, TheBoxHoldsTheTracksThatAreSeen) {
  const OwnedMovie movie = NewTestMovie();
  const auto box = [&movie] {
    // Ones, so that an empty box has to be written as zeros to pass.
    Rect rect{1, 1, 1, 1};
    HostMovieGetBox(movie.get(), &rect);
    return std::vector<int>{rect.top, rect.left, rect.bottom, rect.right};
  };
  AddSoundTrack(movie.get(), TestTone(100));
  EXPECT_EQ(box(), (std::vector{0, 0, 0, 0}));
  const Matrix doubled{{{2 << 16, 0, 0}, {0, 2 << 16, 0}, {5 << 16, 7 << 16, 1 << 16}}};
  StandInSetTrackMatrix(AddPictureTrack(movie.get(), {.width = 10, .height = 4}), &doubled);
  // 10 x 4 doubled is 20 x 8; moved by 5 and 7 it reaches from 5 to 25 across and from 7 to 15
  // down.
  EXPECT_EQ(box(), (std::vector{7, 5, 15, 25}));
  const Track other = AddPictureTrack(movie.get(), {.width = 8, .height = 20});
  EXPECT_EQ(box(), (std::vector{0, 0, 20, 25}));
  HostTrackSetEnabled(other, 0);
  EXPECT_EQ(box(), (std::vector{7, 5, 15, 25}));
}

TEST_F(Movies, PropertiesAreComputedUntilTheyAreSet) {
  const OwnedMovie movie = NewTestMovie();
  // Folds value and status into one int; the 7 would show that a call succeeded without writing.
  const auto flag = [](MovieObject object, FourCC propertyClass, FourCC id) -> int {
    Bool8 value = 7;
    const Status status = HostMovieObjectGetProperty(object, propertyClass, id, 1, &value, nullptr);
    return status == kSuccess ? value : status;
  };
  const Track track = AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('rpza', 4, 4, 16),
                                 {{{1}}, {{2}, 1, 1, kSampleNotKeyFrame}});
  EXPECT_EQ(flag(movie.get(), 'moov', 'vsuf'), 0);
  const Bool8 yes = 1, no = 0;
  ASSERT_EQ(HostMovieObjectSetProperty(HostTrackMedia(track), 'trak', 'suff', 1, &yes), kSuccess);
  // The value set on the media shows in what the movie computes from its tracks.
  EXPECT_EQ(flag(movie.get(), 'moov', 'vsuf'), 1);
  Bool8 suffices = 0;
  HostMediaGetProperty(HostTrackMedia(AddPictureTrack(movie.get())), 'trak', 'suff', 1, &suffices,
                       nullptr);
  EXPECT_EQ(suffices, 1);
  EXPECT_EQ(flag(movie.get(), 'moov', 'vsuf'), 0) << "two tracks are seen";

  EXPECT_EQ(flag(track, 'visu', 'hamd'), 1);
  HostMovieObjectSetProperty(movie.get(), 'visu', 'hamd', 1, &no);
  // The value set on the movie shows through its track.
  EXPECT_EQ(flag(track, 'visu', 'hamd'), 0);
  // One byte is not the size of this one, which is told apart from an unknown property.
  EXPECT_EQ(flag(track, 'visu', 'apmd'), kPropertySizeWrong);
  EXPECT_EQ(flag(movie.get(), 'trak', 'suff'), kPropertyUnknown);
  EXPECT_EQ(HostMovieError(), kPropertyUnknown);

  const auto takesExportRecords = [](Track asked) {
    return HostMovieObjectPropertyInfo(asked, 'audi', 'regt', nullptr, nullptr, nullptr);
  };
  EXPECT_EQ(takesExportRecords(track), kPropertyUnknown);
  EXPECT_EQ(takesExportRecords(AddSoundTrack(movie.get(), TestTone(100))), kSuccess);
}

TEST_F(Movies, TheSummaryOfTheSoundIsThatOfTheEnabledTracks) {
  const OwnedMovie movie = NewTestMovie();
  StreamFormatRecord format{};
  const auto ask = [&] {
    return HostMovieObjectGetProperty(movie.get(), 'audi', 'sasd', sizeof format, &format, nullptr);
  };
  HostTrackSetEnabled(AddSoundTrack(movie.get(), TestTone(100), 2, 48000), 0);
  // The only sound track so far is disabled, so there is nothing to sum up. Its rate and two
  // channels must not show in the later answer either.
  EXPECT_EQ(ask(), kNoTrack);
  AddSoundTrack(movie.get(), TestTone(100, 1), 1, 8000);
  ASSERT_EQ(ask(), kSuccess);
  EXPECT_EQ(std::pair(format.sampleRate, format.channelsPerFrame), std::pair(8000.0, 1u));
  u32 bits = 0;
  HostMovieObjectGetProperty(movie.get(), 'audi', 'mssz', sizeof bits, &bits, nullptr);
  EXPECT_EQ(bits, 16u);
}

TEST_F(Movies, AMediaHandlerSpeaksForItsMediaAndEndsWithIt) {
  FailEachAllocation([]() -> Status {
    const OwnedMovie movie(HostMovieCreate(0));
    const Media media =
        HostTrackCreateMedia(HostMovieAddTrack(movie.get(), 0, 0, 0x80), 'soun', 8000, nullptr, 0);
    StandInSetBalance(media, -64);
    const Instance handler = HostMediaGetHandler(media);
    // Whichever step above ran out of memory, the handler is 0, so this one check ends the round.
    if (handler == 0) return HostMovieError();
    EXPECT_EQ(HostMediaGetHandler(media), handler);
    for (const FourCC code : {'ears', 'earx', 'soun', 'eyes', 'noti'}) {
      Bool8 has = 7;
      CallMediaHandlerHasCharacteristic(handler, code, &has);
      EXPECT_EQ(has, code != 'eyes' && code != 'noti');
    }
    i16 volume = 0, balance = 0;
    CallMediaHandlerGetVolume(handler, &volume);
    CallMediaHandlerGetBalance(handler, &balance);
    EXPECT_EQ(std::pair(volume, balance), (std::pair<i16, i16>(0x80, -64)));
    return kSuccess;
  });
}

TEST_F(Movies, ATextItemHasOneTextForEachRegion) {
  const OwnedMovie movie = NewTestMovie();
  const UserData userData = HostMovieGetUserData(movie.get());
  const auto setText = [userData](std::vector<u8> text, i32 index, i16 region) {
    return HostUserDataSetTextItem(userData, NewHandle(text).Get(), 'name', index, region);
  };
  StandInAddUserDataItem(userData, 'LOOP', 2, "xy");
  // The list is still empty, so index 2 would leave a hole; once item 1 exists the same index adds
  // an item.
  EXPECT_EQ(setText({'a'}, 2, 0), kBadParameter);
  setText({'a', 'b'}, 1, 0);
  setText({'c'}, 1, 3);
  setText({'d'}, 1, 0);
  setText({'e'}, 2, 0);
  EXPECT_EQ(HostUserDataCountItems(userData, 'name'), 2);

  const OwnedHandle item(HostHandleNewA(0));
  ASSERT_EQ(HostUserDataGetItem(userData, item.Get(), 'name', 1), kSuccess);
  // Each text follows its size and region, two bytes each, high byte first. The 'd' replaced "ab"
  // for region 0 and now comes after region 3. The length is given because zeros would end the
  // literal.
  EXPECT_EQ(TextIn(item), std::string("\0\1\0\3c\0\1\0\0d", 10));
  ASSERT_EQ(HostUserDataGetItem(userData, item.Get(), 'LOOP', 1), kSuccess);
  EXPECT_EQ(TextIn(item), "xy");
  EXPECT_EQ(HostUserDataGetItem(userData, item.Get(), 'LOOP', 2), kBadParameter);
}

}  // namespace
