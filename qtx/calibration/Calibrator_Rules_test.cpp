/*
 * Runs one table of calls on a calibrator through five situations and checks what each call
 * answers and which error state it leaves behind. Members builds the table: a row pairs a call
 * with rule flags and two expected answers, one for a refusal and one for a calibrator in good
 * order. Four tests pick the answer by situation or flags and let ExpectAnswer make the call on a
 * calibrator of its own. The fifth swaps in a strategy that throws, and looks only at the
 * exception and the error state. A new row is thus seen by all five tests, so its flags have to
 * fit each of them.
 */
#include "qtx/calibration/Calibrator.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "qtx/calibration/internal/LinearCalibImp.h"

namespace ZELM::QTX {

// Replaces the strategy alone, so the calibrator keeps the strategy number and the error state it
// had. This is how a calibrator built from usable constants gets a strategy that throws.
struct CalibratorAccess {
  static void SetStrategy(CCalibrator& calibrator, std::unique_ptr<CCalibratorImp> strategy) {
    calibrator.m_strategy = std::move(strategy);
  }
};

namespace {

using Vector = std::vector<double>;

// Has no base class, so only a handler for this very type or a catch-all can catch it. Expecting a
// Fault therefore also shows that the exception was passed on and not turned into another one.
struct Fault {};

// Throws wherever a calibrator needs its strategy for more than a stored value.
class ThrowingImp : public CLinearCalibImp {
 public:
  // Functions that are not overridden here keep the behaviour of the linear strategy. A row whose
  // call reaches none of these overrides must carry kQuiet, or the exception test fails for it.
  CCalibratorImp* Clone() const override { throw Fault(); }
  double IndexToRaw(int) const override { throw Fault(); }
  double DIndexToRaw(double) const override { throw Fault(); }
  int RawToIndex(double) const override { throw Fault(); }
  double RawToDIndex(double) const override { throw Fault(); }
  double RawToMass(double) const override { throw Fault(); }
  double MassToRaw(double) const override { throw Fault(); }
  ERRORCODES IndexToRaw(const std::vector<int>&, Vector&) const override { throw Fault(); }
  ERRORCODES DIndexToRaw(const Vector&, Vector&) const override { throw Fault(); }
  ERRORCODES RawToIndex(const Vector&, std::vector<int>&) const override { throw Fault(); }
  void RawToIndexEach(const Vector&, std::vector<int>&) const override { throw Fault(); }
  ERRORCODES RawToDIndex(const Vector&, Vector&) const override { throw Fault(); }
  ERRORCODES RawToMass(const Vector&, Vector&) const override { throw Fault(); }
  ERRORCODES MassToRaw(const Vector&, Vector&) const override { throw Fault(); }
  double AppMassToMass(double) const override { throw Fault(); }
  ERRORCODES AppMassToMass(Vector&) const override { throw Fault(); }
  double MassToAppMass(double) const override { throw Fault(); }
  ERRORCODES MassToAppMass(Vector&) const override { throw Fault(); }
  using CCalibratorImp::CalcErrorInPPM;
  // Without the using declaration above, this override would hide the other overloads of the same
  // name.
  void CalcErrorInPPM(const CCalibrator&, std::vector<CBaseCalibrateData*>&) const override {
    throw Fault();
  }
  ERRORCODES Recalibrate(const CCalibrator&, const Vector&, const Vector&, int) override {
    throw Fault();
  }
  void SetCalibConstants(const CCalibrationConstants&) override { throw Fault(); }
  CCalibrationConstants* GetCalibConstants() const override { throw Fault(); }
  void GetCalibConstants(CCalibrationConstants*) const override { throw Fault(); }
  void GetSavedCalibConstants(CCalibrationConstants*) const override { throw Fault(); }
  void SetMainCalibConstants(double, double, double, int) override { throw Fault(); }
  void GetMainCalibConstants(double&, double&, double&, int&) const override { throw Fault(); }
  void SaveCalibConstants() override { throw Fault(); }
  void RestoreCalibConstants() override { throw Fault(); }
  void SwitchCalibConstants() override { throw Fault(); }
  ERRORCODES Set_DeCALConstant(double) override { throw Fault(); }
  ERRORCODES Get_DeCALConstant(double&) const override { throw Fault(); }
  ERRORCODES Get_DeCALConstantRange(double&, double&) const override { throw Fault(); }
  ERRORCODES Set_DistCALConstant(double) override { throw Fault(); }
  ERRORCODES Get_DistCALConstant(double&) const override { throw Fault(); }
  ERRORCODES Get_DistCALConstantRange(double&, double&) const override { throw Fault(); }
  void SetIndexOffset(int) override { throw Fault(); }
  void ApplyRawBounds(double, double) override { throw Fault(); }
};

// mass = 10 + 2 * index
CCalibrator GoodCalibrator() {
  CCalibrator calibrator(CLinearCalibrationConstants(10.0, 2.0));
  // Makes the saved constants equal to the current ones, so that rows which read, restore or
  // switch to the saved set also find 10 and 2.
  calibrator.SaveCalibConstants();
  return calibrator;
}

// What a member needs, and what it does about exceptions and doubtful constants.
enum Rules : unsigned {
  // Set without kConstants and kSuccess, this means that the member already gives its good answer
  // when there is a strategy but no constants.
  kStrategy = 1,
  // Such a member refuses without constants, but an error state alone does not stop it.
  kConstants = 2,
  // The strictest need: the member refuses without constants and also when constants are there but
  // the error state is not QTX_OK.
  kSuccess = 4,
  kRecords = 8,    // an exception becomes the error state
  // With usable constants, an earlier CALIBRATOR_PARAMETER turns into QTX_OK after the call.
  kRechecks = 16,  // the verdict on the constants replaces the error state
  kQuiet = 32,     // has nothing to throw
};

// Stands for the error state in an answer.
constexpr double kState = -4711.0;

// One row of the table. An answer lists the return value first and then the outputs, all as
// double, so that calls with different signatures can be compared in one way.
struct Member {
  const char* name;
  unsigned rules;
  // The result and the outputs, as numbers.
  Vector whenRefused;
  // A leading 1 in the rows that return an error code is the value of QTX_OK.
  Vector whenGood;
  // Takes the calibrator by reference, so the error state that the call leaves can be read
  // afterwards.
  std::function<Vector(CCalibrator&)> call;
};

// Without arguments this gives an empty answer. Rows for void members use it, and then only the
// error state or the exception is tested.
template <class... Values>
Vector Answer(Values... values) {
  return {static_cast<double>(values)...};
}

// Being more specialised than the pack above, this overload is chosen for a result with a vector:
// QTX_OK with {12, 14} becomes {1, 12, 14}.
template <class Result, class Element>
Vector Answer(Result result, const std::vector<Element>& output) {
  Vector answer = {static_cast<double>(result)};
  answer.insert(answer.end(), output.begin(), output.end());
  return answer;
}

// Takes over the object and deletes it, so it is meant only for members that hand out ownership.
// The answer is 1 for an object and 0 for null.
template <class T>
Vector Owned(T* object) {
  return Answer(std::unique_ptr<T>(object) != nullptr);
}

// A vector conversion of two elements, with something in the output from before.
template <class Output, class Input>
auto Converting(CQTXError::ERRORCODES (CCalibrator::*convert)(const std::vector<Input>&,
                                                              std::vector<Output>&) const,
                std::vector<Input> input) {
  // Captures by copy, because the lambda is stored in the table and outlives the arguments of
  // Converting.
  return [=](CCalibrator& c) {
    // One element of 7 against an input of two shows both faults at once: a refusal has to give
    // exactly two zeros, and a success must not append to the old content.
    std::vector<Output> output = {7};
    const auto result = (c.*convert)(input, output);
    return Answer(result, output);
  };
}

// The answers under whenGood follow from the line of GoodCalibrator, where the raw value equals
// the index. Index 3 is thus raw value 3 and mass 10 + 2 * 3 = 16.
std::vector<Member> Members() {
  using C = CCalibrator;
  // Static, since a row keeps using its address after this function has returned.
  static CGeneralCalibrateData points;
  std::vector<Member> members;
  const auto add = [&](const char* name, unsigned rules, Vector whenRefused, Vector whenGood,
                       std::function<Vector(CCalibrator&)> call) {
    members.push_back({name, rules, whenRefused, whenGood, call});
  };
  add("GetStrategy", kConstants, {0}, {1}, [](C& c) { return Owned(c.GetStrategy()); });
  add("GetCalibrationStatus", kConstants | kQuiet, {0}, {1},
      [](C& c) { return Answer(c.GetCalibrationStatus()); });
  add("GetCalibConstants()", kConstants, {0}, {1},
      [](C& c) { return Owned(c.GetCalibConstants()); });
  // The constants start at 7, so a 7 in the answer shows that a refusal leaves the caller's object
  // alone, while a success overwrites it with 10.
  add("GetCalibConstants", kConstants, {7}, {10}, [](C& c) {
    CLinearCalibrationConstants constants(7.0, 7.0);
    c.GetCalibConstants(&constants);
    return Answer(constants.m_dMassAtZero);
  });
  add("GetSavedCalibConstants", kConstants, {7}, {10}, [](C& c) {
    CLinearCalibrationConstants constants(7.0, 7.0);
    c.GetSavedCalibConstants(&constants);
    return Answer(constants.m_dMassAtZero);
  });
  // The comma operator runs the void call first and then yields the empty answer.
  add("SaveCalibConstants", kConstants, {}, {},
      [](C& c) { return c.SaveCalibConstants(), Answer(); });
  add("RestoreCalibConstants", kConstants | kRechecks, {}, {},
      [](C& c) { return c.RestoreCalibConstants(), Answer(); });
  add("SwitchCalibConstants", kConstants | kRechecks, {}, {},
      [](C& c) { return c.SwitchCalibConstants(), Answer(); });
  // Carries kConstants although it sets constants: on a calibrator without any it changes nothing,
  // and the state stays CALIBRATOR_NOTINIT.
  add("SetMainCalibConstants", kConstants | kRechecks, {}, {},
      [](C& c) { return c.SetMainCalibConstants(10.0, 2.0, 0.0, 1), Answer(); });
  add("SetMainCalibConstants without mode", kConstants | kRechecks, {}, {},
      [](C& c) { return c.SetMainCalibConstants(10.0, 2.0, 0.0), Answer(); });
  add("SetCalibMode", kConstants | kRechecks, {}, {},
      [](C& c) { return c.SetCalibMode(1), Answer(); });
  // The mode comes out as -1 because GoodCalibrator sets none.
  add("GetMainCalibConstants", kConstants, {7, 7, 7, 7}, {10, 2, 0, -1}, [](C& c) {
    double x = 7, y = 7, z = 7;
    int mode = 7;
    c.GetMainCalibConstants(x, y, z, mode);
    return Answer(x, y, z, mode);
  });
  add("GetMainCalibConstants without mode", kConstants, {7, 7, 7}, {10, 2, 0}, [](C& c) {
    double x = 7, y = 7, z = 7;
    c.GetMainCalibConstants(x, y, z);
    return Answer(x, y, z);
  });
  // The linear strategy has no such constant, so even a good calibrator returns 105,
  // CALIBRATOR_NOIMPLEMENTATION. That code is only returned: the error state stays QTX_OK.
  add("Set_DeCALConstant", kConstants, {kState}, {105},
      [](C& c) { return Answer(c.Set_DeCALConstant(1.0)); });
  add("Set_DistCALConstant", kConstants, {kState}, {105},
      [](C& c) { return Answer(c.Set_DistCALConstant(1.0)); });
  // The 7 survives in both answers, as neither a refusal nor the missing implementation writes the
  // output.
  add("Get_DeCALConstant", kConstants, {kState, 7}, {105, 7}, [](C& c) {
    double x = 7;
    return Answer(c.Get_DeCALConstant(x), x);
  });
  add("Get_DistCALConstant", kConstants, {kState, 7}, {105, 7}, [](C& c) {
    double x = 7;
    return Answer(c.Get_DistCALConstant(x), x);
  });
  add("Get_DeCALConstantRange", kConstants, {kState, 7, 7}, {105, 7, 7}, [](C& c) {
    double x = 7, y = 7;
    return Answer(c.Get_DeCALConstantRange(x, y), x, y);
  });
  add("Get_DistCALConstantRange", kConstants, {kState, 7, 7}, {105, 7, 7}, [](C& c) {
    double x = 7, y = 7;
    return Answer(c.Get_DistCALConstantRange(x, y), x, y);
  });
  add("SetIndexOffset", kStrategy | kRecords, {}, {},
      [](C& c) { return c.SetIndexOffset(0), Answer(); });
  add("GetIndexOffset", kConstants | kQuiet, {0}, {0},
      [](C& c) { return Answer(c.GetIndexOffset()); });
  add("ApplyRawBounds", kConstants | kRecords, {}, {},
      [](C& c) { return c.ApplyRawBounds(10.0, 20.0), Answer(); });
  add("SetKWBData", kStrategy | kQuiet, {}, {},
      [](C& c) { return c.SetKWBData(CKWBData()), Answer(); });
  add("GetKWBData", kConstants | kQuiet, {0}, {1}, [](C& c) { return Owned(c.GetKWBData()); });
  // GoodCalibrator has been given no KWB data, and the use flag is expected to read 0 even after
  // it was switched on.
  add("SetKWBUse", kConstants | kQuiet, {0}, {0},
      [](C& c) { return c.SetKWBUse(true), Answer(c.GetKWBUse()); });
  // This conversion and the next three go on answering after an error, unlike IndexToRaw and the
  // vector forms. It is also the only one of the four that does not record an exception.
  add("RawToIndex", kConstants, {0}, {3}, [](C& c) { return Answer(c.RawToIndex(3.0)); });
  add("RawToDIndex", kConstants | kRecords, {0}, {3.5},
      [](C& c) { return Answer(c.RawToDIndex(3.5)); });
  add("RawToMass", kConstants | kRecords, {0}, {16}, [](C& c) { return Answer(c.RawToMass(3.0)); });
  add("MassToRaw", kConstants | kRecords, {0}, {3}, [](C& c) { return Answer(c.MassToRaw(16.0)); });
  add("IndexToRaw", kSuccess | kRecords, {0}, {3}, [](C& c) { return Answer(c.IndexToRaw(3)); });
  add("DIndexToRaw", kSuccess | kRecords, {0}, {3.5},
      [](C& c) { return Answer(c.DIndexToRaw(3.5)); });
  add("AppMassToMass", kSuccess | kRecords, {0}, {3},
      [](C& c) { return Answer(c.AppMassToMass(3.0)); });
  add("MassToAppMass", kSuccess | kRecords, {0}, {3},
      [](C& c) { return Answer(c.MassToAppMass(3.0)); });
  add("PreciseMassToMass", kSuccess | kQuiet, {0}, {3},
      [](C& c) { return Answer(c.PreciseMassToMass(3.0)); });
  add("MassToPreciseMass", kSuccess | kQuiet, {0}, {3},
      [](C& c) { return Answer(c.MassToPreciseMass(3.0)); });
  // The template arguments name the output type first and then the input type. They are needed to
  // pick one overload of the member and to give the braced list a type.
  add("IndexToRaw of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, int>(&C::IndexToRaw, {1, 2}));
  add("DIndexToRaw of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::DIndexToRaw, {1, 2}));
  add("RawToIndex of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<int, double>(&C::RawToIndex, {1, 2}));
  add("RawToDIndex of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::RawToDIndex, {1, 2}));
  add("RawToMass of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 12, 14},
      Converting<double, double>(&C::RawToMass, {1, 2}));
  // Masses 12 and 14 lie at (12 - 10) / 2 = 1 and (14 - 10) / 2 = 2.
  add("MassToRaw of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::MassToRaw, {12, 14}));
  add("IndexToMass of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 12, 14},
      Converting<double, int>(&C::IndexToMass, {1, 2}));
  add("DIndexToMass of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 12, 14},
      Converting<double, double>(&C::DIndexToMass, {1, 2}));
  add("MassToIndex of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<int, double>(&C::MassToIndex, {12, 14}));
  add("MassToDIndex of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::MassToDIndex, {12, 14}));
  add("AppMassToMass of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::AppMassToMass, {1, 2}));
  add("MassToAppMass of a vector", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::MassToAppMass, {1, 2}));
  add("PreciseMassToMass of a vector", kSuccess | kQuiet, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::PreciseMassToMass, {1, 2}));
  add("MassToPreciseMass of a vector", kSuccess | kQuiet, {kState, 0, 0}, {1, 1, 2},
      Converting<double, double>(&C::MassToPreciseMass, {1, 2}));
  add("AppMassToMass in place", kSuccess | kRecords, {kState, 0, 0}, {1, 1, 2}, [](C& c) {
    Vector masses = {1, 2};
    const auto result = c.AppMassToMass(masses);
    return Answer(result, masses);
  });
  // The arguments 2 and 1 cover the indices 1 and 2, whose masses are 12 and 14.
  add("IndexToMass of a range", kSuccess | kRecords, {kState, 0, 0}, {1, 12, 14}, [](C& c) {
    Vector masses = {7};
    const auto result = c.IndexToMass(2, 1, masses);
    return Answer(result, masses);
  });
  // A width scales with the slope only: 3 indices are 3 * 2 = 6 mass units, without the offset of
  // 10.
  add("IndexWidthToMass", kSuccess | kRecords, {kState, 0}, {1, 6}, [](C& c) {
    double width = 7;
    const auto result = c.IndexWidthToMass(20.0, 3.0, width);
    return Answer(result, width);
  });
  add("MassWidthToIndex", kSuccess | kRecords, {kState, 0}, {1, 3}, [](C& c) {
    double width = 7;
    const auto result = c.MassWidthToIndex(20.0, 6.0, width);
    return Answer(result, width);
  });
  // Saved and current constants agree in GoodCalibrator, and this row and the other
  // RecalibrateMass and RecalibrateArea rows expect their values back unchanged. A refusal sets
  // them to 0 instead.
  add("RecalibrateMass", kSuccess | kRecords, {kState, 0}, {1, 20}, [](C& c) {
    double mass = 20;
    const auto result = c.RecalibrateMass(mass);
    return Answer(result, mass);
  });
  add("RecalibrateMasses", kSuccess | kRecords, {kState, 0, 0}, {1, 20, 30}, [](C& c) {
    Vector masses = {20, 30};
    const auto result = c.RecalibrateMasses(masses);
    return Answer(result, masses);
  });
  add("RecalibrateMassWidth", kSuccess | kRecords, {kState, 0}, {1, 4}, [](C& c) {
    double width = 4;
    const auto result = c.RecalibrateMassWidth(20.0, width);
    return Answer(result, width);
  });
  // Two masses meet three widths. A success keeps the surplus 6, while a refusal sizes the output
  // by the masses and leaves two zeros.
  add("RecalibrateMassWidths", kSuccess | kRecords, {kState, 0, 0}, {1, 4, 5, 6}, [](C& c) {
    Vector widths = {4, 5, 6};
    const auto result = c.RecalibrateMassWidths({20, 30}, widths);
    return Answer(result, widths);
  });
  add("RecalibrateArea", kSuccess | kRecords, {kState, 0}, {1, 9}, [](C& c) {
    double area = 9;
    const auto result = c.RecalibrateArea(3.0, 4.0, area);
    return Answer(result, area);
  });
  add("RecalibrateAreas", kSuccess | kRecords, {kState, 0, 0}, {1, 9, 8}, [](C& c) {
    Vector areas = {9, 8};
    const auto result = c.RecalibrateAreas({3, 5}, {4, 6}, areas);
    return Answer(result, areas);
  });
  add("Recalibrate", kSuccess | kRecords, {kState}, {1},
      [](C& c) { return Answer(c.Recalibrate({1}, {1}, 0)); });
  // Raw value 3 has mass 16, and (16 - 10) / 10 * 1e6 = 600000. A refusal gives the huge 2^1023,
  // since 0 would read as a perfect match.
  add("CalcErrorInPPM of a raw value", kSuccess | kRecords, {0x1p1023}, {600000},
      [](C& c) { return Answer(c.CalcErrorInPPM(3.0, 10.0)); });
  // The literal 3 without a decimal point selects the overload for an index.
  add("CalcErrorInPPM of an index", kSuccess | kRecords, {0x1p1023}, {600000},
      [](C& c) { return Answer(c.CalcErrorInPPM(3, 10.0)); });
  // Three values meet two reference masses, so two errors come out. The second reference is 0 and
  // gives an error of 0 in place of a division by zero.
  add("CalcErrorInPPM of raw values", kSuccess | kQuiet, {kState, 0, 0}, {1, 600000, 0}, [](C& c) {
    Vector errors;
    const auto result = c.CalcErrorInPPM(Vector{3, 4, 5}, {10, 0}, errors);
    return Answer(result, errors);
  });
  add("CalcErrorInPPM of indices", kSuccess | kRecords, {kState, 0, 0}, {1, 600000, 0}, [](C& c) {
    Vector errors;
    const auto result = c.CalcErrorInPPM(std::vector<int>{3, 4, 5}, {10, 0}, errors);
    return Answer(result, errors);
  });
  // The null entry has to be passed over without harm to the call.
  add("CalcErrorInPPM of calibration points", kSuccess | kRecords, {kState}, {1}, [](C& c) {
    std::vector<CBaseCalibrateData*> data = {nullptr, &points};
    return Answer(c.CalcErrorInPPM(data));
  });
  return members;
}

// Receives the calibrator by value, so nothing a call changes can reach the caller's object. The
// state is read after the call and therefore includes what the call recorded.
void ExpectAnswer(const Member& member, CCalibrator calibrator, Vector expected,
                  CQTXError::ERRORCODES state) {
  // Turns {kState, 0, 0} into {CALIBRATOR_NOTINIT, 0, 0}, for example, so one row serves for
  // different error states.
  std::ranges::replace(expected, kState, static_cast<double>(state));
  EXPECT_EQ(member.call(calibrator), expected) << member.name;
  EXPECT_EQ(calibrator.GetCalibrationError(), state) << member.name;
}

TEST(Calibrator, MembersRefuseWithoutConstants) {
  for (const Member& member : Members()) {
    // Rows with kStrategy alone are not refused here, because the calibrator has a linear strategy
    // and lacks only the constants.
    const bool isRefused = (member.rules & (kConstants | kSuccess)) != 0;
    ExpectAnswer(member, CCalibrator(CCalibrationConstants::LINEAR),
                 isRefused ? member.whenRefused : member.whenGood, CQTXError::CALIBRATOR_NOTINIT);
  }
}

// With no strategy at all, even the rows marked kStrategy give their refused answer.
TEST(Calibrator, MembersRefuseWithoutStrategy) {
  for (const Member& member : Members()) {
    ExpectAnswer(member, CCalibrator(), member.whenRefused, CQTXError::CALIBRATOR_NOTINIT);
  }
}

TEST(Calibrator, MembersAnswerWithConstants) {
  for (const Member& member : Members()) {
    ExpectAnswer(member, GoodCalibrator(), member.whenGood, CQTXError::QTX_OK);
  }
}

TEST(Calibrator, ConversionsRefuseAfterAnError) {
  for (const Member& member : Members()) {
    const CCalibrator failed = GoodCalibrator();
    // Puts an error on a calibrator whose constants are still good, which separates kSuccess from
    // kConstants. The setter can be called on a const calibrator.
    failed.SetCalibrationError(CQTXError::CALIBRATOR_PARAMETER);
    ExpectAnswer(member, failed, member.rules & kSuccess ? member.whenRefused : member.whenGood,
                 member.rules & kRechecks ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_PARAMETER);
  }
}

TEST(Calibrator, ExceptionsOfAStrategyReachTheCaller) {
  for (const Member& member : Members()) {
    // The call would return normally and EXPECT_THROW would fail.
    if (member.rules & kQuiet) continue;
    CCalibrator calibrator = GoodCalibrator();
    // Comes after construction, since saving the constants would already throw with this strategy.
    CalibratorAccess::SetStrategy(calibrator, std::make_unique<ThrowingImp>());
    // Works on the calibrator itself and not on a copy, because the recorded state is checked
    // next.
    EXPECT_THROW(member.call(calibrator), Fault) << member.name;
    if (member.rules & kRecords) {
      EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_EXCEPTION) << member.name;
    } else {
      // Rules out only the state for exceptions and leaves open which other state the calibrator
      // has.
      EXPECT_NE(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_EXCEPTION) << member.name;
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
