/*
 * Turns a tree of keelwork values into nested atoms and back. For writing, Writer visits the
 * variant in each object and recurses through Write for the contents of lists and dictionaries.
 * For reading, ReadObject handles the simple kinds and goes through ReadContainer and ReadObjects
 * for the nested ones. A failure at any level makes the whole tree fail.
 */
#include "standin/keelwork/property_lists.h"

#include <algorithm>
#include <bit>

#include "support/atoms.h"

namespace keelwork {
namespace {

// The root is at level 1 in both directions, so what can be written is not too deep to read. The
// limit also ends the recursion for a container that holds itself.
constexpr int kDeepest = 64;

class Writer {
 public:
  explicit Writer(AtomBuilder& atoms) : atoms_(atoms) {}

  bool Write(KWObject object) {
    const Value* value = ValueOf(object);
    // A false return leaves the atom open and depth_ raised. Neither the writer nor its builder
    // can go on after that, and WritePropertyList drops both.
    if (!value || ++depth_ > kDeepest || !std::visit(*this, *value)) return false;
    atoms_.Close();
    --depth_;
    return true;
  }

  // Each of these opens the atom of its kind and fills it.
  bool operator()(Boolean value) {
    atoms_.Open('bool');
    atoms_.Append<u8>(value);
    return true;
  }
  bool operator()(Number value) {
    atoms_.Open('numb');
    // The bits are stored rather than a converted value, so negative zero and NaN patterns are
    // kept.
    atoms_.Append(std::bit_cast<u64>(value));
    return true;
  }
  bool operator()(const Data& data) {
    atoms_.Open('data');
    atoms_.Append(data);
    return true;
  }
  bool operator()(const String& text) {
    atoms_.Open('text');
    for (const u16 unit : text) atoms_.Append(unit);
    return true;
  }
  bool operator()(const Array& array) {
    atoms_.Open('list');
    return std::ranges::all_of(array, [this](const Reference& item) { return Write(item.Get()); });
  }
  bool operator()(const Dictionary& dictionary) {
    atoms_.Open('dict');
    return std::ranges::all_of(dictionary.entries, [this](const Dictionary::Entry& entry) {
      return Write(entry.key.Get()) && Write(entry.value.Get());
    });
  }
  // Url, Bundle and Listeners land here. The overloads above win for their own kinds, since a
  // plain function beats a template on an equal match.
  bool operator()(const auto&) { return false; }

 private:
  AtomBuilder& atoms_;
  int depth_ = 0;
};

Reference ReadObject(const AtomView& atom, Access access, int depth);

// The objects that fill the bytes exactly.
std::optional<Array> ReadObjects(std::span<const u8> bytes, Access access, int depth) {
  // An empty container at level 64 asks for level 65 with no bytes. That passes, as it does in
  // Writer.
  if (depth > kDeepest && !bytes.empty()) return std::nullopt;
  Array objects;
  std::size_t used = 0;
  AtomWalker walker(bytes);
  while (const auto atom = walker.Next()) {
    if (!objects.emplace_back(ReadObject(*atom, access, depth))) return std::nullopt;
    used += 8 + atom->data.size();
  }
  // Bytes that the walker did not hand out as atoms show up here: one atom with 1 byte of data
  // accounts for 9, so a span of 10 is refused.
  if (used != bytes.size()) return std::nullopt;
  return objects;
}

Reference ReadContainer(const AtomView& atom, Access access, int depth) {
  std::optional<Array> items = ReadObjects(atom.data, access, depth + 1);
  if (!items) return {};
  if (atom.type == 'list') return New(std::move(*items), access);
  if (items->size() % 2 != 0) return {};
  Dictionary dictionary;
  // Store replaces the value of an equal key, so the last of several duplicates wins.
  for (std::size_t i = 0; i < items->size(); i += 2) dictionary.Store((*items)[i], (*items)[i + 1]);
  return New(std::move(dictionary), access);
}

Reference ReadObject(const AtomView& atom, Access access, int depth) {
  ByteReader reader(atom.data);
  // The argument is evaluated before the body runs, so the checks see the reader after its reads:
  // too few bytes fail Ok, left-over bytes fail AtEnd.
  const auto whole = [&reader](Reference object) {
    return reader.Ok() && reader.AtEnd() ? object : Reference();
  };
  switch (atom.type) {
    case 'bool':
      return whole(Reference(BooleanConstant(reader.Big<u8>() != 0)));
    case 'numb':
      return whole(New(std::bit_cast<Number>(reader.Big<u64>())));
    case 'data':
      return New(Data(atom.data.begin(), atom.data.end()));
    case 'text': {
      // An odd size rounds down: 5 bytes give 2 units, and the byte left over makes whole answer
      // none.
      String text(atom.data.size() / 2, u'\0');
      for (char16_t& unit : text) unit = reader.Big<u16>();
      return whole(New(std::move(text)));
    }
    case 'list':
    case 'dict':
      return ReadContainer(atom, access, depth);
    default:
      return {};
  }
}

}  // namespace

std::optional<Data> WritePropertyList(KWObject root) {
  AtomBuilder atoms;
  atoms.Open('kwpl');
  if (!Writer(atoms).Write(root)) return std::nullopt;
  atoms.Close();
  return atoms.Bytes();
}

Reference ReadPropertyList(std::span<const u8> bytes, Access access) {
  const auto list = AtomWalker(bytes).Next();
  if (!list || list->type != 'kwpl') return {};
  const std::optional<Array> roots = ReadObjects(list->data, access, 1);
  return roots && roots->size() == 1 ? roots->front() : Reference();
}

}  // namespace keelwork
