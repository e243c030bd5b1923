/*
 * Checks the grouping of hands with lists of boxes, and the division of their pixels with small
 * pictures made of text. The fixture turns letters into depth and foreground, runs one update and
 * reads the owners back through the public queries, so that results can be compared as pictures.
 * Hands pile up in the fixture until a test removes them, and the partition lives through several
 * calls of Divide, which lets a test see whether an earlier frame leaves traces.
 */
#include "HandAnalysis/Tracking/ZorHandPartition.h"

#include <gmock/gmock.h>

#include <string>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using Picture = std::vector<std::string>;

// The ids of the hands in every group, as text.
std::vector<std::string> Groups(const std::vector<Rect2D>& boxes) {
  std::vector<HandTrackerSummary> hands;
  // Ids start at 1, since 0 stands for no hand in the owner map. With one digit each, "13" reads
  // as hands 1 and 3.
  for (const Rect2D& box : boxes)
    hands.push_back({static_cast<uint32_t>(hands.size() + 1), box});
  std::vector<std::string> groups;
  for (const HandGroup& group : GroupOverlappingHands(hands)) {
    groups.emplace_back();
    for (const HandTrackerSummary& hand : group.members)
      groups.back() += std::to_string(hand.id);
  }
  return groups;
}

TEST(GroupOverlappingHandsTest, LeavesHandsAloneThatHaveRoom) {
  EXPECT_THAT(Groups({}), IsEmpty());
  // Both ends of a box are part of it: one that ends at column 9 and one that starts at column 10
  // share no pixel. The empty box overlaps nothing.
  EXPECT_THAT(Groups({{0, 0, 9, 9}, {10, 0, 19, 9}, {0, 10, 9, 19}, Rect2D()}), IsEmpty());
}

TEST(GroupOverlappingHandsTest, JoinsWhatOverlapsAlsoThroughOthers) {
  EXPECT_THAT(Groups({{0, 0, 9, 9}, {9, 9, 20, 20}, {50, 0, 60, 9}}), ElementsAre("12")) << "one pixel";
  // Hands 1 and 2 are apart; hand 3 covers columns 8 to 17 and so meets both.
  EXPECT_THAT(Groups({{0, 0, 9, 9}, {16, 0, 25, 9}, {8, 0, 17, 9}}), ElementsAre("123")) << "a chain";
  EXPECT_THAT(Groups({{0, 0, 9, 9}, {50, 0, 59, 9}, {5, 5, 14, 14}, {55, 5, 64, 14}}), ElementsAre("13", "24"));
  // The third box ends at row 5 and the second starts at row 8. Joining the first two gives a box
  // from 0 to 30 in both directions, which takes in the third in the next pass.
  EXPECT_THAT(Groups({{0, 0, 9, 9}, {8, 8, 30, 30}, {20, 0, 29, 5}}), ElementsAre("123")) << "only the box around both";
}

// Draws components with letters: a is at 1024 mm, each further one 100 mm behind. A pixel covers 32 mm at a.
class ZorHandPartitionTest : public testing::Test {
protected:
  static constexpr int Width = 20;
  static constexpr int Height = 9;

  // A hand at a pixel of a letter's depth. Its arm comes from below.
  void AddHand(int x, int y, char letter, const Rect2D& box = Rect2D::Whole(Width, Height)) {
    const XnPoint3D position = converter.ProjectiveToRealWorld(static_cast<float>(x), static_cast<float>(y),
                                                               static_cast<float>(Depth(letter)));
    // World Y points up, so the forearm runs down the picture. Its 500 mm are more than 15 pixels
    // at a, longer than the picture is high.
    hands.push_back({static_cast<uint32_t>(hands.size() + 1), box, position, {0, 1, 0}});
  }

  // The ids of the pixels' hands, 0 for those of no hand and a dot where nobody has looked.
  Picture Divide(const Picture& picture) {
    Array2D<uint16_t> depth(Height, Width);
    Array2D<uint16_t> foreground(Height, Width);
    for (int y = 0; y < Height; ++y)
      for (int x = 0; x < Width; ++x) {
        const char letter = picture[y][x];
        // Blank pixels have a depth as well, so it is the foreground of 0 that keeps them out.
        depth(x, y) = letter == ' ' ? uint16_t{1500} : Depth(letter);
        foreground(x, y) = letter == ' ' ? 0 : 500;
      }
    ZoDepthMapContainer frame;
    frame.depth = depth;
    frame.converter = &converter;
    partition.Update(frame, GroupOverlappingHands(hands), foreground, touching);

    Picture owners(Height, std::string(Width, '0'));
    for (int y = 0; y < Height; ++y)
      for (int x = 0; x < Width; ++x) {
        // No hand has id 99, so it may have a pixel just where the map holds no decision.
        if (partition.MayBelongTo(99, x, y)) owners[y][x] = '.';
        // A pixel that belongs to another than 99 has an owner, and that is the hand for which the
        // second query says no.
        for (const HandTrackerSummary& hand : hands)
          if (partition.BelongsToOtherThan(99, x, y) && !partition.BelongsToOtherThan(hand.id, x, y))
            owners[y][x] = static_cast<char>('0' + hand.id);
      }
    return owners;
  }

