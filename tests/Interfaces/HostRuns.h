#pragma once
#include <functional>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "VyrFillDictionary.h"
#include "VyrIPGMQloLightItfBldr.h"
#include "VyrIPGMVesnelGMOpeItfBldr.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMathPoint.h"
#include "VyrTopOperator.h"

// What a host does with an operator, in a factory of its own, and all that it is told. The same steps give everything
// the same tags there, so that runs can be compared word by word: those of an operator from its plain maker, and those
// of one behind an interface.
class HostRun {
public:
  explicit HostRun(bool usesInterfaces) : factory(VyrCreateKroContainer()), usesInterfaces_(usesInterfaces) {
    data = VyrTopData(level_.get(), journal_.get());
  }
  ~HostRun() { CloseFactoryOfBodies(factory); }

  // Drives the operator that one of the makers gives and lets it go. Answers what the driver does.
  template <class Plain, class Built, class Drive>
  double With(const Plain& makePlain, const Built& makeBuilt, const Drive& drive) {
    if (usesInterfaces_) {
      const auto op = MakeBuilt(makeBuilt);
      return op ? drive(*op) : std::nan("");
    }
    const std::unique_ptr<std::remove_pointer_t<decltype(makePlain())>> op(makePlain());
    return op ? drive(*op) : std::nan("");
  }

  // Runs an operator with one result or several and tells of them. Answers their area, or their length without faces.
  template <class Op>
  double Run(Op& op, bool hasJournal = true) {
    Tell("run", op.Run());
    double size = 0;
    const auto take = [&] {
      result = op.GetResult(journal_.get());
      if (!result) return;
      size += result->GetNbCells(2) ? MeasureArea(result) : MeasureLength(result);
      Tell("result", result, result->IsFrozen(), CellsOf<VyrFace>(result), CellsOf<VyrEdge>(result),
           CellsOf<VyrVertex>(result));
    };
    if constexpr (requires { op.NextResult(); }) {
      Tell("results", op.GetNumberOfResults());
      for (op.BeginningResult(); op.NextResult();) take();
    } else {
      take();
    }
    Tell("size", size);
    TellServices(op, hasJournal);
    VyrKroOutput out(told);
    journal_->Dump(out);
    return size;
  }

  // What the scene has left in the factory.
  void TellRest() {
    Tell("left");
    for (const VyrGeometry* object = factory->Next(nullptr); object; object = factory->Next(object)) Tell("", object);
  }

  template <class... Values>
  void Tell(const char* name, const Values&... values) {
    told << name;
    (Write(values), ...);
    told << "\n";
  }

  VyrGeoFactory* const factory;
  VyrTopData data;
  VyrBody* result = nullptr;  // the last one
  std::ostringstream told;

private:
  // What every operator answers after its run.
  template <class Op>
  void TellServices(Op& op, bool hasJournal) {
    for (const auto kind : {VyrTopCheckJournalInputBody, VyrTopCheckJournalInputObject}) {
      unsigned char isKnown = 0;
      VyrListPtrVyrIKroObject inputs;
      op.GetInputObjectsForJournal(isKnown, inputs, kind, 0);
      Tell("inputs", isKnown, inputs);
    }
    int nbErrors = -1;
    VyrError** errors = nullptr;
    Tell("is sound", op.HasConsistentResult(nbErrors, errors), nbErrors, op.GivesBodyAsResult(),
         op.GivesValidJournalAsResult(nullptr));
    VyrKroOutput out(told);
    EXPECT_EQ(op.BasicCheckJournal(0, &out), hasJournal ? 0 : 1);
  }

  template <class Itf>
  static VyrRef<Itf> Adopt(Itf* itf) {
    return VyrRef<Itf>::Adopt(itf);
  }
  template <class Built>
  static auto MakeBuilt(const Built& make) {
    void* found = nullptr;
    if constexpr (std::is_invocable_v<Built, VyrIPGMQloLightItfBldr&>) {
      VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &found);
      return Adopt(make(*Adopt(static_cast<VyrIPGMQloLightItfBldr*>(found))));
    } else {
      VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMVesnelGMOpeItfBldr, &found);
      return Adopt(make(*Adopt(static_cast<VyrIPGMVesnelGMOpeItfBldr*>(found))));
    }
  }
  void Write(double value) { told << " " << value; }
  void Write(const VyrMathPoint& point) { told << " " << point.GetX() << "," << point.GetY() << "," << point.GetZ(); }
  void Write(const VyrGeometry* object) {
    if (object) {
      told << " " << object->GetTypeName() << "#" << object->GetTag();
    } else {
      told << " none";
    }
  }
  template <class T>
  void Write(const VyrListPtr<T>& objects) {
    told << " (";
    for (const VyrGeometry* const object : objects) Write(object);
    told << " )";
  }

  const VyrRef<VyrSoftwareConfiguration> level_ = Adopt(VyrCreateSoftwareConfiguration());
  const VyrRef<VyrKroJournalList> journal_ = Adopt(new VyrKroJournalList(level_.get()));
  const bool usesInterfaces_;
};

using Builder = VyrIPGMQloLightItfBldr;
using PlatformBuilder = VyrIPGMVesnelGMOpeItfBldr;

// A scene answers the size of its result.
class HostRunsTest : public testing::Test {
protected:
  void Compare(double size, const std::function<double(HostRun&)>& scene) {
    HostRun plain(false), built(true);
    EXPECT_NEAR(scene(plain), size, 1e-6);
    scene(built);
    plain.TellRest(), built.TellRest();
    EXPECT_EQ(built.told.str(), plain.told.str());
  }
};

// The same call of the plain maker and of the builder.
#define BOTH_OF(Builder, maker, ...)             \
  [&] { return VyrCreate##maker(__VA_ARGS__); }, \
      [&](Builder& builder) { return builder.VyrPGMCreate##maker(__VA_ARGS__); }
#define BOTH(maker, ...) BOTH_OF(Builder, maker, __VA_ARGS__)
