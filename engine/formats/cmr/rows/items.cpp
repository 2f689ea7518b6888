/*
 * Builds the item document of the pack and the lines for a new list of goods. The document takes
 * the content's items first and the machines' rows after them, then points the coupon shops at the
 * new list. The lines copy what these shops sell now and append the new items and machines, so the
 * shops must share one list beforehand.
 */
#include "engine/formats/cmr/rows/items.h"

#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/file_form.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/texts.h"

#include <algorithm>

namespace cmr {
namespace {

constexpr int kCouponShops[] = {9, 10, 11};
constexpr int kNewGoodsList = 184; // its first row

Json item_row(const NewItem& item, const PackContent& content) {
  Json text;
  text.set("name", upper_case(item.name));
  text.set("doc", item.doc);
  gen4_add_lang_fields(text, {{"name", gen4_lang_row(content, "item_name", item.name)},
                              {"doc", gen4_lang_row(content, "item_doc", item.name)}});
  Json row;
  row.set("copy", item.copy);
  row.set("price", item.price);
  row.set("coupon", item.coupon);
  row.set("text", std::move(text));
  return row;
}

Json document(const MachinesOut& machines, const PackContent& content) {
  Json whole;
  whole.set("_note", "Gen 4 items: copies of rows of the disc with our own names, prices and texts; the shops list "
                     "them (tables.txt goods lines)");
  Json& items = whole.member("add").member("items");
  for (const NewItem& item : content.items) items.set(item.name, item_row(item, content));
  for (const auto& [key, row] : machines.item_rows) items.set(key, row);
  for (const int shop : kCouponShops) whole.member("shopData").member(row_key(shop)).set("goodsIdx", kNewGoodsList);
  return whole;
}

// Finds the first row of what the shops offer now.
int shared_goods_list(ZorvTables& tables) {
  // The set drops equal values, so three shops that share row 120 leave one entry. Shops with
  // different lists are refused, because one new list could not continue them all.
  std::set<int> lists;
  for (const int shop : kCouponShops) lists.insert(table_value(tables, "shopData", shop, "goodsIdx"));
  if (lists.size() != 1) throw Fail("the shops of one new list do not share a list");
  return *lists.begin();
}

std::vector<std::string> goods_lines(ZorvTables& tables, const MachinesOut& machines, std::vector<NewItem> items) {
  std::vector<std::string> lines;
  // A value of 0 ends the list: goods in rows 120 to 122 and 0 in row 123 give three copies,
  // without the 0.
  for (int row = shared_goods_list(tables); table_value(tables, "shopGoods", row, "value") != 0; ++row) {
    lines.push_back("goodscopy " + std::to_string(row));
  }
  // Items with the same place keep the content's order. The vector is this function's own copy, so
  // the document's order is not touched.
  std::ranges::stable_sort(items, {}, &NewItem::shop_place);
  for (const NewItem& item : items) lines.push_back("goods " + underscored(item.name));
  for (const std::string& key : machines.names) lines.push_back("goods " + key);
  // Ends the new list in the way that the loop above expects of the old one.
  lines.push_back("goods 0");
  return lines;
}

} // namespace

ItemsOut gen4_items(ZorvTables& tables, const MachinesOut& machines, const PackContent& content) {
  return {.text = file_text(document(machines, content)), .lines = goods_lines(tables, machines, content.items)};
}

} // namespace cmr
