#include "runtime/dispatch.h"

#include <new>
#include <vector>

#include "host/component_call.h"
#include "runtime/instance_record.h"
#include "standin/host_testing.h"

// Components of each kind, registered for these tests alone. They answer with what they were given.

namespace {

struct Record {
  Instance self;
  Instance other;  // delegate, override or source
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Record>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Record* record, Instance) { return FreeInstanceRecord(record); }
ComponentResult SetOther(Record* record, Instance other) {
  record->other = other;
  return kSuccess;
}
ComponentResult Add(Record*, u8 a, i16 b, i32 c, const i32* d) { return a + b + c + *d; }
ComponentResult Self(Record* record) { return static_cast<ComponentResult>(record->self); }
ComponentResult RunOutOfMemory(Record*) { throw std::bad_alloc(); }
template <ComponentResult Answer>
ComponentResult Constant(Record*) {
  return Answer;
}

using Plain =
    SelectorTable<On<-6, SetOther>, On<-1, Open>, On<-2, Close>, CanDo, Version<7>, On<1, Add>,
                  Unsupported<2>, On<3, RunOutOfMemory>, On<127, Self>, On<300, Constant<300>>>;
// Answers a few selectors otherwise, so that a call shows who took it.
using Other = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<8>, On<1, Constant<81>>,
                            On<2, Constant<82>>, On<4, Constant<84>>, On<255, Constant<85>>,
                            On<256, Constant<86>>, On<300, Constant<87>>>;

ComponentResult PlainDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Plain>(block, storage);
}
ComponentResult OtherDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Other>(block, storage);
}
ComponentResult DelegatingDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<Plain, &Record::other>(block, storage);
}
ComponentResult OverridableDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchOverridable<Plain, &Record::other>(block, storage);
}
ComponentResult ConverterDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchConverter<Plain, &Record::other>(block, storage);
}

template <i16 Selector>
constexpr ComponentCall<Selector, ComponentResult(Instance callee)> Call{};
constexpr ComponentCall<-6, ComponentResult(Instance callee, Instance other)> CallSetOther{};
constexpr ComponentCall<1, ComponentResult(Instance callee, u8 a, i16 b, i32 c, const i32* d)>
    CallAdd{};
constexpr ComponentCall<-3, ComponentResult(Instance callee, i16 selector)> CallCanDo{};

class DispatchFrame : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    other_ = OpenWith(OtherDispatch);
  }
  void TearDown() override {
    for (const Instance instance : open_) HostComponentCloseInstance(instance);
    HostTest::TearDown();
  }

  Instance OpenWith(ComponentDispatch dispatch) {
    const ComponentSpec spec{'test', 'disp', 'test', 0, 0};
    const Component component =
        HostComponentRegister(&spec, dispatch, 1, nullptr, nullptr, nullptr);
    open_.push_back(HostComponentOpenInstance(component));
    EXPECT_NE(open_.back(), 0u);
    return open_.back();
  }
  Instance OpenOnOther(ComponentDispatch dispatch) {
    const Instance instance = OpenWith(dispatch);
    EXPECT_EQ(CallSetOther(instance, other_), 0);
    return instance;
  }

  Instance other_ = 0;
  std::vector<Instance> open_;
};

}  // namespace

static_assert(SignatureOf<&Open> == 0x3F0);
static_assert(SignatureOf<&Add> == 0xF9F0);  // record, 1 byte, 2 bytes, 4 bytes, pointer

TEST_F(DispatchFrame, HandlersGetEachParameterAsDeclared) {
  const Instance plain = OpenWith(PlainDispatch);
  const i32 thousand = 1000;
  EXPECT_EQ(CallAdd(plain, 200, -300, -5000, &thousand), 200 - 300 - 5000 + 1000);
  EXPECT_EQ(Call<127>(plain), static_cast<ComponentResult>(plain));
  EXPECT_EQ(Call<-4>(plain), 7);
  EXPECT_EQ(Call<3>(plain), kOutOfMemory);
}

TEST_F(DispatchFrame, EachKindSendsWhatItLacksToItsOwnPlace) {
  struct Row {
    ComponentDispatch dispatch;
    ComponentResult notListed, refused, sparse, behindRange, beyondTable, below;
  };
  constexpr ComponentResult none = kSelectorUnsupported;
  const Row rows[] = {
      {PlainDispatch, none, none, none, none, 300, none},
      {DelegatingDispatch, 84, none, 85, 86, 300, none},
      {OverridableDispatch, 84, 82, 85, 86, 87, none},
      {ConverterDispatch, none, none, none, 86, 300, none},
  };
  for (const Row& row : rows) {
    SCOPED_TRACE(&row - rows);
    const Instance instance = OpenOnOther(row.dispatch);
    EXPECT_EQ(Call<4>(instance), row.notListed);
    EXPECT_EQ(Call<2>(instance), row.refused);
    EXPECT_EQ(Call<255>(instance), row.sparse);
    EXPECT_EQ(Call<256>(instance), row.behindRange);
    EXPECT_EQ(Call<300>(instance), row.beyondTable);
    EXPECT_EQ(Call<-7>(instance), row.below) << "below the list, and the other has none either";
  }
}

TEST_F(DispatchFrame, WithoutADelegateTheCallIsRefused) {
  EXPECT_EQ(Call<4>(OpenWith(DelegatingDispatch)), kSelectorUnsupported);
  EXPECT_EQ(Call<300>(OpenWith(OverridableDispatch)), 300) << "no override: its own table";
}

TEST_F(DispatchFrame, CanDoSpeaksForTheComponentAlone) {
  const Instance instance = OpenOnOther(DelegatingDispatch);
  for (const i16 selector : {-1, -3, -4, 1, 127, 300}) EXPECT_EQ(CallCanDo(instance, selector), 1);
  for (const i16 selector : {-7, 0, 2, 4, 126, 256, 301, 0x7FFF})
    EXPECT_EQ(CallCanDo(instance, selector), 0) << selector;
}
