/*
 * Checks the reading of the settings against the same tables that the reader uses, so a new key is
 * covered without a new test. Values turns a settings object into a map from "Section.Key" to
 * printed text, and ChangedValues keeps what differs from a default object; most tests write a
 * short ini text, read it and look at that difference. The shipped file is compared with the
 * tables in both directions. The last tests pin down what is computed after the reading and what
 * is printed.
 */
#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <set>
#include <sstream>

#include "Research/NewFeatureExtraction/Settings/SettingsSections.h"
#include "SensorUtilities/Files/TestFile.h"
#include "SensorUtilities/Settings/INIFileCache.h"

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Key;

// The macro has to expand to a string literal, since the compiler joins it to the file name.
const std::string ShippedPath = ULV_CONFIG_DIR "/FeatureExtraction.ini";

FeatureExtractorSettings ReadFrom(std::string_view text, int workLevel = QQVGA) {
  return ReadFeatureExtractorSettings(TestFile(text).Path(), workLevel);
}

// "Section.Key" with its value, for every key.
std::map<std::string, std::string> Values(FeatureExtractorSettings settings) {
  std::map<std::string, std::string> values;
  ForEachSettingsTable(settings, [&](const std::string& section, const auto& table, const auto& part) {
    for (const auto& setting : table) {
      const auto print = [&](auto member) {
        std::ostringstream text;
        // The part is const, so the expression has type const float& for a float member.
        // Hexadecimal output is exact; rounded decimals could hide a small change.
        if constexpr (std::is_same_v<decltype(part.*member), const float&>)
          text << std::hexfloat << part.*member;
        else
          text << testing::PrintToString(part.*member);
        return text.str();
      };
      values[section + "." + setting.key] = std::visit(print, setting.member);
    }
  });
  return values;
}

// Those that are not the defaults. Of all values a failed test would print only the first.
std::map<std::string, std::string> ChangedValues(const FeatureExtractorSettings& settings) {
  // Both maps come from the same tables and so have the same keys, which is why at() finds each of
  // them.
  static const auto defaults = Values({});
  auto values = Values(settings);
  std::erase_if(values, [](const auto& value) { return value.second == defaults.at(value.first); });
  return values;
}

// The shipped file with the keys that stand there as comments switched on.
std::string ShippedTextWithAllKeys() {
  std::ifstream file(ShippedPath);
  std::string text;
  for (std::string line; std::getline(file, line);)
    text += line.substr(line.size() > 1 && line[0] == ';' && line[1] != ' ') + '\n';
  return text;
}

TEST(FeatureExtractorSettingsTest, NoFileAnEmptyOneAndTheShippedOneGiveTheDefaultsInSilence) {
  testing::internal::CaptureStdout();
  const std::array changes{ChangedValues(ReadFeatureExtractorSettings("/no/such/file.ini", VGA)),
                           ChangedValues(ReadFrom("", VGA)),
                           ChangedValues(ReadFeatureExtractorSettings(ShippedPath, VGA))};
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  EXPECT_THAT(changes, Each(IsEmpty()));
}

TEST(FeatureExtractorSettingsTest, TheShippedFileHasEveryKeyAndNoOther) {
  const std::string text = ShippedTextWithAllKeys();
  // These two stand in the shipped file but in none of the settings tables, so they are added by
  // hand.
  std::set<std::string> shipped, read{"Generator.Preference", "Server.UseServer"};
  std::istringstream lines(text);
  for (std::string line, section; std::getline(lines, line);) {
    if (line.starts_with('[')) {
      section = line.substr(1, line.find(']') - 1);
    } else if (!line.empty() && line[0] != ';') {
      const std::string key = line.substr(0, line.find('='));
      // A key counts only if the lookup finds it in its section, not merely because a line looks
      // like one.
      if (FindINIValue(text, section, key)) shipped.insert(section + "." + key);
    }
  }
  for (const auto& [key, value] : Values({}))
    read.insert(key);
  std::vector<std::string> onlyInOne;
  // The algorithm needs sorted input, which the sets provide. What remains is either a key that no
  // table has or one that the file lacks.
  std::ranges::set_symmetric_difference(shipped, read, std::back_inserter(onlyInOne));
  EXPECT_THAT(onlyInOne, IsEmpty());
}

TEST(FeatureExtractorSettingsTest, AKeyChangesOnlyItsOwnValue) {
  const auto defaults = Values({});
  FeatureExtractorSettings settings;
  ForEachSettingsTable(settings, [&]<class Part>(const std::string& section, const auto& table, const Part& part) {
    for (const auto& setting : table) {
      // Each key needs a value that is allowed and is not its default. Integers take 3, flags are
      // flipped, and a float goes to twice its size plus 1, so 30 becomes 61, cut to the highest
      // value. A float already at its highest goes down instead.
      std::string value = "3";
      if (const auto* flag = std::get_if<bool Part::*>(&setting.member)) value = part.**flag ? "0" : "1";
      if (const auto* number = std::get_if<float Part::*>(&setting.member)) {
        const double beyond = 2 * std::abs(part.**number) + 1;
        // The bound is a double; as a float it compares equal to a default that was rounded from
        // the same number.
        const bool canBeHigher = part.**number < static_cast<float>(setting.highest);
        value = std::to_string(canBeHigher ? std::min(beyond, setting.highest) : std::max(-beyond, setting.lowest));
      }
      if (std::string_view(setting.key).starts_with("IcpType")) value = "bend_only";
      if (!setting.names.empty()) value = "VGA";
      const std::string name = section + "." + setting.key;
      // Only an integer can match here, as flags are printed as words and floats in hexadecimal.
      if (value == defaults.at(name)) value = "4";

      testing::internal::CaptureStdout();
      // The level is VGA because a lower one would cut the resolution that was just written,
      // perhaps back to its default.
      const auto changed = ChangedValues(ReadFrom("[" + section + "]\n" + setting.key + "=" + value, VGA));
      testing::internal::GetCapturedStdout();
      // Exactly one name may change, so two keys tied to the same member by mistake fail here as
      // well.
      EXPECT_THAT(changed, ElementsAre(Key(name)));
    }
  });
}