  std::vector<HandTrackerSummary> hands;
  ZorHandPartition partition;
  ZorHandPartition::HandPairs touching;

private:
  // Different letters are at least 100 mm apart, more than the step of 50 mm in the partition, so
  // they form separate components.
  static uint16_t Depth(char letter) { return static_cast<uint16_t>(1024 + 100 * (letter - 'a')); }

  WorldPointConverter converter{Width, Height, 1.0f / 2048, 1, 10000};
};

// Everything is one component. Hand 1 claims it and hand 2 finds none that is free, so the
// division by distance stays. Four columns from a hand are 128 mm and still count, five are 160 mm
// and do not; column 9 is four from both and goes to the first.
TEST_F(ZorHandPartitionTest, GivesPixelsToTheNearestForearm) {
  AddHand(5, 1, 'a');
  AddHand(13, 1, 'a');
  EXPECT_THAT(Divide({"                    ",  //
                      "    aaa     aaa     ",  //
                      "    aaa     aaa     ",  //
                      "    aaa     aaa     ",  //
                      "   aaaaaaaaaaaaa    ",  //
                      "aaaaaaaaaaaaaaaaaaaa",  //
                      "aaaaaaaaaaaaaaaaaaaa",  //
                      "                    ",  //
                      "                    "}),
              ElementsAre("00000000000000000000",  //
                          "00001110000022200000",  //
                          "00001110000022200000",  //
                          "00001110000022200000",  //
                          "00011111112222220000",  // the middle is as far from the one as from the other
                          "01111111112222222200",  // the ends are more than 150 mm from both
                          "01111111112222222200",  //
                          "00000000000000000000",  //
                          "00000000000000000000"));
  EXPECT_THAT(touching, ElementsAre(Pair(1u, 2u)));
}

// By distance alone, b pixels on the right would go to hand 2, and the b in column 1, about 246 mm
// from the forearm of hand 1, to nobody. Both hands have a component of enough area, so hand 1
// gets the whole of b.
TEST_F(ZorHandPartitionTest, GivesWholeComponentsToHandsBehindEachOther) {
  AddHand(8, 1, 'b');
  AddHand(11, 2, 'a');
  EXPECT_THAT(Divide({"                    ",  //
                      "      bbbbbbbbb     ",  //
                      "      bbbaaaaab     ",  //
                      "      bbbaaaaab     ",  //
                      "      bbbaaaaab     ",  //
                      " bbbbbbbbaaaaa      ",  //
                      "      bbbaaaaa      ",  //
                      "                    ",  //
                      "                    "}),
              ElementsAre("00000000000000000000",  //
                          "00000011111111100000",  //
                          "00000011122222100000",  //
                          "00000011122222100000",  //
                          "00000011122222100000",  //
                          "01111111122222000000",  //
                          "00000011122222000000",  //
                          "00000000000000000000",  //
                          "00000000000000000000"));
  EXPECT_THAT(touching, IsEmpty()) << "there is a step in depth between them";
}

// The boxes join to columns 0 to 6 and 12 to 18. What lies between is in the common region but
// undecided, and column 19 is outside the region; both read as dots. The box cuts the letters in
// columns 10 to 12, so just the last becomes hand 3's.
TEST_F(ZorHandPartitionTest, LeavesPixelsOutsideTheGroupsToEverybody) {
  AddHand(2, 1, 'a', {0, 0, 4, 4});
  AddHand(4, 1, 'a', {2, 0, 6, 4});
  AddHand(14, 5, 'a', {12, 4, 16, 8});
  AddHand(16, 5, 'a', {14, 4, 18, 8});
  EXPECT_THAT(Divide(Picture(9, "  a a     aaa a a  a")),
              ElementsAre("0010200.............",  //
                          "0010200.............",  //
                          "0010200.............",  //
                          "0010200.............",  //
                          "0010200.....3030400.",  //
                          "............3030400.",  //
                          "............3030400.",  //
                          "............3030400.",  //
                          "............3030400."));
  // The same partition now gets no group, which has to end the division made by the call before.
  hands.resize(1);
  Divide(Picture(9, std::string(Width, 'a')));
  EXPECT_FALSE(partition.IsActive()) << "a hand alone";
}

}  // namespace
