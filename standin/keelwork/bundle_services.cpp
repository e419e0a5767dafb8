/*
 * Answers questions about the process's main bundle and its folder from two shared references,
 * mainBundle and applicationInfo. A test order replaces both, and the served routines read them at
 * each call. Results made with Take are the caller's to release, while those from Get are lent.
 */
#include "host/keelwork.h"
#include "standin/keelwork/values.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

using namespace keelwork;

// The process has no bundle until a test describes an application, which then lies in one folder.

namespace {

const Url kApplicationFolder{"/application"}, kToolFolder{"/application/tool"};

Reference& mainBundle = *new Reference;  // never destroyed, as the heap in which they lie
Reference& applicationInfo = *new Reference;

void SetMainBundle(CString identifier, CString version, Bool8 isTool) {
  // Both are emptied first, so a null identifier takes the earlier bundle away and leaves none.
  mainBundle = applicationInfo = {};
  if (!identifier) return;
  Dictionary info;
  info.Store(Reference(Literal(kBundleIdentifierKey)), Reference(Literal(identifier)));
  if (version) info.Store(Reference(Literal(kBundleVersionKey)), Reference(Literal(version)));
  applicationInfo = New(std::move(info));
  // A tool's bundle has no info of its own. The application's is still kept, to be found through
  // the URL of the folder around the tool.
  mainBundle = New(isTool ? Bundle{kToolFolder, {}} : Bundle{kApplicationFolder, applicationInfo});
}

KWDictionary InfoOf(KWBundle object) {
  const Bundle* bundle = As<Bundle>(object);
  return bundle ? static_cast<KWDictionary>(bundle->info.Get()) : nullptr;
}

}  // namespace

void ServeKeelworkBundles(RoutineTable& host) {
  host.Serve(KWBundleMain, [] { return static_cast<KWBundle>(mainBundle.Get()); });
  host.Serve(KWBundleInfo, InfoOf);
  host.Serve(KWBundleIdentifierOf, [](KWBundle bundle) {
    return static_cast<KWString>(Lookup(InfoOf(bundle), kBundleIdentifierKey));
  });
  host.Serve(KWBundleLocation, [](KWBundle object) {
    const Bundle* bundle = As<Bundle>(object);
    return bundle ? New(bundle->location).Take<KWURL>() : nullptr;
  });
  host.Serve(KWURLDerive, [](KWAllocator, KWURL object) {
    const Url* url = As<Url>(object);
    // Cuts the path at its last slash, so "/application/tool" gives "/application".
    return url ? New(Url{url->path.substr(0, url->path.rfind('/'))}).Take<KWURL>() : nullptr;
  });
  host.Serve(KWBundleInfoAtURL, [](KWURL object) {
    const Url* url = As<Url>(object);
    return url && *url == kApplicationFolder ? Reference(applicationInfo).Take<KWDictionary>()
                                             : nullptr;
  });

  host.Serve(StandInSetMainBundle, SetMainBundle);
}
