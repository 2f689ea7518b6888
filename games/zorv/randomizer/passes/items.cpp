// Which items lie in boxes, are sold in Marts and may be held.
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

constexpr std::uint32_t kShuffledBoxes = 2, kShuffledShops = 1, kEverydayGoods = 2; // choices of their switches
constexpr std::uint32_t kGoods = 2, kBerries = 3, kMachines = 4;                    // kinds of items
// Bounds the redraws in `DrawFromPool`: a shop that already has the whole pool would otherwise
// keep it drawing without end.
constexpr int kMostDraws = 50;

// A field of the row that an item's number leads to.
std::uint32_t ItemValue(const Tables& tables, std::uint32_t item, std::string_view field) {
  return tables.Get(kItemTable, ItemEntry(tables, item), field);
}

// Item 0 stands for no item, and an index value of 0 for a number without a row, so row 0 of the
// item table doesn't count as an item.
bool NamedItem(const Tables& tables, std::uint32_t item) {
  return item != 0 && ItemEntry(tables, item) != 0 && ItemValue(tables, item, "name") != 0;
}

// Whether a Mart may sell the item in place of another.
bool ShopGoods(const Tables& tables, std::uint32_t item) {
  const std::uint32_t kind = ItemValue(tables, item, "kind");
  return NamedItem(tables, item) && kind >= kGoods && kind <= kMachines && !IsKeyItem(tables, item) &&
         ItemValue(tables, item, "price") != 0 && tables.HasName("item", item);
}

// Whether the item is a berry, medicine, or of help in a battle or on the way.
bool IsEveryday(const Tables& tables, std::uint32_t item) {
  const std::uint32_t row = ItemEntry(tables, item), kind = ItemValue(tables, item, "kind");
  const std::uint32_t effect = ItemValue(tables, item, "itemEffectParam");
  // The first two ranges are values of `itemEffectParam`, but 80 to 86 are rows of the item table,
  // not item numbers. With effect 35, goods in row 81 pass and goods in row 82 don't. Berries pass
  // whatever their effect, and machines fail whatever theirs.
  const bool is_plain =
      (effect >= 1 && effect <= 31) || (effect >= 41 && effect <= 47) || (row >= 80 && row <= 86 && row != 82);
  return kind == kBerries || (kind == kGoods && is_plain);
}

// A list has no stored length: the first row with the value 0 ends it and is left out. The rows
// come out in ascending order, which `FixedGoods` needs for its binary search.
Numbers RowsOfList(const Tables& tables, std::uint32_t start) {
  Numbers rows;
  for (std::uint32_t row = start; tables.Get(kGoodsTable, row, "value") != 0; ++row) rows.push_back(row);
  return rows;
}

// Collects what the shop goes on selling in rows that don't change, so that `ShopStock` can avoid
// offering it twice. `changeable` must be sorted; `ReadShops` only erases from ascending rows,
// which keeps them so.
std::set<std::uint32_t> FixedGoods(const Tables& tables, std::uint32_t start, const Numbers& changeable) {
  std::set<std::uint32_t> goods;
  for (const std::uint32_t row : RowsOfList(tables, start)) {
    if (!std::ranges::binary_search(changeable, row)) goods.insert(tables.Get(kGoodsTable, row, "value"));
  }
  return goods;
}

// This and `DrawFromPool` prefer what the shop doesn't have yet.
std::uint32_t TakeFromBag(Numbers& bag, const std::set<std::uint32_t>& in_shop) {
  // The bag must not be empty, since its first item is the fallback when the shop has everything
  // in it. `ShopStock` puts in one item per changeable row and takes one out per row, so there is
  // one left at each call. With 5, 7, 9 in the bag and 5 in the shop, this takes 7 and leaves 5,
  // 9.
  auto taken = std::ranges::find_if(bag, [&](std::uint32_t item) { return !in_shop.contains(item); });
  if (taken == bag.end()) taken = bag.begin();
  const std::uint32_t item = *taken;
  bag.erase(taken);
  return item;
}

std::uint32_t DrawFromPool(Rng& rng, const Numbers& pool, const std::set<std::uint32_t>& in_shop) {
  std::uint32_t item = rng.OneOf(pool);
  // The draw above counts as the first, so there are 50 at most, and the last one stands even if
  // the shop has the item. How many numbers are used up depends on the shop's goods, so a change
  // to `in_shop` shifts the later draws too.
  for (int draws = 1; draws < kMostDraws && in_shop.contains(item); ++draws) item = rng.OneOf(pool);
  return item;
}

} // namespace

std::uint32_t ItemEntry(const Tables& tables, std::uint32_t item) {
  return tables.Get("item_data_index", item, "value");
}

bool IsKeyItem(const Tables& tables, std::uint32_t item) { return ItemValue(tables, item, "important") != 0; }

Numbers HeldItemPool(const Tables& tables) {
  std::set<std::uint32_t> held;
  for (const char* const table : {"story_vorling", "brimhall_vorling", "hundred_vorling", "imasugu_vorling",
                                  "virtual_vorling", "bingo_vorling", "sample_vorling"}) {
    for (std::uint32_t row = 1; row < tables.Count(table); ++row) {
      if (tables.Get(table, row, "vorlingID") != 0) held.insert(tables.Get(table, row, "holdItem"));
    }
  }
  // Rows with a creature but no item have put 0 into the set; `NamedItem` takes it out again here.
  std::erase_if(held, [&](std::uint32_t item) {
    return item >= tables.Count(kItemTable) || !NamedItem(tables, item) || IsKeyItem(tables, item) ||
           ItemValue(tables, item, "itemSoubiDataId") == 0;
  });
  return {held.begin(), held.end()};
}

