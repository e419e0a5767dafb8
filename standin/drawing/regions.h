#pragma once

#include <span>
#include <vector>

#include "host/drawing.h"
#include "host/rectangles.h"

// A set of pixels, as rectangles that do not overlap.
class Region {
 public:
  Region() = default;
  explicit Region(const Rect& rect) { Add(rect); }
  // Of rectangles that are known not to overlap, and not to be empty.
  explicit Region(std::vector<Rect> parts) : parts_(std::move(parts)) {}

  std::span<const Rect> Parts() const { return parts_; }
  bool IsEmpty() const { return parts_.empty(); }
  bool Touches(const Rect& rect) const;
  Rect Bounds() const;  // all 0 when it is empty

  void Add(const Rect& rect);
  void Remove(const Rect& rect);
  void Remove(const Region& other);
  void Toggle(const Rect& rect);  // of its pixels, those that were in it go and the others come
  Region Within(const Rect& rect) const;
  Region Within(const Region& other) const;

 private:
  std::vector<Rect> parts_;
};

// What clients hold.
struct RegionRecord {
  Region region;
};

// Null without memory.
RegionHandle NewRegion(Region region);
// Null for a handle that is null or released.
Region* RegionOf(RegionHandle handle);
// A handle that stays the host's and holds the region until the next is lent.
RegionHandle LendRegion(Region region);
