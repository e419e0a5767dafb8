/*
 * Implements the reference-counted objects, the constants beside them and the dictionary
 * operations. Find turns a client's pointer into an Object, and both Reference and the value
 * accessors rest on it. New makes an object whose first reference is adopted, later References add
 * and drop counts, and the last one deletes it. Constants are held without counting and so outlive
 * their references.
 */
#include "standin/keelwork/values.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "standin/memory/objects.h"

namespace keelwork {
namespace {

struct Object : KWObjectRecord {
  Object(Value given, Access givenAccess) : value(std::move(given)), access(givenAccess) {}

  Value value;
  Access access;
  // Starts with the creator's reference, which New adopts.
  i32 references = 1;
};

// Never destroyed: libraries may release objects while the process ends.
std::unordered_set<KWObject>& Constants() {
  static auto& constants = *new std::unordered_set<KWObject>;
  return constants;
}

KWObject NewConstant(Value value) {
  return *Constants().insert(new Object(std::move(value), Access::kFixed)).first;
}

Object* Find(KWObject object) {
  // The cast is made for a pointer found in the set of constants; any other goes to ObjectAs.
  return Constants().contains(object) ? static_cast<Object*>(object) : ObjectAs<Object>(object);
}

bool Equal(KWObject a, KWObject b) {
  // The same object is equal without a look at its value, even a NaN, and two nulls are equal. One
  // null against an object is not.
  if (a == b) return true;
  const Value *first = ValueOf(a), *second = ValueOf(b);
  return first && second && *first == *second;
}

auto HasKey(KWObject key) {
  return [key](const Dictionary::Entry& entry) { return Equal(entry.key.Get(), key); };
}

}  // namespace

Reference::Reference(KWObject object) : object_(Find(object)) {
  // A constant sets object_ but is not counted, which matches the destructor.
  if (Object* counted = ObjectAs<Object>(object)) ++counted->references;
}

Reference Reference::Adopt(KWObject object) {
  Reference reference;
  reference.object_ = Find(object);
  return reference;
}

Reference::~Reference() {
  // After Take or a move object_ is null, and there is nothing to release.
  Object* counted = object_ ? ObjectAs<Object>(object_) : nullptr;
  if (counted && --counted->references == 0) DeleteObject(counted);
}

bool Reference::operator==(const Reference& other) const { return Equal(object_, other.object_); }

KWObject Dictionary::Find(KWObject key) const {
  const auto entry = std::ranges::find_if(entries, HasKey(key));
  return entry == entries.end() ? nullptr : entry->value.Get();
}

void Dictionary::Store(Reference key, Reference value) {
  // A changeable string is stored as a fixed copy, so later changes by the client cannot alter the
  // key. If the copy finds no memory, key becomes none and the next check drops the entry.
  if (copiesKeys)
    if (const String* text = Changeable<String>(key.Get())) key = New(*text);
  // With null values kept out, a null from Find means that the key is missing.
  if (!key || !value) return;
  // For a key already present the old key object stays and the value alone changes. The search is
  // linear.
  const auto entry = std::ranges::find_if(entries, HasKey(key.Get()));
  if (entry == entries.end())
    entries.push_back({std::move(key), std::move(value)});
  else
    entry->value = std::move(value);
}

void Dictionary::Remove(KWObject key) {
  const auto entry = std::ranges::find_if(entries, HasKey(key));
  if (entry != entries.end()) entries.erase(entry);
}

// Store keeps keys unique, so with equal sizes one direction is enough. A key missing from the
// other side gives null, which equals no stored value.
bool Dictionary::operator==(const Dictionary& other) const {
  return entries.size() == other.entries.size() &&
         std::ranges::all_of(entries, [&](const Entry& entry) {
           return Equal(entry.value.Get(), other.Find(entry.key.Get()));
         });
}

Reference New(Value value, Access access) {
  // Adopt rather than the constructor: the count is already 1, and one more would keep the object
  // from ever being deleted.
  return Reference::Adopt(NewObject<Object>(std::move(value), access));
}

// Each text gets one constant, made on first use, so equal texts give the same pointer.
KWString Literal(std::string_view text) {
  static auto& literals = *new std::map<std::string, KWObject, std::less<>>;
  auto literal = literals.find(text);
  if (literal == literals.end()) {
    // Read as u8 so that a high byte keeps its value: 0xE9 becomes unit 0x00E9, where a signed
    // char would give 0xFFE9.
    const u8* bytes = reinterpret_cast<const u8*>(text.data());
    literal = literals.emplace(text, NewConstant(String(bytes, bytes + text.size()))).first;
  }
  return static_cast<KWString>(literal->second);
}

KWBoolean BooleanConstant(bool value) {
  // The bool is the index, so false must come first.
  static const KWObject booleans[] = {NewConstant(false), NewConstant(true)};
  return static_cast<KWBoolean>(booleans[value]);
}

Value* ValueOf(KWObject object) {
  Object* found = Find(object);
  return found ? &found->value : nullptr;
}

Value* ChangeableValueOf(KWObject object) {
  Object* found = Find(object);
  return found && found->access == Access::kChangeable ? &found->value : nullptr;
}

KWObject Lookup(KWDictionary dictionary, std::string_view key) {
  const Dictionary* entries = As<Dictionary>(dictionary);
  // Literal keeps each new key text for good, so this suits a limited set of keys.
  return entries ? entries->Find(Literal(key)) : nullptr;
}

}  // namespace keelwork