TEST(FeatureExtractorSettingsTest, FitsAreNamedInAnyCase) {
  const TorsoCandidateSettings settings =
      ReadFrom("[FeatureExtractor]\nIcpTypeStep1=Full_Transformation\nIcpTypeStep2=INVALID").torsoCandidates;
  EXPECT_EQ(settings.icpTypeStep1, IcpType::FullTransformation);
  EXPECT_EQ(settings.icpTypeStep2, IcpType::FreeTwist);
}

TEST(FeatureExtractorSettingsTest, ValuesThatWouldBreakAStageLeaveTheDefault) {
  // Each text must change nothing at all, so one accepted key among several is enough to fail.
  // BodyPartDetectionRate=0, for instance, lies below its lowest value of 1.
  for (const char* text : {
           "[FeatureExtractor]\nHandFilterRes=QQQQVGA\nDilatedRes=INVALID\nBodyPartDetectionRate=0\nOverrideHeight="
           "3001",
           "[WindowedPoseOptimizer]\nMaxPosesPerFrame=0\nNumFrames=101",
           "[Calibration]\nHistoryLength=0",
           "[TorsoFitting]\nTorsoModelPointSamplesNumVerticalDivisions=1\nMaxICPIterations=1001\n"
           "DepthMapSampleDownscale2=0\nOutlierOutsideDistanceThreshold=3",
           "[TorsoModel]\nMaxImplicitSurfaceGridCellCount=100 0 100",
           "[PoseScoring]\nTorsoMovementStdDev=0.5\nFootMovementStdDev=1.9",
           "[LegTracker]\nKneeTrackingBinSize=0",
           "[MedialAxis]\nExtremesPixelsFromEdge=-1",
           "[BodyParameters]\nHeight=0\nLowerLegLength=50000\nNeckHeight=-1",
           "[LBS]\nResolution=4",
       })
    EXPECT_THAT(ChangedValues(ReadFrom(text)), IsEmpty()) << text;
}

TEST(FeatureExtractorSettingsTest, ALineReachesBeyondThePlaceWhereItsWidthIsMeasured) {
  EXPECT_EQ(ReadFrom("[MedialAxis]\nExtremesPixelsFromEdge=9").medialAxis.extremesMinPixelCount, 10);
}

TEST(FeatureExtractorSettingsTest, ResolutionsAreLimitedByTheWorkingLevel) {
  const ResolutionSettings speed = ReadFrom("", QQQVGA).resolutions;
  for (int resolution : {speed.handFilterRes, speed.bodySegmentationRes, speed.bodySegmentationUpscaledRes,
                         speed.legTrackerRes, speed.torsoSegmentationRes, speed.dilatedRes, speed.distanceTransformRes})
    EXPECT_EQ(resolution, QQQVGA);
  // The body part detector may work one step finer than the working level: QQVGA at QQQVGA, and
  // QVGA at QQVGA.
  EXPECT_EQ(speed.bodyPartDetectorRes, QQVGA);
  EXPECT_EQ(ReadFrom("[FeatureExtractor]\nBodyPartDetectorRes=VGA").resolutions.bodyPartDetectorRes, QVGA);
}

TEST(FeatureExtractorSettingsTest, DerivedValues) {
  const FeatureExtractorSettings defaults = ReadFrom("");
  EXPECT_EQ(defaults.bodyParameters.halfHeadHeightSquared.rounded, 15625);
  EXPECT_EQ(defaults.bodyParameters.lowerLegLengthSquared.rounded, 230400);
  const ArmTrackerSettings& arm = defaults.armTracker;
  // The angles are 30 and 150 degrees with 5 to either side, and 50 with 10. The cosine of 60
  // degrees is 0.5, which times 32768 gives 16384. Cosines fall as angles grow, so the inner value
  // is the larger one.
  EXPECT_EQ((std::array{arm.ElbowExtended().innerCosineQ15, arm.ElbowExtended().outerCosineQ15,
                        arm.ElbowFlexed().outerCosineQ15, arm.ElbowFlexed().innerCosineQ15,
                        arm.FacingSensor().outerCosineQ15, arm.FacingSensor().innerCosineQ15}),
            (std::array{29698, 26842, -29698, -26842, 16384, 25102}));

  const BodyParameters body = ReadFrom("[BodyParameters]\nHeadHeight=251").bodyParameters;
  // Half of 251 is 125.5, whose square is 15750.25; halving in integers would have given 15625.
  EXPECT_EQ(body.halfHeadHeightSquared.value, 15750.25f);
  EXPECT_EQ(body.halfHeadHeightSquared.rounded, 15750);
}

TEST(FeatureExtractorSettingsTest, OnlyTheOutputSwitchesAndTheScalarKernelsAreAnnounced) {
  testing::internal::CaptureStdout();
  // AutoCalibrate changes too but is not printed. The line on SSE comes last because it is written
  // after the tables are read.
  ReadFrom("[FeatureExtractor]\nUseLinearPrediction=1\nAutoCalibrate=0\nSSE=0");
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Read 'UseLinearPrediction'(obj) = 1\nFeature Extractor SSE disabled!\n");
}

}  // namespace
