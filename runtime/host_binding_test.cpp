#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <string>
#include <vector>

#include "support/program_testing.h"
#include "support/temporary_folder.h"

// Binding happens once in a process, so each case runs a client of its own. The client lies in a
// folder without a host; what it finds depends on the registry and the environment alone.

namespace {

using Orders = std::vector<std::string>;

std::string HostFolder(const std::string& name) {
  return PathText(ProgramFolder() / "test_hosts" / name);
}

class Binding : public testing::Test {
 protected:
  Binding() { create_directories(folder_ / "empty"); }

  struct Value {
    std::string key, name, data;
    std::string root = "HKEY_LOCAL_MACHINE";
  };
  std::string Registry(const std::vector<Value>& values) {
    const std::filesystem::path file = folder_ / ("registry" + std::to_string(++registries_));
    std::ofstream stream(file);
    for (const Value& value : values)
      stream << value.root << " | " << value.key << " | " << value.name << " | " << value.data
             << "\n";
    return PathText(file);
  }

  std::string Run(const std::vector<Value>& registry, Orders orders) {
    orders.insert(orders.begin(), {"registry", Registry(registry)});
    auto [code, text] = RunProgram(ProgramFolder() / "test_hosts/client/client", orders);
    EXPECT_EQ(code, 0);
    std::ranges::replace(text, '\n', ' ');
    return text;
  }

  const TemporaryFolder folder_;
  int registries_ = 0;
};

constexpr char kHostKey[] = "Software\\Brindle Computer, Inc.\\Lumetra";
constexpr char kSupportKey[] = "Software\\Brindle Inc.\\Brindle Application Support";
constexpr char kSoftwareKey[] = "Software\\Brindle Inc.\\Brindle Software Support";

}  // namespace

TEST_F(Binding, FindsTheHostByEachOfItsRoads) {
  const std::string current = HostFolder("current"), empty = PathText(folder_ / "empty"),
                    missing = PathText(folder_ / "missing");
  struct Case {
    const char* what;
    std::vector<Value> registry;
    const char* answer;
  };
  const std::vector<Case> cases = {
      {"no host anywhere", {}, "-2095 "},
      {"system folder value", {{kHostKey, "LMSysDir", current}}, "1 "},
      {"the same, with its separator", {{kHostKey, "LMSysDir", current + "\\"}}, "1 "},
      {"second value when the first names no folder",
       {{kHostKey, "LMSysDir", missing}, {kHostKey, "Lumetra.lms folder", current}},
       "1 "},
      {"first value wins, even without a host in it",
       {{kHostKey, "LMSysDir", empty}, {kHostKey, "Lumetra.lms folder", current}},
       "-2095 "},
      {"extensions folder when the host's own has none",
       {{kHostKey, "LMSysDir", empty}, {kHostKey, "LMExtDir", current}},
       "1 "},
      {"the user's own key does not name the host",
       {{kHostKey, "LMSysDir", current, "HKEY_CURRENT_USER"}},
       "-2095 "},
      {"a host that lacks an entry point",
       {{kHostKey, "LMSysDir", HostFolder("incomplete")}},
       "-2095 "},
  };
  for (const Case& c : cases) EXPECT_EQ(Run(c.registry, Words("call -")), c.answer) << c.what;

  EXPECT_EQ(Run({}, {"load", current + "/Lumetra.lms", "call", "-"}), "loaded 1 ")
      << "loaded already";
  EXPECT_EQ(Run({}, {"load", HostFolder("initialised") + "/Lumetra.lms", "call", "-", "call", "-"}),
            "loaded 1 1 ")
      << "loaded and initialised by another client, who keeps it";
}

TEST_F(Binding, FindsAHostWhosePathIsAsLongAsWindowsTakes) {
  constexpr std::size_t kLongestFolder = 259 - std::string_view("Lumetra.lms").size();
  std::string folder = HostFolder("current");
  folder.resize(kLongestFolder, '/');
  EXPECT_EQ(Run({{kHostKey, "LMSysDir", folder}}, Words("call -")), "1 ");
  EXPECT_EQ(Run({{kHostKey, "LMSysDir", folder + '/'}}, Words("call -")), "-2095 ");
}

