#include "standin/drawing/regions.h"

#include "standin/memory/objects.h"

namespace {
RegionRecord lent;
}

bool Region::Touches(const Rect& rect) const {
  return std::ranges::any_of(parts_, [&](const Rect& part) { return Overlap(part, rect); });
}

Rect Region::Bounds() const {
  Rect all = parts_.empty() ? Rect{} : parts_.front();
  for (const Rect& part : parts_)
    all = {std::min(all.top, part.top), std::min(all.left, part.left),
           std::max(all.bottom, part.bottom), std::max(all.right, part.right)};
  return all;
}

void Region::Add(const Rect& rect) {
  if (::IsEmpty(rect)) return;
  Remove(rect);
  parts_.push_back(rect);
}

void Region::Remove(const Rect& rect) {
  if (!Touches(rect)) return;
  std::vector<Rect> kept;
  for (const Rect& part : parts_) {
    const Rect hole = Intersection(part, rect);
    if (::IsEmpty(hole)) {
      kept.push_back(part);
      continue;
    }
    const Rect above{part.top, part.left, hole.top, part.right};
    const Rect left{hole.top, part.left, hole.bottom, hole.left};
    const Rect right{hole.top, hole.right, hole.bottom, part.right};
    const Rect below{hole.bottom, part.left, part.bottom, part.right};
    for (const Rect& rest : {above, left, right, below})
      if (!::IsEmpty(rest)) kept.push_back(rest);
  }
  parts_ = std::move(kept);
}

// Goes from the top down and looks only at what may meet the next hole: either region may have a
// part in each of thousands of rows.
void Region::Remove(const Region& other) {
  std::vector<Rect> holes = other.parts_, waiting = std::move(parts_), done;
  std::ranges::sort(holes, {}, &Rect::top);
  std::ranges::sort(waiting, {}, &Rect::top);
  Region reached;
  auto next = waiting.begin();
  for (const Rect& hole : holes) {
    for (; next != waiting.end() && next->top < hole.bottom; ++next)
      reached.parts_.push_back(*next);
    const auto passed = std::ranges::partition(
        reached.parts_, [&hole](const Rect& part) { return part.bottom > hole.top; });
    done.insert(done.end(), passed.begin(), passed.end());
    reached.parts_.erase(passed.begin(), passed.end());
    reached.Remove(hole);
  }
  done.insert(done.end(), reached.parts_.begin(), reached.parts_.end());
  done.insert(done.end(), next, waiting.end());
  parts_ = std::move(done);
}

void Region::Toggle(const Rect& rect) {
  const Region both = Within(rect);
  Add(rect);
  Remove(both);
}

Region Region::Within(const Rect& rect) const { return Within(Region(rect)); }

Region Region::Within(const Region& other) const {
  Region common;
  for (const Rect& a : parts_)
    for (const Rect& b : other.parts_)
      if (Overlap(a, b)) common.parts_.push_back(Intersection(a, b));
  return common;
}

RegionHandle NewRegion(Region region) {
  return NewObject<RegionRecord>(RegionRecord{std::move(region)});
}

Region* RegionOf(RegionHandle handle) {
  return handle == &lent || Alive(handle) ? &handle->region : nullptr;
}

RegionHandle LendRegion(Region region) {
  lent.region = std::move(region);
  return &lent;
}
