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

using std::filesystem::path;

path HostFolder(const std::string& name) { return ProgramFolder() / "test_hosts" / name; }

class Binding : public testing::Test {
 protected:
  Binding() { create_directories(folder_ / "empty"); }

  struct Value {
    std::string key, name, data;
    std::string root = "HKEY_LOCAL_MACHINE";
  };
  path Registry(const std::vector<Value>& values) {
    const path file = folder_ / ("registry" + std::to_string(++registries_));
    std::ofstream stream(file);
    for (const Value& value : values)
      stream << value.root << " | " << value.key << " | " << value.name << " | " << value.data
             << "\n";
    return file;
  }

  std::string Run(const std::string& arguments, const std::string& environment = "") {
    auto [code, text] =
        RunCommand("env -u LUMETRA_PATH -u FrostmoorSDKDir -u LUMETRA_REGISTRY " + environment +
                   " " + Quote(HostFolder("client") / "client") + " " + arguments);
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
  const std::string current = HostFolder("current"), empty = folder_ / "empty",
                    missing = folder_ / "missing";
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
  for (const Case& c : cases)
    EXPECT_EQ(Run("call -", "LUMETRA_REGISTRY=" + Registry(c.registry).string()), c.answer)
        << c.what;

  EXPECT_EQ(Run("load " + Quote(current + "/Lumetra.lms") + " call -"), "loaded 1 ")
      << "loaded already";
  EXPECT_EQ(Run("load " + Quote(HostFolder("initialised") / "Lumetra.lms") + " call - call -"),
            "loaded 1 1 ")
      << "loaded and initialised by another client, who keeps it";
}

TEST_F(Binding, TriesAgainAtEachCallUntilThereIsAHost) {
  const path registry = Registry({{kHostKey, "LMSysDir", HostFolder("current")}});
  EXPECT_EQ(Run("call - call - registry " + registry.string() + " call - registry none call -"),
            "-2095 -2095 set 1 set 1 ");
}

TEST_F(Binding, ConstantsNeedAHostFromVersion702On) {
  const auto constant = [&](const char* host) {
    return Run("constant - call -",
               "LUMETRA_REGISTRY=" + Registry({{kHostKey, "LMSysDir", HostFolder(host)}}).string());
  };
  EXPECT_EQ(constant("current"), "value 1 ");
  EXPECT_EQ(constant("old"), "null 1 ");
  EXPECT_EQ(Run("constant -"), "null ");
}

TEST_F(Binding, TheLibraryItselfBindsToTheHostThatTheRegistryNames) {
  const std::string ask = "dispatch " + Quote(ProgramFolder() / "LumetraAuthoring.lmx");
  EXPECT_EQ(Run(ask), "-2095 ");
  EXPECT_EQ(Run(ask, "LUMETRA_REGISTRY=" +
                         Registry({{kHostKey, "LMSysDir", HostFolder("current")}}).string()),
            "2 ");
}

TEST_F(Binding, PutsTheBaseLibrariesIntoThePathOnce) {
  const std::string sdk(255, 's'), tooLong(256, 's');
  struct Case {
    const char* what;
    std::vector<Value> registry;
    std::string environment, path;
  };
  const std::vector<Case> cases = {
      {"nothing known", {}, "LUMETRA_PATH=old", "old"},
      {"no path yet", {{kSupportKey, "InstallDir", "base"}}, "", "base"},
      {"in front", {{kSupportKey, "InstallDir", "base"}}, "LUMETRA_PATH=old", "base;old"},
      {"the user's key when the machine has none",
       {{kSupportKey, "InstallDir", "base", "HKEY_CURRENT_USER"}},
       "LUMETRA_PATH=old",
       "base;old"},
      {"the older key only when the newer does not exist",
       {{kSupportKey, "Other", "x"}, {kSoftwareKey, "InstallDir", "base"}},
       "LUMETRA_PATH=old",
       "old"},
      {"the older key", {{kSoftwareKey, "InstallDir", "base"}}, "LUMETRA_PATH=old", "base;old"},
      {"the kit wins", {{kSupportKey, "InstallDir", "base"}}, "FrostmoorSDKDir=kit", "kit\\bin"},
      {"the longest kit", {}, "FrostmoorSDKDir=" + sdk, sdk + "\\bin"},
      {"a kit that is too long", {}, "FrostmoorSDKDir=" + tooLong, ""},
      {"both folders, the host's with its separator",
       {{kHostKey, "LMSysDir", "Z:\\host\\"}, {kSupportKey, "InstallDir", "base"}},
       "LUMETRA_PATH=old",
       "base;Z:\\host\\;old"},
      {"the host's folder is there already",
       {{kHostKey, "LMSysDir", "Z:\\host\\"}},
       "'LUMETRA_PATH=a;Z:\\host;b'",
       "a;Z:\\host;b"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(Run("call - call - path -",
                  c.environment + " LUMETRA_REGISTRY=" + Registry(c.registry).string()),
              "-2095 -2095 " + c.path + " ")
        << c.what;

  // The system takes 32767 characters, the name of the variable and its end included.
  const std::size_t longest = 32767 - 7 - std::string("base").size();
  const path registry = Registry({{kSupportKey, "InstallDir", "base"}});
  for (const std::size_t length : {longest, longest + 1, std::size_t{40000}}) {
    const std::string path(length, 'p');
    EXPECT_EQ(
        Run("call - path -", "LUMETRA_PATH=" + path + " LUMETRA_REGISTRY=" + registry.string()),
        std::string("-2095 ") + (length == longest ? "base;" : "") + path + " ")
        << length;
  }
}