TEST_F(Binding, FindsAHostInAFolderWithAnyLetter) {
  const std::filesystem::path moved = folder_ / u8"Gäste 映画";
  copy(PathOf(HostFolder("current")), moved);
  EXPECT_EQ(Run({{kHostKey, "LMSysDir", PathText(moved)}}, Words("constant - call -")), "value 1 ");
}

TEST_F(Binding, TriesAgainAtEachCallUntilThereIsAHost) {
  const std::string registry = Registry({{kHostKey, "LMSysDir", HostFolder("current")}});
  EXPECT_EQ(Run({}, {"call", "-", "call", "-", "registry", registry, "call", "-", "registry",
                     "none", "call", "-"}),
            "-2095 -2095 1 1 ");
}

TEST_F(Binding, ConstantsNeedAHostFromVersion702On) {
  const auto constant = [&](const std::string& folder) {
    return Run({{kHostKey, "LMSysDir", folder}}, Words("constant - call -"));
  };
  EXPECT_EQ(constant(HostFolder("current")), "value 1 ");
  EXPECT_EQ(constant(HostFolder("old")), "null 1 ");
  EXPECT_EQ(Run({}, Words("constant -")), "null ");
}

TEST_F(Binding, TheLibraryItselfBindsToTheHostThatTheRegistryNames) {
  const Orders ask{"dispatch", PathText(ProgramFolder() / "LumetraAuthoring.lmx")};
  EXPECT_EQ(Run({}, ask), "-2095 ");
  EXPECT_EQ(Run({{kHostKey, "LMSysDir", HostFolder("current")}}, ask), "2 ");
}

TEST_F(Binding, PutsTheBaseLibrariesIntoThePathOnce) {
  const std::string sdk(255, 's'), tooLong(256, 's');
  struct Case {
    const char* what;
    std::vector<Value> registry;
    std::string environment, path;
  };
  const std::vector<Case> cases = {
      {"nothing known", {}, "set-path old", "old"},
      {"no path yet", {{kSupportKey, "InstallDir", "base"}}, "", "base"},
      {"in front", {{kSupportKey, "InstallDir", "base"}}, "set-path old", "base;old"},
      {"the user's key when the machine has none",
       {{kSupportKey, "InstallDir", "base", "HKEY_CURRENT_USER"}},
       "set-path old",
       "base;old"},
      {"the older key only when the newer does not exist",
       {{kSupportKey, "Other", "x"}, {kSoftwareKey, "InstallDir", "base"}},
       "set-path old",
       "old"},
      {"the older key", {{kSoftwareKey, "InstallDir", "base"}}, "set-path old", "base;old"},
      {"the kit wins", {{kSupportKey, "InstallDir", "base"}}, "set-kit kit", "kit\\bin"},
      {"the longest kit", {}, "set-kit " + sdk, sdk + "\\bin"},
      {"a kit that is too long", {}, "set-kit " + tooLong, ""},
      {"both folders, the host's with its separator",
       {{kHostKey, "LMSysDir", "Z:\\host\\"}, {kSupportKey, "InstallDir", "base"}},
       "set-path old",
       "base;Z:\\host\\;old"},
      {"one whose name goes on is another folder",
       {{kSupportKey, "InstallDir", "C:\\kit\\bin\\"}},
       "set-path C:\\kit\\bin64",
       "C:\\kit\\bin\\;C:\\kit\\bin64"},
      {"the host's folder is there already",
       {{kHostKey, "LMSysDir", "Z:\\host\\"}},
       "set-path a;Z:\\host;b",
       "a;Z:\\host;b"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(Run(c.registry, Words(c.environment + " call - call - path -")),
              "-2095 -2095 " + c.path + " ")
        << c.what;

  // The system takes 32767 characters, the name of the variable and its end included.
  const std::size_t longest = 32767 - 7 - std::string("base").size();
  for (const std::size_t length : {longest, longest + 1, std::size_t{32766}})
    EXPECT_EQ(
        Run({{kSupportKey, "InstallDir", "base"}},
            Words("fill-path " + std::to_string(length) + " call - path -")),
        std::string("-2095 ") + (length == longest ? "base;" : "") + std::string(length, 'p') + " ")
        << length;
}