Shops ReadShops(const Tables& tables, std::uint32_t mode) {
  Shops shops;
  std::set<std::uint32_t> starts, rows_in_pool;
  for (std::uint32_t shop = 0; shop < tables.Count("shopData"); ++shop) {
    const std::uint32_t start = tables.Get("shopData", shop, "goodsIdx");
    const bool is_mart = tables.Get("shopData", shop, "mode") == 0;
    // Shops that share a list count once; otherwise its goods would go into the bag twice and its
    // rows be written twice. The insertion comes last so that only the starts of usable Marts are
    // remembered.
    if (!is_mart || start >= tables.Count(kGoodsTable) || !starts.insert(start).second) continue;
    Numbers& rows = shops.lists.emplace_back(RowsOfList(tables, start));
    std::erase_if(rows, [&](std::uint32_t row) { return !ShopGoods(tables, tables.Get(kGoodsTable, row, "value")); });
    // Goes in step with `lists`: the same index must lead to a list and its start. A list that has
    // lost all its rows above therefore stays in, as an empty one.
    shops.starts.push_back(start);
  }
  for (std::uint32_t item = 1; item < tables.Count("item_data_index"); ++item) {
    if (!ShopGoods(tables, item) || (mode == kEverydayGoods && !IsEveryday(tables, item))) continue;
    // Several item numbers can lead to one row. Only the lowest enters the pool, so such an item
    // isn't drawn more often than others.
    if (rows_in_pool.insert(ItemEntry(tables, item)).second) shops.pool.push_back(item);
  }
  return shops;
}

void GroundItems(const Run& run, bool has_starter_base) {
  const Tables& tables = run.tables;
  Rng rng = run.Stream("items.ground");
  // The first versions took an item's number for its row, and their codes keep their results.
  const bool by_number = has_starter_base || run.Switch("items.named");
  const auto row_of = [&](std::uint32_t item) { return by_number ? ItemEntry(tables, item) : item; };
  const auto is_eligible = [&](std::uint32_t item) {
    return item != 0 && item < tables.Count(kItemTable) && (!by_number || NamedItem(tables, item)) &&
           tables.Get(kItemTable, row_of(item), "important") == 0;
  };

  Numbers boxes, items;
  for (std::uint32_t box = 0; box < tables.Count(kBoxTable); ++box) {
    const std::uint32_t item = tables.Get(kBoxTable, box, "item");
    // `IsKeyItem` goes through the index even when `row_of` doesn't, so a box is left alone if its
    // item is important by either reading.
    if (is_eligible(item) && !IsKeyItem(tables, item)) boxes.push_back(box), items.push_back(item);
  }
  if (run.Switch("items.ground") == kShuffledBoxes) {
    // The same items change places, so the number of each stays as it was. The other branch draws
    // for each box on its own and can repeat an item; it also asks for a price, which items that
    // are only shuffled don't need.
    rng.Shuffle(items);
  } else {
    Numbers candidates;
    for (std::uint32_t item = 1; item < tables.Count(kItemTable); ++item) {
      if (is_eligible(item) && tables.Get(kItemTable, row_of(item), "price") != 0) candidates.push_back(item);
    }
    if (candidates.empty()) return;
    for (std::uint32_t& item : items) item = rng.OneOf(candidates);
  }
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    run.result.Set(kBoxTable, boxes[i], "item", items[i]);
    run.Tell(base::Fmt("Item box #%u: ", boxes[i]) +
             run.Change("item", tables.Get(kBoxTable, boxes[i], "item"), items[i]));
  }
}

void ShopStock(const Run& run) {
  const Tables& tables = run.tables;
  const std::uint32_t mode = run.Switch("shops");
  const Shops shops = ReadShops(tables, mode);
  // `DrawFromPool` can't draw from an empty pool. Nothing has been written yet, so the shops keep
  // their goods.
  if (shops.pool.empty()) return;

  Rng rng = run.Stream("shops");
  Numbers bag;
  // One bag holds the goods of all lists, so shuffling moves them between shops and not just
  // within one.
  for (const Numbers& rows : shops.lists) {
    for (const std::uint32_t row : rows) bag.push_back(tables.Get(kGoodsTable, row, "value"));
  }
  rng.Shuffle(bag); // codes count on these draws, whatever the mode
  for (std::size_t list = 0; list < shops.lists.size(); ++list) {
    std::set<std::uint32_t> in_shop = FixedGoods(tables, shops.starts[list], shops.lists[list]);
    for (const std::uint32_t row : shops.lists[list]) {
      const std::uint32_t now =
          mode == kShuffledShops ? TakeFromBag(bag, in_shop) : DrawFromPool(rng, shops.pool, in_shop);
      // Both ways of choosing look at this set, so the next rows of the list avoid the new item as
      // well.
      in_shop.insert(now);
      run.result.Set(kGoodsTable, row, "value", now);
      run.Tell(base::Fmt("Shop list %zu #%u: ", list + 1, row) +
               run.Change("item", tables.Get(kGoodsTable, row, "value"), now));
    }
  }
}

} // namespace zorv::randomizer
