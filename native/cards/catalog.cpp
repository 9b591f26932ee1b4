/*
 * Opens the card collections below a folder and lists their cards for a calculator. Opening runs
 * in stages: gather the subfolders that have a manifest, sort them, then load them in that order
 * until a limit is met. The order thus decides which collections get in when there are too many.
 * One that can't be loaded doesn't stop the rest but is named in the message. Rows refer to cards
 * by their indices in the catalog, so they fit only the catalog that they were made from.
 */
#include "cards/catalog.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "cards/library_card.h"
#include "cards/library_order.h"
#include "cards/translation.h"
#include "core/calculator.h"

namespace {

constexpr size_t most_folders = 4096, longest_name = 259, longest_list = 319;
constexpr size_t largest_models = 8 << 20;

// Names for a message, which ends where it would get too long.
class Names {
public:
    void add(const std::string& name) {
        const std::string part = (text_.empty() ? "" : ", ") + printable(name);
        constexpr std::string_view rest = ", and more";
        if (closed_) return;
        // Room for the closing words is kept free at every step, so the text never exceeds the
        // limit. With 300 characters and a part of 12, the sum with the 10 of the closing words is
        // 322, over 319: the part is dropped and the list closes at 310.
        closed_ = text_.size() + part.size() + rest.size() > longest_list;
        text_ += closed_ ? rest.substr(text_.empty() ? 2 : 0) : part;
    }
    std::string with(const std::string& why) const { return text_.empty() ? "" : text_ + why; }

private:
    std::string text_;
    bool closed_ = false;
};

struct Folder {
    std::string name, manifest;
    bool listed = false;
};

}  // namespace

const qd_card_entry* card_catalog::find(size_t collection, size_t card) const {
    // The collection is tested first, as the second test already reaches into it.
    return collection < collections.size() && card < collections[collection].entries.size()
               ? &collections[collection].entries[card]
               : nullptr;
}

card_catalog qd_card_catalog_open(const std::string& path, const std::string& models,
                                  std::string& message) {
    const auto inventory = models.empty() ? std::nullopt : read_whole(models, largest_models);
    const auto listed = qd_card_inventory_collections(inventory.value_or(""));
    // Without a readable inventory no folder counts as listed, and the names alone decide the
    // order.
    const auto is_listed = [&](const std::string& name) {
        return listed && std::ranges::any_of(*listed, [&](const std::string& id) {
                   return equal_ignoring_case(id, name);
               });
    };
    std::vector<Folder> folders;
    Names unreadable, too_many;
    for (const std::string& name : names_in(path)) {
        const std::string manifest = named_file(path + '/' + name + '/', "manifest.xml");
        if (name.size() > longest_name || !file_exists(manifest)) continue;
        // Tested only once a further folder with a manifest turns up, so exactly 4096 bring no
        // message. What is kept depends on the order of names_in, as sorting comes later.
        if (folders.size() == most_folders) {
            too_many.add(format_text("folders past the first %zu", most_folders));
            break;
        }
        folders.push_back({name, manifest, is_listed(name)});
    }
    std::ranges::sort(folders, [](const Folder& a, const Folder& b) {
        if (a.listed != b.listed) return a.listed;
        const std::string left = lower_case(a.name), right = lower_case(b.name);
        // Names that differ only in case are ordered by their exact spelling, so the result
        // doesn't depend on the order in which the folder was read.
        return left != right ? left < right : a.name < b.name;
    });

    card_catalog catalog;
    size_t cards = 0;
    for (const Folder& folder : folders) {
        if (catalog.collections.size() == most_collections) {
            too_many.add(folder.name);
            // Goes on instead of stopping, so that the message can name the remaining folders.
            continue;
        }
        std::string error;
        auto library = qd_card_library_open(folder.manifest, error);
        if (!library) {
            unreadable.add(folder.name + " (manifest.xml can't be read. " + error + ")");
        } else if (cards + library->entries.size() > most_cards) {
            // A collection is taken whole or not at all, and a smaller one after it may still fit:
            // at 8000 cards one of 300 is left out, but one of 100 then goes in.
            too_many.add(folder.name);
        } else {
            cards += library->entries.size();
            catalog.collections.push_back(std::move(*library));
        }
    }
    const std::string first = unreadable.with("");
    const std::string second = too_many.with(format_text(
        " (over the limit of %zu collections or %zu cards)", most_collections, most_cards));
    // Set in every case, so a message from an earlier call doesn't survive a clean load.
    message = first.empty() && second.empty()
                  ? ""
                  : "Not loaded from the cards folder: " + first +
                        (first.empty() || second.empty() ? "" : "; ") + second;
    return catalog;
}

std::vector<card_row> qd_card_rows(const card_catalog& catalog, const qdq_app& app,
                                   bool all_models) {
    const std::string model = all_models ? "" : qd_active_model(app);
    // The calculator is asked once for each kind of card, not once for each card.
    const auto suits = [&](bool hp65) {
        // A blank entry with only its kind set stands for all cards of that kind, so these three
        // questions must not come to depend on anything else in an entry.
        qd_card_entry any;
        any.hp65 = hp65;
        return all_models || qd_card_compatible(app, any) ||
               qd_card_translation_candidate(app, any) || qd_card_can_show(app, any);
    };
    // Indexed by hp65: false is 0, true is 1.
    const bool suitable[] = {suits(false), suits(true)};
    std::vector<card_row> rows;
    for (size_t i = 0; i < catalog.collections.size(); ++i) {
        const auto& entries = catalog.collections[i].entries;
        for (size_t n = 0; n < entries.size(); ++n) {
            if (!suitable[entries[n].hp65]) continue;
            // A card without a label for this model is left out even if its kind suits.
            auto pac = qd_card_pac_label(entries[n], model);
            if (pac) rows.push_back({i, n, std::move(*pac)});
        }
    }
    // Cards that compare equal stay in the order of the catalog. The lookups can't give null here,
    // as each row's indices come from the loops above.
    std::ranges::stable_sort(rows, [&](const card_row& a, const card_row& b) {
        return compare_entries(*catalog.find(a.collection, a.card), a.pac,
                               *catalog.find(b.collection, b.card), b.pac) < 0;
    });
    return rows;
}
