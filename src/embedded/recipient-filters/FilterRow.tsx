import type { MouseEvent } from "react";
import { toObjects } from "../../shared/core/json.ts";
import { IconButton } from "../controls/IconButton.tsx";
import type { FilterItem } from "../dynamic-filters/filterItems.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { removeEmphasisTags } from "../text/removeEmphasisTags.ts";
import { canClearFilterItem, canRemoveFilterItem } from "./permissions.ts";
import { filterNameOf, type RecipientFilters } from "./RecipientFilters.ts";

type Kind = {
  className: string;
  titleClass: string;
  title: (item: FilterItem) => unknown;
  /** Returns what the row shows below the title: the names of the members, or of the collection. */
  listNames: (item: FilterItem) => readonly unknown[];
  /** The CSS class of each name below the title. */
  nameClass?: string;
};

/** How each kind of filter is shown. Filters of other kinds have an empty row. */
const KINDS: Readonly<Record<string, Kind>> = {
  anonymous: {
    className: "anonymous-filter-item",
    titleClass: "filter-first-line",
    title: ({ collectionListDisplayText }) => collectionListDisplayText,
    listNames: ({ members }) => toObjects(members).map(({ value, name }) => name ?? value),
    nameClass: "member",
  },
  savedCollection: {
    className: "saved-collection-filter-item",
    titleClass: "filter-text",
    title: ({ keyDimText }) => keyDimText,
    listNames: (item) => [item.displayText || filterNameOf(item)],
  },
  dynamicFilter: {
    className: "dynamic-collection-filter-item",
    titleClass: "filter-text",
    title: ({ keyDimText }) => keyDimText,
    listNames: (item) => [(item.type === "collection" && item.displayText) || filterNameOf(item)],
  },
};

const filterKindOf = ({ collectionSubType }: FilterItem) => KINDS[collectionSubType ?? ""];

function filterTitleOf(item: FilterItem): string {
  return removeEmphasisTags(String(filterKindOf(item)?.title(item) || filterNameOf(item)));
}

/** Returns the text in the row of a filter. */
export function getFilterRowText(item: FilterItem): string {
  return [filterTitleOf(item), ...(filterKindOf(item)?.listNames(item) ?? [])].join(", ");
}

type Props = { item: FilterItem; filters: RecipientFilters };

export function FilterRow({ item, filters }: Props) {
  const texts = useEmbeddedTexts();
  const kind = filterKindOf(item);
  const type = String(item.type ?? "");
  const title = filterTitleOf(item);
  const open = ({ target }: MouseEvent) => {
    const isForTool = target instanceof Element && target.closest(".tool-button");
    if (!isForTool) void filters.openFilterDialog(item);
  };
  return (
    <li className={`filter filter-type-${type}`} data-type={type}>
      {kind && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keyboard users press the button inside.
        <div className={kind.className} onClick={open}>
          <div className="filter-line">
            <button type="button" className={kind.titleClass}>
              {title}
            </button>
            {item.isExclude === true && <span className="excluded">{texts.EXCLUDED}</span>}
            {canClearFilterItem(item) && (
              <IconButton
                className="tool-button clear-filter-btn"
                src="x.svg"
                label={`${texts.CLEAR}: ${title}`}
                onPress={() => filters.clearMembers(item)}
              />
            )}
            {canRemoveFilterItem(item) && (
              <IconButton
                className="tool-button remove-filter-btn"
                src="trashcang.svg"
                isDestructive
                label={`${texts.DELETE}: ${title}`}
                onPress={() => filters.remove(item)}
              />
            )}
          </div>
          <div className="members">
            {kind.listNames(item).map((part, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a page may list a member twice.
              <span key={`part-${index}`} className={kind.nameClass}>
                {String(part)}
              </span>
            ))}
          </div>
        </div>
      )}
    </li>
  );
}
